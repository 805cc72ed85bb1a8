/*
 * Reads an AIFF or AIFC file into a sample. It walks the chunks until both the format and the
 * sound are found, in either order, then picks the encoding of the values and sets up the sample.
 * Only then does it seek back to the frames, whose position and size it noted on the way.
 */
#include "audio/files/chunks.h"
#include "audio/files/pcm.h"
#include <cmath>
#include <optional>

namespace {

constexpr std::endian AiffOrder = std::endian::big;

// The rate is a floating-point number of 80 bits. A negative one comes out as infinity.
double GetRate(const ZFileHeader& common)
{
    // The 64-bit mantissa has its point after the top bit, hence the 63. For 44100 Hz the exponent
    // is 0x400E and the mantissa starts with 0xAC44: 16398 - 16383 - 63 = -48, which shifts 0xAC44
    // back down to 44100.
    return std::ldexp(double(common.Get<uint64_t>(10)), common.Get<uint16_t>(8) - 16383 - 63);
}

ZPcmEncoding GetEncoding(std::string_view compression, int32_t depth)
{
    using enum ZPcmEncoding::Kind;
    // Rounded up to whole bytes: 12 bits take 2.
    const int32_t size = (depth + 7) / 8;
    if (compression == "NONE" || compression == "twos" || compression == "in24" || compression == "in32")
        return {Signed, size, AiffOrder};
    if (compression == "sowt")
        return {Signed, size, std::endian::little};
    if (compression == "fl32" || compression == "FL32")
        return {Float, 4, AiffOrder};
    if (compression == "fl64" || compression == "FL64")
        return {Float, 8, AiffOrder};
    ThrowBadAudio("Compressed AIFF files are not supported.");
}

} // namespace

ZAudioSample ReadAiff(ZStream& stream)
{
    ZChunkWalker chunk(stream, AiffOrder);
    const bool namesCompression = chunk.IsFile("FORM", "AIFC");
    if (!namesCompression && !chunk.IsFile("FORM", "AIFF"))
        ThrowBadAudio("The file is not an AIFF file.");

    std::optional<ZFileHeader> common;
    int64_t dataStart = 0, dataSize = 0;
    while (!(common && dataStart) && chunk.Next()) {
        if (chunk.Is("COMM")) {
            common = chunk.ReadHeader();
        } else if (chunk.Is("SSND")) {
            // The frames follow an offset, a block size, and as many bytes as the offset says.
            constexpr int64_t headerSize = 8;
            chunk.SettleSoundSize(headerSize);
            // An offset of 2 skips 8 + 2 = 10 bytes. A damaged offset can't reach beyond the
            // chunk, so the data size never gets negative.
            const int64_t skipped = std::min(headerSize + chunk.ReadHeader().Get<uint32_t>(0), chunk.GetSize());
            dataStart = chunk.GetStart() + skipped;
            dataSize = chunk.GetSize() - skipped;
        }
    }
    // The compression tag takes bytes 18 to 21, so an AIFC header must be 4 bytes longer.
    if (!common || common->GetSize() < (namesCompression ? 22 : 18) || !dataStart)
        ThrowBadAudio("The AIFF file is damaged: its format or its data is missing.");

    const int32_t depth = common->Get<uint16_t>(6);
    const ZPcmEncoding encoding = GetEncoding(namesCompression ? common->GetTag(18) : "NONE", depth);
    ZAudioSample sample = BeginSample(common->Get<uint16_t>(0), GetRate(*common), depth);
    // Written into a pipe, the number of frames is 0 or huge.
    const int64_t statedSize = int64_t(common->Get<uint32_t>(2)) * sample.GetChannelCount() * encoding.size;
    stream.Seek(dataStart);
    ReadPcmFrames(stream, statedSize ? std::min(dataSize, statedSize) : dataSize, encoding, sample);
    return sample;
}
