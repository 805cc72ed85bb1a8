#include "data/file/atomic_file.h"
#include "data/file/file_support.h"
#include <utility>

ZAtomicFileStream::ZAtomicFileStream(const ZString& path, platform::Rights rights)
{
    m_path = path;
    if (int error = m_temporary.Open(ToSystemPath(path), m_file, rights))
        throw ZException(
            ZFormat("File \"{0}\" could not be created. Make sure there is no write-protected file already "
                    "existing.\nError: \"{1}\".",
                path, file_support::DescribeError(error, {path})),
            file_support::GetErrorCode(error, ZErrorCode::CannotOpen));
}

ZAtomicFileStream::~ZAtomicFileStream() = default;

void ZAtomicFileStream::SetLastWrite(const ZDateTime& time)
{
    Flush();
    if (int error = m_file.SetWriteTime(time.ToSeconds() - ZDateTime::SecondsAt1970))
        ThrowWriteError(error);
}

void ZAtomicFileStream::Commit(ZDurability durability)
{
    Flush();
    if (int error = m_temporary.Publish(m_file, durability == ZDurability::Disk))
        ThrowWriteError(error);
}

void ZAtomicFileStream::Commit(const std::vector<std::unique_ptr<ZAtomicFileStream>>& files)
{
    if (files.empty())
        return;
    std::vector<const platform::File*> open;
    for (const auto& file : files) {
        file->Flush();
        open.push_back(&file->m_file);
    }
    if (int error = platform::SyncToDisk(open))
        files.front()->ThrowWriteError(error);
    for (const auto& file : files)
        if (int error = file->m_temporary.PublishSynced(file->m_file))
            file->ThrowWriteError(error);
}

void ZFileReplacements::Add(std::unique_ptr<ZAtomicFileStream> file)
{
    file->Flush();
    m_bytes += file->GetSize();
    m_files.push_back(std::move(file));
    // The new files are open.
    if (m_files.size() < 200 && m_bytes < MaxBytes / 3)
        return;
    WaitForCommit();
    m_commit = std::async(std::launch::async, [files = TakeFiles()] { ZAtomicFileStream::Commit(files); });
}

void ZFileReplacements::Commit()
{
    WaitForCommit();
    ZAtomicFileStream::Commit(TakeFiles());
}

std::vector<std::unique_ptr<ZAtomicFileStream>> ZFileReplacements::TakeFiles()
{
    m_bytes = 0;
    return std::exchange(m_files, {});
}

void ZFileReplacements::WaitForCommit()
{
    if (m_commit.valid())
        m_commit.get();
}
