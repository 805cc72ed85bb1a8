#include "data/package/unpacking.h"
#include "data/file/file.h"
#include "data/package/package.h"
#include "data/stream/md5.h"
#include "platform/memory.h"
#include <algorithm>

// So many files may be open at a time.
static constexpr size_t MaxFiles = 128;
// The content is written in pieces of this size. Most files are smaller, and read at once.
static constexpr int64_t MaxPiece = 16 << 20;

class ZUnpackingQueue::File : public ZTask {
public:
    File(const ZPackage& package, const ZXmlItem& item, Target target)
        : m_package(package)
        , m_item(item)
        , m_target(std::move(target))
    {
    }
    ~File() override
    {
        Cancel();
        WaitUntilIdle();
    }

    const ZString& GetPath() const { return m_target.path; }
    int64_t GetWaitingBytes() const { return m_target.waitsForDisk ? m_item.GetAttributeInt64("filesize") : 0; }

    void Run() override
    {
        m_failure = nullptr;
        try {
            if (!m_file)
                Open();
            Unpack();
        } catch (...) {
            m_failure = std::current_exception();
        }
    }

    void Finish(ZFileReplacements& waitingFiles)
    {
        WaitUntilIdle();
        if (!m_file && m_target.retryOpening) {
            if (!m_target.retryOpening([this] { Open(); }))
                return;
            Run();
        }
        if (m_failure)
            std::rethrow_exception(m_failure);
        if (m_target.waitsForDisk)
            waitingFiles.Add(std::move(m_file));
        else
            m_file->Commit(ZDurability::System);
        if (m_target.onWritten)
            m_target.onWritten(m_digest);
    }

private:
    void Open()
    {
        ZFile::CreatePath(GetDirectory(m_target.path));
        m_file = std::make_unique<ZAtomicFileStream>(m_target.path, m_target.rights);
    }

    void Unpack()
    {
        m_target.onProgress(0);
        const std::unique_ptr<ZStream> content = m_package.OpenItem(m_item);
        const int64_t pieceSize = std::clamp<int64_t>(content->GetSize(), 1, MaxPiece);
        const auto piece = std::make_unique_for_overwrite<char[]>(size_t(pieceSize));
        platform::PreferLargePages(piece.get(), pieceSize);
        const bool hasDigest = bool(m_target.onWritten);
        ZMd5Stream digest;
        int64_t position = 0;
        while (const int64_t count = content->Read(piece.get(), pieceSize)) {
            m_file->WriteAt(position, piece.get(), count);
            if (hasDigest)
                digest.Write(piece.get(), count);
            position += count;
            m_target.onProgress(count);
        }
        if (hasDigest)
            m_digest = digest.GetDigestText();
        if (m_target.time)
            m_file->SetLastWrite(*m_target.time);
    }

    const ZPackage& m_package;
    const ZXmlItem& m_item;
    const Target m_target;
    std::unique_ptr<ZAtomicFileStream> m_file;
    ZString m_digest;
    std::exception_ptr m_failure;
};

ZUnpackingQueue::ZUnpackingQueue() = default;

// Nobody waits for what is still queued.
ZUnpackingQueue::~ZUnpackingQueue()
{
    m_pool.Stop();
}

void ZUnpackingQueue::Add(const ZPackage& package, const ZXmlItem& item, Target target)
{
    if (m_files.empty())
        m_pool.SetThreadCount();
    m_paths.insert(target.path);
    auto file = std::make_unique<File>(package, item, std::move(target));
    const int64_t bytes = file->GetWaitingBytes();
    while (m_files.size() >= MaxFiles || (!m_files.empty() && m_waitingBytes + bytes > ZFileReplacements::MaxBytes / 3))
        FinishOldest();
    m_waitingBytes += bytes;
    m_pool.AddTask(*m_files.emplace_back(std::move(file)));
}

void ZUnpackingQueue::FinishOldest()
{
    File& file = *m_files.front();
    file.Finish(m_waitingFiles);
    m_waitingBytes -= file.GetWaitingBytes();
    m_paths.erase(file.GetPath());
    m_files.pop_front();
}

void ZUnpackingQueue::Finish(const ZString& path)
{
    while (m_paths.contains(path))
        FinishOldest();
}

void ZUnpackingQueue::Finish()
{
    while (!m_files.empty())
        FinishOldest();
}

void ZUnpackingQueue::Commit()
{
    Finish();
    m_waitingFiles.Commit();
}

void ZUnpackingQueue::CommitFinished()
{
    m_pool.Stop();
    m_waitingFiles.Commit();
}
