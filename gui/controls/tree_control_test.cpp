/*
 * Drives the tree with simulated clicks and keys and compares its rows, written as one string of
 * names with a star after the selected one. The fixture builds r with the children a (a1, a2) and
 * b (b1) before the window opens, so a test can still change flags or replace the root before it
 * calls Open. What Count returns is a reference, so a test takes it once and compares it after
 * later steps.
 */
#include "gui/controls/tree_control.h"
#include "data/tree/xml_item.h"
#include "gui/controls/scroll_bar.h"
#include "gui/core/testing/control_test.h"

namespace {

// An endless tree: each folder holds one with "1" and one with "2" after its name.
struct Folder : ZTreeItem {
    explicit Folder(const ZString& name)
        : ZTreeItem(name, Lazy{})
    {
    }
    // The base's answer would load the children of a closed folder just to decide on its expander.
    bool HasChildren() override { return true; }
    void LoadChildren() override
    {
        // From f come f1 and f2, from f1 come f11 and f12, so a name spells the path to its item.
        Add<Folder>(GetName() + u'1');
        Add<Folder>(GetName() + u'2');
    }
};

class TreeTest : public ControlTest {
protected:
    TreeTest()
    {
        ZTreeItem& root = tree.CreateRoot("r");
        ZTreeItem& a = root.Add("a");
        a.Add("a1");
        a.Add("a2");
        root.Add("b").Add("b1");
    }
    // The selected one has a star.
    std::string Rows() const
    {
        std::string text;
        // GetRowItem gives null past the last row, which ends the loop.
        for (int32_t row = 0; ZTreeItem* item = tree.GetRowItem(row); ++row)
            text += (row ? " " : "") + item->GetName().ToUtf8() + (item == tree.GetSelectedItem() ? "*" : "");
        return text;
    }
    // In the step of the indent with that number.
    ZPoint At(int32_t row, int32_t step = 10) const
    {
        // An item's expander is in the step of its level, and its check box in the next one. For
        // a1 at level 2 these are steps 2 and 3, at x = 44 and 60.
        return tree.GetItemRect(row).TopLeft() + ZPoint{12 + 16 * step, 10};
    }

    ZTreeControl& tree = AddClient<ZTreeControl>("Tree");
};

}

TEST_F(TreeTest, MouseAndKeysSelectOpenAndCheck)
{
    tree.itemChecks = true;
    Open();
    const int& checks = Count(tree.OnCheckChange);
    // a2 has no children, so a click in the step of its expander just selects it.
    Click(tree, At(3, 2));
    EXPECT_EQ(Rows(), "r a a1 a2* b b1");
    // Closing a hides the selected a2, and the selection moves up to a.
    Click(tree, At(1, 1));
    EXPECT_EQ(Rows(), "r a* b b1");
    DoubleClick(tree, At(2));
    EXPECT_EQ(Rows(), "r a b*");
    PressKey(ZKey::Up);
    PressKey(ZKey::Return);
    PressKey(ZKey::PageDown);
    PressKey(ZKey::Right);
    EXPECT_EQ(Rows(), "r a a1 a2 b*");
    EXPECT_EQ(PixelAt(tree, At(4)), ZPlainStyle::SelectionColor);

    tree.GetRowItem(2)->isEnabled = false;
    // Row 2 is disabled and ignores the click on its check box. Row 3 is checked without being
    // selected, so Space still goes to b in row 4, which makes two changes.
    Click(tree, At(2, 3));
    Click(tree, At(3, 3));
    PressKey(ZKey::Space);
    EXPECT_EQ(checks, 2);
    EXPECT_EQ(tree.GetRowItem(3)->checkState, ZCheckState::On);
    EXPECT_EQ(tree.GetRowItem(4)->checkState, ZCheckState::On);
}

TEST_F(TreeTest, LinesLeadToEachRowUnlessSwitchedOff)
{
    Open();
    // In each column above and below the row's middle, and from its last one to the caption.
    const auto linesOf = [&](int32_t row) {
        std::string lines;
        const auto look = [&](int32_t column, ZPoint offset, char line) {
            lines += PixelAt(tree, At(row, column) + offset) == ZPlainStyle::BarColor ? line : '.';
        };
        for (int32_t column : {0, 1, 2}) {
            look(column, {-1, -8}, '\'');
            look(column, {-1, 8}, ',');
        }
        look(2, {3, 1}, '-');
        return lines;
    };
    // The line in column 2 goes on to a2, and the one in column 1 passes by on its way to b.
    // Column 0 is empty, as the root has no siblings.
    EXPECT_EQ(linesOf(2), "..',',-");
    // a2 is the last child of a, so its line ends in the middle of the row.
    EXPECT_EQ(linesOf(3), "..','.-");
    // b is the last child of r, so nothing passes b1 in column 1.
    EXPECT_EQ(linesOf(5), "....'.-");
    tree.showLines = false;
    tree.Refresh();
    Tick();
    EXPECT_EQ(linesOf(2), ".......");
}

TEST_F(TreeTest, AnItemMayGoWhileItIsSelectedAndPosted)
{
    Open();
    const int& checks = Count(tree.OnCheckChange);
    tree.SelectRow(2);
    tree.ToggleCheck(*tree.GetSelectedItem());
    // Deletes a together with a1, which is selected and has been toggled, before Tick could run a
    // record of it.
    tree.GetRoot()->RemoveChild(*tree.GetRowItem(1));
    Tick();
    EXPECT_EQ(checks, 0);
    EXPECT_EQ(Rows(), "r* b b1");
}

TEST_F(TreeTest, ASingleBranchOfLazyItemsIsOpen)
{
    tree.singleBranch = true;
    tree.showRoot = false;
    tree.CreateRoot<Folder>("f");
    Open();
    Click(tree, At(0));
    Click(tree, At(2));
    EXPECT_EQ(Rows(), "f1 f11 f12* f121 f122 f2");
    // Row 5 is f2. Opening it closes f1, which drops its lazy children, so f12 is closed when f1
    // is opened again.
    Click(tree, At(5));
    EXPECT_EQ(Rows(), "f1 f2* f21 f22");
    Click(tree, At(0));
    EXPECT_EQ(Rows(), "f1* f11 f12 f2");
}

TEST_F(TreeTest, SelectingScrollsBeforeTheFirstLayoutTooAndOpeningShowsWhatIsBelow)
{
    ZTreeItem* item = &tree.CreateRoot<Folder>("f");
    // GetChildren loads a level without opening it, so SelectItem has to open the ancestors. The
    // item is then the last of 25 rows: the root and two for each of 12 levels.
    for (int i = 0; i < 12; ++i)
        item = item->GetChildren().back().get();
    tree.SelectItem(item);
    Open();
    EXPECT_EQ(tree.GetSelectedItem(), item);
    const auto isShown = [&](ZTreeItem& each) { return tree.GetClientRect().Contains(At(tree.FindRow(&each))); };
    EXPECT_TRUE(isShown(*item));
    tree.ToggleOpen(*item);
    Tick();
    EXPECT_TRUE(isShown(*item));
    EXPECT_TRUE(isShown(*item->GetChildren().back()));
}

TEST_F(TreeTest, ADoubleClickOnAnArrowSparesTheRowThatItScrollsThere)
{
    ZTreeItem& root = tree.CreateRoot("r");
    for (int i = 0; i < 20; ++i) {
        ZTreeItem& item = root.Add("folder");
        item.Add("a");
        item.Add("b");
        item.SetOpen(false);
    }
    Open();
    // So near the bottom there is no room for two children, so the first press scrolls as it opens
    // the item. The second one then meets another row, and must leave the selection at the root.
    const int32_t row = tree.HitTest(tree.GetClientRect().BottomRight() - ZPoint{0, 25});
    DoubleClick(tree, At(row, 1));
    EXPECT_TRUE(tree.GetRowItem(row)->IsOpen());
    EXPECT_EQ(tree.GetSelectedItem(), &root);
}

TEST_F(TreeTest, TheStateKeepsOpenBranchesHiddenChecksAndWhatIsLeftOfThePath)
{
    tree.itemChecks = true;
    Open();
    ZTreeItem& a = *tree.GetRowItem(1);
    ZTreeItem& b1 = *tree.GetRowItem(5);
    tree.ToggleCheck(b1);
    // Hides b1, whose check has to be saved all the same.
    tree.ToggleOpen(*b1.GetParent());
    tree.SelectRow(3);
    ZXmlItem state;
    ASSERT_TRUE(tree.SaveWindowState(state));

    tree.ToggleCheck(b1);
    tree.ToggleCheck(a);
    tree.SetOpenAll(nullptr, true);
    tree.SelectRow(0);
    const int& changes = Count(tree.OnSelectionChange);
    tree.LoadWindowState(state);
    Tick();
    EXPECT_EQ(Rows(), "r a a1 a2* b");
    EXPECT_EQ(a.checkState, ZCheckState::Off);
    EXPECT_EQ(b1.checkState, ZCheckState::On);
    EXPECT_EQ(changes, 1);

    // The saved path to a2 now leads only as far as a, which is selected instead.
    a.RemoveChild(*a.FindChild("a2"));
    tree.LoadWindowState(state);
    EXPECT_EQ(Rows(), "r a* a1 b");

    tree.showRoot = false;
    tree.LoadWindowState(ZXmlItem());
    Tick();
    EXPECT_EQ(Rows(), "a* b");
}
