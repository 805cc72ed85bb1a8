/*
 * Runs the catalogue program, the manager and its setup, mostly as processes of their own, to
 * follow files from a developer's folders to a user's home. Publish turns a description and built
 * plug-ins into packages below "server", which the test's own HTTP server offers, and Manage
 * installs from there into "home". The tests then compare whole folders as one text, with entries
 * such as "Alpha.so=alpha 1" joined by semicolons. Order matters throughout: what is already on
 * the server decides whether a version is new, unchanged or refused.
 */
#include "apps/manager/manager.h"
#include "data/tree/tree_file.h"
#include "foundation/text/units.h"
#include "install/apply/addon_installer.h"
#include "install/apply/dialogs.h"
#include "install/apply/shared_folders.h"
#include "install/commands/self_update.h"
#include "install/download/picture_cache.h"
#include "install/testing/served_test.h"
#include "install/testing/test_dialogs.h"
#include "net/http.h"
#include "platform/process.h"
#include "platform/system.h"

namespace {

// From what a developer has on his disk to what a user has on his.
class CatalogueTest : public ServedTest {
protected:
    static int Run(const char* program, const std::vector<std::string>& arguments)
    {
        // A program that never ran leaves -1 here, which can't pass for an exit code of 0.
        int exitCode = -1;
        EXPECT_EQ(platform::StartProgram(program, arguments, &exitCode), 0);
        return exitCode;
    }

    // Returns the exit code of the catalogue program: 0 also when nothing has changed, 1 when it
    // refuses. With "--skip-missing" an item without any built file is left out and doesn't stop
    // the rest.
    int Publish(const ZString& description, const ZString& plugins, const char* version, bool isBeta = false)
    {
        std::vector<std::string> arguments = {description.ToUtf8(), Path("server").ToUtf8(), "--address",
            http->GetAddress(), "--version", version, "--plugins", plugins.ToUtf8(), "--skip-missing"};
        if (isBeta)
            arguments.push_back("--beta");
        // Emptied first, so that no search can find what an earlier call has printed.
        printed = {};
        EXPECT_EQ(platform::RunProgram(CATALOGUE, arguments, printed), 0);
        return printed.exitCode;
    }

    int PublishSample(const ZString& plugins)
    {
        return Run(PUBLISH_SAMPLE, {Path("server").ToUtf8(), http->GetAddress(), plugins.ToUtf8()});
    }

    template <class IsDone> static bool WaitFor(IsDone&& isDone)
    {
        // Files change without a sign.
        platform::main_thread::Timer look([] { });
        // The timer does nothing but wake the loop every 10 ms, so that `isDone` is asked again.
        // After two minutes the wait gives up, and a test fails instead of hanging.
        look.start(std::chrono::milliseconds(10));
        return platform::main_thread::serveUntil(isDone, platform::main_thread::Clock::now() + std::chrono::minutes(2));
    }

    int Manage(const std::vector<std::string>& arguments) { return Run(ZHARBORKEEP, arguments); }

    // What the last call of Publish has printed.
    platform::ProgramResult printed;
};

}

TEST_F(CatalogueTest, ReleasesReachTheUser)
{
    const ZString description = Save("catalogue.xml", R"(
        <catalogue>
            <category name="Effects" columns="4">
                <item name="Alpha"/>
                <item name="Alpha Pro"/>
                <item name="Beta">Beta;BetaMB</item>
                <item name="Unbuilt"/>
            </category>
            <files path="Data/Sounds" source="sounds" destination="{userdata}/Sounds"/>
            <files path="USER_PRESETS_BYPLUGIN" flags="ubypluginname" source="notes"
                destination="{userdata}/Notes"/>
        </catalogue>)");
    Save("sounds/deep/a.wav", "sound");
    Save("notes/Alpha.txt", "alpha");
    Save("notes/Alpha Pro.txt", "pro");
    Save("pictures/Alpha.png", "picture");
    Save("built/VST/Alpha.so", "alpha 1");
    Save("built/VST/Alpha Pro.so", "pro 1");
    Save("built/VST3/Alpha.vst3/Contents/x86_64-linux/Alpha.so", "alpha3 1");
    Save("built/VST3/Beta.vst3/Contents/x86_64-linux/Beta.so", "beta3 1");
    Save("built/VST3/BetaMB.vst3/Contents/x86_64-linux/BetaMB.so", "betaMB3 1");
    // A plug-in of the user's own in the same folder. It has to outlive the installing, the update
    // and the removal.
    Save("home/.vst3/Corvinta/Mine.vst3/Mine.so", "mine");
    ASSERT_EQ(Publish(description, Path("built"), "17.01"), 0);

    // Only the exact name counts: "Alpha Pro" stays away, and so does its note, because those
    // files are flagged "ubypluginname". The sounds have no such flag and come along.
    EXPECT_EQ(Manage({"/silent", "Alpha"}), 0);
    EXPECT_EQ(Read("home/.vst/Corvinta"), "Alpha.so=alpha 1");
    EXPECT_EQ(Read("home/.vst3/Corvinta"), "Alpha.vst3/Contents/x86_64-linux/Alpha.so=alpha3 1;Mine.vst3/Mine.so=mine");
    EXPECT_EQ(Read("home/.config/Corvinta/Sounds"), "deep/a.wav=sound");
    EXPECT_EQ(Read("home/.config/Corvinta/Notes"), "Alpha.txt=alpha");
    // "Unbuilt" was skipped when publishing, so the manager has nothing of that name and ends with
    // 5.
    EXPECT_EQ(Manage({"/silent", "Unbuilt"}), 5);
    // The description names no picture; the one in "pictures" is found by the name of the item.
    EXPECT_EQ(Read("server/download/PluginPictures"), "Alpha00.png=picture");

    // Without a change there is no new version, and a version never changes.
    const std::string published = Read("server");
    ASSERT_EQ(Publish(description, Path("built"), "17.02"), 0);
    EXPECT_EQ(Read("server"), published);
    Save("built/VST3/Alpha.vst3/Contents/x86_64-linux/Alpha.so", "alpha3 two");
    // 17.01 is already published with other content, so it is refused and the server stays as it
    // was.
    EXPECT_EQ(Publish(description, Path("built"), "17.01"), 1);
    EXPECT_EQ(Read("server"), published);

    ASSERT_EQ(Publish(description, Path("built"), "17.02"), 0);
    // The path stops before the last digit, so that "1.pkgm" and "2.pkgm" complete it to 17.01 and
    // 17.02.
    const ZString package = Path("server/download/PKG/BINEffects/binx64/BINEffects_binx64_17.0");
    EXPECT_TRUE(ZFile::Exists(package + "1.pkgm"));
    EXPECT_TRUE(ZFile::Exists(package + "2.pkgm"));
    // The sounds are the same as in 17.01, so the new version gets no package for them.
    EXPECT_FALSE(ZFile::Exists(Path("server/download/Data/Sounds/Data_Sounds_17.02.pkgm")));
    // Asking for "Beta" brings both files its item lists, "Beta" and "BetaMB", and also updates
    // the "Alpha" that is already installed.
    EXPECT_EQ(Manage({"/silent", "Beta"}), 0);
    EXPECT_EQ(Read("home/.vst3/Corvinta"),
        "Alpha.vst3/Contents/x86_64-linux/Alpha.so=alpha3 two;Beta.vst3/Contents/x86_64-linux/Beta.so=beta3 1;"
        "BetaMB.vst3/Contents/x86_64-linux/BetaMB.so=betaMB3 1;Mine.vst3/Mine.so=mine");

    // A removal needs no server, and the usual one is a different one.
    http.reset();
    setenv("ZHARBORKEEP_SERVER", "https://127.0.0.1:9", 1);
    EXPECT_EQ(Manage({"/silent", "/uninstall"}), 0);
    EXPECT_EQ(Read("home/.vst/Corvinta"), "");
    EXPECT_EQ(Read("home/.vst3/Corvinta"), "Mine.vst3/Mine.so=mine");
    EXPECT_FALSE(ZFile::Exists(Path("home/.vst3/Corvinta/Alpha.vst3")));
}

// Installed programs get a made-up time between 2000 and 2009 in place of their real one, while
// other files keep theirs.
TEST_F(CatalogueTest, ProgramsAreOlderThanAnyScan)
{
    const ZString description = Save(
        "catalogue.xml", R"(<catalogue><category name="E" columns="4"><item name="Alpha"/></category></catalogue>)");
    const ZString text = Save("built/VST3/Alpha.vst3/Contents/Resources/about.txt", "text");
    const ZDateTime built = {.year = 2021, .month = 3};
    ZFile::SetTimes(text, &built);
    // Four times go in, from two formats in each of two rounds, and two different ones are to
    // remain.
    std::set<ZString> times;
    const char* version = "17.01";
    for (const char* content : {"one", "two"}) {
        for (const char* program : {"VST/Alpha.so", "VST3/Alpha.vst3/Contents/x86_64-linux/Alpha.so"})
            ZFile::SetTimes(Save(ZString("built/") + program, content), &built);
        // std::exchange hands over "17.01" in the first round and leaves "17.02" for the second.
        ASSERT_EQ(Publish(description, Path("built"), std::exchange(version, "17.02")), 0);
        EXPECT_EQ(Manage({"/silent"}), 0);
        for (const char* program :
            {".vst/Corvinta/Alpha.so", ".vst3/Corvinta/Alpha.vst3/Contents/x86_64-linux/Alpha.so"}) {
            const ZString path = Path(ZString("home/") + program);
            EXPECT_EQ(Load(path), content);
            const ZDateTime time = ZFile::GetTimes(path).lastWrite;
            // An even second is stored exactly even by file systems, such as FAT, that keep times
            // in steps of two seconds.
            EXPECT_TRUE(time.year >= 2000 && time.year < 2010 && time.second % 2 == 0) << time.ToText().ToUtf8();
            times.insert(time.ToText());
        }
    }
    // Hosts that look for changes find them.
    EXPECT_EQ(times.size(), 2u);
    // Only programs are given another time: the text in the same bundle keeps that of 2021, and so
    // do the developer's own files.
    EXPECT_EQ(ZFile::GetTimes(Path("home/.vst3/Corvinta/Alpha.vst3/Contents/Resources/about.txt")).lastWrite, built);
    EXPECT_EQ(ZFile::GetTimes(Path("built/VST/Alpha.so")).lastWrite, built);
}

TEST_F(CatalogueTest, WarnsOfProgramsThatUsersKeep)
{
    // The common end of both descriptions. `former` and `renamed` each open the category that this
    // closes, so neither is complete without it.
    const std::string rest = R"(<item name="Gamma"/></category></catalogue>)";
    const std::string former = R"(<catalogue><category name="E" columns="4"><item name="Alpha"/><item name="Beta"/>)";
    for (const char* file : {"VST/Alpha.so", "VST3/Alpha.vst3/Contents/x86_64-linux/Alpha.so", "VST/Beta.so",
             "VST/Beta Two.so", "VST/Gamma.so", "VST/Gone.so"})
        Save(ZString("built/") + file, "1");
    // Nothing was published before, so there is nothing that users could be left with, and no
    // warning.
    ASSERT_EQ(Publish(Save("shop.xml", former + R"(<item name="Gone"/>)" + rest), Path("built"), "17.01"), 0);
    EXPECT_EQ(printed.output.find("Warning"), std::string::npos);
    // "Alpha" loses its VST but keeps its VST3, so it is still offered while users keep the old
    // "Alpha.so".
    ZFile::Delete(Path("built/VST/Alpha.so"));
    const std::string renamed
        = R"(<catalogue><category name="E" columns="4"><item name="Alpha"/><item name="Beta">Beta Two</item>)";
    // The warning belongs to the version that drops the file: 17.02 is compared with 17.01 and
    // warns, 17.03 with 17.02, where both files are already missing, and doesn't.
    for (const bool warns : {true, false}) {
        ASSERT_EQ(Publish(Save("shop.xml", renamed + rest), Path("built"), warns ? "17.02" : "17.03"), 0);
        for (const char* warning : {"\"Alpha\" has no \"Alpha.so\"", "\"Beta\" has no \"Beta.so\""})
            EXPECT_EQ(printed.output.find(warning) != std::string::npos, warns) << printed.output;
        // The item "Gone" has left the description as a whole, so its file is not reported as
        // missing from it.
        EXPECT_EQ(printed.output.find("Gone.so"), std::string::npos);
        EXPECT_EQ(printed.output.find("vst3"), std::string::npos);
        // Gives 17.03 something to publish, since without a changed file there would be no new
        // version.
        Save("built/VST/Gamma.so", "two");
    }
}

TEST_F(CatalogueTest, NamesWhatIsWrongAndPublishesNothing)
{
    for (const char* name : {"Alpha", "Alpha Pro"})
        Save(ZFormat("built/VST/{0}.so", name), "1");
    Save("unfinished/VST/Alpha.so", "1");
    // A bundle of folders without a single file, which must not pass for a plug-in.
    ZFile::CreatePath(Path("unfinished/VST3/Alpha.vst3/Contents"));
    Save("loose/a.wav", "sound");
    Save("sounds/Samples/a.wav", "sound");
    Save("Alpha.jpg", "picture");
    Save("good.png", "picture");
    Save("pictures/Alpha Pro.jpg", "picture");
    const std::string good = R"(<category name="E" columns="4"><item name="Alpha"/></category>)";
    ASSERT_EQ(Publish(Save("shop.xml", "<catalogue>" + good + "</catalogue>"), Path("built"), "17.98"), 0);
    const std::string published = Read("server");
    // "Alpha" now differs from what is published, so a case that was wrongly accepted with it
    // would change the server and be noticed.
    Save("built/VST/Alpha.so", "two");
    const struct {
        std::string content;
        std::vector<std::string> options;
        const char* message;
    } cases[] = {
        {R"(<category name="E" columns="4"><plugin name="Alpha"/></category>)", {}, "shop.xml:2: <plugin> "},
        {R"(<category name="E" columns="4"><item name="Alpha" bundels="1"/></category>)", {}, ":2: \"bundels\" "},
        {R"(<category name="E" columns="4"><item name="Alpha" bundles="1"/></category>)", {},
            ":2: There is no <bundle> "},
        {R"(<category name="E" columns="4"><item name="Alpha" picture="Alpha.jpg"/></category>)", {},
            ":2: picture=\"Alpha.jpg\""},
        {R"(<category name="E" columns="4"><item name="Alpha Pro"/></category>)", {}, "pictures/Alpha Pro.jpg\""},
        {R"(<category name="E" columns="4"><item name="Alpha" minkernel="17.98" picture="good.png"/></category>)", {},
            "17.98"},
        {R"(<category name="E" columns="x"/>)", {}, ":2: columns=\"x\""},
        {R"(<category name="E"/>)", {}, ":2: <category> lacks \"columns\""},
        {R"(<category name="E" columns="4">Alpha</category>)", {}, ":2: <category> holds no text: \"Alpha\""},
        {"\n<bundle name=\"B\" id=\"1\">\n</bundel>", {}, "shop.xml:4: This is no XML"},
        {R"(<category name="E" columns="4"><item name="Alpha"/><item name="alpha">Alpha Pro</item></category>)", {},
            ":2: There is another plug-in named \"alpha\""},
        {R"(<files path="I" source="loose" destination="{usr}/Impulses"/>)", {}, "\"{usr}/Impulses\""},
        {R"(<files path="../I" source="loose" destination="{userdata}"/>)", {}, ":2: path=\"../I\""},
        {R"(<files path="I" source="loose" destination="{userdata}" flags="ubypluginame"/>)", {},
            ":2: flags=\"ubypluginame\""},
        // What was published before the mistake was found goes again.
        {R"(<addon name="A" source="sounds"/><addon name="B" source="loose"/>)", {}, "/loose\""},
        {R"(<addon name="A" source="sounds"/><addon name="a" source="sounds"/>)", {}, "two items"},
        {R"(<files path="I/J" source="loose" destination="{userdata}"/><files path="I_J" source="loose" destination="{userdata}"/>)",
            {}, "two items"},
        {R"(<addon name="A" source="Alpha.jpg"/>)", {}, ":2: "},
        {R"(<addon name="A" source="server/download/PKG/BINEffects/binx64/BINEffects_binx64_17.98.pkgm"/>)", {},
            "installs nothing"},
        {good, {"--skip-missing", "--plugins", "loose"}, "None of the plug-ins"},
        {good, {"--plugins", Path("unfinished").ToUtf8()}, "VST3/Alpha.vst3\" is empty"},
        {good, {"--version", "17.97"}, "17.97"},
        {good, {"--version", "18.1"}, "\"18.1\""},
        {good, {"--version", "17.100"}, "\"17.100\""},
        {good, {"--address", "http://example.org"}, "http://example.org"},
        {good, {"--address", "https://download.example.org", "--manager", ZHARBORKEEP}, "CORVINTA_SERVER"},
        {good, {"--beta", "--manager", ZHARBORKEEP}, "\"--manager\" can't go with \"--beta\""},
        {good, {"--adress", "https://example.org"}, "\"--adress\""},
        {good, {"--version"}, "\"--version\""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content + (c.options.empty() ? "" : c.options.back()));
        std::vector<std::string> arguments
            = {Save("shop.xml", "<catalogue>\n" + c.content + "</catalogue>").ToUtf8(), Path("server").ToUtf8(),
                "--address", http->GetAddress(), "--plugins", Path("built").ToUtf8(), "--version", "17.99"};
        // These come after the usual options, so a repeated one replaces the former value:
        // "--version 17.97" takes effect over 17.99. A lone "--version" is last and therefore
        // lacks its value.
        arguments.insert(arguments.end(), c.options.begin(), c.options.end());
        platform::ProgramResult result;
        // The 0 here only says that the program could be run; whether it refused the input is in
        // `result.exitCode`.
        EXPECT_EQ(platform::RunProgram(CATALOGUE, arguments, result), 0);
        EXPECT_NE(result.exitCode, 0);
        EXPECT_NE(result.errors.find(c.message), std::string::npos) << result.errors;
        // The server is never reset between the cases, so this also guarantees that the next one
        // starts from the same state.
        EXPECT_EQ(Read("server"), published);
    }
    platform::ProgramResult result;
    // An empty catalogue is no mistake. After all those failures 17.99 is still free, and dropping
    // "Alpha" is reported without using that version up.
    EXPECT_EQ(platform::RunProgram(CATALOGUE,
                  {Save("shop.xml", "<catalogue/>").ToUtf8(), Path("server").ToUtf8(), "--address", http->GetAddress(),
                      "--version", "17.99"},
                  result),
        0);
    EXPECT_EQ(result.output,
        "\"Alpha\" is no longer offered.\nNo plug-in or file has changed, so there is no version 17.99.\n");
}

TEST_F(CatalogueTest, ABetaBecomesARelease)
{
    const ZString description = Save("catalogue.xml", R"(
        <catalogue>
            <category name="E" columns="4"><item name="Alpha"/></category>
            <files path="Sounds" source="sounds" destination="{userdata}/Sounds"/>
        </catalogue>)");
    // Even with "Latest" chosen, the manager has to stay at 17.01 as long as 17.02 is only a beta.
    Save("home/.config/Corvinta/Downloader/SettingsPackage.xml", R"(<s ZSwitcherPluginVersion="Latest"/>)");
    Save("built/VST/Alpha.so", "1");
    Save("sounds/a.wav", "sound");
    ASSERT_EQ(Publish(description, Path("built"), "17.01"), 0);
    Save("built/VST/Alpha.so", "two");
    // The same files are published twice as 17.02, first as a beta and then as a release. Users
    // keep "1" after the first round and get "two" after the second.
    for (const bool isBeta : {true, false}) {
        ASSERT_EQ(Publish(description, Path("built"), "17.02", isBeta), 0);
        EXPECT_EQ(printed.output.find("It reaches everybody") != std::string::npos, isBeta) << printed.output;
        EXPECT_EQ(Manage({"/silent"}), 0);
        EXPECT_EQ(Read("home/.vst/Corvinta"), isBeta ? "Alpha.so=1" : "Alpha.so=two");
        EXPECT_EQ(Read("home/.vst3/Corvinta"), "");
    }
    // What hasn't changed is no beta, and a release never becomes one again.
    const std::string released = Read("server");
    EXPECT_FALSE(ZFile::Exists(Path("server/download/Sounds/Sounds_17.02.pkgm")));
    // With nothing changed, asking for a beta of the released 17.02 succeeds and does nothing.
    // Once the sounds differ, the same call would have to alter a release, so it ends with 1.
    ASSERT_EQ(Publish(description, Path("built"), "17.02", true), 0);
    EXPECT_EQ(Read("server"), released);
    Save("sounds/a.wav", "another sound");
    EXPECT_EQ(Publish(description, Path("built"), "17.02", true), 1);
    EXPECT_EQ(Read("server"), released);
}

TEST_F(CatalogueTest, ATrialIsReleasedAfterAFix)
{
    const ZString description = Save(
        "catalogue.xml", R"(<catalogue><category name="E" columns="4"><item name="Alpha"/></category></catalogue>)");
    // Each program holds its version as content, so the installed file tells which version it came
    // from. A failed ASSERT_EQ leaves only this lambda, and the calls after it still run.
    const auto publish = [&](const char* version, bool isBeta = false) {
        Save("built/VST/Alpha.so", version);
        ASSERT_EQ(Publish(description, Path("built"), version, isBeta), 0);
    };
    publish("17.01");
    // The beta 17.03 comes before the release 17.02. A release may therefore have a lower number
    // than a beta already on the server, and 17.03 can still become a release afterwards.
    publish("17.03", true);
    publish("17.02");
    publish("17.03");
    EXPECT_EQ(Manage({"/silent"}), 0);
    EXPECT_EQ(Read("home/.vst/Corvinta"), "Alpha.so=17.03");
}

TEST_F(CatalogueTest, WhatTheDatabaseNamesStaysOnTheServer)
{
    const ZString description = Save(
        "catalogue.xml", R"(<catalogue><category name="E" columns="4"><item name="Alpha"/></category></catalogue>)");
    Save("built/VST/Alpha.so", "1");
    // It is written last, and can't be.
    ZFile::CreatePath(Path("server/download/ZInstallerDefinition.install"));
    // A folder with the name of that file makes the last step fail. By then the database already
    // names the package, so the package has to stay, unlike after mistakes that are found earlier.
    EXPECT_EQ(Publish(description, Path("built"), "17.01"), 1);
    EXPECT_GT(LoadCheckedFromFile(Path("server/download/ZINSTALLERDATABASE.xml")).CountSubItems("packages"), 0);
    EXPECT_TRUE(ZFile::Exists(Path("server/download/PKG/BINEffects/binx64/BINEffects_binx64_17.01.pkgm")));
}

TEST_F(CatalogueTest, MakesAddonsFromFolders)
{
    const ZString description = Save("catalogue.xml", R"(
        <catalogue>
            <addon name="Strings" source="strings" picture="strings.jpg" www="/strings">
                <update version="2" source="strings"/>
            </addon>
            <addon name="Kit" type="Thrumwell" source="kit" www="/kit"/>
            <manager version="99.12" source="setup"/>
        </catalogue>)");
    Save("setup", "program");
    Save("strings.jpg", "picture");
    Save("strings/Devices/Violin.xml", "device");
    Save("strings/Samples/Violin/a.wav", "sample");
    Save("strings/Presets.xml", "<p><preset Name=\"Solo\" value=\"1\"/></p>");
    Save("kit/Snare/a.wav", "snare");
    // What a file manager changes by itself is no change of the addon.
    for (const char* content : {"1", "two"}) {
        for (const char* file : {"strings/.DS_Store", "strings/Samples/Violin/.DS_Store", "kit/.hidden/a.wav"})
            Save(file, content);
        // The second call uses 17.01 again with other hidden files. If those counted as content,
        // it would be refused with 1, as a published version can't change.
        ASSERT_EQ(Publish(description, {}, "17.01"), 0) << printed.errors;
        EXPECT_EQ(printed.output.find("DS_Store"), std::string::npos);
    }

    ZSilentDialogs dialogs;
    DownloadProgress progress;
    const ZAddonTarget target = {Path("samples"), {}};
    // Set before anything is installed, since the kit goes to this folder and not to the one in
    // `target`.
    SetThrumwellFactoryPath(Path("drums"));
    // The addon without a type becomes a ".zproduct", the one of type "Thrumwell" a
    // ".thrumwellpack". The first is spread over several places: samples go to the target, devices
    // and presets to the user's data folder.
    for (const char* file : {"Strings.zproduct", "Kit.thrumwellpack"})
        InstallAddon({Path(ZString("server/download/Addons/") + file), file, file}, target, dialogs, progress);
    EXPECT_EQ(Read("samples"), "Violin/a.wav=sample");
    EXPECT_EQ(Read("drums"), "Snare/a.wav=snare");
    EXPECT_EQ(Read("home/.config/Corvinta/ZTonewrightInstruments"), "Violin.xml=device");
    EXPECT_TRUE(ZFile::Exists(Path("home/.config/Corvinta/ZTonewright.presets")));
    EXPECT_EQ(Load(Path("server/download/Addons/Strings.jpg")), "picture");
    ZXmlItem list;
    list.LoadFromFile(Path("server/download/PRODUCTSX.xml"));
    const auto getSize = [&](const char* name) { return ZFile::GetSize(Path("server/download/Addons/") + name); };
    // The size in the list covers the addon and its update: "Strings_2.zproduct" is made from the
    // <update> of version 2.
    EXPECT_EQ(list.FindSubItemWhere("item", "name", "Strings")->GetAttributeText("size"),
        FormatByteSize(getSize("Strings.zproduct") + getSize("Strings_2.zproduct")));
    EXPECT_EQ(Load(Path("server/download/zharborkeep/ZHarborkeep_99_12_setup.bin")), "program");
}

// The setup is a shell script that carries the manager. It is run here as root, with obstacles in
// its way, with programs that can't start, and at last as an update of an installed manager.
TEST_F(CatalogueTest, TheSetupPutsOnlyAWorkingProgramInPlace)
{
    const ZString description = Save("catalogue.xml", "<catalogue/>");
    // Publishes an empty catalogue with the given program as the manager, and returns the path of
    // its setup. The setups all have the same file name, so each needs a server folder of its own.
    const auto makeSetup = [&](const ZString& server, const std::string& program) {
        EXPECT_EQ(Run(CATALOGUE,
                      {description.ToUtf8(), Path(server).ToUtf8(), "--address", http->GetAddress(), "--version",
                          "17.01", "--manager", program}),
            0);
        return Path(server + "/download/zharborkeep/" + GetManagerSetupName(ManagerVersion)).ToUtf8();
    };
    const std::string setup = makeSetup("good", ZHARBORKEEP);
    // Root by way of a user's account would install it for nobody.
    const ZString asRoot = Save("bin/id", "#!/bin/sh\n[ \"$1\" = -u ] && echo 0 || echo root\n");
    ASSERT_EQ(Run("chmod", {"+x", asRoot.ToUtf8()}), 0);
    // "bin" goes before the usual folders, so that the setup finds this "id" first.
    const std::string path = "PATH=" + Path("bin:").ToUtf8() + getenv("PATH");
    const std::string home = "HOME=" + Path("root").ToUtf8();
    // With SUDO_USER set, the setup must refuse before it creates anything, not even the home
    // folder. Without it, the same call installs for root.
    EXPECT_EQ(Run("env", {"-u", "CI", path, home, "SUDO_USER=ann", "sh", setup}), 1);
    EXPECT_FALSE(ZFile::Exists(Path("root")));
    EXPECT_EQ(Run("env", {"-u", "CI", "-u", "SUDO_USER", path, home, "sh", setup}), 0);
    // A folder of the user's is in its place.
    ZFile::CreatePath(Path("home/.local/opt/Corvinta/ZHarborkeep"));
    EXPECT_EQ(Run("sh", {setup}), 1);
    ZFile::RemoveFolder(Path("home/.local/opt/Corvinta/ZHarborkeep"));
    // A killed setup has left this.
    Save("home/.local/opt/Corvinta/.ZHarborkeep.4711", "half");
    {
        // A manager that is still running holds this lock, and the setup has to succeed
        // nevertheless. The lock is released at the end of the block.
        platform::InstanceLock oldManager;
        ASSERT_TRUE(oldManager.Acquire(GetDataPath_File_User(".instance", false, "Downloader").ToUtf8()));
        EXPECT_EQ(Run("sh", {setup}), 0);
    }
    // This program ends with 127 whenever it is started, so the setup must leave the installed one
    // in place, which is compared further below.
    EXPECT_EQ(Run("sh", {makeSetup("broken", Save("broken.sh", "#!/bin/sh\nexit 127\n").ToUtf8())}), 1);
    // Where a library is missing, it names the command that installs its package.
    std::string lacking = Load(ZHARBORKEEP);
    // Both names have 12 characters, so nothing in the program moves and it stays a valid binary
    // that asks for a library no system here is expected to have. A replaced name no longer
    // matches, so the search goes on behind it.
    for (size_t at = 0; (at = lacking.find("libcurl.so.4", at)) != std::string::npos;)
        lacking.replace(at, 12, "libcurl.so.9");
    platform::ProgramResult result;
    EXPECT_EQ(platform::RunProgram("sh", {makeSetup("lacking", Save("lacking.bin", lacking).ToUtf8())}, result), 0);
    EXPECT_EQ(result.exitCode, 1);
    EXPECT_NE(result.errors.find("apt-get install libcurl9"), std::string::npos) << result.errors;
    // Read covers the whole folder, so this also shows that the half-written file of the killed
    // setup is gone and that neither failed setup has left anything. EXPECT_EQ would print the
    // binaries on a failure.
    EXPECT_TRUE(Read("home/.local/opt/Corvinta") == "ZHarborkeep=" + Load(ZHARBORKEEP));
    const ZString menuEntry = Path("home/.local/share/applications/ZHarborkeep.desktop");
    EXPECT_NE(Load(menuEntry).find("\nTryExec=" + Path("home/.local/opt/Corvinta/ZHarborkeep\n").ToUtf8()),
        std::string::npos);

    // An older manager updates itself with it.
    const std::string started = Path("started").ToUtf8();
    // With "/help" as its second argument the script ends with 3 and leaves no trace; any other
    // start creates the file "started". That tells a mere trial of the program from a real start.
    const ZString newer = Save("newer.sh", "#!/bin/sh\n[ \"$2\" != /help ] || exit 3\n: >'" + started + "'\n");
    // makeSetup runs before Save, as part of its argument, and so still reads the empty catalogue.
    // Afterwards the same file, which `description` points to, offers that setup as manager 99.12.
    Save("catalogue.xml",
        "<catalogue><manager version=\"99.12\" source=\"" + makeSetup("newer", newer.ToUtf8()) + "\"/></catalogue>");
    ASSERT_EQ(Publish(description, {}, "17.01"), 0);
    TestDialogs dialogs;
    // Replaced means that the new program is in place. It must not have been started by then; only
    // the setup called with "/run" does that.
    EXPECT_EQ(ZManager({}, GetDataPath_User("Downloader"), dialogs).Start(), ZManager::Started::Replaced);
    EXPECT_EQ(Load(Path("home/.local/opt/Corvinta/ZHarborkeep")), Load(newer));
    EXPECT_FALSE(ZFile::Exists(Path("started")));
    EXPECT_EQ(
        Run("sh", {Path("newer/download/zharborkeep/" + GetManagerSetupName(ManagerVersion)).ToUtf8(), "/run"}), 0);
    EXPECT_TRUE(ZFile::Exists(Path("started")));
}

TEST_F(CatalogueTest, TheSampleHasSomethingForEveryCommand)
{
    ZFile::CreatePath(Path("built/VST3"));
    for (const char* name : {"Corvel", "Quoin", "Bramblet", "QELT Kelvor", "QELT Lumen"})
        Save(ZFormat("built/VST/{0}.so", name), name);
    ASSERT_EQ(PublishSample(Path("built")), 0);
    // The web addresses of plug-ins and addons are then those of the test's server, where the
    // sample has put its pages.
    setenv("ZHARBORKEEP_WEBSITE", http->GetAddress().c_str(), 1);
    TestDialogs dialogs;
    ZManager manager({}, GetDataPath_User("Downloader"), dialogs);
    ASSERT_EQ(manager.Start(), ZManager::Started::Ready);
    ZInstallModel& model = manager.model;
    // Both must hold, an idle manager and no addon left to download, before the files can be
    // checked.
    const auto finish = [&] {
        return WaitFor(
            [&] { return !manager.IsWorking() && std::ranges::none_of(model.addons, &ZAddon::NeedsDownload); });
    };
    const auto getPage = [](const ZString& address) {
        ZMemoryStream page;
        ZHttpRequest(address).Perform(page);
        return page.ReadAllText();
    };

    model.SelectAll();
    // All five built plug-ins can be selected in the newest version, "QELT Lumen" among them.
    EXPECT_EQ(model.GetSelectedCount(), 5);
    manager.installer.InstallChange();
    manager.addons.InstallAll();
    ASSERT_TRUE(finish());
    for (const ZPluginRow& row : model.rows)
        EXPECT_GT(getPage(row.GetWebAddress()).Find(row.name), 0);
    for (const ZAddon& addon : model.addons) {
        SCOPED_TRACE(addon.GetName().ToUtf8());
        EXPECT_TRUE(addon.IsInstalled());
        EXPECT_GT(getPage(addon.GetWebAddress()).Find(addon.GetDescription()), 0);
        EXPECT_NE(FetchPicture(&manager.server, addon.GetPicturePath(), model.GetAddonPictureFolder()), "");
    }
    EXPECT_EQ(LoadCheckedFromFile(GetDataPath_File_User("zcolor.presets")).CountSubItems("preset"), 24);
    EXPECT_EQ(LoadCheckedFromFile(GetDataPath_File_User("StyleSettings_Harbor.presets")).CountSubItems("preset"), 8);
    EXPECT_EQ(ZFile::GetEntries(GetThrumwellFactoryPath() + "/Pocket kit").size(), 5u);

    EXPECT_TRUE(manager.offlinePreparation.Start({}));
    ASSERT_TRUE(finish());
    EXPECT_TRUE(dialogs.HasSaid("successfully created"));

    // Entry 0 is 17.01, an older version. The documentation has to go back with the plug-ins, and
    // "QELT Lumen", selected before, can't be chosen any more.
    EXPECT_TRUE(manager.installer.ChangePluginVersion(0));
    ASSERT_TRUE(finish());
    EXPECT_EQ(manager.installer.GetRun().GetFailures(), ZStringArray());
    EXPECT_EQ(manager.GetPluginVersionText(), "Plugin v17.01");
    EXPECT_TRUE(Read("home/.local/share/Corvinta/Documentation").ends_with("17.01.\n"));
    EXPECT_FALSE(model.IsSelectable(*model.FindRow("QELT Lumen")));
}

#ifdef BUILT_PLUGINS
// BUILT_PLUGINS has to be a string literal, because it is joined with "/" when the files are
// copied. Unlike the other tests, this one installs real plug-ins and has a host open both formats
// from the user's folders.
TEST_F(CatalogueTest, InstalledPluginsLoadInAHost)
{
    // The others may not be built.
    for (const char* format : {"VST", "VST3"})
        ZFile::CreatePath(Path("built") + u'/' + format);
    // "Bramblet.so" is a single file and "Bramblet.vst3" a folder; both go through the same call.
    for (const char* file : {"VST/Bramblet.so", "VST3/Bramblet.vst3"})
        ZFile::CopyFolder(ZString(BUILT_PLUGINS "/") + file, Path("built") + u'/' + file);
    ASSERT_EQ(PublishSample(Path("built")), 0);
    EXPECT_EQ(Manage({"/silent", "Bramblet"}), 0);
    // Without any, the plug-in would try the first display of the machine, which may be another test's.
    setenv("DISPLAY", "none", 1);
    for (const char* path : {"home/.vst/Corvinta/Bramblet.so", "home/.vst3/Corvinta/Bramblet.vst3"})
        EXPECT_EQ(Run(PLUGHOST, {"list", Path(path).ToUtf8()}), 0) << path;
}
#endif
