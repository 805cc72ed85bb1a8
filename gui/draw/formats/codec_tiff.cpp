#include "data/stream/stream.h"
#include "gui/draw/image.h"
#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <memory>
#include <tiffio.h>

static constexpr const char* Corrupt = "TIFF image file is corrupt.";

namespace {
struct TiffSource {
    ZStream& stream;
    // Where the file begins in the stream.
    int64_t start;
    // What no single piece of a file of this size can need.
    int64_t maxMemory;
    // The first error; the later ones follow from it.
    ZString message;

    // A call from libtiff, which knows failures but no exceptions.
    template <class Body> static int64_t Call(thandle_t source, int64_t failed, Body&& body)
    {
        auto& self = *static_cast<TiffSource*>(source);
        try {
            return body(self);
        } catch (const ZException& exception) {
            if (self.message.IsEmpty())
                self.message = exception.GetMessage();
            return failed;
        }
    }
    [[noreturn]] void Fail() const
    {
        throw ZException(message.IsEmpty() ? ZString("Error loading a TIFF file.") : message);
    }
};

// What the samples of a pixel mean: its colour in one, three or four of them, then perhaps its alpha.
struct TiffFormat {
    explicit TiffFormat(TIFF* tiff);

    ZColor ToColor(const uint8_t* values) const;

    uint16_t photometric = 0;
    uint16_t samples = 0;
    // 0: a colour space that is left to the library.
    int colors = 0;
    bool hasAlpha = false;
    bool isMultiplied = false;
    // Red, green and blue.
    const uint16_t* palette[3] = {};
};
}

static TIFF* Open(TiffSource& source)
{
    TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
    if (!options)
        return nullptr;
    TIFFOpenOptionsSetMaxSingleMemAlloc(options, source.maxMemory);
    TIFFOpenOptionsSetWarningHandlerExtR(
        options, [](TIFF*, void*, const char*, const char*, va_list) { return 1; }, nullptr);
    TIFFOpenOptionsSetErrorHandlerExtR(
        options,
        [](TIFF*, void* user, const char*, const char* format, va_list arguments) {
            char text[512];
            std::vsnprintf(text, sizeof text, format, arguments);
            if (ZString& message = static_cast<TiffSource*>(user)->message; message.IsEmpty())
                message = ZString::FromUtf8(text);
            return 1;
        },
        &source);
    // Not mapped, and the stream closes itself.
    TIFF* tiff = TIFFClientOpenExt(
        "image", "rm", &source,
        [](thandle_t handle, void* bytes, tmsize_t count) -> tmsize_t {
            return TiffSource::Call(handle, -1, [&](TiffSource& self) { return self.stream.Read(bytes, count); });
        },
        [](thandle_t, void*, tmsize_t) -> tmsize_t { return -1; },
        [](thandle_t handle, toff_t offset, int origin) {
            return toff_t(TiffSource::Call(handle, -1, [&](TiffSource& self) {
                if (origin == SEEK_SET)
                    self.stream.Seek(int64_t(uint64_t(self.start) + offset));
                else
                    self.stream.Seek(int64_t(offset), origin == SEEK_CUR ? ZSeekOrigin::Current : ZSeekOrigin::End);
                return self.stream.GetPosition() - self.start;
            }));
        },
        [](thandle_t) { return 0; },
        [](thandle_t handle) {
            return toff_t(
                TiffSource::Call(handle, 0, [&](TiffSource& self) { return self.stream.GetSize() - self.start; }));
        },
        nullptr, nullptr, options);
    TIFFOpenOptionsFree(options);
    return tiff;
}

template <class Value> static Value GetField(TIFF* tiff, uint32_t tag)
{
    Value value = 0;
    TIFFGetFieldDefaulted(tiff, tag, &value);
    return value;
}

static int CountColors(TIFF* tiff, uint16_t photometric)
{
    switch (photometric) {
    case PHOTOMETRIC_MINISWHITE:
    case PHOTOMETRIC_MINISBLACK:
    case PHOTOMETRIC_PALETTE: return 1;
    case PHOTOMETRIC_RGB: return 3;
    case PHOTOMETRIC_SEPARATED: return GetField<uint16_t>(tiff, TIFFTAG_INKSET) == INKSET_CMYK ? 4 : 0;
    default: return 0;
    }
}

TiffFormat::TiffFormat(TIFF* tiff)
    : samples(GetField<uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL))
{
    if (TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &photometric))
        colors = CountColors(tiff, photometric);
    if (colors == 0)
        return;
    if (samples < colors)
        throw ZException(Corrupt);
    if (photometric == PHOTOMETRIC_PALETTE && !TIFFGetField(tiff, TIFFTAG_COLORMAP, palette, palette + 1, palette + 2))
        throw ZException("Could not retrieve image palette.");

    uint16_t extraCount = 0;
    const uint16_t* extras = nullptr;
    TIFFGetFieldDefaulted(tiff, TIFFTAG_EXTRASAMPLES, &extraCount, &extras);
    const uint16_t extra = extraCount > 0 ? extras[0] : EXTRASAMPLE_UNSPECIFIED;
    // Many programs don't say what the fourth sample beside red, green and blue is.
    hasAlpha = samples > colors && (extra != EXTRASAMPLE_UNSPECIFIED || photometric == PHOTOMETRIC_RGB);
    isMultiplied = hasAlpha && extra == EXTRASAMPLE_ASSOCALPHA;
}

ZColor TiffFormat::ToColor(const uint8_t* values) const
{
    constexpr float unit = 1 / 255.f;
    const float alpha = hasAlpha ? float(values[colors]) * unit : 1;
    const float gain = isMultiplied && alpha > 0 ? unit / alpha : unit;
    const auto color = [&](int sample) { return std::min(float(values[sample]) * gain, 1.f); };
    const auto toByte = [](float value) { return uint8_t(value * 255 + 0.5f); };
    const auto channel = [&](int index) {
        switch (photometric) {
        case PHOTOMETRIC_MINISWHITE: return toByte(1 - color(0));
        case PHOTOMETRIC_MINISBLACK: return toByte(color(0));
        case PHOTOMETRIC_PALETTE: return uint8_t(palette[index][values[0]] >> 8);
        case PHOTOMETRIC_SEPARATED: return toByte((1 - color(index)) * (1 - color(3)));
        default: return toByte(color(index));
        }
    };
    return ZColor::Rgb(channel(0), channel(1), channel(2), toByte(alpha));
}

// Block by block, be they tiles or strips. Where there is alpha, the library's own conversion multiplies or loses it,
// and shears the last tiles of a row.
static void ReadSamples(ZBitmap& bitmap, TIFF* tiff, const TiffFormat& format, const TiffSource& source)
{
    const bool isTiled = TIFFIsTiled(tiff);
    const int64_t blockWidth = GetField<uint32_t>(tiff, isTiled ? TIFFTAG_TILEWIDTH : TIFFTAG_IMAGEWIDTH);
    const int64_t blockHeight = GetField<uint32_t>(tiff, isTiled ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP);
    const tmsize_t rowSize = isTiled ? TIFFTileRowSize(tiff) : TIFFScanlineSize(tiff);
    const tmsize_t blockSize = isTiled ? TIFFTileSize(tiff) : TIFFStripSize(tiff);
    if (std::min({blockWidth, blockHeight, rowSize, blockSize}) < 1 || blockSize > source.maxMemory)
        throw ZException(Corrupt);

    ZPixels<uint8_t> block{size_t(blockSize)};
    const auto readBlock = [&](uint32_t x, uint32_t y) {
        return isTiled ? TIFFReadEncodedTile(tiff, TIFFComputeTile(tiff, x, y, 0, 0), block.data(), blockSize)
                       : TIFFReadEncodedStrip(tiff, TIFFComputeStrip(tiff, y, 0), block.data(), blockSize);
    };
    for (int64_t top = 0; top < bitmap.GetHeight(); top += blockHeight)
        for (int64_t left = 0; left < bitmap.GetWidth(); left += blockWidth) {
            const int64_t rows = std::min(blockHeight, bitmap.GetHeight() - top);
            const int64_t columns = std::min(blockWidth, bitmap.GetWidth() - left);
            if (readBlock(uint32_t(left), uint32_t(top)) < rows * rowSize)
                source.Fail();
            for (int64_t y = 0; y < rows; ++y) {
                if (bitmap.IsPalettised()) {
                    uint8_t* const indexes = bitmap.GetIndexRow(int32_t(top + y)) + left;
                    for (int64_t x = 0; x < columns; ++x)
                        indexes[x] = block[size_t(y * rowSize + x * format.samples)];
                    continue;
                }
                ZColor* const pixels = bitmap.GetRow(int32_t(top + y)) + left;
                for (int64_t x = 0; x < columns; ++x)
                    pixels[x] = format.ToColor(block.data() + y * rowSize + x * format.samples);
            }
        }
}

void ZBitmap::LoadTiff(ZStream& stream, bool expand)
{
    TiffSource source{stream, stream.GetPosition(), std::clamp<int64_t>(stream.GetSize(), 1 << 16, 1 << 20) << 10};
    const std::unique_ptr<TIFF, void (*)(TIFF*)> file(Open(source), TIFFClose);
    TIFF* const tiff = file.get();
    if (!tiff)
        source.Fail();
    if (GetField<uint16_t>(tiff, TIFFTAG_ORIENTATION) != ORIENTATION_TOPLEFT)
        throw ZException("Invalid image orientation.");
    if (GetField<uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE) != 8)
        throw ZException("The image does not have 8 bit-per-sample resolution.");
    if (GetField<uint16_t>(tiff, TIFFTAG_PLANARCONFIG) != PLANARCONFIG_CONTIG)
        throw ZException("Only planar TIFF files are supported.");
    const TiffFormat format(tiff);
    SetClaimedSize(GetField<uint32_t>(tiff, TIFFTAG_IMAGEWIDTH), GetField<uint32_t>(tiff, TIFFTAG_IMAGELENGTH), Corrupt,
        format.photometric == PHOTOMETRIC_PALETTE && !format.hasAlpha && !expand);
    if (IsEmpty())
        throw ZException(Corrupt);
    if (IsPalettised())
        for (int i = 0; i < 256; ++i) {
            const auto channel = [&](int index) { return uint8_t(format.palette[index][i] >> 8); };
            GetPalette()[i] = ZColor::Rgb(channel(0), channel(1), channel(2));
        }
    if (format.colors > 0)
        return ReadSamples(*this, tiff, format, source);

    auto* const pixels = reinterpret_cast<uint32_t*>(GetPixels());
    if (!TIFFReadRGBAImageOriented(tiff, uint32_t(GetWidth()), uint32_t(GetHeight()), pixels, ORIENTATION_TOPLEFT, 1))
        source.Fail();
    for (ZColor& pixel : m_pixels)
        std::swap(pixel.red, pixel.blue);
}
