#pragma once
#include "data/file/file_stream.h"
#include "foundation/text/datetime.h"
#include <future>

// How far a committed file has come when Commit returns.
enum class ZDurability {
    // The file survives a power cut.
    Disk,
    // Every program sees it; after a power cut a new file may be missing, but never an old one lost. For many files at
    // once, followed by one ZFile::SyncToDisk.
    System,
};

// The one way to save a file: whole or not at all. The content goes to a temporary file in the target's folder, which
// takes the target's place in Commit(). Until then, and whenever anything fails, the old file stays as it was.
//
//     ZAtomicFileStream file(path);
//     tree.SaveZbx(file, true);
//     file.Commit();
//
// Read-only files are replaced, their access rights kept. Of a symbolic link the file that it names is replaced.
class ZAtomicFileStream : public ZFileStream {
public:
    explicit ZAtomicFileStream(const ZString& path, platform::Rights rights = platform::Rights::Usual);
    // Without a Commit() the temporary file is removed.
    ~ZAtomicFileStream() override;

    // Sets the file's time, in UTC and to the second. Call it after the last write.
    void SetLastWrite(const ZDateTime& time);
    void Commit(ZDurability durability = ZDurability::Disk);

private:
    friend class ZFileReplacements;

    static void Commit(const std::vector<std::unique_ptr<ZAtomicFileStream>>& files);

    platform::TemporaryFile m_temporary;
};

// Files that replace others, each of which must be on the disk before its predecessor goes: they wait for the disk
// together, while the caller writes the next ones. Those that are not committed leave the old files as they were.
class ZFileReplacements {
public:
    // So many bytes of new files, and one file more, lie beside their predecessors at most, if the caller writes no
    // more than a third of that at a time: another third waits for the disk, and the last one goes there.
    static constexpr int64_t MaxBytes = 96 << 20;

    // Takes a completely written file, and may commit it soon, after those before it. Throws when that has failed for
    // one.
    void Add(std::unique_ptr<ZAtomicFileStream> file);
    // When one file fails, the files before it have already replaced their targets.
    void Commit();

private:
    std::vector<std::unique_ptr<ZAtomicFileStream>> TakeFiles();
    void WaitForCommit();

    std::vector<std::unique_ptr<ZAtomicFileStream>> m_files;
    int64_t m_bytes = 0;
    // Commits the files before these.
    std::future<void> m_commit;
};
