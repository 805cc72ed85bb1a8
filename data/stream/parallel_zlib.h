#pragma once
#include "data/stream/stream.h"
#include "foundation/threads/thread_pool.h"
#include <functional>
#include <span>

// Makes one zlib stream of each content, all one after the other, with the threads of a pool. The content is cut into
// pieces; each is compressed with the end of the one before as its dictionary, so that this costs next to no size. The
// same input gives the same bytes, and only a few pieces are in memory.
class ZParallelZlib {
public:
    // Gets the place of the zlib stream in the output and the size of its content.
    using Written = std::function<void(int64_t start, int64_t size)>;

    ZParallelZlib(ZStream& output, ZThreadPool& pool, bool scramble);
    ~ZParallelZlib();

    // Reads the content; its end may be written only by a later call.
    void Add(ZStream& content, Written written);
    // Call it after the last Add.
    void Finish();

private:
    class Piece;

    void WriteOut(Piece& piece);
    void Write(std::span<uint8_t> bytes);

    ZStream& m_output;
    ZThreadPool& m_pool;
    bool m_scramble;
    // A ring buffer; the next piece to use is the oldest.
    std::vector<Piece> m_pieces;
    size_t m_next = 0;
    // The output position of the zlib stream that is being written.
    int64_t m_start = 0;
    int64_t m_size = 0;
    uint32_t m_checksum = 0;
    uint8_t m_scrambleKey = 0;
};
