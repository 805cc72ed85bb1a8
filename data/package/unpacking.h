#pragma once
#include "data/file/atomic_file.h"
#include "foundation/threads/thread_pool.h"
#include <functional>
#include <optional>

class ZPackage;
class ZXmlItem;

// Writes the content of one package item to a file, whole or not at all, on a thread of a pool. The package and the
// item must outlive it.
class ZUnpacking : public ZTask {
public:
    struct Target {
        // Missing folders are created.
        ZString path;
        // The time of last change that the file gets, in UTC.
        std::optional<ZDateTime> time;
        // The file must be on the disk before it takes its place: it replaces another, or a part of it would do harm.
        bool waitsForDisk = false;
        // Finds the content's MD5 digest, and keeps it as the file's label, too.
        bool hasDigest = false;
        bool hasLabel = false;
        // Called on the pool's thread, with 0 and then with the number of bytes of each piece. May throw to stop.
        std::function<void(int64_t count)> onProgress;
    };

    ZUnpacking(const ZPackage& package, const ZXmlItem& item, Target target);
    ~ZUnpacking() override;

    // Waits for the complete file, or throws what went wrong. Only here it takes its place, or joins the replacements
    // that wait for the disk: after a failure, no later file appears.
    void Finish(ZFileReplacements& replacements);

    // For a file that could not be opened, once the task is idle: another attempt, then the rest of the work.
    bool IsOpened() const { return m_file != nullptr; }
    void Open();
    void Run() override;

    // Once the file is complete.
    const ZString& GetDigest() const { return m_digest; }

private:
    void Unpack();

    const ZPackage& m_package;
    const ZXmlItem& m_item;
    const Target m_target;
    std::unique_ptr<ZAtomicFileStream> m_file;
    ZString m_digest;
    std::exception_ptr m_failure;
};
