// Links: gui_controls gui_style platform_window_testing
// A window like the manager's, on an X server of its own: processor time of this process against each job's budget.
#include "bench/budget.h"
#include "foundation/text/format.h"
#include "gui/controls/button.h"
#include "gui/controls/container.h"
#include "gui/controls/edit.h"
#include "gui/controls/list_box.h"
#include "gui/controls/scroller_container.h"
#include "gui/controls/tree_control.h"
#include "gui/core/global_settings.h"
#include "gui/core/layout.h"
#include "gui/core/windows.h"
#include "gui/style/textured_styles.h"
#include "platform/window/testing/virtual_display.h"

using namespace std::chrono_literals;
namespace window = platform::window;

static ZButton& AddTile(ZGridLayout& grid, int number, const std::shared_ptr<const ZBitmap>& picture)
{
    auto& tile = grid.Add<ZContainer>("Tile");
    tile.AddLayout<ZOccupyBorderLayout>(ZInsets{8, 8, 8, 8});
    // Each call adds another layout at the top side, so the picture, title, text and button lie
    // below each other in the order of the calls.
    const auto band = [&]() -> ZLayout& { return tile.AddLayout<ZSideLayout>(ZSide::Top); };
    ZCaption image;
    image.SetIcon(picture);
    band().Add<ZStatic>("Picture", image, true);
    band().Add<ZStatic>("Title", ZCaption::FromMarkup(ZFormat("<center><b>Plug-in {0}</b></center>", number)), true);
    const ZCaption text("A compressor that follows the music, with a meter for every band.", ZText_Wrapped);
    band().Add<ZStatic>("Text", text, true).plastic = true;
    // The caller needs the button to move the mouse over it.
    return band().Add<ZButton>("Install", ZCaption("Install", ZStdIcon::Download));
}

static void ShowInstead(ZControl& root, ZControl& client, const std::string& what)
{
    // The control shown before is destroyed here, with all that it contains. References to it or
    // its children must not be used after this call.
    delete root.GetClientControl();
    root.SetClientControl(&client);
    // A first paint happens only once, so it is printed as a single figure without a budget.
    std::printf("%-52s %8.3f ms\n", ("first layout and paint of " + what).c_str(), ProcessorMilliseconds([&] {
        root.RequestLayout();
        root.RepaintWindow();
    }));
}

static void MeasureRows(ZControl& root, ZListView& view, const std::string& what)
{
    ShowInstead(root, view, what);
    // Starting in the middle leaves rows below for the many steps down that follow.
    view.ScrollIntoView(view.GetCount() / 2);
    ReportAgainstBudget(("scroll step in " + what + ", with its paint").c_str(), FrameMilliseconds, [&] {
        root.DispatchMouseEvent({.kind = ZInput::Wheel, .position = {600, 400}, .value = -ZWheelNotch});
        root.RepaintWindow();
    });
    ReportAgainstBudget(("refresh of " + what).c_str(), FrameMilliseconds, [&] { view.Refresh(); });
}

static void MeasureListAndTree(ZControl& root)
{
    constexpr int32_t Count = 100'000;
    auto& list = *new ZListBox(&root, "List");
    list.itemChecks = true;
    for (int32_t i = 0; i < Count; ++i)
        list.items.Add(ZFormat("Warm analogue pad {0}", i).GetText());
    MeasureRows(root, list, "100,000 list rows");

    auto& tree = *new ZTreeControl(&root, "Tree");
    ZTreeItem& top = tree.CreateRoot("Presets");
    // 1,000 folders with 99 entries each make 1,000 x (1 + 99) = 100,000 rows; the top item comes
    // on top of that.
    for (int32_t i = 0; i < Count / 100; ++i) {
        ZTreeItem& folder = top.Add(ZFormat("Folder {0}", i).GetText());
        for (int32_t k = 1; k < 100; ++k)
            folder.Add(ZFormat("Warm analogue pad {0}", k).GetText());
    }
    MeasureRows(root, tree, "100,000 tree rows");
}

static void MeasureEdit(ZControl& root)
{
    std::u16string text;
    // Seven sentences of 37 characters and one of 31 with its line end make lines of 290
    // characters, about 3,450 of them.
    for (int32_t sentence = 1; text.size() < 1'000'000; ++sentence)
        text += sentence % 8 ? u"A compressor that follows the music. " : u"It has a meter for every band.\n";
    auto& edit = *new ZEdit(&root, "Text", ZString(text));
    edit.SetMultiLine(true);
    edit.layoutRatio.y = 100;
    ShowInstead(root, edit, "a text of 1 MB");
    edit.SetFocus();
    // In the middle, half a million characters stand before the cursor and as many after it. Each
    // run adds one letter, which hardly changes the size.
    edit.SetCursorPos(500'000);
    ReportAgainstBudget("a key in a text of 1 MB, with its paint", FrameMilliseconds, [&] {
        edit.ProcessKeyboardEvent({.kind = ZInput::Character, .character = u'x'});
        root.RepaintWindow();
    });
}

// With an argument, also saves the window's picture under that name.
int main(int argumentCount, char** arguments)
{
    // The windows need this X server, so it must be there before ZWindows starts. Declared first,
    // it is also destroyed last.
    window::testing::VirtualDisplay display;
    ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
    ZGlobalSettings::Get().gpu = 0;

    ZControl root(nullptr, "Bench");
    root.windowFlags.autoSaveState = false;
    root.MakeTopLevelWindow(nullptr, "1,000 tiles", {.size = {1280, 800}});
    auto* scroller = new ZScrollerContainer(&root, "Tiles");
    root.SetClientControl(scroller);
    auto& grid = scroller->GetContent().AddLayout<ZGridLayout>(4);
    auto picture = std::make_shared<ZBitmap>(216, 88);
    picture->Fill(ZColor::Rgb(60, 90, 120));
    // The first tile is made outside the loop to keep its button for the hover test.
    ZButton& button = AddTile(grid, 1, picture);
    for (int i = 2; i <= 1000; ++i)
        AddTile(grid, i, picture);
    std::printf("%-52s %8.3f ms\n", "first layout and paint", ProcessorMilliseconds([&] {
        root.ShowWindow();
        root.RepaintWindow();
    }));
    // Taken before the measurements, which move the mouse, resize the window and scroll.
    if (argumentCount > 1)
        root.GetScreenShot().SavePngFile(ZString::FromFileName(arguments[1]));

    ReportAgainstBudget("repaint 1280 x 800", 4, [&] {
        // Without this, nothing would be marked as changed and the repaint would have no work.
        root.Invalidate();
        root.RepaintWindow();
    });
    bool isOdd = false;
    ReportAgainstBudget("hover, with its paint", 1, [&] {
        // The pointer goes in turn to 5 pixels below the button's top edge and 3 above it, so each
        // run enters or leaves the button. The same position twice would change nothing.
        const ZPoint inside = button.GetWindowPosition() + ZPoint{5, (isOdd = !isOdd) ? 5 : -3};
        root.DispatchMouseEvent({ZInput::Move, inside});
        root.RepaintWindow();
    });
    ReportAgainstBudget("measure and place 1,000 tiles", FrameMilliseconds, [&] { root.RecalculateWindowLayout(); });
    // The width alternates between 1200 and 1280, since setting the size that the window already
    // has would give no new layout. Only the flip of isOdd matters, not the value that the hover
    // test left.
    ReportAgainstBudget("place 1,000 tiles at another width", FrameMilliseconds,
        [&] { root.SetSize({(isOdd = !isOdd) ? 1200 : 1280, 800}); });
    ReportAgainstBudget("scroll step in 1,000 tiles, with its paint", FrameMilliseconds, [&] {
        root.DispatchMouseEvent(
            {.kind = ZInput::Wheel, .position = {600, 400}, .modifiers = ZModifier::Control, .value = -ZWheelNotch});
        root.RepaintWindow();
    });

    // The condition never comes true, so events are handled until the time is up.
    const auto idle = [](auto time) { window::pumpUntil([] { return false; }, window::Clock::now() + time); };
    // Lets work left over from the tests above finish, so that it isn't counted as idle time.
    idle(300ms);
    // The time is 3,000 ms, so a percentage is milliseconds / 3,000 x 100, or / 30: 15 ms would be
    // the 0.5 % of the budget.
    std::printf("%-52s %8.3f %% of a core, budget 0.5\n", "idle", ProcessorMilliseconds([&] { idle(3s); }) / 30);
    // This destroys the tiles through ShowInstead, so everything that uses the grid or the button
    // has to come before it.
    MeasureListAndTree(root);
    MeasureEdit(root);
    ZWindows::Get().Stop();
}
