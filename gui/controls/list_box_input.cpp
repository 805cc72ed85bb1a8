/*
 * Turns mouse and key input into changes of the current item, the selection, the check marks and
 * the order of the items. A left press on the cells opens m_press; moves update it and may carry
 * the item along or start a drag and drop. Release, another press, leaving the list or losing the
 * focus closes it through EndPress, which reports a finished reordering. Keys are first tested by
 * TakesKey, and those that move go through GoByKey to OnItemClick, where presses arrive too, so
 * both select by the same rules.
 */
#include "gui/controls/list_box.h"
#include "gui/core/windows.h"

// Design pixels that the pointer may stray in a click before it drags the item out of the list.
constexpr int32_t DragThreshold = 4;

// --- Selecting ---

void ZListBox::OnItemClick(const ZInputEvent& event, int32_t index)
{
    if (!multiSelect)
        return SelectItem(index, true);
    // Posted for each click, even if the selection stays the same. That is why the calls below
    // don't notify.
    OnSelectionChange.Post({this});
    if (event.HasShift())
        return ExtendSelection(index);

    // Kept from before the changes, since the branches below depend on it.
    const bool wasSelected = items[index].isSelected;
    if (event.HasCtrl()) {
        SetItemSelected(index, !wasSelected);
    } else if (index == GetCurrentIndex() && wasSelected && !event.IsKey()) {
        // Otherwise the selection stays, so that all of it can be dragged.
        if (AreAllSelected())
            SelectAll(false);
    } else if (!wasSelected || !IsRoot()) {
        // A plain click on an unselected item makes it the only selected one.
        SelectAll(false);
        SetItemSelected(index, true);
    }
    // Also moves the anchor here, even if the item was current already, so that the next range
    // with Shift begins at it.
    SelectItem(index);
}

void ZListBox::ExtendSelection(int32_t index)
{
    // The range replaces the former selection. With the anchor at 4, Shift on 7 selects 4 to 7,
    // and Shift on 2 after that selects 2 to 4.
    for (int32_t i = 0; i < GetCount(); ++i)
        items[i].isSelected = i >= std::min(index, m_anchor) && i <= std::max(index, m_anchor);
    // Not through SelectItem, which would move the anchor and so lose the fixed end of the range.
    m_current.Set(index);
    Invalidate();
    ScrollIntoView(index);
}

// --- Mouse ---

void ZListBox::PressItem(const ZMouseInput& input, int32_t index)
{
    if (!items.HasIndex(index) || (skipsDisabled && !items[index].isEnabled))
        return;
    // The handlers called below may destroy this list; self is then null, and no member may be
    // touched any more.
    const ZControlPtr self(this);
    // Share keeps the item alive during its own OnPress, even if that removes it from the list.
    // The index is tested again before OnItemPress for the same reason. A mere move with
    // selectOnMove isn't offered to either.
    const bool isTaken = input.kind != ZInput::Move
        && (items.Share(index)->OnPress(*this, input) || !self || (items.HasIndex(index) && OnItemPress(input, index)));
    if (!self)
        return;
    if (isTaken || !items.HasIndex(index)) {
        // Without this, the following moves would still drag an item that has used the press for
        // itself or is gone.
        m_press.reset();
        return Invalidate();
    }
    if (m_press && input.kind == ZInput::LeftDown && itemMovable && items[index].CanMove())
        m_press->grip = input.point - ZListView::GetItemRect(index).TopLeft();
    OnItemClick(input, index);
}

bool ZListBox::OnMouseDown(const ZMouseInput& input)
{
    if (input.GetButton() == ZMouseButton::Middle || !GetClientRect().Contains(input.point))
        return false;
    // A press with another button also ends a reordering that is under way, before anything new
    // begins.
    EndPress();
    // A click on the box only toggles it: the item becomes neither current nor selected, and no
    // press is opened, so it can't be dragged from there.
    if (const int32_t index = HitTestCheckBox(input.point); index >= 0 && input.kind == ZInput::LeftDown) {
        ToggleItemCheck(index, true);
        return true;
    }
    // Before PressItem, which puts the grip into it or drops it again.
    if (input.kind == ZInput::LeftDown)
        m_press = {input.point, input.point};
    PressItem(input, HitTest(input.point));
    return true;
}

// On a check box it comes again as a press, so that quick clicks aren't lost.
bool ZListBox::OnMouseDoubleClick(const ZMouseInput& input)
{
    return input.IsLeftButton() && HitTestCheckBox(input.point) < 0 && OnMouseDown(input);
}

bool ZListBox::OnMouseUp(const ZMouseInput& input)
{
    // Wherever the button is released, so that no press stays open.
    EndPress();
    const bool isOurs = GetCount() > 0 && input.GetButton() != ZMouseButton::Middle;
    return (isOurs && GetClientRect().Contains(input.point)) || ZListView::OnMouseUp(input);
}

bool ZListBox::OnMouseMove(const ZMouseInput& input)
{
    const int32_t index = HitTest(input.point);
    if (selectOnMove) {
        if (GetClientRect().Contains(input.point))
            PressItem(input, index);
        // In this mode the press is never followed, so items are neither carried nor dragged out.
        return true;
    }
    if (!m_press)
        return false;

    // GetItemRect reads this to place the carried item.
    m_press->pointer = input.point;
    const ZPoint distance = input.point - m_press->start;
    // The larger of the two distances counts. At a scale of 1, a move by (3, 4) is still a click,
    // one by (0, 5) a drag.
    const bool isDrag = std::max(std::abs(distance.x), std::abs(distance.y)) > ScaleLength(DragThreshold);
    const int32_t pressed = HitTest(m_press->start);
    // Once the drag is running, IsDragSource keeps further moves from starting it again.
    if (isDrag && !dragFormat.IsEmpty() && !IsDragSource() && pressed >= 0 && items[pressed].CanDrag())
        StartDragDrop(dragFormat);
    // Reordering doesn't wait for the threshold: it takes a step as soon as the pointer is over
    // another cell.
    if (IsCarryingItem()) {
        Invalidate();
        if (index >= 0 && index != GetCurrentIndex())
            MoveCurrentTo(index);
    }
    return true;
}

void ZListBox::MoveCurrentTo(int32_t target)
{
    // Only the first step stores where the drag began; later ones keep it, and EndPress reports
    // it.
    const int32_t firstIndex = m_press->firstIndex.value_or(GetCurrentIndex());
    m_press->firstIndex = firstIndex;
    if (multiSelect) {
        // From the end towards which they move, so that they pile up there in their order.
        const int32_t distance = target - GetCurrentIndex();
        // Walking from the far end leaves the indexes of the items still to come unchanged by each
        // Move. With 6 items, 1 and 3 selected, 1 current and 4 as target, the distance is 3: item
        // 3 would go to 6 and stops at 5, then item 1 goes to 4.
        const int32_t step = distance < 0 ? 1 : -1;
        int32_t limit = distance < 0 ? 0 : GetCount() - 1;
        for (int32_t i = limit; items.HasIndex(i); i += step) {
            if (!items[i].isSelected)
                continue;
            const int32_t place = distance < 0 ? std::max(i + distance, limit) : std::min(i + distance, limit);
            items.Move(i, place);
            // The next item may come up to this one but not pass it.
            limit = place + step;
        }
    } else {
        items.Move(GetCurrentIndex(), target);
    }
    // Silent, as OnSelectionChange waits for the end of the drag.
    SelectItem(target);
    OnItemMove.ExecuteImmediately({this, firstIndex, target});
}

void ZListBox::EndPress()
{
    // Has to come before m_press is cleared, while it can still be told that an item is carried
    // and must be painted back in its cell.
    if (IsCarryingItem())
        Invalidate();
    // Empties m_press before the events are posted, so calling this again does nothing. A press
    // that moved no item ends without an event.
    if (const auto press = std::exchange(m_press, {}); press && press->firstIndex) {
        OnItemMoveEnd.Post({this, *press->firstIndex, GetCurrentIndex()});
        OnSelectionChange.Post({this});
    }
}

bool ZListBox::IsDragSource() const
{
    return ZWindows::Get().GetDragSource() == this;
}

void ZListBox::OnDragFinished(ZControl* target, const ZString&, ZPoint, bool accepted)
{
    // For a drop outside the list that wasn't accepted, EndPress then posts neither of its events.
    if (m_press && !accepted && !Contains(target))
        m_press->firstIndex.reset();
    EndPress();
}

void ZListBox::OnMouseLeave()
{
    // In a drag and drop the pointer may well leave the list. The press must last until
    // OnDragFinished, which still needs it.
    if (!IsDragSource())
        EndPress();
}

void ZListBox::OnFocusChanged(bool hasFocus)
{
    if (!hasFocus)
        EndPress();
}

bool ZListBox::OnMouseWheel(const ZMouseInput& input)
{
    return selectOnMove || ZListView::OnMouseWheel(input);
}

ZCursor ZListBox::GetCursorAt(ZPoint point)
{
    // Comes first, so the cursor doesn't change while the carried item passes over check boxes.
    if (IsCarryingItem())
        return ZCursor::Move;
    if (const int32_t index = HitTestCheckBox(point); index >= 0)
        return items[index].isEnabled ? ZCursor::Link : ZCursor::No;
    return ZListView::GetCursorAt(point);
}

// --- Keys ---

bool ZListBox::TakesKey(const ZInputEvent& event) const
{
    // In an empty list no key is taken, so OnKeyDown can rely on a current item after this test.
    if (!items.HasIndex(GetCurrentIndex()))
        return false;
    switch (event.key) {
    case ZKey::Return: return multiSelect || ShowsCheckBox(GetCurrentIndex()) || OnActivate.HasHandlers();
    case ZKey::Space: return ShowsCheckBox(GetCurrentIndex());
    case ZKey::Escape: return multiSelect && !IsDragSource();
    case ZKey::A: return multiSelect && event.HasCtrl();
    // Taken even with a single column, where they move nothing.
    case ZKey::Left:
    case ZKey::Right: return true;
    default: return FindKeyTarget(event.key, GetCurrentIndex()).has_value();
    }
}

void ZListBox::GoByKey(const ZInputEvent& event, int32_t target)
{
    const bool isArrow = event.key >= ZKey::Left && event.key <= ZKey::Down;
    const bool isUpOrDown = event.key == ZKey::Up || event.key == ZKey::Down;
    // An arrow goes on until it finds an enabled item; the other keys come back from where they lead.
    const int32_t distance = isUpOrDown ? GetColumns() : 1;
    // Down in 3 columns from 4 leads to 7 and, if that is disabled, on to 10. End in a list of 20
    // leads to 19 and comes back to 18, then 17. The test also relies on the four arrow keys
    // having adjacent values.
    const int32_t step = (target > GetCurrentIndex()) == isArrow ? distance : -distance;
    while (skipsDisabled && items.HasIndex(target) && !items[target].isEnabled)
        target += step;
    // No enabled item on the way: the current one is kept.
    if (!items.HasIndex(target))
        target = GetCurrentIndex();
    // Also when the item is current already, but was scrolled away.
    ScrollIntoView(target);
    OnItemClick(event, target);
}

bool ZListBox::OnKeyDown(const ZInputEvent& event)
{
    // Before TakesKey, which doesn't know this key; OnDeleteKey decides whether it is used.
    if (event.key == ZKey::Delete && GetCount() > 0)
        return OnDeleteKey();
    if (!TakesKey(event))
        return ZListView::OnKeyDown(event);

    switch (event.key) {
    case ZKey::Return:
        // With multiSelect, Enter inverts the selection of the current item, and neither its check
        // box nor OnActivate gets the key.
        if (multiSelect)
            SetItemSelected(GetCurrentIndex(), !items[GetCurrentIndex()].isSelected, true);
        else if (ShowsCheckBox(GetCurrentIndex()))
            ToggleItemCheck(GetCurrentIndex(), true);
        else
            OnActivate.Post({this});
        break;
    case ZKey::Space: ToggleItemCheck(GetCurrentIndex(), true); break;
    case ZKey::Escape: SelectAll(false); break;
    case ZKey::A: SelectAll(true, true); break;
    case ZKey::Left:
    case ZKey::Right:
        if (GetColumns() > 1)
            GoByKey(event, std::clamp(GetCurrentIndex() + (event.key == ZKey::Left ? -1 : 1), 0, GetCount() - 1));
        break;
    // There is a target, as TakesKey has accepted the key by the same call.
    default: GoByKey(event, *FindKeyTarget(event.key, GetCurrentIndex()));
    }
    return true;
}

bool ZListBox::OnKeyUp(const ZInputEvent& event)
{
    // Uses the same test as the press, so that the base class doesn't get the release of a key
    // that the list takes.
    return TakesKey(event) || event.key == ZKey::Delete || ZListView::OnKeyUp(event);
}
