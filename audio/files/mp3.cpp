#include "audio/files/readers.h"
#include <algorithm>
#include <mad.h>
#include <memory>
#include <optional>

namespace {

struct Decoder {
    Decoder()
    {
        mad_stream_init(&stream);
        mad_frame_init(&frame);
        mad_synth_init(&synth);
    }
    Decoder(const Decoder&) = delete;
    ~Decoder()
    {
        mad_frame_finish(&frame);
        mad_stream_finish(&stream);
    }

    mad_stream stream;
    mad_frame frame;
    mad_synth synth;
};

// The frames of the decoder's output that belong to the sound.
struct Extent {
    int64_t first = 0;
    int64_t end = INT64_MAX;
};

uint32_t GetNumber(std::string_view bytes, size_t offset, size_t size, int bitsPerByte = 8)
{
    uint32_t value = 0;
    for (size_t i = offset; i < offset + size; ++i)
        value = value << bitsPerByte | (i < bytes.size() ? uint8_t(bytes[i]) : 0);
    return value;
}

// Pictures in an ID3 tag may look like sound, so the decoder doesn't get to see the tags.
std::string_view StripTags(std::string_view file)
{
    while (file.starts_with("ID3"))
        file.remove_prefix(std::min(file.size(), size_t(10) + GetNumber(file, 6, 4, 7)));
    constexpr size_t endTagSize = 128;
    if (file.size() >= endTagSize && file.substr(file.size() - endTagSize).starts_with("TAG"))
        file.remove_suffix(endTagSize);
    return file;
}

// Encoders describe the file in a first packet without sound; most say there how much silence they added at both ends.
std::optional<Extent> ReadInfoPacket(const Decoder& decoder)
{
    const mad_header& header = decoder.frame.header;
    std::string_view packet(reinterpret_cast<const char*>(decoder.stream.this_frame),
        reinterpret_cast<const char*>(decoder.stream.next_frame));
    const bool isMono = header.mode == MAD_MODE_SINGLE_CHANNEL;
    const size_t sideInfoSize = header.flags & MAD_FLAG_LSF_EXT ? (isMono ? 9 : 17) : (isMono ? 17 : 32);
    packet.remove_prefix(std::min(packet.size(), 4 + sideInfoSize));
    if (!packet.starts_with("Xing") && !packet.starts_with("Info"))
        return std::nullopt;

    // The flags tell which of these follow: number of packets, of bytes, a seek table, the quality.
    const uint32_t flags = GetNumber(packet, 4, 4);
    const size_t encoderInfo
        = 8 + (flags & 1 ? 4 : 0) + (flags & 2 ? 4 : 0) + (flags & 4 ? 100 : 0) + (flags & 8 ? 4 : 0);
    const int64_t packetCount = flags & 1 ? GetNumber(packet, 8, 4) : 0;
    if (packetCount == 0 || GetNumber(packet, encoderInfo, 1) == 0)
        return Extent();
    constexpr int64_t decoderDelay = 529;
    const uint32_t silence = GetNumber(packet, encoderInfo + 21, 3);
    const int64_t frameCount = packetCount * 32 * MAD_NSBSAMPLES(&header);
    return Extent{decoderDelay + (silence >> 12), decoderDelay + frameCount - (silence & 0xFFF)};
}

void Append(ZAudioSample& sample, const mad_pcm& pcm, int32_t from, int32_t to)
{
    const int32_t first = sample.Extend(to - from);
    for (int32_t channel = 0; channel < sample.GetChannelCount(); ++channel) {
        const mad_fixed_t* in = pcm.samples[channel % pcm.channels];
        std::transform(in + from, in + to, sample.GetChannel(channel) + first,
            [](mad_fixed_t value) { return float(value) * (1.0f / MAD_F_ONE); });
    }
}

} // namespace

ZAudioSample ReadMp3(ZStream& stream)
{
    if (stream.GetSize() > ZAudioSample::MaxValues)
        ThrowBadAudio("The audio is too long to be loaded.");
    std::string file(size_t(stream.GetSize()), '\0');
    stream.ReadExactly(file.data(), int64_t(file.size()));
    // The decoder gives the last packet only when some bytes follow it.
    file = std::string(StripTags(file)).append(MAD_BUFFER_GUARD, '\0');

    const auto decoder = std::make_unique<Decoder>();
    const mad_header& header = decoder->frame.header;
    const mad_pcm& pcm = decoder->synth.pcm;
    mad_stream_buffer(&decoder->stream, reinterpret_cast<const unsigned char*>(file.data()), file.size());

    ZAudioSample sample;
    Extent extent;
    for (int64_t position = 0;;) {
        const bool hasBegun = sample.GetChannelCount() > 0;
        if (mad_frame_decode(&decoder->frame, &decoder->stream) != 0) {
            if (!MAD_RECOVERABLE(decoder->stream.error))
                break;
            // What is no packet is passed over. A damaged packet becomes silence, which keeps the time.
            if (!hasBegun || decoder->stream.error < MAD_ERROR_BADCRC)
                continue;
            mad_frame_mute(&decoder->frame);
        }
        if (!hasBegun) {
            sample = BeginSample(MAD_NCHANNELS(&header), header.samplerate, 16);
            if (const auto stated = ReadInfoPacket(*decoder)) {
                extent = *stated;
                continue;
            }
        }
        if (header.samplerate != sample.GetRate())
            continue;
        mad_synth_frame(&decoder->synth, &decoder->frame);
        const auto limit = [&](int64_t frame) { return int32_t(std::clamp<int64_t>(frame - position, 0, pcm.length)); };
        // Where files were joined, the first one's length says nothing about the packets after its own.
        if (position - pcm.length >= extent.end)
            extent.end = INT64_MAX;
        Append(sample, pcm, limit(extent.first), limit(std::max(extent.first, extent.end)));
        position += pcm.length;
    }
    if (sample.GetChannelCount() == 0)
        ThrowBadAudio("The file is not an MP3 file.");
    return sample;
}
