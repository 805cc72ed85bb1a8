#include "data/package/unpacking.h"
#include "data/file/file.h"
#include "data/package/package.h"
#include "data/stream/md5.h"
#include "platform/memory.h"
#include <algorithm>

// The content is written in pieces of this size. Most files are smaller, and read at once.
static constexpr int64_t MaxPiece = 16 << 20;

ZUnpacking::ZUnpacking(const ZPackage& package, const ZXmlItem& item, Target target)
    : m_package(package)
    , m_item(item)
    , m_target(std::move(target))
{
}

ZUnpacking::~ZUnpacking()
{
    Cancel();
    WaitUntilIdle();
}

void ZUnpacking::Finish(ZFileReplacements& replacements)
{
    WaitUntilIdle();
    if (m_failure)
        std::rethrow_exception(m_failure);
    if (m_target.waitsForDisk)
        replacements.Add(std::move(m_file));
    else
        m_file->Commit(ZDurability::System);
}

void ZUnpacking::Open()
{
    ZFile::CreatePath(GetDirectory(m_target.path));
    m_file = std::make_unique<ZAtomicFileStream>(m_target.path);
}

void ZUnpacking::Run()
{
    m_failure = nullptr;
    try {
        if (!IsOpened())
            Open();
        Unpack();
    } catch (...) {
        m_failure = std::current_exception();
    }
}

void ZUnpacking::Unpack()
{
    m_target.onProgress(0);
    const std::unique_ptr<ZStream> content = m_package.OpenItem(m_item);
    const int64_t pieceSize = std::clamp<int64_t>(content->GetSize(), 1, MaxPiece);
    const auto piece = std::make_unique_for_overwrite<char[]>(size_t(pieceSize));
    platform::PreferLargePages(piece.get(), pieceSize);
    ZMd5Stream digest;
    int64_t position = 0;
    while (const int64_t count = content->Read(piece.get(), pieceSize)) {
        m_file->WriteAt(position, piece.get(), count);
        if (m_target.hasDigest)
            digest.Write(piece.get(), count);
        position += count;
        m_target.onProgress(count);
    }
    if (m_target.hasDigest)
        m_digest = digest.GetDigestText();
    if (m_target.hasLabel)
        m_file->SetLabel(m_digest);
    if (m_target.time)
        m_file->SetLastWrite(*m_target.time);
}
