#include "install/model/model.h"
#include "data/file/testing/test_folder.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include "install/model/version.h"
#include "runtime/folders.h"

namespace {

class ModelTest : public FolderTest {
protected:
    // Puts plug-ins on record: items "plugin".
    void Record(const std::string& plugins) const
    {
        Save("Installed/BINEffects_binx64.state", "<s><installed version=\"17.01\">" + plugins + "</installed></s>");
    }
};

ZXmlItem Parse(const std::string& content)
{
    const std::string text = "<root>" + content + "</root>";
    ZMemoryStream stream(text.data(), int64_t(text.size()));
    ZXmlItem tree;
    tree.LoadXmlText(stream);
    return tree;
}

// From what the root of each tree holds.
ZCatalogue MakeCatalogue(const std::string& definition, const std::string& database = "<versions/>")
{
    return {.installerDefinition = Parse(definition), .installerDatabase = Parse(database)};
}

}

TEST(PackageVersion, ComparesTwoDigitsAndALetter)
{
    struct {
        const char* a;
        const char* b;
        int expected;
    } cases[] = {
        {"17", "17", 0},
        {"9", "10", -1},
        {"1", "01", 0},
        {"17", "17b", -1},
        {"17c", "17b", 1},
        {"105", "100", 1},
        {"1a", "01", 1},
        {"1b", "01a", 1},
        {"", "0", 0},
        {"-1", "0", -1},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.a << " " << c.b);
        EXPECT_EQ(CompareVersionPart(c.a, c.b), c.expected);
        EXPECT_EQ(CompareVersionPart(c.b, c.a), -c.expected);
    }
    EXPECT_TRUE(IsNewerPackageVersion("17.2", "17.01.09"));
    EXPECT_FALSE(IsNewerPackageVersion("17.01", "17.1"));
    EXPECT_FALSE(IsNewerPackageVersion("17.01.05", "17.01"));
}

TEST_F(ModelTest, RunsTheKernelForItsProcessor)
{
    const std::string low = R"(<files path="low" name="Kernel" archmax="avx2"/>)";
    const std::string high = R"(<files path="high" name="Kernel" archmin="AVX2"/>)";
    const struct {
        std::string files;
        ZInstructionSet level;
        const char* enabled;
    } cases[] = {
        {low + high, ZInstructionSet::Avx, "low"},
        {low + high, ZInstructionSet::Avx512, "high"},
        // None fits, then two do: the one that runs everywhere.
        {low + R"(<files path="high" name="Kernel" archmin="avx512"/>)", ZInstructionSet::Avx2, "low"},
        {low + high + R"(<files path="y" name="Other" archmin="sse2"/>)", ZInstructionSet::Avx2, "low"},
        {R"(<files path="mac" archmin="sse2" mac="1"/><files path="all"/>)", ZInstructionSet::Avx2, "all"},
        {R"(<files path="low" name="Kernel old" archmax="avx2"/><files path="high" name="kernel new" archmin="avx512"/>)",
            ZInstructionSet::Avx2, "low"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.files);
        ZInstallModel model(m_folder);
        model.SetCatalogue(MakeCatalogue(c.files), c.level);
        ZString enabled;
        for (const ZInstallerPackage& package : model.packages)
            if (package.IsArchitectureEnabled() && package.GetLogicalName() != "Other")
                enabled += package.GetName();
        EXPECT_EQ(enabled, c.enabled);
    }
}

TEST_F(ModelTest, TheKernelsVersionIsThatForThisProcessor)
{
    ZInstallModel model(m_folder);
    model.SetCatalogue(
        MakeCatalogue(
            R"(<files path="low" name="Kernel" archmax="avx2"/><files path="high" name="Kernel" archmin="avx2"/>)",
            R"(<packages name="low"><v version="17.01" time="2024-01-01 00:00:00"/></packages>
               <packages name="high"><v version="17.02" time="2024-01-01 00:00:00"/></packages>)"),
        ZInstructionSet::Avx);
    for (ZInstallerPackage& package : model.packages)
        package.TakeVersion(ZVersionChoice::Latest());
    EXPECT_EQ(model.GetKernelVersion(), "17.01");
}

TEST_F(ModelTest, NamesPackagesAfterTheirPath)
{
    ZInstallModel model(m_folder);
    model.SetCatalogue(MakeCatalogue(R"(<files path="BINEffects/binx64"/><files path="PKG/Kernel/low"/>)",
        R"(<packages name="BINEffects_binx64"><v version="17.01" time="2024-01-01 00:00:00"/></packages>)"));
    ASSERT_EQ(model.packages.size(), 2u);
    ZInstallerPackage& binaries = model.packages[0];
    binaries.TakeVersion(ZVersionChoice::Latest());
    EXPECT_TRUE(binaries.IsBinaryPackage());
    EXPECT_EQ(model.GetDownload(binaries, binaries.GetTargetVersion()).path,
        "/download/PKG/BINEffects/binx64/BINEffects_binx64_17.01.pkgm");
    EXPECT_EQ(model.packages[1].GetName(), "Kernel_low");
    EXPECT_FALSE(model.packages[1].HasVersion());
}

TEST_F(ModelTest, TheLastEntryOfAKindIsTheNewest)
{
    ZInstallModel model(m_folder);
    model.SetCatalogue(MakeCatalogue(R"(<files path="A"/>)", R"(<packages name="A">
        <v version="17.01.00" time="2024-01-01 00:00:00"/>
        <v version="17.00.00" time="2024-02-01 00:00:00"/>
        <v version="17.03.00" time="2024-03-01 00:00:00" beta="1"/></packages>)"));
    ZInstallerPackage& package = model.packages[0];
    EXPECT_EQ(package.FindVersion(ZVersionChoice::Latest()), "17.00.00");
    EXPECT_EQ(package.FindVersion(ZVersionChoice::LatestWithBeta()), "17.03.00");

    // An update that fails is offered again.
    package.TakeVersion(ZVersionChoice::Fixed("17.01.00"));
    package.SetInstalledVersion(package.GetTargetVersion());
    package.TakeVersion(ZVersionChoice::LatestWithBeta());
    EXPECT_EQ(package.GetTargetVersion(), "17.03.00");
    package.ClearRequest();
    EXPECT_TRUE(package.HasUpdate(ZVersionChoice::LatestWithBeta()));
    EXPECT_FALSE(package.HasUpdate(ZVersionChoice::Latest()));
}

TEST_F(ModelTest, SelectsWhatIsShownAndAvailable)
{
    ZInstallModel model(m_folder);
    model.settings.packages.SetAttribute("ZSwitcherPluginVersion", "Latest");
    model.SetCatalogue(MakeCatalogue(R"(
        <category name="Dynamics" columns="4"><item name="Alpha" bundles="1"/><item name="xALPhaY" bundles="12"/>
            <item name="New" minkernel="17.02.00"/><item name="Trial" beta="1"/></category>
        <category name="Reverbs" columns="4"><item name="Hall" bundles="2"/></category>
        <category name="Secret" columns="4" hidden="0"><item name="Gamma"/></category>)"));
    auto selected = [&] {
        ZStringArray names;
        for (const ZPluginRow& row : model.rows)
            if (row.IsSelected())
                names.push_back(row.name);
        return Join(names, u" ");
    };
    model.SelectAll();
    EXPECT_EQ(selected(), "Alpha xALPhaY Hall");
    model.Search("alpha");
    EXPECT_TRUE(model.IsCategoryShown(0));
    EXPECT_FALSE(model.IsCategoryShown(1));
    model.SelectNone();
    EXPECT_EQ(selected(), "");
    model.SelectAll();
    EXPECT_EQ(selected(), "Alpha xALPhaY");
    model.SelectNone();
    // Names of categories don't count.
    model.Search("reverb");
    model.SelectAll();
    EXPECT_EQ(selected(), "");

    model.Search("");
    model.SelectNone();
    model.SwitchCategory("dynamics", false);
    model.SelectBundle(2);
    EXPECT_EQ(selected(), "Hall");
    model.SwitchCategory("dynamics", true);
    model.SelectBundle(1);
    EXPECT_EQ(selected(), "Alpha xALPhaY Hall");

    EXPECT_FALSE(model.IsCategoryShown(2));
    model.ShowHiddenCategories();
    EXPECT_TRUE(model.IsShown(*model.FindRow("Gamma")));
}

TEST_F(ModelTest, AnAddonIsUpdatedStepByStep)
{
    ZInstallModel model(m_folder);
    model.SetCatalogue({.addonList = Parse(R"(<item name="Strings" url="/download/Strings.zproduct">
        <update version="3" url="/download/Strings_3.zproduct"/>
        <update version="2" url="/download/Strings_2.zproduct"/></item>)")});
    ZAddon& addon = model.addons[0];
    EXPECT_FALSE(addon.NeedsDownload());
    EXPECT_EQ(addon.GetStatusText(), "");
    EXPECT_EQ(addon.GetPicturePath(), "/download/Strings.jpg");
    addon.SetQueued(true);

    ZString fetched;
    while (addon.NeedsDownload()) {
        fetched += addon.GetNextDownload("/f").localPath + u' ';
        addon.MarkInstalled(addon.GetNextVersion());
    }
    EXPECT_EQ(fetched, "/f/Strings.zproduct /f/Strings_3.zproduct ");
    EXPECT_EQ(addon.GetStatusText(), "Installed version 3");

    // The user has an older file.
    EXPECT_EQ(addon.FindVersion("Drums.zproduct"), 0);
    EXPECT_EQ(addon.FindVersion("strings_2.zproduct"), 2);
    addon.MarkInstalled(2);
    EXPECT_EQ(addon.GetNextVersion(), 3);
}

TEST_F(ModelTest, AnAddonNeedsPluginsOfItsVersion)
{
    ZInstallModel model(m_folder);
    ZXmlItem state;
    struct {
        const char* minVersion;
        const char* kernelVersion;
        bool fits;
    } cases[] = {
        {"17.05", "17.05.00", true},
        {"17.05", "17.00.00", false},
        {"15.00", "17", false},
        {"15.00.01", "17.00.00", false},
    };
    for (auto& c : cases) {
        ZXmlItem item("item");
        item.SetAttribute("minversion", c.minVersion);
        EXPECT_EQ(ZAddon(item, state).IsForVersion(c.kernelVersion), c.fits) << c.minVersion;
    }
}

TEST_F(ModelTest, AddonsFollowTheirProducts)
{
    ZInstallModel model(m_folder);
    model.SetCatalogue(
        {.addonList = Parse(R"(<item name="1" type="A"/><item name="2" type="a" B="1"/><item name="3" type="B"/>)")});
    ASSERT_EQ(model.GetAddonFilters().size(), 2u);
    model.SwitchAddonType("A", false);
    EXPECT_FALSE(model.PassesAddonFilter(model.addons[0]));
    EXPECT_TRUE(model.PassesAddonFilter(model.addons[1]));
    model.SwitchAddonType("B", false);
    EXPECT_FALSE(model.PassesAddonFilter(model.addons[1]));
}

TEST_F(ModelTest, ABadCatalogueLeavesTheFormerOne)
{
    ZInstallModel model(m_folder);
    const std::string sound = R"(<category name="C" columns="4"><item name="Alpha"/></category><files path="A"/>)";
    model.SetCatalogue(MakeCatalogue(sound));
    const ZCatalogue cases[] = {
        MakeCatalogue(R"(<category name="C"/>)"),
        MakeCatalogue(R"(<category name="C" columns="4"><item/></category>)"),
        MakeCatalogue(R"(<directory id="d"/>)"),
        MakeCatalogue("<files/>"),
        MakeCatalogue(R"(<bundle name="B"/>)"),
        MakeCatalogue(sound, R"(<packages name="A"><v version="1" time="soon"/></packages>)"),
        MakeCatalogue(sound, "<versions><v/></versions>"),
        {.addonList = Parse("<item/>")},
    };
    for (const ZCatalogue& catalogue : cases) {
        SCOPED_TRACE(&catalogue - cases);
        const int32_t revision = model.GetRevision();
        EXPECT_THROW(model.SetCatalogue(catalogue), ZException);
        EXPECT_NE(model.GetRevision(), revision) << "its rows are new ones";
        EXPECT_TRUE(model.FindRow("alpha") && model.FindPackage("A"));
    }
}

TEST_F(ModelTest, ResolvesFolderVariables)
{
    ZInstallModel model(m_folder);
    model.SetCatalogue(
        MakeCatalogue(R"(<directory id="mine" default="{UserDocuments}/Mine" defaultprefix="{userdocuments}"/>
        <directory id="other" default="/o" defaultprefix="" windows="0"/>)"));
    ZString documents = "{userdocuments64}/Mine";
    model.pathVariables.SubstituteVariables(documents);
    ZString path = "{MINE}{.exe}{other}{unknown}";
    EXPECT_EQ(model.pathVariables.SubstituteVariables(path), 3);
    EXPECT_EQ(path, documents + "{other}{unknown}");
    const std::pair<ZString, ZString> folders[] = {
        // What a package starts there, nobody else can exchange.
        {"{temp}", GetSystemPath(ZFolder::OwnTemporary)},
        // Only root can write to those of all users.
        {"{startmenu}", GetSystemPath(ZFolder::UserStartMenu)},
        {"{startmenuprograms64}", GetSystemPath(ZFolder::UserStartMenuPrograms)},
        {"{desktop}", GetSystemPath(ZFolder::Desktop)},
        {"{fonts32}", GetDirectory(GetSystemPath(ZFolder::Data)) + "/fonts"},
        // There is none here, and "/T" is another one.
        {"{system}/T", "{system}/T"},
    };
    for (auto [text, folder] : folders) {
        model.pathVariables.SubstituteVariables(text);
        EXPECT_EQ(text, folder);
    }

    ZPathVariables endless;
    endless.AddPattern("a", "{a}");
    ZString text = "{a}";
    endless.SubstituteVariables(text);
    EXPECT_EQ(text, "{a}");
}

TEST_F(ModelTest, KeepsWhatWasInADamagedSettingsFile)
{
    const std::string damaged = R"(<x Scale="1.5" VST3CustomPath="/v"><item name="A")";
    const ZString path = Save("SettingsPackage.xml", damaged);
    ZInstallModel(m_folder).Save();
    EXPECT_EQ(Load(path + ".damaged"), damaged);
    ZXmlItem saved;
    saved.LoadFromFile(path);
    EXPECT_EQ(saved.GetName(), "HarborkeepPackagesSettings");
    EXPECT_EQ(saved.GetAttributeText("VST3CustomPath"), "/v");
    EXPECT_EQ(saved.GetAttributeText("InstalledVersion"), "17");
    EXPECT_EQ(saved.GetAttributeInt("CheckVST"), 1);
}

TEST_F(ModelTest, WithoutAListOfVersionsTheChosenOneStays)
{
    const struct {
        const char* database;
        const char* saved;
    } cases[] = {
        {"<versions/>", "17.01"},
        // Here there is no other choice.
        {R"(<packages name="A"/>)", "Latest"},
    };
    for (const auto& c : cases) {
        const ZString path = Save("SettingsPackage.xml", R"(<x ZSwitcherPluginVersion="17.01"/>)");
        ZInstallModel model(m_folder);
        model.SetCatalogue(MakeCatalogue("", c.database));
        model.SetVersionIndex(model.FindVersionChoice("Latest"));
        model.Save();
        ZXmlItem saved;
        saved.LoadFromFile(path);
        EXPECT_EQ(saved.GetAttributeText("ZSwitcherPluginVersion"), c.saved);
    }
}

TEST_F(ModelTest, ANewCatalogueKeepsTheSelection)
{
    Record(R"(<plugin name="Alpha" files="Alpha"/><plugin name="Beta" files="Beta"/>)");
    ZInstallModel model(m_folder);
    model.SetCatalogue(MakeCatalogue(
        R"(<category name="C" columns="1"><item name="Alpha"/><item name="Beta"/><item name="Gamma"/></category>)"));
    model.FindRow("Alpha")->SetSelected(false);
    model.FindRow("Gamma")->SetSelected(true);
    const auto expectSelection = [&] {
        EXPECT_FALSE(model.FindRow("Alpha")->IsSelected());
        EXPECT_TRUE(model.FindRow("Beta")->IsSelected());
        EXPECT_TRUE(model.FindRow("Gamma")->IsSelected());
    };
    EXPECT_THROW(model.SetCatalogue(MakeCatalogue("<files/>")), ZException);
    expectSelection();
    model.SetCatalogue(MakeCatalogue(
        R"(<category name="C" columns="1"><item name="Gamma"/><item name="New"/><item name="Alpha"/></category>)"));
    expectSelection();
    EXPECT_FALSE(model.FindRow("New")->IsSelected());
}

TEST_F(ModelTest, SettingsThatCantBeOpenedAreNotBegunAnew)
{
    const ZString path = Save("SettingsPackage.xml", R"(<x ZSwitcherPluginVersion="17.01"/>)");
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0777);
    platform::testing::SetAccess(path.ToUtf8().c_str(), 0);
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        try {
            ZInstallModel(m_folder).Save();
        } catch (const ZException& exception) {
            return exception.GetMessage().Find(path) >= 0 && !ZFile::Exists(path + ".damaged");
        }
        return false;
    }));
    platform::testing::SetAccess(path.ToUtf8().c_str(), 0600);

    // They lie on a drive that is away.
    ZFile::Delete(path);
    platform::testing::MakeLink("drive/SettingsPackage.xml", path.ToUtf8().c_str());
    try {
        ZInstallModel(m_folder).Save();
        ADD_FAILURE();
    } catch (const ZException& exception) {
        EXPECT_GE(exception.GetMessage().Find(path), 0) << exception.GetMessage().ToUtf8();
    }
}

TEST_F(ModelTest, FoldersDontDependOnWhereTheProgramWasStarted)
{
    Save("SettingsPackage.xml",
        R"(<s VST64PluginsPath="~/vst/" VST3CustomPath="plug\ins" DownloadPath="/d/Corvinta/" OfflineFolderPath="a"/>)");
    ZInstallModel model(m_folder);
    ZInstallOptions& options = model.options;
    EXPECT_EQ(options.GetVstFolder(), GetSystemPath(ZFolder::Home) + "/vst");
    EXPECT_EQ(options.GetVst3Folder(), GetSystemPath(ZFolder::Home) + "/plug/ins");
    EXPECT_EQ(options.GetAddonFolder(), "/d/Corvinta");
    EXPECT_EQ(options.GetOfflineFolder(), GetSystemPath(ZFolder::Home) + "/a");
    // The home folder may get another name.
    options.SetOfflineFolder(GetSystemPath(ZFolder::Home) + "/b");
    EXPECT_EQ(model.settings.packages.GetAttributeText("OfflineFolderPath"), "~/b");
}

TEST_F(ModelTest, AStartWithoutDatabaseKeepsTheChosenVersion)
{
    const struct {
        const char* settings;
        const char* chosen;
    } cases[] = {
        {R"(<s ZSwitcherPluginVersion="17.01"/>)", "17.01"},
        {R"(<s CheckBeta="0"/>)", "Latest"},
        {"<s/>", "Latest + beta"},
    };
    for (const auto& c : cases) {
        Save("SettingsPackage.xml", c.settings);
        {
            ZInstallModel model(m_folder);
            model.SetCatalogue({});
            model.Save();
        }
        ZInstallModel model(m_folder);
        model.SetCatalogue(MakeCatalogue("", R"(<versions><v name="17.01"/><v name="17.02"/></versions>)"));
        EXPECT_EQ(model.GetVersionChoice().name, c.chosen);
    }
}

TEST_F(ModelTest, TypedFoldersAndTheScaleSurviveARestart)
{
    const ZString home = GetSystemPath(ZFolder::Home);
    {
        ZInstallModel model(m_folder);
        model.options.SetScale(5);
        model.options.SetVstFolder("~/vst/");
        model.options.SetAddonFolder("addons");
    }
    ZInstallModel model(m_folder);
    EXPECT_EQ(model.options.GetScale(), 2.0);
    EXPECT_EQ(model.options.GetVstFolder(), home + "/vst");
    EXPECT_EQ(model.options.GetAddonFolder(), home + "/addons/Corvinta");
    model.options.SetVstFolder("");
    model.Save();
    EXPECT_EQ(model.options.GetVstFolder(), "");
    EXPECT_EQ(ZInstallModel(m_folder).options.GetVstFolder(), home + "/.vst/Corvinta");
}

TEST_F(ModelTest, TakesTheFolderThatHostsLookInto)
{
    const ZString path = GetDataPath_File_User("DefaultPaths.xml");
    ZFile::Copy(
        Save("paths.xml", R"(<x><Path id="aax">/aax</Path><Path id="VSTPlugins64">/hosts/vst</Path></x>)"), path);
    EXPECT_EQ(ZInstallModel(m_folder).options.GetVstFolder(), "/hosts/vst");
    ZFile::Delete(path);
}

TEST_F(ModelTest, ListsOneFilterForEachVisibleCategoryAndCountsOnlyTiles)
{
    Record(R"(<plugin name="Retired" files="Retired"/>)");
    ZInstallModel model(m_folder);
    std::string definition = R"(<category name="Secret" columns="1" hidden="1"/>)";
    for (const char* name : {"Dynamics", "Reverb", "Analysis", "reverb"})
        definition += std::string("<category columns=\"1\" name=\"") + name + "\"/>";
    model.SetCatalogue(MakeCatalogue(definition));
    model.SwitchCategory("Reverb", false);
    EXPECT_EQ(model.GetCategoryFilters(),
        (std::vector<ZInstallModel::Filter>{{"Reverb", false}, {"Dynamics", true}, {"Analysis", true}}));
    // Nobody could install it again.
    model.SelectNone();
    EXPECT_TRUE(model.FindRow("Retired")->IsSelected());
    EXPECT_EQ(model.GetSelectedCount(), 0);
}

TEST_F(ModelTest, APluginWithANewNameStaysInstalled)
{
    Record(R"(<plugin name="Old" files="A;B"/><plugin name="Gone" files="Gone"/>)");
    ZInstallModel model(m_folder);
    for (const std::string name : {"New", "Old"}) {
        model.SetCatalogue(MakeCatalogue(R"(<category name="E" columns="1"><item name="All" all="1">A;B</item>)"
                                         R"(<item name="Part">A</item><item name=")"
            + name + R"(">A;B;C</item></category>)"));
        ZStringArray installed;
        for (const ZPluginRow& row : model.rows)
            if (row.IsInstalled())
                installed.push_back(row.name);
        EXPECT_EQ(installed, (ZStringArray{ZString(name), "Gone"}));
    }
}

TEST_F(ModelTest, WebAddressesStayOnOurSite)
{
    setenv("ZHARBORKEEP_WEBSITE", "https://site", 1);
    ZInstallModel model(m_folder);
    model.SetCatalogue({Parse(R"(<category name="C" columns="1"><item name="C# Lumen"/></category>)"),
        Parse(R"(<item name="1" www="/a/b#c d#"/><item name="2" www="@other.org"/><item name="3"/>)")});
    EXPECT_EQ(model.rows[0].GetWebAddress(), "https://site/C%23%20Lumen");
    EXPECT_EQ(model.addons[0].GetWebAddress(), "https://site/a/b#c%20d%23");
    EXPECT_EQ(model.addons[1].GetWebAddress(), "https://site/@other.org");
    EXPECT_EQ(model.addons[2].GetWebAddress() + model.addons[2].GetPicturePath(), "");
}
