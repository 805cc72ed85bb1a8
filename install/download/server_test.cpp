/*
 * Exercises ZServer, ZHttpRequest and FetchPicture against a TestServer that hands out the files
 * of the test's own folder. A typical test saves files, starts a TestServer on m_folder, builds
 * the client from its GetAddress() and compares what arrives. AddFault bends answers of the
 * server, and a count limits how many, so a later fetch gets the plain file again. TakeRequests
 * gives the requests that came in since it was last called, which lets a test prove that nothing
 * was asked for.
 */
#include "install/download/server.h"
#include "data/file/testing/test_folder.h"
#include "data/stream/memory_stream.h"
#include "install/download/picture_cache.h"
#include "net/http.h"
#include "tools/testserver/test_server.h"
#include <cstdlib>

namespace {

class ServerTest : public FolderTest {
protected:
    void SetUp() override
    {
        FolderTest::SetUp();
        // TestConnection succeeds with this content and fails once KnowsWhetherItIsThere puts a
        // web page in its place. It has to differ from list.xml, because FetchesSmallFiles
        // recognises a followed redirect by it.
        Save("download/ConnectionTest.pkgm", "x");
        Save("download/list.xml", "content");
    }

    // Turns both outcomes into one string, the content or "failed: " with the message, so that a
    // test can compare either in a single line.
    static ZString Fetch(ZServer& server, const ZString& path = "/download/list.xml")
    {
        ZMemoryStream stream;
        // The stream isn't empty beforehand: a download that appended instead of replacing would
        // give "oldcontent".
        stream.WriteText("old");
        try {
            server.DownloadToStream(path, stream);
            return ZString(stream.GetBytes());
        } catch (const ZException& exception) {
            return "failed: " + exception.GetMessage();
        }
    }
};

}

TEST(Server, TakesSecureAddressesOnly)
{
    struct {
        const char* address;
        bool isAllowed;
    } cases[] = {
        {"https://download.example", true},
        {"http://127.0.0.1:8080", true},
        {"http://127.0.0.1:8080/", true},
        {"http://localhost", true},
        {"http://download.example", false},
        {"http://127.0.0.1@download.example", false},
        {"http://localhost.example", false},
        {"ftp://127.0.0.1", false},
        {"file:///etc", false},
        {"download.example", false},
        {"", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.address);
        ZServer server("http://localhost");
        ZServer secure("https://download.example");
        if (c.isAllowed) {
            EXPECT_NO_THROW(server.SetAddress(c.address));
        } else {
            EXPECT_THROW(server.SetAddress(c.address), ZException);
            // The constructor has to refuse the same addresses as SetAddress.
            EXPECT_THROW(ZServer other(c.address), ZException);
        }
        // A server that began with https takes nothing less afterwards, not even the local http
        // addresses that the other one accepts.
        if (std::string_view(c.address).starts_with("https"))
            EXPECT_NO_THROW(secure.SetAddress(c.address));
        else
            EXPECT_THROW(secure.SetAddress(c.address), ZException);
    }
}

TEST_F(ServerTest, FetchesSmallFiles)
{
    TestServer source(m_folder.ToUtf8());
    ZServer server(ZString::FromUtf8(source.GetAddress()));
    EXPECT_EQ(Fetch(server), "content");
    EXPECT_EQ(Fetch(server, "/download/none"), "failed: HTTP response code said error");
    source.AddFault({.path = "list.xml", .count = 1, .redirect = "/download/ConnectionTest.pkgm"});
    EXPECT_EQ(Fetch(server), "x");
    // "content" has seven bytes, so a connection that ends after three must count as a failure and
    // not as a short file.
    source.AddFault({.path = "list.xml", .count = 1, .dropAt = 3});
    EXPECT_EQ(Fetch(server), "failed: Transferred a partial file");
    // Without a size limit in the client this fetch would not come to an end.
    source.AddFault({.path = "list.xml", .count = 1, .isEndless = true});
    EXPECT_EQ(Fetch(server), "failed: The server sends more than such a file can hold.");
    EXPECT_EQ(Fetch(server), "content");
}

TEST_F(ServerTest, AsksForFilesByTheirNamesOnTheDisk)
{
    Save(u"download/100% C# Flöte", "content");
    TestServer source(m_folder.ToUtf8());
    ZServer server(ZString::FromUtf8(source.GetAddress()));
    // Both spellings must lead to the same request. In the first, "% " is no escape, so the
    // percent sign itself becomes %25; in the second, the escapes stay as they are and only the
    // bare space is turned into %20.
    for (const char16_t* path : {u"/download/100% C# Flöte", u"/download/100%25%20C%23 Fl%C3%B6te"}) {
        EXPECT_EQ(Fetch(server, path), "content");
        const std::string head = source.TakeRequests().at(0).head;
        for (const char* line : {"GET /download/100%25%20C%23%20Fl%C3%B6te HTTP/1.1\r\n",
                 "User-Agent: Corvinta plugin manager.\r\n", "Accept-Language: en-US,en;q=0.9\r\n"})
            EXPECT_NE(head.find(line), std::string::npos) << head;
        // An Upgrade header would offer the server a change of protocol.
        EXPECT_EQ(head.find("Upgrade"), std::string::npos) << head;
    }
}

TEST_F(ServerTest, ANameStandsForItself)
{
    // Characters that mean something in a URL must survive as part of a file name: "a%20b" is a
    // file with a percent sign, not "a b".
    for (const char* name : {"Why?", "a%20b", "100%", "a?b#c%"}) {
        SCOPED_TRACE(name);
        Save(ZString("download/") + name, name);
        TestServer source(m_folder.ToUtf8());
        const ZString address = ZString::FromUtf8(source.GetAddress());
        // The first pass asks the server; the second reads the same file from the override folder
        // and must send no request.
        for (const ZString& folder : {ZString(), Path("download")}) {
            ZServer server(address, folder);
            EXPECT_EQ(Fetch(server, GetServerPath(name)), name);
            EXPECT_EQ(source.TakeRequests().empty(), !folder.IsEmpty());
        }
    }
}

TEST_F(ServerTest, OnlyPackagesThatTheOverrideFolderLacksComeFromTheServer)
{
    Save("download/Data/Common_17.01.pkgm", "package");
    TestServer source(m_folder.ToUtf8());
    // No file is saved below "folder", so whatever is looked up there is missing.
    ZServer server(ZString::FromUtf8(source.GetAddress()), Path("folder"));
    EXPECT_FALSE(server.TestConnection());
    ZMemoryStream target;
    // The prefix is recognised in capitals, too; otherwise this request would go to the server,
    // which has a list.xml.
    EXPECT_FALSE(server.DownloadIfThere("/DOWNLOAD/list.xml", target));
    // The folder takes the place of "/download", as the path in the message shows.
    EXPECT_NE(Fetch(server).Find(u"folder/list.xml"), -1);
    try {
        server.Download("/download/Addons/a.zproduct", 0, target, [] { return false; });
        FAIL();
    } catch (const ZException& exception) {
        EXPECT_EQ(exception.GetMessage(), "Local file " + Path("folder/Addons/a.zproduct") + " does not exist!");
        EXPECT_EQ(exception.GetCode(), ZErrorCode::Transfer);
    }
    // This has to come before the last Fetch, which does reach the server because it asks for a
    // .pkgm file.
    EXPECT_TRUE(source.TakeRequests().empty());
    EXPECT_EQ(Fetch(server, "/download/Data/Common_17.01.pkgm"), "package");
}

TEST_F(ServerTest, AStalledServerIsGivenUp)
{
    TestServer source(m_folder.ToUtf8());
    source.AddFault({.stallAt = 3});
    ZHttpRequest request(ZString::FromUtf8(source.GetAddress()) + "/download/list.xml");
    // The short limit keeps the test quick; the server sends three bytes and then falls silent
    // with the connection open.
    request.SetSilenceLimit(std::chrono::milliseconds(200));
    ZMemoryStream body;
    try {
        request.Perform(body, 0);
        ADD_FAILURE();
    } catch (const ZException& exception) {
        EXPECT_EQ(exception.GetMessage(), "Timeout was reached");
    }
}

TEST_F(ServerTest, TellsHowMuchHasArrived)
{
    Save("download/setup.bin", std::string(1000, 'x'));
    TestServer source(m_folder.ToUtf8());
    // Half of the 1000 bytes arrive, which makes the progress exactly 0.5. The cancel check must
    // then be asked while no data comes in, since it is what ends the stalled download.
    source.AddFault({.stallAt = 500});
    ZServer server(ZString::FromUtf8(source.GetAddress()));
    ZMemoryStream target;
    double progress = 0;
    EXPECT_THROW(
        server.Download(
            "/download/setup.bin", 0, target, [&] { return progress == 0.5; }, [&](double now) { progress = now; }),
        ZException);
    EXPECT_EQ(progress, 0.5);
}

TEST_F(ServerTest, KnowsWhetherItIsThere)
{
    // Held by pointer so that the server can be shut down in the middle of the test.
    auto source = std::make_unique<TestServer>(m_folder.ToUtf8());
    ZServer server(ZString::FromUtf8(source->GetAddress()));
    EXPECT_TRUE(server.TestConnection());
    source->AddFault({.count = 1, .isEmpty = true});
    EXPECT_FALSE(server.TestConnection());
    source->AddFault({.count = 1, .status = 503});
    EXPECT_FALSE(server.TestConnection());
    // Both faults were good for one answer, so the same ZServer finds the connection again.
    EXPECT_TRUE(server.TestConnection());
    // The network wants a log-in first.
    Save("download/ConnectionTest.pkgm", "<!DOCTYPE HTML><title>Welcome to the hotel</title>");
    EXPECT_FALSE(server.TestConnection());
    source.reset();
    // A refused connection gives false, not an exception.
    EXPECT_FALSE(server.TestConnection());
}

// Both the certificate and the way back to http matter.
TEST_F(ServerTest, StaysEncrypted)
{
    const std::string certificate = Path("certificate.pem").ToUtf8();
    TestServer secure(m_folder.ToUtf8(), {.certificatePath = certificate});
    TestServer open(m_folder.ToUtf8());
    ZServer server(ZString::FromUtf8(secure.GetAddress()));
    // The test's own certificate is unknown until the variable below names it.
    EXPECT_TRUE(Fetch(server).StartsWith(u"failed: SSL"));

    setenv("ZHARBORKEEP_CERTIFICATES", certificate.c_str(), 1);
    EXPECT_EQ(Fetch(server), "content");
    // The certificate is trusted, but made for other names.
    secure.AddFault(
        {.count = 1, .redirect = "https://other.localhost" + secure.GetAddress().substr(17) + "/download/list.xml"});
    EXPECT_TRUE(Fetch(server).StartsWith(u"failed: SSL"));
    secure.AddFault({.count = 1, .redirect = open.GetAddress() + "/download/list.xml"});
    // The target is a local http address that a ZServer could start with, but a secure connection
    // may not be led there.
    EXPECT_EQ(Fetch(server), "failed: The server leads to an address that is not a secure one.");
    EXPECT_TRUE(open.TakeRequests().empty());

    // By a detour, too.
    ZServer openServer(ZString::FromUtf8(open.GetAddress()));
    open.AddFault({.count = 1, .redirect = secure.GetAddress() + "/download/list.xml"});
    EXPECT_EQ(Fetch(openServer), "content");
    open.AddFault({.count = 1, .redirect = secure.GetAddress() + "/download/list.xml"});
    // The way is http, https, http. Having started without encryption doesn't permit the last step
    // once a secure server was reached.
    secure.AddFault({.count = 1, .redirect = open.GetAddress() + "/download/list.xml"});
    EXPECT_TRUE(Fetch(openServer).StartsWith(u"failed: The server leads"));
    // The environment belongs to the whole process, so later tests would otherwise accept the
    // certificate, too.
    unsetenv("ZHARBORKEEP_CERTIFICATES");
}

TEST_F(ServerTest, PostsForms)
{
    Save("answer", "OK\r\nsecond");
    TestServer source(m_folder.ToUtf8());
    ZHttpRequest request(ZString::FromUtf8(source.GetAddress()) + "/answer");
    request.SetPostForm({{"Name", u"a b-c.\u00E4"}, {"Other", u"\u20AC1"}});
    request.AddHeader("X-Purpose", "test");
    // A line break in the value would start a header of its own. The refused call leaves the first
    // X-Purpose in place, which the last check confirms.
    EXPECT_THROW(request.AddHeader("X-Purpose", "a\r\nX-Other: b"), ZException);
    ZMemoryStream body;
    request.Perform(body);
    EXPECT_EQ(body.GetBytes(), "OK\r\nsecond");
    const auto requests = source.TakeRequests();
    // Stops the test here, because the next lines index the first request.
    ASSERT_EQ(requests.size(), 1u);
    EXPECT_EQ(requests[0].method, "POST");
    // Hyphen and dot are escaped as well. The first value goes out in Latin-1, where U+00E4 is the
    // one byte E4; the euro sign doesn't exist there, so the second value is sent as UTF-8, E2 82
    // AC.
    EXPECT_EQ(requests[0].body, "Name=a%20b%2Dc%2E%E4&Other=%E2%82%AC1");
    EXPECT_NE(requests[0].head.find("\r\nX-Purpose: test\r\n"), std::string::npos) << requests[0].head;
}

TEST_F(ServerTest, FollowsNoMoreRedirectsThanItMay)
{
    TestServer source(m_folder.ToUtf8());
    // The chain has two redirects. A limit of 1 follows the first to "/second" and fails on the
    // next; a limit of 2 just reaches the file. Both faults are used up in either pass, so each
    // pass adds them anew.
    for (int limit : {1, 2}) {
        source.AddFault({.path = "/first", .count = 1, .redirect = "/second"});
        source.AddFault({.path = "/second", .count = 1, .redirect = "/download/list.xml"});
        ZHttpRequest request(ZString::FromUtf8(source.GetAddress()) + "/first");
        request.SetRedirectLimit(limit);
        ZMemoryStream body;
        if (limit == 1)
            EXPECT_THROW(request.Perform(body), ZException);
        else
            EXPECT_NO_THROW(request.Perform(body));
        // Nothing of the redirecting answers may end up in the body.
        EXPECT_EQ(body.GetBytes(), limit == 1 ? "" : "content");
    }
}

TEST_F(ServerTest, KeepsPicturesAndNothingElse)
{
    Save("download/Packs/a.jpg", "picture");
    Save("cache/list.xml", "settings");
    TestServer source(m_folder.ToUtf8());
    ZServer server(ZString::FromUtf8(source.GetAddress()));
    EXPECT_EQ(FetchPicture(nullptr, "/download/Packs/a.jpg", Path("cache")), "");
    EXPECT_EQ(FetchPicture(&server, "/download/Packs/a.jpg", Path("cache"), [] { return true; }), "");
    const ZString picture = FetchPicture(&server, "/download/Packs/a.jpg", Path("cache"));
    EXPECT_EQ(Load(picture), "picture");
    // Empties the record, so that the check below sees only what the next fetch sends.
    source.TakeRequests();
    // A cached picture needs no server at all.
    EXPECT_EQ(FetchPicture(nullptr, "/download/Packs/a.jpg", Path("cache")), picture);
    EXPECT_TRUE(source.TakeRequests().empty());
    // Neither a wrong file type, a missing picture, a folder nor an empty path gives a result. The
    // list.xml that already lies in the cache must be neither returned nor overwritten.
    for (const char* path : {"/download/list.xml", "/download/none.jpg", "/download/..", ""})
        EXPECT_EQ(FetchPicture(&server, path, Path("cache")), "") << path;
    EXPECT_EQ(Join(ZFile::GetFileList(Path("cache"), Path("cache"), {}), u";"), "a.jpg;list.xml");
    EXPECT_EQ(Load(Path("cache/list.xml")), "settings");
}
