#include "audio/files/readers.h"
#include <algorithm>
#include <mad.h>
#include <memory>
#include <optional>

// The format's own "frames" are called packets here; a frame is one value of each channel, as everywhere else.

namespace {

// So many packets in a row, all of one layer and rate, are no accident.
constexpr int32_t ConvincingRun = 4;

// The decoder gives the last packet only when MAD_BUFFER_GUARD more bytes follow it: they must be readable.
struct Decoder {
    explicit Decoder(std::string_view bytes)
    {
        mad_stream_init(&stream);
        mad_frame_init(&frame);
        mad_synth_init(&synth);
        mad_stream_buffer(
            &stream, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size() + MAD_BUFFER_GUARD);
    }
    Decoder(const Decoder&) = delete;
    ~Decoder()
    {
        mad_frame_finish(&frame);
        mad_stream_finish(&stream);
    }

    // Passes over whatever is no packet. False at the end.
    bool NextHeader()
    {
        while (mad_header_decode(&frame.header, &stream) != 0)
            if (!MAD_RECOVERABLE(stream.error))
                return false;
        return true;
    }

    // The sound of the packet whose header was read last. A damaged one becomes silence, which keeps the time.
    const mad_pcm& DecodePacket()
    {
        if (mad_frame_decode(&frame, &stream) != 0)
            mad_frame_mute(&frame);
        mad_synth_frame(&synth, &frame);
        return synth.pcm;
    }

    std::string_view GetPacket() const
    {
        return {reinterpret_cast<const char*>(stream.this_frame), reinterpret_cast<const char*>(stream.next_frame)};
    }

    mad_stream stream;
    mad_frame frame;
    mad_synth synth;
};

// The latest packets that follow each other without a gap, all of one layer and rate.
struct Run {
    void Add(const Decoder& decoder)
    {
        const std::string_view packet = decoder.GetPacket();
        if (packet.begin() != last.end() || !IsAlike(decoder.frame.header))
            *this = {.header = decoder.frame.header, .start = packet.begin()};
        last = packet;
        ++length;
    }
    bool IsAlike(const mad_header& other) const
    {
        return other.layer == header.layer && other.samplerate == header.samplerate;
    }

    mad_header header = {};
    const char* start = nullptr;
    std::string_view last;
    int32_t length = 0;
};

// What an encoder says about the file in a first packet without sound.
struct Description {
    // The number of packets after that one; 0 when unknown.
    int64_t packetCount = 0;
    // The frames of the decoder's output without the silence that the encoder added at both ends.
    int64_t firstFrame = 0, endFrame = INT64_MAX;
};

uint32_t GetNumber(std::string_view bytes, size_t offset, size_t size, int bitsPerByte = 8)
{
    uint32_t value = 0;
    for (size_t i = offset; i < offset + size; ++i)
        value = value << bitsPerByte | (i < bytes.size() ? uint8_t(bytes[i]) : 0);
    return value;
}

// Pictures in an ID3 tag may look like sound, so the decoder doesn't get to see the tags.
void StripLeadingTags(std::string_view& file)
{
    while (file.starts_with("ID3"))
        file.remove_prefix(std::min(file.size(), size_t(10) + GetNumber(file, 6, 4, 7)));
}

bool StripEndTag(std::string_view& file)
{
    constexpr size_t tagSize = 128;
    const bool hasTag = file.size() >= tagSize && file.substr(file.size() - tagSize).starts_with("TAG");
    file.remove_suffix(hasTag ? tagSize : 0);
    return hasTag;
}

// Any file has bytes that look like a packet's header: the sound begins with a convincing run, or a shorter one fills
// the file. Layer I, which quiet uncompressed sound resembles all the time, doesn't count.
Run FindFirstRun(std::string_view file)
{
    Run run;
    for (const auto decoder = std::make_unique<Decoder>(file); decoder->NextHeader();) {
        run.Add(*decoder);
        const bool fillsFile = run.start == file.begin() && run.last.end() == file.end();
        if (run.header.layer != MAD_LAYER_I && (run.length == ConvincingRun || fillsFile))
            return run;
    }
    ThrowBadAudio("The file is not an MP3 file.");
}

std::optional<Description> ReadDescription(const mad_header& header, std::string_view packet)
{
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
        return Description{packetCount};
    constexpr int64_t decoderDelay = 529;
    const uint32_t silence = GetNumber(packet, encoderInfo + 21, 3);
    const int64_t frameCount = packetCount * 32 * MAD_NSBSAMPLES(&header);
    return Description{packetCount, decoderDelay + (silence >> 12), decoderDelay + frameCount - (silence & 0xFFF)};
}

// Appends the decoder's output at the position, as far as it belongs to the sound.
void Append(ZAudioSample& sample, const mad_pcm& pcm, int64_t position, const Description& description)
{
    const int64_t from = std::clamp<int64_t>(description.firstFrame - position, 0, pcm.length);
    const int64_t to = std::clamp<int64_t>(description.endFrame - position, from, pcm.length);
    const int32_t first = sample.Extend(int32_t(to - from));
    for (int32_t channel = 0; channel < sample.GetChannelCount(); ++channel) {
        const mad_fixed_t* in = pcm.samples[channel % pcm.channels];
        std::transform(in + from, in + to, sample.GetChannel(channel) + first,
            [](mad_fixed_t value) { return float(value) * (1.0f / MAD_F_ONE); });
    }
}

// True when the bytes after the last whole packet begin as that packet does.
bool EndsInsidePacket(std::string_view file, std::string_view lastPacket)
{
    const std::string_view rest(lastPacket.end(), file.end());
    return !rest.empty() && lastPacket.starts_with(rest.substr(0, 2));
}

} // namespace

ZAudioSample ReadMp3(ZStream& stream)
{
    if (stream.GetSize() > ZAudioSample::MaxValues)
        ThrowTooLong();
    const auto size = size_t(stream.GetSize());
    std::string guarded(size + MAD_BUFFER_GUARD, '\0');
    stream.ReadExactly(guarded.data(), int64_t(size));
    std::string_view file(guarded.data(), size);
    StripLeadingTags(file);
    const bool hasEndTag = StripEndTag(file);

    const Run first = FindFirstRun(file);
    ZAudioSample sample = BeginSample(MAD_NCHANNELS(&first.header), first.header.samplerate, 16);
    const auto decoder = std::make_unique<Decoder>(std::string_view(first.start, file.end()));
    const mad_header& header = decoder->frame.header;
    Description description;
    Run run;
    int64_t packetCount = 0;
    while (decoder->NextHeader()) {
        run.Add(*decoder);
        if (!first.IsAlike(header)) {
            if (run.length == ConvincingRun && header.layer != MAD_LAYER_I)
                ThrowBadAudio("MP3 files that change their format midway are not supported.");
            continue;
        }
        const bool isFirst = run.last.begin() == first.start;
        if (const auto stated = isFirst ? ReadDescription(header, run.last) : std::nullopt) {
            description = *stated;
            continue;
        }
        // Where files were joined, the first one's length says nothing about the packets after its own.
        if (packetCount == description.packetCount)
            description.endFrame = INT64_MAX;
        const mad_pcm& pcm = decoder->DecodePacket();
        Append(sample, pcm, packetCount++ * pcm.length, description);
    }
    // Some encoders count the describing packet too. Some programs write the end tag over the last packet.
    if (packetCount + 1 < description.packetCount || (!hasEndTag && EndsInsidePacket(file, run.last)))
        ThrowCutShort();
    return sample;
}
