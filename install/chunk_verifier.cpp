#include "install/chunk_verifier.h"
#include "data/md5.h"
#include "runtime/context.h"
#include <algorithm>

// So many chunks may wait for their digests.
static constexpr size_t MaxWaiting = 16;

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
    : m_list(list), m_receiver(std::move(receiver)), m_number(size_t(offset / ZMd5List::ChunkSize)), m_left(list.size - offset)
{
    ZLibraryContext::GetSharedPool().SetThreadCount();
}

void ZChunkVerifier::Write(const void* bytes, int64_t count)
{
    const char* source = static_cast<const char*>(bytes);
    while (count > 0) {
        if (!m_left) {
            Flush();
            throw ZException("MD5 mismatch detected, retrying.", ZErrorCode::Transfer);
        }
        if (!m_current)
            m_current = m_spare ? std::move(m_spare) : std::make_unique<Chunk>();
        const int64_t piece = std::min({count, m_left, ZMd5List::ChunkSize - m_current->size});
        std::memcpy(m_current->bytes.get() + m_current->size, source, size_t(piece));
        m_current->size += piece;
        m_left -= piece;
        source += piece;
        count -= piece;
        if (m_left && m_current->size < ZMd5List::ChunkSize)
            continue;
        ZLibraryContext::GetSharedPool().AddTask(*m_current);
        m_waiting.push_back(std::move(m_current));
        while (!m_waiting.empty() && (m_waiting.front()->IsIdle() || m_waiting.size() > MaxWaiting))
            PassOnFirst();
    }
}

void ZChunkVerifier::Flush()
{
    while (!m_waiting.empty())
        PassOnFirst();
}

void ZChunkVerifier::PassOnFirst()
{
    std::unique_ptr<Chunk> chunk = std::move(m_waiting.front());
    m_waiting.pop_front();
    try {
        chunk->WaitUntilIdle();
        if (!EqualNoCase(chunk->digest, m_list.chunks[m_number]))
            throw ZException("MD5 mismatch detected, retrying.", ZErrorCode::Transfer);
        m_receiver(chunk->bytes.get(), chunk->size);
    } catch (...) {
        m_waiting.clear();
        throw;
    }
    ++m_number;
    chunk->size = 0;
    m_spare = std::move(chunk);
}
