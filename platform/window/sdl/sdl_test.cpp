#include "platform/testing/faults.h"
#include "platform/window/desktop.h"
#include "platform/window/testing/recorder.h"
#include "platform/window/testing/virtual_display.h"
#include <algorithm>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

using namespace platform::window;
using platform::window::testing::Program;
using platform::window::testing::Recorder;
using platform::window::testing::VirtualDisplay;
using Type = Event::Type;
using Manager = VirtualDisplay::Manager;

namespace {

class RealWindows : public ::testing::TestWithParam<Manager>, protected Recorder {
protected:
    RealWindows()
    {
        main->activate();
        EXPECT_TRUE(hasFocus("main"));
        take();
    }

    bool hasFocus(const char* title)
    {
        return display.waitFor([&] { return display.waitForWindow(title).hasFocus; });
    }

    bool liesAt(const char* title, Rect area)
    {
        return display.waitFor([&] { return display.waitForWindow(title).area == area; });
    }

    // Waits for the last line; all lines must have come in their order.
    ::testing::AssertionResult hears(const Log& lines)
    {
        std::ignore = display.waitFor([&] { return std::ranges::count(log, lines.back()) > 0; });
        const Log heard = take();
        auto next = lines.begin();
        for (const std::string& line : heard)
            next += next != lines.end() && *next == line;
        if (next == lines.end())
            return ::testing::AssertionSuccess();
        return ::testing::AssertionFailure() << "no \"" << *next << "\" in " << ::testing::PrintToString(heard);
    }

    // The keys and characters up to an Escape.
    Log typed()
    {
        display.pressKey(Key::Escape);
        EXPECT_TRUE(display.waitFor([&] { return std::ranges::count(log, "main key 27") > 0; }));
        Log lines = take();
        std::erase(lines, "main key 27");
        return lines;
    }

    VirtualDisplay display{GetParam()};
    std::unique_ptr<Window> main = open("main", {100, 100, 300, 200});
};

INSTANTIATE_TEST_SUITE_P(, RealWindows, ::testing::Values(Manager::None, Manager::Openbox),
    [](const auto& info) { return info.param == Manager::None ? "Bare" : "Openbox"; });

}

TEST_P(RealWindows, ShowTheirPixelsAtEverySize)
{
    onEvent = [&](const std::string&, const Event& event) {
        const Size size = main->rect().size();
        const std::vector<uint32_t> picture(size_t(size.width) * size.height, 0x102000 + size.width / 10);
        if (event.type == Type::Paint)
            main->present({picture.data(), size.width, size.height}, event.area);
    };
    for (Rect area : {Rect{40, 50, 500, 400}, Rect{700, 600, 200, 100}}) {
        main->setRect(area);
        ASSERT_TRUE(liesAt("main", area));
        const std::vector<uint32_t> expected(size_t(area.width) * area.height, 0xFF102000 + area.width / 10);
        EXPECT_TRUE(display.waitFor([&] { return display.screenshot(area).pixels == expected; }));
    }
}

TEST_P(RealWindows, ShowEachOfManyLargePictures)
{
    const Rect area{100, 100, 400, 300};
    main->setRect(area);
    ASSERT_TRUE(liesAt("main", area));
    for (uint32_t color = 1; color <= 12; ++color) {
        const std::vector<uint32_t> picture(size_t(area.width) * area.height, color);
        main->present({picture.data(), area.width, area.height}, {0, 0, area.width, area.height});
        const std::vector<uint32_t> expected(picture.size(), 0xFF000000 + color);
        EXPECT_TRUE(display.waitFor([&] { return display.screenshot(area).pixels == expected; })) << color;
    }
}

TEST_P(RealWindows, FollowTheDesktop)
{
    display.placeWindow(display.waitForWindow("main"), {20, 30, 400, 500});
    EXPECT_TRUE(hears({"main moved 20,30", "main resized 400,500"}));
    display.moveFrame(display.waitForWindow("main"), {200, 100});
    display.click({210, 120});
    EXPECT_TRUE(hears({"main moved 200,100", "main down 10,20"}));
    display.requestClose(display.waitForWindow("main"));
    EXPECT_TRUE(hears({"main close"}));
}

TEST_P(RealWindows, MaximiseAndComeBack)
{
    main->setMaximised(true);
    EXPECT_TRUE(display.waitFor([&] { return main->rect() == Rect{0, 0, 1280, 800} && main->isMaximised(); }));
    EXPECT_TRUE(liesAt("main", {0, 0, 1280, 800}));
    main->setMaximised(false);
    EXPECT_TRUE(display.waitFor([&] { return main->rect() == Rect{100, 100, 300, 200} && !main->isMaximised(); }));

    main->hide();
    EXPECT_TRUE(display.waitFor([&] { return display.windows().empty(); }));
    main->show();
    EXPECT_TRUE(liesAt("main", {100, 100, 300, 200}));
    if (GetParam() == Manager::None)
        return;
    main->minimise();
    EXPECT_TRUE(display.waitFor([&] { return main->isMinimised() && display.windows().empty(); }));
    main->setMaximised(false);
    EXPECT_TRUE(display.waitFor([&] { return !main->isMinimised() && display.findWindow("main"); }));
}

TEST_P(RealWindows, KnowWhereTheyWereBeforeTheDesktopMaximisedThem)
{
    if (GetParam() == Manager::None)
        main->setMaximised(true);
    else
        display.maximise(display.waitForWindow("main"));
    EXPECT_TRUE(display.waitFor([&] { return main->rect() == Rect{0, 0, 1280, 800} && main->isMaximised(); }));
    EXPECT_EQ(main->restoredRect(), (Rect{100, 100, 300, 200}));
}

TEST_P(RealWindows, FindScreensThatCameAfterTheStart)
{
    const Rect primary{500, 0, 780, 800}, side{0, 200, 500, 400};
    display.setScreens({primary, side});
    EXPECT_EQ(workArea(), primary);
    EXPECT_EQ(workArea(Point{499, 300}), side);
    EXPECT_EQ(workArea(Point{-3000, 0}), side);
    EXPECT_EQ(workArea(Point{3000, 0}), primary);
}

TEST_P(RealWindows, AreDraggedByTheManagerIfThereIsOne)
{
    display.moveTo({110, 105});
    display.press();
    ASSERT_TRUE(hears({"main down 10,5"}));
    // A move that is still on its way must not take the pointer back.
    display.moveTo({120, 105});
    ASSERT_EQ(main->startMove({110, 105}), GetParam() != Manager::None);
    if (GetParam() == Manager::None)
        return;
    EXPECT_TRUE(display.finishWindowDrag("main", {410, 305}, {400, 300}));
    EXPECT_TRUE(display.waitFor([&] { return main->rect() == Rect{400, 300, 300, 200}; }));
    EXPECT_FALSE(main->startMove({410, 305}));
    take();
    display.click({450, 350});
    EXPECT_TRUE(hears({"main down 50,50", "main up 50,50"}));
}

TEST_P(RealWindows, AreDraggedToTheExactPixel)
{
    std::optional<Point> grip;
    onEvent = [&](const std::string&, const Event& event) {
        if (event.type == Type::ButtonDown) {
            grip = event.position;
            main->capture();
        } else if (event.type == Type::PointerMoved && grip) {
            const Point corner = pointerPosition() - *grip;
            main->setRect({corner.x, corner.y, 300, 200});
        }
    };
    display.moveTo({110, 105});
    display.press();
    ASSERT_TRUE(hears({"main down 10,5"}));
    for (int i = 1; i <= 20; ++i) {
        display.moveTo({110 + 30 * i, 105 + 20 * i});
        pump();
    }
    display.release();
    EXPECT_TRUE(hears({"main up 10,5"}));
    EXPECT_TRUE(liesAt("main", {700, 500, 300, 200}));
}

TEST_P(RealWindows, CaptureAPressThatGaveThemTheFocus)
{
    const auto other = open("other", {500, 100, 200, 200});
    other->activate();
    ASSERT_TRUE(hasFocus("other"));
    display.moveTo({110, 120});
    display.press();
    ASSERT_TRUE(hears({"other deactivated (main)", "main activated (other)", "main down 10,20"}));
    main->capture();
    ASSERT_TRUE(hasFocus("main"));
    pump();
    display.moveTo({510, 120});
    EXPECT_TRUE(hears({"main move 410,20"}));
    display.moveTo({5, 700});
    EXPECT_TRUE(hears({"main move -95,600"}));

    releaseCapture();
    display.moveTo({520, 130});
    display.release();
    EXPECT_TRUE(hears({"main left", "other move 20,30", "other up 20,30"}));
    EXPECT_TRUE(display.isPointerFree());
    display.moveTo({5, 700});
    EXPECT_TRUE(hears({"other left"}));
}

TEST_P(RealWindows, HearButtonsAndTheWheel)
{
    display.keyDown(Key::Control);
    display.doubleClick({110, 120}, Button::Right);
    display.keyUp(Key::Control);
    display.turnWheel(-1);
    display.click({111, 120}, Button::Middle);
    EXPECT_TRUE(hears(
        {"main ctrl+right down 10,20", "main ctrl+right double 10,20", "main wheel -120", "main middle up 11,20"}));
}

TEST_P(RealWindows, PopupsGetKeysAndClicksAndHearOfAPressElsewhere)
{
    const auto menu = open("menu", {350, 250, 100, 100}, main.get(), true);
    menu->activate();
    ASSERT_TRUE(liesAt("menu", {350, 250, 100, 100}));
    EXPECT_EQ(display.windows().back().title, "menu");
    display.pressKey(Key::Down);
    display.click({360, 260});
    EXPECT_TRUE(hears({"menu key 40", "menu down 10,10", "menu up 10,10"}));
    display.click({110, 110});
    EXPECT_TRUE(hears({"menu deactivated (main)", "main down 10,10", "main up 10,10"}));

    menu->activate();
    take();
    display.click({1000, 700});
    EXPECT_TRUE(hears({"menu deactivated", "main activated"}));
    menu->hide();
    EXPECT_TRUE(display.waitFor([&] { return display.isPointerFree(); }));
    EXPECT_TRUE(hasFocus("main"));
}

TEST_P(RealWindows, ADialogStaysAboveItsOwnerAndGivesTheFocusBack)
{
    auto dialog = open("dialog", {150, 150, 100, 100}, main.get());
    dialog->activate();
    ASSERT_TRUE(hasFocus("dialog"));
    display.click({110, 110});
    ASSERT_TRUE(hears({"main up 10,10"}));
    ASSERT_TRUE(hasFocus("main"));
    EXPECT_EQ(display.windows().back().title, "dialog");
    dialog->activate();
    ASSERT_TRUE(hasFocus("dialog"));
    dialog = nullptr;
    EXPECT_TRUE(hasFocus("main"));
    display.pressKey(Key::F1);
    EXPECT_TRUE(hears({"main key 112"}));
}

TEST_P(RealWindows, AQuickClickGivesTheKeysToTheWindowThatItOpens)
{
    const auto other = open("other", {500, 100, 200, 200});
    other->activate();
    ASSERT_TRUE(hasFocus("other"));
    std::unique_ptr<Window> dialog;
    onEvent = [&](const std::string& name, const Event& event) {
        if (name == "main" && event.type == Type::ButtonUp) {
            dialog = open("dialog", {150, 150, 100, 100}, main.get());
            dialog->activate();
        }
    };
    display.click({110, 110});
    // A window manager has given the focus to the clicked window before this program looks at the click.
    while (GetParam() != Manager::None && !display.findWindow("main")->hasFocus)
        std::this_thread::yield();
    ASSERT_TRUE(hears({"dialog activated (main)"}));
    ASSERT_TRUE(hasFocus("dialog"));
    display.pressKey(Key::F1);
    EXPECT_TRUE(hears({"dialog key 112"}));
}

TEST_P(RealWindows, HearOfTheFocusLeavingTheProgram)
{
    // The window manager may still have our request for the focus before it.
    EXPECT_TRUE(display.waitFor([&] {
        if (display.waitForWindow("main").hasFocus)
            display.focusNothing();
        return !activeWindow();
    }));
    EXPECT_TRUE(hears({"main deactivated"}));
    if (GetParam() != Manager::None) {
        // A box leaves the keys to the other program.
        const auto box = open("box", {500, 500, 100, 100});
        box->activate();
        EXPECT_TRUE(hears({"box deactivated"}));
        EXPECT_FALSE(display.waitForWindow("box").hasFocus);
    }
    display.click({110, 110});
    EXPECT_TRUE(hears({"main activated", "main down 10,10"}));
    EXPECT_TRUE(hasFocus("main"));
}

TEST_P(RealWindows, ABurstOfMovesCountsOnceAcrossWarps)
{
    const Point reference{200, 200};
    Point sum;
    int moves = 1;
    display.moveTo(reference);
    display.press();
    ASSERT_TRUE(hears({"main down 100,100"}));
    main->capture();
    onEvent = [&](const std::string&, const Event& event) {
        if (event.type != Type::PointerMoved)
            return;
        sum = sum + pointerPosition() - reference;
        // The mouse goes on between a move and the warp that answers it, and after that.
        if (sum.x < 600)
            display.moveBy({3, -1});
        warpPointer(reference);
        if (sum.x < 600)
            display.moveBy({3, -1});
        moves += sum.x < 600 ? 2 : 0;
    };
    display.moveBy({3, -1});
    ASSERT_TRUE(display.waitFor([&] { return sum.x >= 3 * moves; }));
    display.release();
    EXPECT_TRUE(hears({"main up 100,100"}));
    EXPECT_EQ(sum, (Point{3 * moves, -moves}));
    EXPECT_EQ(display.pointer(), reference);
}

TEST_P(RealWindows, GetTextFromAnyLayout)
{
    display.type(U"a€");
    display.pressKey(Key::C, Modifier::Alt);
    display.pressKey(Key::Return);
    EXPECT_EQ(typed(),
        (Log{"main key 65", "main character 97", "main character 8364", "main key alt+18", "main key alt+67",
            "main key 13"}));

    display.setKeyboardLayout("de");
    display.pressSymbol("dead_acute");
    display.type(U"e@");
    Log lines = typed();
    std::erase_if(lines, [](const std::string& line) { return line.starts_with("main key"); });
    EXPECT_EQ(lines, (Log{"main character 233", "main character 64"}));

    display.setKeyboardLayout("ru");
    display.keyDown(Key::Control);
    display.pressSymbol("Cyrillic_es");
    display.keyUp(Key::Control);
    display.pressSymbol("Cyrillic_es");
    EXPECT_EQ(typed(), (Log{"main key ctrl+17", "main key ctrl+67", "main key 67", "main character 1089"}));
}

TEST_P(RealWindows, ShareTheClipboardWithOtherPrograms)
{
    EXPECT_EQ(clipboardText(), std::nullopt);
    for (const std::string& text : {std::string("Grüße\n€"), std::string(2'000'000, 'x')}) {
        ASSERT_TRUE(setClipboardText(text));
        EXPECT_TRUE(clipboardText() == text);
        Program reader({"xclip", "-selection", "clipboard", "-o"});
        ASSERT_TRUE(display.waitFor([&] { return reader.exitCode().has_value(); }));
        EXPECT_TRUE(reader.output() == text) << reader.output().size();

        const std::string file = ::testing::TempDir() + "clipboard.txt";
        std::ofstream(file) << text << "!";
        Program writer({"sh", "-c", "exec xclip -selection clipboard -quiet \"$0\" 2>/dev/null", file});
        EXPECT_TRUE(display.waitFor([&] { return clipboardText() == text + "!"; }));
        // It answers with the text, whatever it is asked for.
        EXPECT_TRUE(clipboardData("image/png") == std::nullopt);
    }
}

TEST_P(RealWindows, ShareBytesOfAnyFormatWithOtherPrograms)
{
    const std::string bytes = std::string("\0\xFFPNG", 5) + std::string(2'000'000, 'x');
    ASSERT_TRUE(setClipboardData("image/png", bytes));
    EXPECT_TRUE(clipboardData("image/png") == bytes);
    EXPECT_EQ(clipboardText(), std::nullopt);
    const auto read = [&](const char* target) {
        Program reader({"sh", "-c", "exec xclip -selection clipboard -o -t $0 2>/dev/null", target});
        EXPECT_TRUE(display.waitFor([&] { return reader.exitCode().has_value(); }));
        return reader.output();
    };
    EXPECT_TRUE(read("image/png") == bytes);
    EXPECT_EQ(read("TARGETS"), "TARGETS\nimage/png\n");
    EXPECT_EQ(read("UTF8_STRING"), "");
    EXPECT_FALSE(setClipboardData("image/png", std::string(100'000'000, 'x')));

    const std::string file = ::testing::TempDir() + "clipboard.png";
    std::ofstream(file) << bytes << "!";
    Program writer({"sh", "-c", "exec xclip -selection clipboard -t image/png -quiet \"$0\" 2>/dev/null", file});
    EXPECT_TRUE(display.waitFor([&] { return clipboardData("image/png") == bytes + "!"; }));
    // It answers with the picture, whatever it is asked for.
    EXPECT_TRUE(clipboardText() == std::nullopt);
    ASSERT_TRUE(setClipboardText("text"));
    EXPECT_EQ(clipboardData("image/png"), std::nullopt);
}

TEST_P(RealWindows, ShowAnyPictureAsThePointer)
{
    const auto picture = std::make_shared<CursorPicture>(CursorPicture{{0xFF102030, 0, 0, 0xFFFFFFFF}, {2, 2}, {1, 0}});
    const auto shows = [&](const CursorPicture& expected) {
        return display.waitFor([&] {
            const CursorPicture shown = display.cursorPicture();
            return shown.pixels == expected.pixels && shown.hotSpot == expected.hotSpot;
        });
    };
    display.moveTo({150, 150});
    setCursor(Cursor::Cross);
    pump();
    const CursorPicture cross = display.cursorPicture();
    setCursor(Cursor::Cross, picture);
    EXPECT_TRUE(shows(*picture));
    setCursor(Cursor::Cross);
    EXPECT_TRUE(shows(cross));
}

TEST_P(RealWindows, LieInAnotherProgramsWindow)
{
    const auto host = display.openOtherWindow("host", {500, 300, 300, 250});
    for (const bool takesKeys : {true, false}) {
        SCOPED_TRACE(takesKeys);
        main->embed(host.id, takesKeys);
        ASSERT_TRUE(display.waitFor([&] { return main->rect().position() == host.area.position(); }));
        main->setRect({0, 0, 300, 150});
        EXPECT_EQ(main->rect(), (Rect{500, 300, 300, 150}));
        display.focus(host);
        ASSERT_TRUE(display.waitFor([] { return !activeWindow(); }));
        take();
        display.click({510, 320}, takesKeys ? Button::Left : Button::Right);
        EXPECT_TRUE(hears({takesKeys ? "main down 10,20" : "main right down 10,20"}));
        EXPECT_EQ(activeWindow(), nullptr);
        // The pointer lies over the inner window, but the keys are for the one with the focus.
        display.pressKey(Key::F1);
        EXPECT_EQ(display.takeKeys(host), 1);
        main->activate();
        ASSERT_TRUE(display.waitFor([&] { return activeWindow() == (takesKeys ? main.get() : nullptr); }));
        display.pressKey(Key::F2);
        EXPECT_EQ(display.takeKeys(host), takesKeys ? 0 : 1);
        if (takesKeys) {
            EXPECT_TRUE(hears({"main key 113"}));
        }
    }
    // A menu takes the keys for as long as it is open.
    auto menu = open("menu", {550, 350, 100, 100}, main.get(), true);
    menu->activate();
    ASSERT_TRUE(display.waitFor([&] { return activeWindow() == menu.get(); }));
    display.pressKey(Key::F2);
    EXPECT_TRUE(hears({"menu key 113"}));
    menu = nullptr;
    EXPECT_TRUE(hasFocus("host"));
    display.pressKey(Key::F2);
    EXPECT_EQ(display.takeKeys(host), 1);

    display.placeWindow(host, {600, 300, 300, 250});
    ASSERT_TRUE(liesAt("host", {600, 300, 300, 250}));
    display.moveTo({610, 320});
    EXPECT_TRUE(hears({"main moved 600,300", "main move 10,20"}));
    // A window manager brings it back in steps, and we may look between them.
    for (int i = 0; i < 10; ++i) {
        main->embed(host.id);
        main->embed(0);
        ASSERT_TRUE(liesAt("main", {600, 300, 300, 150}));
        ASSERT_EQ(main->rect(), (Rect{600, 300, 300, 150}));
    }

    // It goes with the window around it.
    auto outer = open("outer", {100, 100, 200, 200});
    main->embed(outer->handle());
    outer = nullptr;
    ASSERT_TRUE(display.waitFor([&] { return !display.findWindow("outer"); }));
    pump();
    main = nullptr;
    pump();
}

TEST_P(RealWindows, TakeTextAndSettingsFromOldAndNewDesktops)
{
    display.offerLatin1Text("Gr\xFC\xDF"
                            "e");
    EXPECT_EQ(clipboardText(), "Grüße");
    // This one gives Latin-1 to whoever asks for UTF-8.
    const std::string file = ::testing::TempDir() + "latin1.txt";
    std::ofstream(file) << "\xE9";
    Program writer({"sh", "-c", "exec xclip -selection clipboard -t STRING -quiet \"$0\" 2>/dev/null", file});
    EXPECT_TRUE(display.waitFor([&] { return clipboardText() == "é"; }));

    Backend& backend = *Desktop::get().backend;
    EXPECT_EQ(backend.doubleClickMs(), 400u);
    display.setDoubleClickTime(900);
    EXPECT_EQ(backend.doubleClickMs(), 900u);
}

TEST(DeepScreen, ShowsPicturesToo)
{
    VirtualDisplay display(Manager::None, {300, 200}, 30);
    const std::vector<uint32_t> picture(100 * 50, 0xFF8000);
    const auto window = Window::open({.title = "deep", .area = {10, 10, 100, 50}});
    window->show();
    EXPECT_TRUE(display.waitFor([&] {
        window->present({picture.data(), 100, 50}, {0, 0, 100, 50});
        // Ten bits for each colour.
        return display.screenshot({109, 59, 1, 1}).at({}) == (0xFF000000 | 1023u << 20 | 514u << 10);
    }));
}

TEST(ShallowScreen, ShowsAColorAlikeInEveryPicture)
{
    VirtualDisplay display(Manager::None, {400, 300}, 16);
    const std::vector<uint32_t> picture(400 * 300, 0x1F1F1F);
    const auto window = Window::open({.title = "shallow", .area = {0, 0, 400, 300}});
    window->show();
    const uint32_t expected = 0xFF000000 | 3 << 11 | 7 << 5 | 3;
    for (int i = 0; i < 12; ++i) {
        const Rect part{0, 0, i % 2 ? 400 : 10, 300};
        ASSERT_TRUE(display.waitFor([&] {
            window->present({picture.data(), 400, 300}, part);
            return display.screenshot(part).pixels == std::vector<uint32_t>(size_t(part.width) * 300, expected);
        })) << i;
    }
}

TEST_P(RealWindows, FallBackWhenOpenGlIsMissing)
{
    setenv("SDL_OPENGL_LIBRARY", "/nowhere/libGL.so", 1);
    const auto window = Window::open({.title = "plain", .area = {0, 0, 50, 50}, .wantsOpenGl = true});
    unsetenv("SDL_OPENGL_LIBRARY");
    ASSERT_NE(window, nullptr);
    EXPECT_FALSE(window->hasOpenGl());
    EXPECT_NE(window->openGlError(), "");
}

// In a process of its own, since none gets a second display.
TEST(LostDisplay, EndsTheProgram)
{
    const auto loseDisplay = [] {
        auto& display = *new VirtualDisplay(Manager::Openbox);
        const auto window = Window::open({.title = "last", .area = {100, 100, 300, 200}});
        window->show();
        display.disconnect(display.waitForWindow("last"));
        pumpUntil([] { return false; }, Clock::now() + std::chrono::minutes(1));
    };
    EXPECT_EXIT(loseDisplay(), ::testing::ExitedWithCode(EXIT_FAILURE), "");
}

TEST(ComposeSequences, AreKeptForTheNextStartUnlessTheUserHasHisOwn)
{
    for (const bool hasOwn : {false, true}) {
        EXPECT_TRUE(platform::testing::RunAsUser([&] {
            char folder[] = "/tmp/compose-test-XXXXXX";
            if (!mkdtemp(folder))
                return false;
            setenv("XDG_RUNTIME_DIR", folder, 1);
            setenv("HOME", folder, 1);
            if (hasOwn)
                std::ofstream(std::string(folder) + "/.XCompose") << "include \"%L\"\n";
            const VirtualDisplay display(Manager::None);
            const bool isConnected = hasDisplay();
            const auto files = std::distance(std::filesystem::directory_iterator(folder), {});
            std::filesystem::remove_all(folder);
            return isConnected && files == 1;
        })) << hasOwn;
    }
}
