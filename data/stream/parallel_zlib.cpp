/*
 * Compresses contents in pieces on a thread pool and writes them as zlib streams in their original
 * order. Add fills the pieces of a ring one after the other and queues them, and Run compresses
 * each on its own. Before a piece is used again, WriteOut waits for it and writes its result,
 * which limits the memory in use. The ring order is also the output order, and the start, size,
 * checksum and key carried from piece to piece depend on it. Finish writes what is still pending.
 */
#include "data/stream/parallel_zlib.h"
#include "data/stream/scramble.h"
#include <algorithm>
#include <zlib.h>

namespace {

constexpr int64_t InputPieceSize = 512 * 1024;
// As far back as the format can refer.
constexpr int64_t DictionarySize = 32 * 1024;

}

class ZParallelZlib::Piece : public ZTask {
public:
    // Also runs for a piece that was never used: its zeroed z_stream has no state, and deflateEnd
    // then just returns an error.
    ~Piece() override { deflateEnd(&m_zlib); }

    // Reads the next part of a content that goes on from the previous piece, if there is one.
    void Fill(ZStream& content, const Piece* previous)
    {
        isFirst = !previous;
        m_input.resize(DictionarySize + InputPieceSize);
        m_dictionary = 0;
        if (previous) {
            // A piece that has a successor is always full, so its last 32 KiB are real content.
            // The previous piece may be compressing meanwhile, but it only reads its input.
            m_dictionary = DictionarySize;
            std::copy_n(previous->m_input.end() - DictionarySize, DictionarySize, m_input.begin());
        }
        size = 0;
        // Read may deliver less than asked for, so only a result of 0 ends the loop.
        while (int64_t count = content.Read(m_input.data() + DictionarySize + size, InputPieceSize - size))
            size += count;
        // A content of exactly 1 MiB fills two pieces without being known to end; a third, empty
        // one is then the last. Empty content makes one piece that is both first and last.
        isLast = size < InputPieceSize;
        isPending = true;
        isCompressed = false;
    }

    void Run() override
    {
        // The negative window size asks for raw deflate data, since WriteOut adds the header and
        // checksum for the whole stream. A reset keeps the memory of the first initialization.
        const int status
            = m_zlib.state ? deflateReset(&m_zlib) : deflateInit2(&m_zlib, 9, Z_DEFLATED, -15, 9, Z_DEFAULT_STRATEGY);
        if (status != Z_OK)
            throw ZException("Could not initialize deflating.", ZErrorCode::CannotOpen);
        if (m_dictionary)
            deflateSetDictionary(&m_zlib, m_input.data(), m_dictionary);
        // The bound doesn't count the mark that ends a piece in the middle.
        output.resize(deflateBound(&m_zlib, size) + 16);
        m_zlib.next_in = m_input.data() + DictionarySize;
        m_zlib.avail_in = size;
        m_zlib.next_out = output.data();
        m_zlib.avail_out = output.size();
        // A sync flush ends on a whole byte without marking the last block, so that the next
        // piece's output can follow directly. Only the last piece finishes the deflate data.
        deflate(&m_zlib, isLast ? Z_FINISH : Z_SYNC_FLUSH);
        output.resize(output.size() - m_zlib.avail_out);
        checksum = adler32(1, m_input.data() + DictionarySize, size);
        isCompressed = true;
    }

    bool isPending = false;
    bool isCompressed = false;
    bool isFirst;
    bool isLast;
    int64_t size;
    uint32_t checksum;
    std::vector<uint8_t> output;
    Written written;

private:
    std::vector<uint8_t> m_input;
    uint32_t m_dictionary;
    z_stream m_zlib{};
};

ZParallelZlib::ZParallelZlib(ZStream& output, ZThreadPool& pool, bool scramble)
    : m_output(output)
    , m_pool(pool)
    , m_scramble(scramble)
{
    pool.SetThreadCount();
    // Twice the threads, so that they have work while this one reads and writes.
    m_pieces = std::vector<Piece>(pool.GetThreadCount() * 2 + 1);
}

ZParallelZlib::~ZParallelZlib()
{
    // All pieces are cancelled before the first wait. The waits are needed because a thread may
    // still be using a piece's buffers.
    for (Piece& piece : m_pieces)
        piece.Cancel();
    for (Piece& piece : m_pieces)
        piece.WaitUntilIdle();
}

void ZParallelZlib::Add(ZStream& content, Written written)
{
    for (Piece* previous = nullptr; !previous || !previous->isLast;) {
        Piece& piece = m_pieces[m_next];
        m_next = (m_next + 1) % m_pieces.size();
        // The slot may still hold an older result, which must be written before Fill overwrites
        // it.
        WriteOut(piece);
        piece.Fill(content, previous);
        if (piece.isLast)
            piece.written = std::move(written);
        m_pool.AddTask(piece);
        previous = &piece;
    }
}

void ZParallelZlib::Finish()
{
    // m_next is the oldest slot, so starting there keeps the output in order.
    for (size_t i = 0; i < m_pieces.size(); ++i)
        WriteOut(m_pieces[(m_next + i) % m_pieces.size()]);
}

void ZParallelZlib::WriteOut(Piece& piece)
{
    if (!piece.isPending)
        return;
    piece.WaitUntilIdle();
    if (!piece.GetErrorText().IsEmpty())
        throw ZException(piece.GetErrorText());
    // A pool that is stopped drops what is still queued.
    if (!piece.isCompressed)
        piece.Run();
    piece.isPending = false;

    if (piece.isFirst) {
        m_start = m_output.GetPosition();
        m_size = 0;
        // Adler-32 starts at 1. The pieces' checksums also start there, and adler32_combine joins
        // them using the size of the later part.
        m_checksum = 1;
        // The key starts afresh with each zlib stream, so each can be read without those before
        // it.
        m_scrambleKey = ScrambleStart;
        // Deflate with the largest window, at the highest level.
        uint8_t header[] = {0x78, 0xDA};
        Write(header);
    }
    Write(piece.output);
    m_size += piece.size;
    m_checksum = adler32_combine(m_checksum, piece.checksum, piece.size);
    if (piece.isLast) {
        // The zlib format stores the checksum with its highest byte first.
        uint8_t bytes[]
            = {uint8_t(m_checksum >> 24), uint8_t(m_checksum >> 16), uint8_t(m_checksum >> 8), uint8_t(m_checksum)};
        Write(bytes);
        piece.written(m_start, m_size);
    }
}

void ZParallelZlib::Write(std::span<uint8_t> bytes)
{
    if (m_scramble)
        ScrambleBytes(bytes.data(), int64_t(bytes.size()), m_scrambleKey);
    m_output.Write(bytes.data(), int64_t(bytes.size()));
}
