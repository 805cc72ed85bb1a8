/*
 * Drives a ZListBox, and in the last test a ZListSelectionDialog, with simulated keys, clicks,
 * drags and wheel turns, and checks what is selected, ticked, ordered, painted and reported.
 * Typically a test sets options, fills the list with one-letter items, opens the window, sends
 * input at points taken from the cells' rectangles and compares strings of letters. Items change
 * without the list's knowledge, so Refresh has to come before the cells are used again.
 */
#include "data/tree/xml_item.h"
#include "foundation/text/format.h"
#include "gui/controls/button.h"
#include "gui/controls/list_selection_dialog.h"
#include "gui/controls/scroll_bar.h"
#include "gui/core/testing/control_test.h"

namespace {

class ListBoxTest : public ControlTest {
protected:
    // One item for each letter.
    void Fill(std::string_view letters)
    {
        list.items.Clear();
        for (char letter : letters)
            list.items.Add(ZString(std::string(1, letter).c_str()));
        list.Refresh();
    }
    // Only appends and leaves the cells stale: the caller clears the items before and calls
    // Refresh after.
    void FillWithNumbers(int32_t count)
    {
        for (int32_t i = 0; i < count; ++i)
            list.items.Add(ZFormat("{0}", i).GetText());
    }
    // A point 60 pixels in lies right of the check box, where a click selects the row; CheckBoxOf
    // stays 12 pixels in, on the box. Both start from GetItemRect and so follow the scroll
    // position.
    ZPoint At(int32_t index) const { return list.GetItemRect(index).TopLeft() + ZPoint{60, 10}; }
    ZPoint CheckBoxOf(int32_t index) const { return list.GetItemRect(index).TopLeft() + ZPoint{12, 12}; }
    void ClickWith(ZKey modifier, int32_t index)
    {
        KeyDown(modifier);
        Click(list, At(index));
        KeyUp(modifier);
    }
    // Through std::invoke the predicate may be a lambda, a pointer to a field such as isSelected
    // or a pointer to a method such as IsChecked.
    template <class Predicate> std::string Letters(Predicate predicate) const
    {
        std::string letters;
        for (const ZListItem& item : list.items)
            if (std::invoke(predicate, item))
                letters += item.GetText().ToUtf8();
        return letters;
    }
    std::string Order() const
    {
        return Letters([](auto&) { return true; });
    }
    std::string Selected() const { return Letters(&ZListItem::isSelected); }
    std::string Checked() const { return Letters(&ZListItem::IsChecked); }

    ZListBox& list = AddClient<ZListBox>("List");
};

using Moves = std::vector<std::pair<int64_t, int64_t>>;

}

TEST_F(ListBoxTest, KeysWalkTheColumnsAndStopAtTheEnds)
{
    using enum ZKey;
    // Targets beyond an end stop there: Down from 5 in three columns would be 8 and becomes 6, the
    // last of seven. Left from 3 crosses to the end of the row above, while Right does nothing in
    // a single column. A page is 12 rows here, so in two columns Page Up moves by 24 cells, from
    // 30 to 6.
    struct {
        int32_t columns, count, from;
        ZKey key;
        int32_t expected;
    } cases[] = {
        {3, 7, 5, Down, 6},
        {3, 7, 6, Right, 6},
        {3, 7, 3, Left, 2},
        {3, 7, 1, Up, 0},
        {1, 7, 3, Right, 3},
        {1, 99, 3, PageDown, 15},
        {2, 99, 30, PageUp, 6},
        {1, 99, 3, End, 98},
        {1, 99, 98, Home, 0},
    };
    Open();
    for (const auto& c : cases) {
        list.items.Clear();
        FillWithNumbers(c.count);
        list.columnCount = c.columns;
        list.Refresh();
        list.SelectItem(c.from);
        PressKey(c.key);
        EXPECT_EQ(list.GetCurrentIndex(), c.expected);
        // The cell must lie wholly inside the client area, which shows that the key also scrolled
        // to it; the pixel then shows that it is painted as selected.
        const ZRect cell = list.GetItemRect(c.expected);
        EXPECT_EQ(cell.Intersected(list.GetClientRect()), cell);
        EXPECT_EQ(PixelAt(list, At(c.expected)), ZPlainStyle::SelectionColor);
    }
}

TEST_F(ListBoxTest, ModifiersExtendAndToggleTheSelection)
{
    list.multiSelect = true;
    Fill("abcde");
    Open();
    EXPECT_EQ(Selected(), "a");
    Click(list, At(1));
    ClickWith(ZKey::Shift, 3);
    EXPECT_EQ(Selected(), "bcd");
    // The anchor is still b from the plain click, so the range turns round to a and b, and c and d
    // drop out.
    ClickWith(ZKey::Shift, 0);
    EXPECT_EQ(Selected(), "ab");
    ClickWith(ZKey::Control, 4);
    EXPECT_EQ(Selected(), "abe");
    PressKey(ZKey::A, ZModifier::Control);
    EXPECT_EQ(Selected(), "abcde");
    PressKey(ZKey::End);
    EXPECT_EQ(Selected(), "e");
    // The list uses Escape up to clear the selection, so the window stays open.
    PressKey(ZKey::Escape);
    EXPECT_EQ(Selected(), "");
    EXPECT_TRUE(Window().IsVisible());

    // The anchor was beyond the end of the shorter list.
    Fill("xyz");
    // The old anchor counts as the last index, 2, so the range runs from 1 to 2.
    ClickWith(ZKey::Shift, 1);
    EXPECT_EQ(Selected(), "yz");
}

TEST_F(ListBoxTest, CheckBoxesToggleByClickAndSpace)
{
    bool isWanted = false;
    list.itemChecks = true;
    Fill("abc");
    list.items.Add<ZListTextItem>("d", &isWanted);
    list.items[1].isEnabled = false;
    list.items[2].SetCheckState(ZCheckState::Grayed);
    std::string changed;
    list.OnCheckChange.AddHandler(&list, [&](ZListItemArgs& args) { changed += args.item->GetText().ToUtf8(); });
    Open();
    // The disabled b ignores its click, the grayed c goes to off, and d goes on and sets isWanted.
    // The current item stays a, which is why Space then toggles a.
    for (int32_t i : {1, 2, 3})
        Click(list, CheckBoxOf(i));
    EXPECT_EQ(list.GetCurrentIndex(), 0);
    PressKey(ZKey::Space);
    EXPECT_EQ(Checked(), "ad");
    EXPECT_TRUE(isWanted);

    // The record outlives the item's place in the list.
    list.ToggleItemCheck(0, true);
    list.items.Clear();
    Tick();
    // c and d come from the clicks, the first a from Space and the second from ToggleItemCheck,
    // whose event is still delivered after Clear.
    EXPECT_EQ(changed, "cdaa");
}

TEST_F(ListBoxTest, DraggingReordersAndReportsEachStep)
{
    Moves steps, ends;
    list.OnItemMove.AddHandler(&list, [&](ZEventArgs& args) { steps.emplace_back(args.value, args.value2); });
    list.OnItemMoveEnd.AddHandler(&list, [&](ZEventArgs& args) { ends.emplace_back(args.value, args.value2); });
    list.itemMovable = true;
    Fill("abcde");
    Open();
    Drag(list, At(2), {0, 2 * list.GetRowHeight()});
    EXPECT_EQ(Order(), "abdec");
    // Each step gives the index where the drag began and the one reached so far, not the previous
    // one: 2 to 3, then 2 to 4. The end is reported once.
    EXPECT_EQ(steps, (Moves{{2, 3}, {2, 4}}));
    EXPECT_EQ(ends, (Moves{{2, 4}}));

    list.multiSelect = true;
    Fill("abcde");
    Click(list, At(3));
    ClickWith(ZKey::Control, 1);
    // The selected b and d travel as one block in their order. Two rows down puts b at index 3,
    // behind the unselected a, c and e.
    Drag(list, At(1), {0, 2 * list.GetRowHeight()});
    EXPECT_EQ(Order(), "acebd");
}

TEST_F(ListBoxTest, AnItemIsDraggedOutButAShakyClickIsNot)
{
    struct Target : ZControl {
        using ZControl::ZControl;
        // The comma operator stores the format first and then returns true to accept the drop.
        bool AcceptDrop(ZControl&, const ZString& format, ZPoint) override { return dropped = format, true; }
        ZString dropped;
    };
    auto& target = Add<Target>("Target");
    target.minimalClientSize = {40, 40};
    list.dragFormat = "preset";
    Fill("abc");
    Open();
    const int& clicks = Count(list.OnClick);
    // Two pixels are too little to start a drag, so the press and release still count as a click.
    Drag(list, At(1), {2, 0});
    EXPECT_EQ(clicks, 1);

    Press(list, At(0));
    MoveBy({0, -8});
    MoveTo(target);
    Release();
    EXPECT_EQ(target.dropped, "preset");
    // The press alone has made row 0 current; the click before had left it at 1.
    EXPECT_EQ(list.GetCurrentIndex(), 0);
}

TEST_F(ListBoxTest, EnterReachesTheDefaultButtonUnlessTheListWantsIt)
{
    auto& button = Add<ZButton>("Ok", "Ok");
    button.MakeDefault();
    const int& clicks = Count(button.OnClick);
    Fill("ab");
    Open();
    Click(list, At(1));
    // Only what Return presses is highlighted.
    EXPECT_TRUE(button.GetStyleState().isPrimary);
    PressKey(ZKey::Return);
    // Listening to OnActivate is what makes the list want Return, so the handler is added only
    // after the first Return has reached the button. The second one then activates the item, and
    // clicks stays at 1.
    const int& activations = Count(list.OnActivate);
    EXPECT_FALSE(button.GetStyleState().isPrimary);
    PressKey(ZKey::Return);
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(activations, 1);
    button.SetFocus();
    EXPECT_TRUE(button.GetStyleState().isPrimary);
}

TEST_F(ListBoxTest, AHandlerMayDeleteTheListInTheMiddleOfADrag)
{
    // Turns false once the list is deleted. The handler belongs to the window, not to the list it
    // deletes.
    const ZControlPtr alive(&list);
    list.itemMovable = true;
    list.OnItemMove.AddHandler(&Window(), [&] { delete &list; });
    Fill("abc");
    Open();
    Drag(list, At(0), {0, 48});
    EXPECT_FALSE(alive);
}

TEST_F(ListBoxTest, OnlyRowsInViewArePaintedAndEachIsMeasuredOnce)
{
    struct Counter : ZCaptionPainter {
        void Paint(ZDrawer&, const ZRect&, uint8_t) const override { ++paints; }
        ZSize Measure(ZDrawerStyle&) const override { return ++measures, ZSize{10, 10}; }
        mutable int paints = 0, measures = 0;
    };
    const auto counter = std::make_shared<Counter>();
    ZCaption caption;
    caption.SetPainter(counter);
    for (int i = 0; i < 5000; ++i)
        list.items.Add(caption);
    // Selected before the first layout, so the scrolling to row 4000 has to wait until Open.
    list.SelectItem(4000);
    Open();
    EXPECT_TRUE(list.GetClientRect().Contains(At(4000)));

    const int32_t position = list.GetScrollBar().GetPosition();
    *counter = {};
    // The counts were just reset, so the first measuring of 5000 captions is left out. Measuring
    // them all again here would break the limit of 200.
    list.Refresh();
    Wheel(list, -1);
    EXPECT_GT(list.GetScrollBar().GetPosition(), position);
    EXPECT_GT(counter->paints, 0);
    EXPECT_LT(counter->paints + counter->measures, 200);
}

TEST_F(ListBoxTest, ColumnsFollowTheWidthAndRowsTheirCaptions)
{
    list.computeColumnCount = true;
    Fill("ab");
    Open();
    EXPECT_EQ(list.columnCount, 2);
    const int32_t lineHeight = list.GetRowHeight();
    // The long caption no longer fits half the width, so the columns fall to one, and even there
    // it wraps and makes the rows higher.
    list.items[1].SetCaption({ZString(std::string(150, 'w').c_str()), ZText_Wrapped});
    list.Refresh();
    EXPECT_EQ(list.columnCount, 1);
    EXPECT_GT(list.GetRowHeight(), lineHeight);
}

TEST_F(ListBoxTest, TheStateFindsItsItemsByTheirText)
{
    list.itemChecks = list.multiSelect = true;
    Fill("abAd");
    Open();
    list.SetItemCheck(2, ZCheckState::On);
    list.SetItemCheck(3, ZCheckState::On);
    list.SetSelection(1);
    ZXmlItem state;
    ASSERT_TRUE(list.SaveWindowState(state));

    Fill("xaAB");
    list.SetItemCheck(0, ZCheckState::On);
    list.LoadWindowState(state);
    // The saved A prefers the item with the same case over a, the saved d has no item and is
    // passed over, and x loses its tick. The saved b finds only B and takes it despite the case.
    EXPECT_EQ(Checked(), "A");
    EXPECT_EQ(Selected(), "B");
    EXPECT_EQ(list.GetCurrentIndex(), 3);
}

TEST_F(ListBoxTest, TheDialogTicksTheRowsThatAreDoubleClicked)
{
    Open();
    ZListSelectionDialog dialog(&Window(), "Addons", "Select");
    dialog.windowFlags.autoSaveState = false;
    dialog.list.itemChecks = true;
    for (const char* name : {"Bass", "Drums", "Strings"})
        dialog.list.items.Add<ZListTextItem>(name);
    const auto getPoint
        = [&](int32_t row, int32_t x) { return dialog.list.GetItemRect(row).TopLeft() + ZPoint{x, 12}; };
    // Has to be set up before ShowModal, which runs these steps and returns when the last double
    // click ends the window.
    WhenModal([&](ZControl&) {
        // Two clicks on the box cancel out, and the dialog leaves a double click there alone.
        DoubleClick(dialog.list, getPoint(0, 12));
        EXPECT_FALSE(dialog.list.items[0].IsChecked());
        Click(dialog.list, getPoint(0, 60));
        EXPECT_FALSE(dialog.list.items[0].IsChecked());
        PressKey(ZKey::Space);
        EXPECT_TRUE(dialog.list.items[0].IsChecked());
        dialog.endsOnDoubleClick = false;
        DoubleClick(dialog.list, getPoint(1, 60));
        EXPECT_TRUE(dialog.list.items[1].IsChecked());
        EXPECT_TRUE(dialog.IsModal());
        dialog.endsOnDoubleClick = true;
        DoubleClick(dialog.list, getPoint(2, 60));
    });
    EXPECT_EQ(dialog.ShowModal(), ZModal_Ok);
    EXPECT_TRUE(dialog.list.items[2].IsChecked());
}
