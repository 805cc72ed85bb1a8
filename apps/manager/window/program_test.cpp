#include "apps/manager/silent_run.h"
#include "apps/manager/window/testing/desktop_test.h"
#include "apps/manager/window/testing/screen_user.h"
#include "gui/core/input.h"
#include "install/commands/self_update.h"
#include "platform/process.h"

using platform::window::testing::Program;

namespace {

constexpr const char* Install = "INSTALL / CHANGE";
constexpr const char* AddonsTab = "ZTonewright & Thrumwell Addons";
constexpr const char* InstallFiles = "Install manually/3rd party addons";
constexpr const char* Success = "finished successfully";

// The built program on a display of its own, used from outside by what it shows, and judged by the files on the disk.
class ProgramTest : public DesktopTest {
protected:
    void SetUp() override
    {
        DesktopTest::SetUp();
        user.emplace(*display);
    }

    void TearDown() override
    {
        program.reset();
        DesktopTest::TearDown();
    }

    void PublishDrums(int32_t version)
    {
        server->AddAddon("Drums", version);
        server->Save();
    }

    void Start(std::vector<std::string> arguments = {})
    {
        arguments.insert(arguments.begin(), ZHARBORKEEP_PROGRAM);
        program.emplace(arguments);
    }

    void WaitForEnd(ZExitCode exitCode = ExitDone)
    {
        user->WaitUntil("the program's end", [&] { return program->exitCode().has_value(); });
        EXPECT_EQ(program->exitCode(), exitCode);
    }

    void Close()
    {
        user->Click("Close");
        WaitForEnd();
    }

    // Unlike "Close", Ctrl+C asks nothing when a job is about to end.
    void Interrupt()
    {
        Run("kill -INT " + std::to_string(program->id()));
        WaitForEnd();
    }

    void Change(const ZStringArray& tiles)
    {
        for (const ZString& tile : tiles)
            user->Click(tile);
        user->Click(Install);
        user->Answer(Success, "Ok");
    }

    // In a file or folder window. The item comes into the home folder only now, so that its name is not on the screen
    // before "Home" has taken effect.
    void MoveHomeAndChoose(const ZString& path)
    {
        const ZString name = GetFileName(path);
        user->Sees("Home");
        ZFile::Rename(path, Path("home/" + name));
        user->Click("Home");
        user->Click(name);
        user->EndWith("Ok");
    }

    void LoadOfflineData(const ZString& folder)
    {
        user->Answer("Could not fully connect", "Ok");
        user->Click("Settings");
        user->Click(ZStdIcon::Down);
        user->Reads("PC installer");
        user->Click("Load offline installation data");
        MoveHomeAndChoose(folder);
    }

    // In a list window.
    void Tick(const ZString& row)
    {
        user->Sees("Ok");
        const int32_t y = user->Locate(row).y;
        display->click({display->windows().back().area.x + 28, y});
        user->EndWith("Ok");
    }

    void WaitForFiles(const ZString& folder, const std::string& files)
    {
        user->WaitUntil(ZString::FromUtf8(files), [&] {
            bool isSo = false;
            Attempt("a file that is being replaced", [&] { isSo = Read(folder) == files; });
            return isSo;
        });
    }

    // A script that writes its arguments to the file "started/arguments".
    std::string MakeRecorder() const
    {
        ZFile::CreatePath(Path("started"));
        return "#!/bin/sh\necho \"$@\" >" + Path("started/arguments").ToUtf8() + "\n";
    }

    static void Run(const std::string& command)
    {
        int exitCode = -1;
        platform::StartProgram("sh", {"-c", command}, &exitCode);
        EXPECT_EQ(exitCode, 0) << command;
    }

    std::optional<ScreenUser> user;
    std::optional<Program> program;
};

}

TEST_F(ProgramTest, InstallsRemovesRepairsAndUninstalls)
{
    Start();
    Change({"Alpha", "Beta"});
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01");
    EXPECT_EQ(Read(Vst3), Read(Vst));
    user->Reads("Installed");

    Change({"Beta"});
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01");

    // As after a power cut.
    Save(ZString(Vst) + "/Alpha.so", "");
    user->Click("Repair installation");
    user->Answer("re-download", "No");
    user->Answer(Success, "Ok");
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01");

    user->Click("Uninstall all");
    user->Answer("uninstall all", "Yes");
    user->Reads("Uninstallation of all plugins finished");
    user->SeesNo("Installed");
    EXPECT_EQ(Read(Vst) + Read(Vst3), "");
    Close();
}

TEST_F(ProgramTest, ARemovalFromTheCommandLineIsSeen)
{
    Run(ZHARBORKEEP_PROGRAM " /silent");
    Start({"/uninstall"});
    user->Reads("Uninstallation of all plugins finished");
    EXPECT_EQ(Read(Vst) + Read(Vst3), "");
    Change({"Gamma"});
    EXPECT_EQ(Read(Vst), "Gamma.so=Gamma 17.01");
    Close();
    Run(ZHARBORKEEP_PROGRAM " /silent /uninstall");
    // There is nothing to show when nothing is installed.
    Start({"/uninstall"});
    WaitForEnd();
    Start({"/uninstall", "Nothing"});
    user->Answer("no plugin \"Nothing\"", "Close");
    WaitForEnd(ExitFailed);
}

TEST_F(ProgramTest, AKeyAfterAClickPressesNoButtonThatWasUsedBefore)
{
    Start();
    Change({"Alpha", "Beta"});
    const auto sayThatNothingHasChanged = [&] {
        user->Click(Install);
        user->Answer("Nothing to install", "Ok");
    };
    sayThatNothingHasChanged();
    // Takes the click back.
    user->Click("Alpha");
    user->Type(U" ");
    sayThatNothingHasChanged();
    // Goes to no command of the other page.
    user->Click(AddonsTab);
    user->Type(U" ");
    user->Click("Plugins");
    user->Type(U" ");
    sayThatNothingHasChanged();
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01");
    Close();
}

TEST_F(ProgramTest, UpdatesAndGoesBackToAnOlderVersion)
{
    Run(ZHARBORKEEP_PROGRAM " /silent Alpha");
    Publish("17.02");
    Start();
    user->Answer("Updating now", "Ok");
    user->Reads("Update of selected plugins finished");
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.02");

    // After "No" the switcher shows the former choice, and asks no more. "Yes" is the default.
    const auto choose = [&](auto answer) {
        user->Click("Latest + beta");
        user->EndWith("17.01");
        user->Answer("change the plugin version to 17.01", answer);
    };
    choose("No");
    choose(ZKey::Return);
    WaitForFiles(Vst, "Alpha.so=Alpha 17.01");
    Interrupt();
}

TEST_F(ProgramTest, SearchAndFilterDecideWhatSelectAllTakes)
{
    Start();
    const auto firstPlace = user->Locate("Alpha");
    display->click(user->Locate("Search :") + ScreenUser::Point{70, 0});
    user->Type(U"gam");
    user->SeesNo("Alpha");
    user->SeesNo("Beta");
    EXPECT_NEAR(user->Locate("Gamma").x, firstPlace.x, 2);
    user->Click("Select all");
    user->Click("Clear");
    user->Sees("Alpha");

    user->Click("Effects");
    user->SeesNo("Gamma");
    user->Click("Select all");
    Change({});
    EXPECT_EQ(Read(Vst), "Gamma.so=Gamma 17.01");
    Close();
}

TEST_F(ProgramTest, ManyCategoriesLeaveEverythingInView)
{
    for (int32_t i = 1; i <= 20; ++i) {
        ZXmlItem& category = server->definition.AddSubItem("category");
        category.SetAttribute("name", "Category " + ZString::FromInt(i));
        category.SetAttribute("columns", 4);
    }
    server->Save();
    Start();
    for (const char* label : {"Category 1", "Category 10", "Category 20", "Clear", "Select all", Install})
        user->Sees(label);
    Close();
}

TEST_F(ProgramTest, KeysAloneInstallAndClose)
{
    Start();
    user->Sees("Gamma");
    // Backwards from the window: Close, the switcher, two for the selection, three commands, and Gamma's web button.
    for (int32_t i = 0; i < 9; ++i)
        user->Press(ZKey::Tab, ZModifier::Shift);
    user->Type(U" ");
    user->Press(ZKey::Tab);
    user->Press(ZKey::Tab);
    user->Press(ZKey::Return);
    user->Answer(Success, ZKey::Return);
    EXPECT_EQ(Read(Vst), "Gamma.so=Gamma 17.01");
    user->Press(ZKey::Tab, ZModifier::Shift);
    user->Press(ZKey::Return);
    WaitForEnd();
}

TEST_F(ProgramTest, AddonsAreInstalledUpdatedAndRemoved)
{
    PublishDrums(1);
    Start();
    user->Click(AddonsTab);
    user->Click("Download & Install");
    user->Sees("Installed version 1");
    user->SeesNo("Download & Install");
    EXPECT_EQ(Read("samples"), "Drums.wav=Drums 1");
    Close();

    PublishDrums(2);
    Start({"/launchfromplugin"});
    user->Sees("Installed version 2");
    EXPECT_EQ(Read("samples"), "Drums.wav=Drums 2");
    ZFile::Delete(Path("samples/Drums.wav"));
    display->doubleClick(user->Locate("Installed version 2"));
    user->Answer("redownload and reinstall", "Yes");
    WaitForFiles("samples", "Drums.wav=Drums 2");
    user->Sees("Installed version 2");
    user->Click("Uninstall addons");
    Tick("Drums");
    user->Reads("Uninstallation of Drums completed successfully");
    EXPECT_EQ(Read("samples"), "");
    Close();
}

TEST_F(ProgramTest, TheRemovalOfAnAddonWaitsForNoPackage)
{
    PublishDrums(1);
    server->AddData("Big", "17.01", 1 << 20);
    server->Save();
    // The first download would take hours.
    http->AddFault({.path = "Big_17.01.pkgm", .count = 1, .bytesPerSecond = 1});
    Start();
    user->Click(AddonsTab);
    user->Click("Download & Install");
    user->Sees("Installed version 1");
    user->Click("Plugins");
    user->Click("Alpha");
    user->Click(Install);
    user->Reads("Downloading package");
    user->Click(AddonsTab);
    user->Click("Uninstall addons");
    Tick("Drums");
    WaitForFiles("samples", "");
    user->Answer(Success, "Ok");
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01");
    Close();
}

TEST_F(ProgramTest, QuickClicksStartADownloadAndDontStopIt)
{
    PublishDrums(1);
    http->AddFault({.path = ".zproduct", .stallAt = 0});
    // Also on a busy machine, the second click comes soon enough.
    display->setDoubleClickTime(60'000);
    Start();
    user->Click(AddonsTab);
    user->Click("Download & Install");
    const ScreenUser::Point button = user->Locate("Stop download"), tab = user->Locate(AddonsTab);
    display->click(button);
    user->Sees("Download & Install");

    // The first download ends under the pressed button.
    display->click(tab);
    display->moveTo(button);
    display->press();
    user->Reads("Download has been stopped.");
    display->release();
    user->Sees("Stop download");
    const auto isStillLoading = [&] {
        user->Click("Plugins");
        user->Sees(Install);
        user->Click(AddonsTab);
        user->Sees("Stop download");
    };
    display->click(button);
    display->click(button);
    isStillLoading();
    display->click(button);
    user->Sees("Download & Install");

    // While the program is busy, both clicks wait.
    user->Click(AddonsTab);
    Run("kill -STOP " + std::to_string(program->id()));
    display->click(button);
    display->click(button);
    Run("kill -CONT " + std::to_string(program->id()));
    user->Sees("Stop download");
    isStillLoading();
    Interrupt();
}

TEST_F(ProgramTest, AddonFilesAreChosenOrDropped)
{
    server->AddAddon("Bass", 1);
    server->AddAddon("Drums", 1);
    const ZString dropped = Path(u"Schlagzeug für mich.zproduct");
    ZFile::Copy(server->GetPath("Addons/Drums_1.zproduct"), dropped);
    ZFile::CreatePath(Path("home/Downloads"));
    ZFile::Copy(server->GetPath("Addons/Bass_1.zproduct"), Path("home/Downloads/Bass.zproduct"));
    Start();
    user->Click(AddonsTab);
    const ScreenUser::Point button = user->Locate(InstallFiles);
    // As by the field in the settings.
    SetSampleRoot({});
    ZFile::CreatePath(Path("new/sounds"));
    display->dropFiles(button, {Path("notes.txt").ToUtf8(), dropped.ToUtf8()});
    user->Answer("selected yet", "Close");
    MoveHomeAndChoose(Path("new/sounds"));
    WaitForFiles("home/sounds", "Drums.wav=Drums 1");

    user->Click(InstallFiles);
    user->Click("Bass.zproduct");
    user->EndWith("Ok");
    WaitForFiles("home/sounds", "Bass.wav=Bass 1;Drums.wav=Drums 1");
    Interrupt();
}

TEST_F(ProgramTest, SettingsTakeEffectAndSurviveASignal)
{
    ZFile::CreatePath(Path("new/elsewhere"));
    Start();
    user->Click("Settings");
    user->Click("Browse");
    MoveHomeAndChoose(Path("new/elsewhere"));
    user->Click("VST3");
    user->Click("VST");
    user->Answer("At least one interface", "Ok");

    display->click(user->Locate("ZTonewright sample path") + ScreenUser::Point{400, 0});
    user->Press(ZKey::A, ZModifier::Control);
    user->Type(U"~/My samples");
    user->Reads("~/My samples");
    EXPECT_EQ(GetSampleRoot(), Path("samples"));
    user->Press(ZKey::Tab);
    user->Reads(Path("home/My samples"));
    EXPECT_EQ(GetSampleRoot(), Path("home/My samples"));
    // One that is still being typed isn't lost.
    display->click(user->Locate("ZTonewright sample path") + ScreenUser::Point{400, 0});
    user->Press(ZKey::End);
    user->Type(U" 2");
    user->Reads(Path("home/My samples 2"));
    Interrupt();
    EXPECT_EQ(GetSampleRoot(), Path("home/My samples 2"));

    Start();
    Change({"Alpha"});
    EXPECT_EQ(Read("home/elsewhere"), "Alpha.so=Alpha 17.01");
    EXPECT_EQ(Read(Vst) + Read(Vst3), "");
    Close();
}

TEST_F(ProgramTest, SettingsSurviveTheEndOfTheDisplay)
{
    Start();
    user->Click("Settings");
    user->Click("VST3");
    user->Click("VST");
    user->Reads("At least one interface");
    display->disconnect(display->windows().back());
    user->WaitUntil("the program's end", [&] { return program->exitCode().has_value(); });

    Start();
    Change({"Alpha"});
    EXPECT_EQ(Read(Vst) + Read(Vst3), "Alpha.so=Alpha 17.01");
    Close();
}

TEST_F(ProgramTest, OfflineDataInstallsInAnotherHomeWithoutAServer)
{
    PublishDrums(1);
    ZFile::CreatePath(Path("new/stick"));
    Start();
    user->Click("Settings");
    user->Click(ZStdIcon::Down);
    user->Reads("PC installer");
    user->Click("Browse", user->Locate("PC installer"));
    MoveHomeAndChoose(Path("new/stick"));
    user->Click("PC installer");
    user->Click("Addons");
    Tick("Drums");
    http->AddFault({.path = ".zproduct", .stallAt = 0});
    const auto prepare = [&] {
        user->Click("Download offline installation data");
        user->Answer("prepare the folder", "Yes");
    };
    prepare();
    user->Click("Stop download");
    user->Answer("want to cancel the download", "Yes");
    user->Reads("Download of offline installation data was cancelled.");
    http->ClearFaults();
    prepare();
    user->Answer("successfully created", "Ok");
    Close();

    ZFile::Rename(Path("home"), Path("former"));
    ZFile::CreatePath(GetSystemPath(ZFolder::UserData));
    SetOnline(false);
    SetSampleRoot(Path("samples"));
    Start();
    LoadOfflineData(Path("former/stick"));
    user->Answer("successfully loaded", "Close");
    user->Click("Plugins");
    Change({"Beta"});
    user->Click(AddonsTab);
    user->Click("Download & Install");
    user->Sees("Installed version 1");
    EXPECT_EQ(Read(Vst), "Beta.so=Beta 17.01");
    EXPECT_EQ(Read("samples"), "Drums.wav=Drums 1");
    Close();
}

TEST_F(ProgramTest, ClosingDuringADownloadAsksAndTheNextStartGoesOn)
{
    constexpr int64_t MiB = 1 << 20;
    server->AddData("Big", "17.01", 3 * MiB);
    server->Save();
    http->AddFault({.path = "17.01.pkgm", .stallAt = 5 * MiB / 2});
    Start();
    user->Click("Alpha");
    user->Click(Install);
    const ZString partial = GetData() + "/Data/Big/Data_Big_17.01.pkgm";
    user->WaitUntil("two chunks on the disk", [&] { return ZFile::GetSize(partial) == 2 * MiB; });
    for (const char* answer : {"No", "Yes"}) {
        user->Click("Close");
        user->Answer("in progress", answer);
    }
    WaitForEnd();
    EXPECT_EQ(Read(Vst), "");

    http->ClearFaults();
    http->TakeRequests();
    Start();
    Change({"Alpha"});
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01");
    const auto requests = http->TakeRequests();
    const auto resumed = std::ranges::find_if(requests, [](const TestServer::Request& request) {
        return request.path.find("Big") != std::string::npos && request.path.ends_with(".pkgm");
    });
    ASSERT_NE(resumed, requests.end());
    EXPECT_EQ(resumed->range, "bytes=2097152-");
    Close();
}

TEST_F(ProgramTest, TheWindowClosesOnlyAfterAYes)
{
    http->AddFault({.path = "17.01.pkgm", .status = 503});
    Start();
    user->Click("Alpha");
    user->Click(Install);
    user->Reads("will be tried again");
    user->Click("Close");
    user->Reads("cancel the whole");
    http->ClearFaults();
    user->Answer(Success, "Ok");
    user->Answer("cancel the whole", "No");
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01");
    Close();
}

TEST_F(ProgramTest, AFileThatCannotBeWrittenIsTriedAgain)
{
    Run(ZHARBORKEEP_PROGRAM " /silent Alpha");
    PutPipe(Path(Vst) + "/Alpha.so");
    Start();
    user->Click("Repair installation");
    user->Answer("re-download", "No");
    user->Answer("Could not rewrite file", "Try again");
    user->Sees("Try again");
    ZFile::Delete(Path(Vst) + "/Alpha.so");
    user->Answer("Could not rewrite file", "Try again");
    user->Answer(Success, "Ok");
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.01");
    Close();
}

TEST_F(ProgramTest, TheWebButtonOpensThePageAndSelectsNothing)
{
    Save("bin/xdg-open", MakeRecorder());
    Run("chmod +x " + Path("bin/xdg-open").ToUtf8());
    setenv("PATH", (Path("bin").ToUtf8() + ':' + getenv("PATH")).c_str(), 1);
    setenv("ZHARBORKEEP_WEBSITE", "https://example.org", 1);
    Start();
    user->Click(ZStdIcon::Www, user->Locate("Beta"));
    WaitForFiles("started", "arguments=https://example.org/Beta\n");
    user->Click(Install);
    user->Answer("No plugin or instrument is selected", "Close");
    Close();
}

TEST_F(ProgramTest, ASignalEndsTheBoxAboutADamagedCatalogue)
{
    http->AddFault({.path = "ZINSTALLERDATABASE.xml", .isEmpty = true});
    Start();
    user->Reads("is corrupt");
    Run("kill -TERM " + std::to_string(program->id()));
    user->WaitUntil("the program's end", [&] { return program->exitCode().has_value(); });
    EXPECT_EQ(program->exitCode(), ExitFailed);
}

TEST_F(ProgramTest, AQuestionThatASignalEndsIsAskedAgain)
{
    ZXmlItem product("product");
    product.AddSubItem("Presets").AddSubItem("preset").SetAttribute("name", "a");
    ZThreadPool pool;
    server->PublishFile("Addons/Strings.zproduct", [&](ZStream& package) {
        WritePackage(product, package, [](const ZXmlItem&) { return std::unique_ptr<ZStream>(); }, pool);
    });
    ZXmlItem& addon = server->addons.AddSubItem("item");
    addon.SetAttribute("name", "Strings");
    addon.SetAttribute("url", "/download/Addons/Strings.zproduct");
    server->Save();
    ZFile::Copy(Save("mine", "damaged"), GetSystemPath(ZFolder::UserData) + "/ZTonewright.presets");
    Start();
    user->Click(AddonsTab);
    user->Click("Download & Install");
    user->Reads("Preset file seems to be corrupt");
    Interrupt();
    Start();
    user->Answer("Preset file seems to be corrupt", "Yes");
    user->Click(AddonsTab);
    user->Sees("Installed version 1");
    Close();
}

TEST_F(ProgramTest, ASecondInstanceIsRefused)
{
    Start();
    user->Sees(Install);
    Program second({ZHARBORKEEP_PROGRAM});
    user->Answer("already running", "Close");
    user->WaitUntil("the second's end", [&] { return second.exitCode().has_value(); });
    EXPECT_EQ(second.exitCode(), ExitBusy);
    Close();
}

TEST_F(ProgramTest, ANewerVersionTakesTheProgramsPlace)
{
    const std::string script = "#!/bin/sh\nprogram=$HOME/.local/opt/Corvinta/ZHarborkeep\nmkdir -p \"${program%/*}\"\n"
                               "cat >\"$program\" <<'END'\n"
        + MakeRecorder() + "END\nchmod +x \"$program\"\n";
    const ZString name = GetManagerSetupName("99.12");
    server->PublishFile("zharborkeep/" + name, [&](ZStream& file) { file.Write(script.data(), std::ssize(script)); });
    ZXmlItem& setup = server->GetManagers().AddSubItem("zharborkeep");
    setup.SetAttribute("version", "99.12");
    setup.SetAttribute("setupname", name);
    server->Save();
    Start({"/launchfromplugin"});
    WaitForEnd();
    WaitForFiles("started", "arguments=/launchfromplugin\n");

    // Offline data bring one, too.
    SetOnline(false);
    Start();
    LoadOfflineData(GetDirectory(Save("new/stick/" + name, script)));
    user->Answer("Updating now", "Ok");
    WaitForEnd();
    WaitForFiles("started", "arguments=\n");
}
