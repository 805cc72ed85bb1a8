#pragma once
#include "data/stream/stream.h"
#include <bit>

// The first bytes of a file or a chunk. Bytes that the stream lacks read as 0.
class ZFileHeader {
public:
    static constexpr int32_t MaxSize = 40;

    ZFileHeader(ZStream& stream, int64_t size, std::endian order);

    int32_t GetSize() const { return m_size; }
    std::string_view GetTag(int32_t offset) const { return {m_bytes + offset, 4}; }
    template <class Unsigned> Unsigned Get(int32_t offset) const { return Unsigned(Get(offset, sizeof(Unsigned))); }

private:
    uint64_t Get(int32_t offset, int32_t size) const;

    char m_bytes[MaxSize] = {};
    int32_t m_size;
    std::endian m_order;
};

// Steps through the chunks of a WAV or AIFF file.
class ZChunkWalker {
public:
    // Reads the file's header, where the stream must stand.
    ZChunkWalker(ZStream& stream, std::endian order);

    // Such as "RIFF" and "WAVE".
    bool IsFile(std::string_view container, std::string_view form) const;

    // Puts the stream at the content of the next chunk. False when there is none.
    bool Next();

    bool Is(std::string_view tag) const { return m_tag == tag; }
    int64_t GetStart() const { return m_start; }
    // As the chunk states it, but never beyond the end of the stream.
    int64_t GetSize() const { return int64_t(std::min(m_statedSize, uint64_t(m_end - m_start))); }
    uint64_t GetStatedSize() const { return m_statedSize; }
    void SetStatedSize(uint64_t size) { m_statedSize = size; }
    ZFileHeader ReadHeader();

    // For the chunk with the sound, whose frames follow a header of the given size. A writer that couldn't go back to
    // its header has left the size empty or huge: the chunk then reaches to the end of the file. Otherwise a size
    // beyond the end throws, unless the file is as long as its own header says.
    void SettleSoundSize(uint32_t headerSize);

private:
    bool IsChunkAt(int64_t position);

    ZStream& m_stream;
    std::endian m_order;
    ZFileHeader m_file;
    int64_t m_start;
    int64_t m_end;
    uint64_t m_statedSize = 0;
    std::string m_tag;
};
