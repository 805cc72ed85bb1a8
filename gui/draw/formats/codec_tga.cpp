#include "data/stream/stream.h"
#include "gui/draw/image.h"
#include <algorithm>
#include <array>
#include <cstring>
#include <span>

namespace {
struct TgaHeader {
    int idSize;
    bool hasPalette, isPacked;
    int paletteSize, paletteBits;
    int width, height;
    int bits;
    bool isFromTop;
};

using TgaPalette = std::array<ZColor, 256>;

// Reads ahead, since pixels come one by one.
class TgaBytes {
public:
    explicit TgaBytes(ZStream& stream)
        : m_stream(stream)
    {
    }

    uint8_t Next()
    {
        if (m_position == m_end)
            Fill();
        return m_buffer[m_position++];
    }
    void Read(void* bytes, size_t count)
    {
        for (auto* to = static_cast<uint8_t*>(bytes); count > 0;) {
            if (m_position == m_end)
                Fill();
            const size_t part = std::min(count, m_end - m_position);
            std::memcpy(to, m_buffer + m_position, part);
            m_position += part;
            to += part;
            count -= part;
        }
    }

private:
    void Fill()
    {
        m_position = 0;
        m_end = size_t(m_stream.Read(m_buffer, sizeof m_buffer));
        if (m_end == 0)
            ThrowReadError();
    }

    ZStream& m_stream;
    size_t m_position = 0;
    size_t m_end = 0;
    uint8_t m_buffer[8192];
};
}

[[noreturn]] static void ThrowInvalid(const char* reason)
{
    throw ZException(ZString("Invalid file contents. ") + reason, ZErrorCode::CorruptContent);
}

static TgaHeader ReadHeader(ZStream& stream)
{
    uint8_t bytes[18];
    if (stream.Read(bytes, sizeof bytes) < int64_t(sizeof bytes))
        ThrowInvalid("No TGA header present.");
    const auto word = [&bytes](int offset) { return bytes[offset] | bytes[offset + 1] << 8; };
    const TgaHeader header{
        .idSize = bytes[0],
        .hasPalette = bytes[1] != 0,
        .isPacked = (bytes[2] & 8) != 0,
        .paletteSize = word(5),
        .paletteBits = bytes[7],
        .width = word(12),
        .height = word(14),
        .bits = bytes[1] != 0 ? 8 : bytes[16],
        .isFromTop = (bytes[17] & 0x20) != 0,
    };
    if (header.hasPalette && (header.paletteSize > 256 || (header.paletteBits != 24 && header.paletteBits != 32)))
        ThrowInvalid("Invalid TGA header.");
    return header;
}

// What one byte stands for: a colour of the palette or a grey.
static TgaPalette ReadPalette(TgaBytes& bytes, const TgaHeader& header)
{
    TgaPalette palette;
    for (int i = 0; i < 256; ++i) {
        const auto grey = uint8_t(header.hasPalette ? 255 : i);
        palette[i] = ZColor::Rgb(grey, grey, grey);
        if (header.hasPalette && i < header.paletteSize)
            bytes.Read(&palette[i], size_t(header.paletteBits / 8));
    }
    return palette;
}

static ZColor ReadPixel(TgaBytes& bytes, const TgaHeader& header, const TgaPalette& palette)
{
    const uint8_t first = bytes.Next();
    if (header.bits == 8)
        return palette[first];
    const uint8_t second = bytes.Next();
    if (header.bits == 16) {
        const int value = first | second << 8;
        const auto channel = [value](int shift) { return uint8_t((value >> shift & 31) << 3); };
        return ZColor::Rgb(channel(10), channel(5), channel(0), value >> 15 ? 128 : 0);
    }
    const uint8_t red = bytes.Next();
    return ZColor::Rgb(red, second, first, header.bits == 32 ? bytes.Next() : 255);
}

// In the file's order. A packet is up to 128 pixels, or one that is repeated; it may go on in the next row.
template <class Pixel, class ReadPixel>
static void ReadPixels(TgaBytes& bytes, const TgaHeader& header, std::span<Pixel> pixels, ReadPixel readPixel)
{
    while (!pixels.empty()) {
        const int packet = header.isPacked ? bytes.Next() : 127;
        const size_t count = std::min(size_t(packet & 127) + 1, pixels.size());
        if (packet >= 128)
            std::fill_n(pixels.data(), count, readPixel());
        else if (header.bits == 8 * sizeof(Pixel))
            bytes.Read(pixels.data(), count * sizeof(Pixel));
        else
            std::generate_n(pixels.data(), count, readPixel);
        pixels = pixels.subspan(count);
    }
}

void ZBitmap::LoadTga(ZStream& stream, bool expand)
{
    constexpr const char* Corrupt = "TGA image file is corrupt.";
    const TgaHeader header = ReadHeader(stream);
    SetClaimedSize(header.width, header.height, Corrupt, header.hasPalette && !expand);
    if (IsEmpty())
        return;
    if (header.bits != 8 && header.bits != 16 && header.bits != 24 && header.bits != 32)
        throw ZException(Corrupt);

    TgaBytes bytes(stream);
    for (int i = 0; i < header.idSize; ++i)
        bytes.Next();
    const TgaPalette palette = ReadPalette(bytes, header);
    if (IsPalettised()) {
        std::copy(palette.begin(), palette.end(), GetPalette());
        ReadPixels(bytes, header, std::span(m_indexes), [&] { return bytes.Next(); });
    } else {
        ReadPixels(bytes, header, std::span(m_pixels), [&] { return ReadPixel(bytes, header, palette); });
    }
    if (!header.isFromTop)
        FlipVertical();
}
