/*
 * Checks the image readers and the PNG writer against files built in memory, most formats by their
 * usual libraries and TGA and ZIMG by hand. MakeSamples pairs each file with a function that gives
 * the expected colour at a point, and several tests run through that one list: as it is, with
 * palettes kept, and with random damage. Further tests cover exact TGA pixels, error messages,
 * memory use for sizes that are merely claimed, files on disk, image sources and the decoding of
 * alpha differences.
 */
#include "data/file/testing/test_folder.h"
#include "data/package/resource_library.h"
#include "data/stream/compressed_stream.h"
#include "data/stream/memory_stream.h"
#include "gui/draw/image_source.h"
#include <array>
#include <cstring>
#include <functional>
#include <gif_lib.h>
#include <jpeglib.h>
#include <png.h>
#include <random>
#include <tiffio.h>

// The files are made here by the libraries that other programs make theirs with, always of the same little picture: red
// grows to the right, green downwards, and blue is what makes a grey of the sum.
static constexpr int Width = 21;
// Neither side is a multiple of 8 or 16, so the picture ends inside a JPEG block, an interlace
// group and a TIFF tile.
static constexpr int Height = 18;

// In the far corner, at 20 and 17, this gives red 240, green 238 and alpha 55, so nothing wraps
// within the picture. Alpha depends on x alone, which the ZIMG sample with alpha makes use of.
static ZColor ColorAt(int x, int y)
{
    return ZColor::Rgb(uint8_t(x * 12), uint8_t(y * 14), 100, uint8_t(255 - x * 10));
}

// Fields of 4 by 4 pixels in the greys 0, 85, 170 and 255: at 5 and 9 it is (1 + 2) % 4 * 85 =
// 255. Divided by 85 this is an index from 0 to 3, which fits in 2 bits.
static uint8_t GreyAt(int x, int y)
{
    return uint8_t((x / 4 + y / 4) % 4 * 85);
}

static ZColor Opaque(ZColor color)
{
    color.alpha = 255;
    return color;
}

// Samples of 8 or 16 bits, the high byte first; fewer bits are packed.
static std::string MakePng(int type, int bits, bool isInterlaced,
    const std::function<void(int x, int y, std::string& row)>& addPixel, const std::vector<ZColor>& palette = {},
    int width = Width, int height = Height)
{
    // addPixel appends the samples of one pixel to the row. If it is null, the file stops after
    // its header chunks, with neither pixels nor an end, which is what the test of huge claims
    // needs.
    std::string file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(
        png, &file,
        [](png_structp target, png_bytep bytes, size_t count) {
            static_cast<std::string*>(png_get_io_ptr(target))->append(reinterpret_cast<char*>(bytes), count);
        },
        [](png_structp) {});
    png_set_IHDR(png, info, png_uint_32(width), png_uint_32(height), bits, type,
        isInterlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    if (!palette.empty()) {
        std::vector<png_color> colors;
        std::string alphas;
        for (const ZColor color : palette) {
            colors.push_back({color.red, color.green, color.blue});
            alphas.push_back(char(color.alpha));
        }
        png_set_PLTE(png, info, colors.data(), int(colors.size()));
        // Written for any palette, even when all its colours are opaque.
        png_set_tRNS(png, info, reinterpret_cast<png_bytep>(alphas.data()), int(alphas.size()), nullptr);
    }
    png_write_info(png, info);
    if (addPixel) {
        // Lets addPixel give a whole byte for each index, also where the file holds 2 bits; libpng
        // does the packing.
        png_set_packing(png);
        const int passes = png_set_interlace_handling(png);
        // libpng wants the full rows in every pass and picks out the pixels that belong to it. A
        // file that isn't interlaced has one pass.
        for (int pass = 0; pass < passes; ++pass)
            for (int y = 0; y < height; ++y) {
                std::string row;
                for (int x = 0; x < width; ++x)
                    addPixel(x, y, row);
                png_write_row(png, reinterpret_cast<png_bytep>(row.data()));
            }
        png_write_end(png, info);
    }
    png_destroy_write_struct(&png, &info);
    return file;
}

// CMYK when there are four components, inverted as usual.
static std::string MakeJpeg(
    int components, bool isProgressive, int width = Width, int height = Height, int rows = Height)
{
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    // The library allocates the buffer and moves it as it grows, so bytes and size are valid only
    // once the destination has been ended. The buffer is then ours to free.
    jpeg_mem_dest(&jpeg, &bytes, &size);
    jpeg.image_width = JDIMENSION(width);
    jpeg.image_height = JDIMENSION(height);
    jpeg.input_components = components;
    jpeg.in_color_space = components == 1 ? JCS_GRAYSCALE : components == 3 ? JCS_RGB : JCS_CMYK;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, 100, TRUE);
    // No component is stored at a lower resolution. Otherwise neighbouring colours would blend,
    // and a tolerance of 3 could not hold.
    for (int i = 0; i < components; ++i)
        jpeg.comp_info[i].h_samp_factor = jpeg.comp_info[i].v_samp_factor = 1;
    if (isProgressive)
        jpeg_simple_progression(&jpeg);
    jpeg_start_compress(&jpeg, TRUE);
    for (int y = 0; y < rows; ++y) {
        std::vector<JSAMPLE> row;
        for (int x = 0; x < width; ++x) {
            const ZColor color = ColorAt(x, y);
            if (components == 1)
                row.push_back(GreyAt(x, y));
            else
                row.insert(row.end(), {color.red, color.green, color.blue});
            // Inverted, 255 means no black ink, and the other inks equal the light they let
            // through: red 240 is stored as 240 and comes back as 240 * 255 / 255.
            if (components == 4)
                row.push_back(255);
        }
        JSAMPROW pointer = row.data();
        jpeg_write_scanlines(&jpeg, &pointer, 1);
    }
    // jpeg_finish_compress raises an error when rows are missing. Ending the destination directly
    // keeps what has been written so far and leaves the file without an end marker.
    if (rows == height)
        jpeg_finish_compress(&jpeg);
    else
        jpeg.dest->term_destination(&jpeg);
    std::string file(reinterpret_cast<char*>(bytes), size);
    jpeg_destroy_compress(&jpeg);
    std::free(bytes);
    return file;
}

// Describes one TIFF variant. The defaults give 8 bits, one plane, LZW and the first row on top.
// Some samples fill the fields by position, so their order must not change.
struct TiffKind {
    uint16_t photometric;
    // Counts the alpha sample too, which is the last one: CMYK with alpha has 5.
    uint16_t samples;
    // With 16, each sample is its 8-bit value written twice.
    uint16_t bits = 8;
    // The kind of extra sample as TIFF numbers it, or 0 for a picture without alpha.
    uint16_t alpha = 0;
    bool isTiled = false;
    uint16_t planes = PLANARCONFIG_CONTIG;
    uint16_t compression = COMPRESSION_LZW;
    uint16_t orientation = ORIENTATION_TOPLEFT;
};

static std::string MakeTiff(const TiffKind& kind)
{
    // libtiff goes back to patch and read what it has written, so a string that only grows, as for
    // PNG and GIF, would not do.
    ZMemoryStream file;
    TIFF* tiff = TIFFClientOpen(
        "test", "w", &file,
        [](thandle_t to, void* bytes, tmsize_t count) -> tmsize_t {
            return static_cast<ZMemoryStream*>(to)->Read(bytes, count);
        },
        [](thandle_t to, void* bytes, tmsize_t count) {
            static_cast<ZMemoryStream*>(to)->Write(bytes, count);
            return count;
        },
        [](thandle_t to, toff_t offset, int origin) {
            auto& stream = *static_cast<ZMemoryStream*>(to);
            // The library writes behind the end, too.
            const int64_t position = int64_t(offset)
                + (origin == SEEK_END        ? stream.GetSize()
                        : origin == SEEK_CUR ? stream.GetPosition()
                                             : 0);
            // Grows the stream before seeking: at a size of 100, a seek to 120 first makes it 120
            // bytes long.
            if (position > stream.GetSize())
                stream.SetSize(position);
            stream.Seek(position);
            return toff_t(position);
        },
        [](thandle_t) { return 0; }, [](thandle_t to) { return toff_t(static_cast<ZMemoryStream*>(to)->GetSize()); },
        nullptr, nullptr);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, Width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, Height);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, kind.photometric);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, kind.samples);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, kind.bits);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, kind.planes);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, kind.compression);
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, kind.orientation);
    // The rows are handed over as RGB and libtiff converts them. The tag belongs to the JPEG
    // codec, so the compression must be set before it.
    if (kind.photometric == PHOTOMETRIC_YCBCR)
        TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    if (kind.alpha != 0)
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &kind.alpha);
    // The palette runs backwards, so a reader that takes indexes for greys is found out.
    // Multiplying by 257 stretches 8 bits to the 16 of a TIFF palette: 255 becomes 65535, and 85
    // becomes 21845.
    if (kind.photometric == PHOTOMETRIC_PALETTE) {
        std::array<uint16_t, 256> red{}, green{}, blue{};
        for (int i = 0; i < 256; ++i)
            red[size_t(i)] = green[size_t(i)] = blue[size_t(i)] = uint16_t((255 - i) * 257);
        TIFFSetField(tiff, TIFFTAG_COLORMAP, red.data(), green.data(), blue.data());
    }
    const auto sampleAt = [&](int x, int y, int sample) {
        const ZColor color = ColorAt(x, y);
        const uint8_t samples[] = {color.red, color.green, color.blue, color.alpha};
        // Alpha is dealt with first, which also keeps the fifth sample of CMYK with alpha from
        // being looked up among the four below.
        if (kind.alpha != 0 && sample == kind.samples - 1)
            return int(color.alpha);
        // Index 170 stands for grey 85, as the palette is reversed. Pictures with one or two
        // samples are grey, the others take their colour by sample number.
        int value = kind.photometric == PHOTOMETRIC_PALETTE ? 255 - GreyAt(x, y)
            : kind.samples <= 2                             ? GreyAt(x, y)
                                                            : samples[sample];
        // Inks are the opposite of light: red 240 becomes cyan 15, with no black. Multiplied alpha
        // loses precision: green 238 at alpha 55 becomes 51, which divides back to about 236, and
        // so that sample is allowed a difference of 3.
        if (kind.photometric == PHOTOMETRIC_SEPARATED)
            value = sample == 3 ? 0 : 255 - value;
        else if (kind.alpha == EXTRASAMPLE_ASSOCALPHA)
            value = (value * color.alpha + 127) / 255;
        return value;
    };
    // Pixels from fromX up to but not including toX, so that whole rows and the rows of tiles
    // share the code.
    const auto addRow = [&](std::string& bytes, int fromX, int toX, int y) {
        for (int x = fromX; x < toX; ++x)
            for (int sample = 0; sample < kind.samples; ++sample)
                bytes.append(kind.bits / 8, char(sampleAt(x, y, sample)));
    };
    if (kind.isTiled) {
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, 16);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, 16);
        // Four tiles are needed for 21 by 18 pixels. Each is filled to its full 16 by 16, and what
        // lies beyond the picture's edge is filler that wraps around without harm.
        for (int top = 0; top < Height; top += 16)
            for (int left = 0; left < Width; left += 16) {
                std::string tile;
                for (int y = top; y < top + 16; ++y)
                    addRow(tile, left, left + 16, y);
                TIFFWriteTile(tiff, tile.data(), uint32_t(left), uint32_t(top), 0, 0);
            }
    } else {
        for (int y = 0; y < Height; ++y) {
            std::string row;
            addRow(row, 0, Width, y);
            TIFFWriteScanline(tiff, row.data(), uint32_t(y), 0);
        }
    }
    // Writes the directory, without which the bytes are no complete TIFF, so it has to come before
    // they are fetched.
    TIFFClose(tiff);
    return std::string(file.GetBytes());
}

// Two pictures, the second one black. The colours are greys; the last one is transparent if asked for.
static std::string MakeGif(bool isInterlaced, bool hasGlobalMap, bool hasLocalMap, bool isTransparent)
{
    std::string file;
    GifFileType* gif = EGifOpen(
        &file,
        [](GifFileType* to, const GifByteType* bytes, int count) {
            static_cast<std::string*>(to->UserData)->append(reinterpret_cast<const char*>(bytes), size_t(count));
            return count;
        },
        nullptr);
    const GifColorType greys[] = {{0, 0, 0}, {85, 85, 85}, {170, 170, 170}, {255, 255, 255}};
    // Nearly black, so that a reader which takes the global map although the picture has its own
    // gives clearly wrong colours.
    const GifColorType others[] = {{1, 2, 3}, {1, 2, 3}, {1, 2, 3}, {1, 2, 3}};
    ColorMapObject* map = GifMakeMapObject(4, greys);
    ColorMapObject* otherMap = GifMakeMapObject(4, others);
    EGifSetGifVersion(gif, true);
    // The true colours go into the global map only if the picture has none of its own. With both,
    // the misleading map stands here; with just a local one, none does.
    EGifPutScreenDesc(gif, Width, Height, 8, 0, !hasLocalMap ? map : hasGlobalMap ? otherMap : nullptr);
    // An extension of another kind, which the reader must step over on its way to the picture.
    EGifPutComment(gif, "a comment");
    if (isTransparent) {
        // The last value is the index of the transparent colour, here white.
        const GraphicsControlBlock control{DISPOSAL_UNSPECIFIED, false, 10, 3};
        GifByteType bytes[4];
        EGifGCBToExtension(&control, bytes);
        EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, sizeof bytes, bytes);
    }
    EGifPutImageDesc(gif, 0, 0, Width, Height, isInterlaced, hasLocalMap ? map : nullptr);
    std::vector<int> order;
    for (int y = 0; y < Height; ++y)
        order.push_back(y);
    if (isInterlaced) {
        // Numbers the pass a row belongs to. The sort is stable, so rows stay in rising order
        // within a pass: 0, 8, 16, 4, 12, 2, 6, 10, 14, 1, 3 and so on.
        const auto pass = [](int y) { return y % 8 == 0 ? 0 : y % 8 == 4 ? 1 : y % 4 == 2 ? 2 : 3; };
        std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return pass(a) < pass(b); });
    }
    for (const int y : order) {
        GifPixelType row[Width];
        for (int x = 0; x < Width; ++x)
            row[x] = GreyAt(x, y) / 85;
        EGifPutLine(gif, row, Width);
    }
    // If a reader went on to this picture, its size of 1 by 1 would show it.
    EGifPutImageDesc(gif, 0, 0, 1, 1, false, hasLocalMap ? map : nullptr);
    GifPixelType black = 0;
    EGifPutLine(gif, &black, 1);
    GifFreeMapObject(map);
    GifFreeMapObject(otherMap);
    EGifCloseFile(gif, nullptr);
    if (!hasGlobalMap && !hasLocalMap) {
        // The library writes no such file, though it may exist.
        file[10] &= 0x7F;
        // The map follows 6 bytes of signature and 7 of screen description, and has 4 colours of 3
        // bytes. Clearing the top bit of byte 10 has just told readers that there is none.
        file.erase(13, 3 * 4);
    }
    return file;
}

// Keeps the low 8 bits of each number. TgaHeader relies on that to split a size: 300 becomes 44,
// followed by 300 >> 8 = 1.
static std::string Bytes(std::initializer_list<int> bytes)
{
    return {bytes.begin(), bytes.end()};
}

// The leading 3 is the length of the text appended at the end, which a reader has to skip before
// the palette or the pixels.
static std::string TgaHeader(
    int mapType, int type, int mapSize, int mapBits, int width, int height, int bits, int descriptor)
{
    return Bytes({3, mapType, type, 0, 0, mapSize, mapSize >> 8, mapBits, 0, 0, 0, 0, width, width >> 8, height,
               height >> 8, bits, descriptor})
        + "id.";
}

static std::string MakeTga(bool isPacked, int bits)
{
    std::string file = TgaHeader(0, isPacked ? 10 : 2, 0, 0, Width, Height, bits, 0);
    // A descriptor of 0 means that the bottom row comes first, hence the loop from the last row
    // down.
    for (int y = Height - 1; y >= 0; --y) {
        // A packet head with its top bit clear announces one pixel more than its value,
        // unrepeated: 20 stands for the 21 pixels of this row.
        if (isPacked)
            file += char(Width - 1);
        for (int x = 0; x < Width; ++x) {
            const ZColor color = ColorAt(x, y);
            // A ZColor lies in memory as blue, green, red, alpha, the order of TGA. For 24 bits
            // the first three bytes are taken and alpha is left out.
            file.append(reinterpret_cast<const char*>(&color), size_t(bits / 8));
        }
    }
    return file;
}

static std::string Compress(std::string_view bytes)
{
    ZMemoryStream packed;
    ZZlibStream zlib(packed, ZCompression::Compress);
    zlib.Write(bytes.data(), int64_t(bytes.size()));
    // Pushes out what the compressor still holds, so the bytes must not be fetched earlier.
    zlib.Finish();
    return std::string(packed.GetBytes());
}

// After the mark come eight 32-bit numbers in the machine's own byte order, then the two parts,
// whose lengths are taken from the arguments and so agree with the data.
static std::string MakeZimg(int32_t width, int32_t height, int32_t blockRows, int32_t type, std::string_view first,
    std::string_view second = {})
{
    std::string file = "ZIMG";
    for (const int32_t value : {width, height, blockRows, type, int32_t(first.size()), int32_t(second.size()), -1, -1})
        file.append(reinterpret_cast<const char*>(&value), 4);
    return file.append(first).append(second);
}

static void Load(ZBitmap& bitmap, std::string_view file)
{
    ZMemoryStream stream(file.data(), int64_t(file.size()));
    LoadImage(bitmap, stream);
}

// Asks a decoder to keep palettes, which LoadImage has no way to do. JPEG and ZIMG data fall
// through to the TGA reader here, so samples of those kinds can't be expected to load.
static void LoadUnexpanded(ZBitmap& bitmap, std::string_view file)
{
    ZMemoryStream stream(file.data(), int64_t(file.size()));
    if (file.starts_with("\x89PNG"))
        bitmap.LoadPng(stream, false);
    else if (file.starts_with("GIF8"))
        bitmap.LoadGif(stream, false);
    else if (file.starts_with("II*"))
        bitmap.LoadTiff(stream, false);
    else
        bitmap.LoadTga(stream, false);
}

namespace {
struct Sample {
    const char* name;
    std::string file;
    // A plain function pointer, so the lambdas given for it can't capture anything.
    ZColor (*expected)(int x, int y);
    // The largest difference allowed in red, green and blue. Alpha has to match exactly.
    int tolerance = 0;
};
}

static std::vector<Sample> MakeSamples()
{
    const auto color = [](int x, int y) { return ColorAt(x, y); };
    const auto opaque = [](int x, int y) { return Opaque(ColorAt(x, y)); };
    const auto grey = [](int x, int y) { return ZColor::Rgb(GreyAt(x, y), GreyAt(x, y), GreyAt(x, y)); };
    const auto greyWithAlpha
        = [](int x, int y) { return ZColor::Rgb(GreyAt(x, y), GreyAt(x, y), GreyAt(x, y), ColorAt(x, y).alpha); };
    const auto whiteIsClear = [](int x, int y) {
        return ZColor::Rgb(GreyAt(x, y), GreyAt(x, y), GreyAt(x, y), GreyAt(x, y) == 255 ? 0 : 255);
    };
    // Without any map the reader falls back on the web-safe colours, whose first entries go up in
    // blue by 51: index 2 is expected as blue 102.
    const auto cube = [](int x, int y) { return ZColor::Rgb(0, 0, uint8_t(GreyAt(x, y) / 85 * 51)); };

    const auto addRgb = [](int x, int y, std::string& row) {
        const ZColor c = ColorAt(x, y);
        row += {char(c.red), char(c.green), char(c.blue)};
    };
    const auto addRgba = [](int x, int y, std::string& row) {
        const ZColor c = ColorAt(x, y);
        row += {char(c.red), char(c.green), char(c.blue), char(c.alpha)};
    };
    // The low byte of each sample is 9 and must vanish when 16 bits are cut to 8.
    const auto addRgb16 = [](int x, int y, std::string& row) {
        const ZColor c = ColorAt(x, y);
        row += {char(c.red), 9, char(c.green), 9, char(c.blue), 9};
    };
    const auto addGreyAndAlpha
        = [](int x, int y, std::string& row) { row += {char(GreyAt(x, y)), char(ColorAt(x, y).alpha)}; };
    // Serves palettes and also greys of 2 bits, where the reader has to stretch 3 to 255.
    const auto addIndex = [](int x, int y, std::string& row) { row += char(GreyAt(x, y) / 85); };
    const std::vector<ZColor> greys
        = {ZColor::Rgb(0, 0, 0), ZColor::Rgb(85, 85, 85), ZColor::Rgb(170, 170, 170), ZColor::Rgb(255, 255, 255, 0)};

    // The descriptor 0x20 puts the top row first, to suit the loop below. The palette is copied as
    // it lies in memory, 4 colours of 4 bytes.
    std::string mappedTga = TgaHeader(1, 1, 4, 32, Width, Height, 8, 0x20);
    mappedTga.append(reinterpret_cast<const char*>(greys.data()), 16);
    // Since alpha doesn't change from row to row, all rows after the first five can be written as
    // 128, which stands for a difference of zero.
    std::string colors, alphas;
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x) {
            const ZColor c = ColorAt(x, y);
            colors.append(reinterpret_cast<const char*>(&c), 4);
            // In blocks of 5 rows, each but the first as difference to it.
            alphas += char(y < 5 ? c.alpha : 128);
            addIndex(x, y, mappedTga);
        }
    const std::string jpeg = MakeJpeg(3, false);

    // Names count: PalettesThatAreKept leaves samples out by how their names begin and expects the
    // others by full name, in this order.
    return {
        {"PNG, RGBA", MakePng(PNG_COLOR_TYPE_RGBA, 8, false, addRgba), color},
        {"PNG, RGBA interlaced", MakePng(PNG_COLOR_TYPE_RGBA, 8, true, addRgba), color},
        {"PNG, RGB", MakePng(PNG_COLOR_TYPE_RGB, 8, false, addRgb), opaque},
        {"PNG, RGB in 16 bits", MakePng(PNG_COLOR_TYPE_RGB, 16, false, addRgb16), opaque},
        {"PNG, grey with alpha", MakePng(PNG_COLOR_TYPE_GRAY_ALPHA, 8, false, addGreyAndAlpha), greyWithAlpha},
        {"PNG, grey in 2 bits", MakePng(PNG_COLOR_TYPE_GRAY, 2, false, addIndex), grey},
        {"PNG, palette in 8 bits", MakePng(PNG_COLOR_TYPE_PALETTE, 8, false, addIndex, greys), whiteIsClear},
        {"PNG, palette in 2 bits interlaced", MakePng(PNG_COLOR_TYPE_PALETTE, 2, true, addIndex, greys), whiteIsClear},
        {"JPEG", jpeg, opaque, 3},
        {"JPEG, progressive", MakeJpeg(3, true), opaque, 3},
        {"JPEG, grey", MakeJpeg(1, false), grey, 3},
        {"JPEG, CMYK", MakeJpeg(4, false), opaque, 3},
        {"TIFF, RGB", MakeTiff({PHOTOMETRIC_RGB, 3}), opaque},
        {"TIFF, tiled", MakeTiff({.photometric = PHOTOMETRIC_RGB, .samples = 3, .isTiled = true}), opaque},
        {"TIFF, alpha", MakeTiff({.photometric = PHOTOMETRIC_RGB, .samples = 4, .alpha = EXTRASAMPLE_UNASSALPHA}),
            color},
        {"TIFF, multiplied alpha",
            MakeTiff({.photometric = PHOTOMETRIC_RGB, .samples = 4, .alpha = EXTRASAMPLE_ASSOCALPHA}), color, 3},
        {"TIFF, grey", MakeTiff({.photometric = PHOTOMETRIC_MINISBLACK, .samples = 1, .compression = COMPRESSION_NONE}),
            grey},
        {"TIFF, palette", MakeTiff({PHOTOMETRIC_PALETTE, 1}), grey},
        {"TIFF, CMYK", MakeTiff({PHOTOMETRIC_SEPARATED, 4}), opaque},
        {"TIFF, CMYK and alpha", MakeTiff({PHOTOMETRIC_SEPARATED, 5, 8, EXTRASAMPLE_UNASSALPHA}), color},
        {"TIFF, grey and alpha in tiles", MakeTiff({PHOTOMETRIC_MINISBLACK, 2, 8, EXTRASAMPLE_UNASSALPHA, true}),
            greyWithAlpha},
        {"TIFF, palette and alpha", MakeTiff({PHOTOMETRIC_PALETTE, 2, 8, EXTRASAMPLE_UNASSALPHA}), greyWithAlpha},
        {"TIFF, YCbCr", MakeTiff({.photometric = PHOTOMETRIC_YCBCR, .samples = 3, .compression = COMPRESSION_JPEG}),
            opaque, 16},
        {"GIF", MakeGif(false, true, false, false), grey},
        {"GIF, interlaced", MakeGif(true, true, false, false), grey},
        {"GIF, two palettes", MakeGif(false, true, true, false), grey},
        {"GIF, own palette only", MakeGif(false, false, true, false), grey},
        {"GIF, no palette", MakeGif(false, false, false, false), cube},
        {"GIF, transparent", MakeGif(false, true, false, true), whiteIsClear},
        {"TGA in 24 bits", MakeTga(false, 24), opaque},
        {"TGA in 32 bits", MakeTga(false, 32), color},
        {"TGA in 24 bits, packed", MakeTga(true, 24), opaque},
        {"TGA in 32 bits, packed", MakeTga(true, 32), color},
        {"TGA, palette", mappedTga, whiteIsClear},
        {"ZIMG", MakeZimg(Width, Height, 0, 0, Compress(colors)), color},
        {"ZIMG, JPEG", MakeZimg(Width, Height, 0, 1, jpeg), opaque, 3},
        // What follows the JPEG data in its part is skipped.
        {"ZIMG, JPEG with alpha", MakeZimg(Width, Height, 5, 2, jpeg + std::string(70000, 'x'), Compress(alphas)),
            color, 3},
    };
}

// A failed ASSERT leaves just this function, so a caller hears of the first wrong pixel of a
// sample and then goes on with the next.
static void ExpectSample(const ZBitmap& bitmap, const Sample& sample)
{
    ASSERT_EQ(bitmap.GetWidth(), Width);
    ASSERT_EQ(bitmap.GetHeight(), Height);
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x) {
            const ZColor actual = bitmap.GetPixel(x, y);
            const ZColor expected = sample.expected(x, y);
            // The bytes are widened to int before the subtraction, so 3 and 5 differ by 2 in
            // either order.
            const auto isNear = [&](uint8_t a, uint8_t b) { return std::abs(a - b) <= sample.tolerance; };
            ASSERT_TRUE(actual.alpha == expected.alpha && isNear(actual.red, expected.red)
                && isNear(actual.green, expected.green) && isNear(actual.blue, expected.blue))
                << x << ' ' << y << ' ' << actual.ToHexText().ToUtf8() << ", not " << expected.ToHexText().ToUtf8();
        }
}

TEST(ImageFiles, WhatOtherProgramsWrite)
{
    for (const Sample& sample : MakeSamples()) {
        SCOPED_TRACE(sample.name);
        ZBitmap bitmap;
        ASSERT_NO_THROW(Load(bitmap, sample.file));
        ExpectSample(bitmap, sample);
    }
}

TEST(ImageFiles, PalettesThatAreKept)
{
    std::vector<std::string> palettised;
    for (const Sample& sample : MakeSamples()) {
        const std::string name = sample.name;
        if (name.starts_with("JPEG") || name.starts_with("ZIMG"))
            continue;
        SCOPED_TRACE(name);
        // Starts with pixels of its own, which the loader has to replace, whether by indexes or by
        // colours.
        ZBitmap bitmap(Width, Height);
        ASSERT_NO_THROW(LoadUnexpanded(bitmap, sample.file));
        // Compares colours through a converted copy, so the bitmap itself keeps its palette for
        // the checks that follow.
        ExpectSample(bitmap.InTrueColor(), sample);
        if (!bitmap.IsPalettised())
            continue;
        palettised.push_back(name);

        // A saved picture keeps its palette, and the chunk for alpha is there only if something is transparent.
        ZMemoryStream file;
        bitmap.SavePng(file);
        const ZColor* palette = bitmap.GetPalette();
        // Looks at all 256 entries, also those no pixel uses, just as the writer does when it
        // decides on the chunk.
        const bool isOpaque = std::all_of(palette, palette + 256, [](ZColor color) { return color.alpha == 255; });
        EXPECT_EQ(file.GetBytes().find("tRNS") == std::string_view::npos, isOpaque);
        ZBitmap saved;
        LoadUnexpanded(saved, file.GetBytes());
        ASSERT_TRUE(saved.IsPalettised());
        EXPECT_TRUE(std::equal(palette, palette + 256, saved.GetPalette()));
        // Compares all rows in one go, which counts on index rows lying next to each other without
        // gaps. The row at Height serves as the end.
        EXPECT_TRUE(std::equal(bitmap.GetIndexRow(0), bitmap.GetIndexRow(Height), saved.GetIndexRow(0)));
    }
    // Pictures with alpha beside their index or grey are missing here because they come out in
    // true colour, and so does the TIFF in plain grey.
    EXPECT_EQ(palettised,
        (std::vector<std::string>{"PNG, grey in 2 bits", "PNG, palette in 8 bits", "PNG, palette in 2 bits interlaced",
            "TIFF, palette", "GIF", "GIF, interlaced", "GIF, two palettes", "GIF, own palette only", "GIF, no palette",
            "GIF, transparent", "TGA, palette"}));
}

TEST(ImageFiles, TgaPixels)
{
    // The two bytes of the first case form 0x801F: blue 31 becomes 31 * 8 = 248, and the set top
    // bit becomes alpha 128. With that bit clear the alpha is 0. In the palette of one colour,
    // index 1 lies past the end and turns white.
    struct {
        const char* name;
        std::string file;
        // Rows from the top, whatever the order in the file. In the case of the packets, 0x82
        // repeats index 1 three times, across the end of the first row; 0x05 then announces six
        // single pixels, of which one still fits, and the rest is dropped.
        std::vector<ZColor> expected;
    } cases[] = {
        {"5 bits a colour", TgaHeader(0, 2, 0, 0, 2, 1, 16, 0x20) + Bytes({0x1F, 0x80, 0x1F, 0}),
            {ZColor::Rgb(0, 0, 248, 128), ZColor::Rgb(0, 0, 248, 0)}},
        {"5 bits a colour, invisible", TgaHeader(0, 2, 0, 0, 1, 1, 16, 0) + Bytes({0x1F, 0}),
            {ZColor::Rgb(0, 0, 248, 0)}},
        {"from the bottom", TgaHeader(0, 3, 0, 0, 1, 2, 8, 0) + Bytes({1, 2}),
            {ZColor::Rgb(2, 2, 2), ZColor::Rgb(1, 1, 1)}},
        {"from the top", TgaHeader(0, 3, 0, 0, 1, 2, 8, 0x20) + Bytes({1, 2}),
            {ZColor::Rgb(1, 1, 1), ZColor::Rgb(2, 2, 2)}},
        {"palette", TgaHeader(1, 1, 1, 24, 2, 1, 8, 0) + Bytes({3, 2, 1, 0, 1}),
            {ZColor::Rgb(1, 2, 3), ZColor::Rgb(255, 255, 255)}},
        {"packets over the row's end",
            TgaHeader(1, 9, 2, 32, 2, 2, 8, 0x20) + Bytes({3, 2, 1, 0, 6, 5, 4, 9, 0x82, 1, 0x05, 0}),
            {ZColor::Rgb(4, 5, 6, 9), ZColor::Rgb(4, 5, 6, 9), ZColor::Rgb(4, 5, 6, 9), ZColor::Rgb(1, 2, 3, 0)}},
        {"nothing", TgaHeader(0, 2, 0, 0, 0, 5, 24, 0), {}},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.name);
        ZBitmap bitmap;
        // Both ways of loading reuse one bitmap and must end in the same colours. A width of 0 is
        // no error but gives an empty picture.
        for (const auto load : {Load, LoadUnexpanded}) {
            ASSERT_NO_THROW(load(bitmap, c.file));
            bitmap.ConvertToTrueColor();
            const ZColor* pixels = bitmap.GetPixels();
            EXPECT_EQ(std::vector<ZColor>(pixels, pixels + size_t(bitmap.GetWidth()) * size_t(bitmap.GetHeight())),
                c.expected);
        }
    }
}

TEST(ImageFiles, Damage)
{
    const std::string png = MakePng(PNG_COLOR_TYPE_GRAY, 8, false, [](int, int, std::string& row) { row += 'x'; });
    const std::string jpeg = MakeJpeg(1, false);
    // Unpacks to one byte a pixel, 378 in all. That suits an alpha plane but is a quarter of what
    // full colours need, so the last case runs out of data.
    const std::string alphas = Compress(std::string(Width * Height, 'x'));
    struct {
        const char* name;
        std::string file;
        // Just the start of the expected text, since what follows may come from a library. An
        // empty string accepts any message.
        const char* message;
    } cases[] = {
        {"nothing", "", "Invalid file contents. No TGA header present."},
        {"text", "This is a text and no picture at all.", "Invalid file contents. Invalid TGA header."},
        {"TGA with 16 bits in its palette", TgaHeader(1, 1, 2, 16, 2, 2, 8, 0) + "0123456789",
            "Invalid file contents. Invalid TGA header."},
        {"TGA with 15 bits", TgaHeader(0, 2, 0, 0, 2, 2, 15, 0) + "0123456789", "TGA image file is corrupt."},
        {"TGA, cut", MakeTga(true, 24).substr(0, 500), "Could not read the required data from stream."},
        {"PNG, cut", png.substr(0, png.size() - 30), "Error loading a PNG file."},
        {"PNG, changed", std::string(png).replace(50, 1, "~"), "Error loading a PNG file."},
        {"JPEG, empty", "\xFF\xD8\xFF", "Error loading JPEG file - "},
        {"TIFF, empty", std::string("II*\0", 4), ""},
        {"TIFF, turned", MakeTiff({.photometric = PHOTOMETRIC_RGB, .samples = 3, .orientation = ORIENTATION_LEFTBOT}),
            "Invalid image orientation."},
        {"TIFF in 16 bits", MakeTiff({PHOTOMETRIC_RGB, 3, 16}), "The image does not have 8 bit-per-sample resolution."},
        {"TIFF, separate planes",
            MakeTiff({.photometric = PHOTOMETRIC_RGB, .samples = 3, .planes = PLANARCONFIG_SEPARATE}),
            "Only planar TIFF files are supported."},
        {"GIF without a picture", std::string("GIF89a\1\0\1\0\0\0\0;", 14), "No images found in the GIF file."},
        {"GIF, cut", MakeGif(false, true, false, false).substr(0, 70), "Error loading GIF image data."},
        {"ZIMG, too wide", MakeZimg(262145, 1, 0, 0, "x"), "ZIMG file is corrupt."},
        {"ZIMG, negative", MakeZimg(1, -1, 0, 0, "x"), "ZIMG file is corrupt."},
        {"ZIMG, newer", MakeZimg(1, 1, 0, 3, "x"), "Unknown ZIMG file type. Please update the software."},
        {"ZIMG with a smaller JPEG", MakeZimg(Width + 1, Height, 0, 2, jpeg, alphas), "ZIMG file is corrupt."},
        {"ZIMG without its pixels", MakeZimg(Width, Height, 0, 0, alphas),
            "Could not read the required data from stream."},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Has pixels from the beginning, so that being empty afterwards proves that a failed load
        // frees them.
        ZBitmap bitmap(2, 2);
        try {
            Load(bitmap, c.file);
            ADD_FAILURE();
        } catch (const ZException& exception) {
            EXPECT_EQ(exception.GetMessage().ToUtf8().substr(0, std::strlen(c.message)), c.message);
        }
        EXPECT_TRUE(bitmap.IsEmpty());
    }

    // Half a photograph is better than none.
    ZBitmap bitmap;
    // The cut falls behind the first row, so a pixel from there must be right, with grey 85 at 20
    // and 0. The JPEG reader ends such a file itself and raises no error.
    Load(bitmap, jpeg.substr(0, jpeg.size() * 3 / 4));
    EXPECT_EQ(bitmap.GetHeight(), Height);
    EXPECT_NEAR(bitmap.GetPixel(20, 0).red, GreyAt(20, 0), 3);
}

// The thread sanitizer writes to all that calloc gives.
#ifdef __SANITIZE_THREAD__
static constexpr bool IsUnusedMemoryFree = false;
#else
// Tells whether zeroed memory costs nothing until it is written to. The tests that measure peak
// memory depend on it and are skipped or cut short otherwise.
static constexpr bool IsUnusedMemoryFree = true;
#endif

// The most memory that the process ever had, in MB.
static int PeakMemory()
{
    // Linux gives the peak as a line of text in kB, and the 6 skips its label. The value never
    // falls, so tests can only compare it with an earlier reading.
    ZFileStream status("/proc/self/status");
    std::string text(4096, '\0');
    text.resize(size_t(status.Read(text.data(), int64_t(text.size()))));
    return std::atoi(text.c_str() + text.find("VmHWM:") + 6) / 1024;
}

TEST(ImageFiles, AFewBytesThatClaimAHugePicture)
{
    if (!IsUnusedMemoryFree)
        GTEST_SKIP();
    // At 4 bytes a pixel this makes 1,024,000,000 bytes, far above the 300 MB allowed below.
    constexpr int Side = 16000;
    std::string tiff = MakeTiff({PHOTOMETRIC_RGB, 3});
    // Width and height are the first two entries of the directory.
    uint32_t directory;
    // Bytes 4 to 7 of a TIFF hold the position of its directory.
    std::memcpy(&directory, &tiff[4], 4);
    // A directory starts with a 2-byte count, and an entry takes 12 bytes with its value at 8. So
    // the width lies at 10 and the height at 22 from the start. Copying 2 bytes takes the low half
    // of Side on a little-endian machine, and 16000 fits in it.
    for (const int entry : {0, 1})
        std::memcpy(&tiff[directory + 2 + 12 * entry + 8], &Side, 2);
    std::string gif = MakeGif(true, true, false, false);
    // Finds the picture's description by its mark and the four zero bytes of its position. Width
    // and height follow at 5 and 7.
    const size_t image = gif.find(std::string("\x2C\0\0\0\0", 5));
    std::memcpy(&gif[image + 5], &Side, 2);
    std::memcpy(&gif[image + 7], &Side, 2);
    struct {
        const char* name;
        std::string file;
    } cases[] = {
        {"PNG", MakePng(PNG_COLOR_TYPE_RGBA, 8, false, nullptr, {}, Side, Side) + std::string(50, 'x')},
        {"JPEG", MakeJpeg(3, false, Side, Side, 1)},
        {"JPEG, progressive", MakeJpeg(3, true, Side, Side, 1)},
        {"JPEG with a proper end", MakeJpeg(3, false, Side, Side, 1) + "\xFF\xD9"},
        {"TIFF", tiff},
        {"GIF", gif},
        {"TGA", TgaHeader(0, 2, 0, 0, Side, Side, 32, 0)},
        {"ZIMG", MakeZimg(Side, Side, 0, 0, Compress("x"))},
        {"larger than any", TgaHeader(0, 10, 0, 0, 65535, 65535, 32, 0)},
    };
    // Taken after the files are built, so the memory spent on making them isn't counted.
    const int before = PeakMemory();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ZBitmap bitmap;
        EXPECT_THROW(Load(bitmap, c.file), ZException);
        EXPECT_THROW(LoadUnexpanded(bitmap, c.file), ZException);
        // A picture of that size takes 1000.
        EXPECT_LT(PeakMemory() - before, 300);
    }
}

TEST(ImageFiles, ThousandsOfDamagedFiles)
{
    if (!IsUnusedMemoryFree)
        GTEST_SKIP();
    // A fixed seed, so that a failure comes back when the test is run again.
    std::mt19937 random(1);
    int loaded = 0, refused = 0;
    const int before = PeakMemory();
    for (const Sample& sample : MakeSamples()) {
        SCOPED_TRACE(sample.name);
        for (int i = 0; i < 300; ++i) {
            std::string file = sample.file;
            // Mostly near the start, where the sizes are.
            for (int changes = 1 + int(random() % 4); changes > 0; --changes)
                file[random() % (random() % 2 ? file.size() : std::min<size_t>(file.size(), 100))] = char(random());
            // One file in four is also cut, possibly down to nothing.
            if (random() % 4 == 0)
                file.resize(random() % file.size());
            ZBitmap bitmap;
            try {
                // Every third round takes the way that keeps palettes. An exception of another
                // type than ZException is not caught here and fails the test.
                if (i % 3 == 0)
                    LoadUnexpanded(bitmap, file);
                else
                    Load(bitmap, file);
                ++loaded;
            } catch (const ZException& exception) {
                EXPECT_FALSE(exception.GetMessage().IsEmpty());
                ++refused;
            }
        }
    }
    // Both counts must be high, or the damage would be too mild or too heavy to reach much of the
    // decoders.
    EXPECT_GT(loaded, 500);
    EXPECT_GT(refused, 500);
    EXPECT_LT(PeakMemory() - before, 300);
}

using ImageFolder = FolderTest;

TEST_F(ImageFolder, PngFilesKeepEveryPixel)
{
    ZBitmap saved(Width, Height);
    // Alpha varies along the row, so the comparison below also notices a file that loses it.
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x)
            saved.GetRow(y)[x] = ColorAt(x, y);
    // A misleading name is no matter.
    const ZString path = Path("picture.jpg");
    saved.SavePngFile(path);
    ZBitmap loaded;
    LoadImageFile(loaded, path);
    ASSERT_EQ(loaded.GetWidth(), Width);
    // Takes the pixels as one block, which needs rows without gaps between them.
    EXPECT_TRUE(std::equal(saved.GetPixels(), saved.GetPixels() + Width * Height, loaded.GetPixels()));

    // What can't be saved leaves the old file alone.
    EXPECT_THROW(ZBitmap().SavePngFile(path), ZException);
    {
        // Lives just for this block, so the disk is back to normal when the old file is read
        // again.
        const platform::testing::FullDisk disk(40);
        EXPECT_THROW(saved.SavePngFile(path), ZException);
    }
    EXPECT_NO_THROW(LoadImageFile(loaded, path));

    try {
        LoadImageFile(loaded, Path("missing.png"));
        ADD_FAILURE();
    } catch (const ZException& exception) {
        EXPECT_EQ(exception.GetMessage(), ZString("Could not load image \"") + Path("missing.png") + "\".");
    }
    // The bitmap still held the picture from before, and the failed load has to clear it.
    EXPECT_TRUE(loaded.IsEmpty());
}

TEST_F(ImageFolder, ReadersOfOneFormat)
{
    Save("picture.tga", MakeTga(true, 32));
    Save("picture.tif", MakeTiff({PHOTOMETRIC_RGB, 4, 8, EXTRASAMPLE_UNASSALPHA}));
    ZResourceLibrary library;
    library.Add("picture", MakeTga(false, 32));
    ZBitmap tga, tiff, resource, png;
    tga.LoadTgaFile(Path("picture.tga"));
    tiff.LoadTiffFile(Path("picture.tif"));
    resource.LoadTgaResource(library, "picture");
    tga.SavePngFile(Path("picture.png"));
    png.LoadPngFile(Path("picture.png"));
    // At this point red is 60, green 98, blue 100 and alpha 205. All four differ, so swapped
    // channels would show.
    for (const ZBitmap* bitmap : {&tga, &tiff, &resource, &png})
        EXPECT_EQ(bitmap->GetPixel(5, 7), ColorAt(5, 7));
    // The readers of one format don't look at the mark to choose another, so a TGA given to the
    // PNG reader is an error.
    EXPECT_THROW(png.LoadPngFile(Path("picture.tga")), ZException);
}

TEST_F(ImageFolder, SourcesLoadOnce)
{
    // One pixel, given as blue, green, red, alpha.
    const std::string file = MakeZimg(1, 1, 0, 0, Compress(Bytes({200, 0, 0, 255})));
    ZImageSource memory, copy, missing, copyOfMissing;
    memory.data = file;
    copy.copyOf = &memory;
    // Darkens by 100 of 255 steps, which takes blue from 200 to 100.
    copy.colorize = {.enabled = true, .brightness = -100 / 255.};
    missing.path = Path("none.zimg");
    copyOfMissing.copyOf = &missing;

    EXPECT_FALSE(memory.IsLoaded());
    // The copy is asked first, while its original is still unloaded, and has to bring about that
    // loading. The original must then still show 200, so the colouring may not touch its pixels.
    EXPECT_EQ(copy.GetBitmap().GetPixel(0, 0), ZColor::Rgb(0, 0, 100));
    EXPECT_EQ(memory.GetBitmap().GetPixel(0, 0), ZColor::Rgb(0, 0, 200));
    // The same address twice means that the second call hands out the bitmap already there.
    EXPECT_EQ(&memory.GetBitmap(), &memory.GetBitmap());

    const auto messageOf = [](ZImageSource& source) {
        try {
            source.GetBitmap();
            return ZString();
        } catch (const ZException& exception) {
            return exception.GetMessage();
        }
    };
    // A missing file counts as an error for the copy, while the source itself gives an empty
    // bitmap without an exception, seen here as an empty message.
    EXPECT_EQ(messageOf(copyOfMissing), "Error loading image from a copy.");
    EXPECT_EQ(messageOf(missing), "");
    EXPECT_TRUE(missing.GetBitmap().IsEmpty());
}

TEST(FilmStrips, DifferencesToThePictureAbove)
{
    ZBitmap strip(1, 3);
    // In rows that hold differences, 128 means no change, so 130 adds 2 to the row one block
    // above.
    for (int y = 0; y < 3; ++y)
        strip.GetRow(y)[0] = ZColor::Rgb(0, 0, 0, uint8_t(y == 0 ? 10 : 130));
    ZBitmap unchanged = strip;
    // Block heights that make no sense here, negative or far beyond the picture, must leave the
    // pixels as they are.
    unchanged.DecodeBlockDeltas(-1);
    unchanged.DecodeBlockDeltas(INT32_MAX);
    EXPECT_EQ(unchanged.GetPixel(0, 1).alpha, 130);
    // With blocks of one row each result is the base of the next: 10 + 2 = 12, then 12 + 2 = 14.
    strip.DecodeBlockDeltas(1);
    EXPECT_EQ(strip.GetPixel(0, 1).alpha, 12);
    EXPECT_EQ(strip.GetPixel(0, 2).alpha, 14);

    const uint8_t alphas[] = {10, 20, 130, 140};
    ZBitmap four(1, 4);
    ZMemoryStream stream(alphas, sizeof alphas);
    // Blocks of two rows: the first two alphas stand as they are, then 10 + 2 = 12 and 20 + 12 =
    // 32.
    four.ReadDeltaAlphaPlane(2, stream);
    const uint8_t expected[] = {10, 20, 12, 32};
    for (int y = 0; y < 4; ++y)
        EXPECT_EQ(four.GetPixel(0, y).alpha, expected[y]);
    // The first call has used up all four bytes, so another must fail for want of data.
    EXPECT_THROW(four.ReadDeltaAlphaPlane(2, stream), ZException);
}
