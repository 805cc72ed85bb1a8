#pragma once
#include "foundation/text/string.h"
#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <thread>

class ZBitmap;
class ZServer;

// Fetches and decodes the catalogue's pictures on threads of its own: the worker may be busy for an hour. A download
// that stalls holds up no picture that is on the disk, nor the next few downloads.
class ZPictureLoader {
public:
    // As for FetchPicture.
    struct Source {
        ZString path;
        ZString folder;
    };
    using Receiver = std::function<void(ZBitmap picture)>;

    // Without a server only the pictures that were fetched before are found.
    explicit ZPictureLoader(ZServer* server);
    // Aborts the transfers.
    ~ZPictureLoader();

    // The receiver runs on the main thread, and not for a picture that can't be had. Destroying it ends the request.
    void Load(Source source, std::weak_ptr<Receiver> receiver);
    // Fetches the pictures one by one, after the window's first second, for a later start without a connection.
    void Prefetch(std::vector<Source> sources);
    // Serves the main thread until the receivers of all requests have run, or the time is up.
    void WaitForRequests(std::chrono::seconds limit);

private:
    struct Request {
        Source source;
        std::weak_ptr<Receiver> receiver;
    };
    struct Queue {
        void (ZPictureLoader::*serve)(const Request& request);
        size_t maxThreads;
        size_t threads = 0;
        std::deque<Request> requests;
    };

    void Add(Queue& queue, Request request);
    void Work(Queue& queue);
    void Look(const Request& request);
    void Download(const Request& request);

    ZServer* const m_server;
    std::atomic<bool> m_isStopped = false;
    // Requests that wait in a queue or are being served.
    std::atomic<int32_t> m_openRequests = 0;
    // Guards the members below.
    std::mutex m_mutex;
    std::condition_variable m_changed;
    Queue m_onDisk{&ZPictureLoader::Look, 2};
    Queue m_onServer{&ZPictureLoader::Download, 6};
    std::vector<std::thread> m_threads;
};

// As LoadImageFile, for a file that a server may have chosen: refuses what would take long, and keeps no more pixels
// than a tile shows at any scale.
ZBitmap LoadUntrustedPicture(const ZString& file);
