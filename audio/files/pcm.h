#pragma once
#include "audio/files/readers.h"
#include <bit>

// What the uncompressed formats share.

struct ZPcmEncoding {
    enum class Kind { Signed, Unsigned, Float };

    Kind kind = Kind::Signed;
    // Bytes of a value. Integers with fewer bits use the upper ones.
    int32_t size = 0;
    std::endian order = std::endian::little;
};

// Appends the whole frames that the next byteCount bytes of the stream hold, their channels interleaved. Throws for an
// encoding that doesn't exist.
void ReadPcmFrames(ZStream& stream, int64_t byteCount, ZPcmEncoding encoding, ZAudioSample& sample);

// The first bytes of a file or a chunk. What the stream doesn't have of them is 0.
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

// Steps through the chunks of a WAV or AIFF file, from the stream's position to its end.
class ZChunkWalker {
public:
    ZChunkWalker(ZStream& stream, std::endian order);

    // Puts the stream at the content of the next chunk. False when there is none.
    bool Next();

    bool Is(std::string_view tag) const { return m_tag == tag; }
    int64_t GetStart() const { return m_start; }
    // As the chunk states it, but never beyond the end of the stream.
    int64_t GetSize() const { return int64_t(std::min(m_statedSize, uint64_t(m_end - m_start))); }
    uint64_t GetStatedSize() const { return m_statedSize; }
    void SetStatedSize(uint64_t size) { m_statedSize = size; }
    ZFileHeader ReadHeader() { return {m_stream, GetSize(), m_order}; }

private:
    ZStream& m_stream;
    std::endian m_order;
    int64_t m_start;
    int64_t m_end;
    uint64_t m_statedSize = 0;
    std::string m_tag;
};
