#include "data/file/file.h"
#include "foundation/text/exception.h"
#include "platform/folders.h"
#include "runtime/context.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include "runtime/module.h"
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <iterator>

namespace {

std::string Home()
{
    return std::getenv("HOME");
}

ZString HomePath(const char* path)
{
    return ZString::FromUtf8(Home() + path);
}

std::string ReadFile(const std::string& path)
{
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

}

TEST(Folders, FollowTheUsersSettings)
{
    unsetenv("TMPDIR");
    EXPECT_EQ(GetSystemPath(ZFolder::Data), HomePath("/.local/share/Corvinta"));
    EXPECT_EQ(GetSystemPath(ZFolder::UserData), HomePath("/.config/Corvinta"));
    EXPECT_EQ(GetSystemPath(ZFolder::SharedDocuments), HomePath("/Documents"));
    EXPECT_EQ(GetSystemPath(ZFolder::Temporary), "/tmp");
    EXPECT_EQ(GetSystemPath(ZFolder::System), "");
    EXPECT_THROW(GetSystemPath(ZFolder(ZFolderCount)), ZException);
    EXPECT_THROW(GetSystemPath(ZFolder(-1)), ZException);

    const std::string own = Home() + "/.config/Corvinta/!temp";
    EXPECT_FALSE(std::filesystem::exists(own));
    EXPECT_EQ(GetSystemPath(ZFolder::OwnTemporary), ZString::FromUtf8(own));
    EXPECT_EQ(std::filesystem::status(own).permissions(), std::filesystem::perms::owner_all);
}

TEST(Folders, DataPathsFallBackAndCopy)
{
    EXPECT_EQ(GetDataPath_User("only global", ZIfMissing::UseGlobal), HomePath("/.local/share/Corvinta/only global"));
    EXPECT_FALSE(ZFile::Exists(HomePath("/.config/Corvinta/only global")));
    std::ofstream(Home() + "/.local/share/Corvinta/only global/a.txt") << "default";

    const ZString file = HomePath("/.config/Corvinta/only global/a.txt");
    EXPECT_EQ(GetDataPath_File_User("a.txt", false, "only global"), file);
    EXPECT_FALSE(ZFile::Exists(file));
    GetDataPath_File_User("a.txt", true, "only global");
    EXPECT_EQ(ReadFile(file.ToUtf8()), "default");
    std::ofstream(file.ToUtf8()) << "changed";
    GetDataPath_File_User("a.txt", true, "only global");
    EXPECT_EQ(ReadFile(file.ToUtf8()), "changed");
    GetDataPath_File_User("missing", true);
}

TEST(Log, WritesWholeLinesAndNeverFails)
{
    const std::string path = Home() + "/log.txt";
    WriteToLog("before it is open");
    OpenLog(ZString::FromUtf8(path));
    WriteToLog(u"Gr\u00FC\u00DFe");
    WriteToLog("");
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([] {
            for (int n = 0; n < 50; ++n)
                WriteToLog("0123456789");
        });
    for (auto& thread : threads)
        thread.join();
    std::string text = ReadFile(path),
                expected = "0000-00-00 00:00:00 Gr\xC3\xBC\xC3\x9F"
                           "e\r\n0000-00-00 00:00:00 \r\n";
    for (char& c : text)
        c = std::isdigit(static_cast<unsigned char>(c)) ? '0' : c;
    for (int i = 0; i < 200; ++i)
        expected += "0000-00-00 00:00:00 0000000000\r\n";
    EXPECT_EQ(text, expected);

    // A full disk is no reason to stop.
    OpenLog("/dev/full");
    EXPECT_NO_THROW(WriteToLog("lost"));
    CloseLog();
    EXPECT_THROW(OpenLog("/no/such/folder/log.txt"), ZException);
    WriteToLog("closed");
}

TEST(Texts, ExpandButNeverForEver)
{
    ZLibraryContext::AddText("b", "two");
    ZLibraryContext::AddText("a", "one {{{B}}} three {{{none}}}.");
    ZLibraryContext::AddText("loop", "again {{{loop}}}!");
    ZLibraryContext::AddText("open", "left {{{b");
    EXPECT_EQ(ZLibraryContext::GetText("A"), "one two three .");
    EXPECT_EQ(ZLibraryContext::GetText("loop"), "again !");
    EXPECT_EQ(ZLibraryContext::GetText("open"), "left {{{b");
    EXPECT_EQ(ZLibraryContext::GetText("none"), "");
}

TEST(Context, StartsOnceAndStopsEverything)
{
    ZLibraryContext::Stop();
    ZLibraryContext::Start({.data = "first"});
    ZLibraryContext::Start({.data = "second"});
    EXPECT_EQ(ZLibraryContext::GetBuiltInData().ReadAllText(), "first");
    const auto pools = {&ZLibraryContext::GetSharedPool(), &ZLibraryContext::GetPool2(), &ZLibraryContext::GetPool3()};
    for (ZThreadPool* pool : pools) {
        EXPECT_EQ(pool->GetThreadCount(), 0);
        pool->SetThreadCount(1);
    }
    ZLibraryContext::Stop();
    for (ZThreadPool* pool : pools)
        EXPECT_EQ(pool->GetThreadCount(), 0);
    EXPECT_EQ(ZLibraryContext::GetBuiltInData().GetSize(), 0);
}

namespace {

// A small program: its argument says how it ends.
class Program : public ZModule {
public:
    static ZModule* Create() { return new Program; }

    ~Program() override
    {
        WriteToLog(&GetModule() == this ? "Deleted" : "Made a second time");
        m_worker.Stop();
    }

    int32_t Run() override
    {
        OpenLog(ZFile::CombinePath(GetDataPath_User(GetModuleName()), "log.txt"));
        for (const ZString& argument : GetArguments())
            WriteToLog(argument);
        ZLibraryContext::AtStop([] { WriteToLog("Stopped"); });

        ZThreadPool& pool = ZLibraryContext::GetSharedPool();
        pool.SetThreadCount();
        struct Count : ZTask {
            void Run() override
            {
                platform::main_thread::call([this] { ++runs; });
            }
            int runs = 0;
        } tasks[20];
        for (Count& task : tasks)
            pool.AddTask(task);
        int32_t sum = 0;
        for (Count& task : tasks) {
            task.WaitUntilIdle();
            sum += task.runs;
        }
        // Still runs when the program ends.
        m_worker.Start();

        if (GetArguments()[0] == "throw")
            throw ZException("The reason");
        if (GetArguments()[0] == "foreign")
            throw std::runtime_error("something else");
        return sum;
    }

private:
    ZThread m_worker{[this] { return m_worker.SleepUntilTerminated(60'000) ? 0 : 1; }};
};

}

TEST(Program, EndsWithItsExitCodeHoweverItEnds)
{
    struct {
        const char* argument;
        int exitCode;
        const char* printed;
    } cases[] = {
        {"Gr\xC3\xBC\xC3\x9F"
         "e",
            20, ""},
        {"throw", 255, "The reason"},
        {"foreign", 255, "Unexpected error: something else"},
    };
    for (auto& test : cases) {
        SCOPED_TRACE(test.argument);
        char* arguments[] = {const_cast<char*>("program"), const_cast<char*>(test.argument), nullptr};
        EXPECT_EXIT(
            std::exit(RunProgram(2, arguments, Program::Create)), testing::ExitedWithCode(test.exitCode), test.printed);
        const std::string log = ReadFile(Home() + "/.config/Corvinta/runtime_test/log.txt");
        size_t position = 0;
        for (const char* line : {test.argument, test.printed, "Deleted\r\n", "Stopped\r\n"}) {
            position = log.find(line, position);
            ASSERT_NE(position, std::string::npos) << line << " in\n" << log;
        }
    }
}

TEST(Program, FindsItsResourcesInItselfOrBesideItself)
{
    struct Reader : ZModule {
        int32_t Run() override { return ZLibraryContext::GetResources().Open("code")->ReadAllText()[0]; }
    };
    const auto libraryWith = [](std::string_view code) {
        ZResourceLibrary library;
        library.Add("code", code);
        ZMemoryStream stored;
        library.SaveToStream(stored);
        return std::string(stored.GetBytes());
    };
    const auto run = [](const std::string& builtIn) {
        SetFatalErrorBox(
            [](const ZString& text) { return std::fprintf(stderr, "Box: %s", text.ToUtf8().c_str()) > 0; });
        std::exit(RunProgram(0, nullptr, []() -> ZModule* { return new Reader; }, {.resources = builtIn}));
    };
    EXPECT_EXIT(run(libraryWith("i")), testing::ExitedWithCode('i'), "");
    EXPECT_EXIT(run("too short"), testing::ExitedWithCode(255), "Box: Could not read the required data");

    const std::string beside = platform::ProgramPath() + ".zrf";
    std::ofstream(beside) << libraryWith("b");
    EXPECT_EXIT(run(""), testing::ExitedWithCode('b'), "");
    EXPECT_EXIT(run(libraryWith("i")), testing::ExitedWithCode('i'), "");
    std::filesystem::remove(beside);
}

TEST(Program, ModulesAreFoundByName)
{
    ZModule& module = ZModule::GetModule("Tool");
    EXPECT_EQ(&ZModule::GetModule("tool"), &module);
    EXPECT_NE(&ZModule::GetModule(), &module);
    EXPECT_EQ(module.GetName(), "Tool");
    EXPECT_EQ(module.GetModuleName(), "runtime_test");
}
