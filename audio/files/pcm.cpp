/*
 * Reads uncompressed audio of several integer and float encodings into the separate float channels
 * of a ZAudioSample. ReadPcmFrames picks a decoder for the kind, size and byte order once, then
 * reads the stream block by block. Mono is decoded straight into the sample; with more channels
 * the values pass through an interleaved buffer and are then spread over the channels.
 */
#include "audio/files/pcm.h"
#include "dsp/kernels/kernels.h"
#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

using Kind = ZPcmEncoding::Kind;
using SampleDecoder = void (*)(float* out, const uint8_t* bytes, int32_t count);

// Values of three bytes are read as four.
constexpr int32_t Overread = 1;

// Lets LoadWord be compiled for single bytes too, where the order makes no difference.
uint8_t SwapBytes(uint8_t value)
{
    return value;
}
uint16_t SwapBytes(uint16_t value)
{
    return __builtin_bswap16(value);
}
uint32_t SwapBytes(uint32_t value)
{
    return __builtin_bswap32(value);
}
uint64_t SwapBytes(uint64_t value)
{
    return __builtin_bswap64(value);
}

// Copies because the bytes need not be aligned for Word. The big-endian bytes 12 34 load as 0x3412
// on a little-endian processor and are swapped to 0x1234.
template <class Word, std::endian Order> Word LoadWord(const uint8_t* bytes)
{
    Word word;
    std::memcpy(&word, bytes, sizeof word);
    return Order == std::endian::native ? word : SwapBytes(word);
}

// Size is the distance between values and may be less than the word that is loaded. SignFlip turns
// unsigned values into signed ones: with 0x80, the byte 0x80 becomes 0 and 0xFF becomes 127.
template <class Word, std::endian Order, int Size = sizeof(Word), Word SignFlip = 0>
void DecodeIntegers(float* __restrict out, const uint8_t* bytes, int32_t count)
{
    constexpr float scale = 1.0f / float(Word(1) << (8 * sizeof(Word) - 1));
    for (int32_t i = 0; i < count; ++i) {
        Word word = LoadWord<Word, Order>(bytes + i * Size) ^ SignFlip;
        // The fourth byte belongs to the next value and is dropped, leaving the three in the upper
        // part of the word, where the sign bit is in place. Little-endian 00 00 40 becomes
        // 0x40000000, which is scaled to 0.5.
        if constexpr (Size == 3)
            word = Order == std::endian::little ? word << 8 : word & ~0xFFu;
        out[i] = float(std::make_signed_t<Word>(word)) * scale;
    }
}

template <class Word, class Float, std::endian Order>
void DecodeFloats(float* __restrict out, const uint8_t* bytes, int32_t count)
{
    // The same as LimitSampleValues, in one pass less.
    for (int32_t i = 0; i < count; ++i) {
        const auto value = float(std::bit_cast<Float>(LoadWord<Word, Order>(bytes + i * sizeof(Word))));
        out[i] = std::isnan(value) ? 0 : value;
    }
    ClampFloats(out, out, count, -100, 100);
}

// The order is a template parameter so that it is settled before the loops over the values.
template <std::endian Order> SampleDecoder FindDecoder(ZPcmEncoding encoding)
{
    static constexpr struct {
        Kind kind;
        int32_t size;
        SampleDecoder decode;
    } decoders[] = {
        {Kind::Unsigned, 1, DecodeIntegers<uint8_t, Order, 1, 0x80>},
        {Kind::Signed, 1, DecodeIntegers<uint8_t, Order>},
        {Kind::Signed, 2, DecodeIntegers<uint16_t, Order>},
        {Kind::Signed, 3, DecodeIntegers<uint32_t, Order, 3>},
        {Kind::Signed, 4, DecodeIntegers<uint32_t, Order>},
        {Kind::Float, 4, DecodeFloats<uint32_t, float, Order>},
        {Kind::Float, 8, DecodeFloats<uint64_t, double, Order>},
    };
    for (const auto& decoder : decoders)
        if (decoder.kind == encoding.kind && decoder.size == encoding.size)
            return decoder.decode;
    ThrowBadAudio("The audio file has an unsupported bit depth.");
}

} // namespace

void ReadPcmFrames(ZStream& stream, int64_t byteCount, ZPcmEncoding encoding, ZAudioSample& sample)
{
    // Comes before Extend, so an unsupported encoding throws while the sample is still unchanged.
    const SampleDecoder decode = encoding.order == std::endian::little ? FindDecoder<std::endian::little>(encoding)
                                                                       : FindDecoder<std::endian::big>(encoding);
    const int32_t channelCount = sample.GetChannelCount();
    const int32_t frameSize = channelCount * encoding.size;
    // Only whole frames count: 10 bytes in frames of 4 give 2 frames, and the last 2 bytes stay
    // unread.
    int32_t first = sample.Extend(int32_t(std::min<int64_t>(byteCount / frameSize, INT32_MAX)));

    // Small enough for the processor's cache, large enough to pass by a file stream's buffer.
    const int32_t blockFrames = std::min(96 * 1024 / frameSize, sample.GetFrameCount() - first);
    // Stereo at three bytes has frames of 6 bytes, so a full block is 16384 frames. The extra byte
    // keeps the load of the block's last value inside the buffer.
    std::vector<uint8_t> bytes(blockFrames * frameSize + Overread);
    std::vector<float> interleaved(blockFrames * channelCount);
    for (int32_t count; first < sample.GetFrameCount(); first += count) {
        count = std::min(blockFrames, sample.GetFrameCount() - first);
        stream.ReadExactly(bytes.data(), count * frameSize);
        if (channelCount == 1) {
            decode(sample.GetChannel(0) + first, bytes.data(), count);
            continue;
        }
        decode(interleaved.data(), bytes.data(), count * channelCount);
        if (channelCount == 2) {
            // This length is in values, hence twice the frames.
            DeinterleaveStereo(
                sample.GetChannel(0) + first, sample.GetChannel(1) + first, interleaved.data(), 2 * count);
            continue;
        }
        for (int32_t channel = 0; channel < channelCount; ++channel) {
            float* out = sample.GetChannel(channel) + first;
            // With 6 channels, channel 1 of frame 2 is value 13.
            for (int32_t i = 0; i < count; ++i)
                out[i] = interleaved[i * channelCount + channel];
        }
    }
}
