/*
 * Reads the headers of chunked audio files and steps from chunk to chunk by position, so callers
 * may move the stream in between. The size that a chunk states is kept as it is and limited to the
 * stream only by GetSize. That lets SettleSoundSize tell an unknown size from a file that was cut
 * short.
 */
#include "audio/files/chunks.h"
#include "audio/files/readers.h"
#include <algorithm>

namespace {

constexpr int32_t FileHeaderSize = 12;
constexpr int32_t ChunkHeaderSize = 8;

// What programs write into a pipe for "unknown": about the greatest signed or unsigned number, often rounded down.
bool IsPlaceholder(uint64_t size)
{
    return (size >= 0x7EFF0000 && size <= 0x80000000) || (size >= 0xFFFF0000 && size <= UINT32_MAX)
        || size == UINT64_MAX;
}

} // namespace

// The bytes are declared before the size, so they are zeroed before this read fills them; in the
// other order the zeros would wipe out what was read.
ZFileHeader::ZFileHeader(ZStream& stream, int64_t size, std::endian order)
    : m_size(int32_t(stream.Read(m_bytes, std::min<int64_t>(size, MaxSize))))
    , m_order(order)
{
}

uint64_t ZFileHeader::Get(int32_t offset, int32_t size) const
{
    uint64_t value = 0;
    for (int32_t i = 0; i < size; ++i)
        value = value << 8 | uint8_t(m_bytes[offset + (m_order == std::endian::big ? i : size - 1 - i)]);
    return value;
}

ZChunkWalker::ZChunkWalker(ZStream& stream, std::endian order)
    : m_stream(stream)
    , m_order(order)
    , m_file(stream, FileHeaderSize, order)
    , m_start(stream.GetPosition())
    , m_end(stream.GetSize())
{
}

bool ZChunkWalker::IsFile(std::string_view container, std::string_view form) const
{
    return m_file.GetTag(0) == container && m_file.GetTag(8) == form;
}

bool ZChunkWalker::Next()
{
    // A chunk of odd size is followed by a filler.
    const int64_t next = m_start + GetSize() + GetSize() % 2;
    if (m_end - next < ChunkHeaderSize)
        return false;
    m_stream.Seek(next);
    const ZFileHeader header(m_stream, ChunkHeaderSize, m_order);
    m_tag = header.GetTag(0);
    m_statedSize = header.Get<uint32_t>(4);
    m_start = next + ChunkHeaderSize;
    return true;
}

ZFileHeader ZChunkWalker::ReadHeader()
{
    m_stream.Seek(m_start);
    return {m_stream, GetSize(), m_order};
}

void ZChunkWalker::SettleSoundSize(uint32_t headerSize)
{
    const auto rest = uint64_t(m_end - m_start);
    // The file's own size doesn't count the 8 bytes of its tag and of the size itself.
    const bool isFileWhole = int64_t(m_file.Get<uint32_t>(4)) + ChunkHeaderSize == m_end;
    // A size too small for any sound may be true: if a plausible chunk follows, the sound is
    // really empty. A huge one counts as unknown only when the file's own size doesn't match its
    // length.
    const bool isUnknown
        = m_statedSize <= headerSize ? !IsChunkAt(m_start + GetSize()) : IsPlaceholder(m_statedSize) && !isFileWhole;
    if (isUnknown)
        m_statedSize = rest;
    else if (m_statedSize > rest && !isFileWhole)
        ThrowCutShort();
}

bool ZChunkWalker::IsChunkAt(int64_t position)
{
    // This moves the stream, so the content must be sought again afterwards, as ReadHeader does.
    // Past the end the tag reads as zeros, which are not printable, so no chunk is found there.
    m_stream.Seek(position);
    const ZFileHeader header(m_stream, ChunkHeaderSize, m_order);
    return std::ranges::all_of(header.GetTag(0), [](char letter) { return letter >= ' ' && letter <= '~'; })
        && header.Get<uint32_t>(4) <= m_end - position - ChunkHeaderSize;
}
