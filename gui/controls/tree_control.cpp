/*
 * Shows a tree of items as a flat list of rows. UpdateCells walks the open items from the root
 * into m_rows, and painting, the mouse and the keys then work with row numbers. Opening and
 * selecting change the items first and let the rows follow through Refresh. m_selected and
 * m_itemToReveal are plain pointers into the tree, which ForgetItem clears when their item goes
 * away. An item that can't be scrolled to yet waits in m_itemToReveal for the next layout. Saved
 * state finds its items again by their names.
 */
#include "gui/controls/tree_control.h"
#include "gui/controls/control_help.h"
#include "gui/controls/list_item.h"

// Design pixels: before the first level, and for each level. An expander stands in the last step of its indent.
constexpr int32_t LeftMargin = 4;
constexpr int32_t Indent = 16;
// Design pixels that a line leaves free above and below the middle of an expander.
constexpr int32_t ExpanderGap = 6;
// What the levels leave of a row, unless that is more than half of it.
constexpr int32_t LeastCaptionRoom = 160;

ZTreeControl::ZTreeControl(ZControl* parent, ZString name)
    : ZListView(parent, std::move(name))
{
}

ZTreeControl::~ZTreeControl()
{
    // The items still call ForgetItem.
    m_root.reset();
}

void ZTreeControl::ReadDescription(const ZXmlItem& item)
{
    ZListView::ReadDescription(item);
    showRoot = item.GetAttributeBool("showroot", showRoot);
    ZTreeItem* selected = nullptr;
    // Without an item element an existing root stays, and only a tree without one gets a new root.
    if (const ZXmlItem* element = item.FindSubItem("item"))
        ReadItem(CreateRoot(), *element, selected);
    else if (!m_root)
        CreateRoot();
    Refresh();
    // Null when no item was marked, which SelectItem ignores.
    SelectItem(selected);
    // Comes last, so it overrides the open attributes of the items below the root. The root's own
    // state stays.
    if (item.HasAttribute("open"))
        SetOpenAll(nullptr, item.GetAttributeBool("open"));
}

void ZTreeControl::ReadItem(ZTreeItem& item, const ZXmlItem& element, ZTreeItem*& selected)
{
    // All rows have the height of one line.
    item.caption.textFlags = ZText_OneLine;
    item.caption.ReadDescription(element);
    item.checkState = ReadCheckState(element);
    item.hasCheckBox = element.GetAttributeBool("hascheckbox", true);
    item.isEnabled = element.GetAttributeBool("enabled", true);
    item.SetOpen(element.GetAttributeBool("open", true));
    // The reference is shared by the whole recursion, so of several marked items the last one in
    // document order wins.
    if (element.GetAttributeBool("selected"))
        selected = &item;
    for (const ZXmlItem& child : element.SubItems("item"))
        ReadItem(item.Add(), child, selected);
}

// --- Items and rows ---

void ZTreeControl::SetRoot(std::unique_ptr<ZTreeItem> root)
{
    // This deletes the former tree, whose items call ForgetItem and so clear the selection and the
    // rows that pointed to them.
    m_root = std::move(root);
    if (m_root)
        m_root->ForEachLoaded([&](ZTreeItem& item) { item.m_tree = this; });
    InvalidateMinimalSize();
    Invalidate();
}

void ZTreeControl::ForgetItem(const ZTreeItem& item)
{
    for (ZTreeItem** link : {&m_selected, &m_itemToReveal})
        if (*link == &item)
            *link = nullptr;
    // Pending events hold the item's address and must not be delivered after its end. Items that
    // were never posted leave the queues alone.
    if (item.m_wasPosted) {
        OnCheckChange.DiscardPending();
        OnOpenChange.DiscardPending();
    }
    // All rows go at once, so when a whole tree is deleted, the first item does the work and the
    // others return here.
    if (m_rows.empty())
        return;
    // The next layout makes the rows again.
    m_rows.clear();
    InvalidateMinimalSize();
    Invalidate();
}

void ZTreeControl::Post(ZEventOf<ZTreeItemArgs>& event, ZTreeItem& item)
{
    // The flag keeps what an earlier post has set, since ForgetItem has to know of any event that
    // may still be pending.
    item.m_wasPosted |= event.Post({{this}, &item});
}

int32_t ZTreeControl::FindRow(const ZTreeItem* item) const
{
    // Gives -1 for null and for an item without a row, such as one below a closed item.
    const auto found = std::ranges::find(m_rows, item);
    return found == m_rows.end() ? -1 : int32_t(found - m_rows.begin());
}

void ZTreeControl::MeasureRows()
{
    SetRowMetrics(GetFixedRowHeight(), ZStdMetric::DefaultTreeItemHeight, ZStdMetric::TreeItemCheckBoxSize);
}

ZSize ZTreeControl::GetContentMinimalSize()
{
    // The row height has to be measured before it is used below.
    MeasureRows();
    return {0, minVisibleRows * GetRowHeight()};
}

void ZTreeControl::AddRows(ZTreeItem& item)
{
    // A hidden root has no row, but its children are still added only while it is open. The
    // deepest level counts just the items that have rows.
    if (showRoot || &item != m_root.get()) {
        m_rows.push_back(&item);
        m_deepestLevel = std::max(m_deepestLevel, GetLevel(item));
    }
    if (item.IsOpen())
        for (const auto& child : item.GetChildren())
            AddRows(*child);
}

void ZTreeControl::UpdateCells()
{
    MeasureRows();
    m_rows.clear();
    m_deepestLevel = 0;
    if (m_root)
        AddRows(*m_root);
    // The selected item may have lost its row when an item above it was closed. The first row then
    // takes over without an event, and an earlier request to reveal another item keeps precedence.
    if (FindRow(m_selected) < 0) {
        m_selected = GetRowItem(0);
        m_itemToReveal = m_itemToReveal ? m_itemToReveal : m_selected;
    }
    SetColumns(1);
    // Before the first layout nothing can be scrolled, so m_itemToReveal is kept for a later call.
    if (!IsLaidOut())
        return;
    // The request is used up even when its item has no row.
    if (const int32_t row = FindRow(std::exchange(m_itemToReveal, nullptr)); row >= 0)
        ScrollIntoView(row);
}

// --- Selecting, opening and checking ---

void ZTreeControl::SelectItem(ZTreeItem* item, bool notify)
{
    // Selecting the same item again neither posts an event nor scrolls.
    if (!item || item == m_selected)
        return;
    m_selected = item;
    Invalidate();
    if (notify)
        OnSelectionChange.Post({this});
    EnsureItemVisible(item);
}

void ZTreeControl::EnsureItemVisible(ZTreeItem* item)
{
    if (!item)
        return;
    // Otherwise the item is hidden below a closed one or there is no layout yet: its ancestors are
    // opened, and UpdateCells scrolls to it later.
    if (const int32_t row = FindRow(item); row >= 0 && IsLaidOut())
        return ScrollIntoView(row);
    for (ZTreeItem* ancestor = item->GetParent(); ancestor; ancestor = ancestor->GetParent())
        ancestor->SetOpen(true);
    m_itemToReveal = item;
    Refresh();
}

void ZTreeControl::ToggleCheck(ZTreeItem& item)
{
    if (!item.isEnabled || !item.hasCheckBox)
        return;
    // Any state other than Off, not just On, turns to Off.
    item.checkState = item.checkState == ZCheckState::Off ? ZCheckState::On : ZCheckState::Off;
    InvalidateItem(FindRow(&item));
    Post(OnCheckChange, item);
}

void ZTreeControl::ToggleOpen(ZTreeItem& item)
{
    if (!item.HasChildren())
        return;
    // Has to happen before closing: the selected item would lose its row, and UpdateCells would
    // jump to the first one instead of staying here.
    if (item.IsOpen() && item.Contains(m_selected))
        m_selected = &item;
    item.SetOpen(!item.IsOpen());
    Refresh();
    // The last child is revealed first to bring the new rows into view. The item itself comes
    // second, so it has the final say when they don't all fit.
    if (item.IsOpen()) {
        if (!item.GetChildren().empty())
            EnsureItemVisible(item.GetChildren().back().get());
        EnsureItemVisible(&item);
    }
    Post(OnOpenChange, item);
    // Posted on every toggle, even when the selection has stayed the same.
    OnSelectionChange.Post({this});
}

void ZTreeControl::SetOpenAll(ZTreeItem* item, bool isOpen)
{
    item = item ? item : m_root.get();
    if (!item)
        return;
    // Opening reaches all loaded levels below. Closing affects only the direct children, so deeper
    // items keep their state for when these are opened again. The item itself isn't changed.
    for (const auto& child : item->GetChildren()) {
        if (isOpen)
            child->ForEachLoaded([](ZTreeItem& below) { below.SetOpen(true); });
        else
            child->SetOpen(false);
    }
    for (ZTreeItem* ancestor = item->GetParent(); ancestor; ancestor = ancestor->GetParent())
        ancestor->SetOpen(isOpen);
}

// A click in a tree with singleBranch. The item's own branch isn't closed, since a lazy one would delete the item.
void ZTreeControl::OpenBranch(ZTreeItem& item)
{
    // The selection moves before other branches are closed, since closing a lazy one may delete
    // the item selected until now.
    SelectItem(&item, true);
    // A branch is a direct child of the root. A click on the root itself therefore closes all of
    // them.
    if (closesOtherBranches)
        for (const auto& branch : m_root->GetChildren())
            if (!branch->Contains(&item))
                branch->SetOpen(false);
    item.SetOpen(true);
    // Set here because SelectItem does nothing for an item already selected, and because closing
    // the other branches moves the rows.
    m_itemToReveal = &item;
    Refresh();
}

// --- Painting ---

// The tree doesn't scroll sideways: where the deepest row would leave the cell, the levels move closer together.
int32_t ZTreeControl::GetLevelOffset(int32_t level, const ZRect& cell) const
{
    // For a cell 400 wide at a scale of 1 the levels get max(240, 200) = 240. With a deepest level
    // of 20, each step shrinks from 16 to 12. A cell 200 wide would leave only 40, so half of it,
    // 100, is used. The divisor is at least 1 because the deepest level may be 0.
    const int32_t room = std::max(cell.Width() - ScaleLength(LeastCaptionRoom), cell.Width() / 2);
    return ScaleLength(LeftMargin) + std::min(level * ScaleLength(Indent), level * room / std::max(m_deepestLevel, 1));
}

ZTreeControl::RowParts ZTreeControl::GetRowParts(int32_t row) const
{
    const ZTreeItem& item = *GetRowItem(row);
    const ZRect cell = GetItemRect(row);
    const int32_t indent = ScaleLength(Indent);
    int32_t x = cell.left + GetLevelOffset(GetLevel(item), cell);
    // Cuts the next piece off the row's left end. Right edges are inclusive, so a width of 0 gives
    // a right edge left of the left one, as for an item without a check box.
    const auto take = [&](int32_t width) {
        x += width;
        return ZRect{x - width, cell.top, x - 1, cell.bottom};
    };
    // The order matters, as each call moves x on; braces guarantee evaluation from left to right.
    // From x = 20, an indent of 16 gives the expander 20 to 35, and the next part starts at 36.
    // The caption takes the rest up to cell.right.
    return {take(indent), take(ShowsCheckBox(item) ? GetCheckBoxRoom() : 0), take(cell.right + 1 - x)};
}

void ZTreeControl::PaintItem(ZDrawer& drawer, const ZRect& cell, int32_t row, ZPartState state)
{
    ZTreeItem& item = *GetRowItem(row);
    ZStyles& style = GetStyle();
    const RowParts parts = GetRowParts(row);
    state.isSelected = &item == m_selected;
    // A disabled item loses all flags, which also reaches the lines, the expander, the check box
    // and the caption below.
    if (!item.isEnabled)
        state.flags = 0;
    style.PaintPart(ZStylePart::Row, drawer, cell, state);

    // The small parts follow only the enabled state; the row and the caption get all flags.
    const uint8_t flags = state.flags & ZDraw_Enabled;
    const auto paintLine = [&](const ZRect& rect) { style.PaintPart(ZStylePart::Line, drawer, rect, {flags}); };
    // At least one pixel, so that lines don't vanish at a small scale.
    const int32_t thickness = std::max(ScaleLength(1), 1);
    const int32_t middle = cell.top + (cell.Height() - thickness) / 2;
    const int32_t gap = item.HasChildren() ? ScaleLength(ExpanderGap) : 0;
    // The item's own line comes from above and turns to its caption; an ancestor's passes on to its next sibling.
    const ZTreeItem* each = &item;
    // Climbs from the item to the root, one level per step, and draws in each level's column. The
    // root has no parent and therefore no line.
    for (int32_t level = GetLevel(item); showLines && each->GetParent(); --level, each = each->GetParent()) {
        const int32_t left = cell.left + GetLevelOffset(level, cell) + (parts.expander.Width() - thickness) / 2;
        const int32_t right = left + thickness - 1;
        const bool isLast = each == each->GetParent()->GetChildren().back().get();
        if (each == &item) {
            // For a row of height 20 that starts at 100, with a thickness of 1 and a gap of 6, the
            // middle is 109. The upper line covers 100 to 102 and the lower one starts at 116,
            // which leaves the expander free.
            paintLine({left, cell.top, right, middle - gap - 1});
            if (!isLast)
                paintLine({left, middle + thickness + gap, right, cell.bottom});
            if (!gap)
                paintLine({left, middle, parts.expander.right - ScaleLength(2), middle + thickness - 1});
        } else if (!isLast && left < parts.expander.left) {
            // When the levels are squeezed together, an ancestor's column may coincide with the
            // item's own expander; such a line is left out.
            paintLine({left, cell.top, right, cell.bottom});
        }
    }
    if (item.HasChildren())
        style.PaintPart(ZStylePart::Expander, drawer, parts.expander, {flags, item.IsOpen()});
    if (ShowsCheckBox(item))
        style.PaintPart(
            ZStylePart::CheckBox, drawer, GetCheckBoxRect(parts.checkBoxRoom), {flags, false, item.checkState});
    drawer.GetStyle()->SetDrawFlags(state.flags);
    PlacedInRow(GetItemCaption(item)).Paint(drawer, parts.caption);
}

// --- Input ---

bool ZTreeControl::OnMouseDown(const ZMouseInput& input)
{
    if (!m_root || !input.IsLeftButton() || !GetClientRect().Contains(input.point))
        return false;
    const int32_t row = HitTest(input.point);
    ZTreeItem* item = GetRowItem(row);
    // A click on the empty area below the rows is taken, but keeps the selection.
    if (!item)
        return true;

    const RowParts parts = GetRowParts(row);
    // The check box goes first and doesn't select the item. An expander area without children
    // counts as part of the row, so a click there selects.
    if (parts.checkBoxRoom.Contains(input.point)) {
        ToggleCheck(*item);
    } else if (parts.expander.Contains(input.point) && item->HasChildren()) {
        ToggleOpen(*item);
    } else if (singleBranch) {
        OpenBranch(*item);
    } else {
        SelectItem(item, true);
        if (input.IsDoubleClick())
            ToggleOpen(*item);
    }
    return true;
}

ZString ZTreeControl::GetCommandText() const
{
    const ZTreeItem* item = GetRowItem(HitTest(GetCursorPosition()));
    return item ? item->GetName() : ZString();
}

ZCursor ZTreeControl::GetCursorAt(ZPoint point)
{
    if (const int32_t row = HitTest(point); row >= 0) {
        const RowParts parts = GetRowParts(row);
        // These are the areas that OnMouseDown treats as buttons; the two conditions have to
        // agree.
        if (parts.checkBoxRoom.Contains(point) || (parts.expander.Contains(point) && GetRowItem(row)->HasChildren()))
            return ZCursor::Link;
    }
    return ZListView::GetCursorAt(point);
}

bool ZTreeControl::OnKeyDown(const ZInputEvent& event)
{
    if (!m_selected)
        return ZListView::OnKeyDown(event);
    // Space belongs to the check box where one is shown, and otherwise opens or closes the item
    // like Return.
    if (event.key == ZKey::Space && ShowsCheckBox(*m_selected)) {
        ToggleCheck(*m_selected);
    } else if (event.key == ZKey::Space || event.key == ZKey::Return) {
        ToggleOpen(*m_selected);
    } else if (const auto row = FindKeyTarget(event.key, FindRow(m_selected))) {
        ScrollIntoView(*row);
        SelectRow(*row, true);
    } else {
        return ZListView::OnKeyDown(event);
    }
    return true;
}

bool ZTreeControl::OnKeyUp(const ZInputEvent& event)
{
    // The release of a key that OnKeyDown handles is taken as well. The row 0 is only a stand-by
    // start, since just the existence of a target matters here.
    const bool isOurs = event.key == ZKey::Space || event.key == ZKey::Return || FindKeyTarget(event.key, 0);
    return (m_selected && isOurs) || ZListView::OnKeyUp(event);
}

// --- Saved state and help ---

// The names from the top level down to the item.
static void WritePath(const ZTreeItem& item, ZXmlItem& path)
{
    // The root is left out, as FollowPath starts from it. The parents are written first, so an
    // item B below A gives the steps A, B.
    if (!item.GetParent())
        return;
    WritePath(*item.GetParent(), path);
    if (const ZString name = item.GetName(); !name.IsEmpty())
        path.AddSubItem("item").SetAttribute("id", name);
}

// The deepest item that is still there.
static ZTreeItem& FollowPath(ZTreeItem& root, const ZXmlItem& path)
{
    ZTreeItem* item = &root;
    for (const ZXmlItem& step : path.SubItems("item")) {
        ZTreeItem* child = item->FindChild(step.GetAttributeText("id"));
        // For a path A, B, C whose B is gone, the result is A; when even the first name is
        // missing, it is the root.
        if (!child)
            break;
        item = child;
    }
    return *item;
}

bool ZTreeControl::SaveWindowState(ZXmlItem& item)
{
    item.Clear();
    const bool isWritten = ZListView::SaveWindowState(item);
    if (!m_root)
        return isWritten;
    if (m_selected)
        WritePath(*m_selected, item.AddSubItem("selected"));
    // A closed root would make SaveItemState return before its children unless checks are saved
    // too, and a hidden root can't be opened by the user.
    if (!showRoot)
        m_root->SetOpen(true);
    SaveItemState(*m_root, item);
    return true;
}

bool ZTreeControl::SaveItemState(ZTreeItem& item, ZXmlItem& element)
{
    const bool isChecked = itemChecks && item.checkState != ZCheckState::Off;
    if (isChecked)
        element.SetAttribute("check", int8_t(1));
    // Without checks nothing below a closed item is recorded. With them the children are still
    // visited, since a checked one may lie below a closed item.
    if (item.IsOpen())
        element.SetAttribute("open", int8_t(1));
    else if (!itemChecks)
        return false;

    bool isWritten = isChecked || item.IsOpen();
    for (const auto& child : item.m_children) {
        const ZString name = child->GetName();
        ZXmlItem& childElement = element.AddSubItem("item");
        // The element is added before it is known whether the child has anything to save, and
        // removed again if not. A child without a name is skipped with all that lies below it, as
        // loading could not find it.
        if (!name.IsEmpty() && SaveItemState(*child, childElement)) {
            childElement.SetAttribute("id", name);
            isWritten = true;
        } else {
            childElement.Remove();
        }
    }
    return isWritten;
}

void ZTreeControl::LoadWindowState(const ZXmlItem& item)
{
    ZListView::LoadWindowState(item);
    if (!m_root)
        return;
    // The saved state lists only open and checked items, so everything else has to be reset first.
    m_root->ForEachLoaded([](ZTreeItem& each) {
        each.checkState = ZCheckState::Off;
        each.SetOpen(false);
    });
    LoadItemState(*m_root, item);
    if (!showRoot)
        m_root->SetOpen(true);
    // Starts with all branches closed. SelectItem below then opens those that lead to the selected
    // item.
    if (singleBranch)
        SetOpenAll(nullptr, false);
    // Cleared so that the former selection doesn't survive the load and SelectItem doesn't take it
    // for the current one.
    m_selected = nullptr;
    Refresh();
    const ZXmlItem* path = item.FindSubItem("selected");
    // Without a usable path this is the root. If that is hidden, it has no row, and the next
    // UpdateCells selects the first row instead.
    SelectItem(path ? &FollowPath(*m_root, *path) : m_root.get());
    // Also for the first row: the owner doesn't know which item was selected before.
    OnSelectionChange.Post({this});
}

void ZTreeControl::LoadItemState(ZTreeItem& item, const ZXmlItem& element)
{
    if (itemChecks)
        item.checkState = ReadCheckState(element);
    // Opened before the children are looked up, so that a lazy branch can have them by then. A
    // missing attribute means closed.
    item.SetOpen(element.GetAttributeBool("open"));
    // Saved names that the tree no longer has are skipped together with what is saved below them.
    for (const ZXmlItem& childElement : element.SubItems("item"))
        if (ZTreeItem* child = item.FindChild(childElement.GetAttributeText("id")))
            LoadItemState(*child, childElement);
}

void ZTreeControl::WriteHelpInfo(ZXmlItem& item) const
{
    ZListView::WriteHelpInfo(item);
    item.SetAttribute("controlname", "Tree-control");
    AddHelpLines(item,
        {"<control>Left mouse button</control> selects an item. If you click on a check-box, the item will be "
         "checked/unchecked.",
            "<control>Mouse-wheel</control>, <control>Up</control> and <control>Down</control> arrow keys, "
            "<control>Page Up</control> and <control> Page Down</control> move the selection.",
            "<control>Enter</control> opens/closes the selected item.",
            "<control>Space</control> checks or unchecks the selected item.",
            "<control>Home</control> key selects the topmost item, <control>End</control> selects the last one."});
}
