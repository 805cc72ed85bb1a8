#pragma once
#include "data/stream.h"
#include <memory>

enum class ZCompression {
    // What is written arrives compressed in the stream below. Finish() must follow the last write.
    Compress,
    // What is read was compressed in the stream below, from its current position on.
    Decompress,
};

// A compression method at work, one piece after the other.
class ZCompressionEngine {
public:
    struct Piece {
        const uint8_t* input;
        int64_t inputSize;
        uint8_t* output;
        int64_t outputSize;
    };
    enum class Result { Continue, End, Failed };

    virtual ~ZCompressionEngine() = default;
    // Works until the input is used up or the output is full, and moves the piece's pointers on.
    virtual Result Run(Piece& piece, bool finish) = 0;
};

// What the compressing streams have in common.
class ZCompressedStream : public ZStream {
public:
    // Writes what is still held back. Without it the compressed data stays incomplete.
    void Finish();

    void Write(const void* bytes, int64_t count) override;
    // Damaged or cut data throws.
    int64_t Read(void* buffer, int64_t count) override;
    // Skips forward, or begins again from the start of the compressed data.
    void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Start) override;
    // Counts uncompressed bytes.
    int64_t GetPosition() override { return m_position; }
    bool IsEnd() override { return m_ended; }
    void Flush() override { m_other.Flush(); }

protected:
    ZCompressedStream(ZStream& other, ZCompression direction, bool scramble);

private:
    virtual std::unique_ptr<ZCompressionEngine> MakeEngine() const = 0;
    ZCompressionEngine& GetEngine();
    void RunAndWrite(const uint8_t* bytes, int64_t count, bool finish);

    ZStream& m_other;
    ZCompression m_direction;
    bool m_scramble;
    uint8_t m_scrambleKey;
    bool m_ended = false;
    std::unique_ptr<ZCompressionEngine> m_engine;
    std::unique_ptr<uint8_t[]> m_buffer;
    int64_t m_inputStart = 0;
    int64_t m_inputEnd = 0;
    int64_t m_position = 0;
    int64_t m_otherStart = -1;
};

// Quality 100 compresses best, 11 fastest, 10 and less stores. Scrambled data is read back only by a scrambling stream.
class ZZlibStream : public ZCompressedStream {
public:
    ZZlibStream(ZStream& other, ZCompression direction, int32_t quality = 100, bool scramble = false)
        : ZCompressedStream(other, direction, scramble), m_quality(quality) { }

private:
    std::unique_ptr<ZCompressionEngine> MakeEngine() const override;

    int32_t m_quality;
};

class ZBzip2Stream : public ZCompressedStream {
public:
    ZBzip2Stream(ZStream& other, ZCompression direction, int32_t quality = 100)
        : ZCompressedStream(other, direction, false), m_quality(quality) { }

private:
    std::unique_ptr<ZCompressionEngine> MakeEngine() const override;

    int32_t m_quality;
};
