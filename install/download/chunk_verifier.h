#pragma once
#include "foundation/threads/thread_pool.h"
#include "install/download/md5_list.h"
#include <condition_variable>
#include <deque>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>

// Takes the bytes of a file, from the beginning of a chunk on, and passes on the chunks that the list confirms, in
// their order. All that happens on other processors, while the next bytes arrive.
class ZChunkVerifier : public ZStream {
public:
    // Called on another thread, for one chunk after the other. What it throws ends the work like a wrong chunk.
    using Receiver = std::function<void(const char* bytes, int64_t count)>;

    ZChunkVerifier(const ZMd5List& list, int64_t offset, Receiver receiver);
    // Chunks that have not been passed on are dropped.
    ~ZChunkVerifier() override;

    // Throws once there was a wrong chunk, or when there is a byte too many. Nothing is passed on from there on.
    void Write(const void* bytes, int64_t count) override;
    // Returns when every whole chunk has been passed on.
    void Flush() override;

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
    // What is still to come.
    int64_t m_left;
    std::unique_ptr<Chunk> m_current;

    std::mutex m_mutex;
    std::condition_variable m_changed;
    // The following are used with the lock held. The first chunk stays here until it has been passed on.
    std::deque<std::unique_ptr<Chunk>> m_waiting;
    // New memory costs more than a digest.
    std::vector<std::unique_ptr<Chunk>> m_spare;
    std::exception_ptr m_failure;
    bool m_hasEnded = false;
    std::thread m_thread;
};
