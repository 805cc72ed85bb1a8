#include "apps/manager/window/picture_loader.h"
#include "data/file/file.h"
#include "foundation/text/exception.h"
#include "gui/draw/formats/pixel_limit.h"
#include "gui/draw/image.h"
#include "install/download/picture_cache.h"
#include "platform/main_thread.h"

using namespace std::chrono_literals;

ZBitmap LoadUntrustedPicture(const ZString& file)
{
    constexpr int64_t MaxLength = 1120;
    const ZPixelLimit limit(3840 * 2160);
    ZBitmap picture;
    LoadImageFile(picture, file);
    if (picture.IsEmpty())
        throw ZException("The image \"" + file + "\" is empty.");
    if (const int64_t length = std::max(picture.GetWidth(), picture.GetHeight()); length > MaxLength) {
        const auto shrink = [&](int64_t side) { return int32_t(std::max<int64_t>(side * MaxLength / length, 1)); };
        ResizeSmoothly(picture, shrink(picture.GetWidth()), shrink(picture.GetHeight()));
    }
    return picture;
}

static void Deliver(const ZString& file, const std::weak_ptr<ZPictureLoader::Receiver>& receiver)
{
    const auto picture = std::make_shared<ZBitmap>();
    if (!Attempt("Load image", [&] { *picture = LoadUntrustedPicture(file); })) {
        // The next request fetches it again.
        Attempt("Delete image", [&] { ZFile::Delete(file); });
        return;
    }
    platform::main_thread::post([picture, receiver] {
        if (const auto receive = receiver.lock())
            (*receive)(std::move(*picture));
    });
}

ZPictureLoader::ZPictureLoader(ZServer* server)
    : m_server(server)
{
}

ZPictureLoader::~ZPictureLoader()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isStopped = true;
    }
    m_changed.notify_all();
    for (std::thread& thread : m_threads)
        thread.join();
}

void ZPictureLoader::Load(Source source, std::weak_ptr<Receiver> receiver)
{
    Add(m_onDisk, {std::move(source), std::move(receiver)});
}

void ZPictureLoader::Prefetch(std::vector<Source> sources)
{
    if (!m_server)
        return;
    const std::lock_guard lock(m_mutex);
    m_threads.emplace_back([this, sources = std::move(sources)] {
        const auto isStopped = [this] { return m_isStopped.load(); };
        {
            std::unique_lock lock(m_mutex);
            m_changed.wait_for(lock, 1s, isStopped);
        }
        for (size_t i = 0; i < sources.size() && !isStopped(); ++i)
            Guard("ZPictureLoader", [&] { FetchPicture(m_server, sources[i].path, sources[i].folder, isStopped); });
    });
}

void ZPictureLoader::WaitForRequests(std::chrono::seconds limit)
{
    using namespace platform::main_thread;
    serveUntil([this] { return m_openRequests == 0; }, Clock::now() + limit);
    // The last picture may have been posted just now.
    serve();
}

void ZPictureLoader::Add(Queue& queue, Request request)
{
    const std::lock_guard lock(m_mutex);
    if (m_isStopped)
        return;
    ++m_openRequests;
    queue.requests.push_back(std::move(request));
    if (queue.threads < queue.maxThreads) {
        m_threads.emplace_back([this, &queue] { Work(queue); });
        ++queue.threads;
    }
    m_changed.notify_all();
}

void ZPictureLoader::Work(Queue& queue)
{
    for (;;) {
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [&] { return m_isStopped || !queue.requests.empty(); });
        if (m_isStopped)
            return;
        const Request request = std::move(queue.requests.front());
        queue.requests.pop_front();
        lock.unlock();
        if (!request.receiver.expired())
            Guard("ZPictureLoader", [&] { (this->*queue.serve)(request); });
        if (--m_openRequests == 0)
            platform::main_thread::wake();
    }
}

void ZPictureLoader::Look(const Request& request)
{
    if (const ZString file = FetchPicture(nullptr, request.source.path, request.source.folder); !file.IsEmpty())
        Deliver(file, request.receiver);
    else if (m_server)
        Add(m_onServer, request);
}

void ZPictureLoader::Download(const Request& request)
{
    const auto isAborted = [&] { return m_isStopped || request.receiver.expired(); };
    if (const ZString file = FetchPicture(m_server, request.source.path, request.source.folder, isAborted);
        !file.IsEmpty())
        Deliver(file, request.receiver);
}
