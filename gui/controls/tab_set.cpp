#include "gui/controls/tab_set.h"
#include "gui/controls/button.h"
#include "gui/controls/control_help.h"
#include "gui/controls/popup_menu.h"
#include "gui/controls/statics.h"
#include "gui/core/input_router.h"
#include "gui/core/styles.h"

// Design pixels between a caption and the tab's buttons, and between those.
static constexpr int32_t ButtonGap = 8;
static constexpr uint8_t DimmedCaptionAlpha = 80;
static constexpr uint8_t DimmedIconAlpha = 60;

ZTabSet::ZTabSet(ZControl* parent, ZString name, bool fitsAllButtons)
    : ZControl(parent, std::move(name), ZControlType::TabSet)
    , fitsAllButtons(fitsAllButtons)
{
    layoutRatio.y = 0;
    minimalSizeCoversChildren = false;
    const auto addArrow = [this](ZSide side, const char* arrowName, ZStdIcon icon) {
        auto& button = AddLayout<ZSideLayout>(side).Add<ZRepeaterButton>(arrowName, icon);
        button.SetFramed(false);
        button.tabStop = false;
        button.useParentHelp = true;
        button.OnClick.AddHandler(this, [this, side] { ScrollByTab(side == ZSide::Right); });
        return &button;
    };
    m_leftButton = addArrow(ZSide::Left, "Left", ZStdIcon::LeftTriangle);
    m_rightButton = addArrow(ZSide::Right, "Right", ZStdIcon::RightTriangle);
}

ZTabSet::~ZTabSet() = default;

void ZTabSet::ReadDescription(const ZXmlItem& item)
{
    ZControl::ReadDescription(item);
    fitsAllButtons = item.GetAttributeBool("fitallbuttons", fitsAllButtons);
    if (const ZXmlItem* items = item.FindSubItem("items")) {
        for (const ZXmlItem& tabItem : items->SubItems("item")) {
            ZCaption caption;
            caption.ReadDescription(tabItem);
            AddTab(caption);
        }
    }
}

ZTabSetTab& ZTabSet::AddTab(ZCaption caption, ZControl* page)
{
    ZTabSetTab& tab = *m_tabs.emplace_back(std::make_unique<ZTabSetTab>());
    tab.caption = std::move(caption);
    tab.page = page;
    if (page)
        page->SetVisible(m_tabs.size() == 1);
    InvalidateMinimalSize();
    return tab;
}

ZButton& ZTabSet::AddToTabContainer(ZTabSetTab& tab, ZString buttonName, ZCaption caption)
{
    if (!tab.m_container) {
        tab.m_container = new ZPanel(this, "TabContainer", false);
        tab.m_container->overlayControl = true;
        tab.m_container->enableSaveState = false;
        tab.m_container->AddLayout<ZLineLayout>(ZAxis::Horizontal, ButtonGap);
    }
    auto& button = tab.m_container->GetLastLayout()->Add<ZButton>(std::move(buttonName), std::move(caption));
    button.SetFramed(false);
    button.layoutRatio = {0, 0};
    return button;
}

// --- Selection ---

void ZTabSet::SetSelectedTab(const ZValueBinding<int32_t>& position, bool notify)
{
    if (m_tabs.empty())
        return;
    if (ZControl* window = GetTab(std::clamp(position.Get(), 0, GetTabCount() - 1)).m_popup.GetControl())
        return window->Activate();
    const int32_t former = GetSelectedTab();
    m_selected.Assign(position);
    m_selected.Set(GetSelectedTab());
    if (GetSelectedTab() == former)
        return;
    Refresh();
    if (resizesWindow)
        GetWindow().RequestLayoutAfterSizeChange();
    if (notify)
        OnChange.Post({this});
}

void ZTabSet::Refresh()
{
    const ZLayoutPause pause(*this);
    for (int32_t position = 0; position < GetTabCount(); ++position) {
        const ZTabSetTab& tab = GetTab(position);
        if (tab.page && !tab.m_popup.GetControl())
            tab.page->SetVisible(position == GetSelectedTab());
    }
    ScrollToTab(GetSelectedTab());
    Invalidate();
}

void ZTabSet::ToggleEnableFlag(ZTabSetTab& tab)
{
    *tab.enableFlag = !*tab.enableFlag;
    OnEnableChanged.Post({this, std::ranges::find(m_tabs, &tab, &std::unique_ptr<ZTabSetTab>::get) - m_tabs.begin()});
    tab.OnEnableChanged.Post({this});
    Invalidate();
}

bool ZTabSet::ShowTabInPopup(int32_t position)
{
    ZTabSetTab& tab = GetTab(position);
    if (!allowsPopups || !tab.page)
        return false;
    if (tab.m_popup.GetControl()) {
        tab.page->Activate();
    } else {
        // A page that was never shown has only its least size, which a page that scrolls can't be used at.
        if (const ZControl* shown = GetTab(GetSelectedTab()).page; shown && !tab.page->IsVisible())
            tab.page->SetSize({std::max(tab.page->GetWidth(), shown->GetWidth()),
                std::max(tab.page->GetHeight(), shown->GetHeight())});
        tab.page->OnClosed.AddHandler(&tab, [this, &tab] { ReturnPage(tab); });
        tab.m_popup.Detach(*tab.page, this, tab.caption.GetText());
    }
    return true;
}

void ZTabSet::ReturnTabFromPopup(int32_t position)
{
    ReturnPage(GetTab(position));
}

void ZTabSet::ReturnPage(ZTabSetTab& tab)
{
    if (!tab.m_popup.GetControl())
        return;
    tab.page->OnClosed.RemoveHandlersOf(tab);
    tab.m_popup.Execute();
    Refresh();
}

void ZTabSet::OnHidden()
{
    if (!GetWindow().IsNativeWindowVisible())
        for (const auto& tab : m_tabs)
            ReturnPage(*tab);
}

void ZTabSet::ShowTabMenu()
{
    ZPopupMenu& menu = ZPopupMenu::Create(*this);
    for (int32_t position = 0; position < GetTabCount(); ++position) {
        ZCaption caption = GetTab(position).caption;
        caption.placement = ZPlace_Left;
        menu.AddItem(std::move(caption), position);
    }
    menu.OnResult.AddHandler(this, [this](const ZEventArgs& choice) {
        OnChange.Post({this});
        SetSelectedTab(int32_t(choice.value));
    });
    menu.ShowAtCursor();
}

bool ZTabSet::SaveWindowState(ZXmlItem& item)
{
    ZControl::SaveWindowState(item);
    item.SetAttribute("selected", GetSelectedTab());
    return true;
}

void ZTabSet::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    SetSelectedTab(item.GetAttributeInt("selected", GetSelectedTab()));
}

void ZTabSet::WriteHelpInfo(ZXmlItem& item) const
{
    ZControl::WriteHelpInfo(item);
    WriteControlHelp(item, "Tab-set",
        "Tab-set is typically used wherever there is too much to edit, but not enough space to display it all. It can "
        "be also used to switch between possible alternatives.",
        {"<control>Left mouse button</control> selects a tab.",
            "<control>Ctrl + Left mouse button or Right mouse button</control> displays the whole tab in a pop-up "
            "window (this is not used for all sets of tabs). This comes handy when you want to have multiple tabs "
            "visible at the same time.",
            "<control>Left and Right arrows</control> select the neighbouring tab.",
            "Click on one of the buttons on the border to scroll the control and show tabs that are currently "
            "invisible."});
}

// --- Layout ---

int32_t ZTabSet::GetMetric(ZStdMetric metric) const
{
    return GetStyle().GetMetric(metric);
}

void ZTabSet::UpdateBorders()
{
    for (ZButton* arrow : {m_leftButton, m_rightButton})
        arrow->SetVisible(!fitsAllButtons && !m_tabs.empty());
    for (const auto& tab : m_tabs) {
        const bool hasButton = tab->enableFlag && showsEnableButtons;
        if (hasButton && !tab->m_enableButton) {
            ZCaption dimmed(ZStdIcon::Enable);
            dimmed.iconAlpha = DimmedIconAlpha;
            tab->m_enableButton = &AddToTabContainer(*tab, "Enable", dimmed);
            tab->m_enableButton->SetAlternateCaption(ZStdIcon::Enable);
            tab->m_enableButton->OnClick.AddHandler(tab.get(), [this, &tab = *tab] {
                if (tab.enableFlag)
                    ToggleEnableFlag(tab);
            });
        }
        if (tab->m_enableButton) {
            tab->m_enableButton->SetVisible(hasButton);
            tab->m_enableButton->alternate.Bind(tab->enableFlag);
        }
    }
}

int32_t ZTabSet::GetNaturalWidth(const ZTabSetTab& tab) const
{
    return GetMetric(ZStdMetric::TabSetLeftSize) + tab.m_size.width + GetMetric(ZStdMetric::TabSetRightSize)
        + (tab.m_container ? ScaleLength(ButtonGap) + tab.m_container->GetMinimalSize().width : 0);
}

ZSize ZTabSet::GetContentMinimalSize()
{
    ZControlStyle style = GetDrawerStyle();
    ZSize largest;
    int32_t widths = 0;
    for (const auto& tab : m_tabs) {
        tab->m_size = tab->caption.Measure(style);
        widths += GetNaturalWidth(*tab);
        largest.width = std::max(largest.width, GetNaturalWidth(*tab));
        largest.height = std::max(
            {largest.height, tab->m_size.height, tab->m_container ? tab->m_container->GetMinimalSize().height : 0});
    }
    const int32_t count = GetTabCount();
    if (!fitsAllButtons || count == 0)
        return largest;
    if (isVertical)
        return {largest.width, count * std::max(largest.height, GetStyle().GetFrame(*this).leastSize.height)};
    const int32_t overlaps = (count - 1) * GetMetric(ZStdMetric::TabSetOverlapSize);
    return {(hasEqualWidths ? count * largest.width : widths) - overlaps, largest.height};
}

void ZTabSet::OnPlacementChanged()
{
    const ZRect before = GetClientRect();
    ZControl::OnPlacementChanged();
    PlaceTabs();
    if (GetClientRect() != before)
        ScrollToTab(GetSelectedTab());
}

void ZTabSet::PlaceTabs()
{
    const ZRect& area = GetClientRect();
    const int32_t count = GetTabCount();
    const int32_t overlap = GetMetric(ZStdMetric::TabSetOverlapSize);
    const auto getWidth
        = [this](const ZTabSetTab& tab) { return fitsAllButtons && hasEqualWidths ? 0 : GetNaturalWidth(tab); };
    int32_t spare = area.Width() - overlap;
    for (const auto& tab : m_tabs)
        spare -= getWidth(*tab) - overlap;
    m_scroll = fitsAllButtons ? 0 : std::max(std::min(m_scroll, -spare), 0);
    m_leftButton->SetEnabled(m_scroll > 0);
    m_rightButton->SetEnabled(m_scroll < -spare);

    int32_t left = area.left - m_scroll;
    for (int32_t position = 0; position < count; ++position) {
        ZTabSetTab& tab = GetTab(position);
        const int32_t share = fitsAllButtons ? spare / (count - position) : 0;
        spare -= share;
        if (IsStacked())
            tab.m_rect = {area.left, area.top + position * area.Height() / count, area.right,
                area.top + (position + 1) * area.Height() / count - 1};
        else
            tab.m_rect = {left, area.top, left + getWidth(tab) + share - 1, area.bottom};
        left = tab.m_rect.right + 1 - overlap;

        if (tab.m_container) {
            const int32_t width = tab.m_container->GetMinimalSize().width;
            const int32_t x = tab.m_rect.right + 1 - GetMetric(ZStdMetric::TabSetRightSize) - width;
            // Out of sight, unless it would lie wholly between the arrows.
            const bool isInView = x >= area.left && x + width - 1 <= area.right;
            tab.m_container->SetPosition({isInView ? x : -width, tab.m_rect.top});
            tab.m_container->SetPlacementSize({width, tab.m_rect.Height()});
        }
    }
}

void ZTabSet::ScrollToTab(int32_t position)
{
    if (fitsAllButtons || m_tabs.empty() || GetClientRect().IsEmpty())
        return;
    const ZRect rect = GetTabRect(std::clamp(position, 0, GetTabCount() - 1));
    const int32_t distance
        = std::min(rect.left - GetClientRect().left, std::max(rect.right - GetClientRect().right, 0));
    if (distance == 0)
        return;
    m_scroll += distance;
    PlaceTabs();
    RecalculateLayout();
    Invalidate();
}

// To the nearest tab that is cut off on that side.
void ZTabSet::ScrollByTab(bool forward)
{
    for (int32_t step = 0; step < GetTabCount(); ++step) {
        const int32_t position = forward ? step : GetTabCount() - 1 - step;
        const ZRect rect = GetTabRect(position);
        if (forward ? rect.right > GetClientRect().right && rect.left > GetClientRect().left
                    : rect.left < GetClientRect().left)
            return ScrollToTab(position);
    }
}

// --- Painting ---

void ZTabSet::PaintContent(ZDrawer& drawer)
{
    const ZClipScope clip(drawer, GetClientRect());
    if (clip.IsEmpty() || m_tabs.empty())
        return;
    for (int32_t position = 0; position < GetTabCount(); ++position)
        if (position != GetSelectedTab())
            PaintTab(drawer, position);
    PaintTab(drawer, GetSelectedTab());
}

void ZTabSet::PaintTab(ZDrawer& drawer, int32_t position)
{
    const ZTabSetTab& tab = GetTab(position);
    const bool isSelected = position == GetSelectedTab();
    const uint8_t flags = (GetDrawFlags() & (isSelected ? ZDraw_Enabled | ZDraw_Focused : ZDraw_Enabled))
        | (position == m_hovered ? ZDraw_Hot : 0);
    GetStyle().PaintPart(ZStylePart::Tab, drawer, tab.m_rect,
        {.flags = flags, .isSelected = isSelected, .color = isSelected ? tab.selectedColor : tab.color});

    const int32_t left = GetMetric(ZStdMetric::TabSetLeftSize);
    const ZRect rect = ZInsets{left, 0, GetNaturalWidth(tab) - tab.m_size.width - left, 0}.Shrink(tab.m_rect);
    tab.caption.Paint(drawer, rect, tab.enableFlag && !*tab.enableFlag ? DimmedCaptionAlpha : 255, ZPlace_Center);
}

// --- Input ---

int32_t ZTabSet::FindTabAt(ZPoint point) const
{
    for (int32_t position = 0; GetClientRect().Contains(point) && position < GetTabCount(); ++position)
        if (GetTabRect(position).Contains(point))
            return position;
    return -1;
}

void ZTabSet::SetHovered(int32_t position)
{
    if (std::exchange(m_hovered, position) != position)
        Invalidate();
}

ZCursor ZTabSet::GetCursorAt(ZPoint point)
{
    const int32_t position = FindTabAt(point);
    if (position >= 0 && position != GetSelectedTab())
        return ZCursor::Link;
    return position >= 0 && allowsReordering ? ZCursor::Move : ZControl::GetCursorAt(point);
}

bool ZTabSet::ProcessMouseEvent(ZControl*, const ZInputEvent& event)
{
    ZControl* page = m_tabs.empty() ? nullptr : GetTab(GetSelectedTab()).page.Get();
    return page && OfferToShortcuts(*page, event, ZKeyStage::First);
}

bool ZTabSet::OnMouseDown(const ZMouseInput& input)
{
    const int32_t position = FindTabAt(input.point);
    m_isDragging = false;
    if (!input.IsLeftButton() || position < 0)
        return input.GetButton() == ZMouseButton::Right;
    if (!input.HasCtrl() || !GetTab(position).page) {
        SetSelectedTab(position, true);
        m_isDragging = allowsReordering && position == GetSelectedTab();
    } else if (GetTab(position).m_popup.GetControl()) {
        ReturnTabFromPopup(position);
    } else {
        ShowTabInPopup(position);
    }
    return true;
}

bool ZTabSet::OnMouseDoubleClick(const ZMouseInput& input)
{
    const int32_t position = FindTabAt(input.point);
    if (!input.IsLeftButton() || position < 0 || !GetTab(position).enableFlag)
        return false;
    ToggleEnableFlag(GetTab(position));
    return true;
}

bool ZTabSet::OnMouseMove(const ZMouseInput& input)
{
    const int32_t to = FindTabAt(input.point);
    SetHovered(to);
    if (!m_isDragging || !IsPressed() || to < 0 || to == GetSelectedTab())
        return true;
    // Only when the tab would come to lie under the pointer: else a narrow one would jump back with the next move.
    const int32_t from = GetSelectedTab();
    const ZRect rect = GetTabRect(to);
    if (!IsStacked()
        && (to > from ? rect.right - input.point.x : input.point.x - rect.left) >= GetTabRect(from).Width())
        return true;
    auto tab = std::move(m_tabs[from]);
    m_tabs.erase(m_tabs.begin() + from);
    m_tabs.insert(m_tabs.begin() + to, std::move(tab));
    m_selected.Set(to);
    RecalculateLayout();
    Invalidate();
    OnChange.Post({this});
    OnTabMoved.ExecuteImmediately({this, from, to});
    return true;
}

bool ZTabSet::OnMouseUp(const ZMouseInput& input)
{
    if (input.GetButton() == ZMouseButton::Right) {
        if (!fitsAllButtons) {
            ShowTabMenu();
            return true;
        }
        if (const int32_t position = FindTabAt(input.point); position >= 0 && ShowTabInPopup(position))
            return true;
    }
    return ZControl::OnMouseUp(input);
}

bool ZTabSet::OnKeyDown(const ZInputEvent& event)
{
    if (event.key != ZKey::Left && event.key != ZKey::Right)
        return ZControl::OnKeyDown(event);
    const int32_t position = GetSelectedTab() + (event.key == ZKey::Right ? 1 : -1);
    if (position >= 0 && position < GetTabCount())
        SetSelectedTab(position, true);
    return true;
}
