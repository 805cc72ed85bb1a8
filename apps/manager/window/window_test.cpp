#include "apps/manager/window/testing/user.h"
#include "apps/manager/window/windowed_run.h"
#include "data/tree/tree_file.h"
#include "gui/controls/list_box.h"
#include "gui/controls/tab_set.h"
#include "gui/core/global_settings.h"
#include "gui/dialogs/file_dialog.h"
#include "gui/dialogs/select_path.h"
#include "gui/editors/gui_module.h"
#include "gui/style/textured_styles.h"
#include "install/commands/self_update.h"
#include "install/testing/served_test.h"
#include "platform/process.h"
#include "runtime/shared_folders.h"

using namespace platform::window::testing;

namespace {

constexpr const char* Vst = "home/.vst/Corvinta";
constexpr const char* Vst3 = "home/.vst3/Corvinta";
constexpr const char* MainTitle = "Download & Install";
constexpr const char* Success = "finished successfully";
enum Tab { Plugins, Addons, Settings };

// The whole application on a display of its own, with real mouse and keys, judged by the files on the disk.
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

    void ChooseFolder(const ZString& folder)
    {
        ZFile::CreatePath(folder);
        User::With<ZSelectPathDialog>({}, [&](ZSelectPathDialog& dialog) { return dialog.SetPath(folder), true; });
        user->EndWith("Ok");
    }

    // In a list window.
    void TickFirstRow()
    {
        user->Click("List", [](ZControl& list) {
            ZRect box = static_cast<ZListBox&>(list).GetItemRect(0);
            box.right = box.left + box.Height();
            return box;
        });
        user->EndWith("Ok");
    }

    void WaitForFiles(const ZString& folder, const std::string& files) const
    {
        User::WaitUntil(ZString::FromUtf8(files), [&] {
            bool isSo = false;
            Attempt("a file that is being replaced", [&] { isSo = Read(folder) == files; });
            return isSo;
        });
    }

    void OfferSetup(const char* version)
    {
        const std::string script = "#!/bin/sh\necho \"$@\" >" + Path("started/arguments").ToUtf8() + "\n";
        ZFile::CreatePath(Path("started"));
        const ZString name = GetManagerSetupName(version);
        server->PublishFile(
            "zharborkeep/" + name, [&](ZStream& file) { file.Write(script.data(), std::ssize(script)); });
        ZXmlItem& setup = server->GetManagers().AddSubItem("zharborkeep");
        setup.SetAttribute("version", version);
        setup.SetAttribute("setupname", name);
        server->Save();
    }

    std::optional<VirtualDisplay> display;
    std::optional<User> user;
};

class SmallScreenTest : public WindowTest {
    platform::window::Size GetScreen() const override { return {1366, 768}; }
};

}

TEST_F(WindowTest, InstallsRemovesRepairsAndUninstalls)
{
    Use([&] {
        Change({"Alpha", "Beta"});
        EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01");
        EXPECT_EQ(Read(Vst3), Read(Vst));
        User::Sees("Beta/Installed");

        Change({"Beta"});
        EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01");
        User::SeesNo("Beta/Installed");

        Save(ZString(Vst) + "/Alpha.so", "damaged");
        user->Click("Repair");
        user->Answer("re-download", "No");
        user->Answer(Success, "Ok");
        EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01");

        user->Click("UninstallAll");
        user->Answer("uninstall all", "Yes");
        User::Reads("Uninstallation of all plugins finished");
        EXPECT_EQ(Read(Vst) + Read(Vst3), "");
        user->EndWith("Close");
    });
}

TEST_F(WindowTest, UpdatesAndGoesBackToAnOlderVersion)
{
    Use([&] { Change({"Alpha"}); });
    Publish("17.02");
    Use([&] {
        user->Answer("Updating now", "Ok");
        User::Reads("Update of selected plugins finished");
        EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.02");

        // After "No" the switcher shows the former choice, and asks no more.
        user->Click("VersionMode/Left");
        user->Answer("change the plugin version to Latest", "No");
        User::Sees("Latest + beta");

        user->Click("VersionMode");
        User::With<ZListBox>({}, [](ZListBox&) { return true; });
        user->Click({}, [](ZControl& menu) { return static_cast<ZListBox&>(menu).GetItemRect(0); });
        user->Answer("change the plugin version to 17.01", "Yes");
        WaitForFiles(Vst, "Alpha.so=Alpha 17.01");
    });
}

TEST_F(WindowTest, SearchAndFilterDecideWhatSelectAllTakes)
{
    Use([&] {
        const auto firstPlace = User::Locate("Alpha");
        user->Click("Search");
        display->type(U"gam");
        User::SeesNo("Alpha");
        User::SeesNo("Beta");
        EXPECT_EQ(User::Locate("Gamma"), firstPlace);
        user->Click("SelectAll");
        user->Click("Clear");
        User::Sees("Alpha");

        user->Click("Categories/Effects");
        User::SeesNo("Gamma");
        user->Click("SelectAll");
        Change({});
        EXPECT_EQ(Read(Vst), "Gamma.so=Gamma 17.01");
    });
}

TEST_F(WindowTest, AddonsAreInstalledUpdatedAndRemoved)
{
    server->AddAddon("Drums", 1);
    server->Save();
    Use([&] {
        OpenTab(Addons);
        user->Click("Drums/Download");
        User::Sees("Drums/Installed version 1");
        User::SeesNo("Drums/Download");
        EXPECT_EQ(Read("samples"), "Drums.wav=Drums 1");
    });
    server->AddAddon("Drums", 2);
    server->Save();
    Use([&] {
        OpenTab(Addons);
        User::Sees("Drums/Installed version 2");
        EXPECT_EQ(Read("samples"), "Drums.wav=Drums 2");

        user->Click("UninstallAddons");
        TickFirstRow();
        User::Reads("Uninstallation of all items completed");
        EXPECT_EQ(Read("samples"), "");

        user->Click("InstallFiles");
        User::With<ZFileDialog>({}, [&](ZFileDialog& dialog) {
            return dialog.GetSelector().ShowFile(server->GetPath("Addons/Drums_1.zproduct"));
        });
        user->EndWith("Ok");
        WaitForFiles("samples", "Drums.wav=Drums 1");
    });
}

TEST_F(WindowTest, SettingsTakeEffectAndSurviveARestart)
{
    Use([&] {
        OpenTab(Settings);
        user->Click("VstFolder/Browse");
        ChooseFolder(Path("elsewhere"));
        user->Click("VST3");
        user->Click("VST");
        user->Answer("At least one interface", "Ok");

        user->Click("SampleFolder/path");
        display->pressKey(ZKey::A, ZModifier::Control);
        display->type(U"~/My samples");
        User::WaitUntil("the typed folder", [&] { return GetSampleRoot() == Path("home/My samples"); });
    });
    Use([&] { Change({"Alpha"}); });
    EXPECT_EQ(Read("elsewhere"), "Alpha.so=Alpha 17.01");
    EXPECT_EQ(Read(Vst) + Read(Vst3), "");
}

TEST_F(WindowTest, OfflineDataInstallsWithoutAServer)
{
    server->AddAddon("Drums", 1);
    server->Save();
    const auto openPanel = [&] {
        OpenTab(Settings);
        user->Click("PluginOfflinePanel/TitleBar/Collapse");
        User::With<ZControl>("OfflineAddons", [](ZControl& last) { return last.GetVisibleRect() == last.GetRect(); });
    };
    Use([&] {
        openPanel();
        user->Click("OfflineFolder/Browse");
        ChooseFolder(Path("stick"));
        user->Click("InstallerPC");
        user->Click("OfflineAddons");
        TickFirstRow();
        user->Click("PrepareOffline");
        user->Answer("prepare the folder", "Yes");
        user->Answer("successfully created", "Ok");
    });

    ZFile::DeleteFolder(Path("home"));
    SetOnline(false);
    SetSampleRoot(Path("samples"));
    Use([&] {
        user->Answer("OFFLINE mode", "Ok");
        User::Sees("Install");
        User::SeesNo("Alpha");
        openPanel();
        user->Click("LoadOffline");
        ChooseFolder(Path("stick"));
        user->Answer("successfully loaded", "Ok");
        OpenTab(Plugins);
        Change({"Beta"});
        OpenTab(Addons);
        user->Click("Drums/Download");
        User::Sees("Drums/Installed version 1");
    });
    EXPECT_EQ(Read(Vst), "Beta.so=Beta 17.01");
    EXPECT_EQ(Read("samples"), "Drums.wav=Drums 1");
}

TEST_F(WindowTest, ClosingDuringADownloadAsksAndTheNextStartGoesOn)
{
    constexpr int64_t MiB = 1 << 20;
    server->AddData("Big", "17.01", 3 * MiB);
    server->Save();
    const auto isOfBig = [](const TestServer::Request& request) {
        return request.path.find("Big") != std::string::npos && request.path.ends_with(".pkgm");
    };
    http->AddFault({.path = "17.01.pkgm", .stallAt = 5 * MiB / 2});
    Use([&] {
        user->Click("Alpha/Picture");
        user->Click("Install");
        User::WaitUntil("two chunks on the disk", [&] { return std::ssize(Read(GetData() + "/Data")) > 2 * MiB; });
        User::With<ZControl>("Install", [](ZControl& button) { return !button.IsEnabled(); });
        user->Click("Close");
        user->Answer("in progress", "No");
        user->Click("Close");
        user->Answer("in progress", "Yes");
    });
    EXPECT_EQ(Read(Vst), "");

    http->ClearFaults();
    http->TakeRequests();
    Use([&] { Change({"Alpha"}); });
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01");
    const auto requests = http->TakeRequests();
    const auto resumed = std::ranges::find_if(requests, isOfBig);
    ASSERT_NE(resumed, requests.end());
    EXPECT_EQ(resumed->range, "bytes=2097152-");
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
        const ZKey keys[] = {ZKey::Escape, ZKey::A, ZKey::Backspace};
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

TEST_F(WindowTest, TheProgramRefusesASecondInstanceAndEndsOnASignal)
{
    Program first({ZHARBORKEEP_PROGRAM});
    display->waitForWindow(MainTitle);
    Program second({ZHARBORKEEP_PROGRAM});
    display->requestClose(display->waitForWindow("Information"));
    ASSERT_TRUE(display->waitFor([&] { return second.exitCode().has_value(); }));
    EXPECT_EQ(second.exitCode(), ExitBusy);

    int ignored = 0;
    platform::StartProgram("sh", {"-c", "kill -INT " + std::to_string(first.id())}, &ignored);
    ASSERT_TRUE(display->waitFor([&] { return first.exitCode().has_value(); }));
    EXPECT_EQ(first.exitCode(), ExitDone);
    EXPECT_TRUE(LoadCheckedFromFile(GetData() + "/SettingsPackage.xml").HasAttribute("CheckVST"));
}

TEST_F(WindowTest, ANewerVersionTakesTheProgramsPlace)
{
    OfferSetup("02.12");
    Use([&] { WaitForFiles("started", "arguments=/silent /run\n"); });
}
