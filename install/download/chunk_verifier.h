#pragma once
#include "foundation/threads/thread_pool.h"
#include "install/download/md5_list.h"
#include <condition_variable>
#include <deque>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>

// A stream that checks the bytes of a file against its MD5 list, beginning at a chunk boundary, and hands each correct
// chunk to a receiver, in order. Hashing and receiving run on other threads, while the next bytes arrive.
class ZChunkVerifier : public ZStream {
public:
    // Called on another thread, for one chunk after the other. An exception from the receiver ends the work like a
    // wrong chunk.
    using Receiver = std::function<void(const char* bytes, int64_t count)>;

    ZChunkVerifier(const ZMd5List& list, int64_t offset, Receiver receiver);
    // Chunks that have not been passed on are dropped.
    ~ZChunkVerifier() override;

    // Throws once there was a wrong chunk, or when there is a byte too many. Nothing is passed on from there on.
    void Write(const void* bytes, int64_t count) override;
    // Returns when every whole chunk has been passed on.
    void Flush() override;
    // The bytes of the file that are still to be written, verified or not.
    int64_t CountMissingBytes() const { return m_left; }

private:
    struct Chunk : ZTask {
        Chunk()
            : bytes(std::make_unique_for_overwrite<char[]>(ZMd5List::ChunkSize))
        {
        }
        ~Chunk() override;
        void Run() override;

        std::unique_ptr<char[]> bytes;
        int64_t size = 0;
        ZString digest;
    };

    std::unique_ptr<Chunk> TakeSpare();
    void PassOn();

    const ZMd5List& m_list;
    Receiver m_receiver;
    // The number of the next chunk to be passed on.
    size_t m_number;
    // The number of bytes that are still to be written.
    int64_t m_left;
    std::unique_ptr<Chunk> m_current;

    std::mutex m_mutex;
    std::condition_variable m_changed;
    // The mutex guards the members below. A chunk stays in the queue until the receiver has taken it.
    std::deque<std::unique_ptr<Chunk>> m_waiting;
    // Chunks for reuse: allocating one takes longer than hashing it.
    std::vector<std::unique_ptr<Chunk>> m_spare;
    std::exception_ptr m_failure;
    bool m_hasEnded = false;
    std::thread m_thread;
};
