/*
 * Reads a picture from a 36-byte header and one of three bodies: zlib-packed rows of pixels, a
 * JPEG, or a JPEG for the colours followed by zlib-packed alpha. In the last, ReadDeltaAlphaPlane
 * writes alpha into the pixels that the JPEG gave, so the colours must come first.
 * DecodeBlockDeltas undoes a related coding for all four channels. Both take 128 as a difference
 * of zero.
 */
#include "data/stream/compressed_stream.h"
#include "data/stream/memory_stream.h"
#include "gui/draw/image.h"
#include <algorithm>
#include <cstring>

void LoadZimgImage(ZBitmap& bitmap, ZStream& stream)
{
    constexpr const char* Corrupt = "ZIMG file is corrupt.";
    constexpr int32_t MaxSide = 262144;
    struct {
        char magic[4];
        int32_t width, height, blockRows, type, firstSize, secondSize, reserved[2];
    } header;
    stream.ReadExactly(&header, sizeof header);
    if (std::memcmp(header.magic, "ZIMG", 4) != 0 || std::min(header.width, header.height) < 0
        || std::max(header.width, header.height) > MaxSide)
        throw ZException(Corrupt);

    switch (header.type) {
    case 0: {
        bitmap.SetClaimedSize(header.width, header.height, Corrupt);
        ZZlibStream pixels(stream, ZCompression::Decompress);
        for (int32_t y = 0; y < bitmap.GetHeight(); ++y)
            pixels.ReadExactly(bitmap.GetRow(y), int64_t(bitmap.GetWidth()) * int64_t(sizeof(ZColor)));
        break;
    }
    case 1: bitmap.LoadJpeg(stream); break;
    case 2: {
        if (std::min(header.firstSize, header.secondSize) < 0)
            throw ZException(Corrupt);
        // Taken before the JPEG is read, since the seek to the alpha part counts from here.
        const int64_t start = stream.GetPosition();
        ZSizeStream colors(stream, header.firstSize);
        bitmap.LoadJpeg(colors);
        // The alpha part is read with the bitmap's size, so a JPEG of another size would shift its
        // rows.
        if (bitmap.GetWidth() != header.width || bitmap.GetHeight() != header.height)
            throw ZException(Corrupt);
        // The JPEG reader may have stopped before the end of its part.
        stream.Seek(start + header.firstSize);
        ZSizeStream packed(stream, header.secondSize);
        ZZlibStream alpha(packed, ZCompression::Decompress);
        bitmap.ReadDeltaAlphaPlane(header.blockRows, alpha);
        break;
    }
    default: throw ZException("Unknown ZIMG file type. Please update the software.");
    }
}

void ZBitmap::DecodeBlockDeltas(int32_t rows)
{
    ConvertToTrueColor();
    const int64_t distance = std::max<int64_t>(rows, 0) * GetWidth();
    if (distance == 0)
        return;
    // In rising order, so that the pixel above is already decoded. Sums wrap within a byte: 100 on
    // 20 gives -8, stored as 248.
    for (size_t i = size_t(distance); i < m_pixels.size(); ++i) {
        const ZColor above = m_pixels[i - size_t(distance)];
        ZColor& pixel = m_pixels[i];
        const auto add = [](uint8_t difference, uint8_t to) { return uint8_t(difference + to - 128); };
        pixel = {add(pixel.blue, above.blue), add(pixel.green, above.green), add(pixel.red, above.red),
            add(pixel.alpha, above.alpha)};
    }
    Touch();
}

void ZBitmap::ReadDeltaAlphaPlane(int32_t rows, ZStream& stream)
{
    ConvertToTrueColor();
    const auto width = size_t(GetWidth());
    std::vector<uint8_t> alphas(width);
    for (int32_t y = 0; y < GetHeight(); ++y) {
        stream.ReadExactly(alphas.data(), int64_t(width));
        // Later blocks refer to the first block, not to the one above: with 10 rows, row 25 adds
        // to row 5.
        const ZColor* first = rows > 0 && y >= rows ? GetRow(y % rows) : nullptr;
        for (size_t x = 0; x < width; ++x)
            GetRow(y)[x].alpha = uint8_t(first ? alphas[x] + first[x].alpha - 128 : alphas[x]);
    }
    Touch();
}
