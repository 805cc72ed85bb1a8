#include "data/tree/tree_file.h"
#include "install/testing/served_test.h"
#include "platform/file.h"
#include "platform/process.h"
#include "platform/system.h"
#include "platform/testing/faults.h"
#include <fstream>
#include <future>

using namespace std::chrono_literals;
using Arguments = std::vector<std::string>;

namespace {

constexpr const char* Data = "home/.config/Corvinta/Downloader/";
constexpr const char* Vst = "home/.vst/Corvinta";
constexpr const char* Vst3 = "home/.vst3/Corvinta";

// The program as its users call it.
class SilentRunTest : public ServedTest {
protected:
    // Leaves the files "pid", "output" and "errors".
    int Run(Arguments arguments) const
    {
        const char* script = "echo $$ >pid; exec \"$0\" \"$@\" >output 2>errors";
        arguments.insert(arguments.begin(), {"-c", script, ZHARBORKEEP_PROGRAM});
        int exitCode = -1;
        EXPECT_EQ(platform::StartProgram("sh", arguments, &exitCode, m_folder.ToUtf8()), 0);
        return exitCode;
    }

    // Installs Alpha, and sends the signal when the program has come so far.
    int RunUntil(const std::function<bool()>& isThere, const std::string& signal) const
    {
        std::future<int> run = std::async(std::launch::async, [&] { return Run({"/silent", "Alpha"}); });
        while (!isThere())
            if (run.wait_for(5ms) == std::future_status::ready)
                return run.get();
        int ignored = 0;
        platform::StartProgram("sh", {"-c", "kill -" + signal + " $(cat pid)"}, &ignored, m_folder.ToUtf8());
        return run.get();
    }

    ZString DataPath(const char* name) const { return Path(ZString(Data) + name); }

    // Whether the last run has told this on standard error and in its log.
    testing::AssertionResult HasTold(const char* text) const
    {
        for (const ZString& path : {Path("errors"), DataPath("log.txt")})
            if (Load(path).find(text) == std::string::npos)
                return testing::AssertionFailure() << path.ToUtf8() << " holds: " << Load(path);
        return testing::AssertionSuccess();
    }
};

}

TEST_F(SilentRunTest, InstallsUpdatesAndUninstalls)
{
    server->AddData("Common", "17.01");
    server->AddPlugins({"Alpha", "Beta", "Gamma"}, "17.01");
    server->Save();
    Save("home/.vst/Corvinta/Mine.so", "mine");
    // A list that names nothing doesn't mean all.
    EXPECT_EQ(Run({"/silent", " ;"}), 5);
    EXPECT_TRUE(HasTold("is not understood, so nothing has been done"));
    EXPECT_EQ(Read(Vst3), "");
    // A program may pass a switch of its own.
    EXPECT_EQ(Run({"/silent", "/flcloud", "Alpha", "/quiet"}), 0);
    EXPECT_TRUE(HasTold("\"/quiet\" is not understood, and is ignored"));
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.01");
    // Whatever exists of what is named is installed.
    EXPECT_EQ(Run({"/silent", "Alpha; beta", "/silent", "Unknown"}), 5);
    EXPECT_EQ(Load(Path("errors")), "The catalogue has no plugin \"Unknown\". The plugins are: Alpha, Beta, Gamma.\n");
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01");
    const std::string log = Load(DataPath("log.txt"));
    EXPECT_NE(log.find("no plugin \"Unknown\""), std::string::npos);
    EXPECT_NE(log.find("<p>SSE2: <cgreen>yes (not fully used)</cgreen>\n<p>"), std::string::npos) << log;

    // What is installed follows the server, whatever is named.
    server->AddPlugins({"Alpha", "Beta", "Gamma"}, "17.02");
    server->Save();
    EXPECT_EQ(Run({"/SILENT", "Alpha"}), 0);
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.02;Beta.so=Beta 17.02;Mine.so=mine");
    EXPECT_FALSE(ZFile::Exists(DataPath("PKG/BINEffects/binx64/BINEffects_binx64_17.01.pkgm")));

    // For a host that takes VST3 only.
    EXPECT_EQ(Run({"/silent", "Gamma", "/flcloud"}), 0);
    EXPECT_EQ(Run({"/silent", "Beta", "/uninstall"}), 0);
    EXPECT_EQ(Load(DataPath("log.txt")).find("Check for updates"), std::string::npos);
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.02;Mine.so=mine");
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.02;Gamma.so=Gamma 17.02");

    // In a removal, neither does one in the wrong place.
    for (const Arguments& unclear :
        {Arguments{"/silent", " ;", "/uninstall"}, {"/silent", "", "/uninstall"}, {"Gamma", "/silent", "/uninstall"},
            {"/silent", "Alpha", "Gamma", "/uninstall"}, {"/silent", "Alpha;Gama", "/uninstall"}})
        EXPECT_EQ(Run(unclear), 5) << unclear[1];
    EXPECT_EQ(Read(Vst), "Alpha.so=Alpha 17.02;Mine.so=mine");

    SetOnline(false);
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
    EXPECT_EQ(Read(Vst) + Read(Vst3), "Mine.so=mine");
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
}

TEST_F(SilentRunTest, TellsOnceWhatTheUpdateAndTheInstallationFind)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->Save();
    EXPECT_EQ(Run({"/silent"}), 0);
    server->AddPlugins({"Alpha"}, "17.02");
    server->Save();
    EXPECT_EQ(Run({"/silent"}), 0);
    EXPECT_EQ(Load(Path("errors")), "Version 17.02 has no plugin \"Beta\".\n");
}

TEST_F(SilentRunTest, WhoeverDeletesTheSettingsKeepsThePlugins)
{
    server->AddPlugins({"Alpha", "Beta", "Gamma"}, "17.01");
    server->Save();
    ASSERT_EQ(Run({"/silent", "Alpha;Beta"}), 0);
    const auto deleteSettings = [] { ZFile::DeleteFolder(GetSystemPath(ZFolder::UserData)); };
    deleteSettings();
    server->AddPlugins({"Alpha", "Beta", "Gamma"}, "17.02");
    server->Save();
    EXPECT_EQ(Run({"/silent", "Alpha"}), 0);
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.02;Beta.so=Beta 17.02");
    deleteSettings();
    SetOnline(false);
    EXPECT_EQ(Run({"/silent", "Alpha", "/uninstall"}), 0);
    EXPECT_EQ(Read(Vst3), "Beta.so=Beta 17.02");
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
    EXPECT_EQ(Read(Vst) + Read(Vst3), "");

    // Without the records nobody knows what is ours.
    SetOnline(true);
    EXPECT_EQ(Run({"/silent", "Alpha;Beta"}), 0);
    ZFile::DeleteFolder(GetSystemPath(ZFolder::Data) + "/Installed");
    EXPECT_EQ(Run({"/silent", "Gamma", "/uninstall"}), 0);
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 5);
    EXPECT_TRUE(HasTold("installed: Alpha, Beta. Install them again"));
    EXPECT_EQ(Run({"/silent", "Alpha;Beta"}), 0);
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
    EXPECT_EQ(Read(Vst) + Read(Vst3), "");
}

TEST_F(SilentRunTest, WhatTheUserHasPutInAPluginsPlaceHoldsUpNoRemoval)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->Save();
    EXPECT_EQ(Run({"/silent"}), 0);
    const auto copy = [&](const ZString& from, const ZString& to) {
        int exitCode = -1;
        platform::StartProgram("cp", {"-a", Path(from).ToUtf8(), Path(to).ToUtf8()}, &exitCode);
        EXPECT_EQ(exitCode, 0);
    };
    copy(Vst3 + ZString("/Beta.so"), "older.so");
    server->AddPlugins({"Alpha", "Beta"}, "17.03");
    server->Save();
    EXPECT_EQ(Run({"/silent"}), 0);
    // Like "cp", which leaves the file its label.
    std::ofstream(Path(Vst3).ToUtf8() + "/Alpha.so") << "mine";
    for (int i = 0; i < 2; ++i) {
        copy("older.so", Vst3 + ZString("/Beta.so"));
        EXPECT_EQ(Run({"/silent", "/uninstall"}), 0) << Load(Path("errors"));
        EXPECT_EQ(Read(Vst) + Read(Vst3), "Alpha.so=mine;Beta.so=Beta 17.01");
    }
}

TEST_F(SilentRunTest, PresetsThatCantBeMergedHoldUpNothingElse)
{
    server->AddPresets("Alpha", "17.01");
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    const char* presets = "home/.config/Corvinta/Alpha.presets";
    Save(presets, "<presets><preset name=\"Mine\"/><pres");
    EXPECT_EQ(Run({"/silent"}), 5);
    EXPECT_TRUE(HasTold("The new presets are missing in"));
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.01");

    // Neither does an update keep anything from being installed after it.
    server->AddPresets("Alpha", "17.02");
    server->AddPlugins({"Alpha", "Beta"}, "17.02");
    server->Save();
    EXPECT_EQ(Run({"/silent", "Beta"}), 5);
    EXPECT_TRUE(HasTold("The new presets are missing in"));
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.02;Beta.so=Beta 17.02");

    Save(presets, "<presets><preset name=\"Mine\"/></presets>");
    EXPECT_EQ(Run({"/silent", "Beta"}), 0);
    ZXmlItem merged = LoadCheckedFromFile(Path(presets));
    EXPECT_TRUE(merged.FindSubItemWhere("preset", "name", "Mine"));
    EXPECT_TRUE(merged.FindSubItemWhere("preset", "name", "17.02"));

    // The user's presets are on a drive that is away.
    ZFile::CreatePath(Path("drive"));
    ZFile::Rename(Path(presets), Path("drive/Alpha.presets"));
    MakeLink("../../../drive/Alpha.presets", presets);
    ZFile::Rename(Path("drive"), Path("away"));
    EXPECT_EQ(Run({"/silent"}), 0);
    server->AddPresets("Alpha", "17.03");
    server->AddPlugins({"Alpha", "Beta"}, "17.03");
    server->Save();
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Run({"/silent"}), 5);
        EXPECT_TRUE(HasTold("Mount its drive"));
        EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.03;Beta.so=Beta 17.03");
    }
    ZFile::Rename(Path("away"), Path("drive"));
    EXPECT_EQ(Run({"/silent"}), 0);
    merged = LoadCheckedFromFile(Path("drive/Alpha.presets"));
    EXPECT_TRUE(merged.FindSubItemWhere("preset", "name", "Mine"));
    EXPECT_TRUE(merged.FindSubItemWhere("preset", "name", "17.03"));

    // Only the update tries to install these.
    for (const char* version : {"17.04", "17.05"}) {
        server->AddPresets("USER_PRESETS", version, false);
        server->Save();
        EXPECT_EQ(Run({"/silent"}), version == std::string_view("17.04") ? 0 : 5);
        Save("home/.config/Corvinta/USER_PRESETS.presets", "<pres");
    }
    EXPECT_TRUE(HasTold("The new presets are missing in"));
}

TEST_F(SilentRunTest, TellsWhyItFailed)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    const struct {
        TestServer::Fault fault;
        Arguments arguments;
        int exitCode;
        const char* told;
    } cases[] = {
        {{.count = 0}, {}, 5, "start it with /silent"},
        {{.count = 0}, {"/uninstall"}, 5, "start it with /silent"},
        {{.count = 0}, {"/silent", "Nothing"}, 5, "no plugin \"Nothing\". The plugins are: Alpha."},
        {{.count = 0}, {"/silent", "Nothing", "/uninstall"}, 5, "no plugin \"Nothing\". The plugins are: Alpha."},
        {{.count = 0}, {"/silent", "/uninstall", "Nothing"}, 5, "no plugin \"Nothing\". The plugins are: Alpha."},
        {{.path = "ConnectionTest.pkgm", .isEmpty = true}, {"/silent"}, 2, "Could not fully connect"},
        {{.path = "Definition.zbx", .status = 404}, {"/silent"}, 5, "download file InstallerDefinition.zbx"},
        {{.path = "PRODUCTSX.xml", .status = 404}, {"/silent"}, 5, "download the list of available addons"},
        {{.path = "DATABASE.xml", .status = 500}, {"/silent"}, 5, "download the list of available packages"},
        {{.path = "PRODUCTSX.xml", .isEmpty = true}, {"/silent"}, 5, "PRODUCTSX.xml is corrupt"},
        {{.path = "DATABASE.xml", .isEmpty = true}, {"/silent"}, 5, "INSTALLERDATABASE.xml is corrupt"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.told);
        http->ClearFaults();
        if (c.fault.count)
            http->AddFault(c.fault);
        EXPECT_EQ(Run(c.arguments), c.exitCode);
        EXPECT_TRUE(HasTold(c.told));
        EXPECT_EQ(Read(Vst3), "");
    }
    for (const auto& [address, told] :
        {std::pair("https://download.corvinta.invalid", "This ZHarborkeep has been built without a download server"),
            {"http://127.0.0.1:9", "Error: Could not fully connect to company servers."}}) {
        setenv("ZHARBORKEEP_SERVER", address, 1);
        EXPECT_EQ(Run({"/silent"}), 2);
        EXPECT_TRUE(Load(Path("errors")).starts_with(told));
    }
    // The reason is in the log.
    EXPECT_NE(Load(DataPath("log.txt")).find("127.0.0.1 port 9"), std::string::npos);
    SetOnline(true);
    const ZString address = server->addons.GetAttributeText("server");
    for (const auto& [other, told] :
        {std::pair("http://example.org", "The address \"http://example.org\" of the download server must begin with"),
            {"http://127.0.0.1:9", "check your internet connection.\n\nCould"}}) {
        server->addons.SetAttribute("server", other);
        server->Save();
        EXPECT_EQ(Run({"/silent"}), 5);
        EXPECT_TRUE(HasTold(told));
    }
    server->addons.SetAttribute("server", address);
    server->Save();
    EXPECT_EQ(Run({"/silent", "/help"}), 3);
    EXPECT_TRUE(Load(Path("output")).starts_with("Usage: {zharborkeep} [/silent {list_of_plugins}]"));
    // By the help a setup finds out whether its program lacks a library.
    std::ofstream(Path("libcurl.so.4").ToUtf8()) << "no library";
    setenv("LD_LIBRARY_PATH", m_folder.ToUtf8().c_str(), 1);
    EXPECT_NE(Run({"/silent", "/help"}), 3);
    EXPECT_NE(Load(Path("errors")).find("libcurl.so.4"), std::string::npos);
    unsetenv("LD_LIBRARY_PATH");

    // None of that is in the way of a later run, and a damaged definition has its text form.
    http->ClearFaults();
    server->WriteFile("ZInstallerDefinition.zbx", "no tree");
    EXPECT_EQ(Run({"/silent", ""}), 0);
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.01");
}

TEST_F(SilentRunTest, ARemovalThatIsNotOnRecordHasFailed)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->Save();
    EXPECT_EQ(Run({"/silent"}), 0);
    {
        platform::testing::FullDisk disk(500);
        EXPECT_EQ(Run({"/silent", "/uninstall"}), 5);
    }
    EXPECT_NE(Load(Path("errors")).find(".state"), std::string::npos) << Load(Path("errors"));
    EXPECT_EQ(Read(Vst3), "");
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
    server->AddPlugins({"Alpha", "Beta"}, "17.02");
    server->Save();
    EXPECT_EQ(Run({"/silent", "Alpha"}), 0);
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.02");
}

TEST_F(SilentRunTest, GivesUpAPackageThatStaysDamaged)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    http->AddFault({.path = "binx64_17.01.pkgm", .damageAt = 5});
    EXPECT_EQ(Run({"/silent"}), 5);
    EXPECT_TRUE(HasTold("BINEffects_binx64 could not be downloaded"));
    EXPECT_EQ(Read(Vst3), "");
}

TEST_F(SilentRunTest, RemovesWithoutAServerAsLongAsItKnowsHow)
{
    server->AddPlugins({"Alpha", "Beta"}, "17.01");
    server->Save();
    SetOnline(false);
    EXPECT_EQ(Run({"/silent", "Alpha", "/uninstall"}), 0);
    SetOnline(true);
    EXPECT_EQ(Run({"/silent"}), 0);

    // A catalogue that is of no use doesn't take the place of the kept one.
    server->definition.AddSubItem("files");
    server->Save();
    EXPECT_EQ(Run({"/silent"}), 5);
    EXPECT_TRUE(HasTold("required attribute (path)"));
    EXPECT_EQ(Run({"/silent", "Alpha", "/uninstall"}), 0);
    EXPECT_EQ(Read(Vst3), "Beta.so=Beta 17.01");

    SetOnline(false);
    ZFile::Delete(DataPath("ZInstallerDefinition.zbx"));
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
    EXPECT_EQ(Read(Vst3), "");
}

TEST_F(SilentRunTest, AFolderCanStandInForTheServer)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    const char* replacement = "home/.config/Corvinta/!DownloaderOverride.xml";
    Save(replacement, "<o>" + server->GetFolder().ToUtf8() + "</o>");
    SetOnline(false);
    EXPECT_EQ(Run({"/silent"}), 0);
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.01");
    EXPECT_TRUE(http->TakeRequests().empty());
    Save(replacement, "<o>");
    EXPECT_EQ(Run({"/silent"}), 2);
    EXPECT_TRUE(HasTold("!DownloaderOverride.xml"));
}

TEST_F(SilentRunTest, OnlyOneRunsAtATime)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    const ZString log = Save(ZString(Data) + "log.txt", "of the first one");
    platform::InstanceLock lock;
    ASSERT_TRUE(lock.Acquire(DataPath(".instance").ToUtf8()));
    EXPECT_EQ(Run({"/silent", "Alpha"}), 1);
    EXPECT_EQ(Load(Path("errors")), "Another instance of ZHarborkeep is already running!\n");
    EXPECT_EQ(Load(log), "of the first one");
    lock.Release();
    EXPECT_EQ(Run({"/silent", "Alpha"}), 0);

    // A lock that can't be opened is not another instance's.
    ZFile::Delete(DataPath(".instance"));
    ZFile::CreatePath(DataPath(".instance"));
    EXPECT_EQ(Run({"/silent", "Alpha"}), 5);
    EXPECT_TRUE(Load(Path("errors")).starts_with("ZHarborkeep can't write to its folder"));
}

TEST_F(SilentRunTest, GoesOnWhereItWasStopped)
{
    server->AddData("Common", "17.01", 5'000'000);
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();

    // Asked to end before it has the catalogue.
    http->AddFault({.path = "PRODUCTSX.xml", .count = 1, .stallAt = 5});
    auto hasAsked = [&] {
        const auto requests = http->TakeRequests();
        return !requests.empty() && requests.back().path.ends_with("PRODUCTSX.xml");
    };
    EXPECT_EQ(RunUntil(hasAsked, "TERM"), 5);
    EXPECT_TRUE(HasTold("list of available addons"));

    // Killed, then asked to end, in the middle of the first download. Then the connection drops once.
    http->AddFault({.path = "Common_17.01.pkgm", .count = 1, .stallAt = 2'500'000});
    http->AddFault({.path = "Common_17.01.pkgm", .count = 1, .stallAt = 4'500'000});
    http->AddFault({.path = "Common_17.01.pkgm", .count = 1, .dropAt = 4'800'000});
    const ZString partial = DataPath("Data/Common/Data_Common_17.01.pkgm");
    EXPECT_EQ(RunUntil([&] { return ZFile::GetSize(partial) == 2 << 20; }, "KILL"), 137);
    EXPECT_EQ(RunUntil([&] { return ZFile::GetSize(partial) == 4 << 20; }, "TERM"), 5);
    EXPECT_TRUE(HasTold("has been cancelled"));
    EXPECT_EQ(Read(Vst3), "");
    EXPECT_EQ(Run({"/silent", "Alpha"}), 0);
    EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.01");

    std::vector<int64_t> starts;
    for (const TestServer::Request& request : http->TakeRequests())
        if (request.path.ends_with("Common_17.01.pkgm"))
            starts.push_back(request.range.empty() ? 0 : std::stoll(request.range.substr(6)));
    EXPECT_EQ(starts, (std::vector<int64_t>{0, 2 << 20, 4 << 20, 4 << 20}));
}

TEST_F(SilentRunTest, ALogInPageIsNoListAndStopsNoRemoval)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    for (const char* name : {"PRODUCTSX.xml", "ZINSTALLERDATABASE.xml", "ZInstallerDefinition.install"}) {
        SCOPED_TRACE(name);
        EXPECT_EQ(Run({"/silent"}), 0);
        server->WriteFile("ZInstallerDefinition.zbx", "no tree");
        server->WriteFile(name, "<html><head/><body>Welcome to the hotel</body></html>");
        EXPECT_EQ(Run({"/silent"}), 5);
        EXPECT_TRUE(HasTold("check your internet connection"));
        EXPECT_TRUE(HasTold("log in first"));
        EXPECT_EQ(Read(Vst3), "Alpha.so=Alpha 17.01");
        // A removal needs only the definition, from the server or from the copy of a former start.
        ZFile::Delete(DataPath("ZINSTALLERDATABASE.zbx"));
        if (name != std::string_view("ZInstallerDefinition.install"))
            ZFile::Delete(DataPath("ZInstallerDefinition.zbx"));
        EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
        EXPECT_EQ(Read(Vst3), "");
        server->Save();
    }
    // The copy of a former start may be damaged, too.
    EXPECT_EQ(Run({"/silent"}), 0);
    Save(ZString(Data) + "PRODUCTSX.xml", "<products");
    SetOnline(false);
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
    EXPECT_EQ(Read(Vst3), "");
}

TEST_F(SilentRunTest, ACutCatalogueChangesNothing)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->AddPlugins({"Alpha"}, "17.02");
    server->AddAddon("Strings", 1);
    const std::pair<const char*, const char*> cuts[] = {{"ZINSTALLERDATABASE.xml", "<v version=\"17.02"},
        {"PRODUCTSX.xml", "<item"}, {"ZInstallerDefinition.install", "</category"}};
    for (const auto& [name, end] : cuts) {
        server->Save();
        server->WriteFile("ZInstallerDefinition.zbx", "no tree");
        const std::string text = Load(server->GetPath(name));
        server->WriteFile(name, text.substr(0, text.find(end)));
        EXPECT_EQ(Run({"/silent"}), 5) << name;
        EXPECT_TRUE(HasTold("corrupt"));
        EXPECT_EQ(Read(Vst3), "");
        EXPECT_FALSE(ZFile::Exists(DataPath("ZINSTALLERDATABASE.zbx")));
    }
}

TEST_F(SilentRunTest, TellsWhatItHasDoneAndWhere)
{
    server->AddPlugins({"Alpha"}, "17.01");
    server->Save();
    const std::string vst = "    " + Path(Vst).ToUtf8();
    const std::string vst3 = "    " + Path(Vst3).ToUtf8();
    const std::string programs = vst + "/Alpha.so\n" + vst3 + "/Alpha.so\n";
    const std::string folders = "The installed plug-ins are in\n" + vst + '\n' + vst3
        + "\nTo remove them: \"" ZHARBORKEEP_PROGRAM "\" /silent /uninstall\n";
    const struct {
        Arguments arguments;
        std::string output;
    } runs[] = {
        {{"/silent", "Unknown"}, ""},
        {{"/silent", "Alpha;Unknown"}, "Installed:\n" + programs},
        {{"/silent"}, "There was nothing left to do.\n" + folders},
        {{"/silent", "/uninstall"}, "Removed:\n" + programs + "No plug-in is installed.\n"},
        {{"/silent"}, "Installed:\n" + programs + folders},
    };
    for (const auto& run : runs) {
        Run(run.arguments);
        EXPECT_EQ(Load(Path("output")), run.output);
    }
    // Data is something, too, whether it is new or was lost.
    server->AddData("Common", "17.02");
    server->Save();
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Run({"/silent"}), 0);
        EXPECT_EQ(Load(Path("output")), folders);
        EXPECT_EQ(Run({"/silent"}), 0);
        EXPECT_EQ(Load(Path("output")), "There was nothing left to do.\n" + folders);
        ZFile::Delete(Path("home/.config/Corvinta/Shared/Common.txt"));
    }
}
