#pragma once
#include "foundation/text/string.h"
#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <thread>

class ZBitmap;
class ZServer;

// Fetches and decodes the catalogue's pictures on a thread of its own: the worker may be busy for an hour.
class ZPictureLoader {
public:
    struct Request {
        // As for FetchPicture.
        ZString path;
        ZString folder;
        // Runs on the main thread, perhaps after the loader is gone. Not for a picture that can't be had.
        std::function<void(const ZBitmap& picture)> done;
    };

    // Without a server only the pictures that were fetched before are found.
    explicit ZPictureLoader(ZServer* server);
    // Aborts a transfer.
    ~ZPictureLoader();

    void Load(Request request);

private:
    void Work();
    void Serve(Request request);

    ZServer* const m_server;
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<Request> m_requests;
    std::atomic<bool> m_isStopped = false;
    std::thread m_thread;
};
