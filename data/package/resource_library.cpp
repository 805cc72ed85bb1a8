#include "data/package/resource_library.h"
#include "data/file/file_stream.h"
#include "data/stream/compressed_stream.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"

namespace {

struct Header {
    int32_t unused;
    int32_t indexSize;
    int32_t dataSize;
};

// Inflates a resource that lies in memory.
class CompressedResource : public ZStream {
public:
    CompressedResource(const uint8_t* bytes, int64_t size)
        : m_bytes(bytes, size)
        , m_inflated(m_bytes, ZCompression::Decompress)
    {
    }

    int64_t Read(void* buffer, int64_t count) override { return m_inflated.Read(buffer, count); }
    void Seek(int64_t offset, ZSeekOrigin origin) override { m_inflated.Seek(offset, origin); }
    int64_t GetPosition() override { return m_inflated.GetPosition(); }
    bool IsEnd() override { return m_inflated.IsEnd(); }

private:
    ZMemoryStream m_bytes;
    ZZlibStream m_inflated;
};

} // namespace

void ZResourceLibrary::LoadFromStream(ZStream& stream)
{
    Clear();
    Header header;
    stream.ReadExactly(&header, sizeof header);
    // Copied as they come, so that a forged size reserves nothing.
    ZMemoryStream index;
    if (header.indexSize < 0 || header.dataSize < 0 || stream.CopyTo(index, header.indexSize) != header.indexSize
        || stream.CopyTo(m_data, header.dataSize) != header.dataSize)
        ThrowReadError();
    LoadIndex(index.GetBytes());
}

void ZResourceLibrary::LoadFile(const ZString& path)
{
    ZFileStream file(path);
    LoadFromStream(file);
}

void ZResourceLibrary::LoadFromMemory(std::string_view bytes)
{
    Clear();
    Header header;
    if (bytes.size() < sizeof header)
        ThrowReadError();
    std::memcpy(&header, bytes.data(), sizeof header);
    bytes.remove_prefix(sizeof header);
    if (header.indexSize < 0 || header.dataSize < 0 || size_t(header.indexSize) > bytes.size()
        || size_t(header.dataSize) > bytes.size() - header.indexSize)
        ThrowReadError();
    m_data.Attach(bytes.data() + header.indexSize, header.dataSize);
    LoadIndex(bytes.substr(0, header.indexSize));
}

void ZResourceLibrary::LoadIndex(std::string_view index)
{
    ZMemoryStream stream(index.data(), index.size());
    LoadChecked(stream);
    for (const ZXmlItem& item : GetOrAddSubItem("resources").SubItems("resource")) {
        const Entry entry{item.GetAttribute("id").ToText(), item.GetAttribute("offset").ToInt(),
            item.GetAttribute("size").ToInt(), item.GetAttributeInt("compressed") != 0};
        if (entry.size < 0 || entry.offset < 0 || entry.offset > m_data.GetSize() - entry.size)
            throw ZException(
                ZFormat("The resource {0} lies outside of its library.", entry.id), ZErrorCode::CorruptContent);
        m_entries.push_back(entry);
    }
}

void ZResourceLibrary::SaveToStream(ZStream& stream) const
{
    ZMemoryStream index;
    SaveZbx(index, true);
    const std::string_view data = m_data.GetBytes();
    if (index.GetSize() > INT32_MAX || data.size() > INT32_MAX)
        throw ZException("The resource library is larger than its format allows.");
    const Header header{0, int32_t(index.GetSize()), int32_t(data.size())};
    stream.Write(&header, sizeof header);
    stream.Write(index.GetData(), index.GetSize());
    stream.Write(data.data(), data.size());
}

void ZResourceLibrary::Add(const ZString& id, std::string_view bytes, bool mayCompress)
{
    if (Contains(id))
        throw ZException(ZFormat("The resource library holds {0} already.", id));
    ZMemoryStream compressed;
    if (mayCompress) {
        ZZlibStream zlib(compressed, ZCompression::Compress);
        zlib.Write(bytes.data(), bytes.size());
        zlib.Finish();
    }
    const bool isCompressed = mayCompress && compressed.GetSize() < int64_t(bytes.size());

    const int64_t offset = m_data.GetSize();
    const int64_t size = isCompressed ? compressed.GetSize() : bytes.size();
    if (size > INT32_MAX - offset)
        throw ZException("The resource library is larger than its format allows.");
    m_data.Seek(0, ZSeekOrigin::End);
    m_data.Write(isCompressed ? compressed.GetData() : static_cast<const void*>(bytes.data()), size);
    m_entries.push_back({id, int32_t(offset), int32_t(size), isCompressed});

    ZXmlItem& item = GetOrAddSubItem("resources").AddSubItem("resource");
    item.SetAttribute("id", id);
    item.SetAttribute("offset", offset);
    item.SetAttribute("size", size);
    if (isCompressed)
        item.SetAttribute("compressed", 1);
}

void ZResourceLibrary::Clear()
{
    m_entries.clear();
    ZXmlItem::Clear();
    m_data.FreeBuffer();
}

const ZResourceLibrary::Entry* ZResourceLibrary::FindEntry(const ZString& id) const
{
    for (const Entry& entry : m_entries)
        if (EqualNoCaseFolded(entry.id, id))
            return &entry;
    return nullptr;
}

const ZResourceLibrary::Entry& ZResourceLibrary::GetEntry(const ZString& id) const
{
    if (auto* entry = FindEntry(id))
        return *entry;
    throw ZException(ZFormat("Cannot find requested resource ({0}).", id));
}

std::unique_ptr<ZStream> ZResourceLibrary::Open(const ZString& id) const
{
    const Entry& entry = GetEntry(id);
    const uint8_t* bytes = m_data.GetData() + entry.offset;
    if (entry.isCompressed)
        return std::make_unique<CompressedResource>(bytes, entry.size);
    return std::make_unique<ZMemoryStream>(bytes, entry.size);
}

std::string_view ZResourceLibrary::GetBytes(const ZString& id) const
{
    const Entry& entry = GetEntry(id);
    if (entry.isCompressed)
        throw ZException("Attempt to attach compressed resource using memory-stream.");
    return m_data.GetBytes().substr(entry.offset, entry.size);
}
