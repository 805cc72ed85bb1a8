#include "apps/manager/window/picture_loader.h"
#include "data/file/file.h"
#include "foundation/text/exception.h"
#include "gui/draw/image.h"
#include "install/download/picture_cache.h"
#include "platform/main_thread.h"

// More than a tile shows at any scale. A server decides the size, so the rest is not kept.
static constexpr int32_t MaxLength = 2048;

ZPictureLoader::ZPictureLoader(ZServer* server)
    : m_server(server)
    , m_thread([this] { Work(); })
{
}

ZPictureLoader::~ZPictureLoader()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isStopped = true;
    }
    m_changed.notify_one();
    m_thread.join();
}

void ZPictureLoader::Load(Request request)
{
    const std::lock_guard lock(m_mutex);
    m_requests.push_back(std::move(request));
    m_changed.notify_one();
}

void ZPictureLoader::Work()
{
    for (;;) {
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [&] { return m_isStopped || !m_requests.empty(); });
        if (m_isStopped)
            return;
        Request request = std::move(m_requests.front());
        m_requests.pop_front();
        lock.unlock();
        Guard("ZPictureLoader", [&] { Serve(std::move(request)); });
    }
}

void ZPictureLoader::Serve(Request request)
{
    const ZString file = FetchPicture(m_server, request.path, request.folder, [&] { return m_isStopped.load(); });
    if (file.IsEmpty())
        return;
    const auto picture = std::make_shared<ZBitmap>();
    if (!Attempt("Load image", [&] { LoadImageFile(*picture, file); })) {
        // The next start fetches it again.
        Attempt("Delete image", [&] { ZFile::Delete(file); });
        return;
    }
    if (const int64_t length = std::max(picture->GetWidth(), picture->GetHeight()); length > MaxLength) {
        const auto shrink = [&](int64_t side) { return int32_t(std::max<int64_t>(side * MaxLength / length, 1)); };
        picture->Resize(shrink(picture->GetWidth()), shrink(picture->GetHeight()), ZSampling::Bilinear);
    }
    platform::main_thread::post([picture, done = std::move(request.done)] { done(*picture); });
}
