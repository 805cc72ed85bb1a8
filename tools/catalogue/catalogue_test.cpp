#include "data/test_folder.h"
#include "install/addon_installer.h"
#include "install/dialogs.h"
#include "platform/process.h"
#include "presets/preset_file_merger.h"
#include "tools/testserver/test_server.h"
#include <cstdlib>

namespace {

// From what a developer has on his disk to what a user has on his.
class CatalogueTest : public FolderTest {
protected:
    void SetUp() override
    {
        FolderTest::SetUp();
        ZFile::CreatePath(Path("home"));
        setenv("HOME", Path("home").ToUtf8().c_str(), 1);
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            unsetenv(name);
        ZFile::CreatePath(Path("server"));
        m_http = std::make_unique<TestServer>(Path("server").ToUtf8());
        setenv("ZHARBORKEEP_SERVER", m_http->GetAddress().c_str(), 1);
    }

    static int Run(const char* program, const std::vector<std::string>& arguments)
    {
        int exitCode = -1;
        EXPECT_EQ(platform::StartProgram(program, arguments, &exitCode), 0);
        return exitCode;
    }

    int Publish(const ZString& description, const ZString& plugins, const char* version)
    {
        return Run(CATALOGUE,
            {description.ToUtf8(), Path("server").ToUtf8(), "--address", m_http->GetAddress(), "--version", version,
                "--plugins", plugins.ToUtf8(), "--skip-missing"});
    }

    int Manage(const std::vector<std::string>& arguments) { return Run(ZHARBORKEEP, arguments); }

    // Each file with its content.
    std::string List(const char* folder) const
    {
        const ZString path = Path(folder);
        std::string list;
        for (const ZString& file : ZFile::GetFileList(path, path, {.recursive = true}))
            list += file.ToUtf8() + '=' + Load(path + u'/' + file) + ' ';
        return list;
    }

    std::unique_ptr<TestServer> m_http;
};

}

TEST_F(CatalogueTest, ReleasesReachTheUser)
{
    const ZString description = Save("catalogue.xml", R"(
        <catalogue>
            <category name="Effects" columns="4">
                <item name="Alpha"/>
                <item name="Beta">Beta;BetaMB</item>
                <item name="Unbuilt"/>
            </category>
            <files path="Data/Sounds" source="sounds" destination="{userdata}/Sounds"/>
        </catalogue>)");
    Save("sounds/deep/a.wav", "sound");
    Save("built/VST/Alpha.so", "alpha 1");
    Save("built/VST3/Alpha.vst3/Contents/x86_64-linux/Alpha.so", "alpha3 1");
    Save("built/VST3/Beta.vst3/Contents/x86_64-linux/Beta.so", "beta3 1");
    Save("built/VST3/BetaMB.vst3/Contents/x86_64-linux/BetaMB.so", "betaMB3 1");
    Save("home/.vst3/Corvinta/Mine.vst3/Mine.so", "mine");
    ASSERT_EQ(Publish(description, Path("built"), "17.01"), 0);

    EXPECT_EQ(Manage({"/silent", "Alpha"}), 0);
    EXPECT_EQ(List("home/.vst/Corvinta"), "Alpha.so=alpha 1 ");
    EXPECT_EQ(
        List("home/.vst3/Corvinta"), "Alpha.vst3/Contents/x86_64-linux/Alpha.so=alpha3 1 Mine.vst3/Mine.so=mine ");
    EXPECT_EQ(List("home/.config/Corvinta/Sounds"), "deep/a.wav=sound ");
    EXPECT_EQ(Manage({"/silent", "Unbuilt"}), 5);

    // Without a change there is no new version, and a version never changes.
    const std::string published = List("server");
    ASSERT_EQ(Publish(description, Path("built"), "17.02"), 0);
    EXPECT_EQ(List("server"), published);
    Save("built/VST3/Alpha.vst3/Contents/x86_64-linux/Alpha.so", "alpha3 two");
    EXPECT_EQ(Publish(description, Path("built"), "17.01"), 1);
    EXPECT_EQ(List("server"), published);

    ASSERT_EQ(Publish(description, Path("built"), "17.02"), 0);
    const ZString package = Path("server/download/PKG/BINEffects/binx64/BINEffects_binx64_17.0");
    EXPECT_TRUE(ZFile::Exists(package + "1.pkgm"));
    EXPECT_TRUE(ZFile::Exists(package + "2.pkgm"));
    EXPECT_FALSE(ZFile::Exists(Path("server/download/Data/Sounds/Data_Sounds_17.02.pkgm")));
    EXPECT_EQ(Manage({"/silent", "Beta"}), 0);
    EXPECT_EQ(List("home/.vst3/Corvinta"),
        "Alpha.vst3/Contents/x86_64-linux/Alpha.so=alpha3 two Beta.vst3/Contents/x86_64-linux/Beta.so=beta3 1 "
        "BetaMB.vst3/Contents/x86_64-linux/BetaMB.so=betaMB3 1 Mine.vst3/Mine.so=mine ");

    // A removal needs no server, and the usual one is a different one.
    m_http.reset();
    setenv("ZHARBORKEEP_SERVER", "https://127.0.0.1:9", 1);
    EXPECT_EQ(Manage({"/silent", "/uninstall"}), 0);
    EXPECT_EQ(List("home/.vst/Corvinta"), "");
    EXPECT_EQ(List("home/.vst3/Corvinta"), "Mine.vst3/Mine.so=mine ");
    EXPECT_FALSE(ZFile::Exists(Path("home/.vst3/Corvinta/Alpha.vst3")));
}

TEST_F(CatalogueTest, MakesAddonsFromFolders)
{
    const ZString description = Save("catalogue.xml", R"(
        <catalogue>
            <addon name="Strings" source="strings" picture="strings.jpg" www="/strings"/>
            <addon name="Kit" type="Thrumwell" source="kit" www="/kit"/>
        </catalogue>)");
    Save("strings.jpg", "picture");
    Save("strings/Devices/Violin.xml", "device");
    Save("strings/Samples/Violin/a.wav", "sample");
    Save("strings/Presets.xml", "<p><preset Name=\"Solo\" value=\"1\"/></p>");
    Save("kit/Snare/a.wav", "snare");
    ASSERT_EQ(Publish(description, {}, "17.01"), 0);

    ZPresetFileMerger presets;
    ZSilentDialogs dialogs;
    DownloadProgress progress;
    const ZAddonTarget target = {presets, Path("samples"), {}};
    SetThrumwellFactoryPath(Path("drums"));
    InstallAddon(Path("server/download/Addons/Strings.zproduct"), "Strings", target, dialogs, progress);
    InstallAddon(Path("server/download/Addons/Kit.thrumwellpack"), "Kit", target, dialogs, progress);
    EXPECT_EQ(List("samples"), "Violin/a.wav=sample ");
    EXPECT_EQ(List("drums"), "Snare/a.wav=snare ");
    EXPECT_EQ(List("home/.config/Corvinta/ZTonewrightInstruments"), "Violin.xml=device ");
    EXPECT_TRUE(ZFile::Exists(Path("home/.config/Corvinta/ZTonewright.presets")));
    EXPECT_EQ(Load(Path("server/download/Addons/Strings.jpg")), "picture");
}

#ifdef BUILT_PLUGINS
TEST_F(CatalogueTest, InstalledPluginsLoadInAHost)
{
    ASSERT_EQ(Publish(DESCRIPTION, BUILT_PLUGINS, "17.01"), 0);
    EXPECT_EQ(Manage({"/silent", "Bramblet"}), 0);
    for (const char* path : {"home/.vst/Corvinta/Bramblet.so", "home/.vst3/Corvinta/Bramblet.vst3"})
        EXPECT_EQ(Run(PLUGHOST, {"list", Path(path).ToUtf8()}), 0) << path;
}
#endif
