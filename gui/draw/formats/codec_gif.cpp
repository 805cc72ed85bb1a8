/*
 * Decodes the first picture of a GIF through giflib, which pulls its bytes from the stream by a
 * callback. The records ahead of the picture are walked first, because the transparent colour is
 * named there; then the size is claimed, the palette settled and the rows read in the order the
 * file holds them. Rows go straight into the bitmap as indexes, or by way of a row buffer into
 * colours.
 */
#include "data/stream/stream.h"
#include "gui/draw/image.h"
#include <algorithm>
#include <gif_lib.h>
#include <memory>

static constexpr const char* Damaged = "Error loading GIF image.";

// Goes to the first picture. Gives the index of the transparent colour, or -1.
static int FindImage(GifFileType& gif)
{
    int transparent = -1;
    for (;;) {
        GifRecordType type;
        if (DGifGetRecordType(&gif, &type) == GIF_ERROR)
            throw ZException(Damaged);
        if (type == TERMINATE_RECORD_TYPE)
            throw ZException("No images found in the GIF file.");
        if (type == IMAGE_DESC_RECORD_TYPE)
            return transparent;
        if (type != EXTENSION_RECORD_TYPE)
            continue;
        int code;
        GifByteType* block;
        if (DGifGetExtension(&gif, &code, &block) == GIF_ERROR)
            throw ZException(Damaged);
        // giflib gives null after an extension's last block. If several blocks name a transparent
        // colour, the last one before the picture counts.
        while (block) {
            GraphicsControlBlock control;
            // The block's first byte is its length.
            if (code == GRAPHICS_EXT_FUNC_CODE && DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK)
                transparent = control.TransparentColor;
            if (DGifGetExtensionNext(&gif, &block) == GIF_ERROR)
                throw ZException(Damaged);
        }
    }
}

void ZBitmap::LoadGif(ZStream& stream, bool expand)
{
    // An exception must not pass through the C library, so it becomes a read of zero bytes, which
    // giflib reports as an error.
    const auto read = [](GifFileType* gif, GifByteType* bytes, int count) {
        try {
            return int(static_cast<ZStream*>(gif->UserData)->Read(bytes, count));
        } catch (const ZException&) {
            return 0;
        }
    };
    const auto close = [](GifFileType* gif) { DGifCloseFile(gif, nullptr); };
    const std::unique_ptr<GifFileType, decltype(close)> gif(DGifOpen(&stream, read, nullptr));
    if (!gif)
        throw ZException("Error initiating GIF input.");
    const int transparent = FindImage(*gif);
    if (DGifGetImageDesc(gif.get()) == GIF_ERROR)
        throw ZException(Damaged);

    // The picture's own map goes before the global one, and without either the web-safe colours
    // stay. With a map of 4 colours, indexes 4 to 255 turn white.
    ZColor palette[256];
    FillWebSafePalette(palette);
    if (const ColorMapObject* map = gif->Image.ColorMap ? gif->Image.ColorMap : gif->SColorMap)
        for (int i = 0; i < 256; ++i)
            palette[i] = i < map->ColorCount
                ? ZColor::Rgb(map->Colors[i].Red, map->Colors[i].Green, map->Colors[i].Blue)
                : ZColor::Rgb(255, 255, 255);
    // Has to follow the copying of the map, which overwrites whole entries, alpha included.
    if (transparent >= 0)
        palette[transparent].alpha = 0;

    SetClaimedSize(gif->Image.Width, gif->Image.Height, Damaged, !expand);
    if (IsPalettised())
        std::copy_n(palette, 256, GetPalette());
    std::vector<GifPixelType> indexes(static_cast<size_t>(GetWidth()));
    const auto readRow = [&](int32_t y) {
        if (DGifGetLine(gif.get(), IsPalettised() ? GetIndexRow(y) : indexes.data(), GetWidth()) == GIF_ERROR)
            throw ZException("Error loading GIF image data.");
        if (IsPalettised())
            return;
        ZColor* row = GetRow(y);
        for (const GifPixelType index : indexes)
            *row++ = palette[index];
    };
    // Interlaced rows come in four passes: for a height of 18 that is 0, 8, 16, then 4, 12, then
    // 2, 6, 10, 14, then the odd ones.
    if (gif->Image.Interlace) {
        constexpr struct {
            int32_t first, step;
        } passes[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
        for (const auto& pass : passes)
            for (int32_t y = pass.first; y < GetHeight(); y += pass.step)
                readRow(y);
    } else {
        for (int32_t y = 0; y < GetHeight(); ++y)
            readRow(y);
    }
}
