/*
 * Builds, measures and runs a popup menu as a list box whose rows are captions. A Show method runs
 * PrepareToShow, places the window and opens it; from then on a change of the current row opens or
 * closes sub-menus. A release of the button, Return or Space leads to ChooseCurrent, which stores
 * the result in the root menu and ends the whole chain. m_parentMenu leads up that chain and
 * m_openSubMenu down. Closing a menu may delete it, so code that goes on afterwards first takes a
 * ZControlPtr to itself.
 */
#include "gui/controls/popup_menu.h"
#include "data/tree/xml_item.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "gui/controls/button.h"
#include "gui/controls/scroll_bar.h"
#include "gui/core/layout.h"
#include "gui/core/windows.h"

// Design pixels: around the arrow of a sub-menu, and between the items and the button "Close".
constexpr int32_t ArrowMargin = 12;
constexpr int32_t BottomMargin = 8;

// --- Items ---

static ZString MakeIconCell(std::optional<ZStdIcon> icon)
{
    const ZString image
        = icon ? ZFormat("<img icon={0} align=center valign=center>", ZStdIconNames[int32_t(*icon)]) : ZString();
    // The row is left open here: both callers append the text's cell and the closing tags.
    return ZFormat("<tr padding=0 cellspaces=0 height=100%><td valign=center width=MaxStdIconSizeX fillalpha=50 "
                   "padding=3><center>{0}</center></td>",
        image);
}

ZString MakeMenuItemLineMarkup(const ZString& text, std::optional<ZStdIcon> icon)
{
    return ZFormat("{0}<td valign=center><left>{1}</td></tr>", MakeIconCell(icon), EscapeXmlText(text));
}

ZString MakeMenuItemMarkup(const ZString& text, const ZString& description, std::optional<ZStdIcon> icon)
{
    return ZFormat("{0}<td valign=center autosize=1><left><b>{1}</b><p><alpha value=128>{2}</td></tr>",
        MakeIconCell(icon), EscapeXmlText(text), description);
}

// The icon's cell has a padding of its own, which would add to the border.
static ZCaption WithoutBorder(const ZString& markup)
{
    ZCaption caption = ZCaption::FromMarkup(markup);
    caption.border.y = 0;
    return caption;
}

ZMenuItem::ZMenuItem(ZCaption caption, int64_t value)
    : ZListItem(std::move(caption))
    , value(value)
{
}

ZMenuItem::ZMenuItem(const ZString& text, std::optional<ZStdIcon> icon, int64_t value)
    : ZMenuItem(WithoutBorder(MakeMenuItemLineMarkup(text, icon)), value)
{
}

// Keeps the caption's border, which the one-line item above removes.
ZMenuItem::ZMenuItem(const ZString& text, const ZString& description, std::optional<ZStdIcon> icon, int64_t value)
    : ZMenuItem(ZCaption::FromMarkup(MakeMenuItemMarkup(text, description, icon)), value)
{
}

ZMenuItem::~ZMenuItem()
{
    // m_subMenu doesn't own what it points to, so the item deletes it here. Without a sub-menu
    // this deletes null, which does nothing.
    delete GetSubMenu();
}

ZPopupMenu& ZMenuItem::AddSubMenu()
{
    // Made at the first call; later calls return the same menu. It has no owner until
    // OpenSubMenuAt sets one.
    if (!m_subMenu)
        m_subMenu = new ZPopupMenu(nullptr);
    return *m_subMenu;
}

ZPopupMenu* ZMenuItem::GetSubMenu() const
{
    return m_subMenu;
}

// --- Building ---

ZPopupMenu::ZPopupMenu(ZControl* owner, ZString name)
    : ZListBox(nullptr, std::move(name))
    , m_owner(owner)
    , m_closeButton(&AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZButton>("Close", ZStdButton::Close))
{
    controlType = ZControlType::Menu;
    selectOnMove = skipsDisabled = true;
    repaintOnMouseState = false;
    minVisibleRows = 0;
    minimalClientSize.width = 100;
    windowFlags.nonActivating = true;
    windowFlags.movable = false;
    GetScrollBar().SetVisible(false);
    m_closeButton->SetFramed(false);
    m_closeButton->tabStop = false;
    AddLayout<ZOccupyBorderLayout>(ZInsets{.bottom = BottomMargin});
    // The pointer and the arrow keys both move the selection, so this one handler opens the new
    // row's sub-menu and closes the old row's.
    OnSelectionChange.AddHandler(this, [this] { OpenSubMenuAt(GetCurrentIndex()); });
}

ZPopupMenu& ZPopupMenu::Create(ZControl& owner)
{
    auto* menu = new ZPopupMenu(&owner, "Menu");
    ZWindows::Get().SetPopup(menu);
    return *menu;
}

ZMenuItem& ZPopupMenu::AddItem(ZCaption caption, int64_t value)
{
    return items.Add<ZMenuItem>(std::move(caption), value);
}

ZMenuItem& ZPopupMenu::AddItem(const ZString& text, std::optional<ZStdIcon> icon, int64_t value)
{
    return items.Add<ZMenuItem>(text, icon, value);
}

ZMenuItem& ZPopupMenu::AddItem(
    const ZString& text, const ZString& description, std::optional<ZStdIcon> icon, int64_t value)
{
    return items.Add<ZMenuItem>(text, description, icon, value);
}

void ZPopupMenu::AddSeparator()
{
    if (GetCount() == 0)
        return;
    ZMenuItem& separator = AddItem(ZCaption::FromMarkup("<tr height=100%><td valign=center><hline></td></tr>"), 0);
    // A separator is an ordinary row with the value 0 and counts in GetCount. Being disabled, it
    // is turned away by ChooseCurrent.
    separator.isEnabled = separator.hasCheckBox = false;
}

void ZPopupMenu::ReadItems(const ZXmlItem& description)
{
    for (const ZXmlItem& element : description.SubItems("item")) {
        std::optional<ZStdIcon> icon;
        // A name that isn't found must not become a negative icon, which would index the table of
        // names out of range; it becomes icon 0.
        if (element.HasAttribute("icon"))
            icon = ZStdIcon(std::max(ZStdIconNames.Find(element.GetAttributeText("icon")), 0));
        ZMenuItem& item = AddItem(element.GetAttributeText("text"), icon, element.GetAttributeInt("id"));
        if (!element.HasSubItem("item"))
            continue;
        ZPopupMenu& subMenu = item.AddSubMenu();
        // Copied before ReadDescription, so that the sub-menu reads its items with these settings
        // in place and hands them on to its own sub-menus.
        subMenu.font = font;
        subMenu.colorize = colorize;
        subMenu.minimalClientSize = minimalClientSize;
        subMenu.itemChecks = itemChecks;
        subMenu.itemHeight = itemHeight;
        subMenu.columnCount = columnCount;
        subMenu.ReadDescription(element);
    }
}

// --- Measuring and painting ---

// What the screen has for the cells.
ZSize ZPopupMenu::GetRoomOnScreen() const
{
    // Before there is a window no screen is known, so the room counts as unlimited.
    if (!HasNativeWindow())
        return {INT32_MAX, INT32_MAX};
    const ZSize screen = GetWorkAreaSizeScaled();
    const ZSize frame = GetStyle().GetFrame(*this).insets.GetSize();
    // BottomMargin is in design pixels and comes off before the scaling; the frame and the button
    // come off after it.
    return {ScaleLength(screen.width) - frame.width,
        ScaleLength(screen.height - BottomMargin) - frame.height - m_closeButton->GetCellSize().height};
}

int32_t ZPopupMenu::GetCellPadding() const
{
    // m_arrowRoom is set by MeasureRows, so the padding is right only after that has run.
    return ZListBox::GetCellPadding() + m_arrowRoom;
}

void ZPopupMenu::MeasureRows()
{
    // One item with a sub-menu is enough for every row to leave the room, which keeps the cells
    // equally wide. The loop stops at the first one.
    m_arrowRoom = 0;
    for (int32_t i = 0; i < GetCount() && !m_arrowRoom; ++i)
        if (GetItem(i).GetSubMenu())
            m_arrowRoom = ScaleLength(ArrowMargin) + GetStyle().GetStdIcon(ZStdIcon::Right).GetWidth();
    // All rows get one height: that of the tallest caption plus a little air, or the fixed height
    // if that is greater.
    SetRowMetrics(std::max(MeasureCaptions(GetRoomOnScreen().width).height + ScaleLength(2), GetFixedRowHeight()),
        ZStdMetric::DefaultListBoxItemHeight, ZStdMetric::ListBoxItemCheckBoxSize);
}

ZSize ZPopupMenu::GetContentMinimalSize()
{
    // Must come first: it sets the row height and the arrow room on which the numbers below
    // depend.
    MeasureRows();
    const ZSize room = GetRoomOnScreen();
    const int32_t cellWidth = MeasureCaptions(room.width).width + GetCellPadding() + ScaleLength(4);
    // At least one row, even on a screen lower than that; divideUp also divides by this number.
    const int32_t rowsThatFit = std::max(room.height / GetRowHeight(), 1);
    // Rounds up. The count has 64 bits because the part can be very large while the room is
    // unlimited, and the sum could overflow 32.
    const auto divideUp = [](int64_t count, int32_t part) { return int32_t((count + part - 1) / part); };

    // With 50 items and 20 rows that fit, 3 columns are wanted. If the width has room for 2, there
    // are 25 rows: 20 are shown and the scroll bar appears.
    const int32_t wantedColumns = std::max(columnCount, divideUp(GetCount(), rowsThatFit));
    // Kept for ChooseColumnCount, through which the list box gets the same number that the size
    // was computed with.
    m_columnsOnScreen = std::max(std::min(wantedColumns, room.width / cellWidth), 1);
    const int32_t rows = std::max(divideUp(GetCount(), m_columnsOnScreen), minVisibleRows);
    // A menu that is cut shows by its scroll bar that there is more.
    ZScrollBar& bar = GetScrollBar();
    bar.SetVisible(rows > rowsThatFit);
    const int32_t width = room.width - (bar.IsVisible() ? bar.GetCellSize().width : 0);
    return {std::min(cellWidth * m_columnsOnScreen, width), std::min(rows, rowsThatFit) * GetRowHeight()};
}

void ZPopupMenu::PaintItemContent(ZDrawer& drawer, const ZRect& rect, int32_t index)
{
    ZRect rest = rect;
    if (GetItem(index).GetSubMenu()) {
        // The strip on the right belongs to the arrow; the list box then paints the caption in
        // what is left.
        rest.right -= m_arrowRoom;
        ZCaption(ZStdIcon::Right).Paint(drawer, {rest.right + 1, rect.top, rect.right, rect.bottom});
    }
    ZListBox::PaintItemContent(drawer, rest, index);
}

ZCursor ZPopupMenu::GetCursorAt(ZPoint point)
{
    return GetClientRect().Contains(point) && HitTest(point) >= 0 ? ZCursor::Link : ZCursor::No;
}

// --- Showing and closing ---

void ZPopupMenu::PrepareToShow()
{
    // A menu that is still open is closed, and the traces of its last showing are cleared. That
    // includes m_bar and m_parentMenu, so callers that need those set them after this call.
    Close();
    // The first showing makes the window; later ones keep it and only attach it to the present
    // owner.
    if (HasNativeWindow())
        SetOwnerWindow(m_owner);
    else
        MakePopupWindow(m_owner);
    tabStop = true;
    m_bar = nullptr;
    m_parentMenu = m_openSubMenu = nullptr;
    m_chosenItem = nullptr;
    m_wasPointedAt = false;
    // The room for the items is that of the screen on which the menu stands.
    if (HasNativeWindow())
        SetPosition(GetCursorScreenPosition());
}

void ZPopupMenu::ShowAtCursor()
{
    PrepareToShow();
    MoveWindowToCursor();
    ShowWindow();
}

void ZPopupMenu::ShowAt(ZPoint topLeftOnScreen)
{
    PrepareToShow();
    PlaceAtScreenPoint(topLeftOnScreen);
    ShowWindow();
}

void ZPopupMenu::ShowCenteredAtCursor()
{
    PrepareToShow();
    CenterOnScreenPoint(GetCursorScreenPosition());
    ShowWindow();
}

void ZPopupMenu::ShowForBar(ZControl& bar, ZPoint topLeftOnScreen)
{
    // Before PrepareToShow, which hands the owner to the window; m_bar has to wait until after,
    // since PrepareToShow clears it.
    m_owner = &bar;
    PrepareToShow();
    m_bar = &bar;
    PlaceAtScreenPoint(topLeftOnScreen);
    // Open, not ShowWindow as in the methods above, since the bar's window has to stay usable.
    Open();
}

ZPopupMenu& ZPopupMenu::GetRootMenu()
{
    return m_parentMenu ? m_parentMenu->GetRootMenu() : *this;
}

ZPopupMenu* ZPopupMenu::GetOpenSubMenu() const
{
    // The pointer may still name a sub-menu that has closed by itself, so that is checked here and
    // callers can rely on an open one.
    return m_openSubMenu && m_openSubMenu->IsOpen() ? m_openSubMenu.Get() : nullptr;
}

void ZPopupMenu::CloseSubMenu()
{
    // The pointer is cleared before the sub-menu closes, so that whatever runs during Close finds
    // none open.
    if (ZPopupMenu* subMenu = std::exchange(m_openSubMenu, nullptr)) {
        subMenu->Close();
        // The user is still in the menu, and may click at once.
        ZWindows::Get().AllowPresses();
    }
}

void ZPopupMenu::OpenSubMenuAt(int32_t index)
{
    if (!IsOpen() || !items.HasIndex(index))
        return;
    // Closing and opening windows can delete this menu or the sub-menu; both pointers are tested
    // again before they are used.
    const ZControlPtr self(this);
    const ZControlPtr subMenu(items[index].isEnabled ? GetItem(index).GetSubMenu() : nullptr);
    // Also covers a row without a sub-menu while none is open: both are null, and nothing has to
    // be done.
    if (subMenu == GetOpenSubMenu())
        return;
    CloseSubMenu();
    if (!self || !subMenu)
        return;

    m_openSubMenu = subMenu;
    subMenu->m_owner = this;
    subMenu->PrepareToShow();
    // After PrepareToShow, which clears it. Without it a choice in the sub-menu would not reach
    // the root.
    subMenu->m_parentMenu = this;
    // The submenu's first row lies beside this row: at the right, or at the left where the screen ends.
    const ZPoint right = ToScreen({GetWidth(), GetItemRect(index).top - GetClientRect().top});
    subMenu->PlaceAtScreenPoint(right);
    // A position left of the wanted one shows that the window was pushed back from the edge of the
    // screen and would cover this menu.
    if (subMenu->GetPosition().x < right.x)
        subMenu->PlaceAtScreenPoint({GetPosition().x - subMenu->GetWidth(), right.y});
    subMenu->Open();
    // The keys stay here, or Down would fall into every sub-menu that it passes.
    if (self)
        Activate();
}

void ZPopupMenu::ChooseCurrent()
{
    const int32_t index = GetCurrentIndex();
    if (!items.HasIndex(index) || !items[index].isEnabled)
        return;
    ZMenuItem& item = GetItem(index);
    if (item.GetSubMenu())
        return OpenSubMenuAt(index);
    ZPopupMenu& root = GetRootMenu();
    // Stored before the two posts, so that GetChosenItem and GetResult already answer for whoever
    // receives them. It goes to the root, since that is the menu the program knows. The shared
    // pointer keeps the item alive beyond the list.
    root.m_chosenItem = std::static_pointer_cast<ZMenuItem>(items.Share(index));
    item.OnChoose.Post({&item, item.value});
    root.OnResult.Post({&root, item.value});
    root.EndModal(ZModal_Ok);
}

void ZPopupMenu::EndModal(int32_t result)
{
    if (m_parentMenu)
        return m_parentMenu->EndModal(result);
    const ZControlPtr self(this);
    // Read before closing, after which IsOpen is false. A menu that isn't open yields null, so the
    // bar isn't told twice about one closing.
    const ZControlPtr<> bar = IsOpen() ? m_bar : nullptr;
    ZListBox::EndModal(result);
    if (bar)
        bar->ProcessKeyboardEvent({.kind = ZInput::PopupClosed, .value = result, .other = self.Get()});
}

// --- Input ---

bool ZPopupMenu::ProcessKeyboardEvent(const ZInputEvent& event)
{
    // The window manager closes the other menus itself, but takes a bar's menu for a tool window.
    if (event.kind == ZInput::ActivationChanged && !event.isActivated && IsOpen() && GetRootMenu().m_bar) {
        auto* other = dynamic_cast<ZPopupMenu*>(event.other.Get());
        // Activating another menu of the same chain, such as a sub-menu, is no reason to close;
        // anything else ends the chain.
        if (!other || &other->GetRootMenu() != &GetRootMenu()) {
            EndModal(ZModal_Cancel);
            return true;
        }
    }
    return ZListBox::ProcessKeyboardEvent(event);
}

void ZPopupMenu::OnItemClick(const ZInputEvent& event, int32_t index)
{
    m_wasPointedAt |= event.kind == ZInput::Move;
    // The item that is current from the start opens its sub-menu, too.
    if (event.IsMouse() && index == GetCurrentIndex() && GetItem(index).GetSubMenu() && !GetOpenSubMenu())
        OnSelectionChange.Post({this});
    ZListBox::OnItemClick(event, index);
}

bool ZPopupMenu::ChooseAt(ZPoint point)
{
    // Only the current row can be chosen, so a release over the border, an empty place or another
    // row does nothing.
    if (!GetClientRect().Contains(point) || HitTest(point) != GetCurrentIndex())
        return false;
    ChooseCurrent();
    return true;
}

bool ZPopupMenu::OnMouseUp(const ZMouseInput& input)
{
    // The list box finishes the press first, because choosing may close the menu and delete it.
    ZListBox::OnMouseUp(input);
    if (input.IsLeftButton())
        ChooseAt(input.point);
    return true;
}

// The end of a press that began elsewhere. The press that opened the menu chooses nothing while the pointer rests.
bool ZPopupMenu::ProcessUnhandledMouseEvent(const ZInputEvent& event)
{
    return event.kind == ZInput::LeftUp && m_wasPointedAt && ChooseAt(event.position);
}

// Only a menu whose columns don't fit on the screen has anything to scroll.
bool ZPopupMenu::OnMouseWheel(const ZMouseInput& input)
{
    return ZListView::OnMouseWheel(input);
}

bool ZPopupMenu::OnKeyDown(const ZInputEvent& event)
{
    // A choice can delete this menu, so members are touched after it only if self is still set.
    const ZControlPtr self(this);
    const int32_t index = GetCurrentIndex();
    switch (event.key) {
    case ZKey::Return:
    case ZKey::Space:
        ChooseCurrent();
        // OpenSubMenuAt leaves the keys with this menu; after Return or Space they are moved on to
        // the sub-menu.
        if (self && GetOpenSubMenu())
            GetOpenSubMenu()->Activate();
        return true;
    case ZKey::Escape: EndModal(ZModal_Cancel); return true;
    case ZKey::Left:
        // Items are numbered along the rows. With 3 columns, item 4 is in the second column and
        // Left goes to item 3; from there Left leaves the menu.
        if (index % GetColumns() > 0)
            return ZListBox::OnKeyDown(event);
        if (m_parentMenu) {
            // Closed through the parent, so that the parent's m_openSubMenu is cleared as well.
            m_parentMenu->CloseSubMenu();
            return true;
        }
        break;
    case ZKey::Right:
        // The key is used up even if the item is disabled and its sub-menu stays shut.
        if (items.HasIndex(index) && GetItem(index).GetSubMenu()) {
            OpenSubMenuAt(index);
            if (self && GetOpenSubMenu())
                GetOpenSubMenu()->Activate();
            return true;
        }
        if (index % GetColumns() < GetColumns() - 1)
            return ZListBox::OnKeyDown(event);
        break;
    default: return ZListBox::OnKeyDown(event);
    }
    // Reached only by Left in the first column of a menu without a parent, and by Right in the
    // last column on a row without a sub-menu. Right may come from deep in the chain, so the bar
    // is looked up in the root.
    if (ZControl* bar = GetRootMenu().m_bar)
        ForwardInputTranslated(*bar, event);
    return true;
}

bool ZPopupMenu::OnKeyUp(const ZInputEvent& event)
{
    // These two keys act when pressed, so their release is taken here and the list box doesn't see
    // it.
    return event.key == ZKey::Return || event.key == ZKey::Space || ZListBox::OnKeyUp(event);
}

// --- The standard context menus ---

static void AddHelpItem(ZPopupMenu& menu, ZControl& control, const char* description)
{
    // The handler runs after this function has returned. That works because the captured reference
    // stands for the control itself, not for the parameter.
    menu.AddItem("Help", description, ZStdIcon::Help, 2).OnChoose.AddHandler(&control, [&] { control.ShowHelp(); });
}

void ShowParameterMenu(ZControl& control, std::function<void()> reset)
{
    ZPopupMenu& menu = ZPopupMenu::Create(control);
    menu.AddItem("Default value", "Resets the parameter to its default value.", ZStdIcon::Reset, 1)
        .OnChoose.AddHandler(&control, std::move(reset));
    if (!control.GetHelpText().IsEmpty())
        AddHelpItem(menu, control, "Displays information about the parameter.");
    // Returns at once. The menu belongs to ZWindows, so nothing is deleted here.
    menu.ShowAtCursor();
}

void ShowHelpMenu(ZControl& control)
{
    ZPopupMenu& menu = ZPopupMenu::Create(control);
    AddHelpItem(menu, control, "Displays information about the control.");
    menu.ShowAtCursor();
}
