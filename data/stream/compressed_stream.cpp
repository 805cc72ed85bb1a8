#include "data/stream/compressed_stream.h"
#include "data/stream/scramble.h"
#include <algorithm>
#include <bzlib.h>
#include <libdeflate.h>
#include <zlib.h>

// A compression method at work in one direction.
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
    virtual void Restart() = 0;
    // Works until the input is used up or the output is full, and moves the piece on. With finish no input follows.
    virtual Result Run(Piece& piece, bool finish) = 0;

protected:
    // The libraries count in 32 bits: larger pieces go through in several rounds.
    template <class State, class Call> static int RunState(State& state, Piece& piece, Call&& call)
    {
        constexpr int64_t largest = 1 << 30;
        const auto inputSize = unsigned(std::min(piece.inputSize, largest));
        const auto outputSize = unsigned(std::min(piece.outputSize, largest));
        state.next_in = reinterpret_cast<decltype(state.next_in)>(const_cast<uint8_t*>(piece.input));
        state.avail_in = inputSize;
        state.next_out = reinterpret_cast<decltype(state.next_out)>(piece.output);
        state.avail_out = outputSize;
        const int result = call(piece.inputSize == inputSize);
        piece.input += inputSize - state.avail_in;
        piece.inputSize -= inputSize - state.avail_in;
        piece.output += outputSize - state.avail_out;
        piece.outputSize -= outputSize - state.avail_out;
        return result;
    }
};

namespace {

constexpr int64_t BufferSize = 16384;

int LevelOf(int32_t quality)
{
    return std::clamp((quality - 1) / 10, 0, 9);
}

void CheckStart(bool started, ZCompression direction)
{
    if (!started)
        throw ZException(
            direction == ZCompression::Compress ? "Could not initialize deflating." : "Could not initialize inflating.",
            ZErrorCode::CannotOpen);
}

class ZlibEngine : public ZCompressionEngine {
public:
    ZlibEngine(ZCompression direction, int32_t quality)
        : m_direction(direction)
    {
        const bool compress = direction == ZCompression::Compress;
        CheckStart((compress ? deflateInit(&m_state, LevelOf(quality)) : inflateInit(&m_state)) == Z_OK, direction);
    }
    ~ZlibEngine() override
    {
        if (m_direction == ZCompression::Compress)
            deflateEnd(&m_state);
        else
            inflateEnd(&m_state);
    }

    void Restart() override { inflateReset(&m_state); }

    Result Run(Piece& piece, bool finish) override
    {
        const int result = RunState(m_state, piece, [&](bool isAllInput) {
            if (m_direction == ZCompression::Decompress)
                return inflate(&m_state, Z_SYNC_FLUSH);
            return deflate(&m_state, finish && isAllInput ? Z_FINISH : Z_NO_FLUSH);
        });
        // A buffer error only says that there was nothing to do.
        return result == Z_STREAM_END                 ? Result::End
            : result == Z_OK || result == Z_BUF_ERROR ? Result::Continue
                                                      : Result::Failed;
    }

private:
    ZCompression m_direction;
    z_stream m_state = {};
};

class Bzip2Engine : public ZCompressionEngine {
public:
    Bzip2Engine(ZCompression direction, int32_t quality)
        : m_direction(direction)
        , m_quality(quality)
    {
        Start();
    }
    ~Bzip2Engine() override { Stop(); }

    void Restart() override
    {
        Stop();
        Start();
    }

    Result Run(Piece& piece, bool finish) override
    {
        const int result = RunState(m_state, piece, [&](bool isAllInput) {
            if (m_direction == ZCompression::Decompress)
                return BZ2_bzDecompress(&m_state);
            return BZ2_bzCompress(&m_state, finish && isAllInput ? BZ_FINISH : BZ_RUN);
        });
        return result == BZ_STREAM_END ? Result::End : result >= 0 ? Result::Continue : Result::Failed;
    }

private:
    void Start()
    {
        m_state = {};
        CheckStart((m_direction == ZCompression::Compress ? BZ2_bzCompressInit(&m_state, LevelOf(m_quality), 0, 30)
                                                          : BZ2_bzDecompressInit(&m_state, 0, 0))
                == BZ_OK,
            m_direction);
    }
    void Stop()
    {
        if (m_direction == ZCompression::Compress)
            BZ2_bzCompressEnd(&m_state);
        else
            BZ2_bzDecompressEnd(&m_state);
    }

    ZCompression m_direction;
    int32_t m_quality;
    bz_stream m_state;
};

[[noreturn]] void ThrowInvalidContent(ZErrorCode code)
{
    throw ZException("Source compressed stream has invalid content.", code);
}

}

ZCompressedStream::ZCompressedStream(
    ZStream& other, std::unique_ptr<ZCompressionEngine> engine, bool canRewind, bool scramble)
    : m_other(other)
    , m_engine(std::move(engine))
    , m_buffer(std::make_unique_for_overwrite<uint8_t[]>(BufferSize))
    , m_scramble(scramble)
    , m_scrambleKey(ScrambleStart)
{
    // Not every source knows its position, and few readers go back.
    if (canRewind)
        Attempt("ZCompressedStream", [&] { m_otherStart = other.GetPosition(); });
}

ZCompressedStream::~ZCompressedStream() = default;

void ZCompressedStream::Run(const uint8_t* bytes, int64_t count, bool finish)
{
    ZCompressionEngine::Piece piece = {bytes, count, nullptr, 0};
    bool isDone = false;
    while (!isDone) {
        piece.output = m_buffer.get();
        piece.outputSize = BufferSize;
        const auto result = m_engine->Run(piece, finish);
        if (result == ZCompressionEngine::Result::Failed)
            throw ZException("Data could not be compressed.", ZErrorCode::CorruptContent);
        const int64_t produced = piece.output - m_buffer.get();
        if (m_scramble)
            ScrambleBytes(m_buffer.get(), produced, m_scrambleKey);
        if (produced)
            m_other.Write(m_buffer.get(), produced);
        isDone = finish ? result == ZCompressionEngine::Result::End : piece.inputSize == 0;
    }
}

void ZCompressedStream::Write(const void* bytes, int64_t count)
{
    if (count <= 0)
        return;
    Run(static_cast<const uint8_t*>(bytes), count, false);
    m_position += count;
}

void ZCompressedStream::Finish()
{
    if (!m_isEnd)
        Run(nullptr, 0, true);
    m_isEnd = true;
}

int64_t ZCompressedStream::Read(void* buffer, int64_t count)
{
    if (count <= 0 || m_isEnd)
        return 0;
    ZCompressionEngine::Piece piece = {m_input, m_inputSize, static_cast<uint8_t*>(buffer), count};
    while (piece.outputSize && !m_isEnd) {
        if (!piece.inputSize) {
            piece.input = m_buffer.get();
            piece.inputSize = m_other.Read(m_buffer.get(), BufferSize);
            if (!piece.inputSize)
                ThrowInvalidContent(ZErrorCode::General);
            if (m_scramble)
                ScrambleBytes(m_buffer.get(), piece.inputSize, m_scrambleKey);
        }
        const auto result = m_engine->Run(piece, false);
        if (result == ZCompressionEngine::Result::Failed)
            ThrowInvalidContent(ZErrorCode::CorruptContent);
        m_isEnd = result == ZCompressionEngine::Result::End;
    }
    m_input = piece.input;
    m_inputSize = piece.inputSize;
    const int64_t delivered = count - piece.outputSize;
    m_position += delivered;
    return delivered;
}

void ZCompressedStream::Seek(int64_t offset, ZSeekOrigin origin)
{
    const int64_t target = origin == ZSeekOrigin::Current ? m_position + offset : offset;
    if (origin != ZSeekOrigin::End && target < m_position && m_otherStart >= 0) {
        m_other.Seek(m_otherStart);
        m_engine->Restart();
        m_inputSize = m_position = 0;
        m_isEnd = false;
        m_scrambleKey = ScrambleStart;
        ZStream::Seek(target);
    } else {
        ZStream::Seek(offset, origin);
    }
}

ZZlibStream::ZZlibStream(ZStream& other, ZCompression direction, int32_t quality, bool scramble)
    : ZCompressedStream(
          other, std::make_unique<ZlibEngine>(direction, quality), direction == ZCompression::Decompress, scramble)
{
}

ZBzip2Stream::ZBzip2Stream(ZStream& other, ZCompression direction, int32_t quality)
    : ZCompressedStream(other, std::make_unique<Bzip2Engine>(direction, quality), false, false)
{
}

bool InflateAtOnce(std::span<const uint8_t> stored, std::span<uint8_t> content)
{
    const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
        libdeflate_alloc_decompressor(), &libdeflate_free_decompressor);
    size_t storedSize;
    return decompressor
        && libdeflate_zlib_decompress_ex(
               decompressor.get(), stored.data(), stored.size(), content.data(), content.size(), &storedSize, nullptr)
        == LIBDEFLATE_SUCCESS;
}
