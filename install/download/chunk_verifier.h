#pragma once
#include "install/download/md5_list.h"
#include <condition_variable>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

// A stream that checks the bytes of a file against its MD5 list, beginning at a chunk boundary, and hands each correct
// chunk to a receiver, in order. Hashing and receiving run on another thread, while the next bytes arrive.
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
    int64_t CountMissingBytes() const { return m_list.size - m_position; }

private:
    // Where a chunk lies in the buffer, by its number in the file.
    char* GetPlace(int64_t chunk) const;
    void WaitForPlace(int64_t chunk);
    void Run();
    // Chunks from the first to before the end.
    void PassOn(int64_t first, int64_t end);

    const ZMd5List& m_list;
    Receiver m_receiver;
    // How far the file has been written.
    int64_t m_position;
    // The chunks on their way, one place each. After the last place comes the first again. A small file has few: large
    // pages would cost it more than all the rest.
    const int64_t m_placeCount;
    std::unique_ptr<char[]> m_buffer;

    std::mutex m_mutex;
    std::condition_variable m_changed;
    // The mutex guards the members below. Chunks are counted from the beginning of the file.
    int64_t m_arrived;
    int64_t m_passedOn;
    std::exception_ptr m_failure;
    bool m_isFlushing = false;
    bool m_hasEnded = false;
    std::thread m_thread;
};
