#include "apps/manager/window/testing/user.h"
#include "apps/manager/window/windowed_run.h"
#include "data/tree/tree_file.h"
#include "gui/controls/tab_set.h"
#include "gui/core/global_settings.h"
#include "gui/dialogs/documentation.h"
#include "gui/editors/gui_module.h"
#include "gui/style/textured_styles.h"
#include "install/testing/served_test.h"
#include "runtime/shared_folders.h"

using namespace platform::window::testing;

namespace {

constexpr const char* Vst = "home/.vst/Corvinta";
constexpr const char* Vst3 = "home/.vst3/Corvinta";
constexpr const char* Success = "finished successfully";
enum Tab { Plugins, Addons, Settings };

// The application inside the test's process, for tests that must look at its controls. The mouse and keys are real.
class WindowTest : public ServedTest {
protected:
    void SetUp() override
    {
        ServedTest::SetUp();
        display.emplace(VirtualDisplay::Manager::None, GetScreen());
        user.emplace(*display);
        SetSampleRoot(Path("samples"));
        Publish("17.01");
    }
    virtual platform::window::Size GetScreen() const { return {1280, 1200}; }

    void Publish(const char* version)
    {
        server->AddPlugins({"Alpha", "Beta", "Gamma"}, version);
        server->Save();
    }

    static ZString GetData() { return GetDataPath_User("Downloader"); }

    // One start of the program. When the user is through and the window is still open, the system ends the program.
    void Use(const std::function<void()>& actions)
    {
        InstallGuiToolkit();
        ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
        ZGlobalSettings::Get().gpu = 0;
        ZEvent onEndRequested;
        std::atomic<bool> isThrough = false;
        std::thread thread([&] {
            try {
                actions();
            } catch (const std::exception& exception) {
                ADD_FAILURE() << exception.what();
            }
            platform::main_thread::post([&] {
                onEndRequested.ExecuteImmediately({});
                isThrough = true;
            });
        });
        EXPECT_NO_THROW(EXPECT_EQ(RunWithWindow({}, GetData(), onEndRequested), ExitDone));
        platform::main_thread::serveUntil([&] { return isThrough.load(); });
        thread.join();
        ZWindows::Get().Stop();
        platform::window::closeDisplay();
    }

    void OpenTab(Tab tab)
    {
        user->Click("Tabs", [&](ZControl& tabs) { return static_cast<ZTabSet&>(tabs).GetTabRect(tab); });
        User::With<ZTabSet>("Tabs", [&](ZTabSet& tabs) { return tabs.GetSelectedTab() == tab; });
    }

    void Change(const ZStringArray& tiles)
    {
        for (const ZString& tile : tiles)
            user->Click(tile + "/Picture");
        user->Click("Install");
        user->Answer(Success, "Ok");
    }

    void WaitForFiles(const ZString& folder, const std::string& files) const
    {
        User::WaitUntil(ZString::FromUtf8(files), [&] {
            bool isSo = false;
            Attempt("a file that is being replaced", [&] { isSo = Read(folder) == files; });
            return isSo;
        });
    }

    std::optional<VirtualDisplay> display;
    std::optional<User> user;
};

class SmallScreenTest : public WindowTest {
    platform::window::Size GetScreen() const override { return {1366, 768}; }
};

}

TEST_F(WindowTest, TheWaitForAStalledServerCanBeCancelled)
{
    http->AddFault({.path = "PRODUCTSX.xml", .stallAt = 1});
    Use([&] {
        User::Reads("Downloading the list");
        user->Click("Cancel");
        user->Answer("cancel the operation", "Yes");
        User::SeesNo({});
    });
}

TEST_F(WindowTest, RandomInputDuringDownloadsLeavesMarksAndFilesInAgreement)
{
    server->AddData("Big", "17.01", 200'000);
    server->AddAddon("Drums", 1, 200'000);
    Publish("17.02");
    http->AddFault({.path = ".pkgm", .bytesPerSecond = 1'000'000});
    Use([&] {
        // Not those that lead out of the test's folders, to a browser or to the end.
        const char* targets[] = {"Alpha/Picture", "Beta/Picture", "Gamma/Picture", "Install", "Install", "Repair",
            "UninstallAll", "SelectAll", "SelectNone", "VersionMode/Left", "VersionMode/Right", "Categories/Effects",
            "Clear", "Drums/Download", "InstallAll", "UninstallAddons", "AAX", "DeletePackages", "Yes", "Yes", "No",
            "Ok", "Ok", "Cancel"};
        const ZKey keys[] = {ZKey::Tab, ZKey::A, ZKey::Backspace};
        std::minstd_rand random(GTEST_FLAG_GET(random_seed) + 1);
        User::Sees("Install");
        for (int32_t actions = 0; actions < 150;) {
            std::optional<platform::window::Point> point;
            User::With<ZControl>({}, [&](ZControl&) {
                ZWindows::Get().AllowPresses();
                if (ZControl* target = User::Find(targets[random() % std::size(targets)]))
                    point = User::GetMiddle(*target, target->GetVisibleRect());
                else if (auto* tabs = static_cast<ZTabSet*>(User::Find("Tabs")); tabs && random() % 8 == 0)
                    point = User::GetMiddle(*tabs, tabs->GetTabRect(random() % 2 ? Plugins : int32_t(random() % 3)));
                // An error box has only "Close", like the main window.
                else if (User::Find("Info") && User::Find("Close"))
                    point = User::GetMiddle(*User::Find("Close"), User::Find("Close")->GetRect());
                return true;
            });
            if (!point)
                continue;
            display->click(*point);
            if (++actions % 5 == 0)
                display->pressKey(keys[random() % std::size(keys)]);
        }
        // An end in the middle of a run would leave it half done.
        User::With<ZControl>({}, [](ZControl& front) {
            if (!front.GetOwnerWindow())
                return !front.FindControl("Progress")->IsEnabled();
            front.CancelOwnedModalLoops();
            return false;
        });
    });
    const ZXmlItem marks = LoadCheckedFromFile(GetData() + "/SettingsPlugins.xml");
    for (const ZXmlItem& mark : marks.SubItems("item")) {
        const ZString name = mark.GetAttributeText("name");
        EXPECT_EQ(ZFile::Exists(Path(ZFormat("{0}/{1}.so", Vst, name))), mark.GetAttributeBool("Installed"))
            << name.ToUtf8();
    }
}

TEST_F(SmallScreenTest, ZoomAndCloseStayWithinReachAtEveryScale)
{
    const auto zoom = [&](const char* button, double step, int32_t clicks) {
        double scale = 0;
        User::With<ZControl>({}, [&](ZControl& window) { return (scale = window.GetStyle().GetUserScale()), true; });
        for (int32_t i = 0; i < clicks; ++i) {
            user->Click(ZString("TitleBar/") + button);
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
        User::With<ZControl>({}, [](ZControl& window) { return window.GetStyle().GetUserScale() > 1.99; });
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
    });
    ZXmlItem settings("GPU");
    settings.SetAttribute("Doc", 1);
    SaveXmlToFile(settings, GetDataPath_File_User("GPU.xml"));
    Use([&] {
        OpenTab(Addons);
        User::With<ZTabSet>("Tabs", [&](ZTabSet& tabs) {
            page = ZFileStream(WriteDocumentationPage(tabs.GetWindow())).ReadAllText();
            EXPECT_EQ(tabs.GetSelectedTab(), Addons);
            EXPECT_EQ(tabs.GetStyle().GetUserScale(), 1);
            return true;
        });
    });
    for (const ZString text : {"<h1>Plugins</h1>", "tile shows whether", "Thrumwell Addons</h1>", "all ZTonewright or",
             "<h1>Settings</h1>", "Installs all VST3", "installer for PC"}) {
        EXPECT_GE(page.Find(text), 0) << text.ToUtf8();
        EXPECT_EQ(page.Find(text), page.ReverseFindNoCase(text)) << text.ToUtf8();
    }
}

TEST_F(WindowTest, ZoomingInWithAllThreeKeysOpensTheStyles)
{
    constexpr ZKey keys[] = {ZKey::Control, ZKey::Shift, ZKey::Alt};
    Use([&] {
        const auto zoomIn = User::Locate("TitleBar/ScaleUp");
        display->click(User::Locate("StatusText"));
        for (const ZKey key : keys)
            display->keyDown(key);
        display->click(zoomIn);
        User::Sees("ColorSettings");
        for (const ZKey key : keys)
            display->keyUp(key);
        user->Click("Invert");
        user->EndWith("Ok");
        User::With<ZControl>({}, [](ZControl& window) { return window.GetStyle().GetUserScale() == 1; });
    });
    EXPECT_TRUE(ZStyleSettings(LoadCheckedFromFile(ZWindowsModule::GetStyleSettingsPath(true))).invert);
}
