/*
 * Runs a small HTTP server on the loopback address, with one thread that takes one connection at a
 * time. It notes the first line of each request, then replies, keeps silent or sends without end,
 * as the constructor was told. Tests read the address and the noted requests from their own
 * thread.
 */
#pragma once
#include <csignal>
#include <juce_core/juce_core.h>
#include <mutex>
#include <thread>

namespace qelt
{

/** For tests: a web server on this machine that gives every request the same answer. */
class TestServer
{
public:
    enum class Manner { answers, staysSilent, neverEnds };

    TestServer (int status, const std::string& body, Manner manner = Manner::answers)
    {
        // Keeps clients that honour this variable from sending local requests to a proxy.
        setenv ("no_proxy", "127.0.0.1", 1);
        // Writing to a connection that the client has closed would otherwise end the whole
        // process.
        std::signal (SIGPIPE, SIG_IGN);
        // Port 0 lets the system choose a free one, so the address can be built only after this
        // call.
        listener.createListener (0, "127.0.0.1");
        address = "http://127.0.0.1:" + juce::String (listener.getBoundPort());

        thread = std::jthread ([=, this] (std::stop_token stop)
        {
            const auto reply = "HTTP/1.0 " + std::to_string (status) + " Status\r\n\r\n" + body;
            const std::string filling (4096, '1');
            // Holds the unanswered connections open; destroying a socket would close it, and the
            // client would see an end instead of silence.
            std::vector<std::unique_ptr<juce::StreamingSocket>> waiting;

            while (! stop.stop_requested())
            {
                // The short wait lets the loop notice a stop request soon.
                if (listener.waitUntilReady (true, 5) <= 0)
                    continue;

                std::unique_ptr<juce::StreamingSocket> client (listener.waitForNextConnection());
                char request[2048] = {};

                if (client == nullptr || client->waitUntilReady (true, 60000) <= 0)
                    continue;

                client->read (request, sizeof (request) - 1, false);
                // Noted before the reply, so a client that has its answer also finds its request
                // in the list.
                noteRequest (request);

                if (manner == Manner::staysSilent)
                {
                    waiting.push_back (std::move (client));
                    continue;
                }

                client->write (reply.data(), int (reply.size()));

                // Ends when a write fails, for instance because the client has hung up.
                while (manner == Manner::neverEnds && client->write (filling.data(), int (filling.size())) > 0)
                    ;
            }
        });
    }

    const char* getAddress() const              { return address.toRawUTF8(); }

    /** The first line of each. */
    juce::StringArray getRequests() const
    {
        const std::scoped_lock lock (requestsLock);
        return requests;
    }

private:
    void noteRequest (const juce::String& request)
    {
        const std::scoped_lock lock (requestsLock);
        requests.add (request.upToFirstOccurrenceOf ("\r", false, false));
    }

    juce::StreamingSocket listener;
    juce::String address;
    mutable std::mutex requestsLock;
    juce::StringArray requests;
    // Declared last and so destroyed first: its destructor requests the stop and joins before the
    // members that the thread uses disappear.
    std::jthread thread;
};

} // namespace qelt
