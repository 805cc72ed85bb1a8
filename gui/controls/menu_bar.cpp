/*
 * Shows a row of titles, some with a popup menu, and lets the pointer or the keys move a highlight
 * along them. Input ends up in Press or SetHighlight: Press switches menu mode on or off, and
 * SetHighlight closes the old title's menu and, in menu mode, opens the new one's. Menu mode
 * therefore has to be set before SetHighlight is called. When a menu closes, its PopupClosed event
 * leads to OnMenuClosed, which ends the mode and reports a choice. The titles' positions come from
 * the last GetContentMinimalSize.
 */
#include "gui/controls/menu_bar.h"
#include "data/tree/xml_item.h"
#include "gui/core/windows.h"

ZPopupMenu& ZMenuBarItem::AddMenu()
{
    if (!m_menu)
        m_menu = new ZPopupMenu(nullptr);
    return *m_menu;
}

ZMenuBar::ZMenuBar(ZControl* parent, ZString name)
    : ZControl(parent, std::move(name), ZControlType::MenuBar)
{
    repaintOnMouseState = useParentHelp = true;
    layoutRatio.y = 0;
}

void ZMenuBar::ReadDescription(const ZXmlItem& item)
{
    ZControl::ReadDescription(item);
    for (const ZXmlItem& element : item.SubItems("item")) {
        ZMenuBarItem& title = AddItem({});
        title.caption.ReadDescription(element);
        if (element.HasSubItem("item"))
            title.AddMenu().ReadDescription(element);
    }
}

ZMenuBarItem& ZMenuBar::AddItem(ZCaption caption)
{
    InvalidateMinimalSize();
    Invalidate();
    // The items are held by pointer, so a returned reference stays valid when later titles make
    // the vector grow.
    return *m_items.emplace_back(std::make_unique<ZMenuBarItem>(std::move(caption)));
}

ZPopupMenu* ZMenuBar::GetMenuAt(int32_t index) const
{
    return index >= 0 && index < GetCount() ? GetItem(index).GetMenu() : nullptr;
}

// --- Measuring and painting ---

ZSize ZMenuBar::GetContentMinimalSize()
{
    ZControlStyle style = GetDrawerStyle();
    const int32_t margins
        = style.GetStdMetric(ZStdMetric::MenuBarLeftSize) + style.GetStdMetric(ZStdMetric::MenuBarRightSize);
    ZSize size;
    m_spans.clear();
    for (const auto& item : m_items) {
        const ZSize caption = item->caption.Measure(style);
        // Neighbours overlap: with widths of 50 and 40 and an overlap of 2, the second title
        // starts at 48 and the bar needs 88.
        const int32_t left = m_spans.empty() ? 0 : size.width - style.GetStdMetric(ZStdMetric::MenuBarOverlapSize);
        m_spans.push_back({left, caption.width + margins});
        size = {left + m_spans.back().width, std::max(size.height, caption.height)};
    }
    return size;
}

ZRect ZMenuBar::GetItemRect(int32_t index) const
{
    // A title added since the last measuring has no span yet. An index of -1 becomes a huge size_t
    // and is caught here too.
    if (size_t(index) >= m_spans.size())
        return {};
    const auto [left, width] = m_spans[size_t(index)];
    return ZRect::OfSize(width, GetClientRect().Height()) + GetClientRect().TopLeft() + ZPoint{left, 0};
}

int32_t ZMenuBar::ItemAt(ZPoint point) const
{
    for (int32_t i = 0; i < GetCount(); ++i)
        if (GetItemRect(i).Contains(point))
            return i;
    return -1;
}

void ZMenuBar::PaintItem(ZDrawer& drawer, int32_t index)
{
    const bool isHighlighted = index == m_highlight;
    uint8_t flags = GetDrawFlags() & (isHighlighted ? ZDraw_Enabled | ZDraw_Focused : ZDraw_Enabled);
    // Without the focus, the highlighted title is painted as hot instead.
    if (isHighlighted && !(flags & ZDraw_Focused))
        flags |= ZDraw_Hot;
    const ZRect rect = GetItemRect(index);
    ZStyles& style = GetStyle();
    style.PaintPart(ZStylePart::MenuBarItem, drawer, rect, {flags, isHighlighted && m_isInMenuMode});
    const ZInsets margins{
        .left = style.GetMetric(ZStdMetric::MenuBarLeftSize), .right = style.GetMetric(ZStdMetric::MenuBarRightSize)};
    GetItem(index).caption.Paint(drawer, margins.Shrink(rect));
}

void ZMenuBar::PaintContent(ZDrawer& drawer)
{
    for (int32_t i = 0; i < GetCount(); ++i)
        if (i != m_highlight)
            PaintItem(drawer, i);
    // Over its neighbours, where they overlap.
    if (m_highlight >= 0)
        PaintItem(drawer, m_highlight);
}

// --- Input ---

void ZMenuBar::SetHighlight(int32_t index)
{
    // The bar may be gone once the old menu has been closed; self is then false and no menu is
    // opened.
    const ZControlPtr self(this);
    const int32_t old = std::exchange(m_highlight, index);
    if (index != old) {
        Invalidate();
        OnChange.Post({this});
    }
    // With the index unchanged, the menu closes only when menu mode has ended, as after a second
    // press on its title.
    if (ZPopupMenu* menu = GetMenuAt(old); menu && menu->IsOpen() && (index != old || !m_isInMenuMode)) {
        menu->Close();
        ZWindows::Get().AllowPresses();
    }
    if (ZPopupMenu* menu = self ? GetMenuAt(index) : nullptr; menu && m_isInMenuMode && !menu->IsOpen())
        menu->ShowForBar(*this, ToScreen({GetItemRect(index).left, GetHeight()}));
}

void ZMenuBar::Press(int32_t index, bool isClick)
{
    Invalidate();
    // A press on a title with a menu toggles the mode; a title without one, or the free part of
    // the bar, ends it.
    m_isInMenuMode = GetMenuAt(index) && !m_isInMenuMode;
    if (index >= 0 && !GetMenuAt(index)) {
        GetItem(index).OnClick.Post({&GetItem(index)});
        OnCommand.Post({{this, index}});
    }
    // With the keys, the highlight also shows where the user is.
    SetHighlight(GetMenuAt(index) || !isClick ? index : -1);
}

void ZMenuBar::OnMenuClosed(const ZInputEvent& event)
{
    // Cleared before SetHighlight, which would otherwise treat the bar as still in menu mode.
    m_isInMenuMode = false;
    Invalidate();
    ZPopupMenu* menu = GetMenuAt(m_highlight);
    // The event needs the highlight as its index, so it is posted before the highlight is removed
    // below.
    if (event.value == ZModal_Ok && menu)
        OnCommand.Post({{this, m_highlight}, menu->GetChosenItem()});
    // After a menu closes without a choice, a bar with the focus keeps its highlight, and the keys
    // go on from there.
    if (event.value == ZModal_Ok || !HasFocus())
        SetHighlight(-1);
}

bool ZMenuBar::ProcessKeyboardEvent(const ZInputEvent& event)
{
    if (event.kind != ZInput::PopupClosed)
        return ZControl::ProcessKeyboardEvent(event);
    OnMenuClosed(event);
    return true;
}

bool ZMenuBar::OnMouseDown(const ZMouseInput& input)
{
    // On the free part ItemAt gives -1, so the press closes an open menu and removes the
    // highlight.
    if (input.IsLeftButton())
        Press(ItemAt(input.point), true);
    return input.IsLeftButton();
}

bool ZMenuBar::OnMouseMove(const ZMouseInput& input)
{
    // A menu stays open while the pointer crosses the bar's free part.
    if (const int32_t index = ItemAt(input.point); index >= 0 || !m_isInMenuMode)
        SetHighlight(index);
    return true;
}

void ZMenuBar::OnMouseLeave()
{
    if (!m_isInMenuMode && !HasFocus())
        SetHighlight(-1);
}

void ZMenuBar::OnFocusChanged(bool hasFocus)
{
    if (hasFocus && m_highlight < 0 && GetCount() > 0) {
        SetHighlight(0);
    } else if (!HasFocus()) {
        // Not when the window has only given its activation to one of the menus.
        m_isInMenuMode = false;
        SetHighlight(-1);
    }
}

bool ZMenuBar::OnKeyDown(const ZInputEvent& event)
{
    if (GetCount() == 0)
        return ZControl::OnKeyDown(event);
    if (event.IsPressKey()) {
        // Without a highlight, the key presses the first title.
        Press(std::max(m_highlight, 0), false);
        return true;
    }
    switch (event.key) {
    // Stops at the first title and doesn't wrap round; from -1 it also leads to 0. In menu mode,
    // moving on opens the neighbour's menu, if it has one.
    case ZKey::Left: SetHighlight(std::max(m_highlight - 1, 0)); return true;
    case ZKey::Right: SetHighlight(std::min(m_highlight + 1, GetCount() - 1)); return true;
    default: return ZControl::OnKeyDown(event);
    }
}

bool ZMenuBar::OnKeyUp(const ZInputEvent& event)
{
    // OnKeyDown has used the press, so the matching release is kept from the base class too.
    return event.IsPressKey() || ZControl::OnKeyUp(event);
}

ZCursor ZMenuBar::GetCursorAt(ZPoint point)
{
    return GetMenuAt(ItemAt(point)) ? ZCursor::Link : ZControl::GetCursorAt(point);
}
