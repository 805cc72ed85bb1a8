#include "install/commands/installer.h"
#include "data/file/room.h"
#include "data/tree/tree_file.h"
#include "install/testing/served_test.h"
#include "install/testing/test_dialogs.h"

namespace {

class InstallerTest : public ServedTest {
protected:
    // The manager from its start to its end, on what is on the disk now.
    struct Session {
        explicit Session(const InstallerTest& test, ZInstallMode howStarted = {.silent = true})
            : mode(howStarted)
            , model(test.Path("manager"))
            , source(ZString::FromUtf8(test.http->GetAddress()))
            , installer(model, {source, worker, dialogs, progress, mode})
        {
            ZFile::CreatePath(model.dataFolder);
            model.options.SetVstFolder(test.Path("vst"));
            model.settings.packages.SetAttribute("VST3CustomPath", test.Path("vst3"));
            model.SetCatalogue({test.server->definition, test.server->addons, test.server->database});
            installer.LookForPlugins();
        }

        ZString Finish()
        {
            ZInstallRun& run = installer.GetRun();
            platform::main_thread::serveUntil([&] { return run.GetKind() == ZInstallRun::Kind::None; });
            return Join(run.GetFailures(), u"\n");
        }
        ZString Install(const ZStringArray& names)
        {
            installer.CheckForUpdates();
            if (ZString error = Finish(); !error.IsEmpty())
                return error;
            installer.InstallNamed(names);
            return Finish();
        }

        ZString ChangeVersion(const ZString& version)
        {
            installer.ChangePluginVersion(model.FindVersionChoice(version));
            return Finish();
        }

        const ZInstallMode mode;
        ZInstallModel model;
        ZServer source;
        TestDialogs dialogs;
        DownloadProgress progress;
        ZWorker worker;
        ZInstaller installer;
    };

    std::string ReadShared() const { return Read(GetSystemPath(ZFolder::UserData) + "/Shared"); }
    void Release(const char* version)
    {
        server->AddData("Common", version);
        server->AddPlugins({"Alpha", "Beta"}, version);
    }
    // What has been fetched, with the lists.
    ZStringArray FindPackages() const
    {
        ZStringArray files = ZFile::GetFileList(Path("manager"), {}, {.recursive = true});
        std::erase_if(files, [](const ZString& file) { return file.Find(u".pkgm") < 0; });
        return files;
    }
    void TakeVstDriveAway()
    {
        const ZString path = Path("manager/Installed/BINEffects_binx64.state");
        ZXmlItem record;
        record.LoadFromFile(path);
        for (ZXmlItem& folder : record.GetSubItem("installed").SubItems("folder"))
            folder.SetAttribute("mount", "/no drive");
        SaveXmlToFile(record, path);
        ZFile::Rename(Path("vst"), Path("away"));
    }
};

}

TEST_F(InstallerTest, APluginOfTheNextBetaDoesNotCountAsInstalled)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->isBeta = true;
    server->AddPlugins({"Alpha", "Gamma"}, "17.02");
    Session session(*this);
    session.ChangeVersion("Latest");
    EXPECT_EQ(session.Install({"Gamma"}), "Version 17.01 has no plugin \"Gamma\".");
    EXPECT_EQ(session.Install({}), "");
    EXPECT_EQ(Read("vst3"), "Alpha.so=Alpha 17.01");
    EXPECT_TRUE(session.model.FindRow("Alpha")->IsInstalled());
    EXPECT_FALSE(session.model.FindRow("Gamma")->IsInstalled());

    // Who goes back to a version without it keeps what he has.
    session.installer.UninstallNamed({});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(session.ChangeVersion("Latest + beta"), "");
    EXPECT_EQ(session.Install({"Gamma"}), "");
    EXPECT_EQ(session.ChangeVersion("Latest"), "");
    EXPECT_EQ(Join(session.installer.GetRun().GetNotes(), u";"), "Version 17.01 has no plugin \"Gamma\".");
    EXPECT_EQ(Read("vst3"), "Gamma.so=Gamma 17.02");
}

TEST_F(InstallerTest, APluginMayHaveAPackageOfItsOwn)
{
    server->AddPlugins({"Alpha"}, "17.01");
    // By its name, and by flags that two share.
    const std::pair<const char*, const char*> packages[] = {{"Gamma", ""}, {"Kits", "drums"}};
    for (const auto& [name, flags] : packages) {
        server->AddData(name, "17.01");
        server->definition.FindSubItemWhere("files", "name", name)->SetAttribute("flags", flags);
    }
    for (const char* name : {"Gamma", "Kick", "Snare"})
        server->definition.GetSubItem("category")
            .GetOrAddSubItemWhere("item", "name", name)
            .SetAttribute("flags", name == std::string_view("Gamma") ? "" : "drums");
    EXPECT_EQ(Session(*this).Install({"Gamma", "Kick", "Snare"}), "");
    EXPECT_EQ(ReadShared(), "Gamma.txt=Gamma 17.01;Kits.txt=Kits 17.01");

    Session session(*this);
    const auto remove = [&](const char* name) {
        session.installer.UninstallNamed({name});
        EXPECT_EQ(session.Finish(), "");
        EXPECT_FALSE(session.model.FindRow(name)->IsInstalled());
        return ReadShared();
    };
    session.installer.CheckForUpdates();
    EXPECT_EQ(remove("Kick"), "Gamma.txt=Gamma 17.01;Kits.txt=Kits 17.01");
    EXPECT_TRUE(session.model.FindRow("Snare")->IsInstalled());
    EXPECT_EQ(remove("Gamma"), "Kits.txt=Kits 17.01");
    {
        // The next one needs the package, too.
        Session change(*this, {});
        change.installer.CheckForUpdates();
        change.model.FindRow("Snare")->SetSelected(false);
        change.model.FindRow("Kick")->SetSelected(true);
        EXPECT_TRUE(change.installer.InstallChange());
        EXPECT_EQ(change.Finish(), "");
        EXPECT_EQ(ReadShared(), "Kits.txt=Kits 17.01");
    }
    // It has left the catalogue.
    server->definition.GetSubItem("category").FindSubItemWhere("item", "name", "Kick")->Remove();
    Session last(*this);
    EXPECT_TRUE(last.model.FindRow("Kick")->IsInstalled());
    EXPECT_FALSE(last.model.FindRow("Alpha")->IsInstalled());
}

TEST_F(InstallerTest, APluginMayMoveToAPackageOfItsOwn)
{
    server->AddPlugins({"Alpha", "Gamma"}, "17.01");
    EXPECT_EQ(Session(*this).Install({}), "");
    server->AddPlugins({"Alpha"}, "17.02");
    server->AddData("Gamma", "17.02");
    server->definition.FindSubItemWhere("files", "name", "Gamma")->SetAttribute("flags", "");
    Session session(*this);
    EXPECT_EQ(session.Install({}), "");
    session.installer.UninstallNamed({"Gamma"});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + ReadShared(), "Alpha.so=Alpha 17.02");
}

TEST_F(InstallerTest, ALongerNameIsAnotherPlugin)
{
    server->AddPlugins({"Verb", "Verb Pro"}, "17.01");
    EXPECT_EQ(Session(*this).Install({"Verb"}), "");
    EXPECT_EQ(Read("vst"), "Verb.so=Verb 17.01");
}

TEST_F(InstallerTest, InstallsOnlyWhatIsNamed)
{
    server->AddData("Common", "17.01");
    server->AddPlugins({"Alpha", "Beta", "Gamma"}, "17.01");
    {
        Session session(*this);
        EXPECT_EQ(session.Install({"beta", "Unknown"}), "");
    }
    EXPECT_EQ(Read("vst"), "Beta.so=Beta 17.01");
    EXPECT_EQ(Read("vst3"), "Beta.so=Beta 17.01");
    EXPECT_EQ(ReadShared(), "Common.txt=Common 17.01");
    {
        Session session(*this);
        EXPECT_EQ(session.Install({"Alpha"}), "");
        EXPECT_TRUE(session.model.FindRow("Beta")->IsInstalled());
    }
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01");

    Session session(*this);
    EXPECT_NE(session.Install({"Unknown"}), "");
}

TEST_F(InstallerTest, UpdatesWhatIsInstalled)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    server->AddPlugins({"Alpha", "Beta"}, "17.02");
    // The new version needs more than the former one.
    server->AddData("Common", "17.02");

    Session session(*this);
    EXPECT_TRUE(session.installer.CheckForUpdates());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + ';' + ReadShared(), "Alpha.so=Alpha 17.02;Common.txt=Common 17.02");
    EXPECT_FALSE(session.installer.CheckForUpdates());
}

TEST_F(InstallerTest, WhatPluginsShareComesBackWithTheNextInstallation)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    for (const char* name : {"Alpha", "Beta"}) {
        ZFile::DeleteFolder(GetSystemPath(ZFolder::UserData) + "/Shared");
        EXPECT_EQ(Session(*this).Install({name}), "");
        EXPECT_EQ(ReadShared(), "Common.txt=Common 17.01");
    }
}

TEST_F(InstallerTest, AHotfixBelowABetaIsInstalledOnce)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    server->isBeta = true;
    Release("17.03");
    server->isBeta = false;
    Release("17.02");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.02");
    EXPECT_FALSE(Session(*this).installer.CheckForUpdates());
}

TEST_F(InstallerTest, LatestFollowsNoBetaOfAPackageThatHasNothingElse)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->isBeta = true;
    server->AddData("Common", "17.02");
    {
        Session session(*this, {});
        EXPECT_EQ(session.ChangeVersion("Latest"), "");
        EXPECT_EQ(session.Install({"Alpha"}), "");
        EXPECT_EQ(ReadShared(), "Common.txt=Common 17.02") << "The plug-ins need it.";
    }
    server->AddData("Common", "17.03");
    Session session(*this, {});
    EXPECT_FALSE(session.installer.CheckForUpdates());
    EXPECT_EQ(session.Install({"Beta"}), "");
    EXPECT_EQ(ReadShared(), "Common.txt=Common 17.02");
    // Offline data may have brought the other one.
    ZFile::CopyToFolder(server->GetPath("Data/Common/Data_Common_17.03.pkgm"), Path("manager/Data/Common"));
    session.installer.ClearOldPackageFiles();
    EXPECT_TRUE(ZFile::Exists(Path("manager/Data/Common/Data_Common_17.02.pkgm")));
    EXPECT_EQ(session.ChangeVersion("Latest + beta"), "");
    EXPECT_EQ(ReadShared(), "Common.txt=Common 17.03");
}

TEST_F(InstallerTest, WhatIsDeselectedDuringAnUpdateStaysDeselected)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({}), "");
    Release("17.02");
    Session session(*this, {});
    EXPECT_TRUE(session.installer.CheckForUpdates());
    session.model.FindRow("Alpha")->SetSelected(false);
    EXPECT_EQ(session.Finish(), "");
    EXPECT_FALSE(session.model.FindRow("Alpha")->IsSelected());
    EXPECT_TRUE(session.model.FindRow("Beta")->IsSelected());
}

TEST_F(InstallerTest, ATileForAllBringsThePresetsOfAll)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->AddData("Presets", "17.01");
    server->definition.FindSubItemWhere("files", "name", "Presets")->SetAttribute("flags", "gbypluginname");
    ZXmlItem& all = server->definition.GetSubItem("category").AddSubItem("item");
    all.SetAttribute("name", "All");
    all.SetAttribute("all", 1);
    all.SetValue("Alpha;Beta");
    for (const auto& [first, second] : {std::pair("Alpha", "All"), {"All", "Alpha"}}) {
        Session session(*this, {});
        EXPECT_EQ(session.Install({first}), "");
        // So that both tiles lack the package.
        ZFile::DeleteFolder(GetSystemPath(ZFolder::UserData) + "/Shared");
        session.model.FindRow(second)->SetSelected(true);
        EXPECT_TRUE(session.installer.InstallChange());
        EXPECT_TRUE(session.model.FindPackage("Data_Presets")->GetRequestedPlugins().empty());
        EXPECT_EQ(session.Finish(), "");
        session.installer.UninstallNamed({});
        EXPECT_EQ(session.Finish(), "");
    }
}

TEST_F(InstallerTest, AVersionThatWasTakenBackIsNoTarget)
{
    Release("17.01");
    const ZXmlItem database = server->database;
    Release("17.02");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    server->database = database;
    ZFile::DeleteFolder(Path("manager/PKG"));
    http->AddFault({.path = "17.02", .status = 404});
    Session session(*this, {});
    EXPECT_FALSE(session.installer.CheckForUpdates());
    session.model.FindRow("Beta")->SetSelected(true);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + ';' + ReadShared(), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01;Common.txt=Common 17.01");
}

TEST_F(InstallerTest, APackageThatTheChosenVersionLacksIsLeftOut)
{
    server->AddPlugins({"Alpha"}, "17.01");
    Release("17.02");
    {
        Session session(*this, {});
        // The installer's present target is newer than the plug-ins will be.
        session.installer.CheckForUpdates();
        EXPECT_EQ(session.ChangeVersion("17.01"), "");
    }
    // Nothing is installed, and the choice is saved all the same.
    const std::string settings = Load(Path("manager/SettingsPackage.xml"));
    EXPECT_NE(settings.find("ZSwitcherPluginVersion=\"17.01\""), std::string::npos);
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    EXPECT_EQ(Read("vst") + ReadShared(), "Alpha.so=Alpha 17.01");
}

TEST_F(InstallerTest, ARemovalTakesThePartsOfFormerVersions)
{
    const auto release = [&](const ZStringArray& files, const char* version) {
        server->AddPlugins(files, version);
        ZXmlItem& category = server->definition.GetSubItem("category");
        category.ClearSubItems();
        category.GetOrAddSubItemWhere("item", "name", "Beta").SetValue(Join(files, u";"));
        return Session(*this).Install({});
    };
    EXPECT_EQ(release({"Beta", "BetaMono"}, "17.01"), "");
    EXPECT_EQ(release({"BetaNew"}, "17.02"), "");
    EXPECT_EQ(release({"Brandnew"}, "17.03"), "");
    Session session(*this);
    session.installer.UninstallNamed({"Beta"});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + Read("vst3"), "");
}

TEST_F(InstallerTest, UninstallsTheNamedAndLeavesOtherFilesAlone)
{
    server->AddData("Kernel", "17.01");
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha", "Beta"}), "");
    ZFile::Copy(Path("vst/Alpha.so"), Path("vst/Foreign.so"));

    Session session(*this);
    session.installer.UninstallNamed({"Alpha"});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Beta.so=Beta 17.01;Foreign.so=Alpha 17.01");
    EXPECT_TRUE(session.model.FindPackage(session.model.FindBinaries())->IsInstalled());

    session.installer.UninstallNamed({});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Foreign.so=Alpha 17.01");
    EXPECT_EQ(Read("vst3"), "");
    EXPECT_FALSE(session.model.FindPackage(session.model.FindBinaries())->IsInstalled());
    EXPECT_EQ(session.model.options.installedVersion, "17");

    EXPECT_EQ(session.Install({"Beta"}), "");
    EXPECT_EQ(session.model.options.installedVersion, "17.01");
}

TEST_F(InstallerTest, ChangesTheDiskToTheSelection)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    Session session(*this, {});
    session.installer.CheckForUpdates();
    EXPECT_FALSE(session.installer.InstallChange());
    session.model.options.SetFormats({.vst3 = false});

    session.model.FindRow("Alpha")->SetSelected(true);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01");
    EXPECT_EQ(Read("vst3"), "");
    // There is no kernel.
    EXPECT_EQ(session.model.options.installedVersion, "17.01");
    EXPECT_FALSE(session.installer.InstallChange());

    // A format that is switched on arrives for what is there.
    session.model.options.SetFormats({.vst3 = true});
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst3"), "Alpha.so=Alpha 17.01");

    session.model.FindRow("Alpha")->SetSelected(false);
    session.model.FindRow("Beta")->SetSelected(true);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Beta.so=Beta 17.01");

    // A repair brings back what is missing.
    ZFile::Delete(Path("vst/Beta.so"));
    const ZString fontCache = GetDataPath_File_User("SystemFonts11.cache");
    ZFileStream(fontCache, ZFileMode::Create).Close();
    EXPECT_TRUE(session.installer.InstallChange(true, true));
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Beta.so=Beta 17.01");
    EXPECT_FALSE(ZFile::Exists(fontCache));

    // Nothing selected: everything goes.
    session.model.FindRow("Beta")->SetSelected(false);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + Read("vst3"), "");
}

TEST_F(InstallerTest, WhatIsInstalledFollowsTheSettingsOfFormerSessions)
{
    Release("17.01");
    Release("17.02");
    const auto change = [&](const char* vstFolder) {
        Session session(*this, {});
        session.model.options.SetVstFolder(Path(vstFolder));
        session.installer.CheckForUpdates();
        session.model.FindRow("Alpha")->SetSelected(true);
        EXPECT_TRUE(session.installer.InstallChange());
        EXPECT_EQ(session.Finish(), "");
        EXPECT_FALSE(session.installer.InstallChange());
        EXPECT_TRUE(session.dialogs.HasSaid("All selected plugins are installed correctly."));
    };
    const auto setFormats = [&](const ZPluginFormats& formats) {
        Session session(*this, {});
        session.model.options.SetFormats(formats);
        session.model.Save();
    };
    setFormats({.vst = false});
    change("vst");
    {
        // The window closes before the other version is there.
        Session session(*this, {});
        EXPECT_TRUE(session.installer.ChangePluginVersion(session.model.FindVersionChoice("17.01")));
        session.installer.GetRun().Cancel();
        EXPECT_NE(session.Finish(), "");
    }
    EXPECT_EQ(Read("vst3") + Read("vst"), "Alpha.so=Alpha 17.02");
    change("vst");
    EXPECT_EQ(Read("vst3") + Read("vst"), "Alpha.so=Alpha 17.01");
    setFormats({});
    change("vst");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01");
    change("other");
    EXPECT_EQ(Read("other"), "Alpha.so=Alpha 17.01");
}

TEST_F(InstallerTest, AFailedRunLeavesTheInstalledVersionWorking)
{
    server->AddData("Common", "17.01");
    server->AddPlugins({"Alpha"}, "17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    server->AddData("Common", "17.02");
    server->AddPlugins({"Alpha"}, "17.02");
    // The shared file can't be replaced.
    const ZString shared = GetSystemPath(ZFolder::UserData) + "/Shared/Common.txt";
    PutPipe(shared);
    {
        Session session(*this);
        EXPECT_NE(session.Install({"Alpha"}), "");
        // Silent runs print the failures last.
        EXPECT_EQ(session.installer.GetRun().GetFailures().back(), ZInstallRun::UpdateAdvice);
        EXPECT_TRUE(session.model.FindRow("Alpha")->IsInstalled());
    }
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01");

    // The next run finds the update again.
    ZFile::Delete(shared);
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.02");
    EXPECT_EQ(ReadShared(), "Common.txt=Common 17.02");
}

TEST_F(InstallerTest, TheShownVersionIsThatOfThePlugins)
{
    const auto update = [&](const char* version, bool hasNewPlugins) {
        server->AddData("Kernel", version);
        if (hasNewPlugins)
            server->AddPlugins({"Alpha", "Beta"}, version);
        Session session(*this);
        const bool isInstalled = session.Install({"Alpha", "Beta"}).IsEmpty();
        return std::pair(isInstalled, session.model.options.installedVersion);
    };
    EXPECT_EQ(update("17.01", true), std::pair(true, ZString("17.01")));
    // The plug-ins have not changed since.
    EXPECT_EQ(update("17.02", false), std::pair(true, ZString("17.02")));
    // The kernel is installed, and then a file is in the way of a plug-in.
    ZFile::DeleteFolder(Path("vst3"));
    Save("vst3", "");
    EXPECT_EQ(update("17.03", true), std::pair(false, ZString("17.02")));
    ZFile::Delete(Path("vst3"));
    {
        Session session(*this);
        session.installer.UninstallNamed({"Beta"});
        EXPECT_EQ(session.Finish(), "");
        EXPECT_EQ(session.model.options.installedVersion, "17.02");
    }
    {
        // The user doesn't want the update now, but another plug-in.
        Session session(*this, {});
        session.model.options.checkAutoPkgUpdate = false;
        session.dialogs.agrees = false;
        EXPECT_FALSE(session.installer.CheckForUpdates());
        session.model.FindRow("Beta")->SetSelected(true);
        EXPECT_TRUE(session.installer.InstallChange());
        EXPECT_EQ(session.Finish(), "");
        EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01");
        EXPECT_EQ(session.model.options.installedVersion, "17.02");
    }
    EXPECT_EQ(update("17.03", true), std::pair(true, ZString("17.03")));
    ZFile::Delete(Path("manager/SettingsPackage.xml"));
    EXPECT_EQ(Session(*this).model.options.installedVersion, "17.03");
    // A second beta may have another kernel alone.
    server->isBeta = true;
    for (const auto& [version, hasNewPlugins] : {std::pair("17.04", true), {"17.05", false}}) {
        server->AddData("Kernel", version);
        if (hasNewPlugins)
            server->AddPlugins({"Alpha", "Beta"}, version);
        Session session(*this);
        session.ChangeVersion("Latest + beta");
        EXPECT_EQ(session.Install({"Alpha"}), "");
        EXPECT_EQ(session.model.options.installedVersion, version);
    }
}

TEST_F(InstallerTest, TheUserSeesWhyADownloadFailsAndCanEndIt)
{
    server->AddPlugins({"Alpha"}, "17.01");
    http->AddFault({.path = ".pkgm", .status = 404});
    Session session(*this, {});
    session.installer.CheckForUpdates();
    ASSERT_TRUE(session.installer.InstallNamed({"Alpha"}));
    platform::main_thread::serveUntil(
        [&] { return session.progress.GetStatus().text.EndsWith(u"tried again: HTTP response code said error"); });
    session.installer.GetRun().Cancel();
    EXPECT_EQ(session.Finish(), "Install/change of selected plugins has been cancelled.");

    http->ClearFaults();
    EXPECT_EQ(session.Install({"Alpha"}), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01");
}

TEST_F(InstallerTest, WhatAFailedInstallationLeftCanBeRemoved)
{
    server->AddPlugins({"Alpha"}, "17.01");
    // A file is in the way of the second folder.
    Save("vst3", "");
    Session session(*this);
    EXPECT_NE(session.Install({"Alpha"}), "");
    EXPECT_FALSE(session.model.FindRow("Alpha")->IsInstalled());
    ZFile::Delete(Path("vst3"));
    // As if it had been killed between the two.
    const ZDateTime time = ZDateTime::Parse("2024-01-02 03:04:01");
    ZFile::SetTimes(Save("vst/Alpha.so", "Alpha 17.01"), &time);
    session.installer.UninstallNamed({});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "");
}

TEST_F(InstallerTest, APluginWithoutItsPackageIsAFailure)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddData("Common", "17.01");
    struct {
        const char* what;
        const char* folder;
    } cases[] = {
        {"no package in the definition", "BINEffects/binx64"},
        {"no version of a package that the plug-in needs", "Data/Common"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        ZXmlItem& files = *server->definition.FindSubItemWhere("files", "path", c.folder);
        files.SetAttribute("path", "Misspelled");
        Session session(*this);
        EXPECT_NE(session.Install({"Alpha"}), "");
        files.SetAttribute("path", c.folder);
    }
}

TEST_F(InstallerTest, ACatalogueCantLeadOutOfTheDataFolder)
{
    server->AddPlugins({"Alpha"}, "17.01");
    const struct {
        ZString path;
        const char* version;
    } cases[] = {
        {"../outside", "1"},
        {"a\\..\\..\\outside", "1"},
        {Path("outside"), "1"},
        {"", "1"},
        {"a", "/../../../outside/1"},
    };
    ZXmlItem& files = server->definition.AddSubItem("files");
    files.SetAttribute("flags", "global");
    ZXmlItem& versions = server->database.AddSubItem("packages");
    ZXmlItem& version = versions.AddSubItem(*server->database.GetSubItem("packages").begin());
    for (const auto& c : cases) {
        SCOPED_TRACE(c.path.ToUtf8());
        files.SetAttribute("path", c.path);
        versions.SetAttribute("name", GetPackageName(files));
        version.SetAttribute("version", c.version);
        // The victim looks like the file of a former version.
        const ZString victim = Save("outside/" + GetPackageName(files) + "_0.pkgm", "mine");
        Session session(*this);
        EXPECT_GE(session.Install({"Alpha"}).Find(u"is not allowed"), 0);
        session.installer.ClearOldPackageFiles();
        EXPECT_TRUE(ZFile::Exists(victim));
    }
    EXPECT_TRUE(http->TakeRequests().empty());
}

TEST_F(InstallerTest, ChoosesThePackagesOfAPlugin)
{
    const struct {
        const char* name;
        const char* flags;
        // The attribute that Alpha has, with the value "1".
        const char* attribute;
        bool isCloud;
        bool isInstalled;
    } cases[] = {
        {"Common", "uglobal", "x", false, true},
        {"REDIST", "global", "x", true, false},
        {"Presets", "gbypluginname", "x", false, true},
        {"Instruments", "msfoptional", "x", false, true},
        {"Instruments", "msfoptional", "x", true, false},
        {"Impulses", "1", "flags", false, true},
        {"Impulses", "1", "x", false, false},
        {"SoundsOfALPHA", "1", "x", false, true},
        {"Impulses", "1", "all", false, true},
        {"ThrumwellKits", "1", "all", false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        server = std::make_unique<ServerTree>(Path("server"));
        server->AddPlugins({"Alpha"}, "17.01");
        server->AddData(c.name, "17.01");
        server->definition.FindSubItemWhere("files", "name", c.name)->SetAttribute("flags", c.flags);
        server->definition.GetSubItem("category").begin()->SetAttribute(c.attribute, "1");
        Session session(*this, {.silent = true, .cloud = c.isCloud});
        EXPECT_EQ(session.Install({"Alpha"}), "");
        EXPECT_EQ(session.model.packages[1].IsInstalled(), c.isInstalled);
        ZFile::DeleteFolder(Path("manager"));
    }
}

TEST_F(InstallerTest, GoesToTheVersionThatTheUserChooses)
{
    Release("17.01");
    Release("17.02");
    server->isBeta = true;
    Release("17.03");
    Session session(*this, {});
    // With nothing installed it is only a choice.
    EXPECT_EQ(session.ChangeVersion("17.01"), "");
    EXPECT_EQ(session.Install({"Alpha"}), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01");
    session.dialogs.agrees = false;
    EXPECT_EQ(session.ChangeVersion("Latest"), "");
    EXPECT_EQ(session.model.GetVersionChoice().name, "17.01");

    session.dialogs.agrees = true;
    for (const auto& [choice, version] :
        {std::pair{"Latest + beta", "17.03"}, {"Latest", "17.02"}, {"17.01", "17.01"}}) {
        EXPECT_EQ(session.ChangeVersion(choice), "");
        EXPECT_EQ(Read("vst") + ';' + ReadShared(),
            std::string("Alpha.so=Alpha ") + version + ";Common.txt=Common " + version);
    }
}

TEST_F(InstallerTest, SilentRunsDontGoBackToAFixedVersion)
{
    Release("17.01");
    Release("17.02");
    Save("manager/SettingsPackage.xml", R"(<s ZSwitcherPluginVersion="17.01"/>)");
    for (const char* version : {"17.01", "17.02", "17.02"}) {
        Session session(*this);
        EXPECT_EQ(session.Install({"Alpha"}), "");
        EXPECT_EQ(Read("vst"), std::string("Alpha.so=Alpha ") + version);
        // What it has fetched serves the next one, and nothing else stays.
        session.installer.ClearOldPackageFiles();
        ZStringArray packages = FindPackages();
        EXPECT_EQ(packages.size(), 4u);
        for (const ZString& package : packages)
            EXPECT_GE(package.Find(ZString(version)), 0) << package.ToUtf8();
    }
    // Nor does a repair without a connection, with what a change of the version has begun.
    {
        const ZString package = Path("manager/PKG/BINEffects/binx64/BINEffects_binx64_");
        Save(package + "17.01.pkgm", "begun");
        ZFile::Copy(package + "17.02.pkgm.md5", package + "17.01.pkgm.md5");
        Session session(*this, {.offline = true});
        EXPECT_FALSE(session.installer.CheckForUpdates());
        EXPECT_TRUE(session.installer.Repair());
        EXPECT_EQ(session.Finish(), "");
        EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.02");
    }
    // What removed plug-ins have left doesn't count as installed.
    {
        Session session(*this);
        session.installer.UninstallNamed({});
        EXPECT_EQ(session.Finish(), "");
    }
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    EXPECT_EQ(Read("vst") + ';' + ReadShared(), "Alpha.so=Alpha 17.01;Common.txt=Common 17.01");
}

TEST_F(InstallerTest, TheStartWaitsForASlowDriveOnlyBeforeAnUpdate)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    Release("17.02");
    for (const bool isFixed : {true, false}) {
        if (isFixed)
            Save("manager/SettingsPackage.xml", R"(<s ZSwitcherPluginVersion="17.01"/>)");
        else
            ZFile::Delete(Path("manager/SettingsPackage.xml"));
        Session session(*this, {});
        bool hasWaited = false;
        session.dialogs.onWait = [&](const auto&) { hasWaited = true; };
        EXPECT_EQ(session.installer.CheckForUpdates(), !isFixed);
        EXPECT_EQ(hasWaited, !isFixed);
        EXPECT_EQ(session.Finish(), "");
    }
}

TEST_F(InstallerTest, AnUnfinishedUpdateLeavesNoMixtureOfVersions)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    auto cancelUpdate = [](Session& session) {
        EXPECT_TRUE(session.installer.CheckForUpdates());
        session.installer.GetRun().Cancel();
        EXPECT_NE(session.Finish(), "");
    };
    // Another plug-in brings the first one along.
    Release("17.02");
    {
        Session session(*this, {});
        cancelUpdate(session);
        session.model.FindRow("Beta")->SetSelected(true);
        EXPECT_TRUE(session.installer.InstallChange());
        EXPECT_EQ(session.Finish(), "");
        EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.02;Beta.so=Beta 17.02");
    }
    // So does a removal.
    Release("17.03");
    Session session(*this, {});
    cancelUpdate(session);
    session.model.FindRow("Beta")->SetSelected(false);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + ';' + ReadShared(), "Alpha.so=Alpha 17.03;Common.txt=Common 17.03");
    EXPECT_FALSE(session.installer.CheckForUpdates());
}

TEST_F(InstallerTest, OfflineNothingWaitsForAMissingPackage)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    server->AddPlugins({"Alpha", "Beta"}, "17.02");
    Session session(*this, {.offline = true});
    EXPECT_FALSE(session.installer.CheckForUpdates());
    // Nor for the rest of an update that was broken off.
    const ZString package = "PKG/BINEffects/binx64/BINEffects_binx64_17.02.pkgm";
    const std::string content = Load(server->GetPath(package));
    Save("manager/" + package, content.substr(0, content.size() / 2));
    ZFile::CopyToFolder(server->GetPath(package + ".md5"), GetDirectory(Path("manager/" + package)));
    EXPECT_FALSE(session.installer.CheckForUpdates());
    EXPECT_EQ(Join(session.dialogs.said, u"\n"), "");
    // The version that is there still serves.
    session.model.FindRow("Beta")->SetSelected(true);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01");
    ZFile::DeleteFolder(Path("manager/PKG"));
    EXPECT_FALSE(session.installer.InstallChange(true));
    EXPECT_TRUE(session.dialogs.HasSaid("17.01.pkgm is not present in offline installation data"));
}

TEST_F(InstallerTest, OfflineADamagedPackageEndsTheRun)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    const char* package = "manager/PKG/BINEffects/binx64/BINEffects_binx64_17.01.pkgm";
    const std::string content = Load(Path(package));
    Save(package, content.substr(0, content.size() / 2));
    http->TakeRequests();
    Session session(*this, {.offline = true});
    session.installer.CheckForUpdates();
    session.model.FindRow("Beta")->SetSelected(true);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "Package BINEffects_binx64_17.01.pkgm is not present in offline installation data.");
    EXPECT_TRUE(ZFile::Exists(Path(package) + ".md5"));
    EXPECT_TRUE(http->TakeRequests().empty());
    EXPECT_FALSE(session.model.FindPackage(session.model.FindBinaries())->IsRequested());
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01");
}

TEST_F(InstallerTest, UninstallsAllAfterAsking)
{
    Release("17.01");
    Session session(*this, {});
    EXPECT_FALSE(session.installer.UninstallAll());
    EXPECT_TRUE(session.dialogs.HasSaid("Nothing to uninstall"));
    EXPECT_EQ(session.Install({}), "");
    Save(ZFile::RelativePath(GetSystemPath(ZFolder::UserData), m_folder) + "/Shared/mine.txt", "mine");
    session.dialogs.agrees = false;
    EXPECT_FALSE(session.installer.UninstallAll());
    session.dialogs.agrees = true;
    EXPECT_TRUE(session.installer.UninstallAll());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + Read("vst3") + ReadShared(), "mine.txt=mine");
    EXPECT_TRUE(std::ranges::none_of(session.model.packages, &ZInstallerPackage::IsInstalled));
    EXPECT_EQ(session.model.GetSelectedCount(), 0);
}

TEST_F(InstallerTest, WhatSomebodyHasDeletedWithItsRecordsIsNotInstalled)
{
    Release("17.01");
    Session session(*this, {});
    EXPECT_EQ(session.Install({}), "");
    for (const char* folder : {"vst", "vst3", "manager/Installed"})
        ZFile::DeleteFolder(Path(folder));
    session.dialogs.said.clear();
    EXPECT_FALSE(session.installer.UninstallAll());
    EXPECT_EQ(Join(session.dialogs.said, u"\n"), "");
    EXPECT_FALSE(session.model.IsAnyRowInstalled());
    EXPECT_TRUE(std::ranges::none_of(session.model.packages, &ZInstallerPackage::IsInstalled));
    EXPECT_FALSE(session.installer.UninstallAll());
    EXPECT_TRUE(session.dialogs.HasSaid("Nothing to uninstall"));
}

TEST_F(InstallerTest, APluginThatLeftTheCatalogueCanStillBeRemoved)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({}), "");
    server->definition.GetSubItem("category").begin()->Remove();
    Session session(*this);
    EXPECT_NE(session.Install({"Alpha"}), "");
    session.installer.UninstallNamed({});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "");
}

TEST_F(InstallerTest, APluginThatLeftTheCatalogueBringsNoSuccessor)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    EXPECT_EQ(Session(*this).Install({}), "");
    server->definition.ClearSubItems();
    server->AddPlugins({"Alpha2", "Beta"}, "17.02");
    EXPECT_EQ(Session(*this).Install({"Beta"}), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.02");

    Session session(*this);
    session.installer.UninstallNamed({"Beta"});
    EXPECT_EQ(session.Finish(), "");
    server->AddPlugins({"Alpha2", "Beta"}, "17.03");
    EXPECT_FALSE(Session(*this).installer.CheckForUpdates());
}

TEST_F(InstallerTest, ARemovalNeedsNoListOfVersions)
{
    server->AddData("Kernel", "17.01");
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->definition.GetSubItem("category").begin()->SetAttribute("minkernel", "17.01");
    EXPECT_EQ(Session(*this).Install({}), "");
    server->database = ZXmlItem();
    Session session(*this, {});
    session.installer.ToggleSelection(*session.model.FindRow("Alpha"), false);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Beta.so=Beta 17.01");
    EXPECT_EQ(session.model.options.installedVersion, "17.01");
}

TEST_F(InstallerTest, WithoutTheListOfPackagesNothingIsCorrectOrChanged)
{
    Release("17.01");
    Release("17.02");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    ZFile::Delete(Path("vst/Alpha.so"));
    for (ZXmlItem* missing : {&server->definition, &server->database}) {
        const ZXmlItem kept = std::exchange(*missing, {});
        Session session(*this, {});
        for (const bool repair : {false, true}) {
            session.dialogs.said.clear();
            EXPECT_FALSE(session.installer.InstallChange(repair));
            EXPECT_EQ(Join(session.dialogs.said, u"\n"), "The catalogue has no package with the plugins.");
        }
        const int32_t version = session.model.GetVersionIndex();
        EXPECT_FALSE(session.installer.ChangePluginVersion(0));
        EXPECT_EQ(session.model.GetVersionIndex(), version);
        *missing = kept;
    }
}

TEST_F(InstallerTest, TheRecordsAreEnoughForARemoval)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({}), "");
    server->definition.ClearSubItems();
    Session session(*this);
    EXPECT_TRUE(session.installer.UninstallNamed({"Alpha"}));
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(session.progress.GetStatus().text, "Uninstallation of selected plugins finished successfully.");
    EXPECT_EQ(Read("vst") + Read("vst3"), "Beta.so=Beta 17.01Beta.so=Beta 17.01");
    EXPECT_TRUE(session.installer.UninstallAll());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(session.progress.GetStatus().text, "Uninstallation of all plugins finished successfully.");
    EXPECT_EQ(Read("vst") + Read("vst3") + ReadShared(), "");
}

TEST_F(InstallerTest, ClearsOnlyFormerPackageFiles)
{
    server->AddPlugins({"Alpha"}, "17.02");
    Session session(*this);
    EXPECT_EQ(session.Install({"Alpha"}), "");
    const ZString folder = Path("manager/PKG/BINEffects/binx64/");
    const ZString current = folder + "BINEffects_binx64_17.02.pkgm";
    for (const char* name : {"BINEffects_binx64_17.01.pkgm", "BINEffects_binx64_17.01.pkgm.md5", "notes.txt"})
        ZFile::Copy(current, folder + name);
    const auto clear = [&](ZInstaller& installer) {
        installer.ClearOldPackageFiles();
        return Join(ZFile::GetFileList(folder, folder, {}), u";");
    };
    const ZString installed = "BINEffects_binx64_17.02.pkgm;BINEffects_binx64_17.02.pkgm.md5;";
    EXPECT_EQ(clear(session.installer), installed + "notes.txt");

    // After an update that has failed without a connection, a download goes on, and loaded offline data stays.
    server->AddPlugins({"Alpha"}, "17.03");
    const ZString next = Save("manager/PKG/BINEffects/binx64/BINEffects_binx64_17.03.pkgm", "begun");
    Session offline(*this, {.offline = true});
    EXPECT_FALSE(offline.installer.CheckForUpdates());
    EXPECT_EQ(clear(offline.installer), installed + "BINEffects_binx64_17.03.pkgm;notes.txt");
    ZFile::Copy(server->GetPath("PKG/BINEffects/binx64/BINEffects_binx64_17.03.pkgm"), next);
    EXPECT_EQ(clear(offline.installer), installed + "BINEffects_binx64_17.03.pkgm;notes.txt");
}

TEST_F(InstallerTest, WhatANewerVersionLacksCanStillBeRemoved)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({}), "");
    server->definition.ClearSubItems();
    server->AddPlugins({"Alpha"}, "17.02");
    Session session(*this, {});
    EXPECT_EQ(session.Install({}), "");
    session.installer.UninstallNamed({"Beta"});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.02");
    // So can a whole package.
    EXPECT_TRUE(session.installer.UninstallAll());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + Read("vst3") + ReadShared(), "");
    EXPECT_FALSE(session.installer.UninstallAll());
}

TEST_F(InstallerTest, ARemovalVisitsEveryFolderAndFormat)
{
    Release("17.01");
    Session session(*this, {});
    EXPECT_EQ(session.Install({}), "");
    session.model.options.SetVstFolder(Path("other"));
    EXPECT_EQ(session.Install({}), "");
    session.model.options.SetFormats({.vst = false});
    session.model.FindRow("Beta")->SetSelected(false);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "");
    for (const char* folder : {"other", "vst3"})
        EXPECT_EQ(Read(folder), "Alpha.so=Alpha 17.01") << folder;
}

TEST_F(InstallerTest, WhatIsRemovedOnlyWithinReachDoesntComeBack)
{
    Release("17.01");
    Session session(*this, {});
    EXPECT_EQ(session.Install({}), "");
    // On a drive that is away.
    ZFile::Rename(Path("vst"), Path("away"));
    MakeLink("drive", "vst");
    session.model.SelectNone();
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_GE(session.Finish().Find(u"still there: Alpha.so, Beta.so."), 0);
    EXPECT_EQ(session.installer.GetRun().GetFiles(&ZPackageResult::removed).size(), 2u);
    EXPECT_FALSE(session.model.IsAnyRowInstalled());
    session.model.options.SetVstFolder(Path("new"));
    session.model.FindRow("Beta")->SetSelected(true);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    for (const char* folder : {"new", "vst3"})
        EXPECT_EQ(Read(folder), "Beta.so=Beta 17.01");
}

TEST_F(InstallerTest, ACopyThatWasOutOfReachGoesWhenItsFolderIsBack)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    TakeVstDriveAway();
    const auto change = [this](bool isTold = false) {
        Session session(*this, {});
        session.model.options.SetVstFolder(Path("other"));
        EXPECT_FALSE(session.installer.CheckForUpdates());
        const bool hasStarted = session.installer.InstallChange();
        EXPECT_EQ(session.Finish(), "");
        EXPECT_EQ(session.dialogs.HasSaid("then removes the former copies there"), isTold);
        return hasStarted;
    };
    EXPECT_TRUE(change(true));
    EXPECT_FALSE(change());
    ZFile::Rename(Path("away"), Path("vst"));
    EXPECT_TRUE(change());
    EXPECT_EQ(Read("other") + ';' + Read("vst"), "Alpha.so=Alpha 17.01;");
    EXPECT_FALSE(change());
}

TEST_F(InstallerTest, WithoutTheVstDriveTheRestIsRemovedAndNothingTakesItsPlace)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({}), "");
    TakeVstDriveAway();

    Session session(*this, {});
    EXPECT_FALSE(session.installer.CheckForUpdates());
    session.model.FindRow("Beta")->SetSelected(false);
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_GE(session.Finish().Find(u"still there: Beta.so."), 0);
    EXPECT_TRUE(session.dialogs.HasSaid("Or choose another folder for VST plugins in Settings."));
    EXPECT_EQ(Read("vst3"), "Alpha.so=Alpha 17.01");

    Release("17.02");
    Session update(*this, {});
    EXPECT_FALSE(update.installer.CheckForUpdates());
    EXPECT_GE(update.Finish().Find(Path("vst") + "\" can't be reached"), 0);
    EXPECT_EQ(Read("vst3") + ';' + ReadShared(), "Alpha.so=Alpha 17.01;Common.txt=Common 17.01");
    EXPECT_FALSE(ZFile::Exists(Path("vst")));
}

TEST_F(InstallerTest, WhatCantBeDeletedStaysInstalledAndUnselected)
{
    ZFile::CreatePath(Path("vst"));
    platform::testing::SmallDisk disk(Path("vst").ToUtf8(), 64 << 20);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    Release("17.01");
    Session session(*this, {});
    EXPECT_EQ(session.Install({}), "");
    disk.MakeReadOnly();
    session.model.SelectNone();
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_GE(session.Finish().Find(u"Alpha.so"), 0);
    EXPECT_EQ(Read("vst3"), "");
    EXPECT_TRUE(session.model.FindRow("Alpha")->IsInstalled());
    EXPECT_EQ(session.model.GetSelectedCount(), 0);
}

TEST_F(InstallerTest, AnUpdateThatDoesntFitIsntBegun)
{
    constexpr int64_t MB = 1 << 20;
    ZFile::CreatePath(Path("manager"));
    const platform::testing::SmallDisk disk(Path("manager").ToUtf8(), SpareRoom + 4 * MB);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    const auto release = [&](const char* version, int64_t size) {
        for (const char* name : {"Common", "More"})
            server->AddData(name, version, size);
        server->AddPlugins({"Alpha"}, version);
    };
    release("17.01", 100'000);
    EXPECT_EQ(Session(*this, {}).Install({}), "");
    Save("manager/PKG/Other.pkgm", std::string(MB, 'x'));
    const ZStringArray former = FindPackages();

    // Each of them would fit.
    release("17.02", 2 * MB);
    http->TakeRequests();
    Session session(*this, {});
    EXPECT_TRUE(session.installer.CheckForUpdates());
    EXPECT_GE(session.Finish().Find(u"for the installation packages: "), 0);
    for (const auto& request : http->TakeRequests())
        EXPECT_FALSE(request.path.ends_with(".pkgm"));
    EXPECT_EQ(FindPackages(), former);
    EXPECT_EQ(Read("vst3"), "Alpha.so=Alpha 17.01");
}

TEST_F(InstallerTest, PackagesStayWhenAnotherDiskIsFull)
{
    ZFile::CreatePath(Path("vst3"));
    const platform::testing::SmallDisk disk(Path("vst3").ToUtf8(), 1 << 20);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    server->AddPlugins({"Alpha"}, "17.01");
    for (const bool isFetched : {false, true}) {
        http->TakeRequests();
        EXPECT_GE(Session(*this).Install({}).Find(u"for the new files"), 0);
        const bool fetches = std::ranges::any_of(
            http->TakeRequests(), [](const auto& request) { return request.path.ends_with(".pkgm"); });
        EXPECT_EQ(fetches, !isFetched);
    }
}

// As with a quota, of which the disk doesn't tell.
TEST_F(InstallerTest, AFullDiskEndsTheRun)
{
    Release("17.01");
    EXPECT_EQ(Session(*this, {}).Install({}), "");
    const ZStringArray former = FindPackages();
    server->AddData("Common", "17.02");
    server->AddData("More", "17.02", 3'000'000);
    server->AddPlugins({"Alpha", "Beta"}, "17.02");
    for (const bool isFull : {true, false}) {
        Session session(*this, {});
        std::optional<platform::testing::FullDisk> disk;
        if (isFull)
            disk.emplace(1'500'000);
        EXPECT_TRUE(session.installer.CheckForUpdates());
        const ZString failures = session.Finish();
        EXPECT_EQ(
            failures.StartsWith(u"The download of Data_More, which takes 2 MB, has failed. Error writing"), isFull)
            << failures.ToUtf8();
        if (!isFull)
            continue;
        const ZStringArray packages = FindPackages();
        EXPECT_TRUE(std::ranges::includes(packages, former));
        EXPECT_EQ(Join(packages, u" ").Find(u"Data_More_17.02"), -1);
    }
    EXPECT_EQ(Read("vst3"), "Alpha.so=Alpha 17.02;Beta.so=Beta 17.02");
}

TEST_F(InstallerTest, AnotherVersionOfAnotherUsersIsNamedWhenNothingIsLeftToDo)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    Release("17.01");
    Session session(*this, {});
    EXPECT_EQ(session.Install({}), "");
    for (const bool isOthers : {false, true}) {
        if (isOthers) {
            EXPECT_EQ(chown(Save("vst/Alpha.so", "another").ToUtf8().c_str(), 12345, 12345), 0);
        }
        session.dialogs.said.clear();
        EXPECT_FALSE(session.installer.InstallChange());
        EXPECT_EQ(session.dialogs.HasSaid("Nothing to install"), !isOthers);
        EXPECT_EQ(session.dialogs.HasSaid("Alpha.so&quot; belongs to 12345"), isOthers);
    }
}

TEST_F(InstallerTest, WhoRemovesAnotherUsersPluginsIsToldWhoseTheyAre)
{
    setenv("HOME", m_folder.ToUtf8().c_str(), 1);
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    if (!platform::testing::GiveAway(Save("vst3/Alpha.so", "another").ToUtf8().c_str()))
        GTEST_SKIP() << "Only root can make files of other users.";
    for (const bool wasInstalled : {false, true}) {
        Session session(*this, {});
        if (wasInstalled) {
            EXPECT_EQ(session.Install({"Beta"}), "");
            session.installer.UninstallNamed({"Beta"});
            EXPECT_EQ(session.Finish(), "");
        }
        EXPECT_FALSE(session.installer.UninstallNamed({"Alpha"}));
        // Without an account, it may have been this user.
        EXPECT_EQ(Join(session.installer.GetRun().GetNotes(), u";"),
            ZString(ZFormat(
                "Plugins in \"{0}\" belong to 12345, and stay. If this should be yours, type this command into a "
                "terminal, and then install and remove the plugins again:\nsudo chown -R --from=12345 root '{1}'",
                Path("vst3"), Path("vst3"))));
        EXPECT_EQ(session.Finish(), "");
        session.dialogs.said.clear();
        EXPECT_FALSE(session.installer.UninstallAll());
        EXPECT_TRUE(session.dialogs.HasSaid("vst3&quot; belong to 12345"));
        EXPECT_EQ(session.dialogs.said.size(), 1u);
        // Both formats may share a folder.
        session.model.options.SetVstFolder(Path("vst3"));
        EXPECT_FALSE(session.installer.UninstallAll());
        EXPECT_EQ(session.dialogs.said.back(), session.dialogs.said.front());
    }
}

TEST_F(InstallerTest, ACutRecordRemovesNothingUntilItIsWrittenAnew)
{
    Release("17.01");
    Session session(*this);
    EXPECT_EQ(session.Install({}), "");
    const ZString name = "manager/Installed/BINEffects_binx64.state";
    const std::string record = Load(Path(name));
    Save(name, record.substr(0, record.find("<file path=\"Beta")));
    session.installer.UninstallNamed({});
    EXPECT_GE(session.Finish().Find(u"writes it anew"), 0);
    EXPECT_EQ(session.installer.GetRun().GetFailures().size(), 1u);
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01");

    EXPECT_EQ(session.Install({"Alpha"}), "");
    session.installer.UninstallNamed({});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + Read("vst3"), "");
}

TEST_F(InstallerTest, AVstFolderThatCantBeMadeRefusesTheCommand)
{
    Release("17.01");
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    Release("17.02");
    for (const bool silent : {true, false}) {
        Session session(*this, {.silent = silent});
        session.model.options.SetVstFolder(Save("file", "") + "/vst");
        EXPECT_FALSE(session.installer.CheckForUpdates());
        EXPECT_GE(session.Finish().Find(u"can't be made"), 0);
        EXPECT_GE(session.Finish().Find(u"start ZHarborkeep again"), 0);
        EXPECT_EQ(session.dialogs.HasSaid("be made"), !silent);
        EXPECT_NE(session.ChangeVersion("17.02"), "");
        EXPECT_TRUE(session.model.GetVersionChoice().HasBeta());
        session.model.FindRow("Beta")->SetSelected(true);
        EXPECT_FALSE(session.installer.InstallChange());
        EXPECT_EQ(Read("vst3"), "Alpha.so=Alpha 17.01");
    }
}
