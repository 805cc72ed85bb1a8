#pragma once
#include "foundation/thread_pool.h"
#include "install/md5_list.h"
#include <deque>
#include <functional>

// Takes the bytes of a file, from the beginning of a chunk on, and passes on the chunks that the list confirms, in their
// order. Their digests are taken on other processors while the next bytes arrive.
class ZChunkVerifier : public ZStream {
public:
    using Receiver = std::function<void(const char* bytes, int64_t count)>;

    ZChunkVerifier(const ZMd5List& list, int64_t offset, Receiver receiver);

    // Throws once there is a wrong chunk, or a byte too many. Nothing is passed on from there on.
    void Write(const void* bytes, int64_t count) override;
    // Returns when every whole chunk has been passed on.
    void Flush() override;

private:
    struct Chunk : ZTask {
        Chunk() : bytes(std::make_unique_for_overwrite<char[]>(ZMd5List::ChunkSize)) { }
        ~Chunk() override;
        void Run() override;

        std::unique_ptr<char[]> bytes;
        int64_t size = 0;
        ZString digest;
    };

    void PassOnFirst();

    const ZMd5List& m_list;
    Receiver m_receiver;
    // The number of the next chunk to be passed on.
    size_t m_number;
    // What is still to come.
    int64_t m_left;
    std::unique_ptr<Chunk> m_current;
    std::deque<std::unique_ptr<Chunk>> m_waiting;
    // For the next chunk: new memory costs more than a digest.
    std::unique_ptr<Chunk> m_spare;
};
