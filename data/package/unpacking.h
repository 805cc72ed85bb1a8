#pragma once
#include "data/file/atomic_file.h"
#include "foundation/threads/thread_pool.h"
#include <deque>
#include <functional>
#include <optional>
#include <set>

class ZPackage;
class ZXmlItem;

// Writes items of packages to files, on all processors and each file whole or not at all. The files take their places
// in the order in which they were added: after a failure, no later one appears. Those that wait for the disk do so
// together, and are dropped unless they are committed.
class ZUnpackingQueue {
public:
    struct Target {
        // Missing folders are created.
        ZString path;
        // The time of last change that the file gets, in UTC.
        std::optional<ZDateTime> time;
        // The file must be on the disk before it takes its place: it replaces another, or a part of it would do harm.
        bool waitsForDisk = false;
        platform::Rights rights = platform::Rights::Usual;
        // Called on the pool's threads, with 0 and then with the number of bytes of each piece. May throw to stop.
        std::function<void(int64_t count)> onProgress;
        // For a file that could not be opened: calls the action, which throws, until it succeeds, or gives false to go
        // on without the file. Like the next one it runs in a call of the queue's owner.
        std::function<bool(const std::function<void()>& open)> retryOpening;
        // The file is finished. Gets the content's MD5 digest.
        std::function<void(const ZString& digest)> onWritten;
    };

    ZUnpackingQueue();
    ~ZUnpackingQueue();
    ZUnpackingQueue(const ZUnpackingQueue&) = delete;
    ZUnpackingQueue& operator=(const ZUnpackingQueue&) = delete;

    // The package and the item must outlive the queue. Here and below, throws what has gone wrong with any file.
    void Add(const ZPackage& package, const ZXmlItem& item, Target target);
    // Waits for the files up to the last one with that path, as a package may name a file twice, or for all.
    void Finish(const ZString& path);
    void Finish();
    // The same, and all files have taken their places.
    void Commit();
    // After a failure: the finished files take their places, all others are dropped.
    void CommitFinished();

private:
    class File;

    void FinishOldest();

    ZFileReplacements m_waitingFiles;
    ZThreadPool m_pool;
    // What the pool is writing, oldest first, the bytes that will wait for the disk, and the paths.
    std::deque<std::unique_ptr<File>> m_files;
    int64_t m_waitingBytes = 0;
    std::set<ZString> m_paths;
};
