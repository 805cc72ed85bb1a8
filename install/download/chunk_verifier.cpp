#include "install/download/chunk_verifier.h"
#include "data/stream/md5.h"
#include "runtime/context.h"
#include <algorithm>

// So many chunks may be on their way.
static constexpr size_t MaxWaiting = 16;

static constexpr const char* MismatchMessage = "MD5 mismatch detected, retrying.";
static constexpr const char* LastPartMismatchMessage = "MD5 mismatch detected after retries.";

ZChunkVerifier::Chunk::~Chunk()
{
    Cancel();
    WaitUntilIdle();
}

void ZChunkVerifier::Chunk::Run()
{
    ZMd5Stream md5;
    md5.Write(bytes.get(), size);
    digest = md5.GetDigestText();
}

ZChunkVerifier::ZChunkVerifier(const ZMd5List& list, int64_t offset, Receiver receiver)
    : m_list(list)
    , m_receiver(std::move(receiver))
    , m_number(size_t(offset / ZMd5List::ChunkSize))
    , m_left(list.size - offset)
{
    ZLibraryContext::GetSharedPool().SetThreadCount();
    m_thread = std::thread([this] { PassOn(); });
}

ZChunkVerifier::~ZChunkVerifier()
{
    {
        std::lock_guard lock(m_mutex);
        m_hasEnded = true;
    }
    m_changed.notify_all();
    m_thread.join();
}

void ZChunkVerifier::Write(const void* bytes, int64_t count)
{
    const char* source = static_cast<const char*>(bytes);
    while (count > 0) {
        if (!m_left) {
            Flush();
            throw ZException(MismatchMessage, ZErrorCode::Transfer);
        }
        if (!m_current)
            m_current = TakeSpare();
        const int64_t piece = std::min({count, m_left, ZMd5List::ChunkSize - m_current->size});
        std::memcpy(m_current->bytes.get() + m_current->size, source, size_t(piece));
        m_current->size += piece;
        m_left -= piece;
        source += piece;
        count -= piece;
        if (m_left && m_current->size < ZMd5List::ChunkSize)
            continue;
        ZLibraryContext::GetSharedPool().AddTask(*m_current);
        {
            std::lock_guard lock(m_mutex);
            m_waiting.push_back(std::move(m_current));
        }
        m_changed.notify_all();
    }
}

void ZChunkVerifier::Flush()
{
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_waiting.empty() || m_failure; });
    if (m_failure)
        std::rethrow_exception(m_failure);
}

std::unique_ptr<ZChunkVerifier::Chunk> ZChunkVerifier::TakeSpare()
{
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_waiting.size() < MaxWaiting || m_failure; });
    if (m_failure)
        std::rethrow_exception(m_failure);
    if (m_spare.empty())
        return std::make_unique<Chunk>();
    std::unique_ptr<Chunk> chunk = std::move(m_spare.back());
    m_spare.pop_back();
    chunk->size = 0;
    return chunk;
}

// The thread's work.
void ZChunkVerifier::PassOn()
{
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_changed.wait(lock, [this] { return !m_waiting.empty() || m_hasEnded; });
        if (m_hasEnded)
            return;
        Chunk& chunk = *m_waiting.front();
        lock.unlock();
        std::exception_ptr failure;
        try {
            chunk.WaitUntilIdle();
            if (!EqualNoCase(chunk.digest, m_list.chunks[m_number++]))
                throw ZException(
                    chunk.size < ZMd5List::ChunkSize ? LastPartMismatchMessage : MismatchMessage, ZErrorCode::Transfer);
            m_receiver(chunk.bytes.get(), chunk.size);
        } catch (...) {
            failure = std::current_exception();
        }
        lock.lock();
        m_failure = failure;
        m_changed.notify_all();
        if (failure)
            return;
        m_spare.push_back(std::move(m_waiting.front()));
        m_waiting.pop_front();
    }
}
