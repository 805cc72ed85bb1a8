/*
 * Fills the list from a description, keeps its current item, selection and check marks, sizes and
 * paints the cells, and saves and restores the user's choices. The current index lives in
 * m_current, apart from the isSelected flags of the items, which count only with multiSelect.
 * After the items change, UpdateCells brings the indexes back into range, then measures the rows,
 * then sets the columns. Measuring goes through MeasureCaptions, whose results stay cached in the
 * items until m_measureStamp moves on.
 */
#include "gui/controls/list_box.h"
#include "gui/controls/control_help.h"
#include <map>

// Design pixels at both sides of a caption.
constexpr int32_t CaptionMargin = 2;

ZListBox::ZListBox(ZControl* parent, ZString name)
    : ZListView(parent, std::move(name))
{
}

void ZListBox::ReadDescription(const ZXmlItem& item)
{
    // Each attribute falls back to the present value of its field, so what a derived class or the
    // caller has set before survives a description that doesn't mention it.
    ZListView::ReadDescription(item);
    multiSelect = item.GetAttributeBool("multiselect", multiSelect);
    selectOnMove = item.GetAttributeBool("selectonmove", selectOnMove);
    itemMovable = item.GetAttributeBool("itemmovable", itemMovable);
    // At least one column, as MeasureRows divides by the count: "0" becomes 1.
    columnCount = std::clamp(item.GetAttributeInt("columncount", columnCount), 1, 4096);
    computeColumnCount = item.GetAttributeBool("computecolumncount", computeColumnCount);
    ReadItems(item);
    // Only after ReadItems, since SelectItem ignores an index that has no item yet. Without the
    // attribute, -1 leaves the current item alone.
    SelectItem(item.GetAttributeInt("selected", -1));
}

void ZListBox::ReadItems(const ZXmlItem& description)
{
    for (const ZXmlItem& element : description.SubItems("item"))
        items.Add().ReadDescription(element);
}

// An exact match ends the search at once, while the first similar one is only remembered. With the
// items "brass" and "Brass", a search for "Brass" passes 0 and returns 1. An empty text never
// enters the loop and gives -1.
int32_t ZListBox::FindItemByText(const ZString& text) const
{
    int32_t similar = -1;
    for (int32_t i = 0; i < GetCount() && !text.IsEmpty(); ++i) {
        const ZString itemText = items[i].GetText();
        if (itemText.View() == text.View())
            return i;
        if (similar < 0 && EqualNoCaseFolded(itemText, text))
            similar = i;
    }
    return similar;
}

// --- Selection ---

void ZListBox::SelectItem(const ZValueBinding<int32_t>& index, bool notify)
{
    if (!items.HasIndex(index.Get()))
        return;
    // Read before Assign, which may replace the bound variable and with it the old index.
    const int32_t former = GetCurrentIndex();
    m_current.Assign(index);
    m_anchor = GetCurrentIndex();
    // The new binding and the anchor are in place by now, even if the index is the same. Only
    // repainting, the event and scrolling are left out.
    if (m_anchor == former)
        return;
    InvalidateItem(former);
    InvalidateItem(m_anchor);
    if (notify)
        OnSelectionChange.Post({this});
    ScrollIntoView(m_anchor);
}

void ZListBox::SetSelection(int32_t index, bool notify)
{
    if (multiSelect && items.HasIndex(index)) {
        // The exchange hands notify to SelectAll and clears it for SelectItem below, so one call
        // posts one event and not two. The flag of the item can then be set directly, as SelectAll
        // has already asked for a repaint.
        SelectAll(false, std::exchange(notify, false));
        items[index].isSelected = true;
    }
    SelectItem(index, notify);
}

void ZListBox::SetItemSelected(int32_t index, bool isSelected, bool notify)
{
    // The exchange sets the flag as part of the test. It must stay last, so that it runs only for
    // a valid index and with multiSelect. An item that already has the state causes no repaint and
    // no event.
    if (!multiSelect || !items.HasIndex(index) || std::exchange(items[index].isSelected, isSelected) == isSelected)
        return;
    InvalidateItem(index);
    if (notify)
        OnSelectionChange.Post({this});
}

void ZListBox::SelectAll(bool isSelected, bool notify)
{
    if (!multiSelect)
        return;
    for (ZListItem& item : items)
        item.isSelected = isSelected;
    Invalidate();
    // Posted even if no flag has changed.
    if (notify)
        OnSelectionChange.Post({this});
}

bool ZListBox::AreAllSelected() const
{
    // Also true for an empty list.
    return std::ranges::all_of(items, &ZListItem::isSelected);
}

// --- Check boxes ---

void ZListBox::SetItemCheck(int32_t index, ZCheckState state, bool notify)
{
    if (!items.HasIndex(index) || items[index].GetCheckState() == state)
        return;
    items[index].SetCheckState(state);
    InvalidateItem(index);
    if (notify)
        OnCheckChange.Post({{this}, items.Share(index)});
}

void ZListBox::SetCheckOfSelected(ZCheckState state, bool notify)
{
    // Goes through SetItemCheck, so each item that really changes posts an event of its own.
    for (int32_t i = 0; multiSelect && i < GetCount(); ++i)
        if (items[i].isSelected && items[i].isEnabled)
            SetItemCheck(i, state, notify);
}

void ZListBox::ToggleItemCheck(int32_t index, bool notify)
{
    if (!items.HasIndex(index))
        return;
    const ZListItem& item = items[index];
    // The item that was hit decides for the whole selection; the others aren't inverted one by
    // one. If it is checked and another selected item isn't, both end up unchecked. If it is
    // selected but disabled, it keeps its state and the enabled ones still follow.
    const ZCheckState state = item.IsChecked() ? ZCheckState::Off : ZCheckState::On;
    if (multiSelect && item.isSelected)
        SetCheckOfSelected(state, notify);
    else if (item.isEnabled)
        SetItemCheck(index, state, notify);
}

int32_t ZListBox::HitTestCheckBox(ZPoint point) const
{
    const int32_t index = HitTest(point);
    return ShowsCheckBox(index) && GetCheckBoxRect(GetItemRect(index)).Contains(point) ? index : -1;
}

// --- Measuring ---

int32_t ZListBox::GetCellPadding() const
{
    // Must agree with PaintItem and PaintItemContent, or captions would be wrapped at another
    // width than they are painted in.
    return (itemChecks ? GetCheckBoxRoom() : 0) + 2 * ScaleLength(CaptionMargin);
}

ZSize ZListBox::MeasureCaptions(int32_t cellWidth)
{
    // A new stamp makes the measures of all items stale at once, without a visit to each.
    if (std::exchange(m_measuredFont, font) != font)
        ++m_measureStamp;
    ZControlStyle style = GetDrawerStyle();
    // At least 1, also where the padding is wider than the cell.
    const int32_t width = std::max(cellWidth - GetCellPadding(), 1);

    ZSize largest;
    const auto measure = [&](ZListItem& item) {
        const ZCaption& caption = item.GetCaption();
        ZListItem::Measures& measures = item.m_measures;
        if (measures.stamp != m_measureStamp)
            measures = {m_measureStamp, caption.Measure(style), caption.IsMultiLine()};
        // Only a multi-line caption that is too wide gets wrapped; a single-line one keeps its
        // natural size. The wrapped height is cached for one width, so resizing measures just the
        // wrapped captions again.
        const bool isWrapped = measures.wraps && measures.natural.width > width;
        if (isWrapped && measures.wrapped.width != width)
            measures.wrapped = {width, caption.MeasureHeight(style, width)};
        const ZSize size = isWrapped ? measures.wrapped : measures.natural;
        // Width and height may come from different items: 80 x 16 and 40 x 30 give 80 x 30.
        largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
    };
    if (sampleItem)
        measure(*sampleItem);
    else
        std::ranges::for_each(items, measure);
    return largest;
}

void ZListBox::MeasureRows()
{
    // While the list has no area, captions are measured without a limit, so nothing wraps.
    // Otherwise a list 300 pixels wide with 3 columns measures them for cells of 100.
    const int32_t cellWidth = GetClientRect().IsEmpty() ? INT32_MAX : GetClientRect().Width() / ChooseColumnCount();
    SetRowMetrics(itemHeight > 0 ? GetFixedRowHeight() : MeasureCaptions(cellWidth).height,
        ZStdMetric::DefaultListBoxItemHeight, ZStdMetric::ListBoxItemCheckBoxSize);
}

int32_t ZListBox::ChooseColumnCount()
{
    constexpr int32_t Gap = 16;
    if (computeColumnCount) {
        const int32_t columnWidth = MeasureCaptions().width + GetCellPadding() + ScaleLength(Gap);
        // With captions up to 84 pixels, a padding of 4 and the gap of 16, a column takes 104, so
        // 500 pixels hold 4 columns. Three items would get only 3, and a list narrower than 104
        // still gets 1.
        columnCount = std::max(std::min(GetClientRect().Width() / columnWidth, GetCount()), 1);
    }
    return std::max(columnCount, 1);
}

ZSize ZListBox::GetContentMinimalSize()
{
    // First, because the height below is a multiple of the row height that this sets.
    MeasureRows();
    // Computed columns follow from the width, so they mustn't hold it up.
    return {GetCheckBoxRoom() * (computeColumnCount ? 1 : columnCount), minVisibleRows * GetRowHeight()};
}

void ZListBox::UpdateCells()
{
    int32_t current = std::max(GetCurrentIndex(), 0);
    // Looks forward only. If all items from here to the end are disabled, the index runs past the
    // end and is brought back to the last item below. In an empty list it stays 0.
    while (skipsDisabled && items.HasIndex(current) && !items[current].isEnabled)
        ++current;
    const int32_t last = std::max(GetCount() - 1, 0);
    m_current.Set(std::min(current, last));
    m_anchor = std::min(m_anchor, last);
    // After m_current has been corrected, as that item gets selected. No event is posted, and in
    // an empty list SetItemSelected ignores the index.
    if (multiSelect && keepsSelection && std::ranges::none_of(items, &ZListItem::isSelected))
        SetItemSelected(GetCurrentIndex(), true);
    MeasureRows();
    SetColumns(ChooseColumnCount());
}

void ZListBox::OnStyleChanged()
{
    // Captions are measured with the style, so their cached sizes no longer hold. Raised before
    // the base runs, so that any measuring it sets off starts afresh.
    ++m_measureStamp;
    ZListView::OnStyleChanged();
}

// --- Painting ---

ZRect ZListBox::GetItemRect(int32_t index) const
{
    const ZRect cell = ZListView::GetItemRect(index);
    if (index != GetCurrentIndex() || !IsCarryingItem() || cell.IsEmpty())
        return cell;
    // An item at (0, 40) gripped at (10, 5) inside its cell, with the pointer now at (30, 70), is
    // moved by (20, 25). In a single column it moves only by the 25 downwards.
    const ZPoint distance = m_press->pointer - *m_press->grip - cell.TopLeft();
    return cell + ZPoint{GetColumns() > 1 ? distance.x : 0, distance.y};
}

void ZListBox::PaintItem(ZDrawer& drawer, const ZRect& cell, int32_t index, ZPartState state)
{
    ZListItem& item = items[index];
    state.isSelected = IsItemSelected(index);
    state.checkState = item.GetCheckState();
    // A disabled item loses all flags, not just the enabled one, so it shows no other state that
    // they carry.
    if (!item.isEnabled)
        state.flags = 0;
    drawer.GetStyle()->SetDrawFlags(state.flags);
    // True means that the item has painted its whole row, so background, check box and caption are
    // skipped.
    if (item.PaintRow(drawer, cell, state))
        return;
    if (!item.PaintBackground(drawer, cell, state))
        GetStyle().PaintPart(ZStylePart::Row, drawer, cell, state);

    ZRect rest = cell;
    if (ShowsCheckBox(index)) {
        // The box takes over only whether the item is enabled, not the other flags of the row.
        state.flags &= ZDraw_Enabled;
        GetStyle().PaintPart(ZStylePart::CheckBox, drawer, GetCheckBoxRect(cell), state);
        // One margin less, since PaintItemContent adds it again. With room for 20 pixels and a
        // margin of 2, the rest begins at 18 and the caption at 20.
        rest.left += GetCheckBoxRoom() - ScaleLength(CaptionMargin);
    }
    PaintItemContent(drawer, rest, index);
}

void ZListBox::PaintItemContent(ZDrawer& drawer, const ZRect& rect, int32_t index)
{
    const int32_t margin = ScaleLength(CaptionMargin);
    items[index].GetCaption().Paint(drawer, ZInsets{margin, 0, margin, 0}.Shrink(rect));
}

// --- Saved state and help ---

bool ZListBox::SaveWindowState(ZXmlItem& item)
{
    // Rows are saved by their text and not by their index, so the state still fits after items
    // were moved or added. Those without a text can't be found again and are left out.
    bool isWritten = ZListView::SaveWindowState(item);
    if (const ZListItem* current = GetCurrentItem(); current && !current->GetText().IsEmpty()) {
        item.SetAttribute("selected", current->GetText());
        isWritten = true;
    }
    for (const ZListItem& row : items) {
        const bool isChecked = itemChecks && row.IsChecked();
        const bool isSelected = multiSelect && row.isSelected;
        if (!(isChecked || isSelected) || row.GetText().IsEmpty())
            continue;
        ZXmlItem& element = item.AddSubItem("item");
        element.SetAttribute("id", row.GetText());
        if (isChecked)
            element.SetAttribute("check", int32_t(row.GetCheckState()));
        if (isSelected)
            element.SetAttribute("selected", 1);
        isWritten = true;
    }
    return isWritten;
}

void ZListBox::LoadWindowState(const ZXmlItem& item)
{
    ZListView::LoadWindowState(item);
    // A missing or unknown text gives -1, which SelectItem ignores.
    SelectItem(FindItemByText(item.GetAttributeText("selected")), true);
    if (!itemChecks && !multiSelect)
        return;

    // Searching the items for each element would take quadratic time.
    std::map<std::u16string, int32_t, std::less<>> indexes;
    // For equal texts emplace keeps the first index, as FindItemByText does.
    for (int32_t i = 0; i < GetCount(); ++i)
        indexes.emplace(items[i].GetText().View(), i);
    std::vector<const ZXmlItem*> elements(size_t(GetCount()), nullptr);
    for (const ZXmlItem& element : item.SubItems("item")) {
        const ZString id = element.GetAttributeText("id");
        const auto found = indexes.find(id.View());
        // The slow search, which also accepts other case and accents, runs only for an id without
        // an exact match. If two elements lead to the same item, the later one counts.
        if (const int32_t index = found != indexes.end() ? found->second : FindItemByText(id); index >= 0)
            elements[size_t(index)] = &element;
    }
    // Visits all items and not just the saved ones: SaveWindowState writes nothing for a row that
    // is neither checked nor selected, so a missing element means off.
    for (int32_t i = 0; i < GetCount(); ++i) {
        const ZXmlItem* element = elements[size_t(i)];
        if (ShowsCheckBox(i))
            SetItemCheck(i, element ? ReadCheckState(*element) : ZCheckState::Off, true);
        SetItemSelected(i, element && element->GetAttributeBool("selected"), true);
    }
}

void ZListBox::WriteHelpInfo(ZXmlItem& item) const
{
    ZListView::WriteHelpInfo(item);
    // The texts follow the flags as they are at the time of the call.
    item.SetAttribute("controlname", multiSelect ? "Multi-selection listbox" : "Listbox");
    AddHelpLines(item,
        {"<control>Left mouse button</control> selects an item. If you click on a check-box, the item will be "
         "checked/unchecked."});
    if (itemMovable)
        AddHelpLines(item,
            {"<control>Left mouse button drag</control> changes the order of items by moving the selected item(s)."});
    AddHelpLines(item,
        {"<control>Mouse-wheel</control> scrolls the view.",
            "<control>Arrow keys</control>, <control>Page Up</control> and <control> Page Down</control> move the "
            "selection.",
            "<control>Space</control> checks or unchecks the selected item(s).",
            "<control>Home</control> key selects the first item, <control>End</control> selects the last one."});
    if (multiSelect)
        AddHelpLines(item,
            {"<control>Click with Ctrl</control> inverts the items selection state.",
                "<control>Click with Shift</control> selects all items from the clicked one to the selected one."});
}
