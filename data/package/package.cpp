#include "data/package/package.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/package/unpacking.h"
#include "data/stream/compressed_stream.h"
#include "data/stream/md5.h"
#include "data/stream/memory_stream.h"
#include "data/stream/parallel_zlib.h"
#include "data/stream/scramble.h"
#include "foundation/text/format.h"
#include "platform/memory.h"
#include <algorithm>
#include <mutex>

// A package file: the items' blocks, the index, then a trailer that is read first. A compressed block ends where its
// compressed data ends; the index knows only its beginning and the size of the content.

namespace {

struct [[gnu::packed]] Trailer {
    // The digest of the index before its second compression.
    ZMd5Digest digest;
    int64_t indexSize;
    int32_t flags;
};
static_assert(sizeof(Trailer) == 28);

constexpr int64_t MaxIndexSize = 2'097'152;
// For what is inflated into memory.
constexpr int64_t MaxInflatedSize = int64_t(512) << 20;

ZMd5Digest DigestOf(const ZMemoryStream& bytes)
{
    ZMd5Stream md5;
    md5.Write(bytes.GetData(), bytes.GetBytes().size());
    return md5.GetDigest();
}

void CheckIndexSize(uint64_t size)
{
    if (size > MaxIndexSize)
        throw ZException(ZFormat("Invalid large resource library format (incorrect definition size {0}).", size));
}

std::unique_ptr<ZCompressedStream> MakeCompressor(ZStream& stream, ZCompression direction, int32_t flags)
{
    if (flags & ZPackage_Bzip2)
        return std::make_unique<ZBzip2Stream>(stream, direction);
    return std::make_unique<ZZlibStream>(stream, direction, 100, flags & ZPackage_Scrambled);
}

void CheckNames(const ZXmlItem& index)
{
    const ZXmlKey keys[] = {"path", "name"};
    for (const ZXmlItem& item : index.Tree())
        for (const ZXmlKey& key : keys)
            CheckPackedName(item.GetAttributeText(key));
}

using ReadAtFunction = std::function<int64_t(int64_t position, void* buffer, int64_t count)>;

// Reads a package from a position on, beside other readers.
class BlockStream : public ZStream {
public:
    BlockStream(const ReadAtFunction& readAt, int64_t position)
        : m_readAt(readAt)
        , m_position(position)
    {
    }

    int64_t Read(void* buffer, int64_t count) override
    {
        const int64_t delivered = m_readAt(m_position, buffer, count);
        m_position += delivered;
        return delivered;
    }
    void Seek(int64_t position, ZSeekOrigin) override { m_position = position; }
    int64_t GetPosition() override { return m_position; }

private:
    const ReadAtFunction& m_readAt;
    int64_t m_position;
};

// The content of one item.
class ItemStream : public ZStream {
public:
    // The block ends before "end", or seems to.
    ItemStream(const ReadAtFunction& readAt, int64_t start, int64_t end, int64_t size, int32_t flags)
        : m_readAt(readAt)
        , m_start(start)
        , m_end(end)
        , m_size(size)
        , m_flags(flags)
        , m_block(readAt, start)
    {
    }

    int64_t Read(void* buffer, int64_t count) override
    {
        count = std::min(count, m_size - m_position);
        if (count == 0 && m_size > 0)
            return 0;
        if (m_flags & ZPackage_Compressed) {
            if (count == m_size && ReadAtOnce(buffer)) {
                m_position = m_size;
                return m_size;
            }
            OpenInflated();
            m_inflated->ReadExactly(buffer, count);
            // Only the end of the compressed data tells whether all of it was right.
            uint8_t surplus;
            if (m_position + count == m_size && m_inflated->Read(&surplus, 1))
                throw ZException("A package block is longer than its content.", ZErrorCode::CorruptContent);
        } else {
            m_block.ReadExactly(buffer, count);
        }
        m_position += count;
        return count;
    }

    void Seek(int64_t offset, ZSeekOrigin origin) override
    {
        if (origin != ZSeekOrigin::Start)
            offset += origin == ZSeekOrigin::Current ? m_position : m_size;
        m_position = std::clamp<int64_t>(offset, 0, m_size);
        if (m_flags & ZPackage_Compressed) {
            OpenInflated();
            m_inflated->Seek(m_position);
        } else {
            m_block.Seek(m_start + m_position, ZSeekOrigin::Start);
        }
    }

    int64_t GetPosition() override { return m_position; }
    int64_t GetSize() override { return m_size; }
    bool IsEnd() override { return m_position >= m_size; }

private:
    void OpenInflated()
    {
        if (!m_inflated)
            m_inflated = MakeCompressor(m_block, ZCompression::Decompress, m_flags);
    }

    // The quick way, for all of a sound zlib block. False leaves the rest to the stream.
    bool ReadAtOnce(void* content)
    {
        if (m_flags & ZPackage_Bzip2)
            return false;
        // What can't be compressed grows by less.
        const int64_t maxLength = std::min(m_end - m_start, m_size + m_size / 1000 + 100);
        const auto block = std::make_unique_for_overwrite<uint8_t[]>(size_t(maxLength));
        platform::PreferLargePages(block.get(), maxLength);
        const int64_t length = m_readAt(m_start, block.get(), maxLength);
        if (m_flags & ZPackage_Scrambled) {
            uint8_t key = ScrambleStart;
            ScrambleBytes(block.get(), length, key);
        }
        return InflateAtOnce({block.get(), size_t(length)}, {static_cast<uint8_t*>(content), size_t(m_size)});
    }

    const ReadAtFunction& m_readAt;
    const int64_t m_start;
    const int64_t m_end;
    const int64_t m_size;
    const int32_t m_flags;
    BlockStream m_block;
    std::unique_ptr<ZCompressedStream> m_inflated;
    int64_t m_position = 0;
};

ZString FullPath(const ZString& folder, const ZXmlItem& item)
{
    return JoinUntrustedPath(folder, item.GetAttribute("path").ToText());
}

// Puts a package's files into a folder.
class Extraction {
public:
    Extraction(const ZPackage& package, const ZExtractOptions& options, int64_t total)
        : m_package(package)
        , m_options(options)
        , m_total(total)
    {
    }
    // What has been finished stays, also when a later file fails.
    ~Extraction()
    {
        Attempt("ExtractPackage", [this] { m_queue.CommitFinished(); });
    }

    void Add(const ZXmlItem& item, const ZString& path)
    {
        const ZString relative = item.GetAttribute("path").ToText();
        m_queue.Finish(path);
        const bool exists = !IsGone(path);
        // What is merged stays the user's own file, so it is not recorded.
        if (exists && m_options.mergePresets && HasExtension(path, u"presets"))
            return Merge(item, path, relative);

        if (m_options.record) {
            m_options.record->AddSubItem("file").SetAttribute("path", relative);
            if (!ZFile::Exists(GetDirectory(path)))
                m_options.record->AddSubItem("dir").SetAttribute("path", GetDirectory(relative));
        }
        // Here: a folder gets its rights right after it has been made, before another thread makes one in it.
        ZFile::CreatePath(GetDirectory(path), m_options.rights);
        ZUnpackingQueue::Target target
            = {.path = path, .time = m_options.time, .waitsForDisk = exists, .rights = m_options.rights};
        target.onProgress = [this, relative](int64_t count) { ShowProgress(relative, count); };
        if (m_options.onWritten)
            target.onWritten = [this, &item](const ZString& digest) { m_options.onWritten(item, digest); };
        m_queue.Add(m_package, item, std::move(target));
    }

    // Gives the number of bytes written.
    int64_t Finish()
    {
        m_queue.Commit();
        return m_done;
    }

private:
    void Merge(const ZXmlItem& item, const ZString& path, const ZString& relative)
    {
        // The user may be asked, and what comes before is complete by then.
        m_queue.Finish();
        ShowProgress(relative, 0);
        const std::unique_ptr<ZStream> content = m_package.OpenItem(item);
        if (content->GetSize() > MaxInflatedSize)
            throw ZException(
                ZFormat("The presets for \"{0}\" are too large to be merged.", path), ZErrorCode::CorruptContent);
        ZMemoryStream presets;
        content->CopyTo(presets);
        presets.Seek(0);
        m_options.mergePresets(path, presets);
    }

    // On any thread.
    void ShowProgress(const ZString& path, int64_t count)
    {
        std::lock_guard lock(m_progressMutex);
        m_done += count;
        if (m_options.showStatus)
            m_options.showStatus(ZFormat("Extracting {0}", path));
        if (m_options.showProgress)
            m_options.showProgress(m_done, m_total);
    }

    const ZPackage& m_package;
    const ZExtractOptions& m_options;
    const int64_t m_total;
    std::mutex m_progressMutex;
    int64_t m_done = 0;
    ZUnpackingQueue m_queue;
};

} // namespace

ZPackage::ZPackage()
    : m_file(std::make_unique<ZFileStream>())
{
}
ZPackage::~ZPackage() = default;

void ZPackage::Open(const ZString& path)
{
    m_file->Open(path);
    LoadIndex(*m_file);
    m_readAt
        = [this](int64_t position, void* buffer, int64_t count) { return m_file->ReadAt(position, buffer, count); };
}

void ZPackage::LoadIndex(ZStream& stream)
{
    m_readAt = [&stream, mutex = std::make_shared<std::mutex>()](int64_t position, void* buffer, int64_t count) {
        std::lock_guard lock(*mutex);
        stream.Seek(position);
        return stream.Read(buffer, count);
    };
    m_size = stream.GetSize();
    const int64_t indexEnd = m_size - int64_t(sizeof(Trailer));
    if (indexEnd < 0)
        ThrowReadError();
    Trailer trailer;
    stream.Seek(indexEnd);
    stream.ReadExactly(&trailer, sizeof trailer);
    CheckIndexSize(trailer.indexSize);
    if (trailer.indexSize > indexEnd)
        ThrowReadError();

    ZMemoryStream index;
    stream.Seek(indexEnd - trailer.indexSize);
    stream.CopyTo(index, trailer.indexSize);
    index.Seek(0);
    ZMemoryStream unpacked;
    if (trailer.flags & ZPackage_PackedIndex) {
        const auto unpacker = MakeCompressor(index, ZCompression::Decompress, trailer.flags);
        if (unpacker->CopyTo(unpacked, MaxInflatedSize + 1) > MaxInflatedSize)
            throw ZException("Resource library file is corrupt.");
        unpacked.Seek(0);
    }
    ZMemoryStream& encoded = trailer.flags & ZPackage_PackedIndex ? unpacked : index;
    if (DigestOf(encoded) != trailer.digest)
        throw ZException("Resource library file is corrupt.");
    LoadChecked(encoded);
    m_packageFlags = trailer.flags;
    m_blockEnds = {indexEnd - trailer.indexSize};
    for (const ZXmlItem& item : Tree())
        if (const ZVariant* start = item.FindAttribute("filestart"))
            m_blockEnds.push_back(start->ToInt64());
    std::ranges::sort(m_blockEnds);
}

bool ZPackage::BelongsToOthers() const
{
    return m_file->BelongsToOthers();
}

std::unique_ptr<ZStream> ZPackage::OpenItem(const ZXmlItem& item) const
{
    const int64_t start = item.GetAttribute("filestart").ToInt64();
    const int64_t size = item.GetAttribute("filesize").ToInt64();
    if (start < 0 || start > m_size || size < 0 || (!(m_packageFlags & ZPackage_Compressed) && size > m_size - start))
        ThrowReadError();
    // The blocks lie one after the other.
    const auto end = std::ranges::upper_bound(m_blockEnds, start);
    return std::make_unique<ItemStream>(
        m_readAt, start, end == m_blockEnds.end() ? m_size : *end, size, m_packageFlags);
}

ZPackageSource MakeFileSource(const ZString& folder)
{
    return [folder](const ZXmlItem& item) -> std::unique_ptr<ZStream> {
        if (!item.GetParent() || !EqualNoCaseFolded(item.GetName(), u"file"))
            return nullptr;
        auto* sourcePath = item.FindAttribute("srcpath");
        const ZString path = (sourcePath ? *sourcePath : item.GetAttribute("path")).ToText();
        return std::make_unique<ZFileStream>(ZFile::CombinePath(folder, path));
    };
}

void CheckPackedName(const ZString& name)
{
    if (ZString::FromUtf8(name.ToUtf8()) != name)
        throw ZException(ZFormat("The name \"{0}\" is not valid UTF-8, so it can't be packed.", name));
}

void WritePackage(ZXmlItem& index, ZStream& output, const ZPackageSource& source, ZThreadPool& pool, int32_t flags)
{
    CheckNames(index);
    const int64_t packageStart = output.GetPosition();
    auto setBlock = [packageStart](ZXmlItem& item, int64_t start, int64_t size) {
        item.SetAttribute("filestart", start - packageStart);
        item.SetAttribute("filesize", size);
    };

    if ((flags & (ZPackage_Compressed | ZPackage_Bzip2 | ZPackage_SingleThread)) == ZPackage_Compressed) {
        ZParallelZlib compressor(output, pool, flags & ZPackage_Scrambled);
        for (ZXmlItem& item : index.Tree())
            if (auto content = source(item))
                compressor.Add(*content, [&](int64_t start, int64_t size) { setBlock(item, start, size); });
        compressor.Finish();
    } else {
        for (ZXmlItem& item : index.Tree()) {
            auto content = source(item);
            if (!content)
                continue;
            const int64_t start = output.GetPosition();
            int64_t size;
            if (flags & ZPackage_Compressed) {
                const auto compressor = MakeCompressor(output, ZCompression::Compress, flags);
                size = content->CopyTo(*compressor);
                compressor->Finish();
            } else {
                size = content->CopyTo(output);
            }
            setBlock(item, start, size);
        }
    }

    ZMemoryStream encoded;
    index.SaveZbx(encoded, true);
    encoded.Seek(0);
    ZMemoryStream packed;
    if (flags & ZPackage_PackedIndex) {
        const auto packer = MakeCompressor(packed, ZCompression::Compress, flags);
        encoded.CopyTo(*packer);
        packer->Finish();
    }
    const std::string_view stored = flags & ZPackage_PackedIndex ? packed.GetBytes() : encoded.GetBytes();
    // No reader would open it.
    CheckIndexSize(stored.size());
    output.Write(stored.data(), stored.size());
    const Trailer trailer{DigestOf(encoded), int64_t(stored.size()), flags};
    output.Write(&trailer, sizeof trailer);
}

void AddPathItem(const ZString& path, ZXmlItem& parent)
{
    parent.AddSubItem(ZFile::IsFolder(path) ? "dir" : "file").SetAttribute("path", path);
}

void AddPathItems(const ZStringArray& paths, ZXmlItem& parent)
{
    for (const ZString& path : paths)
        AddPathItem(path, parent);
}

void ExtractPackage(const ZPackage& package, const ZString& folder, const ZExtractOptions& options)
{
    const ZXmlItem& index = options.index ? *options.index : package;
    // Unsigned: a forged size may be anything.
    uint64_t total = 0;
    for (const ZXmlItem& item : index.SubItems("file"))
        total += item.GetAttributeInt64("filesize");
    // One name that isn't allowed, and nothing is written.
    for (const char* kind : {"dir", "file"})
        for (const ZXmlItem& item : index.SubItems(kind))
            FullPath(folder, item);

    ZFile::CreatePath(folder, options.rights);
    for (const ZXmlItem& item : index.SubItems("dir")) {
        ZFile::CreatePath(FullPath(folder, item), options.rights);
        if (options.record)
            options.record->AddSubItem("dir").SetAttribute("path", item.GetAttribute("path"));
    }

    Extraction extraction(package, options, int64_t(total));
    int32_t files = 0;
    for (const ZXmlItem& item : index.SubItems("file")) {
        extraction.Add(item, FullPath(folder, item));
        ++files;
    }
    const int64_t bytes = extraction.Finish();
    ZFile::SyncToDisk(folder);

    for (ZXmlItem* record = options.record; record; record = record->GetParent()) {
        record->SetAttribute("size", record->GetAttributeInt64("size") + bytes);
        record->SetAttribute("count", record->GetAttributeInt("count") + files);
    }
}
