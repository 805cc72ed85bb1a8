/*
 * Loads a text or a picture on a thread of its own and hands it to the listeners on the message
 * thread. The loader and the thread share a Request: the thread fills in its results and posts it
 * back, and deliver() passes them on. Cancelling only clears the request's owner, which the thread
 * looks at between blocks of data and the posted call looks at before it delivers. One Workers
 * object holds the threads of all loaders; when it is destroyed, it breaks the remaining transfers
 * and joins their threads.
 */
#include "qelt/editor/support/AsyncUrl.h"
#include <list>
#include <thread>

namespace qelt
{

/** The longer side that the header of a PNG, JPEG or GIF claims, before a decoder allocates for it. 0 if unknown. */
static juce::uint32 getClaimedImageSide (const juce::MemoryBlock& bytes)
{
    // Reading past the end yields zeros, so truncated data ends each of the loops below.
    juce::MemoryInputStream in (bytes, false);
    const auto readByte = [&] { return juce::uint8 (in.readByte()); };
    const auto readShort = [&] { return juce::uint16 (in.readShort()); };
    const auto readBigShort = [&] { return juce::uint16 (in.readShortBigEndian()); };
    // Unsigned, so that a side with its top bit set stays far above the limit instead of turning
    // negative.
    const auto readBigInt = [&] { return juce::uint32 (in.readIntBigEndian()); };

    switch (readBigShort())
    {
        case 0x8950:    // PNG
            in.setPosition (12);
            // The two sides may be read in either order, since only the larger one counts.
            return readBigInt() == 0x49484452 /* "IHDR" */ ? juce::jmax (readBigInt(), readBigInt()) : 0;

        case 0xffd8:    // JPEG: segments with their lengths, up to the start of the frame
            while (readByte() == 0xff)
            {
                const int marker = readByte(), length = readBigShort();

                if (marker >= 0xc0 && marker <= 0xc2)
                {
                    readByte();
                    return juce::jmax (readBigShort(), readBigShort());
                }

                // Markers without a length would let the decoder find another frame than this loop does.
                if (marker < 0xc4 || (marker >= 0xd0 && marker <= 0xda) || marker == 0xff || length < 2)
                    break;

                // The length includes its own two bytes, which have been read: a segment of 16 has
                // 14 left.
                in.skipNextBytes (length - 2);
            }

            return 0;

        case 0x4749:    // GIF: the palette and extensions come before the first picture
        {
            in.setPosition (10);
            const int flags = readByte();
            // Skips two more header bytes and the palette, which has 3 bytes for each of 2^(n+1)
            // colours. With n = 7 that is 6 << 7 = 768 bytes for 256 colours.
            in.skipNextBytes (2 + ((flags & 0x80) != 0 ? 6 << (flags & 7) : 0));
            int kind = readByte();

            // An extension is a label byte and then blocks that begin with their length; a length
            // of 0 ends it.
            for (; kind == '!'; kind = readByte())
                for (readByte(); const int length = readByte();)
                    in.skipNextBytes (length);

            // The position of the picture, left and top. Its own width and height follow, low byte
            // first.
            in.skipNextBytes (4);
            return kind == ',' ? juce::jmax (readShort(), readShort()) : 0;
        }

        default:
            return 0;
    }
}

static juce::Image decodeToCover (const juce::MemoryBlock& bytes, juce::Point<int> size)
{
    // An unknown header is refused like an excessive one, so only the three formats above reach
    // the decoder.
    if (const auto side = getClaimedImageSide (bytes); side == 0 || side > AsyncUrl::maxImageSide)
        return {};

    auto image = juce::ImageFileFormat::loadFrom (bytes.getData(), bytes.getSize());

    if (! image.isValid())
        return {};

    // The larger factor makes the picture cover the area: 400 x 100 for an area of 50 x 50 gives
    // 0.125 and 0.5, hence 200 x 50.
    const double factor = juce::jmax (size.x / double (image.getWidth()), size.y / double (image.getHeight()));
    const double longest = AsyncUrl::maxImageSide;
    // Rounds, and limits the value before it becomes an int. A picture of 1 x 8192 that is to
    // cover 100 x 100 has the factor 100, and its height stays at 8192 instead of 819200.
    const auto scaleSide = [=] (int side) { return int (juce::jlimit (1.0, longest, side * factor + 0.5)); };
    const int width = scaleSide (image.getWidth()), height = scaleSide (image.getHeight());

    // One large step would skip most pixels.
    while (image.getWidth() > 2 * width || image.getHeight() > 2 * height)
        image = image.rescaled (juce::jmax (1, image.getWidth() / 2), juce::jmax (1, image.getHeight() / 2));

    // Both sides are now at most twice their target. From 1600 to 300 the width goes through 800
    // and 400.
    return image.rescaled (width, height);
}

//==============================================================================
/** Shared by the loader and the thread. The thread writes the results before it posts the request back. */
struct AsyncUrl::Request : juce::WebInputStream::Listener,
                           std::enable_shared_from_this<Request>
{
    Request (AsyncUrl* loader, const juce::URL& urlToLoad, std::optional<juce::Point<int>> sizeToCover)
        : owner (loader), url (urlToLoad), imageSize (sizeToCover) {}

    void run()
    {
        try
        {
            const auto body = url.isLocalFile() ? readFile() : download();

            // A text that comes with an error status is dropped, and the empty result is reported
            // as a failure. A local file keeps the status 0 and passes.
            if (imageSize)
                image = decodeToCover (body, *imageSize);
            else if (statusCode < 400)
                text = body.toString();
        }
        catch (const std::exception&)
        {
            // Out of memory: the results stay empty, which reports a failure.
        }
    }

    /** Empty if the body is too long, or the loader has let go. */
    juce::MemoryBlock readBody (juce::InputStream& stream) const
    {
        const size_t limit = imageSize ? maxImageBytes : maxTextBytes;
        juce::MemoryOutputStream body;

        // Checked after each block, so the buffer exceeds the limit by at most 1024 bytes. A
        // cancelled request is noticed here too, once the current read returns.
        while (body.writeFromInputStream (stream, 1024) > 0)
            if (body.getDataSize() > limit || owner == nullptr)
                return {};

        return body.getMemoryBlock();
    }

    juce::MemoryBlock readFile() const
    {
        const auto stream = url.getLocalFile().createInputStream();
        return stream != nullptr ? readBody (*stream) : juce::MemoryBlock();
    }

    juce::MemoryBlock download()
    {
        // JUCE would crash on a system without curl.
        juce::DynamicLibrary curl;

        if (! curl.open ("libcurl.so.4"))
            return {};

        const auto stream = std::make_shared<juce::WebInputStream> (url, false);
        stream->withConnectionTimeout (10000).withNumRedirectsToFollow (5);

        {
            const std::scoped_lock lock (transferLock);
            transfer = stream;
        }

        // The owner is checked after the stream has been published. abortTransfer() goes the other
        // way round, clearing the owner before it looks for the stream, so that either it finds
        // the stream or this line sees the null.
        if (owner == nullptr || ! stream->connect (imageSize ? nullptr : this))
            return {};

        statusCode = juce::jmax (0, stream->getStatusCode());
        auto body = readBody (*stream);
        // A connection that broke half-way leaves a truncated body, which must not pass for a
        // whole one even if the status was 200.
        return stream->isError() ? juce::MemoryBlock() : body;
    }

    bool postDataSendProgress (juce::WebInputStream&, int bytesSent, int totalBytes) override
    {
        juce::MessageManager::callAsync ([request = shared_from_this(), sent = float (bytesSent) / float (totalBytes)]
        {
            if (auto* loader = request->owner.load())
                for (int i = loader->listeners.size(); --i >= 0;)
                    loader->listeners[i]->urlProgress (*loader, sent);
        });

        // False stops the upload of a cancelled request.
        return owner != nullptr;
    }

    /** Breaks the connection. This may wait for a name look-up. */
    void abortTransfer()
    {
        owner = nullptr;
        const std::scoped_lock lock (transferLock);

        if (const auto stream = transfer.lock())
            stream->cancel();
    }

    std::atomic<AsyncUrl*> owner;               // null once cancelled
    const juce::URL url;
    const std::optional<juce::Point<int>> imageSize;

    int statusCode = 0;
    juce::String text;
    juce::Image image;
    std::atomic<bool> finished { false };

    std::mutex transferLock;
    // Weak, so that the stream ends with download(); after that there is nothing to cancel.
    std::weak_ptr<juce::WebInputStream> transfer;
};

/** Owns the threads of all loaders, so that none is running when the plug-in's code is unloaded. */
class AsyncUrl::Workers : private juce::DeletedAtShutdown
{
public:
    ~Workers() override
    {
        // All transfers are broken before the first thread is joined, so that they wind down
        // together and not one after another.
        for (auto& worker : workers)
            worker.request->abortTransfer();

        workers.clear();
        clearSingletonInstance();
    }

    void start (std::shared_ptr<Request> request)
    {
        // Removing a worker joins its thread, so only those that have finished are taken, and the
        // message thread hardly waits.
        workers.remove_if ([] (const Worker& worker) { return worker.request->finished.load(); });

        workers.push_back ({ request, std::jthread ([request]
        {
            request->run();

            juce::MessageManager::callAsync ([request]
            {
                // Cancelling happens on the message thread as well, so a loader found here can't
                // vanish before the call.
                if (auto* owner = request->owner.load())
                    owner->deliver();
            });

            // Comes last, since the worker may be removed from now on. The posted call holds its
            // own reference to the request, so the results survive that.
            request->finished = true;
        }) });
    }

    JUCE_DECLARE_SINGLETON (Workers, false)

private:
    struct Worker
    {
        std::shared_ptr<Request> request;
        std::jthread thread;
    };

    std::list<Worker> workers;
};

JUCE_IMPLEMENT_SINGLETON (AsyncUrl::Workers)

//==============================================================================
void AsyncUrl::loadText (const juce::URL& url)                          { start (url, std::nullopt); }
void AsyncUrl::loadImage (const juce::URL& url, int width, int height)  { start (url, juce::Point (width, height)); }

void AsyncUrl::start (const juce::URL& url, std::optional<juce::Point<int>> imageSize)
{
    if (isLoading())
        return;

    request = std::make_shared<Request> (this, url, imageSize);
    Workers::getInstance()->start (request);
}

void AsyncUrl::cancel()
{
    // The loader is free for a new request at once, while the old thread may still be running with
    // its own Request.
    if (const auto cancelled = std::exchange (request, nullptr))
        cancelled->owner = nullptr;
}

void AsyncUrl::deliver()
{
    // Let go before the listeners are called, so that one of them can start the next load from its
    // callback.
    const auto ended = std::exchange (request, nullptr);
    statusCode = ended->statusCode;

    for (int i = listeners.size(); --i >= 0;)
    {
        auto& listener = *listeners[i];

        // A text reply with an empty body counts as failed, whatever its status: a 204 arrives as
        // urlFailed with 204.
        if (ended->imageSize)
            listener.urlImageReceived (*this, ended->image);
        else if (ended->text.isNotEmpty())
            listener.urlStringReceived (*this, ended->text);
        else
            listener.urlFailed (*this, ended->statusCode);
    }
}

} // namespace qelt
