/*
 * Tests AsyncUrl and VersionCheck against a TestServer that is given one status and body and
 * records the requests. Results arrive through callbacks, so a test starts a load or a check and
 * runs messages until it is over. The AsyncUrl tests compare one string of what was heard, the
 * VersionCheck tests compare stored versions, status texts and the number of requests.
 */
#include "qelt/editor/support/VersionCheck.h"
#include "qelt/testing/TestServer.h"
#include "testing/Messages.h"
#include <gtest/gtest.h>

using namespace qelt;

namespace
{

/** Writes down what a loader reports. */
struct Loader : AsyncUrl::Listener
{
    // Events are noted as short texts in the order of their arrival, so that one comparison covers
    // content, order and number.
    void urlStringReceived (AsyncUrl&, const juce::String& text) override   { heard.add (text); }
    void urlFailed (AsyncUrl&, int status) override     { heard.add ("failed " + juce::String (status)); }
    void urlProgress (AsyncUrl&, float sent) override   { heard.add ("sent " + juce::String (sent)); }

    // Notes the size alone. A null image has the size 0x0, which is how a refused picture shows.
    void urlImageReceived (AsyncUrl&, const juce::Image& image) override
    {
        heard.add (juce::String (image.getWidth()) + "x" + juce::String (image.getHeight()));
    }

    juce::String wait()
    {
        EXPECT_TRUE (runMessagesUntil ([this] { return ! url.isLoading(); }));
        // Empties the list as well, so a later wait() returns just what came after this one.
        // Several events are joined, as in "first 1.1.1|1.1.1".
        return std::exchange (heard, {}).joinIntoString ("|");
    }

    juce::StringArray heard;
    // Declared after heard and so destroyed before it.
    AsyncUrl url { *this };
};

template <typename Format>
std::string encode (int width, int height)
{
    juce::MemoryOutputStream out;
    Format().writeImageToStream (juce::Image (juce::Image::RGB, width, height, true), out);
    return { static_cast<const char*> (out.getData()), out.getDataSize() };
}

} // namespace

TEST (AsyncUrl, DeliversATextOrAFailureOnce)
{
    // The status alone doesn't decide: an empty body and one that doesn't end are failures even
    // with 200. The length 4 keeps the null in the second body, and the text delivered stops at
    // it.
    const struct { int status; std::string body; TestServer::Manner manner; const char* expected; } cases[] = {
        { 200, "1.1.1", {}, "1.1.1" },
        { 200, { "ab\0c", 4 }, {}, "ab" },
        { 404, "1.1.1", {}, "failed 404" },
        { 200, "", {}, "failed 200" },
        { 200, "1", TestServer::Manner::neverEnds, "failed 200" },
    };

    for (const auto& c : cases)
    {
        TestServer server (c.status, c.body, c.manner);
        Loader loader;
        loader.url.loadText (juce::URL (server.getAddress()));
        // A load while another is running is ignored: the server sees one request and the listener
        // one answer.
        loader.url.loadText (juce::URL (server.getAddress()));
        EXPECT_EQ (loader.wait(), c.expected);
        EXPECT_EQ (server.getRequests().size(), 1);
    }
}

TEST (AsyncUrl, TheNewestListenerHearsFirst)
{
    struct Second : AsyncUrl::Listener
    {
        explicit Second (Loader& l) : loader (l) {}

        // Writes into the loader's list, so the order between the two listeners can be seen. The
        // prefix tells whether the right source was passed.
        void urlStringReceived (AsyncUrl& source, const juce::String& text) override
        {
            loader.heard.add ((&source == &loader.url ? "first " : "another's ") + text);
        }

        Loader& loader;
    };

    TestServer server (200, "1.1.1");
    Loader loader;
    Second second (loader);
    loader.url.addListener (second);
    // Added twice on purpose: it must still hear the text once.
    loader.url.addListener (second);
    loader.url.loadText (juce::URL (server.getAddress()));
    EXPECT_EQ (loader.wait(), "first 1.1.1|1.1.1");
}

TEST (AsyncUrl, ACancelledRequestNeitherWaitsNorAnswersTheNext)
{
    // Held by pointer, so that the server can be taken down in the middle of the test.
    auto silent = std::make_unique<TestServer> (200, "", TestServer::Manner::staysSilent);
    TestServer answering (200, "second");
    Loader loader;

    loader.url.loadText (juce::URL (silent->getAddress()).withPOSTData ("state"));
    // Waits until the posted data is out, so that the cancellation hits a request that is waiting
    // for its answer.
    ASSERT_TRUE (runMessagesUntil ([&] { return loader.heard.contains ("sent 1"); }));
    loader.heard.clear();
    loader.url.cancel();
    silent.reset();

    // Since a load during another is ignored, the answer also proves that cancel() had ended the
    // first one. "second" alone means that the cancelled request reported nothing.
    loader.url.loadText (juce::URL (answering.getAddress()));
    EXPECT_EQ (loader.wait(), "second");
}

TEST (AsyncUrl, PicturesAreScaledToCoverAndHugeOnesRefused)
{
    const auto gif = [] (const std::string& size)
    {
        using namespace std::string_literals;
        // The s suffix keeps the nulls, where a plain literal would be cut at the first one. For
        // the same reason the size with nulls is passed below with its length.
        return "GIF89a\1\0\1\0\x80\0\0\0\0\0\xff\xff\xff!\xf9\4\1\0\0\0\0,\0\0\0\0"s + size + "\0\2\2D\1\0;"s;
    };

    // The smaller side is brought to 100 and the other follows: 1000x500 shrinks by 5 to 200x100,
    // and 50x100 grows by 2 to 100x200. Beyond the size limit, and for what is no picture, the
    // listener still gets an answer, with a null image.
    const std::pair<std::string, const char*> cases[] = {
        { encode<juce::PNGImageFormat> (1000, 500), "200x100" },
        { encode<juce::JPEGImageFormat> (50, 100), "100x200" },
        { gif ({ "\1\0\1\0", 4 }), "100x100" },
        { encode<juce::PNGImageFormat> (8193, 1), "0x0" },
        { encode<juce::JPEGImageFormat> (1, 8193), "0x0" },
        { gif ("\x60\xea\x60\xea"), "0x0" },
        { "<html>", "0x0" },
    };

    for (const auto& [body, expected] : cases)
    {
        TestServer server (200, body);
        Loader loader;
        loader.url.loadImage (juce::URL (server.getAddress()), 100, 100);
        EXPECT_EQ (loader.wait(), expected) << body.substr (0, 6);
    }
}

//==============================================================================
TEST (VersionCheck, ComparesNumberByNumber)
{
    // As text "1.10" would come before "1.9.9", but 10 is more than 9. A further part makes a
    // version newer, and a number too large for 64 bits must not wrap around to a small one.
    for (const auto* newer : { "1.10", "2", "1.9.9.1", "99999999999999999999" })
        EXPECT_TRUE (isNewerVersion (newer, "1.9.9")) << newer;

    // A missing part doesn't make a version newer, and in "1.8.12" the 8 decides before the 12 is
    // looked at.
    for (const auto* other : { "1.9.9", "1.9", "1.8.12", "" })
        EXPECT_FALSE (isNewerVersion (other, "1.9.9")) << other;
}

TEST (VersionCheck, StoresOnlyVersions)
{
    // An answer is stored without its line end, even if it is older than the product. Where the
    // reply is no version or the status is no success, getLatestVersion() stays at the product's
    // own 1.1.1.
    const struct { int status; const char* reply; const char* stored; const char* statusText; } cases[] = {
        { 200, "1.2.0\r\n", "1.2.0", "A product update is available!\nPlease download version 1.2.0" },
        { 200, "1.1.0", "1.1.0", "Product is up to date.\nSearched for updates " },
        { 200, "<html>Log in</html>", "1.1.1", "Can't check update, http error status: 200\n" },
        { 503, "2.0", "1.1.1", "Can't check update, http error status: 503\n" },
        { 200, "Unknown product", "1.1.1", "Can't check update, the server doesn't know this product.\n" },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.reply);
        TestServer server (c.status, c.reply);
        const QeltProduct product { "QELT Test", "1.1.1", 0, nullptr, {}, { .store = server.getAddress() } };
        // A new name for each case, so that no answer is left over from the one before.
        const auto settings = SettingsFile::open (juce::Uuid().toString());

        VersionCheck check (product, *settings);
        juce::String status;
        // The status is composed in the callback, so a text that isn't empty is also the sign that
        // the check is over.
        check.onFinished = [&] (const juce::String& error) { status = check.getStatusText (error); };
        check.start();

        ASSERT_TRUE (runMessagesUntil ([&] { return status.isNotEmpty(); }));
        // Compares the start alone, because the text for an up-to-date product goes on with the
        // time since the check.
        EXPECT_TRUE (status.startsWith (c.statusText)) << status;
        EXPECT_EQ (check.getLatestVersion(), c.stored);
        EXPECT_EQ (server.getRequests()[0], "GET /api/version.php?p=QELT%20Test HTTP/1.1");
    }
}

TEST (VersionCheck, AnEditorAsksOnceADayAndTheUserAtOnce)
{
    // Fails each request, so an update can be known from the stored 1.2.0 alone.
    TestServer server (503, "");
    const QeltProduct product { "QELT Test", "1.1.1", 0, nullptr, {}, { .store = server.getAddress() } };
    const auto settings = SettingsFile::open (juce::Uuid().toString());
    settings->setSetting ("current_version", "version", "1.1.1");
    settings->setSetting ("last_update_check", "version", "1.2.0");

    // Stands for opening an editor: a new VersionCheck each time, on the same settings. The method
    // to start with is passed as a pointer to member.
    const auto open = [&] (auto start)
    {
        VersionCheck check (product, *settings);
        bool isFinished = false;
        check.onFinished = [&] (const juce::String&) { isFinished = true; };
        (check.*start)();
        runMessagesUntil ([&] { return isFinished || check.isUpdateAvailable(); });
        return check.isUpdateAvailable();
    };

    // The first opening asks the server and fails. The second finds that today's try was made,
    // sends nothing and goes by the stored version.
    EXPECT_FALSE (open (&VersionCheck::startOnceADay));
    EXPECT_TRUE (open (&VersionCheck::startOnceADay)) << "by the stored answer, also after a try that failed";
    EXPECT_EQ (server.getRequests().size(), 1);
    // The user's own check asks again on the same day, so the count goes to 2.
    open (&VersionCheck::start);
    EXPECT_EQ (server.getRequests().size(), 2);
}

TEST (VersionCheck, TellsOnceADayAndForgetsAfterAnUpdate)
{
    const QeltProduct old { "QELT Test", "1.0.0" }, updated { "QELT Test", "1.5.0" };
    const auto settings = SettingsFile::open ("notice.conf");
    VersionCheck check (old, *settings);
    settings->setSetting ("last_update_check", "version", "2.0");

    // The first comparison gives a notice, the second one on the same day doesn't.
    for (const bool expected : { true, false })
    {
        check.compareWithLatestVersion();
        EXPECT_EQ (check.takeNotice(), expected);
    }

    // Sets the last notice back by a day of 86400000 ms and one more, so the next is due.
    settings->setSetting ("last_update_check", "last_popup_time",
                          juce::String (juce::Time::currentTimeMillis() - 86400001));
    EXPECT_TRUE (check.takeNotice());
    EXPECT_TRUE (check.isUpdateAvailable());
    // For a product that is now 1.5.0, the 2.0 stored under the former version no longer counts.
    EXPECT_EQ (VersionCheck (updated, *settings).getLatestVersion(), "1.5.0");
}
