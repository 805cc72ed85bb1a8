/*
 * Checks how the GUI starts with its settings, how styles are shared, and how the tick, the global
 * settings file and the clipboard behave. The module tests each make a ZWindowsModule, whose
 * destructor stops the window manager before the next one starts it. Where such a test has a
 * scripted desktop, it is declared before the module and so outlives it.
 */
#include "gui/core/windows_module.h"
#include "data/file/file.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/threads/thread_pool.h"
#include "gui/core/clipboard.h"
#include "gui/core/global_settings.h"
#include "gui/core/testing/control_test.h"
#include "runtime/folders.h"

namespace {

// A style whose whole state is one name, so that a test can tell which settings reached it.
struct NamedStyle : ZPlainStyle {
    std::shared_ptr<ZStyles> Clone() const override { return std::make_shared<NamedStyle>(); }
    void ApplySettings(const ZXmlItem& settings) override { name = settings.GetAttributeText("Style", "default"); }
    void WriteSettings(ZXmlItem& settings) const override { settings.SetAttribute("Style", name); }
    ZString name;
};

ZXmlItem Settings(const char* style)
{
    ZXmlItem tree("StyleConfiguration");
    tree.SetAttribute("Style", style);
    return tree;
}

}

TEST(WindowsModule, TheOwnSettingsGoBeforeTheOverrideAndThatBeforeTheShared)
{
    ZModule::GetModule().SetModuleName("Program");
    // Each module gets this same object from its factory, so its name can be read and changed from
    // outside.
    const auto style = std::make_shared<NamedStyle>();
    const auto start = [&](const ZXmlItem* settingsOverride, const char* saved = nullptr) {
        // One for each module, which closes the display at its end.
        const platform::window::testing::ScriptedDesktop desktop;
        ZWindowsModule module([&] { return style; });
        module.InitializeGui(settingsOverride);
        const ZString loaded = style->name;
        if (saved) {
            style->name = saved;
            ZWindowsModule::SaveStyleSettings();
        }
        return loaded;
    };
    const ZXmlItem forced = Settings("override");
    EXPECT_EQ(start(nullptr), "default");
    SaveXmlToFile(Settings("shared"), ZWindowsModule::GetStyleSettingsPath(false));
    // Only the shared file exists here, so "changed" is saved over it and not into a new file of
    // the program's own; the next start finds it there.
    EXPECT_EQ(start(nullptr, "changed"), "shared");
    EXPECT_EQ(start(nullptr), "changed");
    EXPECT_EQ(start(&forced), "override");
    SaveXmlToFile(Settings("own"), ZWindowsModule::GetStyleSettingsPath(true));
    EXPECT_EQ(start(&forced), "own");
}

TEST(WindowsModule, EqualSettingsShareAStyleUntilOneChangesIt)
{
    const platform::window::testing::ScriptedDesktop desktop;
    ZWindowsModule module([] { return std::make_shared<NamedStyle>(); });
    module.InitializeGui();
    ZWindows& windows = ZWindows::Get();
    ZControl window(nullptr);

    const auto first = windows.GetStyleForSettings(Settings("dark"));
    auto second = windows.GetStyleForSettings(Settings("dark"));
    EXPECT_EQ(first, second);
    EXPECT_NE(first, windows.GetStyleForSettings(Settings("light")));
    ZXmlItem own;
    ZWindowsModule::WriteStyleConfiguration(own);
    EXPECT_EQ(&windows.GetStyle(), windows.GetStyleForSettings(own).get());
    window.SetStyle(first);

    // The variable first holds the same style, so a copy comes back. That copy has one holder and
    // is then returned as it is. So is first, since its other holder is a window, which doesn't
    // count.
    second = windows.ReleaseStyle(second);
    EXPECT_NE(first, second);
    EXPECT_EQ(windows.ReleaseStyle(second), second);
    EXPECT_EQ(windows.ReleaseStyle(first), first);
}

TEST(WindowsModule, WithoutADisplayNothingWaitsForAWindow)
{
    unsetenv("DISPLAY");
    ZWindowsModule module([] { return std::make_shared<ZPlainStyle>(); });
    module.InitializeGui();
    ZControl dialog(nullptr, "Dialog");
    dialog.MakeTopLevelWindow(nullptr, "Nobody sees this");
    dialog.MoveWindowToCursor();
    dialog.ShowWindow();
    EXPECT_FALSE(dialog.IsVisible());
    // Nobody could close this dialog, so a modal loop would hang the test.
    EXPECT_EQ(dialog.ShowModal(), ZModal_Cancel);
}

TEST(WindowsModule, APostFromAnotherThreadEndsTheRestOfTheTick)
{
    using namespace platform::main_thread;
    const platform::window::testing::ScriptedDesktop desktop;
    ZWindowsModule module([] { return std::make_shared<ZPlainStyle>(); });
    module.InitializeGui();
    ZEvent event;
    event.AddHandler(&module, [] { });
    const auto resting = std::chrono::milliseconds(100);

    // The first tick does what the start left over; the second finds nothing to do and lets the
    // timer rest. The time is taken before the second, so a slow run can't break the lower bound.
    ZWindows::Get().OnTimer();
    const Clock::time_point before = Clock::now();
    ZWindows::Get().OnTimer();
    EXPECT_GT(nextTimer(), before + resting);

    // The join makes sure that the post has been made before serve looks for work.
    std::thread([&] { event.Post({}); }).join();
    serve();
    // Read before the clock in the comparison: time lost in between only moves the limit further
    // away.
    const Clock::time_point next = nextTimer();
    EXPECT_LT(next, Clock::now() + resting);
}

TEST(GlobalSettings, SavingWritesWhatDiffersAndKeepsTheRestOfTheFile)
{
    const ZString path = GetDataPath_File_User("GPU.xml");
    ZXmlItem tree("GPU");
    const auto readAttributes = [&] {
        tree.LoadFromFile(path);
        ZString attributes;
        for (const ZXmlAttribute& attribute : tree.GetAttributes())
            attributes += attribute.key.GetName() + "=" + attribute.value.ToText() + " ";
        return attributes;
    };
    ZGlobalSettings().Save();
    EXPECT_EQ(readAttributes(), "SampleMaxMemory=10000 ");

    tree.RemoveAttribute("SampleMaxMemory");
    tree.SetAttribute("FPS", 60);
    tree.SetAttribute("Doc", 2);
    tree.SetAttribute("SampleRoot", "/samples");
    tree.SetAttribute("UsePerformanceCores", 0);
    SaveXmlToFile(tree, path);

    ZGlobalSettings settings;
    settings.Load();
    EXPECT_EQ(std::pair(settings.fps, settings.doc), std::pair(60, 2));
    EXPECT_FALSE(ZThreadPool::usesPerformanceCores);
    settings.usePerformanceCores = true;
    settings.fps = 40;
    settings.colorize = false;
    settings.Save();

    // FPS and UsePerformanceCores, in the file as 60 and 0, vanish when set to 40 and true.
    // Colorize is added because it was switched off.
    EXPECT_EQ(readAttributes(), "Doc=2 SampleRoot=/samples Colorize=0 ");
    // Saving keeps foreign attributes, so a file left behind would spoil the first expectation of
    // a later run.
    ZFile::Delete(path);
}

TEST_F(ControlTest, AnyFrameRateKeepsTheTickGoing)
{
    const int& ticks = Count(ZWindows::Get().OnTick);
    // In whole milliseconds 1000 / 100000 is 0, and a rate of 0 can't be divided by at all. The
    // last value, 40, is what stays set afterwards.
    for (int32_t fps : {0, -5, 100'000, 40}) {
        ZGlobalSettings::Get().fps = fps;
        ZWindows::Get().SaveGlobalSettings();
        const int before = ticks;
        EXPECT_TRUE(WaitUntil([&] { return ticks > before; })) << fps;
    }
}

TEST_F(ControlTest, TheClipboardCarriesTextsAndTrees)
{
    EXPECT_THROW(GetClipboardText(), ZException);
    // The length is given because the first byte is zero and would otherwise end the text at once.
    const std::string bytes("\0\1\xFF", 3);
    ZClipboard::SetData("image/test", bytes);
    // Setting empty data changes nothing: the bytes from before are still found.
    ZClipboard::SetData("image/test", "");
    EXPECT_EQ(ZClipboard::GetData("image/test"), bytes);
    EXPECT_THROW(ZClipboard::GetData("image/other"), ZException);
    EXPECT_THROW(GetClipboardText(), ZException);
    // Both "\r\n" and a lone "\r" come back as "\n"; the tab stays and the control character 1 is
    // dropped.
    CopyToClipboard(u"é\r\nb\rc\td\x01");
    EXPECT_EQ(GetClipboardText(), u"é\nb\nc\td");

    ZXmlItem pasted;
    for (bool compact : {false, true}) {
        ZXmlItem tree("Tree");
        tree.SetAttribute("text", u"é");
        CopyToClipboard(tree, compact);
        pasted.Clear();
        PasteFromClipboard(pasted);
        EXPECT_EQ(pasted.GetAttributeText("text"), u"é");
    }
    // A tree that breaks off throws and leaves the target as the last paste filled it.
    CopyToClipboard("<cut");
    EXPECT_THROW(PasteFromClipboard(pasted), ZException);
    EXPECT_TRUE(pasted.HasAttribute("text"));
}
