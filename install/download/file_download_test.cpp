#include "install/download/file_download.h"
#include "data/file/foreign_file.h"
#include "data/file/room.h"
#include "data/file/testing/test_folder.h"
#include "install/download/md5_list.h"
#include "net/http.h"
#include "platform/file.h"
#include "platform/testing/faults.h"
#include "runtime/context.h"
#include "tools/testserver/test_server.h"
#include <thread>

namespace {

constexpr int64_t MiB = 1 << 20;

std::string MakeContent(size_t size, uint32_t seed)
{
    std::string content(size, '\0');
    for (char& c : content)
        c = char((seed = seed * 1664525 + 1013904223) >> 24);
    return content;
}

class FileDownloadTest : public FolderTest {
protected:
    void SetUp() override
    {
        FolderTest::SetUp();
        m_content = MakeContent(3 * MiB + 700'000, 1);
        Publish(m_content);
        m_server = std::make_unique<TestServer>(Path("server").ToUtf8());
    }

    void Publish(const std::string& content) const
    {
        ZFileStream file(Save("server" + PathOnServer, content));
        ZFileStream list(Path("server" + PathOnServer + ".md5"), ZFileMode::Create);
        ZMd5List::Make(file).Write(list);
        list.Close();
    }

    // Gives the failure's message.
    ZString Download(const ZString& overrideFolder = {}, const ZString& contentFolder = {})
    {
        ZServer server(ZString::FromUtf8(m_server->GetAddress()), overrideFolder);
        const ZDownload download = {.name = "Alpha",
            .isAddon = true,
            .path = PathOnServer,
            .md5Path = PathOnServer + ".md5",
            .localPath = LocalPath(),
            .contentFolder = contentFolder,
            .progressEnd = 0.5};
        try {
            DownloadFile(server, download, m_progress);
            return {};
        } catch (const ZException& exception) {
            m_failure = exception.GetCode();
            EXPECT_FALSE(exception.GetMessage().IsEmpty());
            return exception.GetMessage();
        }
    }

    ZString LocalPath() const { return Path("home/PKG/a.pkgm"); }

    void ExpectComplete(const std::string& content) const { EXPECT_TRUE(Load(LocalPath()) == content); }

    // What was asked of the file itself since the last call: "0,2097152".
    std::string TakeOffsets()
    {
        std::string offsets;
        for (const auto& request : m_server->TakeRequests())
            if (request.path.ends_with(".pkgm"))
                offsets += (offsets.empty() ? "" : ",") + request.range.substr(6, request.range.size() - 7);
        return offsets;
    }

    const ZString PathOnServer = u"/download/PKG/Größe 1/a.pkgm";
    std::string m_content;
    std::unique_ptr<TestServer> m_server;
    DownloadProgress m_progress;
    // The kind of the last one.
    ZErrorCode m_failure = ZErrorCode::General;
};

}

TEST_F(FileDownloadTest, GoesOnFromTheVerifiedBytes)
{
    struct {
        const char* what;
        TestServer::Fault fault;
        const char* message;
        int64_t kept;
    } cases[] = {
        {"dropped connection", {.dropAt = 2 * MiB + 5}, "partial file", 2 * MiB},
        {"dropped at once", {.dropAt = 0}, "partial file", 0},
        {"damaged chunk", {.damageAt = 2 * MiB + 5}, "MD5 mismatch detected, retrying.", 2 * MiB},
        {"damaged last chunk", {.damageAt = 3 * MiB + 5}, "MD5 mismatch detected after retries.", 3 * MiB},
        {"empty body", {.isEmpty = true}, "too early", 0},
        {"endless body", {.isEndless = true}, "MD5 mismatch detected, retrying.", 0},
        {"missing", {.status = 404}, "HTTP response code said error", 0},
        {"no longer there", {.status = 304}, "Cannot download the file.", 0},
        {"redirect to another protocol", {.redirect = "ftp://127.0.0.1/a"}, "Unsupported protocol", 0},
        {"endless redirects", {.redirect = "/a.pkgm"}, "Number of redirects hit maximum amount", 0},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        c.fault.path = ".pkgm";
        m_server->AddFault(c.fault);
        EXPECT_GE(Download().Find(ZString(c.message)), 0);
        EXPECT_EQ(ZFile::GetSize(LocalPath()), c.kept);
        m_server->ClearFaults();
        TakeOffsets();

        EXPECT_EQ(Download(), "");
        EXPECT_EQ(TakeOffsets(), std::to_string(c.kept));
        ExpectComplete(m_content);
        ZFile::DeleteFolder(Path("home"));
    }
}

TEST_F(FileDownloadTest, TrustsNothingOnTheDisk)
{
    struct {
        const char* what;
        std::string before;
        const char* offsets;
    } cases[] = {
        {"complete", m_content, ""},
        {"too long", m_content + "more", ""},
        {"partial chunk", m_content.substr(0, 2 * MiB + 7), "2097152"},
        {"damaged", m_content.substr(0, MiB + 7) + "x" + m_content.substr(MiB + 8), "1048576"},
        {"foreign", MakeContent(m_content.size(), 2), "0"},
    };
    for (const auto& c : cases) {
        for (const bool ignoresRanges : {false, true}) {
            SCOPED_TRACE(std::string(c.what) + (ignoresRanges ? ", without ranges" : ""));
            Save("home/PKG/a.pkgm", c.before);
            m_server->AddFault({.path = ".pkgm", .ignoresRanges = ignoresRanges});
            EXPECT_EQ(Download(), "");
            m_server->ClearFaults();
            EXPECT_EQ(TakeOffsets(), c.offsets);
            ExpectComplete(m_content);
        }
    }
}

TEST_F(FileDownloadTest, ARepublishedFileIsNeverAMixture)
{
    for (const size_t newSize : {m_content.size(), size_t(MiB + 9), 6 * m_content.size()}) {
        SCOPED_TRACE(newSize);
        Publish(m_content);
        m_server->AddFault({.path = ".pkgm", .dropAt = 2 * MiB + 5});
        EXPECT_NE(Download(), "");
        m_server->ClearFaults();

        // The new edition's first chunk is the same.
        const std::string edition = m_content.substr(0, MiB) + MakeContent(newSize - MiB, 3);
        Publish(edition);
        TakeOffsets();
        EXPECT_EQ(Download(), "");
        EXPECT_EQ(TakeOffsets(), std::to_string(MiB));
        ExpectComplete(edition);
        ZFile::DeleteFolder(Path("home"));
    }
}

TEST_F(FileDownloadTest, AnAbortWorksOnAStalledServer)
{
    for (const char* path : {".md5", ".pkgm"}) {
        SCOPED_TRACE(path);
        m_server->AddFault({.path = path, .stallAt = 0});
        std::thread user([&] {
            for (bool isStalled = false; !isStalled; std::this_thread::yield())
                for (const auto& request : m_server->TakeRequests())
                    isStalled |= request.path.ends_with(path);
            m_progress.SetAbortRequested(true);
        });
        EXPECT_GE(Download().Find(ZString(AbortedMessage)), 0);
        user.join();
        m_progress.SetAbortRequested(false);
        m_server->ClearFaults();
    }
    EXPECT_EQ(Download(), "");
}

// Without a connection there is no other.
TEST_F(FileDownloadTest, AnAbortLeavesTheList)
{
    EXPECT_EQ(Download(), "");
    m_server->AddFault({.status = 503});
    m_progress.SetAbortRequested(true);
    EXPECT_EQ(Download(), AbortedMessage);
    m_progress.SetAbortRequested(false);
    EXPECT_EQ(Download(), "");
    ExpectComplete(m_content);
}

TEST_F(FileDownloadTest, AFullDiskGetsBackAllThatWasWritten)
{
    for (const bool wasBegun : {false, true}) {
        SCOPED_TRACE(wasBegun);
        if (wasBegun) {
            m_server->AddFault({.path = ".pkgm", .dropAt = MiB});
            EXPECT_NE(Download(), "");
            m_server->ClearFaults();
            EXPECT_EQ(ZFile::GetSize(LocalPath()), MiB);
        }
        {
            platform::testing::FullDisk full(2 * MiB + 500);
            EXPECT_TRUE(Download().StartsWith(u"The download of Alpha, which takes 3 MB, has failed. Error writing"));
            EXPECT_EQ(m_failure, ZErrorCode::NoRoom);
        }
        EXPECT_TRUE(ZFile::GetFileList(Path("home"), {}, {.recursive = true}).empty());
    }
    EXPECT_EQ(Download(), "");
    ExpectComplete(m_content);
}

TEST_F(FileDownloadTest, WhatDoesntFitIsntBegun)
{
    const struct {
        const char* what;
        int64_t diskSize;
        // That much has come, and then the line was lost.
        int64_t before;
        // Where the content is unpacked.
        ZString contentFolder;
        bool fits;
    } cases[] = {
        {"too small", SpareRoom + 3 * MiB, 0, {}, false},
        {"large enough", SpareRoom + 4 * MiB, 0, {}, true},
        {"too small for the rest", SpareRoom + 3 * MiB, MiB, {}, false},
        {"too small for the content", SpareRoom + 7 * MiB, MiB, Path("home/sounds/new"), false},
        {"large enough for both", SpareRoom + 8 * MiB, MiB, Path("home/sounds/new"), true},
    };
    ZFile::CreatePath(Path("home"));
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const platform::testing::SmallDisk disk(Path("home").ToUtf8(), c.diskSize);
        if (!disk.IsMounted())
            GTEST_SKIP() << "needs root";
        if (c.before) {
            Save("home/PKG/a.pkgm", m_content.substr(0, size_t(c.before)));
            ZFile::Copy(Path("server" + PathOnServer + ".md5"), LocalPath() + ".md5");
        }
        TakeOffsets();
        const ZString message = Download({}, c.contentFolder);
        if (c.fits) {
            EXPECT_EQ(message, "");
            ExpectComplete(m_content);
            continue;
        }
        EXPECT_TRUE(message.StartsWith(u"There is not enough room in \"")) << message.ToUtf8();
        EXPECT_EQ(m_failure, ZErrorCode::NoRoom);
        EXPECT_EQ(TakeOffsets(), "");
        EXPECT_EQ(std::max<int64_t>(ZFile::GetSize(LocalPath()), 0), c.before);
        EXPECT_EQ(ZFile::Exists(Path("home/PKG")), c.before > 0);
    }
}

// What is complete and only gets a new list stays.
TEST_F(FileDownloadTest, AFullDiskCostsNoWholeFile)
{
    Save("home/PKG/a.pkgm", m_content);
    {
        platform::testing::FullDisk full(1);
        EXPECT_NE(Download(), "");
        EXPECT_EQ(m_failure, ZErrorCode::NoRoom);
    }
    ExpectComplete(m_content);
}

// He could change what is then installed or started.
TEST_F(FileDownloadTest, NothingIsWrittenIntoAnotherUsersFile)
{
    for (const char* name : {"home/PKG/a.pkgm", "home/PKG/a.pkgm.md5"}) {
        SCOPED_TRACE(name);
        const ZString path = Save(name, "his");
        platform::testing::SetAccess(path.ToUtf8().c_str(), 0666);
        if (!platform::testing::GiveAway(path.ToUtf8().c_str()))
            GTEST_SKIP() << "needs root";
        EXPECT_GE(Download().Find(ZString(name) + "\" belongs to 12345, "), 0);
        EXPECT_EQ(m_failure, ZErrorCode::Refused);
        EXPECT_EQ(Load(path), "his");
        ZFile::DeleteFolder(Path("home"));
    }
}

// Trying again would give the same.
TEST_F(FileDownloadTest, NothingIsTriedInAFolderThatAnotherUserKeepsToHimself)
{
    m_server.reset();
    platform::testing::SetAccess(m_folder.ToUtf8().c_str(), 0755);
    const ZString folder = GetDirectory(LocalPath());
    ZFile::CreatePath(folder);
    for (const int access : {0700, 0755}) {
        SCOPED_TRACE(access);
        platform::testing::SetAccess(folder.ToUtf8().c_str(), access);
        if (!platform::testing::GiveAway(folder.ToUtf8().c_str()))
            GTEST_SKIP() << "needs root";
        for (const ZString& path : {LocalPath(), folder + "/new/a.pkgm"})
            EXPECT_TRUE(platform::testing::RunAsUser([&] {
                try {
                    RefuseForeignFile(path);
                    return false;
                } catch (const ZException& exception) {
                    return exception.GetCode() == ZErrorCode::Refused
                        && exception.GetMessage().Find(u"PKG\" belongs to 12345, ") >= 0;
                }
            })) << path.ToUtf8();
    }
    // Of a drive that is away.
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        RefuseForeignFile(Path("drive/new/a.pkgm"));
        return true;
    }));
    platform::testing::SetAccess(folder.ToUtf8().c_str(), 0777);
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        RefuseForeignFile(LocalPath());
        return true;
    }));
}

TEST_F(FileDownloadTest, OnlyItsOwnerWritesToADownload)
{
    const mode_t mask = umask(0);
    EXPECT_EQ(Download(), "");
    umask(mask);
    EXPECT_EQ(platform::testing::GetAccess(LocalPath().ToUtf8()), 0644);
}

TEST_F(FileDownloadTest, InASharedFolderNothingIsWrittenByWayOfALink)
{
    // A neighbour may have moved the user's own there.
    const ZString take = Save("take", "mine");
    ZFile::CreatePath(GetDirectory(LocalPath()));
    platform::testing::SetAccess(GetDirectory(LocalPath()).ToUtf8().c_str(), 0777);
    for (const ZString& path : {LocalPath(), LocalPath() + ".md5"})
        platform::testing::MakeLink(take.ToUtf8().c_str(), path.ToUtf8().c_str());
    EXPECT_EQ(Download(), "");
    ExpectComplete(m_content);
    EXPECT_EQ(Load(take), "mine");
}

TEST_F(FileDownloadTest, AKilledProgramGoesOn)
{
    // No threads may run while the process is doubled.
    m_server.reset();
    ZLibraryContext::Stop();
    platform::testing::RunAndKill([&] {
        m_server = std::make_unique<TestServer>(Path("server").ToUtf8());
        m_server->AddFault({.path = ".pkgm", .stallAt = MiB + 5});
        std::thread([&] { Download(); }).detach();
        while (ZFile::GetSize(LocalPath()) < MiB)
            std::this_thread::yield();
    });
    m_server = std::make_unique<TestServer>(Path("server").ToUtf8());
    EXPECT_EQ(Download(), "");
    EXPECT_EQ(TakeOffsets(), std::to_string(MiB));
    ExpectComplete(m_content);
}

TEST_F(FileDownloadTest, AFolderStandsInForTheServer)
{
    ZFile::CopyFolder(Path("server/download"), Path("folder"));
    EXPECT_EQ(Download(Path("folder")), "");
    EXPECT_TRUE(m_server->TakeRequests().empty());
    ExpectComplete(m_content);

    // The folder is checked like the server, and never written to.
    const ZString file = Path(u"folder/PKG/Größe 1/a.pkgm");
    Save(u"folder/PKG/Größe 1/a.pkgm", "damaged");
    ZFile::DeleteFolder(Path("home"));
    EXPECT_NE(Download(Path("folder")), "");
    EXPECT_EQ(Load(file), "damaged");

    // What it lacks comes from the server.
    ZFile::Delete(file);
    EXPECT_EQ(Download(Path("folder")), "");
    EXPECT_EQ(TakeOffsets(), "0");
    ExpectComplete(m_content);
}

TEST_F(FileDownloadTest, RefusesAListThatCantConfirmTheFile)
{
    const std::string digest(32, '0');
    struct {
        const char* list;
        const char* message;
    } cases[] = {
        {"", "Cannot download security info for Alpha (Security info is empty.)"},
        {"0\n0\n-\n", "Corrupt security info for Alpha."},
        {"0\n100\n", "Corrupt security info for Alpha."},
        {"0\n1048577\n-\n00000000000000000000000000000000\n", "Corrupt security info for Alpha."},
        {"0\n-5\n-\n00000000000000000000000000000000\n", "Corrupt security info for Alpha."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.list);
        Save("server" + PathOnServer + ".md5", c.list);
        EXPECT_EQ(Download(), c.message);
    }
    // A damaged list on the disk isn't in the way.
    Publish(m_content);
    Save("home/PKG/a.pkgm.md5", "0\n100\n");
    EXPECT_EQ(Download(), "");
}

TEST_F(FileDownloadTest, TellsHowFarItIs)
{
    constexpr int64_t stallAt = 2 * MiB + MiB / 4;
    m_server->AddFault({.path = ".pkgm", .stallAt = stallAt});
    std::thread download([&] { Download(); });
    DownloadProgress::Status status;
    while (status.text.Find(u"downloaded 2 MB") < 0) {
        status = m_progress.GetStatus();
        std::this_thread::yield();
    }
    while (m_progress.GetStatus().text != "Downloading addon Alpha ... waiting for the server")
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    const double value = m_progress.GetStatus().value;
    m_progress.SetAbortRequested(true);
    download.join();
    EXPECT_TRUE(status.text.StartsWith(u"Downloading addon Alpha ... ")) << status.text.ToUtf8();
    EXPECT_GE(status.text.Find(u" MB/s, downloaded 2 MB, remaining "), 0) << status.text.ToUtf8();
    // Also within a chunk, which takes long on a slow line.
    EXPECT_NEAR(value, 0.5 * stallAt / double(m_content.size()), 1e-9);
}
