#pragma once
#include "data/stream/stream.h"
#include <memory>
#include <span>

enum class ZCompression {
    // What is written arrives compressed in the stream below. Finish() must follow the last write.
    Compress,
    // What is read was compressed in the stream below, from its current position on.
    Decompress,
};

class ZCompressionEngine;

// What the compressing streams have in common.
class ZCompressedStream : public ZStream {
public:
    ~ZCompressedStream() override;

    // Writes what is still held back. Without it the compressed data stays incomplete.
    void Finish();

    void Write(const void* bytes, int64_t count) override;
    // Damaged or cut data throws; its checksum is tested when the end is read.
    int64_t Read(void* buffer, int64_t count) override;
    // Only when reading: forwards, and a zlib stream also backwards, by decompressing from its start again.
    void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Start) override;
    // Counts uncompressed bytes.
    int64_t GetPosition() override { return m_position; }
    bool IsEnd() override { return m_isEnd; }
    void Flush() override { m_other.Flush(); }
    ZStream& GetSubStream() override { return m_other; }

protected:
    ZCompressedStream(ZStream& other, std::unique_ptr<ZCompressionEngine> engine, bool canRewind, bool scramble);

private:
    void Run(const uint8_t* bytes, int64_t count, bool finish);

    ZStream& m_other;
    std::unique_ptr<ZCompressionEngine> m_engine;
    // Compressed bytes on their way; when reading, those from m_input on are still to be used.
    std::unique_ptr<uint8_t[]> m_buffer;
    const uint8_t* m_input = nullptr;
    int64_t m_inputSize = 0;
    int64_t m_position = 0;
    // Where the compressed data begins, or -1.
    int64_t m_otherStart = -1;
    bool m_isEnd = false;
    bool m_scramble;
    uint8_t m_scrambleKey;
};

// Quality 100 compresses best, 11 is quickest, 10 and less only stores. What was written with scrambling is read with
// it.
class ZZlibStream : public ZCompressedStream {
public:
    ZZlibStream(ZStream& other, ZCompression direction, int32_t quality = 100, bool scramble = false);
};

// Quality 100 compresses best, 11 needs the least memory.
class ZBzip2Stream : public ZCompressedStream {
public:
    ZBzip2Stream(ZStream& other, ZCompression direction, int32_t quality = 100);
};

// Inflates a whole zlib stream in about half the time that a ZZlibStream takes. More bytes may follow it. False when it
// is damaged, incomplete, or not exactly as long as the content: reading it through a stream tells what is wrong.
bool InflateAtOnce(std::span<const uint8_t> stored, std::span<uint8_t> content);
