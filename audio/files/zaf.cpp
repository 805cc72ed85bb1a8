#include "audio/files/chunks.h"
#include "audio/files/readers.h"

// "ZAF1", the number of channels (32 bits) and of frames (64 bits), the rate as a double, then the floats of one
// channel after the other. All is little-endian.
ZAudioSample ReadZaf(ZStream& stream)
{
    static_assert(std::endian::native == std::endian::little);
    constexpr int32_t headerSize = 24;
    const ZFileHeader header(stream, headerSize, std::endian::little);
    if (header.GetSize() < headerSize || header.GetTag(0) != "ZAF1")
        ThrowBadAudio("The file is not a ZAF file.");
    ZAudioSample sample = BeginSample(header.Get<uint32_t>(4), std::bit_cast<double>(header.Get<uint64_t>(16)), 32);

    const auto frameCount = header.Get<uint64_t>(8);
    if (frameCount > (stream.GetSize() - stream.GetPosition()) / sizeof(float) / sample.GetChannelCount())
        ThrowCutShort();
    sample.Extend(int32_t(std::min<uint64_t>(frameCount, INT32_MAX)));
    for (int32_t channel = 0; channel < sample.GetChannelCount(); ++channel) {
        stream.ReadExactly(sample.GetChannel(channel), int64_t(frameCount * sizeof(float)));
        LimitSampleValues(sample.GetChannel(channel), sample.GetFrameCount());
    }
    return sample;
}
