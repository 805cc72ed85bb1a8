#include "install/download/chunk_verifier.h"
#include "data/stream/md5.h"
#include "platform/memory.h"
#include <algorithm>
#include <chrono>

using namespace std::chrono_literals;

static constexpr int64_t ChunkSize = ZMd5List::ChunkSize;
// So many chunks are hashed side by side, which costs little more than one.
static constexpr int64_t GroupSize = 16;
// A slow line doesn't fill a group in this time. Its chunks don't wait longer: a killed program would lose them.
static constexpr auto GroupPatience = 250ms;
// While one group is hashed and passed on, the next begins to arrive. More would be more to write after an abort.
static constexpr int64_t MaxPlaces = GroupSize + GroupSize / 2;

static constexpr const char* MismatchMessage = "MD5 mismatch detected, retrying.";
static constexpr const char* LastPartMismatchMessage = "MD5 mismatch detected after retries.";

ZChunkVerifier::ZChunkVerifier(const ZMd5List& list, int64_t offset, Receiver receiver)
    : m_list(list)
    , m_receiver(std::move(receiver))
    , m_position(offset)
    , m_placeCount(std::min(MaxPlaces, (list.size - offset + ChunkSize - 1) / ChunkSize))
    , m_buffer(std::make_unique_for_overwrite<char[]>(size_t(m_placeCount * ChunkSize)))
    , m_arrived(offset / ChunkSize)
    , m_passedOn(m_arrived)
{
    platform::PreferLargePages(m_buffer.get(), m_placeCount * ChunkSize);
    m_thread = std::thread([this] { Run(); });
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
        if (!CountMissingBytes()) {
            Flush();
            throw ZException(MismatchMessage, ZErrorCode::Transfer);
        }
        const int64_t chunk = m_position / ChunkSize;
        const int64_t offset = m_position % ChunkSize;
        if (!offset)
            WaitForPlace(chunk);
        const int64_t piece = std::min({count, CountMissingBytes(), ChunkSize - offset});
        std::memcpy(GetPlace(chunk) + offset, source, size_t(piece));
        m_position += piece;
        source += piece;
        count -= piece;
        if (CountMissingBytes() && offset + piece < ChunkSize)
            continue;
        {
            std::lock_guard lock(m_mutex);
            ++m_arrived;
        }
        m_changed.notify_all();
    }
}

void ZChunkVerifier::Flush()
{
    std::unique_lock lock(m_mutex);
    m_isFlushing = true;
    m_changed.notify_all();
    m_changed.wait(lock, [this] { return m_passedOn == m_arrived || m_failure; });
    m_isFlushing = false;
    if (m_failure)
        std::rethrow_exception(m_failure);
}

char* ZChunkVerifier::GetPlace(int64_t chunk) const
{
    return m_buffer.get() + chunk % m_placeCount * ChunkSize;
}

void ZChunkVerifier::WaitForPlace(int64_t chunk)
{
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [&] { return chunk < m_passedOn + m_placeCount || m_failure; });
    if (m_failure)
        std::rethrow_exception(m_failure);
}

// The thread's work.
void ZChunkVerifier::Run()
{
    std::unique_lock lock(m_mutex);
    while (!m_failure) {
        m_changed.wait(lock, [this] { return m_arrived > m_passedOn || m_hasEnded; });
        m_changed.wait_for(
            lock, GroupPatience, [this] { return m_arrived >= m_passedOn + GroupSize || m_isFlushing || m_hasEnded; });
        if (m_hasEnded)
            return;
        const int64_t end = std::min(m_arrived, m_passedOn + GroupSize);
        lock.unlock();
        std::exception_ptr failure;
        try {
            PassOn(m_passedOn, end);
        } catch (...) {
            failure = std::current_exception();
        }
        lock.lock();
        m_failure = failure;
        m_changed.notify_all();
    }
}

void ZChunkVerifier::PassOn(int64_t first, int64_t end)
{
    std::vector<std::string_view> chunks;
    for (int64_t chunk = first; chunk < end; ++chunk)
        chunks.emplace_back(GetPlace(chunk), size_t(std::min(ChunkSize, m_list.size - chunk * ChunkSize)));
    const std::vector<ZMd5Digest> digests = GetMd5Digests(chunks);
    for (size_t i = 0; i < chunks.size(); ++i) {
        const int64_t size = int64_t(chunks[i].size());
        if (!EqualNoCase(ToText(digests[i]), m_list.chunks[size_t(first) + i]))
            throw ZException(size < ChunkSize ? LastPartMismatchMessage : MismatchMessage, ZErrorCode::Transfer);
        m_receiver(chunks[i].data(), size);
        {
            std::lock_guard lock(m_mutex);
            ++m_passedOn;
        }
        m_changed.notify_all();
    }
}
