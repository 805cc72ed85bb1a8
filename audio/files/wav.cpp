/*
 * Walks the chunks of a RIFF or RF64 file until both the format and the sound are known, then
 * seeks back to the sound and has ReadPcmFrames decode it. The format may follow the data, so the
 * walk only notes where the data lies.
 */
#include "audio/files/chunks.h"
#include "audio/files/pcm.h"
#include <optional>

namespace {

constexpr std::endian Order = std::endian::little;
enum FormatCode : uint16_t { IntegerCode = 1, FloatCode = 3, ExtensibleCode = 0xFFFE };

ZAudioSample ReadData(ZStream& stream, int64_t byteCount, const ZFileHeader& format)
{
    // An extensible header has the real code at the start of its sub-format.
    const auto code = format.Get<uint16_t>(format.Get<uint16_t>(0) == ExtensibleCode ? 24 : 0);
    const int32_t channelCount = format.Get<uint16_t>(2);
    const int32_t frameSize = format.Get<uint16_t>(12);
    const int32_t depth = format.Get<uint16_t>(14);
    if (code != IntegerCode && code != FloatCode)
        ThrowBadAudio("Compressed WAV files are not supported.");
    ZAudioSample sample = BeginSample(channelCount, format.Get<uint32_t>(4), depth);

    using enum ZPcmEncoding::Kind;
    // The wider of the depth in whole bytes and a channel's share of the frame: 20 bits in stereo
    // frames of 8 bytes give max(3, 4) = 4. BeginSample has thrown for zero channels by now, so
    // the division is defined.
    const int32_t size = std::max((depth + 7) / 8, frameSize / channelCount);
    ReadPcmFrames(stream, byteCount, {code == FloatCode ? Float : size == 1 ? Unsigned : Signed, size, Order}, sample);
    return sample;
}

} // namespace

ZAudioSample ReadWav(ZStream& stream)
{
    ZChunkWalker chunk(stream, Order);
    if (!chunk.IsFile("RIFF", "WAVE") && !chunk.IsFile("RF64", "WAVE"))
        ThrowBadAudio("The file is not a WAV file.");

    std::optional<ZFileHeader> format;
    std::optional<uint64_t> longDataSize;
    int64_t dataStart = 0, dataSize = 0;
    while (!(format && dataStart) && chunk.Next()) {
        if (chunk.Is("ds64")) {
            longDataSize = chunk.ReadHeader().Get<uint64_t>(8);
        } else if (chunk.Is("fmt ")) {
            format = chunk.ReadHeader();
        } else if (chunk.Is("data")) {
            // The 64-bit size counts only if ds64 came before the data.
            if (longDataSize && chunk.GetStatedSize() == UINT32_MAX)
                chunk.SetStatedSize(*longDataSize);
            chunk.SettleSoundSize(0);
            dataStart = chunk.GetStart();
            dataSize = chunk.GetSize();
        }
    }
    // ReadData's fixed fields end at byte 16.
    if (!format || format->GetSize() < 16 || !dataStart)
        ThrowBadAudio("The WAV file is damaged: its format or its data is missing.");
    stream.Seek(dataStart);
    return ReadData(stream, dataSize, *format);
}
