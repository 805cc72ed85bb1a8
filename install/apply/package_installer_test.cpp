#include "install/apply/package_installer.h"
#include "data/file/room.h"
#include "data/tree/tree_file.h"
#include "install/apply/install_record.h"
#include "install/testing/installation_test.h"
#include "platform/folder_exchange.h"
#include "platform/main_thread.h"
#include <algorithm>
#include <random>
#include <thread>

namespace {

constexpr const char* Time = "2024-01-02 03:04:06";

class PackageInstallerTest : public InstallationTest {
protected:
    void SetUp() override
    {
        InstallationTest::SetUp();
        m_target.variables.Add("data", Path("Corvinta"));
        m_target.ownFolders.push_back(Path("Corvinta"));
        m_target.vstFolder = Path("vst");
        m_target.vst3Folder = Path("vst3");
        m_job.packagePath = Path("test.pkgm");
        m_job.version = "17.01";
        m_job.statePath = Path("test.state");
    }

    static ZXmlItem MakeScript(const char* name = "Data")
    {
        ZXmlItem script("package");
        script.SetAttribute("name", name);
        script.SetAttribute("destination", "{data}");
        return script;
    }
    static ZXmlItem& AddFolder(ZXmlItem& parent, const char* name)
    {
        ZXmlItem& folder = parent.AddSubItem("dir");
        folder.SetAttribute("name", name);
        folder.SetAttribute("op", "create");
        return folder;
    }
    static ZXmlItem& AddFile(ZXmlItem& parent, const char* name, const std::string& content, const char* time = Time)
    {
        ZXmlItem& file = parent.AddSubItem("file");
        file.SetAttribute("name", name);
        file.SetAttribute("op", "create");
        file.SetAttribute("time", time);
        file.SetAttribute("content", ZString(std::string_view(content)));
        return file;
    }

    // "17.02" was built on the second day.
    static std::string GetTime(std::string_view version)
    {
        return "2024-01-" + std::string(version.substr(3)) + " 03:04:06";
    }

    void Pack(const ZXmlItem& script) { InstallationTest::Pack("test.pkgm", script); }

    std::string Install()
    {
        m_notes.clear();
        m_failures.clear();
        return GetFailure([&] {
            ZPackageResult result = InstallPackage(m_job, m_target, dialogs, progress);
            m_notes = std::move(result.notes);
            m_failures = std::move(result.failures);
            m_installed = std::move(result.installed);
        });
    }
    // Kills this process when the installation comes to that preset file.
    void InstallAndDieAt(const ZString& presetFile)
    {
        Save(presetFile, "damaged");
        dialogs.onRewrite = [] { kill(getpid(), SIGKILL); };
        Install();
    }
    std::string Uninstall()
    {
        m_notes.clear();
        return GetFailure([&] {
            ZPackageResult result = UninstallPackage(m_job, dialogs, progress);
            m_notes = std::move(result.notes);
            m_removed = std::move(result.removed);
            if (!result.failures.empty())
                throw ZException(Join(result.failures, u"\n"));
        });
    }

    // Everything below the folder: "a/;a/f=content"
    std::string Read(const ZString& folder) const
    {
        ZStringArray list;
        for (const ZString& name :
            ZFile::GetFileList(Path(folder), Path(folder), {.folders = true, .recursive = true})) {
            const ZString path = Path(folder) + u'/' + name;
            list.push_back(ZFile::IsFolder(path) ? name + u'/' : name + u'=' + ZString(std::string_view(Load(path))));
        }
        return Join(list, u";").ToUtf8();
    }

    ZPackageJob m_job;
    ZInstallTarget m_target;
    // Of the last installation or removal.
    ZStringArray m_notes;
    // Of the last installation.
    ZStringArray m_failures;
    ZStringArray m_installed;
    // Of the last removal.
    ZStringArray m_removed;
};

}

TEST_F(PackageInstallerTest, InstallsAndTakesBackAPlugin)
{
    ZXmlItem script = MakeScript("Plugins");
    script.SetAttribute("detectitems", 1);
    ZXmlItem& copy = script.AddSubItem("copy");
    copy.SetAttribute("name", "Plugins (VST3)");
    copy.SetAttribute("destination", "{data}");
    AddFile(AddFolder(AddFolder(script, "Alpha.vst3"), "Contents"), "Alpha.so", "a");
    AddFile(script, "Beta.so", "b");
    Pack(script);
    Save("vst/Other.so", "o");
    m_target.vst3Folder = "";
    m_job.plugins = {"Alpha"};
    m_job.progressStart = 0.5;

    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("vst"), "Alpha.vst3/;Alpha.vst3/Contents/;Alpha.vst3/Contents/Alpha.so=a;Other.so=o");
    EXPECT_EQ(Read("Corvinta"), "Alpha.vst3/;Alpha.vst3/Contents/;Alpha.vst3/Contents/Alpha.so=a");
    EXPECT_EQ(ZFile::GetTimes(Path("vst/Alpha.vst3/Contents/Alpha.so")).lastWrite.ToText(), Time);
    EXPECT_EQ(progress.GetStatus().value, 1);

    // The package may be gone by then, and the user may have put something into the bundle.
    ZFile::Delete(m_job.packagePath);
    Save("Corvinta/Alpha.vst3/notes.txt", "n");
    m_job.plugins = {"Beta"};
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("vst"), "Alpha.vst3/;Alpha.vst3/Contents/;Alpha.vst3/Contents/Alpha.so=a;Other.so=o");
    m_job.plugins = {"Alpha"};
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("vst"), "Other.so=o");
    EXPECT_EQ(Read("Corvinta"), "Alpha.vst3/;Alpha.vst3/notes.txt=n");
}

TEST_F(PackageInstallerTest, TheRecordNamesThePluginsThatWereChosen)
{
    ZXmlItem script = MakeScript("Plugins");
    script.SetAttribute("detectitems", 1);
    for (const char* name : {"Alpha", "Beta"})
        AddFile(AddFolder(script, (ZString(name) + ".vst3").ToUtf8().c_str()), (ZString(name) + ".so").ToUtf8().c_str(),
            name);
    AddFile(script, "Gamma.so", "c");
    Pack(script);
    const auto expect = [&](const char* named, const char* present) {
        EXPECT_EQ(Join(ZInstallRecord::ReadInstalled(m_job.statePath).plugins.GetFileNames(), u";"), named);
        EXPECT_EQ(Join(ZInstallRecord::FindInstalled(m_job.statePath).plugins.GetFileNames(), u";"), present);
    };
    expect("", "");
    m_job.plugins = {"Beta", "Gamma", "Unknown"};
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Join(m_installed, u";"), Path("vst/Beta.vst3") + u';' + Path("vst/Gamma.so"));
    m_job.plugins = {"Alpha"};
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Join(m_installed, u";"), Path("vst/Alpha.vst3"));
    expect("Alpha;Beta;Gamma", "Alpha;Beta;Gamma");

    // What is on a drive that is away is still installed, and what the user has deleted isn't.
    ZFile::DeleteFolder(Path("vst/Alpha.vst3"));
    ZFile::Rename(Path("vst/Beta.vst3"), Path("drive"));
    ASSERT_EQ(symlink((Path("away")).ToUtf8().c_str(), Path("vst/Beta.vst3").ToUtf8().c_str()), 0);
    expect("Alpha;Beta;Gamma", "Beta;Gamma");
    m_job.plugins = {"Gamma"};
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Join(m_removed, u";"), Path("vst/Gamma.so"));
    expect("Alpha;Beta", "Beta");
}

TEST_F(PackageInstallerTest, AFileBelongsToThePluginWithTheLongestName)
{
    const auto pack = [&](const char* version, const char* names) {
        ZXmlItem script = MakeScript("Plugins");
        script.SetAttribute("detectitems", 1);
        script.SetAttribute(PluginNames, names);
        ZStringArray files;
        Split(names, u';', files);
        for (const ZString& file : files)
            AddFile(script, (file + ".so").ToUtf8().c_str(), version);
        Pack(script);
        m_job.version = version;
    };
    ZPluginFiles verb, verbPro;
    verb["Verb"] = {"Verb", "Common"};
    verbPro["Verb Pro"] = {"Verb Pro", "Common"};
    const auto install = [&](const ZPluginFiles& plugins) {
        m_job.plugins = plugins;
        EXPECT_EQ(Install(), "");
        return Read("vst");
    };
    const auto uninstall = [&](const ZPluginFiles& plugins) {
        m_job.plugins = plugins;
        EXPECT_EQ(Uninstall(), "");
        return Read("vst");
    };

    pack("17.01", "Common;Verb");
    EXPECT_EQ(install(verb), "Common.so=17.01;Verb.so=17.01");
    pack("17.02", "Common;Verb;Verb Pro");
    EXPECT_EQ(install(verb), "Common.so=17.02;Verb.so=17.02");
    EXPECT_EQ(install(verbPro), "Common.so=17.02;Verb Pro.so=17.02;Verb.so=17.02");
    EXPECT_EQ(uninstall(verb), "Common.so=17.02;Verb Pro.so=17.02");
    EXPECT_EQ(install(verb), "Common.so=17.02;Verb Pro.so=17.02;Verb.so=17.02");
    // The longer name is no longer offered.
    pack("17.03", "Common;Verb");
    EXPECT_EQ(install(verb), "Common.so=17.03;Verb Pro.so=17.02;Verb.so=17.03");
    EXPECT_EQ(uninstall(verb), "Common.so=17.03;Verb Pro.so=17.02");
    EXPECT_EQ(uninstall(verbPro), "");
}

TEST_F(PackageInstallerTest, TheRecordTellsWhetherThePluginsAreInstalledAsWanted)
{
    ZXmlItem script = MakeScript("Plugins");
    script.SetAttribute("detectitems", 1);
    ZXmlItem& copy = script.AddSubItem("copy");
    copy.SetAttribute("name", "Plugins (VST3)");
    copy.SetAttribute("destination", "{data}");
    for (const char* name : {"Alpha.so", "Beta.so"})
        AddFile(script, name, "a");
    Pack(script);
    ZInstallTarget wanted = m_target;
    const auto isInstalled = [&](const char* version, const char* plugin) {
        return ZInstallRecord::HasInstalled(m_job.statePath, version, {plugin}, wanted);
    };
    EXPECT_FALSE(isInstalled("17.01", "Alpha"));
    m_target.formats.vst = false;
    m_job.plugins = {"Alpha"};
    EXPECT_EQ(Install(), "");
    EXPECT_FALSE(isInstalled("17.01", "Alpha"));
    wanted = m_target;
    EXPECT_TRUE(isInstalled("17.01", "Alpha"));
    EXPECT_FALSE(isInstalled("17.02", "Alpha"));
    EXPECT_FALSE(isInstalled("17.01", "Beta"));
    wanted.vst3Folder = Path("elsewhere");
    EXPECT_FALSE(isInstalled("17.01", "Alpha"));

    // An update that has failed may have got anywhere.
    wanted = m_target;
    m_job.version = "17.02";
    AddFile(script, "Alpha.txt", std::string(300'000, 'a'));
    Pack(script);
    {
        platform::testing::FullDisk disk(200'000);
        EXPECT_NE(Install(), "");
    }
    EXPECT_FALSE(isInstalled("17.01", "Alpha"));
    EXPECT_FALSE(isInstalled("17.02", "Alpha"));
    EXPECT_EQ(Install(), "");
    EXPECT_TRUE(isInstalled("17.02", "Alpha"));
    ZFile::Delete(Path("vst3/Alpha.so"));
    EXPECT_FALSE(isInstalled("17.02", "Alpha"));
}

TEST_F(PackageInstallerTest, ReplacesOnlyWhatHasChanged)
{
    const struct {
        const char* name;
        const char* before;
        const char* time;
        bool rewritable;
        const char* after;
    } cases[] = {
        {"same.txt", "old", Time, true, "old"},
        {"size.txt", "older", Time, true, "new"},
        {"later.txt", "old", "2025-01-01 00:00:00", true, "new"},
        {"mine.txt", "old", "2025-01-01 00:00:00", false, "old"},
        {"a.zActivePreset", "old", "2025-01-01 00:00:00", false, "new"},
        {"missing.txt", nullptr, nullptr, false, "new"},
    };
    ZXmlItem script = MakeScript();
    for (const auto& c : cases) {
        ZXmlItem& folder = AddFolder(script, c.rewritable ? "any" : "kept");
        folder.SetAttribute("rewritable", c.rewritable ? 1 : 0);
        AddFile(folder, c.name, "new");
    }
    Pack(script);
    EXPECT_EQ(Install(), "");
    for (const auto& c : cases) {
        if (!c.before) {
            ZFile::Delete(Path(ZString("Corvinta/kept/") + c.name));
            continue;
        }
        const ZString path = Save(ZString("Corvinta/") + (c.rewritable ? "any/" : "kept/") + c.name, c.before);
        const ZDateTime time = ZDateTime::Parse(c.time);
        ZFile::SetTimes(path, &time);
        platform::testing::SetAccess(path.ToUtf8().c_str(), 0444);
    }
    EXPECT_EQ(Install(), "");
    for (const auto& c : cases)
        EXPECT_EQ(Load(Path(ZString("Corvinta/") + (c.rewritable ? "any/" : "kept/") + c.name)), c.after) << c.name;

    // Another version may have other files of the same time and size.
    m_job.version = "17.02";
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Load(Path("Corvinta/any/same.txt")), "new");
}

TEST_F(PackageInstallerTest, MergesPresetsAndNeverDeletesThem)
{
    const auto read
        = [&] { return ReadPresets(Path("Corvinta/A.presets")) + ' ' + ReadPresets(Path("Corvinta/Bpresets.xml")); };
    ZXmlItem script = MakeScript();
    AddFile(script, "A.presets", Presets("a"));
    AddFile(script, "Bpresets.xml", Presets("b"));
    Pack(script);
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(read(), "a b");
    for (const char* name : {"Corvinta/A.presets", "Corvinta/Bpresets.xml"})
        Save(name, Presets("u"));
    EXPECT_EQ(Install(), "");
    // These presets are there already, whatever the user has made of them.
    EXPECT_EQ(read(), "u u");
    m_job.version = "17.02";
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(read(), "ua ub");
    EXPECT_EQ(Uninstall(), "");
    script.begin()->SetAttribute("op", "delete");
    Pack(script);
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(read(), "ua ub");
}

TEST_F(PackageInstallerTest, AFileThatRemovalsLeaveCanBeWithdrawn)
{
    for (const char* protection : {"uninstall", "rewritable"}) {
        ZXmlItem script = MakeScript();
        ZXmlItem& folder = AddFolder(script, "d");
        folder.SetAttribute(protection, 0);
        ZXmlItem& file = AddFile(folder, "old.txt", "old");
        Pack(script);
        EXPECT_EQ(Install(), "");
        EXPECT_EQ(Read("Corvinta"), "d/;d/old.txt=old");
        folder.SetAttribute("rewritable", 1);
        file.SetAttribute("op", "delete");
        Pack(script);
        EXPECT_EQ(Install(), "");
        EXPECT_EQ(Read("Corvinta"), "d/") << protection;
    }
}

TEST_F(PackageInstallerTest, WhatTheUserHasWrittenIntoAProtectedFileSurvivesTheNextVersion)
{
    const struct {
        const char* file;
        const char* operation;
        const char* after;
    } cases[] = {
        {"notes.txt", "delete", "notes.txt=mine"},
        {"notes.txt", "create", "notes.txt=17.02;notes.txt.backup=mine"},
        {"A.presets", "create", "A.presets=17.02;A.presets.backup=mine"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.after);
        for (const char* version : {"17.01", "17.02"}) {
            const bool isFirst = version == std::string_view("17.01");
            ZXmlItem script = MakeScript();
            script.SetAttribute("rewritable", isFirst ? 0 : 1);
            script.SetAttribute("mergepresets", isFirst ? 1 : 0);
            AddFile(script, c.file, version).SetAttribute("op", isFirst ? "create" : c.operation);
            Pack(script);
            m_job.version = version;
            EXPECT_EQ(Install(), "");
            if (isFirst)
                Save(ZString("Corvinta/") + c.file, "mine");
        }
        EXPECT_EQ(Read("Corvinta"), c.after);
        EXPECT_EQ(m_notes.size(), c.operation == std::string_view("create") ? 1u : 0u);
        ZFile::DeleteFolder(Path("Corvinta"));
        ZFile::Delete(m_job.statePath);
    }
}

TEST_F(PackageInstallerTest, ARemovalTakesEmptyFoldersToo)
{
    ZXmlItem script = MakeScript();
    AddFile(script, "f", "f");
    AddFolder(AddFolder(script, "a"), "b");
    AddFolder(script, "c");
    // The root's name is the package's own matter.
    for (const char* name : {"", "Global data"}) {
        script.SetName(name);
        Pack(script);
        EXPECT_EQ(Install(), "");
        EXPECT_EQ(Read("Corvinta"), "a/;a/b/;c/;f=f");
        Save("Corvinta/c/mine", "mine");
        EXPECT_EQ(Uninstall(), "");
        EXPECT_EQ(Read("Corvinta"), "c/;c/mine=mine");
        ZFile::DeleteFolder(Path("Corvinta"));
    }
}

TEST_F(PackageInstallerTest, AFolderThatPackagesShareGoesWithTheLast)
{
    m_target.ownFolders.clear();
    for (const bool isUsers : {false, true}) {
        SCOPED_TRACE(isUsers);
        if (isUsers)
            ZFile::CreatePath(Path("Corvinta"));
        for (const char* name : {"a", "b"}) {
            ZXmlItem script = MakeScript();
            AddFile(script, name, name);
            Pack(script);
            m_job.statePath = Path(ZString(name) + ".state");
            EXPECT_EQ(Install(), "");
        }
        for (const char* name : {"a", "b"}) {
            m_job.statePath = Path(ZString(name) + ".state");
            EXPECT_EQ(Uninstall(), "");
        }
        EXPECT_EQ(ZFile::Exists(Path("Corvinta")), isUsers);
    }
}

TEST_F(PackageInstallerTest, ARemovalLeavesTheFoldersThatEverybodyShares)
{
    const ZString music = GetSystemPath(ZFolder::Music);
    ZFile::CreatePath(music);
    m_target.variables.Add("user", GetDirectory(music));
    ZXmlItem script = MakeScript();
    script.SetAttribute("destination", "{user}");
    AddFile(AddFolder(AddFolder(script, GetFileName(music).ToUtf8().c_str()), "Demos"), "1.wav", "a");
    Pack(script);
    EXPECT_EQ(Install(), "");
    EXPECT_TRUE(ZFile::Exists(music + "/Demos/1.wav"));
    EXPECT_EQ(Uninstall(), "");
    EXPECT_TRUE(ZFile::IsFolder(music));
    EXPECT_FALSE(ZFile::Exists(music + "/Demos"));
}

TEST_F(PackageInstallerTest, APackageMayAskForItsPresetFilesAsTheyAre)
{
    ZXmlItem script = MakeScript();
    script.SetAttribute("mergepresets", 0);
    AddFile(script, "A.presets", "1");
    ZXmlItem& kept = AddFolder(script, "kept");
    kept.SetAttribute("rewritable", 0);
    AddFile(kept, "A.presets", "1");
    Pack(script);
    Save("Corvinta/A.presets", "user");
    Save("Corvinta/kept/A.presets", "user");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("Corvinta"), "A.presets=1;A.presets.backup=user;kept/;kept/A.presets=user");
}

TEST_F(PackageInstallerTest, WhateverGoesWrongTheOldFilesStay)
{
    const std::string before = "a.so=old;b.so=old";
    ZXmlItem script = MakeScript("Plugins");
    for (const char* name : {"a.so", "b.so"})
        AddFile(script, name, "old");
    Pack(script);
    EXPECT_EQ(Install(), "");
    script = MakeScript("Plugins");
    AddFile(AddFolder(script, "N.vst3"), "N.so", std::string(300'000, 'n'));
    AddFile(script, "a.so", std::string(300'000, 'a'));
    Pack(script);

    // Neither a full disk nor a damaged package leaves parts of the new bundle or of the file.
    {
        platform::testing::FullDisk disk(200'000);
        EXPECT_NE(Install(), "");
    }
    EXPECT_TRUE(Read("vst") == before);
    script.begin()->Remove();
    Pack(script);
    {
        platform::testing::FullDisk disk(200'000);
        EXPECT_NE(Install(), "");
    }
    std::string bytes = Load(m_job.packagePath);
    bytes.replace(20, 40, 40, 'x');
    Save("test.pkgm", bytes);
    EXPECT_NE(Install(), "");
    EXPECT_TRUE(Read("vst") == before);

    // Nobody may write there: the reason is told, and nothing else happens.
    AddFile(script, "c.so", "c");
    platform::testing::SetAccess(Path("vst").ToUtf8().c_str(), 0555);
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    Pack(script);
    EXPECT_TRUE(platform::testing::RunAsUser(
        [&] { return Install().find("Permission denied") != std::string::npos && dialogs.said.size() == 1; }));
    platform::testing::SetAccess(Path("vst").ToUtf8().c_str(), 0755);
    EXPECT_TRUE(Read("vst") == before);
}

TEST_F(PackageInstallerTest, AfterAFailureTheUsersFilesGoBackToTheirPlaces)
{
    ZXmlItem script = MakeScript();
    AddFile(script, "a", std::string(300'000, 'a'));
    for (const char* name : {"b", "c"})
        AddFile(script, name, "ours");
    Pack(script);
    Save("Corvinta/b", "user");
    {
        platform::testing::FullDisk disk(200'000);
        EXPECT_NE(Install(), "");
    }
    EXPECT_EQ(Read("Corvinta"), "b=user");

    // What has its successor by then is kept beside it, and named.
    script.begin()->Remove();
    AddFile(script, "d", std::string(300'000, 'd'));
    Pack(script);
    {
        platform::testing::FullDisk disk(200'000);
        EXPECT_NE(Install().find(Path("Corvinta/b.backup").ToUtf8()), std::string::npos);
    }
    EXPECT_EQ(Read("Corvinta"), "b=ours;b.backup=user;c=ours");
}

TEST_F(PackageInstallerTest, AKilledInstallationShowsNoPartOfABundle)
{
    ZXmlItem script = MakeScript("Plugins");
    ZXmlItem& bundle = AddFolder(script, "A.vst3");
    AddFile(bundle, "A.so", "a");
    AddFile(bundle, "B.so", "b");
    AddFile(script, "A.presets", "p");
    Pack(script);
    const auto installAndDie = [&] { InstallAndDieAt("vst/A.presets"); };
    platform::testing::RunAndKill(installAndDie);
    EXPECT_FALSE(ZFile::Exists(Path("vst/A.vst3")));
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("vst"), "A.presets=damaged;A.vst3/;A.vst3/A.so=a;A.vst3/B.so=b");

    ZFile::DeleteFolder(Path("vst/A.vst3"));
    platform::testing::RunAndKill(installAndDie);
    ZFile::Delete(Path("vst/A.presets"));
    EXPECT_NE(Read("vst"), "");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("vst"), "");
}

TEST_F(PackageInstallerTest, AKilledInstallationLeavesNothingBesideOtherPlugins)
{
    ZXmlItem script = MakeScript("Plugins");
    script.SetAttribute("detectitems", 1);
    for (const char* name : {"Alpha", "Beta", "Gamma"}) {
        AddFile(script, (std::string(name) + ".so").c_str(), name);
        AddFile(AddFolder(script, (std::string(name) + ".vst3").c_str()), "a", name);
    }
    AddFile(script, "Beta.presets", "p");
    Pack(script);
    m_job.plugins = {"Alpha"};
    EXPECT_EQ(Install(), "");
    m_job.plugins = {"Beta"};
    platform::testing::RunAndKill([&] { InstallAndDieAt("vst/Beta.presets"); });
    ZFile::Delete(Path("vst/Beta.presets"));
    EXPECT_GT(ZFile::GetEntries(Path("vst")).size(), 2u);
    m_job.plugins = {"Gamma"};
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(
        Read("vst"), "Alpha.so=Alpha;Alpha.vst3/;Alpha.vst3/a=Alpha;Gamma.so=Gamma;Gamma.vst3/;Gamma.vst3/a=Gamma");
}

TEST_F(PackageInstallerTest, ABundleChangesInOneStep)
{
    const auto pack = [&](const char* other, const char* content) {
        ZXmlItem script = MakeScript("Plugins");
        ZXmlItem& bundle = AddFolder(script, "A.vst3");
        AddFile(bundle, "A.so", content);
        AddFile(bundle, other, content);
        AddFile(script, "A.presets", "p");
        Pack(script);
    };
    pack("dropped", "old");
    EXPECT_EQ(Install(), "");
    m_job.version = "17.02";
    pack("added", "new");
    Save("vst/A.vst3/users", "old");
    MakeLink("users", "vst/A.vst3/link");

    platform::testing::RunAndKill([&] { InstallAndDieAt("vst/A.presets"); });
    EXPECT_EQ(Read("vst/A.vst3"), "A.so=old;dropped=old;link=old;users=old");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("vst/A.vst3"), "A.so=new;added=new;link=old;users=old");
    EXPECT_EQ(ZFile::GetEntries(Path("vst")).size(), 2u);

    // The user has moved it to another disk.
    ZFile::Rename(Path("vst/A.vst3"), Path("moved"));
    MakeLink("../moved", "vst/A.vst3");
    m_job.version = "17.03";
    pack("added", "newer");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("moved"), "A.so=newer;added=newer;link=old;users=old");
    EXPECT_TRUE(ZFile::IsSame(Path("vst/A.vst3"), Path("moved")));
}

TEST_F(PackageInstallerTest, WhatTheUserHasMovedOutOfABundleIsUpdatedThere)
{
    const auto pack = [&](const char* version) {
        ZXmlItem script = MakeScript("Plugins");
        ZXmlItem& bundle = AddFolder(script, "A.vst3");
        AddFile(bundle, "A.so", version);
        AddFile(AddFolder(bundle, "skins"), "skin", version);
        Pack(script);
        m_job.version = version;
    };
    pack("17.01");
    EXPECT_EQ(Install(), "");
    for (const char* name : {"A.so", "skins"}) {
        ZFile::CreatePath(Path("moved"));
        ZFile::Rename(Path(ZString("vst/A.vst3/") + name), Path(ZString("moved/") + name));
        MakeLink((std::string("../../moved/") + name).c_str(), ZString("vst/A.vst3/") + name);
    }
    pack("17.02");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("moved"), "A.so=17.02;skins/;skins/skin=17.02");
    EXPECT_EQ(Uninstall(), "");
}

TEST_F(PackageInstallerTest, ARemovalAfterAKilledOneLeavesNoFolder)
{
    ZXmlItem script = MakeScript("Plugins");
    AddFile(AddFolder(script, "A.vst3"), "A.so", "a");
    Pack(script);
    EXPECT_EQ(Install(), "");
    const ZString draft = ZString::FromFileName(platform::GetDraftPath(Path("vst/A.vst3").ToUtf8()));
    EXPECT_EQ(platform::PrepareDraft(draft.ToUtf8()), 0);
    ZFile::Rename(Path("vst/A.vst3"), draft);
    EXPECT_EQ(Uninstall(), "");
    EXPECT_FALSE(ZFile::Exists(Path("vst")));
}

TEST_F(PackageInstallerTest, TellsWhatCouldNotBeRemoved)
{
    ZXmlItem script = MakeScript();
    AddFile(script, "a", "a");
    AddFile(AddFolder(script, "locked"), "b", "b");
    Pack(script);
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    platform::testing::SetAccess(m_job.packagePath.ToUtf8().c_str(), 0644);
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return Install().empty(); }));
    // What can't be seen is not gone either.
    for (const int access : {0555, 0}) {
        platform::testing::SetAccess(Path("Corvinta/locked").ToUtf8().c_str(), access);
        EXPECT_TRUE(platform::testing::RunAsUser([&] {
            return Uninstall().find("locked/b\". Permission denied") != std::string::npos;
        })) << access;
    }
    platform::testing::SetAccess(Path("Corvinta/locked").ToUtf8().c_str(), 0755);
    EXPECT_EQ(Read("Corvinta"), "locked/;locked/b=b");
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return Uninstall().empty(); }));
    EXPECT_FALSE(ZFile::Exists(Path("Corvinta")));
    ZFile::Delete(m_job.statePath);
    EXPECT_NE(Uninstall(), "");
}

TEST_F(PackageInstallerTest, TellsWhatIsLeftOfARemovedBundle)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    ZXmlItem script = MakeScript("Plugins");
    for (const char* name : {"A.vst3", "B.vst3"})
        AddFile(AddFolder(script, name), "plugin.so", name);
    Pack(script);
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    platform::testing::SetAccess(m_job.packagePath.ToUtf8().c_str(), 0644);
    ZFile::CreatePath(Path("vst"));
    platform::testing::SetAccess(Path("vst").ToUtf8().c_str(), 0777);
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return Install().empty(); }));
    const std::string draft = ".corvinta-65534/A.vst3.part/plugin.so";
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return ZFile::CreatePath(Path("vst/.corvinta-65534")); }));
    Save("vst/" + ZString(draft), "old");
    // The bundle has its successor, so nothing is wrong.
    m_job.repairs = true;
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return Install().empty(); }));
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(platform::testing::RunAsUser([&] { return Uninstall().find(draft) != std::string::npos; }));
        EXPECT_EQ(Read("vst"), ".corvinta-65534/;.corvinta-65534/A.vst3.part/;" + draft + "=old");
    }
    ZFile::DeleteFolder(Path("vst/.corvinta-65534"));
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return Uninstall().empty(); }));
    EXPECT_EQ(Read("vst"), "");
}

TEST_F(PackageInstallerTest, NoOtherFolderIsTakenForADraft)
{
    ZXmlItem script = MakeScript("Plugins");
    AddFile(AddFolder(script, "A.vst3"), "A.so", "a");
    Pack(script);
    const ZString draft
        = ZString::FromFileName(platform::GetDraftPath(Path("vst/A.vst3").ToUtf8())).Mid(Path("").Length());
    for (const ZString& name : {ZString("vst/.A.vst3.part"), GetDirectory(draft)}) {
        Save(name + "/A.so", "mine");
        Save(name + "/takes/1.wav", "mine");
        const std::string own = Read(name);
        for (int i = 0; i < 2; ++i) {
            m_job.repairs = i;
            EXPECT_EQ(Install(), "");
            EXPECT_EQ(Read("vst/A.vst3"), "A.so=a");
            EXPECT_EQ(Read(name), own);
        }
        EXPECT_EQ(Uninstall(), "");
        EXPECT_FALSE(ZFile::Exists(Path("vst/A.vst3")));
        EXPECT_EQ(Read(name), own);
    }
}

// Whoever may write to the folder can give the user's links there any name.
TEST_F(PackageInstallerTest, NothingIsInstalledByWayOfAMovedLink)
{
    ZXmlItem script = MakeScript("Plugins");
    AddFile(script, "0.presets", "p");
    AddFile(AddFolder(script, "A.vst3"), "A.so", "a");
    Pack(script);
    m_job.repairs = true;
    ZFile::CreatePath(Path("mine"));
    const auto moveLink = [&] {
        ZFile::DeleteFolder(Path("vst/A.vst3"));
        ZFile::Rename(Path("vst/link"), Path("vst/A.vst3"));
    };
    for (const bool isMeanwhile : {false, true}) {
        SCOPED_TRACE(isMeanwhile);
        EXPECT_EQ(Install(), "");
        MakeLink("../mine", "vst/link");
        platform::testing::SetAccess(Path("vst").ToUtf8().c_str(), 0777);
        if (isMeanwhile) {
            Save("vst/0.presets", "damaged");
            dialogs.onRewrite = moveLink;
        } else {
            moveLink();
        }
        EXPECT_NE(Install(), "");
        EXPECT_EQ(Read("mine"), "");
        ZFile::DeleteFolder(Path("vst"));
    }
}

TEST_F(PackageInstallerTest, AnotherUsersKilledInstallationHoldsUpNobody)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    ZXmlItem script = MakeScript("Plugins");
    AddFile(AddFolder(script, "A.vst3"), "A.so", "a");
    AddFile(script, "A.presets", "p");
    Pack(script);
    platform::testing::RunAndKill([&] { InstallAndDieAt("vst/A.presets"); });
    ZFile::Delete(Path("vst/A.presets"));
    EXPECT_NE(Read("vst"), "");
    for (const char* path : {"", "vst"})
        platform::testing::SetAccess(Path(path).ToUtf8().c_str(), 0777);
    m_job.statePath = Path("other/test.state");
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return Install().empty(); }));
    EXPECT_EQ(Load(Path("vst/A.vst3/A.so")), "a");
}

TEST_F(PackageInstallerTest, TheUserDecidesAboutFilesThatCantBeWritten)
{
    ZXmlItem script = MakeScript();
    AddFile(script, "a<b", "a");
    AddFile(script, "c", "c");
    Pack(script);
    EXPECT_EQ(Install(), "");
    PutPipe(Path("Corvinta/a<b"));
    dialogs.retries = [] { return ZDialogs::Retry::Ignore; };
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Load(Path("Corvinta/c")), "c");
    EXPECT_GT(dialogs.said.at(0).Find(u"a&lt;b"), 0);
    dialogs.retries = [&] {
        ZFile::Delete(Path("Corvinta/a<b"));
        return ZDialogs::Retry::TryAgain;
    };
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("Corvinta"), "a<b=a;c=c");
}

TEST_F(PackageInstallerTest, WhatTheUserWritesDuringAQuestionIsHis)
{
    const auto pack = [&](const char* content) {
        ZXmlItem script = MakeScript("Plugins");
        AddFile(script, "0", content);
        AddFile(script, "0.presets", Presets("p"));
        AddFile(AddFolder(script, "A.vst3"), "A.so", content);
        AddFile(script, "B.so", content);
        Pack(script);
    };
    const auto write = [&] {
        for (const char* path : {"vst/A.vst3/A.so", "vst/B.so"})
            Save(path, "mine");
    };
    for (const bool isAboutPresets : {false, true}) {
        SCOPED_TRACE(isAboutPresets);
        pack("old");
        m_job.version = "17.01";
        EXPECT_EQ(Install(), "");
        pack("new");
        m_job.version = "17.02";
        if (isAboutPresets) {
            Save("vst/0.presets", "damaged");
            dialogs.onRewrite = write;
        } else {
            PutPipe(Path("vst/0"));
            dialogs.retries = [&] {
                write();
                return ZDialogs::Retry::Ignore;
            };
        }
        EXPECT_EQ(Install(), "");
        EXPECT_EQ(Load(Path("vst/A.vst3/A.so")) + Load(Path("vst/B.so")), "newnew");
        EXPECT_EQ(Load(Path("vst/A.vst3.backup/A.so")) + Load(Path("vst/B.so.backup")), "minemine");
        ZFile::DeleteFolder(Path("vst"));
    }
}

TEST_F(PackageInstallerTest, AQuestionSplitsNoBundleThatIsChangedInPlace)
{
    const auto pack = [&](const char* content) {
        ZXmlItem script = MakeScript("Plugins");
        ZXmlItem& bundle = AddFolder(script, "A.vst3");
        for (const char* name : {"A.so", "B.so"})
            AddFile(bundle, name, content);
        Pack(script);
    };
    pack("old");
    EXPECT_EQ(Install(), "");
    ZFile::Rename(Path("vst/A.vst3"), Path("elsewhere"));
    MakeLink("../elsewhere", "vst/A.vst3");
    PutPipe(Path("elsewhere/B.so"));
    dialogs.retries = [&] {
        ZFile::Delete(Path("elsewhere/B.so"));
        Save("elsewhere/A.so", "mine");
        return ZDialogs::Retry::TryAgain;
    };
    pack("new");
    m_job.version = "17.02";
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("elsewhere"), "A.so=new;B.so=new");
}

TEST_F(PackageInstallerTest, StartsOnlyItsOwnPrograms)
{
    ZXmlItem script = MakeScript();
    AddFile(script, "setup", "#!/bin/sh\necho \"$#:$1+$2+$3\" > result\nexit 3\n");
    ZXmlItem& execute = script.AddSubItem("execute");
    execute.SetValue("setup");
    execute.SetAttribute("params", "/dir \"My Folder\"  /q");
    Pack(script);
    EXPECT_EQ(Install(), "");
    ZFile::Delete(Path("Corvinta/result"));
    // Same time and size, but not the same program.
    const ZString path = Save("Corvinta/setup", "#!/bin/sh\necho \"wrong!\" > result\nexit 3\n");
    const ZDateTime time = ZDateTime::Parse(Time);
    ZFile::SetTimes(path, &time);
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Load(Path("Corvinta/result")), "3:/dir+My Folder+/q\n");

    // The program could not be written, and the user goes on: whatever is there isn't the package's.
    PutPipe(path);
    dialogs.retries = [&] {
        ZFile::Delete(path);
        Save("Corvinta/setup", "#!/bin/sh\necho wrong > result\n");
        return ZDialogs::Retry::Ignore;
    };
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Load(Path("Corvinta/result")), "3:/dir+My Folder+/q\n");

    Save("Corvinta/other", "#!/bin/sh\n");
    ZFile::Delete(path);
    for (const char* program : {"other", "../Corvinta/setup", "/bin/true"}) {
        script.FindSubItem("execute")->SetValue(program);
        Pack(script);
        EXPECT_NE(Install(), "") << program;
        EXPECT_FALSE(ZFile::Exists(path)) << program;
    }
}

TEST_F(PackageInstallerTest, DataComeBackAndASetupThatHasDoneItsWorkDoesNot)
{
    ZXmlItem script = MakeScript();
    AddFile(script, "data", "d");
    AddFile(script, "setup", "#!/bin/sh\nrm setup\n");
    script.AddSubItem("execute").SetValue("setup");
    Pack(script);
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("Corvinta"), "data=d");
    const auto isInstalled = [&] { return ZInstallRecord::HasInstalled(m_job.statePath, "17.01", {}, m_target); };
    EXPECT_TRUE(isInstalled());
    ZFile::Delete(Path("Corvinta/data"));
    EXPECT_FALSE(isInstalled());
}

// A plug-in that wasn't chosen has no file here, and a program of another system can't run.
TEST_F(PackageInstallerTest, ProgramsForOthersArePassedOver)
{
    ZXmlItem script = MakeScript();
    script.SetAttribute("detectitems", 1);
    for (const char* name : {"Alpha setup", "Beta setup", "Alpha.exe"}) {
        AddFile(script, name, "#!/bin/sh\necho >\"$0 ran\"\n");
        script.AddSubItem("execute").SetValue(name);
    }
    Pack(script);
    m_job.plugins = {"Alpha"};
    EXPECT_EQ(Install(), "");
    EXPECT_TRUE(ZFile::Exists(Path("Corvinta/Alpha setup ran")));
    EXPECT_FALSE(ZFile::Exists(Path("Corvinta/Alpha.exe ran")));
    m_job.plugins = {"Alpha", "Beta"};
    EXPECT_EQ(Install(), "");
    EXPECT_TRUE(ZFile::Exists(Path("Corvinta/Beta setup ran")));
}

TEST_F(PackageInstallerTest, ADocumentIsOpenedAndHoldsUpNothing)
{
    const ZString opener = Save("bin/xdg-open", "#!/bin/sh\necho \"$1\" >\"$0.new\"\n/bin/mv \"$0.new\" \"$0.out\"\n");
    platform::testing::SetAccess(opener.ToUtf8().c_str(), 0755);
    const std::string commands = std::getenv("PATH");
    setenv("PATH", Path("bin").ToUtf8().c_str(), 1);
    ZXmlItem script = MakeScript();
    AddFile(script, "readme.html", "<p>Hello");
    script.AddSubItem("execute").SetValue("readme.html");
    Pack(script);
    EXPECT_EQ(Install(), "");
    while (!ZFile::Exists(opener + ".out"))
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(Load(opener + ".out"), Path("Corvinta/readme.html").ToUtf8() + '\n');
    setenv("PATH", commands.c_str(), 1);

    // A program that is damaged is no document.
    AddFile(script, "setup",
        "\x7F"
        "ELF");
    script.FindSubItem("execute")->SetValue("setup");
    Pack(script);
    EXPECT_NE(Install().find("Could not execute file"), std::string::npos);
}

TEST_F(PackageInstallerTest, AOnceOnlyComponentIsInstalledOnceItSucceeded)
{
    ZXmlItem script = MakeScript("Some Redist 2013!");
    script.SetAttribute("onlyonce", 1);
    AddFile(script, "a", "a");
    Pack(script);
    const ZString inTheWay = Save("Corvinta", "");
    EXPECT_NE(Install(), "");
    ZFile::Delete(inTheWay);
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("Corvinta"), "a=a");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("Corvinta"), "a=a");
    ZFile::Delete(Path("Corvinta/a"));
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("Corvinta"), "");
}

TEST_F(PackageInstallerTest, FilesBesideOurFolderBelongToOtherPrograms)
{
    const ZString folder = GetSystemPath(ZFolder::UserData);
    m_target.variables.Add("userdata", folder);
    ZXmlItem script = MakeScript();
    script.SetAttribute("destination", "{userdata}");
    AddFile(script, "a", "a");
    Pack(script);
    const ZString path = ZFile::GetSiblingPath(folder, "zynth-presets.xml");
    ZFileStream(path, ZFileMode::Create).Close();
    EXPECT_EQ(Install(), "");
    EXPECT_TRUE(ZFile::Exists(path));
    ZFile::Delete(path);
}

TEST_F(PackageInstallerTest, AnUpdateLeavesWhatTheScriptLeaves)
{
    ZXmlItem script = MakeScript("Plugins");
    script.SetAttribute("detectitems", 1);
    ZXmlItem& file = AddFile(AddFolder(script, "A.vst3"), "A.so", "a");
    m_job.plugins = {"A"};
    const auto findLacking
        = [&] { return Join(InstallPackage(m_job, m_target, dialogs, progress).lacking, u";").ToUtf8(); };
    for (const char* version : {"17.01", "17.02", "17.03"}) {
        m_job.version = version;
        Pack(script);
        for (const bool repairs : {false, true}) {
            m_job.repairs = repairs;
            EXPECT_EQ(findLacking(), "");
            EXPECT_EQ(Read("vst"), "A.vst3/;A.vst3/A.so=a");
        }
        file.SetAttribute("op", "leave");
    }
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("vst"), "");
    EXPECT_EQ(findLacking(), "A");
}

TEST_F(PackageInstallerTest, AnUpdatedBundleKeepsNoFileOfTheFormerPackage)
{
    ZXmlItem script = MakeScript("Plugins");
    ZXmlItem& bundle = AddFolder(script, "A.vst3");
    AddFile(bundle, "A.so", "a");
    ZXmlItem& dropped = AddFolder(bundle, "Resources");
    AddFile(dropped, "skin", "s");
    AddFile(dropped, "presets.png", "p");
    Pack(script);
    EXPECT_EQ(Install(), "");
    Save("vst/A.vst3/mine", "m");
    dropped.Remove();
    Pack(script);
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("vst"), "A.vst3/;A.vst3/A.so=a;A.vst3/mine=m");

    // The name is the user's from now on.
    Save("vst/A.vst3/Resources/skin", "mine");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("vst/A.vst3"), "mine=m;Resources/;Resources/skin=mine");
    EXPECT_EQ(Join(m_notes, u"\n"), "\"" + Path("vst/A.vst3") + "\" holds other files, too, and stays.");
}

// A linked bundle is changed in place, and so is any when the disk has no room for a second folder.
TEST_F(PackageInstallerTest, AnUpdateThatFailsInPlaceTakesNothingAway)
{
    ZXmlItem script = MakeScript("Plugins");
    ZXmlItem& bundle = AddFolder(script, "A.vst3");
    ZXmlItem& dropped = AddFile(bundle, "dropped", "d");
    Pack(script);
    EXPECT_EQ(Install(), "");
    ZFile::Rename(Path("vst/A.vst3"), Path("elsewhere"));
    MakeLink("../elsewhere", "vst/A.vst3");
    dropped.Remove();
    AddFile(bundle, "A.so", std::string(300'000, 'a'));
    Pack(script);
    {
        platform::testing::FullDisk disk(200'000);
        EXPECT_NE(Install(), "");
    }
    EXPECT_EQ(Read("elsewhere"), "dropped=d");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(ZFile::GetEntries(Path("elsewhere")).size(), 1u);
    // Hosts would take an empty one for a broken plug-in.
    EXPECT_EQ(Uninstall(), "");
    EXPECT_FALSE(ZFile::Exists(Path("vst")) || ZFile::Exists(Path("elsewhere")));
}

TEST_F(PackageInstallerTest, WhatDoesntFitIsntBegun)
{
    constexpr int64_t Size = 300'000;
    // For a plug-in and a half, and four data files and a half.
    for (const char* folder : {"vst", "Corvinta"})
        ZFile::CreatePath(Path(folder));
    const platform::testing::SmallDisk vst(Path("vst").ToUtf8(), SpareRoom + Size * 3 / 2);
    const platform::testing::SmallDisk data(Path("Corvinta").ToUtf8(), SpareRoom + Size * 9 / 2);
    if (!vst.IsMounted())
        GTEST_SKIP() << "needs root";
    const auto install = [&](const char* version, bool isPlugin, std::initializer_list<const char*> files) {
        ZXmlItem script = MakeScript(isPlugin ? "Plugins" : "Data");
        ZXmlItem& folder = isPlugin ? AddFolder(script, "A.vst3") : script;
        for (const char* file : files)
            AddFile(folder, file, std::string(Size, version[4]), GetTime(version).c_str());
        Pack(script);
        m_job.statePath = Path(isPlugin ? "plugins.state" : "data.state");
        m_job.version = version;
        const std::string error = Install();
        EXPECT_EQ(error.empty(), ZInstallRecord::ReadInstalled(m_job.statePath).version == version);
        return error;
    };
    // What a killed installation has left gives way.
    Save("vst/.corvinta-0/A.vst3.part/A.so", std::string(Size, 'x'));
    EXPECT_EQ(install("17.01", true, {"A.so"}), "");
    EXPECT_EQ(install("17.01", false, {"1", "2"}), "");
    EXPECT_EQ(install("17.02", false, {"1", "2"}), "");
    const std::string record = Load(Path("plugins.state"));
    const auto getRefusal = [&](const char* folder) {
        return "There is not enough room in \"" + Path(folder).ToUtf8() + "\" for the new files: ";
    };
    EXPECT_EQ(install("17.02", true, {"A.so"}).find(getRefusal("vst/A.vst3")), 0u);
    EXPECT_EQ(Load(Path("plugins.state")), record);
    EXPECT_EQ(Load(Path("vst/A.vst3/A.so"))[0], '1');
    // New files lie beside the old ones until they are complete.
    Save("Corvinta/mine", std::string(Size, 'm'));
    EXPECT_EQ(install("17.03", false, {"1", "2"}).find(getRefusal("Corvinta")), 0u);
    EXPECT_EQ(Load(Path("Corvinta/1"))[0], '2');
    // What is there already needs no room.
    EXPECT_EQ(install("17.01", true, {"A.so"}), "");
}

TEST_F(PackageInstallerTest, AFileOfABundleMayBecomeAFolderAndBack)
{
    const auto pack = [&](bool asFolder) {
        ZXmlItem script = MakeScript("Plugins");
        ZXmlItem& bundle = AddFolder(script, "A.vst3");
        AddFile(asFolder ? AddFolder(bundle, "skin") : bundle, "skin", std::string(asFolder ? 1 : 300'000, 's'));
        Pack(script);
    };
    for (const bool asFolder : {true, false, true}) {
        pack(asFolder);
        EXPECT_EQ(Install(), "");
    }
    // After a failed update both are on record.
    pack(false);
    {
        platform::testing::FullDisk disk(200'000);
        EXPECT_NE(Install(), "");
    }
    EXPECT_EQ(Read("vst"), "A.vst3/;A.vst3/skin/;A.vst3/skin/skin=s");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_FALSE(ZFile::Exists(Path("vst")));
}

TEST_F(PackageInstallerTest, AFileMayMoveToAnotherPackage)
{
    ZXmlItem script = MakeScript("Plugins");
    ZXmlItem& bundle = AddFolder(script, "A.vst3");
    AddFile(bundle, "A.so", "a");
    ZXmlItem& moved = AddFile(bundle, "skin", "s");
    Pack(script);
    EXPECT_EQ(Install(), "");
    ZXmlItem other = MakeScript("Plugins");
    AddFolder(other, "A.vst3").AddSubItem(moved);
    Pack(other);
    m_job.statePath = Path("other.state");
    EXPECT_EQ(Install(), "");
    moved.Remove();
    Pack(script);
    m_job.statePath = Path("test.state");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("vst"), "A.vst3/;A.vst3/A.so=a;A.vst3/skin=s");
}

TEST_F(PackageInstallerTest, AFileThatRemovalsLeaveMayMoveToAnotherPackage)
{
    ZXmlItem script = MakeScript();
    script.SetAttribute("uninstall", 0);
    ZXmlItem& file = AddFile(script, "f", "f");
    Pack(script);
    EXPECT_EQ(Install(), "");
    m_job.statePath = Path("other.state");
    EXPECT_EQ(Install(), "");
    m_job.statePath = Path("test.state");
    file.SetAttribute("op", "delete");
    Pack(script);
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("Corvinta"), "f=f");
}

// The link stands for a disk that ignores case, on which both names are one.
TEST_F(PackageInstallerTest, AChangeOnlyInCaseLosesNoFile)
{
    for (const char* name : {"Skins", "skins"}) {
        ZXmlItem script = MakeScript("Plugins");
        AddFile(AddFolder(AddFolder(script, "A.vst3"), name), "skin", "s");
        Pack(script);
        EXPECT_EQ(Install(), "");
        Save("vst/A.vst3/Skins/mine", "m");
        if (!ZFile::Exists(Path("vst/A.vst3/skins")))
            MakeLink("Skins", "vst/A.vst3/skins");
    }
    EXPECT_EQ(Read("vst/A.vst3/skins"), "mine=m;skin=s");
}

TEST_F(PackageInstallerTest, WhatIsProtectedFailsTheJobOnlyUntilItIsOpenAgain)
{
    ZXmlItem script = MakeScript("Plugins");
    AddFile(AddFolder(AddFolder(script, "A.vst3"), "Contents"), "A.so", "a");
    Pack(script);
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    platform::testing::SetAccess(m_job.packagePath.ToUtf8().c_str(), 0644);
    const struct {
        const char* path;
        int access;
        bool installs;
    } cases[] = {
        {"vst/A.vst3", 0, false},
        {"vst/A.vst3", 0555, false},
        {"vst/A.vst3/Contents", 0111, false},
        {"test.state", 0, true},
    };
    for (const auto& c : cases) {
        EXPECT_TRUE(platform::testing::RunAsUser([&] {
            const bool isInstalled = Install().empty();
            platform::testing::SetAccess(Path(c.path).ToUtf8().c_str(), c.access);
            const bool hasFailed = !(c.installs ? Install() : Uninstall()).empty();
            platform::testing::SetAccess(Path(c.path).ToUtf8().c_str(), 0755);
            return isInstalled && hasFailed && Uninstall().empty() && !ZFile::Exists(Path("vst"));
        })) << c.path
            << ' ' << c.access;
    }
}

TEST_F(PackageInstallerTest, AnOldFileThatCantBeDeletedHoldsUpNothing)
{
    const auto pack = [&](const char* version, const char* operation) {
        ZXmlItem script = MakeScript();
        AddFile(AddFolder(script, "locked"), "old", "17.01").SetAttribute("op", operation);
        AddFile(script, "new", version);
        Pack(script);
        m_job.version = version;
    };
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    const auto install = [&](size_t failures) {
        platform::testing::SetAccess(m_job.packagePath.ToUtf8().c_str(), 0644);
        EXPECT_TRUE(platform::testing::RunAsUser([&] { return Install().empty() && m_failures.size() == failures; }));
    };
    pack("17.01", "create");
    install(0);
    platform::testing::SetAccess(Path("Corvinta/locked").ToUtf8().c_str(), 0555);
    pack("17.02", "delete");
    install(1);
    EXPECT_EQ(Read("Corvinta"), "locked/;locked/old=17.01;new=17.02");
    // It is named once, and goes later.
    EXPECT_TRUE(ZInstallRecord::HasInstalled(m_job.statePath, "17.02", {}, m_target));
    platform::testing::SetAccess(Path("Corvinta/locked").ToUtf8().c_str(), 0755);
    pack("17.03", "delete");
    install(0);
    EXPECT_EQ(Read("Corvinta"), "locked/;new=17.03");
}

TEST_F(PackageInstallerTest, AFontThatCantBeReplacedHoldsUpNothing)
{
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    for (const char* version : {"17.01", "17.02"}) {
        ZXmlItem script = MakeScript();
        AddFile(AddFolder(script, "fonts"), "A.ttf", version);
        AddFile(script, "f", version);
        Pack(script);
        m_job.version = version;
        platform::testing::SetAccess(m_job.packagePath.ToUtf8().c_str(), 0644);
        EXPECT_TRUE(platform::testing::RunAsUser([&] { return Install().empty() && dialogs.said.empty(); }));
        platform::testing::SetAccess(Path("Corvinta/fonts").ToUtf8().c_str(), 0555);
    }
    EXPECT_EQ(Read("Corvinta"), "f=17.02;fonts/;fonts/A.ttf=17.01");
    platform::testing::SetAccess(Path("Corvinta/fonts").ToUtf8().c_str(), 0755);
}

TEST_F(PackageInstallerTest, ARecordLeadsNowhereOutsideItsFolders)
{
    const std::string folder = R"(<p><installed><folder path=")" + Path("old").ToUtf8() + R"(">)";
    for (const std::string& record : {std::string(R"(<p><installed><folder path="relative"><file path="A.so"/>)"),
             folder + R"(<file path="../victim"/>)", folder + R"(<file path="/victim"/>)"}) {
        SCOPED_TRACE(record);
        for (const char* name : {"victim", "old/A.so"})
            Save(name, "");
        Save("test.state", record + "</folder></installed></p>");
        EXPECT_NE(Uninstall(), "");
        // The next installation writes it anew.
        Pack(MakeScript());
        EXPECT_EQ(Install(), "");
        EXPECT_EQ(Uninstall(), "");
        EXPECT_TRUE(ZFile::Exists(Path("victim")));
        EXPECT_EQ(Read("old"), "A.so=");
    }
}

TEST_F(PackageInstallerTest, APackageCantPutForeignFilesOnRecord)
{
    const ZString victim = Save("victim", "v");
    ZXmlItem script = MakeScript();
    ZXmlItem& folder = script.AddSubItem("installed").AddSubItem("folder");
    folder.SetAttribute("path", m_folder);
    folder.AddSubItem("file").SetAttribute("path", "victim");
    Pack(script);
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_TRUE(ZFile::Exists(victim));
}

TEST_F(PackageInstallerTest, OnlyWhatWasInstalledIsEverTakenAway)
{
    ZXmlItem script = MakeScript("Plugins");
    script.SetAttribute("detectitems", 1);
    for (const char* name : {"Alpha.so", "Beta.so"})
        AddFile(script, name, "ours");
    AddFile(script, "Beta.txt", "").SetAttribute("op", "delete");
    Pack(script);
    Save("vst/Alpha.so", "mine");
    Save("vst/Beta.txt", "mine");
    m_job.plugins = {"Beta"};
    m_job.removesAll = true;
    const auto remove = [&] {
        EXPECT_EQ(Uninstall(), "");
        EXPECT_EQ(Read("vst"), "Alpha.so=mine;Beta.txt=mine");
    };
    EXPECT_EQ(Install(), "");
    remove();

    // Its own files are taken over, though they are on no record any more.
    EXPECT_EQ(Install(), "");
    Save("test.state", "<p");
    EXPECT_EQ(Install(), "");
    remove();
}

TEST_F(PackageInstallerTest, AFileOfTheUsersGivesWayAndIsKept)
{
    ZXmlItem script = MakeScript("Plugins");
    AddFile(AddFolder(script, "A.vst3"), "A.so", "ours");
    for (const char* name : {"B.so", "C.so", "same.so"})
        AddFile(script, name, "ours");
    AddFile(AddFolder(script, "Effects"), "D.so", "ours");
    Pack(script);
    Save("vst/Effects", "mine");
    Save("vst/A.vst3/A.so", "mine");
    Save("vst/A.vst3/more", "mine");
    Save("vst/B.so", "mine");
    Save("vst/same.so", "ours");
    Save("build/C.so", "mine");
    MakeLink("../build/C.so", "vst/C.so");
    const std::string kept = "A.vst3.backup/;A.vst3.backup/A.so=mine;A.vst3.backup/more=mine;B.so.backup=mine;"
                             "C.so.backup=mine;Effects.backup=mine";
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Load(Path("vst/B.so")) + Load(Path("vst/C.so")), "oursours");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("vst"), kept);
    EXPECT_EQ(Read("build"), "C.so=mine");

    // A link may lead nowhere.
    MakeLink("nowhere", "vst/A.vst3");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Uninstall(), "");
    ZFile::Delete(Path("vst/A.vst3.backup2"));
    EXPECT_EQ(Read("vst"), kept);

    // Another package's file is ours.
    EXPECT_EQ(Install(), "");
    m_job.statePath = Path("other.state");
    script.begin()->begin()->SetAttribute("content", "newer");
    Pack(script);
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("vst"), kept);
}

TEST_F(PackageInstallerTest, WhatTheUserPutsInPlaceOfOurFilesIsHis)
{
    const auto pack = [&](const char* content) {
        ZXmlItem script = MakeScript("Plugins");
        for (const char* name : {"A.vst3", "B.vst3"}) {
            ZXmlItem& bundle = AddFolder(script, name);
            AddFile(bundle, "info", content);
            AddFile(bundle, "x.so", content);
        }
        for (const char* name : {"C.so", "D.so", "E"})
            AddFile(script, name, content);
        Pack(script);
    };
    const std::string mine
        = "A.vst3/;A.vst3/x.so=mine;B.vst3/;B.vst3/info=mine;B.vst3/x.so=mine;C.so=mine;D.so=mine;E/;E/f=mine";
    const std::string kept = "A.vst3/;A.vst3.backup/;A.vst3.backup/x.so=mine;A.vst3/info=new;A.vst3/x.so=new;B.vst3/;"
                             "B.vst3.backup/;B.vst3.backup/info=mine;B.vst3.backup/x.so=mine;B.vst3/info=new;"
                             "B.vst3/x.so=new;C.so=new;C.so.backup=mine;D.so=new;D.so.backup=mine;E=new;E.backup/;"
                             "E.backup/f=mine";
    const struct {
        const char* name;
        std::function<std::string()> act;
        std::string after;
        size_t notes;
    } cases[] = {
        {"second installation", [&] { return Install(); }, kept, 2},
        {"update",
            [&] {
                m_job.version = "17.02";
                return Install();
            },
            kept, 2},
        {"removal", [&] { return Uninstall(); }, mine, 5},
        {"new folder",
            [&] {
                m_target.vstFolder = Path("new");
                return Install();
            },
            mine, 5},
        {"failed installation",
            [&] {
                platform::testing::FullDisk disk(20'000);
                pack(std::string(300'000, 'x').c_str());
                return Install().empty() ? "no failure" : "";
            },
            mine, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        pack("old");
        m_job.version = "17.01";
        m_target.vstFolder = Path("vst");
        EXPECT_EQ(Install(), "");
        ZFile::DeleteFolder(Path("vst/A.vst3"));
        for (const char* name : {"dev/A.vst3/x.so", "vst/B.vst3/info", "vst/B.vst3/x.so", "dev/C.so", "vst/D.so"})
            Save(name, "mine");
        MakeLink("../dev/A.vst3", "vst/A.vst3");
        for (const char* name : {"vst/C.so", "vst/E"})
            ZFile::Delete(Path(name));
        MakeLink("../dev/C.so", "vst/C.so");
        Save("vst/E/f", "mine");
        pack("new");
        EXPECT_EQ(c.act(), "");
        EXPECT_EQ(Read("vst"), c.after);
        EXPECT_EQ(Read("dev"), "A.vst3/;A.vst3/x.so=mine;C.so=mine");
        EXPECT_EQ(m_notes.size(), c.notes) << Join(m_notes, u"\n").ToUtf8();
        // The user's build is no longer on record.
        EXPECT_EQ(Uninstall(), "");
        EXPECT_EQ(Read("dev"), "A.vst3/;A.vst3/x.so=mine;C.so=mine");
        ZFile::DeleteFolder(Path("vst"));
    }
}

TEST_F(PackageInstallerTest, WhatAnotherUserHasInstalledServesBothAndStays)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    const auto pack = [&](const char* version) {
        ZXmlItem script = MakeScript("Plugins");
        ZXmlItem& bundle = AddFolder(script, "A.vst3");
        AddFile(AddFolder(bundle, version), "info", "i");
        AddFile(bundle, "A.so", version);
        AddFile(script, "B.so", version);
        Pack(script);
        m_job.version = version;
    };
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    const ZString ownRecord = m_job.statePath;
    // Whether the other user succeeds, and is told that the plug-ins are root's.
    const auto runAsOther = [&](auto&& action, bool isTold) {
        m_job.statePath = Path("other/test.state");
        const bool isDone
            = platform::testing::RunAsUser([&] { return action().empty() && m_notes.size() == (isTold ? 1U : 0U); });
        m_job.statePath = ownRecord;
        return isDone;
    };
    for (const int access : {0755, 0777, 01777}) {
        SCOPED_TRACE(access);
        pack("1");
        EXPECT_EQ(Install(), "");
        for (const char* folder : {"vst", "vst/A.vst3"})
            platform::testing::SetAccess(Path(folder).ToUtf8().c_str(), access);
        EXPECT_TRUE(runAsOther([&] { return Install(); }, false));
        pack("2");
        EXPECT_TRUE(runAsOther([&] { return Install(); }, true));
        EXPECT_EQ(Read("vst"), "A.vst3/;A.vst3/1/;A.vst3/1/info=i;A.vst3/A.so=1;B.so=1");
        // More would change nothing.
        m_job.statePath = Path("other/test.state");
        EXPECT_TRUE(platform::testing::RunAsUser(
            [&] { return ZInstallRecord::HasInstalled(m_job.statePath, m_job.version, {}, m_target); }));
        m_job.statePath = ownRecord;
        EXPECT_EQ(Install(), "");
        EXPECT_TRUE(runAsOther([&] { return Install(); }, false));
        EXPECT_TRUE(runAsOther([&] { return Uninstall(); }, true));
        EXPECT_EQ(Read("vst"), "A.vst3/;A.vst3/2/;A.vst3/2/info=i;A.vst3/A.so=2;B.so=2");
        EXPECT_EQ(Uninstall(), "");
        EXPECT_EQ(Read("vst"), "");
    }
}

TEST_F(PackageInstallerTest, AFormerCopyStaysWhileAnothersIsInTheNewFolder)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    const auto pack = [&](const char* version) {
        ZXmlItem script = MakeScript("Plugins");
        AddFile(AddFolder(script, "A.vst3"), "A.so", version, GetTime(version).c_str());
        AddFile(script, "B.so", version, GetTime(version).c_str());
        ZXmlItem& copy = script.AddSubItem("copy");
        copy.SetAttribute("name", "Plugins (VST3)");
        copy.SetAttribute("destination", "{data}");
        Pack(script);
        m_job.version = version;
    };
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    const auto run = [&](auto&& action) {
        m_job.statePath = Path("other/test.state");
        EXPECT_TRUE(platform::testing::RunAsUser(action));
        m_job.statePath = Path("test.state");
    };
    pack("17.01");
    m_target.formats.vst3 = false;
    EXPECT_EQ(Install(), "");
    const std::string others = Read("vst");
    m_target.formats = {};
    pack("17.02");
    m_target.vstFolder = Path("own");
    run([&] { return Install().empty(); });
    const std::string own = Read("own");
    m_target.vstFolder = Path("vst");
    // Each time he is told of the own copies, and of the other user's while they are of another version.
    const auto isTold = [&](size_t count) {
        std::set<ZString> notes;
        const auto namesOwn = [&](const ZString& note) { return note.Find(Path("own") + "\" stay") >= 0; };
        return ZInstallRecord::HasInstalled(m_job.statePath, "17.02", {}, m_target, &notes) && notes.size() == count
            && std::ranges::any_of(notes, namesOwn) && Install().empty() && m_notes.size() == count
            && std::ranges::any_of(m_notes, namesOwn);
    };
    for (int i = 0; i < 2; ++i) {
        run([&] { return isTold(2); });
        EXPECT_EQ(Read("vst"), others);
        EXPECT_EQ(Read("own"), own);
    }
    m_target.formats.vst3 = false;
    EXPECT_EQ(Install(), "");
    m_target.formats = {};
    run([&] { return isTold(1); });
    EXPECT_EQ(Uninstall(), "");
    run([&] { return Install().empty() && m_notes.empty(); });
    EXPECT_EQ(Read("vst"), own);
    EXPECT_EQ(Read("own"), "");
}

// Copied files have another time, and nothing else.
TEST_F(PackageInstallerTest, ACopyOfOurFilesIsOurs)
{
    ZXmlItem script = MakeScript("Plugins");
    AddFile(AddFolder(script, "A.vst3"), "A.so", "ours");
    Pack(script);
    for (const bool isRemoved : {true, false}) {
        EXPECT_EQ(Install(), "");
        ZFile::CopyFolder(Path("vst/A.vst3"), Path("disk/A.vst3"));
        ZFile::DeleteFolder(Path("vst/A.vst3"));
        MakeLink("../disk/A.vst3", "vst/A.vst3");
        EXPECT_EQ(isRemoved ? Uninstall() : Install(), "");
        EXPECT_EQ(Read("disk"), isRemoved ? "" : "A.vst3/;A.vst3/A.so=ours");
        EXPECT_EQ(Read("vst"), isRemoved ? "" : "A.vst3/;A.vst3/A.so=ours");
    }
}

TEST_F(PackageInstallerTest, ACheckThatClosingHasEndedIsNoAnswer)
{
    ZXmlItem script = MakeScript("Plugins");
    AddFile(AddFolder(script, "A.vst3"), "A.so", "17.01");
    Pack(script);
    EXPECT_EQ(Install(), "");
    // By its time alone nobody knows whether it is still ours.
    const ZDateTime time = ZDateTime::Parse("2024-05-06 07:08:09");
    ZFile::SetTimes(Path("vst/A.vst3/A.so"), &time);
    script = MakeScript("Plugins");
    AddFile(AddFolder(script, "A.vst3"), "A.so", "17.02");
    Pack(script);
    m_job.version = "17.02";

    platform::main_thread::refuseCalls(true);
    EXPECT_NE(Install(), "");
    EXPECT_NE(Uninstall(), "");
    platform::main_thread::refuseCalls(false);
    EXPECT_EQ(Read("vst"), "A.vst3/;A.vst3/A.so=17.01");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("vst"), "A.vst3/;A.vst3/A.so=17.02");
}

TEST_F(PackageInstallerTest, ClosingLeavesTheLookForFormerCopiesToTheNextInstallation)
{
    ZXmlItem script = MakeScript("Plugins");
    script.SetAttribute("detectitems", 1);
    for (const char* name : {"Alpha.so", "Beta.so"})
        AddFile(script, name, "a");
    Pack(script);
    m_job.plugins = {"Beta"};
    EXPECT_EQ(Install(), "");
    // The plug-in is removed while its drive is away, and later has other times there.
    ZFile::Rename(Path("vst"), Path("away"));
    MakeLink("drive", "vst");
    EXPECT_NE(Uninstall(), "");
    ZFile::Rename(Path("away"), Path("drive"));
    const ZDateTime time = ZDateTime::Parse("2024-05-06 07:08:09");
    ZFile::SetTimes(Path("drive/Beta.so"), &time);

    m_job.plugins = {"Alpha"};
    platform::main_thread::refuseCalls(true);
    EXPECT_EQ(Install(), "");
    platform::main_thread::refuseCalls(false);
    EXPECT_EQ(Read("drive"), "Alpha.so=a;Beta.so=a");
    EXPECT_TRUE(ZInstallRecord::ReadInstalled(m_job.statePath).plugins.contains(u"Alpha"));
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("drive"), "Alpha.so=a");
}

// The user has deleted the records, or has got an older copy of them back.
TEST_F(PackageInstallerTest, WithoutTheirRecordFilesAreTakenOverOrKept)
{
    const auto install = [&](const char* version) {
        ZXmlItem script = MakeScript("Plugins");
        ZXmlItem& bundle = AddFolder(script, "A.vst3");
        const std::string time = GetTime(version);
        AddFile(AddFolder(bundle, "folder"), "info", "info", time.c_str());
        AddFile(bundle, "A.so", version, time.c_str());
        AddFile(script, "B.so", version, time.c_str());
        Pack(script);
        m_job.version = version;
        EXPECT_EQ(Install(), "");
    };
    const std::string other = "A.vst3.backup/;A.vst3.backup/A.so=17.02;A.vst3.backup/folder/;"
                              "A.vst3.backup/folder/info=info;B.so.backup=17.02";
    install("17.01");
    const std::string older = Load(m_job.statePath);
    for (const char* next : {"17.02", "17.03"}) {
        for (const bool isLost : {true, false}) {
            SCOPED_TRACE(testing::Message() << next << ' ' << isLost);
            install("17.02");
            if (isLost)
                ZFile::Delete(m_job.statePath);
            else
                Save("test.state", older);
            install(next);
            const bool isKept = next == std::string_view("17.03");
            EXPECT_EQ(m_notes.size(), isKept ? 1U : 0U);
            EXPECT_EQ(Uninstall(), "");
            EXPECT_EQ(Read("vst"), isKept ? other : "");
            if (isKept)
                ZFile::DeleteFolder(Path("vst"));
        }
    }
}

// An older version has sounded better.
TEST_F(PackageInstallerTest, AnOlderVersionThatTheUserPutsBackIsHis)
{
    const auto install = [&](const char* version, const char* content) {
        ZXmlItem script = MakeScript("Plugins");
        ZXmlItem& bundle = AddFolder(script, "A.vst3");
        const std::string time = GetTime(version);
        AddFile(bundle, content, content, time.c_str());
        AddFile(bundle, "A.so", content, time.c_str());
        AddFile(script, "B.so", content, time.c_str());
        Pack(script);
        m_job.version = version;
        EXPECT_EQ(Install(), "");
    };
    const struct {
        const char* version;
        bool isRemovedBefore;
    } cases[] = {{"17.02", false}, {"17.03", false}, {"17.03", true}};
    const std::string kept = "A.vst3.backup/;A.vst3.backup/A.so=old;A.vst3.backup/old=old;B.so.backup=old";
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.version << ' ' << c.isRemovedBefore);
        install("17.01", "old");
        ZFile::Rename(Path("vst"), Path("kept"));
        install("17.02", "newer");
        if (c.isRemovedBefore)
            EXPECT_EQ(Uninstall(), "");
        else
            ZFile::DeleteFolder(Path("vst"));
        ZFile::Rename(Path("kept"), Path("vst"));
        install(c.version, "newer");
        EXPECT_GE(Join(m_notes, u"\n").Find(u"Other versions of these plugins were there: A, B. "), 0);
        EXPECT_EQ(Uninstall(), "");
        EXPECT_EQ(Read("vst"), kept);
        // The next one has deleted the settings.
        ZFile::Delete(m_job.statePath);
        ZFile::Rename(Path("vst/B.so.backup"), Path("vst/B.so"));
        install("17.04", "newest");
        EXPECT_EQ(Uninstall(), "");
        EXPECT_EQ(Read("vst"), kept);
        ZFile::DeleteFolder(Path("vst"));
    }
    // He chooses the folder in which he has kept it.
    install("17.01", "old");
    ZFile::Rename(Path("vst"), Path("kept"));
    install("17.02", "newer");
    m_target.vstFolder = Path("kept");
    install("17.02", "newer");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("kept"), kept);
}

TEST_F(PackageInstallerTest, WhatIsOnADriveThatIsAwayStaysOnRecord)
{
    ZXmlItem script = MakeScript("Plugins");
    AddFile(script, "A.so", "a");
    Pack(script);
    EXPECT_EQ(Install(), "");
    ZXmlItem record;
    record.LoadFromFile(m_job.statePath);
    record.GetSubItem("installed").begin()->SetAttribute("mount", "/no drive");
    SaveXmlToFile(record, m_job.statePath);
    ZFile::Rename(Path("vst"), Path("away"));
    for (int i = 0; i < 2; ++i) {
        EXPECT_NE(Uninstall().find(Path("vst").ToUtf8()), std::string::npos);
        EXPECT_NE(
            Install().find(Path("vst").ToUtf8() + "\" can't be reached. Mount its drive and try again. Or choose "),
            std::string::npos);
    }
    ZFile::Rename(Path("away"), Path("vst"));
    EXPECT_EQ(Uninstall(), "");
    EXPECT_FALSE(ZFile::Exists(Path("vst")));

    // The user has deleted the folder himself.
    EXPECT_EQ(Install(), "");
    ZFile::DeleteFolder(Path("vst"));
    EXPECT_EQ(Uninstall(), "");
    EXPECT_FALSE(ZInstallRecord::ListsFiles(m_job.statePath));
}

TEST_F(PackageInstallerTest, ARemovalTakesWhatItReachesAndTheRestLater)
{
    ZXmlItem script = MakeScript("Plugins");
    script.SetAttribute("detectitems", 1);
    for (const char* name : {"Alpha.so", "Beta.so", "Gamma.so"})
        AddFile(script, name, "a");
    ZXmlItem& copy = script.AddSubItem("copy");
    copy.SetAttribute("name", "Plugins (VST3)");
    copy.SetAttribute("destination", "{data}");
    for (const char* name : {"Alpha.vst3", "Beta.vst3", "Gamma.vst3"})
        AddFile(AddFolder(copy, name), "a", "a");
    Pack(script);
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    platform::testing::SetAccess(m_job.packagePath.ToUtf8().c_str(), 0644);
    const auto run = [](const auto& action) { EXPECT_TRUE(platform::testing::RunAsUser(action)); };
    const auto expectInstalled = [&](const char* names) {
        EXPECT_EQ(Join(ZInstallRecord::ReadInstalled(m_job.statePath).plugins.GetFileNames(), u";"), names);
    };
    m_job.plugins = {"Alpha", "Beta", "Gamma"};
    run([&] { return Install().empty(); });
    ZFile::Rename(Path("vst"), Path("away"));
    MakeLink("drive", "vst");
    platform::testing::SetAccess(Path("vst3/Beta.vst3").ToUtf8().c_str(), 0555);
    m_job.plugins = {"Alpha", "Beta"};
    run([&] {
        const std::string failure = Uninstall();
        return failure.find("Alpha.so, Beta.so") != std::string::npos
            && failure.find("Beta.vst3/a\". Permission denied") != std::string::npos
            && m_removed == ZStringArray{Path("vst3/Alpha.vst3")};
    });
    // What is out of reach is gone for the user, and what merely can't be deleted isn't.
    expectInstalled("Beta;Gamma");
    platform::testing::SetAccess(Path("vst3/Beta.vst3").ToUtf8().c_str(), 0755);
    run([&] { return !Uninstall().empty(); });
    expectInstalled("Gamma");
    EXPECT_EQ(Read("vst3"), "Gamma.vst3/;Gamma.vst3/a=a");

    // The drive is back at the second one.
    m_job.plugins = {"Gamma"};
    m_target.vstFolder = Path("new");
    run([&] { return Install().empty(); });
    EXPECT_EQ(Read("away"), "Alpha.so=a;Beta.so=a;Gamma.so=a");
    ZFile::Rename(Path("away"), Path("drive"));
    const auto hasInstalled = [&] {
        return ZInstallRecord::HasInstalled(m_job.statePath, m_job.version, m_job.plugins.GetFileNames(), m_target);
    };
    run([&] { return !hasInstalled(); });
    // What can't be deleted there doesn't keep the others from a new version.
    m_job.version = "17.02";
    platform::testing::SetAccess(Path("drive").ToUtf8().c_str(), 0555);
    run([&] { return Install().empty() && m_failures.size() == 1 && m_failures[0].Find(u"Alpha.so") >= 0; });
    EXPECT_EQ(ZInstallRecord::ReadInstalled(m_job.statePath).version, "17.02");
    run([&] { return !hasInstalled(); });
    platform::testing::SetAccess(Path("drive").ToUtf8().c_str(), 0755);
    run([&] { return Install().empty() && m_failures.empty(); });
    run(hasInstalled);
    EXPECT_EQ(Read("drive"), "");
    EXPECT_EQ(Read("new"), "Gamma.so=a");

    // Without another installation, "Uninstall all" takes the rest.
    ZFile::Rename(Path("new"), Path("away"));
    MakeLink("other drive", "new");
    m_job.removesAll = true;
    run([&] { return !Uninstall().empty(); });
    expectInstalled("");
    EXPECT_TRUE(ZInstallRecord::ListsFiles(m_job.statePath));
    ZFile::Rename(Path("away"), Path("other drive"));
    run([&] { return Uninstall().empty(); });
    EXPECT_EQ(Read("other drive"), "");
    EXPECT_FALSE(ZInstallRecord::ListsFiles(m_job.statePath));
}

TEST_F(PackageInstallerTest, PluginsMovedToADriveBehindALinkStayOnRecord)
{
    ZXmlItem script = MakeScript("Plugins");
    ZXmlItem& folder = AddFolder(script, "Effects");
    AddFile(AddFolder(folder, "A.vst3"), "A.so", "a");
    AddFile(folder, "B.so", "b");
    Pack(script);
    EXPECT_EQ(Install(), "");
    ZFile::Rename(Path("vst/Effects"), Path("drive"));
    MakeLink("../drive", "vst/Effects");

    ZFile::Rename(Path("drive"), Path("away"));
    EXPECT_NE(Uninstall().find(Path("vst/Effects").ToUtf8() + "\" can't be reached"), std::string::npos);
    ZFile::Rename(Path("away"), Path("drive"));
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("drive"), "");
}

TEST_F(PackageInstallerTest, PresetsOnADriveThatIsAwayHoldUpNothingElse)
{
    // The user has moved the file, or the folder around it.
    for (const char* moved : {"Corvinta/Sub/A.presets", "Corvinta/Sub"}) {
        SCOPED_TRACE(moved);
        const auto install = [&](const char* version, const char* presets) {
            ZXmlItem script = MakeScript();
            AddFile(AddFolder(script, "Sub"), "A.presets", Presets(presets));
            AddFile(script, "B", version);
            Pack(script);
            m_job.version = version;
            return Install();
        };
        EXPECT_EQ(install("17.01", "a"), "");
        ZFile::Rename(Path(moved), Path("away"));
        MakeLink((m_folder + "/drive").ToUtf8().c_str(), moved);
        EXPECT_EQ(install("17.02", "b"), "");
        EXPECT_EQ(m_failures.size(), 1u);
        EXPECT_EQ(Load(Path("Corvinta/B")), "17.02");
        ZFile::Rename(Path("away"), Path("drive"));
        EXPECT_EQ(install("17.02", "b"), "");
        EXPECT_EQ(m_failures.size(), 0u);
        EXPECT_EQ(ReadPresets(Path("Corvinta/Sub/A.presets")), "ab");

        ZFile::Rename(Path("drive"), Path("away"));
        EXPECT_EQ(install("17.02", "b"), "");
        EXPECT_EQ(m_failures.size(), 0u);
        EXPECT_EQ(Uninstall(), "");
        EXPECT_FALSE(ZFile::Exists(Path("Corvinta/B")));
        EXPECT_FALSE(ZInstallRecord::ListsFiles(m_job.statePath));
        ZFile::Rename(Path("away"), Path("drive"));
        EXPECT_EQ(ReadPresets(Path("Corvinta/Sub/A.presets")), "ab");
        ZFile::DeleteFolder(Path("Corvinta"));
        ZFile::DeleteFolder(Path("drive"));
    }
}

TEST_F(PackageInstallerTest, APluginLeavesItsFormerFolder)
{
    ZXmlItem script = MakeScript("Plugins");
    script.SetAttribute("detectitems", 1);
    for (const char* name : {"Alpha.so", "Beta.so"})
        AddFile(script, name, "a");
    ZXmlItem& copy = script.AddSubItem("copy");
    copy.SetAttribute("name", "Plugins (VST3)");
    copy.SetAttribute("destination", "{data}");
    for (const char* name : {"Alpha.vst3", "Beta.vst3"})
        AddFile(AddFolder(copy, name), "a", "a");
    Pack(script);
    m_job.plugins = {"Alpha", "Beta"};
    EXPECT_EQ(Install(), "");
    Save("vst3/mine", "m");

    // VST stays as it is, and so does the plug-in that isn't installed again.
    m_target.vst3Folder = Path("new vst3");
    m_target.vstFolder = Path("new vst");
    m_target.formats.vst = false;
    m_job.plugins = {"Alpha"};
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=a;Beta.so=a");
    EXPECT_EQ(Read("vst3"), "Beta.vst3/;Beta.vst3/a=a;mine=m");
    EXPECT_EQ(Read("new vst3"), "Alpha.vst3/;Alpha.vst3/a=a");
    // The same folder with another name.
    MakeLink("new vst3", "link");
    m_target.vst3Folder = Path("link");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("new vst3"), "Alpha.vst3/;Alpha.vst3/a=a");
    // The user has moved the plug-in already, and left a link to it.
    ZFile::CreatePath(Path("third vst3"));
    ZFile::Rename(Path("new vst3/Alpha.vst3"), Path("third vst3/Alpha.vst3"));
    MakeLink("../third vst3/Alpha.vst3", "new vst3/Alpha.vst3");
    m_target.vst3Folder = Path("third vst3");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("third vst3"), "Alpha.vst3/;Alpha.vst3/a=a");
    // One format leaves the folder of both.
    m_target.formats = {};
    m_target.vstFolder = Path("third vst3");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("third vst3"), "Alpha.so=a;Alpha.vst3/;Alpha.vst3/a=a");
    m_target.vstFolder = Path("new vst");
    EXPECT_EQ(Install(), "");
    EXPECT_EQ(Read("third vst3"), "Alpha.vst3/;Alpha.vst3/a=a");
    m_job.removesAll = true;
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Read("vst3") + Read("vst") + Read("new vst") + Read("new vst3") + Read("third vst3"), "mine=m");
}

TEST_F(PackageInstallerTest, ACopyThatStaysInAFormerFolderFailsNoInstallation)
{
    ZXmlItem script = MakeScript("Plugins");
    AddFile(script, "A.so", "a");
    Pack(script);
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    platform::testing::SetAccess(m_job.packagePath.ToUtf8().c_str(), 0644);
    const auto install
        = [&](size_t failures) { return Install().empty() && m_failures.size() == failures && !m_installed.empty(); };
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return install(0); }));
    m_target.vstFolder = Path("new");
    platform::testing::SetAccess(Path("vst").ToUtf8().c_str(), 0555);
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return install(1); }));
    EXPECT_EQ(Read("vst") + Read("new"), "A.so=aA.so=a");
    platform::testing::SetAccess(Path("vst").ToUtf8().c_str(), 0755);
    m_job.repairs = true;
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return install(0); }));
    EXPECT_EQ(Read("vst") + Read("new"), "A.so=a");
}

TEST_F(PackageInstallerTest, AFileMayBecomeAFolderAndBack)
{
    const auto install = [&](const char* package, const char* name, bool asFolder) {
        ZXmlItem script = MakeScript(package);
        AddFile(asFolder ? AddFolder(script, name) : script, asFolder ? "inner" : name, "f");
        Pack(script);
        EXPECT_EQ(Install(), "") << name << asFolder;
    };
    for (const bool asFolder : {false, true, false}) {
        m_job.statePath = Path("data.state");
        install("Data", "Hall", asFolder);
        EXPECT_EQ(Read("Corvinta"), asFolder ? "Hall/;Hall/inner=f" : "Hall=f");
        m_job.statePath = Path("plugins.state");
        install("Plugins", "A.vst3", asFolder);
        EXPECT_EQ(Read("vst"), asFolder ? "A.vst3/;A.vst3/inner=f" : "A.vst3=f");
        // In a folder of the user's, which may have folders of his.
        m_job.statePath = Path("more.state");
        m_target.vstFolder = Path("chosen");
        install("Plugins", "Hall", asFolder);
        EXPECT_EQ(Read("chosen"), asFolder ? "Hall/;Hall/inner=f" : "Hall=f");
        m_target.vstFolder = Path("vst");
    }

    // What the user has in such a folder is kept with it.
    m_job.statePath = Path("data.state");
    for (const char* name : {"inner", "more"}) {
        install("Data", "Hall", true);
        Save(ZString("Corvinta/Hall/") + name, "mine");
        install("Data", "Hall", false);
        EXPECT_EQ(Load(Path(ZString("Corvinta/Hall.backup/") + name)), "mine");
        ZFile::DeleteFolder(Path("Corvinta/Hall.backup"));
    }
}

TEST_F(PackageInstallerTest, AProgramThatHangsCanBeLeft)
{
    ZXmlItem script = MakeScript();
    AddFile(script, "setup", "#!/bin/sh\nsleep 1000\n");
    script.AddSubItem("execute").SetValue("setup");
    Pack(script);
    progress.SetAbortRequested(true);
    EXPECT_NE(Install().find("setup"), std::string::npos);
}

namespace {

// Packages that change at random, and a user who writes, moves and deletes anything in their folders.
class RandomPackagesTest : public PackageInstallerTest {
protected:
    void SetUp() override
    {
        PackageInstallerTest::SetUp();
        dialogs.onRewrite = [this] {
            dialogs.rewrites = Pick({ZDialogs::Rewrite::Yes, ZDialogs::Rewrite::No, ZDialogs::Rewrite::Ignore});
        };
        dialogs.retries
            = [this] { return Pick({ZDialogs::Retry::TryAgain, ZDialogs::Retry::Ignore, ZDialogs::Retry::Cancel}); };
    }

    int Roll(int count) { return int(m_random() % unsigned(count)); }
    template <class T, size_t N> T Pick(const T (&choices)[N]) { return choices[Roll(N)]; }

    void AddItems(ZXmlItem& parent, bool hasPlugins, int depth = 0)
    {
        for (const char* name : {"a", "b.txt", "X.presets", "Ypresets.xml", "A.vst3", "A.so", "d"}) {
            if (Roll(2))
                continue;
            const bool isBundle = name == std::string_view("A.vst3");
            if (depth < 2 && (isBundle ? hasPlugins : Roll(4) == 0)) {
                ZXmlItem& folder = AddFolder(parent, name);
                folder.SetAttribute("op", Pick({"create", "delete", "leave"}));
                // In a bundle, such files are the plug-in's.
                if (!hasPlugins)
                    folder.SetAttribute(Pick({"rewritable", "uninstall"}), Roll(2));
                AddItems(folder, hasPlugins, depth + 1);
            } else {
                const std::string content = "version " + std::to_string(m_version);
                AddFile(
                    parent, name, ZString(name).ContainsNoCase(u"presets") ? Presets("p") : content, GetTime().c_str())
                    .SetAttribute("op", Pick({"create", "create", "update", "delete", "leave"}));
            }
        }
    }
    std::string GetTime() const
    {
        return ZDateTime::FromSeconds(ZDateTime::Parse(Time).ToSeconds() + 10 * m_version).ToText().ToUtf8();
    }

    void ChangePackage()
    {
        const int package = Roll(3);
        const bool hasPlugins = package == 0;
        m_job.statePath = Path("package" + ZString::FromInt(package) + ".state");
        m_job.repairs = !Roll(4);
        m_target.vstFolder = Path(Pick({"vst", "vst", "other"}));
        if (!Roll(4)) {
            m_job.removesAll = true;
            Uninstall();
            return;
        }
        m_job.version = ZString::FromInt(++m_version);
        ZXmlItem script = MakeScript(hasPlugins ? "Plugins" : "Data");
        if (!hasPlugins)
            for (const char* attribute : {"rewritable", "uninstall", "mergepresets"})
                script.SetAttribute(attribute, Roll(4) ? 1 : 0);
        AddItems(script, hasPlugins);
        if (!Roll(5))
            AddFile(script, "z", std::string(300'000, 'z'));
        Pack(script);
        const platform::testing::FullDisk disk(200'000);
        Install();
    }

    ZStringArray FindFiles() const
    {
        ZStringArray files;
        for (const ZString& file : ZFile::GetFileList(m_folder, {}, {.recursive = true}))
            if (GetDirectory(file) != m_folder)
                files.push_back(file);
        return files;
    }

    void ActAsUser()
    {
        const ZStringArray files = FindFiles();
        ZString path = Path(ZString(Pick({"Corvinta", "vst"})) + Pick({"/", "/d/", "/A.vst3/"})
            + Pick({"a", "b.txt", "X.presets", "Ypresets.xml", "A.so", "d"}));
        if (!files.empty() && Roll(4))
            path = files[size_t(Roll(int(files.size())))];
        Attempt("Act", [&] {
            if (!Roll(8))
                ZFile::Delete(path);
            else if (Roll(8))
                Write(path);
            else
                MoveFolder(GetDirectory(path));
        });
        // What he has overwritten himself is gone.
        std::erase_if(
            m_texts, [texts = ReadAll()](const std::string& text) { return texts.find(text) == std::string::npos; });
    }
    // Perhaps to another disk, with a link to it in its place.
    void MoveFolder(const ZString& path)
    {
        const ZString moved = Path("moved/" + ZString::FromInt(++m_textCount));
        ZFile::CreatePath(GetDirectory(moved));
        ZFile::Rename(path, moved);
        if (Roll(2))
            platform::testing::MakeLink(moved.ToUtf8().c_str(), path.ToUtf8().c_str());
    }
    void Write(const ZString& path)
    {
        const std::string text = "text" + std::to_string(1000 + ++m_textCount);
        ZFile::CreatePath(GetDirectory(path));
        ZFileStream file(path, ZFileMode::Create);
        // Some preset files are damaged.
        file.WriteText(ZString(std::string_view(
            path.ContainsNoCase(u"presets") && Roll(4) ? "<presets><preset name=\"" + text + "\"/></presets>" : text)));
        file.Close();
        m_texts.push_back(text);
    }
    std::string ReadAll() const
    {
        std::string all;
        // A link may lead nowhere.
        for (const ZString& file : FindFiles())
            Attempt("Read", [&] { all += Load(file) + '\n'; });
        return all;
    }

    std::minstd_rand m_random;
    int m_version = 0;
    int m_textCount = 0;
    std::vector<std::string> m_texts;
};

}

// Other and more sequences: --gtest_random_seed=N.
TEST_F(RandomPackagesTest, NothingThatTheUserHasWrittenIsEverLost)
{
    const int32_t seed = GTEST_FLAG_GET(random_seed);
    for (int32_t sequence = 0; sequence < (seed ? 1000 : 10); ++sequence) {
        m_random.seed(unsigned(seed * 1000 + sequence + 1));
        ZFile::DeleteFolder(m_folder);
        ZFile::CreatePath(m_folder);
        m_texts.clear();
        m_version = m_textCount = 0;
        for (int step = 0; step < 10; ++step) {
            ChangePackage();
            const std::string all = ReadAll();
            for (const std::string& text : m_texts)
                ASSERT_NE(all.find(text), std::string::npos) << text << ", sequence " << sequence << ", step " << step;
            ActAsUser();
        }
    }
}
