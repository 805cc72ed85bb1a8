#include "data/file_stream.h"
#include "data/tree_file.h"
#include "install/testing/server_tree.h"
#include "platform/process.h"
#include "platform/system.h"
#include "tools/testserver/test_server.h"
#include <cstdlib>
#include <gtest/gtest.h>

namespace {

// The program as its users call it, with a home folder of its own.
class SilentRunTest : public testing::Test {
protected:
    SilentRunTest()
        : m_folder(ZString::FromUtf8(testing::TempDir()) + "silent" + ZString::FromInt(int64_t(this)))
        , server(m_folder + "/server")
    {
        ZFile::CreatePath(m_folder + "/home/.config/Corvinta");
        setenv("HOME", (m_folder + "/home").ToUtf8().c_str(), 1);
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "DISPLAY", "WAYLAND_DISPLAY"})
            unsetenv(name);
        // Nobody listens there: the folder has all that is asked for.
        setenv("ZHARBORKEEP_SERVER", "http://127.0.0.1:9", 1);
        ZXmlItem overrideFolder("o");
        overrideFolder.SetValue(server.GetFolder());
        SaveXmlToFile(overrideFolder, m_folder + "/home/.config/Corvinta/!DownloaderOverride.xml");
    }
    ~SilentRunTest() override { ZFile::DeleteFolder(m_folder); }

    static int Run(const std::vector<std::string>& arguments)
    {
        int exitCode = -1;
        EXPECT_EQ(platform::StartProgram(ZHARBORKEEP_PROGRAM, arguments, &exitCode), 0);
        return exitCode;
    }

    // Sends the signal after three seconds, when the program has long met with a stalled download. Without
    // "--foreground" the program gets it twice.
    static int RunFor(const std::string& signal, std::vector<std::string> arguments)
    {
        arguments.insert(
            arguments.begin(), {"--foreground", "--preserve-status", "-s", signal, "3", ZHARBORKEEP_PROGRAM});
        int exitCode = -1;
        EXPECT_EQ(platform::StartProgram("timeout", arguments, &exitCode), 0);
        return exitCode;
    }

    ZString ListHome(const ZString& folder) const
    {
        const ZString path = m_folder + "/home/" + folder;
        return Join(ZFile::GetFileList(path, path, {.recursive = true}), u";");
    }

    ZString ReadLog() const
    {
        return ZFileStream(m_folder + "/home/.config/Corvinta/Downloader/log.txt").ReadAllText();
    }

    ZString m_folder;
    ServerTree server;
};

}

TEST_F(SilentRunTest, InstallsAndUninstalls)
{
    server.AddData("Common", "17.01");
    server.AddPlugins({"Alpha", "Beta", "Gamma"}, "17.01");
    server.Save();
    EXPECT_EQ(Run({"/silent", "Alpha;beta"}), 0);
    EXPECT_EQ(ListHome(".vst/Corvinta"), "Alpha.so;Beta.so");
    EXPECT_EQ(ListHome(".vst3/Corvinta"), "Alpha.so;Beta.so");

    // With nothing left to do, and for a host that takes VST3 only.
    EXPECT_EQ(Run({"/SILENT", "Alpha"}), 0);
    EXPECT_EQ(Run({"/silent", "Gamma", "/flcloud"}), 0);
    EXPECT_EQ(ListHome(".vst/Corvinta"), "Alpha.so;Beta.so");
    EXPECT_EQ(ListHome(".vst3/Corvinta"), "Alpha.so;Beta.so;Gamma.so");

    EXPECT_EQ(Run({"/silent", "Beta", "/uninstall"}), 0);
    EXPECT_EQ(ListHome(".vst/Corvinta"), "Alpha.so");

    // Without a connection, too.
    ZFile::Delete(server.GetPath("ConnectionTest.pkgm"));
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
    EXPECT_EQ(ListHome(".vst3/Corvinta"), "");
    EXPECT_EQ(Run({"/silent", "/uninstall"}), 0);
}

TEST_F(SilentRunTest, TellsTheTruth)
{
    server.AddPlugins({"Alpha"}, "17.01");
    server.Save();
    const ZString binaries = "PKG/BINEffects/binx64/BINEffects_binx64_17.01.pkgm";
    struct {
        const char* what;
        // The file that the server lacks, or has as garbage.
        ZString missing;
        ZString damaged;
        std::vector<std::string> arguments;
        int exitCode;
        const char* logged;
    } cases[] = {
        {"help", {}, {}, {"/silent", "/help"}, 3, ""},
        {"unknown name", {}, {}, {"/silent", "Nothing"}, 5, "none of the plugins"},
        {"offline", "ConnectionTest.pkgm", {}, {"/silent", "Alpha"}, 2, "OFFLINE"},
        {"no definition", "ZInstallerDefinition.zbx", {}, {"/silent", "Alpha"}, 5, "Could not download"},
        {"no addon list", "PRODUCTSX.xml", {}, {"/silent"}, 5, "Could not download"},
        {"no database", "ZINSTALLERDATABASE.xml", {}, {"/silent"}, 5, "Could not download"},
        {"broken addon list", {}, "PRODUCTSX.xml", {"/silent"}, 5, "is corrupt"},
        {"broken database", {}, "ZINSTALLERDATABASE.xml", {"/silent"}, 5, "is corrupt"},
        {"no package", binaries, {}, {"/silent"}, 5, "could not be downloaded"},
        {"damaged package", {}, binaries, {"/silent"}, 5, "could not be"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        const ZString changed = server.GetPath(c.missing.IsEmpty() ? c.damaged : c.missing);
        const bool isChanged = changed != server.GetPath("");
        if (isChanged)
            ZFile::Rename(changed, changed + ".kept");
        if (!c.damaged.IsEmpty())
            server.WriteFile(c.damaged, "no such thing");
        EXPECT_EQ(Run(c.arguments), c.exitCode);
        EXPECT_GE(ReadLog().Find(ZString(c.logged)), 0) << ReadLog().ToUtf8();
        EXPECT_EQ(ListHome(".vst3"), "");
        if (isChanged)
            ZFile::Move(changed + ".kept", changed);
    }
    // None of that is in the way of a later run.
    EXPECT_EQ(Run({"/silent"}), 0);
}

TEST_F(SilentRunTest, OnlyOneRunsAtATime)
{
    server.AddPlugins({"Alpha"}, "17.01");
    server.Save();
    platform::InstanceLock lock;
    ZFile::CreatePath(m_folder + "/home/.config/Corvinta/Downloader");
    ASSERT_TRUE(lock.Acquire((m_folder + "/home/.config/Corvinta/Downloader/.instance").ToUtf8()));
    EXPECT_EQ(Run({"/silent", "Alpha"}), 1);
    lock.Release();
    EXPECT_EQ(Run({"/silent", "Alpha"}), 0);
}

TEST_F(SilentRunTest, GoesOnWhereItWasStopped)
{
    TestServer http(m_folder.ToUtf8() + "/server");
    ZFile::Delete(m_folder + "/home/.config/Corvinta/!DownloaderOverride.xml");
    setenv("ZHARBORKEEP_SERVER", http.GetAddress().c_str(), 1);
    server.addons.SetAttribute("server", ZString::FromUtf8(http.GetAddress()));
    server.AddData("Common", "17.01", 5'000'000);
    server.AddPlugins({"Alpha"}, "17.01");
    server.Save();

    // Killed, then asked to end, in the middle of the first download. Then the connection drops once.
    http.AddFault({.path = "Common_17.01.pkgm", .count = 1, .stallAt = 2'500'000});
    http.AddFault({.path = "Common_17.01.pkgm", .count = 1, .stallAt = 4'500'000});
    http.AddFault({.path = "Common_17.01.pkgm", .count = 1, .dropAt = 4'800'000});
    EXPECT_EQ(RunFor("KILL", {"/silent", "Alpha"}), 137);
    EXPECT_EQ(RunFor("TERM", {"/silent", "Alpha"}), 5);
    EXPECT_EQ(ListHome(".vst3"), "");
    EXPECT_EQ(Run({"/silent", "Alpha"}), 0);
    EXPECT_EQ(ListHome(".vst3/Corvinta"), "Alpha.so");

    std::vector<int64_t> starts;
    for (const TestServer::Request& request : http.TakeRequests())
        if (request.path.ends_with("Common_17.01.pkgm"))
            starts.push_back(std::stoll(request.range.substr(6)));
    ASSERT_EQ(starts.size(), 4u);
    EXPECT_EQ(starts[0], 0);
    EXPECT_EQ(starts[1], 2 << 20);
    EXPECT_EQ(starts[2], 4 << 20);
    EXPECT_EQ(starts[3], 4 << 20);
}
