/*
 * Drives popup menus, the menu bar and the menus of edits, combos and check boxes through
 * simulated keys and pointer input, then checks which value comes out and how many menu windows
 * are still open. Several tests share one tree of items, built by Fill and put on screen by
 * ShowMenu; a choice at any depth of that tree arrives in results. OpenMenus counts windows beyond
 * the test's own, so it makes sense only after Open.
 */
#include "data/tree/xml_item.h"
#include "gui/controls/button.h"
#include "gui/controls/check_box.h"
#include "gui/controls/combo_edit.h"
#include "gui/controls/keywords.h"
#include "gui/controls/menu_bar.h"
#include "gui/controls/scroll_bar.h"
#include "gui/core/services.h"
#include "gui/core/testing/control_test.h"

namespace {

class MenuTest : public ControlTest {
protected:
    // One, a separator, More (Two, Most (Three)), Locked (Four).
    void Fill(ZPopupMenu& menu)
    {
        // A separator at the very start takes no index: the tests find One at 0, the second
        // separator at 1 and More at 2.
        menu.AddSeparator();
        menu.AddItem("One", ZStdIcon::Ok, 1);
        menu.AddSeparator();
        ZPopupMenu& more = menu.AddItem("More", {}, 0).AddSubMenu();
        more.AddItem("Two", {}, 2);
        more.AddItem("Most", {}, 0).AddSubMenu().AddItem("Three", {}, 3);
        ZMenuItem& locked = menu.AddItem("Locked", {}, 0);
        locked.AddSubMenu().AddItem("Four", {}, 4);
        locked.isEnabled = false;
        // Only the top menu gets a handler. A choice in a sub menu is reported through it too, as
        // the expected values 2 and 3 show.
        menu.OnResult.AddHandler(&Window(), [this](ZEventArgs& args) { results.push_back(args.value); });
    }
    // The pointer moves first, since ShowAtCursor takes the place from it. Create closes a chain
    // that an earlier case has left open.
    ZPopupMenu& ShowMenu()
    {
        MoveTo(Window(), ZPoint{20, 20});
        ZPopupMenu& menu = ZPopupMenu::Create(Window());
        Fill(menu);
        menu.ShowAtCursor();
        Tick();
        return menu;
    }
    ZPopupMenu& TopMenu() const { return dynamic_cast<ZPopupMenu&>(*TopWindow()); }
    static ZPoint At(const ZPopupMenu& menu, int32_t index) { return menu.GetItemRect(index).TopLeft() + ZPoint{9, 9}; }
    void Choose(int32_t index) { Click(TopMenu(), At(TopMenu(), index)); }
    // One window is the test's own; a menu and each open sub menu add one more.
    size_t OpenMenus() const { return m_desktop.windows().size() - 1; }

    std::vector<int64_t> results;
};

using Results = std::vector<int64_t>;

}

// A new menu starts at One, so Return alone gives 1. Down goes to More and opens its sub menu,
// which makes two windows, but the keys stay with the parent until Right, Return or Space enters
// the sub menu. A second Down stays at More, as Locked is disabled and the highlight does not
// wrap.
TEST_F(MenuTest, KeysWalkTheChain)
{
    using enum ZKey;
    struct {
        std::vector<ZKey> keys;
        size_t openMenus;
        Results results;
    } cases[] = {
        {{Return}, 0, {1}},
        {{Down}, 2, {}},
        {{Down, Up, Return}, 0, {1}},
        {{Down, Down, Right, Space}, 0, {2}},
        {{End, Right, Space}, 0, {2}},
        {{Down, Right, Down, Right}, 3, {}},
        {{Down, Return, Down, Space, Return}, 0, {3}},
        {{Down, Right, Down, Right, Return}, 0, {3}},
        {{Down, Right, Down, Right, Escape}, 0, {}},
        {{Down, Right, Down, Left, Home, Return}, 0, {1}},
    };
    Open();
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        results.clear();
        ShowMenu();
        for (ZKey key : c.keys)
            PressKey(key);
        EXPECT_EQ(OpenMenus(), c.openMenus);
        EXPECT_EQ(results, c.results);
        EXPECT_EQ(Window().IsNativeWindowActive(), c.openMenus == 0);
    }
}

TEST_F(MenuTest, ThePointerOpensSubMenusAndAReleaseChooses)
{
    Open();
    ZPopupMenu& menu = ShowMenu();
    // Neither a click on the separator nor a right click on One may choose or close anything.
    Choose(1);
    RightClick(menu, At(menu, 0));
    MoveTo(menu, At(menu, 2));
    ASSERT_EQ(OpenMenus(), 2u);
    ZPopupMenu& more = *menu.GetOpenSubMenu();
    EXPECT_EQ(more.ToScreen(At(more, 0)), menu.ToScreen(At(menu, 2)) + ZPoint({menu.GetWidth(), 0}));

    // The press on One closes the sub menu. The button then stays down until Release, which
    // chooses the item under the pointer at that moment, Two.
    Press(menu, At(menu, 0));
    EXPECT_EQ(OpenMenus(), 1u);
    MoveTo(menu, At(menu, 2));
    MoveTo(more, At(more, 0));
    Release();
    EXPECT_EQ(results, Results{2});
    EXPECT_EQ(menu.GetResult(), 2);
    EXPECT_EQ(OpenMenus(), 0u);
}

TEST_F(MenuTest, EveryOtherEndingClosesTheWholeChainWithoutAResult)
{
    auto& button = Add<ZButton>("Below", "Below");
    const int& clicks = Count(button.OnClick);
    const std::function<void()> endings[] = {
        [&] { Click(button, ZPoint{2, 2}); },
        [&] { m_desktop.focusOtherProgram(); },
        [&] { Click(*TopMenu().FindControl("Close")); },
        [&] { ZPopupMenu::Create(Window()); },
    };
    Open();
    for (const auto& end : endings) {
        ZPopupMenu& menu = ShowMenu();
        MoveTo(menu, At(menu, 2));
        MoveTo(TopMenu());
        ASSERT_GE(OpenMenus(), 2u);
        end();
        Tick();
        EXPECT_EQ(OpenMenus(), 0u);
    }
    EXPECT_EQ(results, Results{});
    // The click that closes the menu is used up by that and must not reach the button below.
    EXPECT_EQ(clicks, 0);
}

TEST_F(MenuTest, AMenuStaysOnTheScreenWhateverItHolds)
{
    struct {
        int32_t count, letters, columns;
    } cases[] = {{3, 4, 1}, {32, 4, 2}, {3000, 40, 2}, {3, 900, 1}, {1, 30000, 1}};
    Open();
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        ZPopupMenu& menu = ZPopupMenu::Create(Window());
        for (int32_t i = 0; i < c.count; ++i)
            menu.AddItem(ZString(std::string(size_t(c.letters), 'm').c_str()), {}, i);
        menu.ShowAt({1270, 790});
        // End brings the last item into view. Choose depends on it, as it clicks where the item
        // lies, and 3000 items need the scroll bar.
        PressKey(ZKey::End);
        const ZRect place = menu.GetRect() + menu.GetPosition();
        EXPECT_EQ(place.Intersected(ZRect::OfSize(1280, 800)), place);
        EXPECT_EQ(menu.GetClientRect().Width() / menu.GetItemRect(0).Width(), c.columns);
        EXPECT_EQ(menu.GetScrollBar().IsVisible(), c.count == 3000);
        Choose(c.count - 1);
        EXPECT_EQ(menu.GetResult(), c.count - 1);
    }
}

TEST_F(ControlTest, AMenuThatAKeyOpensAppearsAtThePointer)
{
    auto& button = Add<ZButton>("More", "More");
    button.OnClick.AddHandler(this, [&] {
        ZPopupMenu& menu = ZPopupMenu::Create(button);
        menu.AddItem("One", 1);
        menu.ShowAtCursor();
    });
    Open();
    MoveTo(Window(), ZPoint{5, 250});
    PressKey(ZKey::Space);
    // The button is pressed by a key, yet the menu takes its place from the pointer and not from
    // the button.
    EXPECT_EQ(TopWindow()->GetPosition(), Window().ToScreen({5, 250}));
}

TEST_F(MenuTest, ASubMenuOpensAtTheLeftWhereTheScreenEnds)
{
    Open();
    ZPopupMenu menu(&Window());
    menu.AddItem("More", {}, 0).AddSubMenu().AddItem("<b>&", {}, 1);
    menu.ShowAt({1270, 100});
    MoveTo(menu, At(menu, 0));
    ZPopupMenu* more = menu.GetOpenSubMenu();
    ASSERT_TRUE(more);
    EXPECT_EQ(more->GetPosition().x + more->GetWidth(), menu.GetPosition().x);
    EXPECT_GE(more->GetItem(0).GetCaption().GetText().Find(u"<b>&"), 0);
}

TEST_F(MenuTest, TheBarsMenuFollowsPointerAndKeys)
{
    auto& bar = Add<ZMenuBar>("Bar");
    ZPopupMenu& file = bar.AddItem("File").AddMenu();
    ZPopupMenu& edit = bar.AddItem("Edit").AddMenu();
    const int& quits = Count(bar.AddItem("Quit").OnClick);
    Fill(file);
    Fill(edit);
    Results commands;
    // Packs the bar's index and the chosen value into one number: Two in Edit gives 10 * 1 + 2 =
    // 12, and Quit gives 10 * 2 + 0 = 20, since chosen is null there.
    bar.OnCommand.AddHandler(&bar,
        [&](ZMenuBarArgs& args) { commands.push_back(10 * args.value + (args.chosen ? args.chosen->value : 0)); });
    Open();
    const auto title = [&](int32_t index) { return bar.GetItemRect(index).TopLeft() + ZPoint{5, 5}; };

    Click(bar, title(0));
    EXPECT_TRUE(file.IsOpen());
    MoveTo(bar, title(1));
    EXPECT_TRUE(edit.IsOpen() && !file.IsOpen());
    // The first Left goes from Edit to File and the second stays there, so Right leads back to
    // Edit. Down, Down and Right then reach Two.
    for (ZKey key : {ZKey::Left, ZKey::Left, ZKey::Right, ZKey::Down, ZKey::Down, ZKey::Right, ZKey::Return})
        PressKey(key);
    EXPECT_EQ(OpenMenus(), 0u);

    Press(bar, title(0));
    MoveTo(file, At(file, 0));
    Release();
    Click(bar, title(2));
    EXPECT_EQ(commands, (Results{12, 1, 20}));
    EXPECT_EQ(quits, 1);
    EXPECT_EQ(bar.GetHighlight(), -1);

    // A second click on the title, a click elsewhere and Escape each close the menu.
    Click(bar, title(0));
    Click(bar, title(0));
    EXPECT_EQ(OpenMenus(), 0u);
    Click(bar, title(0));
    Click(Window(), ZPoint{390, 290});
    EXPECT_EQ(OpenMenus(), 0u);
    for (ZKey key : {ZKey::Return, ZKey::Space}) {
        PressKey(key);
        EXPECT_TRUE(file.IsOpen());
        PressKey(ZKey::Escape);
    }
    // Escape has left the highlight on File. Two steps right reach Quit, Return presses it, and
    // Left ends on Edit without opening its menu; nor does the pointer open it, as no menu is
    // open.
    for (ZKey key : {ZKey::Right, ZKey::Right, ZKey::Return, ZKey::Left})
        PressKey(key);
    EXPECT_EQ(quits, 2);
    EXPECT_EQ(bar.GetHighlight(), 1);
    MoveTo(bar, title(1));
    EXPECT_EQ(OpenMenus(), 0u);

    Click(bar, title(1));
    MoveTo(edit, At(edit, 2));
    // The bar's items own their menus, so deleting the bar has to take the open chain with it.
    delete &bar;
    Tick();
    EXPECT_EQ(OpenMenus(), 0u);
}

TEST_F(MenuTest, ADescriptionNestsMenus)
{
    RegisterControlKeywords();
    ZXmlItem description;
    ZXmlItem& file = description.AddSubItem("item");
    file.SetAttribute("text", "File");
    // The width is set on the bar's item but expected two levels down, so nested menus have to
    // inherit it.
    file.SetAttribute("minclientsizex", 300);
    file.AddSubItem("item").AddSubItem("item").SetAttribute("id", 7);
    description.AddSubItem("item").SetAttribute("text", "Quit");
    auto& bar = Add<ZMenuBar>("Bar");
    bar.ReadDescription(description);
    ASSERT_EQ(bar.GetCount(), 2);
    EXPECT_FALSE(bar.GetItem(1).GetMenu());
    ASSERT_EQ(bar.GetItem(0).GetMenu()->GetCount(), 1);
    ZPopupMenu& subMenu = *bar.GetItem(0).GetMenu()->GetItem(0).GetSubMenu();
    EXPECT_EQ(subMenu.GetItem(0).value, 7);
    EXPECT_EQ(subMenu.minimalClientSize.width, 300);
}

TEST_F(MenuTest, AComboTakesTheChosenTextAndDoesNotOpenAgain)
{
    auto& combo = Add<ZComboEdit>("Combo", ZString("hall"));
    combo.SetItems({"Hall", "Plate"});
    Open();
    combo.FindControl("Menu")->SetFocus();
    PressKey(ZKey::Return);
    ASSERT_EQ(OpenMenus(), 1u);
    // This Return chooses Hall and hands the focus back to the combo. The same key press must not
    // open the list anew.
    PressKey(ZKey::Return);
    EXPECT_EQ(OpenMenus(), 0u);
    EXPECT_EQ(combo.GetText().ToUtf8(), "Hall");
    EXPECT_TRUE(combo.HasFocus());

    for (ZKey key : {ZKey::Down, ZKey::Down, ZKey::Escape})
        PressKey(key);
    EXPECT_EQ(combo.GetText(), "Hall");
    PressKey(ZKey::Up);
    Choose(1);
    EXPECT_EQ(combo.GetText(), "Plate");
    // The list opens at the present text.
    for (ZKey key : {ZKey::Down, ZKey::Return})
        PressKey(key);
    EXPECT_EQ(combo.GetText(), "Plate");
}

TEST_F(MenuTest, AnEditOffersWhatItCanDo)
{
    enum { Copy, Paste, Cut, Clear, SelectAll };
    auto& edit = Add<ZEdit>("Edit", ZString("abc"));
    Open();
    RightClick(edit);
    EXPECT_FALSE(TopMenu().items[Copy].isEnabled || TopMenu().items[Cut].isEnabled);
    Choose(SelectAll);
    // After the first Paste nothing is selected, so the second one adds to the text. Clear empties
    // the whole text without a selection.
    const std::pair<int32_t, const char*> steps[] = {{Cut, ""}, {Paste, "abc"}, {Paste, "abcabc"}, {Clear, ""}};
    for (const auto& [command, text] : steps) {
        RightClick(edit);
        Choose(command);
        EXPECT_EQ(edit.GetText(), text);
    }
    edit.SetReadOnly(true);
    RightClick(edit);
    EXPECT_EQ(TopMenu().GetCount(), 2);
}

TEST_F(MenuTest, ACheckBoxOffersItsDefaultAndItsHelp)
{
    ZControl* helped = nullptr;
    ZGuiServices::Get().showHelp = [&](ZControl& control, bool) { helped = &control; };
    auto& box = Add<ZCheckBox>("Box", "Box");
    Open();
    Click(box);
    RightClick(box);
    EXPECT_EQ(TopMenu().GetCount(), 1);
    Choose(0);
    EXPECT_FALSE(box.IsChecked());

    box.SetHelpText("Help");
    RightClick(box);
    Choose(1);
    EXPECT_EQ(helped, &box);
    // The hook is shared by the whole program and refers to a local variable, so it must not
    // outlive the test.
    ZGuiServices::Get().showHelp = nullptr;

    RightClick(box);
    // The menu outlives the box it was opened for. A choice then has nothing to act on, but still
    // closes the menu.
    delete &box;
    Choose(0);
    EXPECT_EQ(OpenMenus(), 0u);
}
