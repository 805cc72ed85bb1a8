#include "apps/manager/manager.h"
#include "data/file/room.h"
#include "data/tree/tree_file.h"
#include "install/commands/self_update.h"
#include "install/testing/served_test.h"
#include "install/testing/test_dialogs.h"
#include "platform/file.h"
#include "platform/folders.h"
#include "platform/testing/faults.h"
#include "runtime/shared_settings.h"
#include <filesystem>

using namespace std::chrono_literals;
using platform::main_thread::Clock;
using Commands = ZManager::Commands;

namespace {

// The manager with a user, but without a window. Each machine is a folder.
class ManagerTest : public ServedTest {
protected:
    void SetUp() override
    {
        ServedTest::SetUp();
        SetSampleRoot(Path("samples"));
    }

    std::unique_ptr<ZManager> Start(const ZString& machine, bool isOnline = true, const ZArguments& arguments = {})
    {
        SetOnline(isOnline);
        const ZString settingsPath = Path(machine + "/SettingsPackage.xml");
        ZFile::CreatePath(Path(machine));
        if (!ZFile::Exists(settingsPath)) {
            ZXmlItem settings("s");
            settings.SetAttribute("VST64PluginsPath", Path(machine + "/vst"));
            settings.SetAttribute("VST3CustomPath", Path(machine + "/vst3"));
            settings.SetAttribute("DownloadPath", Path(machine + "/Corvinta"));
            settings.SetAttribute("OfflineFolderPath", Path("stick"));
            settings.SetAttribute("CheckOffInstallerPC", 0);
            SaveXmlToFile(settings, settingsPath);
        }
        dialogs.said.clear();
        auto manager = std::make_unique<ZManager>(
            arguments, Path(machine), dialogs, std::function<bool()>(), Path(machine + "/Installed"));
        started = manager->Start();
        return manager;
    }

    template <class IsDone> static bool WaitFor(IsDone&& isDone)
    {
        // Files change without a sign.
        platform::main_thread::Timer look([] { });
        look.start(10ms);
        return platform::main_thread::serveUntil(isDone, Clock::now() + 120s);
    }
    static bool FinishAddons(ZManager& manager)
    {
        return WaitFor([&] {
            return !manager.addons.IsBusy()
                && std::none_of(manager.model.addons.begin(), manager.model.addons.end(),
                    [](auto& addon) { return addon.NeedsDownload(); });
        });
    }
    void PublishFluteAndOboe(int32_t version)
    {
        for (const char* name : {"Flute", "Oboe"})
            server->AddAddon(name, version);
        server->Save();
    }
    // For updates that can't come now.
    static bool GiveUpAddons(ZManager& manager)
    {
        return WaitFor([&] {
            return !manager.IsBusy() && !manager.worker.IsWorking()
                && std::ranges::all_of(
                    manager.model.addons, [](const ZAddon& addon) { return addon.GetNextTry() > Clock::now(); });
        });
    }
    // What it says after another folder has been chosen for samples.
    ZString ChangeFolder(ZManager& manager, const ZString& name, ZString (*get)() = GetSampleRoot,
        void (*set)(const ZString&) = SetSampleRoot)
    {
        dialogs.said.clear();
        const int64_t jobs = manager.worker.CountEndedJobs();
        manager.addons.ChangeFolder(get, set, Path(name));
        EXPECT_TRUE(WaitFor([&] { return manager.worker.CountEndedJobs() > jobs && !manager.worker.IsWorking(); }));
        return Join(dialogs.said, u"\n");
    }
    static bool FinishRun(ZManager& manager)
    {
        return WaitFor([&] { return manager.installer.GetRun().GetKind() == ZInstallRun::Kind::None; });
    }
    static bool InstallPlugin(ZManager& manager, const ZString& name)
    {
        manager.model.FindRow(name)->SetSelected(true);
        return manager.installer.InstallChange() && FinishRun(manager)
            && manager.installer.GetRun().GetFailures().empty();
    }
    // Online, into the folder "stick".
    void PrepareOfflineData(bool withSetup, const ZStringArray& addons)
    {
        auto manager = Start("online");
        manager->model.options.checkOffInstallerPC = withSetup;
        EXPECT_TRUE(manager->offlinePreparation.Start(addons));
        EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
        EXPECT_TRUE(dialogs.HasSaid("successfully created")) << Join(dialogs.said, u"\n").ToUtf8();
        // The preparation was not for this machine.
        for (const ZAddon& addon : manager->model.addons)
            EXPECT_EQ(addon.GetStatusText(), "");
        EXPECT_FALSE(manager->model.IsAnyRowInstalled());
    }
    // A setup that installs something and leaves the file "started" with its arguments, and the list that names it as
    // the newest version.
    std::string OfferSetup(const std::string& version, const std::string& name)
    {
        ZXmlItem& setupItem = server->GetManagers().AddSubItem("zharborkeep");
        setupItem.SetAttribute("version", ZString::FromUtf8(version));
        setupItem.SetAttribute("setupname", ZString::FromUtf8(name));
        server->Save();
        const std::string file = Path("started").ToUtf8();
        const std::string installed = GetInstalledManager().ToUtf8();
        const std::string setup = "#!/bin/sh\necho \"$@\" >'" + file + "'\nmkdir -p \"$(dirname '" + installed
            + "')\"\nprintf '#!/bin/sh\\nexit 3' >'" + installed + "'\nchmod +x '" + installed + "'\n";
        Publish(name, setup);
        return setup;
    }
    void Publish(const std::string& name, const std::string& setup)
    {
        const ZString path = ZString::FromUtf8("zharborkeep/" + name);
        for (const ZString& former : {server->GetPath(path), server->GetPath(path + ".md5")})
            if (ZFile::Exists(former))
                ZFile::Delete(former);
        server->PublishFile(path, [&](ZStream& file) { file.Write(setup.data(), int64_t(setup.size())); });
    }
    // What the test server was asked for since the last call, without the lists.
    std::string TakeRequests(std::string_view ending)
    {
        std::string names;
        for (const TestServer::Request& request : http->TakeRequests())
            if (request.path.ends_with(ending))
                names += request.path.substr(request.path.rfind('/') + 1) + ' ';
        return names;
    }
    void Damage(const ZString& path) const
    {
        std::string content = Load(path);
        content[content.size() / 2] ^= 1;
        ZFileStream file(path, ZFileMode::Create);
        file.Write(content.data(), int64_t(content.size()));
        file.Close();
    }

    TestDialogs dialogs;
    ZManager::Started started = ZManager::Started::Ready;
};

}

TEST_F(ManagerTest, AnAnswerStartsNoSecondRunOverOneThatHasBegunMeanwhile)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->Save();
    auto manager = Start("a");
    ASSERT_TRUE(InstallPlugin(*manager, "Alpha"));
    dialogs.onQuestion = [&] { EXPECT_TRUE(manager->installer.InstallNamed({"Beta"})); };
    EXPECT_FALSE(manager->installer.UninstallAll());
    EXPECT_TRUE(FinishRun(*manager));
    for (const ZPluginRow& row : manager->model.rows)
        EXPECT_TRUE(row.IsInstalled());
}

TEST_F(ManagerTest, WhatIsDeselectedIsRemovedWithoutAQuestion)
{
    server->AddPlugins({"Alpha", "Beta", "Gamma"}, "17.01");
    server->AddData("Common", "17.01");
    server->Save();
    auto manager = Start("a");
    constexpr const char* Success = "Install/change of selected plugins finished successfully.";
    const struct {
        ZStringArray selected;
        const char* left;
        const char* said;
    } cases[] = {
        {{"Alpha", "Beta", "Gamma"}, "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01;Gamma.so=Gamma 17.01", Success},
        {{"Alpha", "Gamma"}, "Alpha.so=Alpha 17.01;Gamma.so=Gamma 17.01", Success},
        {{}, "", ""},
    };
    for (const auto& c : cases) {
        dialogs.said.clear();
        for (ZPluginRow& row : manager->model.rows)
            row.SetSelected(std::ranges::find(c.selected, row.name) != c.selected.end());
        EXPECT_TRUE(manager->installer.InstallChange() && FinishRun(*manager));
        EXPECT_EQ(Read("a/vst"), c.left);
        EXPECT_EQ(Join(dialogs.said, u"\n"), c.said);
    }
    EXPECT_FALSE(ZFile::Exists(GetSystemPath(ZFolder::UserData) + "/Shared"));
}

TEST_F(ManagerTest, ARunThatLacksAFileIsNoSuccess)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    auto manager = Start("a");
    // The user goes on without the plug-in.
    dialogs.retries = [] { return ZDialogs::Retry::Ignore; };
    EXPECT_TRUE(InstallPlugin(*manager, "Alpha"));
    for (const char* file : {"a/vst/Alpha.so", "a/vst3/Alpha.so"})
        PutPipe(Path(file));
    dialogs.said.clear();
    EXPECT_TRUE(manager->installer.InstallChange(true) && FinishRun(*manager));
    EXPECT_TRUE(dialogs.HasSaid("could not be written"));
    EXPECT_FALSE(dialogs.HasSaid("successfully"));
}

TEST_F(ManagerTest, AnUpdateAsksUnlessItIsAutomatic)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    EXPECT_TRUE(InstallPlugin(*Start("a"), "Alpha"));
    for (const bool isAutomatic : {true, false}) {
        server->AddPlugins({"Alpha"}, isAutomatic ? "17.02" : "17.03");
        server->Save();
        auto manager = Start("a");
        EXPECT_TRUE(dialogs.HasSaid(isAutomatic ? "Updating now!" : "like to update them now?"));
        EXPECT_TRUE(FinishRun(*manager));
        manager->model.options.checkAutoPkgUpdate = false;
    }
    EXPECT_EQ(Read("a/vst"), "Alpha.so=Alpha 17.03");
}

TEST_F(ManagerTest, WhoDoesntWaitForADriveChangesNothing)
{
    server->AddPlugins({"Alpha", "Beta", "Gamma"}, "17.01");
    server->AddData("Common", "17.01");
    server->Save();
    auto manager = Start("a");
    EXPECT_TRUE(InstallPlugin(*manager, "Alpha"));
    EXPECT_TRUE(InstallPlugin(*manager, "Beta"));
    const std::string installed = Read("a/vst");
    manager->model.FindRow("Beta")->SetSelected(false);
    manager->model.FindRow("Gamma")->SetSelected(true);
    // As if the drive didn't answer any more at one of the looks.
    int32_t answered = 0;
    bool isOver = false;
    for (; !isOver; ++answered) {
        int32_t looks = 0;
        dialogs.onWait = [&](const ZDialogs::Wait& wait) {
            if (looks++ == answered)
                wait.cancel();
        };
        const bool hasStarted = manager->installer.InstallChange();
        isOver = looks <= answered;
        EXPECT_EQ(hasStarted, isOver);
        EXPECT_EQ(manager->IsBusy(), isOver);
        EXPECT_EQ(Read("a/vst"), installed);
        EXPECT_EQ(manager->model.GetSelectedCount(), 2);
    }
    EXPECT_GT(answered, 2);
    EXPECT_TRUE(FinishRun(*manager));
    EXPECT_EQ(Read("a/vst"), "Alpha.so=Alpha 17.01;Gamma.so=Gamma 17.01");
}

TEST_F(ManagerTest, ARemovalNeedsNoListOfAddons)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    EXPECT_TRUE(InstallPlugin(*Start("a"), "Alpha"));
    Save("a/PRODUCTSX.xml", "<products");
    auto manager = Start("a", false, ZArguments({"/uninstall"}));
    EXPECT_TRUE(FinishRun(*manager));
    EXPECT_EQ(Read("a/vst"), "");
}

TEST_F(ManagerTest, WhoeverClosesTheWindowDuringARunFindsWhatIsThere)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->Save();
    for (int32_t i = 0; i < 30; ++i) {
        auto manager = Start("a");
        // A removal may have come to one of the two formats.
        const bool isThere = ZFile::Exists(Path("a/vst/Alpha.so")) || ZFile::Exists(Path("a/vst3/Alpha.so"));
        EXPECT_TRUE(WaitFor([&] { return manager->model.FindRow("Alpha")->IsInstalled() == isThere; }));
        EXPECT_FALSE(manager->model.FindRow("Beta")->IsInstalled());
        if (i % 2)
            manager->installer.UninstallAll();
        else
            manager->installer.InstallNamed({"Alpha"});
        // Some ends come before the run has begun, others after it is over.
        platform::main_thread::serveUntil([] { return false; }, Clock::now() + std::chrono::milliseconds(i));
    }
}

TEST_F(ManagerTest, APluginThatTheUserHasDeletedDoesntComeBackWithAnUpdate)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->Save();
    EXPECT_TRUE(InstallPlugin(*Start("a"), "Alpha"));
    EXPECT_TRUE(InstallPlugin(*Start("a"), "Beta"));
    for (const char* file : {"a/vst/Alpha.so", "a/vst3/Alpha.so"})
        ZFile::Delete(Path(file));
    {
        auto manager = Start("a");
        // The window begins with what is on record.
        EXPECT_TRUE(manager->model.FindRow("Alpha")->IsInstalled());
        EXPECT_TRUE(WaitFor([&] { return !manager->model.FindRow("Alpha")->IsInstalled(); }));
        EXPECT_EQ(manager->model.GetSelectedCount(), 1);
    }
    server->AddPlugins({"Alpha", "Beta"}, "17.02");
    server->Save();
    {
        auto manager = Start("a");
        EXPECT_TRUE(FinishRun(*manager));
        EXPECT_EQ(Read("a/vst") + Read("a/vst3"), "Beta.so=Beta 17.02Beta.so=Beta 17.02");
    }
    // Without any that is left, the next one comes in the newest version.
    for (const char* file : {"a/vst/Beta.so", "a/vst3/Beta.so"})
        ZFile::Delete(Path(file));
    server->AddPlugins({"Alpha", "Beta"}, "17.03");
    server->Save();
    EXPECT_TRUE(InstallPlugin(*Start("a"), "Alpha"));
    EXPECT_EQ(Read("a/vst"), "Alpha.so=Alpha 17.03");
}

TEST_F(ManagerTest, OnlyAnUpdateWaitsForTheLookAtTheDisk)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    EXPECT_TRUE(InstallPlugin(*Start("a"), "Alpha"));
    int32_t waits = 0;
    dialogs.onWait = [&](const ZDialogs::Wait& wait) {
        if (wait.caption.Find(u"installed plugins") >= 0 && ++waits)
            wait.cancel();
    };
    // As if the drive didn't answer.
    EXPECT_TRUE(Start("a")->model.FindRow("Alpha")->IsInstalled());
    EXPECT_EQ(waits, 0);
    server->AddPlugins({"Alpha"}, "17.02");
    server->Save();
    EXPECT_FALSE(Start("a")->IsBusy());
    EXPECT_EQ(waits, 1);
    dialogs.onWait = {};
    EXPECT_TRUE(FinishRun(*Start("a")));
    EXPECT_EQ(Read("a/vst"), "Alpha.so=Alpha 17.02");
}

TEST_F(ManagerTest, ATileForAllIsInstalledOnlyWhenItWasChosen)
{
    server->AddPlugins({"Alpha", "AlphaPro"}, "17.01");
    ZXmlItem& all = server->definition.GetSubItem("category").AddSubItem("item");
    all.SetAttribute("name", "Everything");
    all.SetAttribute("all", 1);
    all.SetValue("Alpha;AlphaPro");
    server->Save();
    const auto getInstalled = [](ZManager& manager) {
        ZStringArray names;
        for (const ZPluginRow& row : manager.model.rows)
            if (row.IsInstalled())
                names.push_back(row.name);
        return Join(names, u" ");
    };
    auto manager = Start("a");
    EXPECT_TRUE(InstallPlugin(*manager, "Alpha"));
    EXPECT_TRUE(InstallPlugin(*manager, "AlphaPro"));
    EXPECT_EQ(getInstalled(*manager), "Alpha AlphaPro");
    EXPECT_TRUE(InstallPlugin(*manager, "Everything"));
    EXPECT_EQ(getInstalled(*manager), "Alpha AlphaPro Everything");
    // What one plug-in shares with another that stays, or only has in its name, stays, too.
    for (const auto& [removed, left] : {std::pair("Everything", "Alpha.so=Alpha 17.01;AlphaPro.so=AlphaPro 17.01"),
             {"Alpha", "AlphaPro.so=AlphaPro 17.01"}, {"AlphaPro", ""}}) {
        manager = Start("a");
        EXPECT_TRUE(manager->installer.UninstallNamed({removed}) && FinishRun(*manager));
        EXPECT_EQ(Read("a/vst"), left);
    }
}

TEST_F(ManagerTest, AnAddonIsInstalledUpdatedAndRemoved)
{
    server->AddAddon("Strings", 1);
    server->AddAddon("Strings", 2);
    server->Save();
    {
        auto manager = Start("a");
        manager->addons.Switch(manager->model.addons[0]);
        EXPECT_TRUE(FinishAddons(*manager));
        EXPECT_EQ(Load(Path("samples/Strings.wav")), "Strings 2");
        EXPECT_EQ(TakeRequests(".zproduct"), "Strings_1.zproduct Strings_2.zproduct ");
    }
    server->AddAddon("Strings", 3);
    server->Save();
    auto manager = Start("a");
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(manager->model.addons[0].GetInstalledVersion(), 3);
    EXPECT_EQ(Load(Path("samples/Strings.wav")), "Strings 3");
    EXPECT_EQ(TakeRequests(".zproduct"), "Strings_3.zproduct ");

    EXPECT_EQ(ChangeFolder(*manager, "samples"), "");
    // To a disk, which is then chosen in place of the folder on it.
    manager.reset();
    ZFile::CreatePath(Path("disk"));
    ZFile::Rename(Path("samples"), Path("disk/moved"));
    manager = Start("a");
    ZAddon& addon = manager->model.addons[0];
    EXPECT_TRUE(WaitFor([&] { return !addon.IsInstalled(); }));
    EXPECT_GE(ChangeFolder(*manager, "disk").Find(u"count as not installed: Strings."), 0);
    EXPECT_EQ(ChangeFolder(*manager, "disk/moved"), "");
    EXPECT_TRUE(addon.IsInstalled());
    EXPECT_GE(ChangeFolder(*manager, "samples").Find(u"count as not installed: Strings."), 0);
    EXPECT_FALSE(addon.IsInstalled());

    EXPECT_EQ(Join(manager->addons.FindInstalled(), u";"), "Strings");
    manager->addons.Uninstall({"Strings"});
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_TRUE(FindAddonRecords().empty());
    EXPECT_FALSE(ZFile::Exists(Path("disk/moved/Strings.wav")));
    EXPECT_TRUE(manager->addons.FindInstalled().empty());

    // From the user's own files. The others are none.
    const ZString file = Path("a/Corvinta/Strings_2.zproduct");
    manager->addons.InstallFiles({Save("notes.txt", ""), file});
    EXPECT_TRUE(WaitFor([&] { return addon.IsInstalled(); }));
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(addon.GetInstalledVersion(), 3);

    // Without its list, the addon can only be installed again.
    const ZString list = Path("samples/InstalledAddons/Strings_1.zproduct.xml");
    ZFile::Copy(Save("cut", Load(list).substr(0, Load(list).find("<file"))), list);
    manager->addons.Uninstall({"Strings"});
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_TRUE(dialogs.HasSaid("writes it anew"));
    EXPECT_EQ(manager->GetStatusText(), "Uninstallation of Strings failed.");
    EXPECT_EQ(addon.GetStatusText(), "");
    EXPECT_EQ(Join(manager->addons.FindInstalled(), u";"), "Strings");
    manager->addons.Switch(addon);
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(addon.GetInstalledVersion(), 3);

    // What came from another computer isn't installed here, but can be removed.
    manager.reset();
    ZFile::DeleteFolder(GetSystemPath(ZFolder::UserData) + "/InstalledProducts");
    manager = Start("a");
    EXPECT_FALSE(manager->model.addons[0].IsInstalled());
    EXPECT_TRUE(WaitFor([&] { return !FindAddonRecords().empty(); }));
    manager->addons.Uninstall({"Strings"});
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(Read("samples"), "");
}

TEST_F(ManagerTest, ADriveThatIsAwayIsLostOnlyWhenTheUserSaysSo)
{
    PublishFluteAndOboe(1);
    {
        auto manager = Start("a");
        manager->addons.InstallAll();
        EXPECT_TRUE(FinishAddons(*manager));
    }
    ZFile::Rename(Path("samples"), Path("away"));
    MakeLink("drive", "samples");
    PublishFluteAndOboe(2);
    TakeRequests(".zproduct");
    auto manager = Start("a");
    EXPECT_TRUE(GiveUpAddons(*manager));
    EXPECT_GE(manager->GetStatusText().Find(u"The update of Oboe has to wait until the next start. The folder"), 0);
    EXPECT_EQ(TakeRequests(".zproduct"), "");
    EXPECT_TRUE(dialogs.said.empty()) << Join(dialogs.said, u"\n").ToUtf8();

    EXPECT_GE(ChangeFolder(*manager, "new").Find(u"count as not installed: Flute, Oboe."), 0);
    ChangeFolder(*manager, "samples");

    for (const bool isLost : {false, true}) {
        dialogs.said.clear();
        dialogs.agrees = isLost;
        manager->addons.Uninstall({"Flute", "Oboe"});
        EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
        EXPECT_TRUE(dialogs.HasSaid("Is that drive lost for good?"));
        EXPECT_EQ(dialogs.said.size(), 1u);
        EXPECT_EQ(FindAddonRecords().size(), isLost ? 0u : 2u);
        EXPECT_EQ(manager->model.addons[0].IsInstalled(), !isLost);
    }
    EXPECT_EQ(Read("away"), "Flute.wav=Flute 1;Oboe.wav=Oboe 1");
}

// As after "cp -r" and "chmod -R 777".
TEST_F(ManagerTest, SoundsThatWereCopiedToAnOpenDiskAreInstalled)
{
    PublishFluteAndOboe(1);
    auto manager = Start("a");
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    const std::filesystem::path copy = Path("copy").ToUtf8();
    std::filesystem::copy(Path("samples").ToUtf8(), copy, std::filesystem::copy_options::recursive);
    for (const auto& entry : std::filesystem::recursive_directory_iterator(copy))
        std::filesystem::permissions(entry, std::filesystem::perms::all);
    std::filesystem::permissions(copy, std::filesystem::perms::all);
    EXPECT_EQ(ChangeFolder(*manager, "copy"), "");
    for (const ZAddon& addon : manager->model.addons)
        EXPECT_EQ(addon.GetStatusText(), "Installed version 1");
}

TEST_F(ManagerTest, SamplesInTheFolderForDrumsStaySamples)
{
    server->AddAddon("Flute", 1);
    server->Save();
    auto manager = Start("a");
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    for (const char* folder : {"samples", "drums"}) {
        EXPECT_EQ(ChangeFolder(*manager, folder, GetThrumwellFactoryPath, SetThrumwellFactoryPath), "");
        EXPECT_TRUE(manager->model.addons[0].IsInstalled()) << folder;
    }
    ZFile::Rename(Path("samples"), Path("moved"));
    EXPECT_EQ(ChangeFolder(*manager, "new", GetThrumwellFactoryPath, SetThrumwellFactoryPath), "");
}

TEST_F(ManagerTest, AnAddonThatCantBeRemovedStaysInstalled)
{
    ZFile::CreatePath(Path("samples"));
    const platform::testing::SmallDisk disk(Path("samples").ToUtf8(), 64 << 20);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    server->AddAddon("Flute", 1);
    server->Save();
    auto manager = Start("a");
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    disk.MakeReadOnly();
    manager->addons.Uninstall({"Flute"});
    EXPECT_TRUE(WaitFor([&] { return dialogs.HasSaid("Read-only"); }));
    EXPECT_TRUE(WaitFor([&] { return manager->model.addons[0].GetStatusText() == "Installed version 1"; }));
}

TEST_F(ManagerTest, WhatCantBeInstalledIsntFetched)
{
    for (const char* name : {"Flute", "Oboe", "Styles"})
        server->AddAddon(name, 1);
    // Addons for other programs may have no sounds at all.
    server->addons.FindSubItemWhere("item", "name", "Styles")->SetAttribute("type", "Styles");
    server->Save();
    auto manager = Start("a");
    const auto install = [&] {
        dialogs.said.clear();
        TakeRequests(".zproduct");
        manager->addons.InstallAll();
        EXPECT_TRUE(FinishAddons(*manager));
        return TakeRequests(".zproduct");
    };
    MakeLink("drive", "samples");
    EXPECT_EQ(install(), "Styles_1.zproduct ");
    EXPECT_TRUE(dialogs.HasSaid("reached. Mount its drive and try again, or choose another one in Settings."));
    // The question, and one box for all.
    EXPECT_EQ(dialogs.said.size(), 2u) << Join(dialogs.said, u"\n").ToUtf8();

    ZFile::CreatePath(Path("drive"));
    EXPECT_EQ(install(), "Flute_1.zproduct Oboe_1.zproduct ");
    EXPECT_EQ(Read("samples"), "Flute.wav=Flute 1;Oboe.wav=Oboe 1;Styles.wav=Styles 1");
}

TEST_F(ManagerTest, AddonsThatDontFitHoldUpNoOthers)
{
    constexpr int64_t MB = 1 << 20;
    ZFile::CreatePath(Path("m"));
    const platform::testing::SmallDisk disk(Path("m").ToUtf8(), SpareRoom + 8 * MB);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    SetSampleRoot(Path("m/samples"));
    for (const char* name : {"Flute", "Harp", "Lute"})
        server->AddAddon(name, 1, 5 * MB / 2);
    server->AddAddon("Oboe", 1);
    server->Save();
    {
        auto manager = Start("m");
        manager->addons.InstallAll();
        EXPECT_TRUE(FinishAddons(*manager));
        // The question, and one box.
        EXPECT_TRUE(WaitFor([&] { return dialogs.said.size() == 2; }));
        // Their files would fit, but not with their sounds.
        for (const char* name : {"for Harp: ", "for Lute: "})
            EXPECT_TRUE(dialogs.HasSaid(name)) << Join(dialogs.said, u"\n").ToUtf8();
    }
    EXPECT_EQ(TakeRequests(".zproduct"), "Flute_1.zproduct Oboe_1.zproduct ");

    // Nobody has asked for an update.
    server->AddAddon("Flute", 2, 4 * MB);
    server->Save();
    auto manager = Start("m");
    EXPECT_TRUE(WaitFor([&] {
        return manager->GetStatusText().StartsWith(
            u"The update of Flute has to wait until the next start. There is not enough room");
    }));
    EXPECT_EQ(Join(dialogs.said, u"\n"), "");
    EXPECT_EQ(TakeRequests(".zproduct"), "");
}

TEST_F(ManagerTest, WhoClosesTheWindowHearsLaterWhatDidntFit)
{
    ZFile::CreatePath(Path("m"));
    const platform::testing::SmallDisk disk(Path("m").ToUtf8(), SpareRoom + (4 << 20));
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    server->AddAddon("Air", 1, 9 << 20);
    server->AddAddon("Flute", 1);
    server->Save();
    http->AddFault({.path = "Flute_1.zproduct", .count = 1, .stallAt = 0});
    {
        auto manager = Start("m");
        manager->addons.InstallAll();
        EXPECT_TRUE(WaitFor([&] { return !TakeRequests("Flute_1.zproduct").empty(); }));
        EXPECT_FALSE(dialogs.HasSaid("for Air: "));
    }
    for (const bool isNews : {true, false}) {
        auto manager = Start("m");
        EXPECT_TRUE(FinishAddons(*manager));
        EXPECT_TRUE(WaitFor([&] { return manager->model.addons[1].IsInstalled() && !manager->worker.IsWorking(); }));
        EXPECT_EQ(dialogs.HasSaid("for Air: "), isNews);
    }
}

TEST_F(ManagerTest, TheFirstAddonNotesTheFolderForItsSounds)
{
    ZFile::Delete(GpuSettings.GetPath());
    PublishFluteAndOboe(1);
    auto manager = Start("m");
    EXPECT_FALSE(GpuSettings.Load().HasAttribute("SampleRoot"));
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(GpuSettings.Load().GetAttributeText("SampleRoot"), GetSystemPath(ZFolder::Music) + "/Samples");
}

TEST_F(ManagerTest, WhoHasClearedTheFolderForSamplesIsAskedForOne)
{
    PublishFluteAndOboe(1);
    auto manager = Start("m");
    const auto finish = [&] { EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); })); };
    SetSampleRoot({});
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(dialogs.HasSaid("Please specify the ZTonewright sample path first."));
    dialogs.folder = Path("chosen");
    manager->addons.InstallFiles({server->GetPath("Addons/Flute_1.zproduct")});
    finish();
    EXPECT_TRUE(dialogs.HasSaid("Sample root folder hasn't been selected yet, please do that now."));
    EXPECT_EQ(manager->GetStatusText(), "Installation of Flute addon finished successfully.");
    EXPECT_EQ(Read("chosen"), "Flute.wav=Flute 1");
    // A removal knows where the sounds are.
    SetSampleRoot({});
    manager->addons.Uninstall({"Flute"});
    finish();
    EXPECT_EQ(Read("chosen"), "");
}

TEST_F(ManagerTest, AnAddonIsAskedForWithAllOfItsFiles)
{
    ZFile::CreatePath(Path("m"));
    const platform::testing::SmallDisk disk(Path("m").ToUtf8(), SpareRoom + (4 << 20));
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    server->AddAddon("Flute", 1);
    server->AddAddon("Flute", 2, 9 << 20);
    server->Save();
    {
        auto manager = Start("m");
        manager->addons.Switch(manager->model.addons[0]);
        EXPECT_TRUE(GiveUpAddons(*manager));
        EXPECT_TRUE(WaitFor([&] { return !dialogs.said.empty(); }));
        EXPECT_EQ(manager->model.addons[0].GetInstalledVersion(), 1);
        EXPECT_TRUE(dialogs.HasSaid("for Flute: ")) << Join(dialogs.said, u"\n").ToUtf8();
    }
    dialogs.said.clear();
    auto manager = Start("m");
    EXPECT_TRUE(GiveUpAddons(*manager));
    EXPECT_EQ(Join(dialogs.said, u"\n"), "") << "Now it is an update.";
}

TEST_F(ManagerTest, WhatAFriendHasInstalledNeedsNoRoomForItsSounds)
{
    constexpr int64_t MB = 1 << 20;
    ZFile::CreatePath(Path("shared"));
    const platform::testing::SmallDisk disk(Path("shared").ToUtf8(), SpareRoom + 4 * MB);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    SetSampleRoot(Path("shared"));
    server->AddAddon("Flute", 1, 5 * MB / 2);
    server->Save();
    for (const char* friends : {"hers", "his"}) {
        auto manager = Start(friends);
        ZAddon& flute = manager->model.addons[0];
        EXPECT_FALSE(flute.IsInstalled());
        manager->addons.Switch(flute);
        EXPECT_TRUE(FinishAddons(*manager));
        EXPECT_TRUE(flute.IsInstalled()) << Join(dialogs.said, u"\n").ToUtf8();
        platform::testing::GiveAway(Path("shared/InstalledAddons/Flute_1.zproduct.xml").ToUtf8().c_str());
        ZFile::DeleteFolder(GetSystemPath(ZFolder::UserData) + "/InstalledProducts");
    }
}

TEST_F(ManagerTest, AddonFilesThatAreThereNeedNoRoom)
{
    ZFile::CreatePath(Path("m"));
    const platform::testing::SmallDisk disk(Path("m").ToUtf8(), SpareRoom + (1 << 20));
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    ZFile::CreatePath(Path("m/Corvinta"));
    for (const char* name : {"Flute", "Oboe"}) {
        server->AddAddon(name, 1);
        for (const char* ending : {"", ".md5"})
            ZFile::CopyToFolder(server->GetPath(ZFormat("Addons/{0}_1.zproduct{1}", name, ending)), Path("m/Corvinta"));
    }
    server->Save();
    auto manager = Start("m");
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(dialogs.said.size(), 1u) << "more than the question";
    for (const ZAddon& addon : manager->model.addons)
        EXPECT_TRUE(addon.IsInstalled());
}

TEST_F(ManagerTest, ADownloadThatHasBegunGoesOnWhateverIsAskedForNext)
{
    ZFile::CreatePath(Path("m"));
    const platform::testing::SmallDisk disk(Path("m").ToUtf8(), SpareRoom + (8 << 20));
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    server->AddAddon("Flute", 1, 3 << 20);
    server->AddAddon("Orchestra", 1, 9 << 20);
    server->Save();
    http->AddFault({.path = "Flute_1.zproduct", .count = 1, .dropAt = 2 << 20, .bytesPerSecond = 2'000'000});
    auto manager = Start("m");
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(WaitFor([&] { return !TakeRequests("Flute_1.zproduct").empty(); }));
    manager->addons.Switch(manager->model.addons[1]);
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_TRUE(manager->model.addons[0].IsInstalled());
    EXPECT_TRUE(dialogs.HasSaid("for Orchestra: ")) << Join(dialogs.said, u"\n").ToUtf8();
    EXPECT_EQ(dialogs.said.size(), 1u);
}

TEST_F(ManagerTest, ADownloadThatKeepsFailingHidesNoLackOfRoom)
{
    ZFile::CreatePath(Path("m"));
    const platform::testing::SmallDisk disk(Path("m").ToUtf8(), SpareRoom + (4 << 20));
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    server->AddAddon("Flute", 1);
    server->AddAddon("Orchestra", 1, 9 << 20);
    server->Save();
    http->AddFault({.path = "Flute_1.zproduct", .status = 404});
    auto manager = Start("m");
    for (ZAddon& addon : manager->model.addons) {
        manager->addons.Switch(addon);
        EXPECT_TRUE(WaitFor([&] { return manager->GetStatusText().Find(u"Flute has failed") >= 0; }));
    }
    EXPECT_TRUE(WaitFor([&] { return dialogs.HasSaid("for Orchestra: "); }));
    EXPECT_TRUE(manager->model.addons[0].IsQueued());
}

TEST_F(ManagerTest, AnAddonWhoseSoundsDontFitIsFetchedOnce)
{
    constexpr int64_t MB = 1 << 20;
    ZFile::CreatePath(Path("samples"));
    const platform::testing::SmallDisk disk(Path("samples").ToUtf8(), SpareRoom + 4 * MB);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    server->AddAddon("Flute", 1, 5 * MB / 2);
    server->Save();
    http->AddFault(
        {.path = "Flute_1.zproduct", .meanwhile = [&] { Save("samples/recording", std::string(2 * MB, 'x')); }});
    {
        auto manager = Start("a");
        manager->addons.Switch(manager->model.addons[0]);
        EXPECT_TRUE(FinishAddons(*manager));
        EXPECT_TRUE(WaitFor([&] { return dialogs.HasSaid("There is not enough room in"); }));
        EXPECT_EQ(dialogs.said.size(), 1u);
        EXPECT_TRUE(dialogs.HasSaid("for addon Flute: ")) << Join(dialogs.said, u"\n").ToUtf8();
    }
    ZFile::Delete(Path("samples/recording"));
    auto manager = Start("a");
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_FALSE(manager->model.addons[0].IsInstalled()) << "Nobody has asked again.";
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_TRUE(manager->model.addons[0].IsInstalled());
    EXPECT_EQ(TakeRequests(".zproduct"), "Flute_1.zproduct ");
}

TEST_F(ManagerTest, AnUpdateWhoseSoundsDontFitIsFetchedOnce)
{
    constexpr int64_t MB = 1 << 20;
    ZFile::CreatePath(Path("m"));
    const platform::testing::SmallDisk disk(Path("m").ToUtf8(), SpareRoom + 6 * MB);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    SetSampleRoot(Path("m/samples"));
    server->AddAddon("Flute", 1);
    server->Save();
    auto manager = Start("m");
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    server->AddAddon("Flute", 2, 5 * MB / 2);
    server->Save();
    Save("m/recording", std::string(2 * MB, 'x'));
    const auto getFetched = [&] {
        EXPECT_TRUE(GiveUpAddons(*manager));
        EXPECT_GE(manager->GetStatusText().Find(u"The update of Flute has to wait until the next start."), 0);
        return TakeRequests("_2.zproduct");
    };
    for (const char* fetched : {"Flute_2.zproduct ", "", ""}) {
        manager.reset();
        manager = Start("m");
        EXPECT_EQ(getFetched(), fetched);
        EXPECT_EQ(Join(dialogs.said, u"\n"), "");
    }
    const ZString status = manager->GetStatusText();
    // The window leaves out the middle of a long text.
    EXPECT_GE(status.Mid(status.Length() - 80).Find(u"but only "), 0) << status.ToUtf8();

    manager.reset();
    ZFile::Delete(Path("m/recording"));
    manager = Start("m");
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(manager->model.addons[0].GetInstalledVersion(), 2);
}

TEST_F(ManagerTest, OnlyAnUpdateThatFailsIsNews)
{
    PublishFluteAndOboe(1);
    {
        auto manager = Start("a");
        manager->addons.InstallAll();
        EXPECT_TRUE(FinishAddons(*manager));
    }
    PublishFluteAndOboe(2);
    TakeRequests(".zproduct");
    const auto getList
        = [&](const char* name) { return Path(ZFormat("samples/InstalledAddons/{0}_1.zproduct.xml", name)); };
    for (const char* name : {"Flute", "Oboe"})
        if (!platform::testing::GiveAway(getList(name).ToUtf8().c_str()))
            GTEST_SKIP() << "Only root can make files of other users.";
    auto manager = Start("a");
    EXPECT_TRUE(GiveUpAddons(*manager));
    EXPECT_GE(manager->GetStatusText().Find(u"The update of Oboe has to wait until the next start. Another user"), 0);
    EXPECT_EQ(TakeRequests(".zproduct"), "");
    EXPECT_TRUE(dialogs.said.empty()) << Join(dialogs.said, u"\n").ToUtf8();

    for (const char* name : {"Flute", "Oboe"}) {
        ZFile::Copy(getList(name), Path(name));
        ZFile::Delete(getList(name));
        ZFile::Rename(Path(name), getList(name));
        const ZString path = ZFormat("Addons/{0}_2.zproduct", name);
        for (const char* ending : {"", ".md5"})
            ZFile::Delete(server->GetPath(path + ending));
        server->PublishFile(path, [](ZStream& file) { file.WriteText("damaged"); });
    }
    manager = Start("a");
    EXPECT_TRUE(GiveUpAddons(*manager));
    EXPECT_EQ(manager->model.addons[0].GetStatusText(), "Installed version 1");
    EXPECT_EQ(dialogs.said.size(), 1u) << Join(dialogs.said, u"\n").ToUtf8();
    EXPECT_TRUE(dialogs.HasSaid("tries to update Flute, Oboe again at its next start"));
}

TEST_F(ManagerTest, WhatTheUserAsksForLastHolds)
{
    for (int32_t version : {1, 2})
        PublishFluteAndOboe(version);
    const ZString file = server->GetPath("Addons/Oboe_1.zproduct");
    const ZString update = server->GetPath("Addons/Oboe_2.zproduct");
    const struct {
        const char* name;
        std::function<void(ZAddons&, ZAddon&)> ask;
        const char* left;
    } cases[] = {
        {"a file, then its removal",
            [&](ZAddons& addons, ZAddon&) {
                addons.InstallFiles({file});
                addons.Uninstall({"Flute", "Oboe"});
            },
            ""},
        {"a removal, then a file",
            [&](ZAddons& addons, ZAddon&) {
                addons.Uninstall({"Flute", "Oboe"});
                addons.InstallFiles({file});
            },
            "Oboe.wav=Oboe 2"},
        {"a download, then its removal",
            [&](ZAddons& addons, ZAddon& oboe) {
                addons.InstallAgain(oboe);
                addons.Uninstall({"Flute", "Oboe"});
            },
            ""},
        {"an update without the files before it, then its removal",
            [&](ZAddons& addons, ZAddon& oboe) {
                addons.InstallAgain(oboe);
                addons.InstallFiles({update});
                addons.Uninstall({"Flute", "Oboe"});
            },
            ""},
        {"a removal, then a download",
            [&](ZAddons& addons, ZAddon& oboe) {
                addons.Uninstall({"Flute", "Oboe"});
                addons.InstallAgain(oboe);
            },
            "Oboe.wav=Oboe 2"},
        {"a removal, then all",
            [&](ZAddons& addons, ZAddon&) {
                addons.Uninstall({"Flute", "Oboe"});
                addons.InstallAll();
            },
            "Flute.wav=Flute 2;Oboe.wav=Oboe 2"},
        {"a removal while the addon is being installed, then all",
            [&](ZAddons& addons, ZAddon& oboe) {
                addons.InstallFiles({file});
                EXPECT_EQ(oboe.GetActivity(), ZAddon::Activity::Installing);
                addons.Uninstall({"Flute", "Oboe"});
                addons.InstallAll();
            },
            "Flute.wav=Flute 2;Oboe.wav=Oboe 2"},
        {"a removal that ends before the answer",
            [&](ZAddons& addons, ZAddon& oboe) {
                addons.Uninstall({"Flute", "Oboe"});
                dialogs.onQuestion = [&] { EXPECT_TRUE(WaitFor([&] { return !addons.IsBusy(); })); };
                addons.InstallAgain(oboe);
            },
            "Oboe.wav=Oboe 2"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto manager = Start("a");
        manager->addons.InstallAll();
        EXPECT_TRUE(FinishAddons(*manager));
        EXPECT_EQ(Read("samples"), "Flute.wav=Flute 2;Oboe.wav=Oboe 2");
        // It may still be looking at the folders.
        EXPECT_TRUE(WaitFor([&] { return !manager->worker.IsWorking(); }));
        c.ask(manager->addons, manager->model.addons[1]);
        EXPECT_TRUE(FinishAddons(*manager));
        EXPECT_EQ(Read("samples"), c.left);
        EXPECT_EQ(manager->model.addons[1].IsInstalled(), *c.left != 0);
    }
}

TEST_F(ManagerTest, AnAddonThatWasStoppedAfterInstallAllStaysAway)
{
    PublishFluteAndOboe(1);
    std::atomic<bool> canGoOn = false;
    http->AddFault({.path = "Flute_1.zproduct", .count = 1, .meanwhile = [&] { canGoOn.wait(false); }});
    auto manager = Start("a");
    ZAddon& oboe = manager->model.addons[1];
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(WaitFor([&] { return !TakeRequests("Flute_1.zproduct").empty(); }));
    // The folders have to be looked at again, when the download is over.
    manager->addons.Switch(oboe);
    manager->addons.Switch(oboe);
    manager->addons.InstallAll();
    EXPECT_TRUE(oboe.IsQueued());
    manager->addons.Switch(oboe);
    canGoOn = true;
    canGoOn.notify_all();
    EXPECT_TRUE(WaitFor([&] { return manager->model.addons[0].IsInstalled() && !manager->worker.IsWorking(); }));
    EXPECT_EQ(Read("samples"), "Flute.wav=Flute 1");
}

TEST_F(ManagerTest, AnAddonComesOnlyToFoldersThatAnswerAndDiffer)
{
    server->AddAddon("Flute", 1);
    server->Save();
    auto manager = Start("a");
    ZAddon& addon = manager->model.addons[0];
    // As if the drive didn't answer.
    dialogs.onWait = [](const ZDialogs::Wait& wait) { wait.cancel(); };
    manager->addons.Switch(addon);
    EXPECT_FALSE(addon.IsQueued());
    EXPECT_TRUE(dialogs.said.empty());
    dialogs.onWait = {};

    ZFile::CreatePath(Path("samples"));
    MakeLink("samples", "drums");
    SetThrumwellFactoryPath(Path("drums"));
    manager->addons.Switch(addon);
    EXPECT_FALSE(addon.IsQueued());
    EXPECT_TRUE(dialogs.HasSaid("are different"));

    SetThrumwellFactoryPath(Path("kits"));
    manager->addons.Switch(addon);
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_TRUE(addon.IsInstalled());
}

TEST_F(ManagerTest, AnUpdateGoesToNoOtherDriveInThePlace)
{
    server->AddAddon("Flute", 1);
    server->Save();
    {
        auto manager = Start("a");
        manager->addons.InstallAll();
        EXPECT_TRUE(FinishAddons(*manager));
    }
    server->AddAddon("Flute", 2);
    server->Save();
    ZFile::Rename(Path("samples"), Path("right"));
    Save("samples/mine", "mine");
    {
        // There it isn't installed, and nobody has asked for it.
        auto manager = Start("a");
        EXPECT_TRUE(FinishAddons(*manager));
        EXPECT_EQ(manager->model.addons[0].GetStatusText(), "");
        EXPECT_EQ(Read("samples"), "mine=mine");
        EXPECT_TRUE(dialogs.said.empty());
    }
    ZFile::Rename(Path("samples"), Path("other"));
    ZFile::Rename(Path("right"), Path("samples"));
    EXPECT_TRUE(FinishAddons(*Start("a")));
    EXPECT_EQ(Read("samples"), "Flute.wav=Flute 2");
    // That drive is lost, and the addon comes anew.
    ZFile::Rename(Path("samples"), Path("right"));
    auto manager = Start("a");
    // Also before the program knows that it is missing.
    manager->addons.InstallAll();
    EXPECT_TRUE(WaitFor([&] { return manager->model.addons[0].IsQueued(); }));
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(Read("samples"), "Flute.wav=Flute 2");
    EXPECT_EQ(manager->model.addons[0].GetInstalledVersion(), 2);
}

TEST_F(ManagerTest, AnInstalledAddonCanBeInstalledAgain)
{
    for (int32_t version : {1, 2})
        server->AddAddon("Flute", version, 0, ZFormat("{0}.wav", version));
    server->Save();
    auto manager = Start("a");
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    ZFile::Delete(Path("samples/1.wav"));
    TakeRequests(".zproduct");
    dialogs.agrees = false;
    manager->addons.InstallAgain(manager->model.addons[0]);
    EXPECT_EQ(manager->model.addons[0].GetStatusText(), "Installed version 2");
    dialogs.agrees = true;
    // Who stops it has lost nothing.
    http->AddFault({.path = ".zproduct", .stallAt = 0});
    manager->addons.InstallAgain(manager->model.addons[0]);
    EXPECT_TRUE(WaitFor([&] { return manager->model.addons[0].GetActivity() == ZAddon::Activity::Downloading; }));
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(WaitFor([&] { return manager->model.addons[0].GetStatusText() == "Installed version 2"; }));
    // Nor has he when the drive is away.
    ZFile::Rename(Path("samples"), Path("away"));
    MakeLink("drive", "samples");
    TakeRequests(".zproduct");
    manager->addons.InstallAgain(manager->model.addons[0]);
    EXPECT_TRUE(WaitFor([&] { return dialogs.HasSaid("Mount its drive"); }));
    EXPECT_EQ(TakeRequests(".zproduct"), "");
    EXPECT_TRUE(WaitFor([&] { return manager->model.addons[0].GetStatusText() == "Installed version 2"; }));
    ZFile::Delete(Path("samples"));
    ZFile::Rename(Path("away"), Path("samples"));
    manager->addons.InstallAgain(manager->model.addons[0]);
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(Read("samples"), "1.wav=Flute 1;2.wav=Flute 2");
}

// A licence that each addon brings must not have all of them installed again.
TEST_F(ManagerTest, ARemovalChangesNoOtherAddon)
{
    server->AddAddon("Strings", 1);
    server->AddAddon("Viola", 1, 0, "Strings.wav");
    server->Save();
    auto manager = Start("a");
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    TakeRequests(".zproduct");
    manager->addons.Uninstall({"Strings"});
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(TakeRequests(".zproduct"), "");
    EXPECT_EQ(Read("samples"), "Strings.wav=Viola 1");
    EXPECT_FALSE(manager->model.addons[0].IsInstalled());
    EXPECT_TRUE(manager->model.addons[1].IsInstalled());
    manager->addons.Uninstall({"Viola"});
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(Read("samples"), "");
}

TEST_F(ManagerTest, ASoundThatAnUpdateBringsAnywayIsNoNews)
{
    for (int32_t version : {1, 2})
        server->AddAddon("Strings", version);
    server->Save();
    Save("samples/Strings.wav", "Strings 2");
    auto manager = Start("a");
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_FALSE(dialogs.HasSaid("has left these files"));
}

TEST_F(ManagerTest, AFailedAddonCountsAsFarAsItCame)
{
    for (int32_t version : {1, 2, 3})
        server->AddAddon("Strings", version);
    server->Save();
    auto manager = Start("a", true, ZArguments({"/silent"}));
    ZAddon& addon = manager->model.addons[0];
    // Each file is its own version, though they come together.
    manager->addons.InstallFiles({Save("Strings_3.zproduct", "damaged"), server->GetPath("Addons/Strings_2.zproduct"),
        server->GetPath("Addons/Strings_1.zproduct")});
    EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
    EXPECT_EQ(addon.GetStatusText(), "Installed version 2");
    manager->addons.InstallFiles({Save("Broken.zproduct", "damaged")});
    EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
    EXPECT_EQ(manager->GetStatusText(), "Installation of Broken addon failed.");
    EXPECT_TRUE(dialogs.HasSaid("/Broken.zproduct"));

    // A folder of the user's has the name of the second file; the first one comes, and can be removed.
    ZXmlItem index("pack");
    for (const char* name : {"1.wav", "2.wav"}) {
        Save(ZString("kit/") + name, "sound");
        index.AddSubItem("file").SetAttribute("path", name);
    }
    ZThreadPool pool;
    server->PublishFile(
        "Kit.thrumwellpack", [&](ZStream& file) { WritePackage(index, file, MakeFileSource(Path("kit")), pool); });
    SetThrumwellFactoryPath(Path("drums"));
    Save("drums/2.wav/mine", "mine");
    manager->addons.InstallFiles({server->GetPath("Kit.thrumwellpack")});
    EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
    EXPECT_EQ(Read("drums"), "1.wav=sound;2.wav/mine=mine");
    EXPECT_TRUE(dialogs.HasSaid("drums/2.wav"));
    manager->addons.Uninstall({"Kit"});
    EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
    EXPECT_EQ(Read("drums"), "2.wav/mine=mine");
}

TEST_F(ManagerTest, AChosenUpdateNeedsTheFilesBeforeIt)
{
    const auto file = [&](int32_t version) { return server->GetPath(ZFormat("Addons/Strings_{0}.zproduct", version)); };
    for (int32_t version : {1, 2, 3})
        server->AddAddon("Strings", version, 0, ZFormat("{0}.wav", version));
    server->Save();
    Start("a");
    auto manager = Start("a", false);
    ZAddon& addon = manager->model.addons[0];
    const auto install = [&](const ZStringArray& paths) {
        manager->addons.InstallFiles(paths);
        EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
    };
    install({file(2)});
    EXPECT_TRUE(dialogs.HasSaid("needs Strings_1.zproduct"));
    EXPECT_FALSE(addon.IsInstalled());
    // Any other name is another addon's.
    ZFile::Copy(file(1), Path("Strings (1).zproduct"));
    install({Path("Strings (1).zproduct")});
    EXPECT_FALSE(addon.IsInstalled());
    EXPECT_EQ(Join(manager->addons.FindInstalled(), u";"), "Strings (1)");
    manager->addons.Uninstall({"Strings (1)"});
    EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
    ZFile::Copy(file(1), Path("STRINGS_1.zproduct"));
    install({file(2), Path("STRINGS_1.zproduct")});
    EXPECT_EQ(addon.GetInstalledVersion(), 2);
    EXPECT_EQ(Read("samples"), "1.wav=Strings 1;2.wav=Strings 2");
    install({Save("Strings_3.zproduct", "<html>Please log in.</html>")});
    EXPECT_TRUE(dialogs.HasSaid("is damaged or incomplete, download it again"));
    manager->addons.Uninstall({"Strings"});
    EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
    EXPECT_EQ(Read("samples"), "");

    // With a connection everything comes.
    manager = Start("b");
    manager->addons.InstallFiles({file(3)});
    EXPECT_TRUE(WaitFor([&] { return manager->model.addons[0].GetInstalledVersion() == 3; }));
    EXPECT_EQ(TakeRequests(".zproduct"), "Strings_1.zproduct Strings_2.zproduct Strings_3.zproduct ");
}

TEST_F(ManagerTest, AnAddonDownloadCanBeStopped)
{
    server->AddAddon("Large", 1, 3 << 20);
    server->AddAddon("Small", 1);
    server->Save();
    http->AddFault({.path = "Large_1.zproduct", .count = 1, .stallAt = (2 << 20) + 5});
    auto manager = Start("a");
    ZAddon& large = manager->model.addons[0];
    manager->addons.Switch(large);
    EXPECT_TRUE(WaitFor([&] { return !TakeRequests(".zproduct").empty(); }));

    manager->addons.Switch(large);
    EXPECT_EQ(large.GetStatusText(), "") << "The tile has to wait for the download's end.";
    EXPECT_TRUE(WaitFor([&] { return large.GetActivity() == ZAddon::Activity::None; }));

    // What can't be had doesn't stand in the way of others.
    http->AddFault({.path = "Large_1.zproduct", .count = 1, .status = 404});
    http->TakeRequests();
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(TakeRequests(".zproduct"), "Large_1.zproduct Small_1.zproduct Large_1.zproduct ");
    EXPECT_TRUE(large.IsInstalled());
}

TEST_F(ManagerTest, AFileOfTheUsersWaitsForNoDownload)
{
    server->AddAddon("Large", 1, 3 << 20);
    server->AddAddon("Small", 1);
    server->Save();
    http->AddFault({.path = "Large_1.zproduct", .count = 1, .bytesPerSecond = 300'000});
    auto manager = Start("a");
    const ZAddon& large = manager->model.addons[0];
    const ZAddon& small = manager->model.addons[1];
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(WaitFor([&] { return !TakeRequests("Large_1.zproduct").empty(); }));

    manager->addons.InstallFiles({server->GetPath("Addons/Small_1.zproduct")});
    EXPECT_TRUE(WaitFor([&] { return small.IsInstalled() || large.IsInstalled(); }));
    EXPECT_TRUE(small.IsInstalled());
    // The download goes on by itself.
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_TRUE(large.IsInstalled());
}

TEST_F(ManagerTest, AnAddonsAddressReplacesNoOtherFileOfTheDownloadFolder)
{
    server->AddAddon("Strings", 1);
    server->PublishFile("notes.txt", [](ZStream& file) { file.WriteText("the server's"); });
    server->addons.FindSubItem("item")->SetAttribute("url", "/download/notes.txt");
    server->Save();
    auto manager = Start("a");
    const ZString notes = Save("downloads/Corvinta/notes.txt", "mine");
    manager->SetAddonFolder(Path("downloads"));
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(WaitFor([&] { return !manager->model.addons[0].IsQueued(); }));
    EXPECT_EQ(Load(notes), "mine");
    EXPECT_EQ(manager->GetStatusText(), "Unknown addon type /download/notes.txt");
}

TEST_F(ManagerTest, AnAddonFileOfTheUsersIsNeverLost)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddAddon("Strings", 1);
    server->Save();
    const std::string published = Load(server->GetPath("Addons/Strings_1.zproduct"));
    const std::string list = Load(server->GetPath("Addons/Strings_1.zproduct.md5"));
    const std::string expected
        = "Strings_1.zproduct=" + published + ";Strings_1.zproduct.backup=mine;Strings_1.zproduct.md5=" + list;

    Save("online/Corvinta/Strings_1.zproduct", "mine");
    Save("stick/Strings_1.zproduct", "mine");
    Save("stick/Own.zproduct", "older");
    for (int i = 0; i < 2; ++i) {
        PrepareOfflineData(false, {"Strings"});
        EXPECT_TRUE(Read("online/Corvinta") == expected);
        EXPECT_TRUE(Read("stick").find(expected) != std::string::npos);
    }

    Save("offline/Corvinta/Strings_1.zproduct", "mine");
    Save("offline/Corvinta/Own.zproduct", "mine, newer");
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(Start("offline", false)->LoadOfflineData(Path("stick")));
        EXPECT_TRUE(Read("offline/Corvinta") == "Own.zproduct=older;Own.zproduct.backup=mine, newer;" + expected);
    }
}

TEST_F(ManagerTest, ADamagedAddonOfOfflineDataHoldsUpNoOther)
{
    server->AddPlugins({"Alpha"}, "17.01");
    PublishFluteAndOboe(1);
    PrepareOfflineData(false, {"Flute", "Oboe"});
    const std::string oboe = Load(Path("stick/Oboe_1.zproduct"));
    Damage(Path("stick/Flute_1.zproduct"));
    Save("offline/Corvinta/Flute_1.zproduct", "mine");
    Save("own.zproduct", "mine");
    MakeLink("../../own.zproduct", "offline/Corvinta/Oboe_1.zproduct");

    const auto manager = Start("offline", false);
    EXPECT_TRUE(manager->LoadOfflineData(Path("stick")));
    EXPECT_TRUE(dialogs.HasSaid("/stick/Flute_1.zproduct to :/"));
    EXPECT_FALSE(dialogs.HasSaid("Oboe_1.zproduct"));
    EXPECT_FALSE(dialogs.HasSaid("successfully"));
    EXPECT_EQ(manager->GetStatusText(), "Offline installation data has been loaded, but with errors.");
    EXPECT_TRUE(Load(Path("offline/Corvinta/Oboe_1.zproduct")) == oboe);
    EXPECT_EQ(Load(Path("offline/Corvinta/Flute_1.zproduct")), "mine");
    EXPECT_EQ(Load(Path("own.zproduct")), "mine");
}

TEST_F(ManagerTest, AnAddonThatTheDriveRefusesHoldsUpNoOther)
{
    server->AddPlugins({"Alpha"}, "17.01");
    PublishFluteAndOboe(1);
    ZFile::CreatePath(Path("stick/Flute_1.zproduct"));
    auto manager = Start("online");
    EXPECT_TRUE(manager->offlinePreparation.Start({"Flute", "Oboe"}));
    EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
    EXPECT_TRUE(dialogs.HasSaid("but not all addons"));
    EXPECT_FALSE(dialogs.HasSaid("successfully created"));
    EXPECT_TRUE(Start("offline", false)->LoadOfflineData(Path("stick")));
    EXPECT_TRUE(ZFile::Exists(Path("offline/Corvinta/Oboe_1.zproduct")));
    EXPECT_TRUE(InstallPlugin(*Start("offline", false), "Alpha"));
}

TEST_F(ManagerTest, AnInstrumentBringsItsSounds)
{
    server->AddPlugins({"ZTonewright", "Alpha"}, "17.01");
    server->AddAddon("Essentials", 1);
    server->AddAddon("More", 1);
    server->addons.FindSubItemWhere("item", "name", "Essentials")->SetAttribute("essential", 1);
    server->Save();
    {
        auto manager = Start("a");
        EXPECT_TRUE(InstallPlugin(*manager, "Alpha"));
        EXPECT_FALSE(dialogs.HasSaid("requires pack"));
        SetSampleRoot(GetThrumwellFactoryPath());
        EXPECT_TRUE(InstallPlugin(*manager, "ZTonewright"));
        EXPECT_TRUE(dialogs.HasSaid("requires pack (Essentials)"));
        EXPECT_TRUE(dialogs.HasSaid("are different"));
        EXPECT_FALSE(manager->model.addons[0].IsQueued());
    }
    SetSampleRoot(Path("samples"));
    auto manager = Start("b");
    EXPECT_TRUE(InstallPlugin(*manager, "ZTonewright"));
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_TRUE(manager->model.addons[0].IsInstalled());
    EXPECT_FALSE(manager->model.addons[1].IsInstalled());
}

TEST_F(ManagerTest, AddonsComeWhileNobodyAnswersABox)
{
    server->AddPlugins({"ZTonewright"}, "17.01");
    server->AddAddon("Strings", 1);
    server->AddAddon("Essentials", 1);
    server->addons.FindSubItemWhere("item", "name", "Essentials")->SetAttribute("essential", 1);
    server->Save();
    const struct {
        const char* box;
        std::function<bool(ZManager&)> begin;
    } cases[] = {
        {"Install/change of selected plugins finished successfully.",
            [](ZManager& manager) { return manager.installer.InstallNamed({}); }},
        {"successfully created", [](ZManager& manager) { return manager.offlinePreparation.Start({}); }},
        {"64bit VST plugins cannot be empty",
            [](ZManager& manager) {
                manager.model.options.SetVstFolder({});
                manager.model.FindRow("ZTonewright")->SetSelected(true);
                return !manager.installer.InstallChange();
            }},
        {"has no package with the plugins",
            [](ZManager& manager) {
                manager.model.FindRow("ZTonewright")->SetSelected(true);
                return !manager.installer.InstallChange();
            }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.box);
        if (&c == std::end(cases) - 1) {
            // The user accepts the pack that the instrument needs, and the instrument can't come.
            server->definition.GetSubItem("files").Remove();
            server->Save();
        }
        auto manager = Start(ZFormat("{0}", &c - cases));
        // The folders have been looked at, which also lets downloads begin.
        manager->addons.Switch(manager->model.addons[0]);
        EXPECT_TRUE(FinishAddons(*manager));
        bool hasCome = false;
        dialogs.onBox = [&] {
            EXPECT_TRUE(dialogs.HasSaid(c.box));
            hasCome = FinishAddons(*manager) && manager->model.addons[1].IsInstalled();
        };
        EXPECT_TRUE(c.begin(*manager));
        if (manager->IsBusy())
            manager->addons.InstallAll();
        EXPECT_TRUE(WaitFor([&] { return !dialogs.onBox; }));
        EXPECT_TRUE(hasCome);
        manager->addons.Uninstall({"Strings", "Essentials"});
        EXPECT_TRUE(FinishAddons(*manager));
    }
}

TEST_F(ManagerTest, InstallsTheAddonsOfAnotherProgram)
{
    server->AddAddon("Strings", 1);
    server->AddAddon("Drums", 1);
    server->Save();
    ZXmlItem list("a");
    list.SetAttribute("Requirements", "Unknown;strings");
    ZFile::CreatePath(Path("a"));
    SaveXmlToFile(list, Path("a/AddonsInstall.xml"));
    auto manager = Start("a");
    EXPECT_TRUE(manager->showsAddons);
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_TRUE(manager->model.addons[0].IsInstalled());
    EXPECT_FALSE(manager->model.addons[1].IsInstalled());
    EXPECT_FALSE(ZFile::Exists(Path("a/AddonsInstall.xml")));
}

TEST_F(ManagerTest, AServerMayOfferAddonsAlone)
{
    server->AddAddon("Strings", 1);
    server->Save();
    server->WriteFile("ZINSTALLERDATABASE.xml", "<database/>");
    auto manager = Start("a");
    EXPECT_TRUE(dialogs.said.empty());
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(Read("samples"), "Strings.wav=Strings 1");
}

TEST_F(ManagerTest, OfflineDataServesAMachineWithoutNetwork)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddData("Common", "17.01");
    for (const char* name : {"Flute", "Oboe", "Strings"})
        server->AddAddon(name, 1);
    server->AddAddon("Strings", 2);
    server->Save();
    PrepareOfflineData(false, {"strings"});
    http.reset();

    // The other machine has never had a connection.
    auto manager = Start("offline", false);
    EXPECT_TRUE(manager->model.rows.empty());
    EXPECT_FALSE(manager->CanInstall());
    EXPECT_TRUE(manager->LoadOfflineData(Path("stick"))) << Join(dialogs.said, u"\n").ToUtf8();
    EXPECT_TRUE(manager->CanInstall());
    EXPECT_EQ(manager->progress.GetStatus().value, 0);
    EXPECT_TRUE(InstallPlugin(*manager, "Alpha")) << Join(dialogs.said, u"\n").ToUtf8();
    EXPECT_EQ(Load(Path("offline/vst/Alpha.so")), "Alpha 17.01");
    manager->addons.InstallAll();
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(Load(Path("samples/Strings.wav")), "Strings 2");
    EXPECT_TRUE(WaitFor(
        [&] { return dialogs.HasSaid("Cannot download Flute, Oboe addon in offline mode. Addon is not present"); }));

    // A damaged folder changes nothing.
    manager->installer.UninstallAll();
    EXPECT_TRUE(FinishRun(*manager));
    const struct {
        const char* what;
        const char* file;
    } cases[] = {
        {"database", "ZINSTALLERDATABASE.zbx"},
        {"package", "Data/Common/Data_Common_17.01.pkgm"},
        {"list", "PKG/BINEffects/binx64/BINEffects_binx64_17.01.pkgm.md5"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const ZString path = Path(ZString("stick/") + c.file);
        ZFile::Copy(path, path + ".kept");
        Damage(path);
        EXPECT_FALSE(manager->LoadOfflineData(Path("stick")));
        ZFile::Move(path + ".kept", path);
    }
    EXPECT_TRUE(dialogs.HasSaid("/offline Try to delete the target folder: /"));
    EXPECT_FALSE(manager->LoadOfflineData(Path("nothing")));
    EXPECT_TRUE(manager->GetStatusText().StartsWith(u"The folder with offline installation data is incomplete"));
    // Nor does one whose catalogue can be read, but not used.
    Save("stick/ZInstallerDefinition.zbx", R"(<d><files path="BINEffects/binx64"/><category/></d>)");
    EXPECT_FALSE(manager->LoadOfflineData(Path("stick")));
    EXPECT_TRUE(manager->model.FindRow("Alpha"));
    manager.reset();
    manager = Start("offline", false);
    EXPECT_TRUE(InstallPlugin(*manager, "Alpha"));
    EXPECT_EQ(Load(Path("offline/vst/Alpha.so")), "Alpha 17.01");
}

TEST_F(ManagerTest, OfflineDataHasTheChosenVersionNotTheInstalledOne)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    EXPECT_TRUE(InstallPlugin(*Start("online"), "Alpha"));
    server->AddPlugins({"Alpha"}, "17.02");
    server->Save();
    auto online = Start("online");
    online->installer.GetRun().Cancel();
    EXPECT_TRUE(FinishRun(*online));
    online->model.options.checkAutoPkgUpdate = false;
    online.reset();
    dialogs.agrees = false;
    online = Start("online");
    dialogs.agrees = true;

    // The other machine follows, whether up or down.
    auto offline = Start("offline", false);
    for (const auto& [index, content] : {std::pair{2, "Alpha 17.02"}, {0, "Alpha 17.01"}}) {
        online->model.SetVersionIndex(index);
        online->model.options.SetOfflineFolder(Path("drive/"));
        EXPECT_TRUE(online->offlinePreparation.Start({}));
        EXPECT_TRUE(WaitFor([&] { return !online->offlinePreparation.IsRunning(); }));
        EXPECT_TRUE(offline->LoadOfflineData(Path("drive")));
        EXPECT_TRUE(offline->installer.IsBusy() ? FinishRun(*offline) : InstallPlugin(*offline, "Alpha"));
        EXPECT_EQ(Load(Path("offline/vst/Alpha.so")), content);
    }
    EXPECT_EQ(Load(Path("online/vst/Alpha.so")), "Alpha 17.01");
}

TEST_F(ManagerTest, OfflineDataHasTheVersionThatIsChosenWhenItsAddonsAreThere)
{
    for (const char* version : {"17.01", "17.02"})
        server->AddPlugins({"Alpha"}, version);
    server->AddAddon("Strings", 1);
    server->Save();
    {
        auto manager = Start("online");
        EXPECT_TRUE(manager->offlinePreparation.Start({"Strings"}));
        manager->model.SetVersionIndex(0);
        EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
    }
    auto manager = Start("offline", false);
    EXPECT_TRUE(manager->LoadOfflineData(Path("stick")));
    EXPECT_EQ(manager->model.GetVersionChoice().name, "17.01");
    EXPECT_TRUE(InstallPlugin(*manager, "Alpha"));
    EXPECT_EQ(Read("offline/vst"), "Alpha.so=Alpha 17.01");
}

TEST_F(ManagerTest, OfflineDataReplacesItsFormerPackagesAlone)
{
    Save("stick/PKG/Installer.pkgm", "mine");
    Save("stick/PKG/BINEffects/binx64/own.pkgm", "mine");
    const struct {
        const char* version;
        const char* packages;
    } cases[] = {{"17.01", "BINEffects_binx64_17.01.pkgm;Data_Common_17.01.pkgm"},
        {"17.02", "BINEffects_binx64_17.02.pkgm;Data_Common_17.02.pkgm"}};
    for (const auto& c : cases) {
        server->AddPlugins({"Alpha"}, c.version);
        server->AddData("Common", c.version);
        server->Save();
        PrepareOfflineData(false, {});
        ZStringArray packages;
        for (const ZString& path : ZFile::GetFileList(Path("stick"), {}, {.recursive = true}))
            if (HasExtension(path, u"pkgm") && Load(path) != "mine")
                packages.push_back(GetFileName(path));
        std::ranges::sort(packages);
        EXPECT_EQ(Join(packages, u";"), c.packages);
        EXPECT_EQ(Load(Path("stick/PKG/Installer.pkgm")), "mine");
    }
    // The former data is good until the next is complete.
    server->AddData("Common", "17.03");
    server->Save();
    Save("stick/Data/Common/Data_Common_17.03.pkgm/x", "mine");
    {
        auto manager = Start("online");
        EXPECT_TRUE(manager->offlinePreparation.Start({}));
        EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
        EXPECT_TRUE(dialogs.HasSaid("Exception when copying"));
    }
    // Nor does the other machine want what is not of the data.
    EXPECT_TRUE(Start("offline", false)->LoadOfflineData(Path("stick")));
    EXPECT_FALSE(ZFile::Exists(Path("offline/PKG/BINEffects/binx64/own.pkgm")));
}

TEST_F(ManagerTest, AListThatCouldntBeFetchedSpoilsNoOfflineData)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    const struct {
        const char* missing;
        const char* said;
    } cases[] = {
        {"PRODUCTSX.xml", "successfully created"},
        {"ZINSTALLERDATABASE.xml", "The catalogue has no package with the plugins."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.missing);
        http->AddFault({.path = c.missing, .status = 404});
        {
            auto manager = Start("online");
            manager->offlinePreparation.Start({});
            EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
            EXPECT_TRUE(dialogs.HasSaid(c.said)) << Join(dialogs.said, u"\n").ToUtf8();
        }
        http->ClearFaults();
        // The other machine has never had a connection, and starts again with what it has loaded.
        ASSERT_TRUE(Start(c.missing, false)->LoadOfflineData(Path("stick"))) << Join(dialogs.said, u"\n").ToUtf8();
        EXPECT_TRUE(InstallPlugin(*Start(c.missing, false), "Alpha"));
    }
}

TEST_F(ManagerTest, OfflineDataIsTakenWhileTheVstFolderIsAway)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    EXPECT_TRUE(InstallPlugin(*Start("offline"), "Alpha"));
    for (const char* version : {"17.02", "17.03"})
        server->AddPlugins({"Alpha"}, version);
    server->Save();
    Start("online")->installer.ChangePluginVersion(1);
    PrepareOfflineData(false, {});
    ZFile::Rename(Path("offline/vst"), Path("away"));
    MakeLink("drive", "offline/vst");
    {
        auto manager = Start("offline", false);
        EXPECT_TRUE(manager->LoadOfflineData(Path("stick")));
        EXPECT_TRUE(dialogs.HasSaid("for the 64bit VST plugins can"));
        manager->model.options.SetVstFolder(Path("offline/new"));
        EXPECT_TRUE(manager->installer.InstallChange() && FinishRun(*manager)) << Join(dialogs.said, u"\n").ToUtf8();
        EXPECT_EQ(Read("offline/new"), "Alpha.so=Alpha 17.02");
    }
    EXPECT_EQ(Start("offline", false)->model.GetVersionChoice().name, "17.02");
}

TEST_F(ManagerTest, OfflineDataOnASmallDiskIsNeverLostForDataThatDoesntFit)
{
    ZFile::CreatePath(Path("stick"));
    const platform::testing::SmallDisk disk(Path("stick").ToUtf8(), SpareRoom + 4'000'000);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddAddon("Strings", 1, 2'200'000);
    const struct {
        const char* version;
        int64_t size;
        const char* result;
        const char* loaded;
    } cases[] = {
        {"17.01", 500'000, "successfully created", "17.01"},
        // Beside the former data. There is no room for a second copy of the addon.
        {"17.02", 600'000, "successfully created", "17.02"},
        // In place of the former packages.
        {"17.03", 1'500'000, "successfully created", "17.03"},
        {"17.04", 2'000'000, "There is not enough room", "17.03"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.version);
        server->AddData("Common", c.version, c.size);
        server->Save();
        {
            auto manager = Start("online");
            EXPECT_TRUE(manager->offlinePreparation.Start({"Strings"}));
            EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
        }
        EXPECT_TRUE(dialogs.HasSaid(c.result)) << Join(dialogs.said, u"\n").ToUtf8();
        const ZString machine = ZString("offline ") + c.version;
        EXPECT_TRUE(Start(machine, false)->LoadOfflineData(Path("stick"))) << Join(dialogs.said, u"\n").ToUtf8();
        EXPECT_TRUE(ZFile::Exists(Path(machine + "/Data/Common/Data_Common_" + c.loaded + ".pkgm")));
        EXPECT_TRUE(ZFile::Exists(Path(machine + "/Corvinta/Strings_1.zproduct")));
        if (c.version == cases[0].version)
            Damage(Path("stick/PKG/BINEffects/binx64/BINEffects_binx64_17.01.pkgm"));
    }
}

TEST_F(ManagerTest, OfflineDataKeepsItsVersionInASilentRun)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddPlugins({"Alpha"}, "17.02");
    server->Save();
    Start("online")->installer.ChangePluginVersion(0);
    PrepareOfflineData(false, {});
    EXPECT_TRUE(Start("a", false, ZArguments({"/silent"}))->LoadOfflineData(Path("stick")));
    EXPECT_TRUE(InstallPlugin(*Start("a", false), "Alpha"));
    EXPECT_EQ(Load(Path("a/vst/Alpha.so")), "Alpha 17.01");
}

TEST_F(ManagerTest, ACatalogueReplacesNoFileOfTheUser)
{
    server->AddPlugins({"Alpha"}, "17.01");
    OfferSetup("99.12", "thesis.txt");
    ZXmlItem& addon = server->addons.AddSubItem("item");
    addon.SetAttribute("name", "Strings");
    addon.SetAttribute("url", "/download/zharborkeep/thesis.txt");
    server->Save();
    const ZString downloads = GetSystemPath(ZFolder::Downloads);
    ZFile::CreatePath(downloads);
    ZFile::CopyToFolder(Save("stick/thesis.txt", "mine"), downloads);

    EXPECT_TRUE(Start("a")->isReplaced);
    EXPECT_TRUE(ZFile::Exists(Path("started")));
    EXPECT_EQ(Read(downloads), "thesis.txt=mine");

    OfferSetup("02.11", "none");
    EXPECT_FALSE(Start("a")->offlinePreparation.Start({"Strings"}));
    EXPECT_EQ(Read("stick"), "thesis.txt=mine");
}

TEST_F(ManagerTest, OfflineDataWithoutItsSetupIsComplete)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    const ZString former = Save("stick/ZHarborkeep_02_11_setup.bin", "the only one");
    auto manager = Start("a");
    manager->model.options.checkOffInstallerPC = true;
    EXPECT_TRUE(manager->offlinePreparation.Start({}));
    EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
    EXPECT_TRUE(dialogs.HasSaid("button <p><p>The setup of ZHarborkeep could not be copied: The server offers none."));
    EXPECT_TRUE(dialogs.HasSaid("successfully created"));
    EXPECT_EQ(Load(former), "the only one");

    // The server has one for this system alone, with a list and without.
    OfferSetup("02.11", "ZHarborkeep_02_11_setup.bin");
    for (const bool hasList : {true, false}) {
        if (!hasList)
            ZFile::Delete(server->GetPath("zharborkeep/ZHarborkeep_02_11_setup.bin.md5"));
        manager.reset();
        manager = Start("a");
        manager->model.options.checkOffInstallerMac = true;
        EXPECT_TRUE(manager->offlinePreparation.Start({}));
        EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
        EXPECT_TRUE(dialogs.HasSaid("setup file: ZHarborkeep_02_11_setupmac.zip"));
        EXPECT_EQ(ZFile::Exists(former + ".md5"), hasList);
    }
    EXPECT_NE(Load(former), "the only one");
    EXPECT_TRUE(Start("b", false)->LoadOfflineData(Path("stick")));

    // Who starts it would start what its owner makes of it.
    if (!platform::testing::GiveAway(former.ToUtf8().c_str()))
        GTEST_SKIP() << "needs root";
    SetOnline(true);
    manager = Start("c");
    manager->model.options.checkOffInstallerPC = true;
    EXPECT_TRUE(manager->offlinePreparation.Start({}));
    EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
    EXPECT_TRUE(dialogs.HasSaid("ZHarborkeep_02_11_setup.bin&quot; belongs to 12345"));
}

TEST_F(ManagerTest, ASetupThatIsMissingHoldsUpNoOther)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    OfferSetup("02.11", "ZHarborkeep_02_11_setupmac.zip");
    auto manager = Start("a");
    manager->model.options.checkOffInstallerPC = manager->model.options.checkOffInstallerMac = true;
    EXPECT_TRUE(manager->offlinePreparation.Start({}));
    EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
    EXPECT_TRUE(dialogs.HasSaid("setup file: ZHarborkeep_02_11_setup.bin"));
    EXPECT_TRUE(ZFile::Exists(Path("stick/ZHarborkeep_02_11_setupmac.zip")));
}

// As with a quota, of which the disk doesn't tell.
TEST_F(ManagerTest, AnOfflineAddonThatDoesntFitLeavesNothing)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddData("Common", "17.01", 3'000'000);
    server->Save();
    PrepareOfflineData(false, {});
    auto manager = Start("offline", false);
    EXPECT_TRUE(manager->LoadOfflineData(Path("stick")));
    // The packages are there now, and need no more room.
    Save("stick/Air.zproduct", "small");
    Save("stick/Brass.zproduct", std::string(3'000'000, 'x'));
    for (const bool isFull : {true, false}) {
        std::optional<platform::testing::FullDisk> disk;
        if (isFull)
            disk.emplace(2'000'000);
        EXPECT_TRUE(manager->LoadOfflineData(Path("stick")));
        EXPECT_EQ(ZFile::Exists(Path("offline/Corvinta/Brass.zproduct")), !isFull);
    }
    EXPECT_TRUE(dialogs.HasSaid("Error writing"));
}

TEST_F(ManagerTest, OfflineDataBringsANewerManager)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddAddon("Strings", 1);
    server->Save();
    OfferSetup("02.11", "ZHarborkeep_02_11_setup.bin");
    Save("stick/ZHarborkeep_02_10_setup.bin", "old");
    Save("stick/ZHarborkeep_02_10_setup.bin.md5", "old");
    const ZString notes = Save("stick/How to start ZHarborkeep_02_10_setup.bin.txt", "mine");
    TakeRequests("");
    PrepareOfflineData(true, {});
    EXPECT_EQ(TakeRequests("setup.bin.md5"), "ZHarborkeep_02_11_setup.bin.md5 ");
    EXPECT_FALSE(ZFile::Exists(Path("stick/ZHarborkeep_02_10_setup.bin")));
    EXPECT_FALSE(ZFile::Exists(Path("stick/ZHarborkeep_02_10_setup.bin.md5")));
    EXPECT_TRUE(ZFile::Exists(notes));
    // It needs no list.
    ZFile::Copy(Path("stick/ZHarborkeep_02_11_setup.bin"), Path("stick/ZHarborkeep_99_12_setup.bin"));
    // A window for a removal stays: the new version would have nothing to remove, and end.
    const ZArguments removal({"/uninstall"});
    EXPECT_TRUE(Start("b", false, removal)->LoadOfflineData(Path("stick")));
    EXPECT_EQ(Start("b", false, removal)->model.addons.size(), 1u);
    {
        auto manager = Start("a", false);
        EXPECT_FALSE(manager->LoadOfflineData(Path("stick")));
        EXPECT_TRUE(manager->isReplaced);
        EXPECT_EQ(Load(Path("started")), "/silent\n");
    }
    // The new version goes on with the same folder, once. A silent run only does so where it needs the catalogue.
    EXPECT_TRUE(Start("a", false, removal)->model.rows.empty());
    EXPECT_TRUE(Start("a", false, ZArguments({"/silent"}))->model.rows.empty());
    EXPECT_FALSE(Start("a", false, ZArguments({"/silent", "/uninstall"}))->model.rows.empty());
    ZFile::DeleteFolder(Path("stick"));
    EXPECT_FALSE(Start("a", false)->model.rows.empty());
    EXPECT_EQ(dialogs.said.size(), 1u) << "more than that there is no connection";
}

TEST_F(ManagerTest, ADamagedSetupIsNotStarted)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    PrepareOfflineData(false, {});
    OfferSetup("99.12", "ZHarborkeep_99_12_setup.bin");
    for (const char* ending : {"", ".md5"})
        ZFile::CopyToFolder(
            server->GetPath(ZString("zharborkeep/ZHarborkeep_99_12_setup.bin") + ending), Path("stick"));
    Damage(Path("stick/ZHarborkeep_99_12_setup.bin"));
    auto manager = Start("a", false);
    EXPECT_TRUE(manager->LoadOfflineData(Path("stick")));
    EXPECT_FALSE(manager->isReplaced);
    EXPECT_TRUE(dialogs.HasSaid("MD5 mismatch"));
}

TEST_F(ManagerTest, ACancelledPreparationLeavesNoMarks)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddData("Common", "17.01", 3 << 20);
    server->AddAddon("Strings", 1, 3 << 20);
    server->AddAddon("Drums", 1);
    server->Save();
    OfferSetup("02.11", "ZHarborkeep_02_11_setup.bin");
    auto manager = Start("a");
    manager->model.options.checkOffInstallerPC = true;
    manager->model.Save();
    const std::string packages = Load(Path("a/SettingsPackage.xml"));
    const std::string addons = Load(Path("a/Settings.xml"));
    for (const char* stalled : {"Strings_1.zproduct", "Common_17.01.pkgm", "ZHarborkeep_02_11_setup.bin"}) {
        SCOPED_TRACE(stalled);
        http->AddFault({.path = stalled, .count = 1, .stallAt = 5});
        EXPECT_TRUE(manager->offlinePreparation.Start({"Strings"}));
        EXPECT_TRUE(WaitFor([&] { return !TakeRequests(stalled).empty(); }));
        manager->offlinePreparation.Cancel();
        EXPECT_TRUE(WaitFor([&] { return !manager->offlinePreparation.IsRunning(); }));
        EXPECT_EQ(manager->model.addons[0].GetStatusText(), "");
        manager->model.Save();
        EXPECT_EQ(Load(Path("a/SettingsPackage.xml")), packages);
        EXPECT_EQ(Load(Path("a/Settings.xml")), addons);
    }
    EXPECT_TRUE(InstallPlugin(*manager, "Alpha"));

    manager->model.options.SetOfflineFolder(Path("a"));
    EXPECT_FALSE(manager->offlinePreparation.Start({}));
}

TEST_F(ManagerTest, UpdatesItself)
{
    server->Save();
    const ZString started = Path("started");
    const std::string setup = OfferSetup("99.12", "s_setup.bin");
    const ZString found = GetSystemPath(ZFolder::Downloads) + "/s_setup.bin";
    const struct {
        const char* what;
        const char* version;
        // What lies in the user's folder, and on the server.
        std::string before;
        std::string content;
        bool hasList;
        bool isStarted;
        const char* requests;
    } cases[] = {
        {"new", "99.12", "", setup, true, true, "s_setup.bin "},
        {"found", "99.12", setup, setup, true, true, ""},
        {"found, but something else", "99.12", "#!/bin/sh\nexit 1", setup, true, true, "s_setup.bin "},
        {"no list, and something else is found", "99.12", "#!/bin/sh\nexit 1", setup, false, true, "s_setup.bin "},
        {"no program", "99.12", "", "nothing", true, false, "s_setup.bin "},
        {"fails", "99.12", "", "#!/bin/sh\necho 'The disk is full.' >&2\nexit 1", true, false, "s_setup.bin "},
        {"installs nothing", "99.12", "", "#!/bin/sh\n", true, false, "s_setup.bin "},
        {"no newer version", "02.11.1", "", setup, true, false, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        OfferSetup(c.version, "s_setup.bin");
        Publish("s_setup.bin", c.content);
        if (!c.hasList)
            ZFile::Delete(server->GetPath("zharborkeep/s_setup.bin.md5"));
        for (const ZString& path : {found, started, GetInstalledManager(), GetSystemPath(ZFolder::OwnTemporary)})
            if (ZFile::Exists(path))
                ZFile::DeleteFolder(path);
        if (!c.before.empty()) {
            ZFile::CreatePath(GetDirectory(found));
            ZFileStream file(found, ZFileMode::Create);
            file.Write(c.before.data(), int64_t(c.before.size()));
            file.Close();
        }
        http->TakeRequests();
        auto manager = Start(c.what);
        EXPECT_EQ(manager->isReplaced, c.isStarted);
        EXPECT_EQ(TakeRequests(".bin"), c.requests);
        if (c.isStarted) {
            EXPECT_EQ(Load(started), "/silent\n");
            EXPECT_EQ(Load(found), c.before.empty() ? c.content : c.before);
            EXPECT_EQ(Read(GetSystemPath(ZFolder::OwnTemporary)), "");
        } else {
            // The manager starts all the same.
            EXPECT_FALSE(manager->model.GetCatalogue().addonList.GetAttributes().empty());
            EXPECT_EQ(dialogs.HasSaid("Cannot perform Harborkeep self update"), c.version == std::string("99.12"));
            EXPECT_EQ(dialogs.HasSaid("The disk is full."), c.what == std::string("fails"));
        }
    }
    OfferSetup("99.12", "s_setup.bin");
    http->AddFault({.path = "s_setup.bin", .count = 1, .status = 404});
    EXPECT_EQ(
        Start("not there")->GetStatusText(), "Download error: HTTP response code said error \nsetup file: s_setup.bin");
    EXPECT_TRUE(dialogs.said.empty());
    // Whoever starts the older program again gets the newer one at once.
    OfferSetup("99.12", "s_setup.bin");
    EXPECT_TRUE(Start("a")->isReplaced);
    ZFile::Delete(started);
    EXPECT_TRUE(Start("a")->isReplaced);
    EXPECT_TRUE(dialogs.said.empty());
    EXPECT_FALSE(ZFile::Exists(started));
    // Neither an update that changed nothing nor one that no longer runs locks the user out.
    dialogs.agrees = false;
    for (const char* installed : {platform::ProgramPath().c_str(), "/bin/false"}) {
        SCOPED_TRACE(installed);
        ZFile::Delete(GetInstalledManager());
        std::filesystem::create_symlink(installed, GetInstalledManager().ToUtf8());
        EXPECT_FALSE(Start("a")->isReplaced);
        EXPECT_TRUE(dialogs.HasSaid("Would you like to update now"));
    }

    // Nobody asked for it.
    const ZArguments silent({"/silent"});
    http->TakeRequests();
    EXPECT_FALSE(Start("a", true, silent)->isReplaced);
    EXPECT_EQ(TakeRequests("ZHARBORKEEPDATABASE.xml"), "");
}

TEST_F(ManagerTest, ASetupThatDoesntFitIsntFetched)
{
    constexpr int64_t MB = 1 << 20;
    const char* const name = "ZHarborkeep_99_12_setup.bin";
    const ZString folder = GetSystemPath(ZFolder::OwnTemporary);
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    PrepareOfflineData(false, {});
    Publish(name, OfferSetup("99.12", name) + "exit 0\n" + std::string(2 * MB, 'x'));
    for (const char* ending : {"", ".md5"})
        ZFile::CopyToFolder(server->GetPath(ZFormat("zharborkeep/{0}{1}", name, ending)), Path("stick"));
    const ZString downloads = GetSystemPath(ZFolder::Downloads);
    for (const bool hasRoom : {false, true})
        for (const char* source : {"server", "user's downloads", "stick"}) {
            SCOPED_TRACE(source + std::string(hasRoom ? ", with room" : ", without"));
            const platform::testing::SmallDisk disk(folder.ToUtf8(), SpareRoom + (hasRoom ? 3 : 1) * MB);
            if (!disk.IsMounted())
                GTEST_SKIP() << "needs root";
            for (const ZString& path : {downloads, GetInstalledManager()})
                if (ZFile::Exists(path))
                    ZFile::DeleteFolder(path);
            ZFile::CreatePath(downloads);
            if (source == std::string("user's downloads"))
                ZFile::CopyToFolder(Path("stick/") + name, downloads);
            TakeRequests("");
            const bool isOnline = source != std::string("stick");
            auto manager = Start(ZString(source) + ZString::FromInt(hasRoom), isOnline);
            if (!isOnline)
                manager->LoadOfflineData(Path("stick"));
            EXPECT_EQ(manager->isReplaced, hasRoom);
            EXPECT_EQ(dialogs.HasSaid("There is not enough room in "), !hasRoom) << Join(dialogs.said, u"\n").ToUtf8();
            EXPECT_EQ(TakeRequests(".bin") != "", hasRoom && source == std::string("server"));
            EXPECT_EQ(Read(folder), "");
        }
}

TEST_F(ManagerTest, ASetupIsNotStartedWithoutRoomForItsProgram)
{
    constexpr int64_t MB = 1 << 20;
    const char* const name = "ZHarborkeep_99_12_setup.bin";
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    Publish(name, OfferSetup("99.12", name) + "exit 0\n" + std::string(2 * MB, 'x'));
    const ZString programs = GetSystemPath(ZFolder::Programs);
    ZFile::CreatePath(programs);
    const platform::testing::SmallDisk disk(programs.ToUtf8(), SpareRoom + MB);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    EXPECT_FALSE(Start("home", true)->isReplaced);
    EXPECT_TRUE(dialogs.HasSaid("There is not enough room in ")) << Join(dialogs.said, u"\n").ToUtf8();
}

TEST_F(ManagerTest, TheStartCanBeCancelledWhereverTheServerStalls)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    for (const char* file : {"ConnectionTest.pkgm", "ZHARBORKEEPDATABASE.xml", "Definition.zbx", "PRODUCTSX.xml",
             "ZINSTALLERDATABASE.xml"}) {
        SCOPED_TRACE(file);
        http->AddFault({.path = file, .count = 1, .stallAt = 0});
        http->TakeRequests();
        bool isStalled = false;
        dialogs.onWait = [&](const ZDialogs::Wait& wait) {
            WaitFor([&] { return (isStalled = !TakeRequests(file).empty()) || wait.isOver(); });
            if (isStalled)
                wait.cancel();
        };
        Start("a");
        EXPECT_EQ(started, ZManager::Started::Cancelled);
        EXPECT_TRUE(dialogs.said.empty());
    }
    // Without the newer version of the program, this one starts.
    OfferSetup("99.12", "s_setup.bin");
    http->AddFault({.path = "s_setup.bin", .stallAt = 0});
    dialogs.onWait = [](const ZDialogs::Wait& wait) {
        if (wait.caption.Find(u"Updating now") > 0)
            wait.cancel();
    };
    const auto manager = Start("a");
    EXPECT_TRUE(manager->model.FindRow("Alpha"));
    EXPECT_TRUE(dialogs.said.empty());
    EXPECT_EQ(manager->GetStatusText(), "Waiting...");
}

TEST_F(ManagerTest, RepairsAfterAsking)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    EXPECT_FALSE(Start("a")->installer.Repair());
    EXPECT_TRUE(dialogs.HasSaid("nothing to repair"));
    EXPECT_TRUE(InstallPlugin(*Start("a"), "Alpha"));
    const struct {
        bool isOnline;
        bool hasPackages;
        ZDialogs::Answer answer;
        const char* said;
        bool repairs;
        bool downloads;
    } cases[] = {
        {true, true, ZDialogs::Answer::Cancel, "want to re-download", false, false},
        {true, true, ZDialogs::Answer::No, "want to re-download", true, false},
        {true, true, ZDialogs::Answer::Yes, "want to re-download", true, true},
        {false, true, {}, "finished successfully", true, false},
        {false, false, {}, "load the offline installation data again!", false, false},
        {true, false, {}, "must be re-downloaded", true, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // Damage that changes neither the size nor the time.
        const ZDateTime time = ZDateTime::Parse("2024-01-02 03:04:01");
        ZFile::SetTimes(Save("a/vst/Alpha.so", "Alpha 17.0X"), &time);
        auto manager = Start("a", c.isOnline);
        if (!c.hasPackages)
            manager->installer.DeletePackages();
        EXPECT_EQ(manager->IsEnabled(Commands::Plugins), c.isOnline || c.hasPackages);
        dialogs.answer = c.answer;
        http->TakeRequests();
        EXPECT_EQ(manager->installer.Repair(), c.repairs);
        EXPECT_TRUE(FinishRun(*manager));
        EXPECT_TRUE(dialogs.HasSaid(c.said));
        EXPECT_EQ(Load(Path("a/vst/Alpha.so")) == "Alpha 17.01", c.repairs);
        EXPECT_EQ(TakeRequests(".pkgm").empty(), !c.downloads);
    }
}

TEST_F(ManagerTest, AnUpdateWithoutTheListOfAddonsCanBeRepairedOffline)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    EXPECT_TRUE(InstallPlugin(*Start("a"), "Alpha"));
    server->AddPlugins({"Alpha"}, "17.02");
    server->Save();
    http->AddFault({.path = "PRODUCTSX.xml", .status = 404});
    EXPECT_TRUE(FinishRun(*Start("a")));
    ZFile::Delete(Path("a/vst/Alpha.so"));
    auto manager = Start("a", false);
    EXPECT_TRUE(manager->installer.Repair() && FinishRun(*manager)) << Join(dialogs.said, u"\n").ToUtf8();
    EXPECT_EQ(Read("a/vst"), "Alpha.so=Alpha 17.02");
}

TEST_F(ManagerTest, OfALinkedPackageCacheOnlyTheLinkIsDeleted)
{
    server->Save();
    auto manager = Start("a");
    manager->installer.DeletePackages();
    EXPECT_TRUE(dialogs.HasSaid("Nothing to delete"));
    Save("disk/mine", "m");
    MakeLink("../disk", "a/PKG");
    dialogs.agrees = false;
    manager->installer.DeletePackages();
    EXPECT_TRUE(ZFile::Exists(Path("a/PKG")));
    dialogs.agrees = true;
    manager->installer.DeletePackages();
    EXPECT_FALSE(ZFile::Exists(Path("a/PKG")));
    EXPECT_EQ(Read("disk"), "mine=m");
}

TEST_F(ManagerTest, TellsWhyAClickChangesNothing)
{
    server->AddPlugins({"Alpha", "New"}, "17.01");
    server->definition.GetSubItem("category")
        .FindSubItemWhere("item", "name", "New")
        ->SetAttribute("minkernel", "17.02");
    server->Save();
    auto manager = Start("a");
    for (ZPluginRow& row : manager->model.rows)
        manager->installer.ToggleSelection(row, false);
    EXPECT_EQ(manager->model.GetSelectedCount(), 1);
    EXPECT_TRUE(dialogs.HasSaid("The New plugin is not fully compatible with current version: 17.00.00."));
    EXPECT_FALSE(dialogs.HasSaid("requires minimum"));
    manager->installer.ToggleSelection(*manager->model.FindRow("New"), true);
    EXPECT_TRUE(dialogs.HasSaid("requires minimum version: 17.02."));

    manager->SetFormats({.vst = false});
    EXPECT_FALSE(dialogs.HasSaid("At least one"));
    manager->SetFormats({.vst = false, .vst3 = false});
    EXPECT_TRUE(dialogs.HasSaid("At least one"));
    EXPECT_EQ(manager->model.options.GetFormats(), (ZPluginFormats{.vst = false}));
}

TEST_F(ManagerTest, TellsWhatIsMissing)
{
    server->AddPlugins({"Alpha", "Trial"}, "17.01");
    server->definition.GetSubItem("category").FindSubItemWhere("item", "name", "Trial")->SetAttribute("beta", 1);
    server->AddAddon("Strings", 1);
    server->addons.GetSubItem("item").SetAttribute("minversion", "17.02");
    server->Save();
    // Without the list of its versions the program works all the same.
    http->AddFault({.path = "ZHARBORKEEPDATABASE.xml", .count = 1, .status = 404});
    EXPECT_TRUE(InstallPlugin(*Start("a"), "Alpha"));
    EXPECT_TRUE(dialogs.HasSaid("Could not download Harborkeep version list"));
    http->AddFault({.path = "ZHARBORKEEPDATABASE.xml", .count = 1, .isEmpty = true});
    auto manager = Start("b");
    EXPECT_TRUE(dialogs.HasSaid("list of available Harborkeep versions is corrupt"));

    manager->model.SetVersionIndex(manager->model.FindVersionChoice("Latest"));
    manager->installer.ToggleSelection(*manager->model.FindRow("Trial"), true);
    EXPECT_TRUE(dialogs.HasSaid("This plugin is currently in beta"));
    EXPECT_EQ(manager->model.GetSelectedCount(), 0);
    manager->addons.Switch(manager->model.addons[0]);
    EXPECT_TRUE(dialogs.HasSaid("you need to install at least version 17.02"));
    EXPECT_FALSE(manager->model.addons[0].IsQueued());
    manager->model.options.SetVstFolder({});
    EXPECT_FALSE(InstallPlugin(*manager, "Alpha"));
    EXPECT_TRUE(dialogs.HasSaid("Folder for the 64bit VST plugins cannot be empty"));
    EXPECT_EQ(Read("b/vst3"), "");
    manager->model.options.SetOfflineFolder({});
    EXPECT_FALSE(manager->offlinePreparation.Start({}));
    EXPECT_TRUE(dialogs.HasSaid("No target folder for offline installation data is set"));

    // Of offline data that names no version, the newest fixed one is installed.
    server->AddPlugins({"Alpha", "Trial"}, "17.03");
    server->Save();
    PrepareOfflineData(false, {});
    ZXmlItem database = LoadCatalogueFile(Path("stick"), ZCatalogue::DatabaseFile);
    database.RemoveAttribute("TargetVersion");
    database.SaveToFile(Path("stick/ZINSTALLERDATABASE.zbx"), true);
    Save("stick/ZHarborkeep_99_12_setup.bin", "");
    manager = Start("c", false);
    manager->model.options.checkAutoSelfUpdate = dialogs.agrees = false;
    EXPECT_TRUE(manager->LoadOfflineData(Path("stick")));
    EXPECT_TRUE(dialogs.HasSaid("A new version 99.12 of Harborkeep is available. Would you like to update now?"));
    EXPECT_EQ(manager->model.GetVersionChoice().name, "17.03");
    EXPECT_TRUE(InstallPlugin(*manager, "Alpha"));
    EXPECT_EQ(Read("c/vst"), "Alpha.so=Alpha 17.03");
    ZFile::DeleteFolder(Path("stick/PKG"));
    EXPECT_FALSE(manager->LoadOfflineData(Path("stick")));
    EXPECT_TRUE(dialogs.HasSaid("missing folder with packages"));
}

TEST_F(ManagerTest, ClosingAsksAboutWhatIsGoingOn)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddAddon("Strings", 1);
    server->Save();
    dialogs.agrees = false;
    EXPECT_TRUE(Start("a")->ConfirmClose());
    dialogs.agrees = true;
    const struct {
        std::function<void(ZManager&)> begin;
        const char* question;
        std::vector<Commands> disabled;
    } cases[] = {
        {[](ZManager& m) { m.installer.InstallNamed({}); }, "cancel the whole (un)installation",
            {Commands::Plugins, Commands::DeletePackages, Commands::VersionSwitcher, Commands::PluginSettings,
                Commands::PrepareOffline, Commands::LoadOffline}},
        {[](ZManager& m) { m.offlinePreparation.Start({}); }, "offline installation data is in progress",
            {Commands::Plugins, Commands::DeletePackages, Commands::VersionSwitcher, Commands::Addons,
                Commands::LoadOffline, Commands::OfflineFolder, Commands::OfflineContent}},
        // While addons are fetched, plug-ins can still be installed.
        {[](ZManager& m) { m.offlinePreparation.Start({"Strings"}); }, "offline installation data is in progress",
            {Commands::Addons, Commands::LoadOffline, Commands::OfflineFolder, Commands::OfflineContent}},
        {[&](ZManager& m) { m.addons.InstallFiles({server->GetPath("Addons/Strings_1.zproduct")}); },
            "inconsistent data state", {Commands::LoadOffline}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.question);
        auto manager = Start("a");
        EXPECT_FALSE(manager->IsWorking());
        c.begin(*manager);
        EXPECT_TRUE(manager->IsWorking());
        std::vector<Commands> disabled;
        for (int i = 0; i <= int(Commands::OfflineContent); ++i)
            if (!manager->IsEnabled(Commands(i)))
                disabled.push_back(Commands(i));
        EXPECT_EQ(disabled, c.disabled);
        EXPECT_TRUE(manager->ConfirmClose());
        EXPECT_TRUE(dialogs.HasSaid(c.question));
        const size_t count = dialogs.said.size();
        manager.reset();
        EXPECT_EQ(dialogs.said.size(), count) << "closing shows no further box";
    }
    // Also when the work has ended meanwhile.
    auto manager = Start("a");
    EXPECT_TRUE(manager->installer.InstallNamed({}));
    dialogs.agrees = false;
    dialogs.onQuestion = [&] { EXPECT_TRUE(FinishRun(*manager)); };
    EXPECT_FALSE(manager->ConfirmClose());
}

TEST_F(ManagerTest, AnAddonInterruptedByClosingGoesOnAtTheNextStart)
{
    server->AddAddon("Strings", 1);
    server->Save();
    {
        auto manager = Start("a");
        ZAddon& addon = manager->model.addons[0];
        addon.SetQueued(true);
        manager->progress.SetClosing();
        manager->addons.InstallFiles({server->GetPath("Addons/Strings_1.zproduct")});
        EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
        EXPECT_EQ(Read("samples"), "");
    }
    auto manager = Start("a");
    EXPECT_TRUE(FinishAddons(*manager));
    EXPECT_EQ(Read("samples"), "Strings.wav=Strings 1");
    // Nobody knows what an interrupted removal has left.
    manager->progress.SetClosing();
    manager->addons.Uninstall({"Strings"});
    EXPECT_TRUE(WaitFor([&] { return !manager->addons.IsBusy(); }));
    manager = Start("a");
    EXPECT_FALSE(manager->model.addons[0].IsInstalled());
    EXPECT_EQ(Join(manager->addons.FindInstalled(), u";"), "Strings");
}
