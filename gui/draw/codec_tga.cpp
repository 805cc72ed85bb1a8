/*
 * Decodes TGA pictures, plain or run-length packed. LoadTga takes the header straight from the
 * stream and everything after it through TgaBytes, which reads ahead; from then on nothing else
 * may read from the stream. The header decides how a pixel is read, and one loop over the rows
 * serves both packed and plain data.
 */
#include "foundation/format.h"
#include "gui/draw/codec.h"
#include <algorithm>
#include <cstring>

namespace {
// Reads ahead, since pixels come one by one.
class TgaBytes {
public:
    explicit TgaBytes(ZStream& stream) : m_stream(stream) { }

    uint8_t Next()
    {
        if (m_position == m_end)
            Fill();
        return m_buffer[m_position++];
    }
    void Read(void* bytes, size_t count)
    {
        // What the buffer can't give at once comes in rounds: 10000 bytes may arrive as 8192 and
        // then 1808.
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
    // Overwrites the buffer from its start, so it may run only when all of it has been handed out.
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

void LoadTga(ZBitmap& bitmap, ZStream& stream)
{
    constexpr const char* Corrupt = "TGA image file is corrupt.";
    uint8_t header[18];
    if (stream.Read(header, sizeof header) < int64_t(sizeof header))
        ThrowInvalid("No TGA header present.");
    // The low byte comes first: 0x40, 0x01 is 320.
    const auto word = [&header](int offset) { return header[offset] | header[offset + 1] << 8; };
    const bool hasPalette = header[1] != 0;
    const bool isPacked = header[2] & 8;
    const bool isFromTop = header[17] & 0x20;
    const int paletteSize = word(5);
    const int paletteBits = header[7];
    const int bits = hasPalette ? 8 : header[16];
    if (hasPalette && (paletteSize > 256 || (paletteBits != 24 && paletteBits != 32)))
        ThrowInvalid("Invalid TGA header.");
    SetClaimedSize(bitmap, word(12), word(14), Corrupt);
    if (bitmap.IsEmpty())
        return;
    if (bits != 8 && bits != 16 && bits != 24 && bits != 32)
        throw ZException(Corrupt);

    TgaBytes bytes(stream);
    // Skips the text that may stand between header and palette; its length is the first byte.
    for (int i = 0; i < header[0]; ++i)
        bytes.Next();

    // What one byte stands for: a colour of the palette or a grey.
    ZColor palette[256];
    // A pixel can name an entry past the end of a short palette; it then gets white.
    for (int i = 0; i < 256; ++i)
        palette[i] = hasPalette ? ZColor::Rgb(255, 255, 255) : ZColor::Rgb(uint8_t(i), uint8_t(i), uint8_t(i));
    for (int i = 0; hasPalette && i < paletteSize; ++i)
        bytes.Read(&palette[i], size_t(paletteBits / 8));

    const auto readPixel = [&] {
        // With 24 bits only three bytes are overwritten, and the alpha set here stays.
        ZColor pixel = ZColor::Rgb(0, 0, 0);
        if (bits == 8) {
            pixel = palette[bytes.Next()];
        } else if (bits == 16) {
            // Read in a statement of its own, because C++ doesn't fix which side of the | below is
            // evaluated first.
            const int low = bytes.Next();
            const int value = low | bytes.Next() << 8;
            pixel = ZColor::Rgb(uint8_t((value >> 10 & 31) << 3), uint8_t((value >> 5 & 31) << 3), uint8_t((value & 31) << 3),
                value >> 15 ? 128 : 0);
        } else {
            bytes.Read(&pixel, size_t(bits / 8));
        }
        return pixel;
    };

    // A packet is up to 128 pixels, or one that is repeated; it may go on in the next row.
    int left = 0;
    bool isRepeated = false;
    ZColor repeated;
    for (int32_t y = 0; y < bitmap.GetHeight(); ++y) {
        ZColor* row = bitmap.GetRow(y);
        for (int32_t x = 0; x < bitmap.GetWidth();) {
            if (left == 0) {
                // Plain data counts as an endless row of packets with 128 separate pixels.
                const int packet = isPacked ? bytes.Next() : 127;
                // A packet byte of 131 means one pixel repeated (131 & 127) + 1 = 4 times.
                left = (packet & 127) + 1;
                isRepeated = packet >= 128;
                if (isRepeated)
                    repeated = readPixel();
            }
            // With 30 pixels left in the row, a packet of 100 gives 30 now and keeps 70 for the
            // next row.
            const int32_t count = std::min(left, bitmap.GetWidth() - x);
            if (isRepeated)
                std::fill_n(row + x, count, repeated);
            else if (bits == 32)
                bytes.Read(row + x, size_t(count) * sizeof(ZColor));
            else
                std::generate_n(row + x, count, readPixel);
            x += count;
            left -= count;
        }
    }
    // Rows were stored in the order of the file, which starts at the bottom unless the header says
    // otherwise.
    if (!isFromTop)
        bitmap.FlipVertical();
}
