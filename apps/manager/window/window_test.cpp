/*
 * Drives the whole program with mouse and keys, and checks its windows during a run and its files
 * afterwards. Each Use is one start of the program, so a second Use in a test sees what the first
 * has saved. The actions run on the user's thread, while the functions given to With and Locate
 * run on the main thread and are repeated until they hold. A wait that fails throws, which Use
 * reports as a test failure.
 */
#include "apps/manager/window/testing/window_test.h"
#include "data/tree/tree_file.h"
#include "gui/controls/edit.h"
#include "gui/dialogs/documentation.h"
#include "gui/dialogs/help_text.h"
#include "install/model/settings.h"

namespace {

class SmallScreenTest : public WindowTest {
    platform::window::Size GetScreen() const override { return {1366, 768}; }
};

}

TEST_F(SmallScreenTest, ZoomAndCloseStayWithinReachAtEveryScale)
{
    // Follows the scale that each click should reach, and waits for it before the next press. The
    // tolerance of 0.01 absorbs the rounding of repeated additions but is far below a step of 0.1.
    const auto zoom = [&](const char* button, double step, int32_t clicks) {
        double scale = 0;
        User::With<ZControl>({}, [&](ZControl& window) { return (scale = window.GetStyle().GetUserScale()), true; });
        display->moveTo(User::Locate(ZString("TitleBar/") + button));
        for (int32_t i = 0; i < clicks; ++i) {
            // The button stays under the pointer.
            display->press();
            display->release();
            scale += step;
            User::WaitUntil("a step of the scale",
                [&] { return std::abs(ZWindows::Get().GetStyle().GetUserScale() - scale) < 0.01; });
        }
    };
    Use([&] {
        zoom("ScaleUp", 0.1, 10);
        user->EndWith("Close");
    });
    Use([&] {
        // The second start must take over the scale of the first: ten steps of 0.1 lead from 1 to
        // 2.
        User::With<ZControl>({}, [](ZControl& window) { return window.GetStyle().GetUserScale() > 1.99; });
        // Sixteen steps down from 2 end at 0.4, where the tile, the Install button and the box
        // must still be within reach of the mouse.
        zoom("ScaleDown", -0.1, 16);
        Change({"Gamma"});
        user->EndWith("Close");
    });
    EXPECT_EQ(Read(Vst), "Gamma.so=Gamma 17.01");
}

TEST_F(WindowTest, TheManualExplainsEveryTabOnceAndLeavesTheWindowAsItWas)
{
    ZString page;
    Use([&] {
        display->moveTo(User::Locate("Alpha/Picture"));
        display->pressKey(ZKey::F1);
        User::Reads("tile shows whether");
        user->EndWith("Close");
        display->click(User::Locate("InstallerVersion"), ZMouseButton::Right);
        // The search covers the front window alone, so the absence of "Tabs" shows that something
        // else has come to the front. Without this wait, Escape could arrive too early.
        User::SeesNo("Tabs");
        display->pressKey(ZKey::Escape);
    });
    // Saved between the two starts, so only the second one can find it.
    ZXmlItem settings("GPU");
    settings.SetAttribute("Doc", 1);
    SaveXmlToFile(settings, GetDataPath_File_User("GPU.xml"));
    Use([&] {
        OpenTab(Addons);
        // Returns true at the first look, so that the page is written once. Tab and scale are
        // compared with the state before writing: Addons, and a scale of 1.
        User::With<ZTabSet>("Tabs", [&](ZTabSet& tabs) {
            page = ZFileStream(WriteDocumentationPage(tabs.GetWindow())).ReadAllText();
            EXPECT_EQ(tabs.GetSelectedTab(), Addons);
            EXPECT_EQ(tabs.GetStyle().GetUserScale(), 1);
            return true;
        });
    });
    for (const ZString text : {"<h1>Plugins</h1>", "tile shows whether", "Automatic + Beta - ", "Thrumwell Addons</h1>",
             "all ZTonewright or", "<h1>Settings</h1>", "Installs all VST3", "installer for PC"}) {
        EXPECT_GE(page.Find(text), 0) << text.ToUtf8();
        // The first match from the front must also be the last from the back. The check above is
        // needed because a text that is missing altogether could pass this one.
        EXPECT_EQ(page.Find(text), page.ReverseFindNoCase(text)) << text.ToUtf8();
    }
}

TEST_F(WindowTest, APageInAWindowOfItsOwnInstallsAndLeavesTheFocusOnNoOtherButton)
{
    Use([&] {
        const auto tab
            = User::Locate("Tabs", [](ZControl& tabs) { return static_cast<ZTabSet&>(tabs).GetTabRect(Plugins); });
        display->click(tab, ZMouseButton::Right);
        User::SeesNo("Tabs");
        Change({"Gamma"});
        // The window itself has the focus after the box is gone, not one of its buttons, where a
        // further key could press something.
        User::With<ZControl>({}, [](ZControl& page) { return page.HasFocus(); });
        display->pressKey(ZKey::Escape);
        User::Sees("Tabs");
        user->EndWith("Close");
    });
    EXPECT_EQ(Read(Vst), "Gamma.so=Gamma 17.01");
}

TEST_F(WindowTest, AnEnterTooManyPressesNothingInAnotherWindow)
{
    Use([&] {
        user->Click("Gamma/Picture");
        // Located now, while the main window is in front; once the page has its own window, the
        // search no longer reaches this button.
        const auto install = User::Locate("Install");
        const auto tab
            = User::Locate("Tabs", [](ZControl& tabs) { return static_cast<ZTabSet&>(tabs).GetTabRect(Settings); });
        display->click(tab, ZMouseButton::Right);
        User::SeesNo("Tabs");
        user->Click("AutoClearPkgs");
        // The box must hold the focus before the installation starts, since it is the one that a
        // surplus Return would press.
        User::With<ZControl>("AutoClearPkgs", [](ZControl& box) { return box.HasFocus(); });
        // Out of the way of the main window's button. Moved any earlier, the page would get the click elsewhere.
        User::With<ZControl>({}, [&](ZControl& page) {
            page.SetPosition({install.x + 200, page.GetPosition().y});
            return true;
        });
        display->click(install);
        User::Reads("finished successfully");
        display->pressKey(ZKey::Return);
        User::SeesNo("Info");
        // The surplus Return: the first one has already closed the message, so this one goes to
        // whatever window is in front now.
        display->pressKey(ZKey::Return);
        user->Click("SampleFolder/path");
        display->pressKey(ZKey::Escape);
        User::SeesNo("AutoClearPkgs");
    });
    EXPECT_EQ(Read(Vst), "Gamma.so=Gamma 17.01");
    ZInstallerSettings settings(GetData());
    // The click has left the option off. A Return that pressed the box as well would have switched
    // it on again.
    EXPECT_FALSE(ZInstallOptions(settings, true).checkAutoClearPkgs);
}

TEST_F(WindowTest, TheHelpOfTheSettingsExplainsTheirFolders)
{
    Use([&] {
        OpenTab(Settings);
        // A panel whose help lacks the folder's name fails through the time limit of the wait.
        for (const auto& [panel, folder] : {std::pair("PluginSettingsPanel", u"VST plugins directory"),
                 {"AddonSettingsPanel", u"ZTonewright sample path"}})
            User::With<ZControl>(panel, [&](ZControl& c) { return CollectSubControlHelp(c).Find(folder) >= 0; });
    });
}

TEST_F(WindowTest, EscapeInAFolderThatIsBeingTypedPutsTheOldOneBack)
{
    Use([&] {
        OpenTab(Settings);
        user->Click("SampleFolder/path");
        // Puts the caret behind the text, so that the 2 is appended and the wait below can look
        // for it at the end.
        display->pressKey(ZKey::End);
        display->type(U"2");
        User::With<ZEdit>("SampleFolder/path", [](ZEdit& edit) { return edit.GetText().EndsWith(u"2"); });
        // Its menu doesn't end the typing.
        display->click(User::Locate("SampleFolder/path"), ZMouseButton::Right);
        User::SeesNo("Tabs");
        // The first Escape closes only the menu. The second restores the typed folder, and the
        // third finds nothing left to undo.
        display->pressKey(ZKey::Escape);
        User::Sees("Tabs");
        display->pressKey(ZKey::Escape);
        User::With<ZEdit>("SampleFolder/path", [&](ZEdit& edit) { return edit.GetText() == Path("samples"); });
        // Once too often doesn't end the program.
        display->pressKey(ZKey::Escape);
        // Works only if the program is still running after the last Escape.
        OpenTab(Plugins);
    });
    EXPECT_EQ(GetSampleRoot(), Path("samples"));
}

TEST_F(WindowTest, ZoomingInWithAllThreeKeysOpensTheStylesAndZoomingScalesThem)
{
    constexpr ZKey keys[] = {ZKey::Control, ZKey::Shift, ZKey::Alt};
    Use([&] {
        // Kept for the later clicks, when the styles window is in front and the search no longer
        // covers the main window.
        const auto zoomIn = User::Locate("TitleBar/ScaleUp");
        display->click(User::Locate("StatusText"));
        for (const ZKey key : keys)
            display->keyDown(key);
        display->click(zoomIn);
        User::Sees("ColorSettings");
        // Released only after the styles have opened, so that the click is handled with the keys
        // held, and before the next click, which must zoom.
        for (const ZKey key : keys)
            display->keyUp(key);
        User::With<ZControl>({}, [&](ZControl& styles) {
            EXPECT_EQ(styles.GetStyle().GetUserScale(), 1);
            // Moves the window below the zoom button, which would otherwise be covered for the
            // second click.
            styles.SetPosition({0, zoomIn.y + 100});
            styles.SetSize({900, 800});
            return true;
        });
        user->Click("Invert");
        display->click(zoomIn);
        // One step from scale 1 to 1.1 turns 900 x 800 into 990 x 880.
        User::With<ZControl>({}, [](ZControl& styles) { return styles.GetSize() == ZSize{990, 880}; });
        user->EndWith("Ok");
    });
    EXPECT_TRUE(ZStyleSettings(LoadCheckedFromFile(ZWindowsModule::GetStyleSettingsPath(true))).invert);
}
