#pragma once
#include <juce_graphics/juce_graphics.h>

namespace qelt
{

/** Fetches one text or picture at a time on another thread. Use it on the message thread, where its listeners are
    called.

    Nobody waits for a transfer: one that is cancelled ends by itself, and only the unloading of the plug-in joins its
    thread. A reply beyond the limits below counts as a failure. */
class AsyncUrl
{
public:
    static constexpr int maxTextBytes = 64 * 1024, maxImageBytes = 16 * 1024 * 1024, maxImageSide = 8192;

    /** Each call names its loader, since one listener may have several. */
    struct Listener
    {
        virtual ~Listener() = default;

        /** The body up to its first zero byte; never empty. */
        virtual void urlStringReceived (AsyncUrl&, const juce::String&) {}

        /** Only for texts. The HTTP status is 0 if no server answered. */
        virtual void urlFailed (AsyncUrl&, int /*statusCode*/) {}

        /** Invalid after any failure. */
        virtual void urlImageReceived (AsyncUrl&, const juce::Image&) {}

        /** Only for texts whose URL has data to send: how much of it has been sent, from 0 to 1. */
        virtual void urlProgress (AsyncUrl&, float) {}
    };

    explicit AsyncUrl (Listener& listener)      { addListener (listener); }
    ~AsyncUrl()                                 { cancel(); }

    /** The newest listener hears first. */
    void addListener (Listener& listener)       { listeners.addIfNotAlreadyThere (&listener); }

    /** These two do nothing while a request is under way. */
    void loadText (const juce::URL&);

    /** The picture is scaled so that it just covers an area of this size. */
    void loadImage (const juce::URL&, int width, int height);

    /** The listeners hear no more of the request. */
    void cancel();

    bool isLoading() const                      { return request != nullptr; }

    /** The status of the last text request that has ended. */
    int getStatusCode() const                   { return statusCode; }

private:
    struct Request;
    class Workers;

    void start (const juce::URL&, std::optional<juce::Point<int>> imageSize);
    void deliver();

    juce::Array<Listener*> listeners;
    std::shared_ptr<Request> request;
    int statusCode = 0;

    JUCE_DECLARE_NON_COPYABLE (AsyncUrl)
};

} // namespace qelt
