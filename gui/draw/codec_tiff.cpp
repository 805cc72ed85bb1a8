/*
 * Loads TIFF pictures through libtiff, which fetches its bytes from a ZStream by callbacks. Open
 * sets up the handle, and TiffSource carries the stream and the first error message between the
 * callbacks and LoadTiff. LoadTiff checks orientation and size, lets the library decode into the
 * bitmap, and then converts the pixels in place.
 */
#include "gui/draw/codec.h"
#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <memory>
#include <tiffio.h>

namespace {
// The handle keeps the address of this object, so it must outlive the handle. The library counts
// offsets from the start of the file: if that is at 100 in the stream, offset 8 is position 108.
struct TiffSource {
    ZStream& stream;
    // Where the file begins in the stream.
    int64_t start;
    // Of the first error; the later ones follow from it.
    ZString message;

    // A call from libtiff, which knows failures but no exceptions.
    template <class Body>
    static int64_t Call(thandle_t source, int64_t failed, Body&& body)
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
    [[noreturn]] void Fail() const { throw ZException(message.IsEmpty() ? ZString("Error loading a TIFF file.") : message); }
};
}

static TIFF* Open(TiffSource& source)
{
    TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
    if (!options)
        return nullptr;
    // What no file of this size can need.
    const int64_t size = TiffSource::Call(&source, 0, [](TiffSource& self) { return self.stream.GetSize(); });
    // The limit is 1024 times the size of the stream, but at least 64 MB and at most 1 GB. If the
    // size can't be read, it counts as 0 and gives the lowest limit.
    TIFFOpenOptionsSetMaxSingleMemAlloc(options, std::clamp<int64_t>(size, 1 << 16, 1 << 20) << 10);
    // Returning 1 tells the library that the warning is dealt with, so it goes nowhere else.
    TIFFOpenOptionsSetWarningHandlerExtR(options, [](TIFF*, void*, const char*, const char*, va_list) { return 1; }, nullptr);
    TIFFOpenOptionsSetErrorHandlerExtR(options,
        [](TIFF*, void* user, const char*, const char* format, va_list arguments) {
            char text[512];
            std::vsnprintf(text, sizeof text, format, arguments);
            // An exception from the stream has already left its message here, and it says more
            // than the library's report that follows.
            if (ZString& message = static_cast<TiffSource*>(user)->message; message.IsEmpty())
                message = ZString::FromUtf8(text);
            return 1;
        },
        &source);
    // Not mapped, and the stream closes itself.
    TIFF* tiff = TIFFClientOpenExt("image", "rm", &source,
        [](thandle_t handle, void* bytes, tmsize_t count) -> tmsize_t {
            return TiffSource::Call(handle, -1, [&](TiffSource& self) { return self.stream.Read(bytes, count); });
        },
        [](thandle_t, void*, tmsize_t) -> tmsize_t { return -1; },
        [](thandle_t handle, toff_t offset, int origin) {
            return toff_t(TiffSource::Call(handle, -1, [&](TiffSource& self) {
                // The library's offset is unsigned; as a signed number it can also lead backwards
                // from the current position or the end.
                const auto distance = int64_t(offset);
                if (origin == SEEK_SET)
                    self.stream.Seek(self.start + distance);
                else
                    self.stream.Seek(distance, origin == SEEK_CUR ? ZSeekOrigin::Current : ZSeekOrigin::End);
                return self.stream.GetPosition() - self.start;
            }));
        },
        [](thandle_t) { return 0; },
        [](thandle_t handle) {
            return toff_t(TiffSource::Call(handle, 0, [&](TiffSource& self) { return self.stream.GetSize() - self.start; }));
        },
        nullptr, nullptr, options);
    // The open handle has its own copy of the settings.
    TIFFOpenOptionsFree(options);
    return tiff;
}

void LoadTiff(ZBitmap& bitmap, ZStream& stream)
{
    TiffSource source{stream, stream.GetPosition(), {}};
    // Declared after source and so destroyed before it, as the handle may still use the callbacks
    // while closing.
    const std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(Open(source), TIFFClose);
    if (!tiff)
        source.Fail();
    // A missing size stays 0, leaves the bitmap empty and ends in Fail below.
    uint32_t width = 0, height = 0;
    uint16_t orientation = ORIENTATION_TOPLEFT, extraCount = 0;
    const uint16_t* extra = nullptr;
    TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height);
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_ORIENTATION, &orientation);
    if (orientation != ORIENTATION_TOPLEFT)
        throw ZException("Invalid image orientation.");
    // Must come before decoding, since the library writes width times height pixels into the
    // bitmap's memory.
    SetClaimedSize(bitmap, width, height, "TIFF image file is corrupt.");

    // The library multiplies colours by an alpha that stands for itself, and leaves the other kind as it is. It is told
    // that all are of the other kind, and gives them unchanged.
    TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_EXTRASAMPLES, &extraCount, &extra);
    // Settled before the tag is changed below, or both kinds would look multiplied.
    const bool isMultiplied = extraCount > 0 && extra[0] == EXTRASAMPLE_ASSOCALPHA;
    if (extraCount > 0 && extra[0] == EXTRASAMPLE_UNASSALPHA) {
        std::vector<uint16_t> kinds(extra, extra + extraCount);
        kinds[0] = EXTRASAMPLE_ASSOCALPHA;
        TIFFSetField(tiff.get(), TIFFTAG_EXTRASAMPLES, int(extraCount), kinds.data());
    }

    // The 1 makes the library stop at the first error instead of going on with a damaged picture.
    if (bitmap.IsEmpty() || !TIFFReadRGBAImageOriented(tiff.get(), width, height, reinterpret_cast<uint32_t*>(bitmap.GetPixels()),
            ORIENTATION_TOPLEFT, 1))
        source.Fail();
    // What came in the order red, green, blue, alpha.
    std::for_each(bitmap.GetPixels(), bitmap.GetPixels() + size_t(width) * height, [isMultiplied](ZColor& pixel) {
        std::swap(pixel.red, pixel.blue);
        // Alpha 0 has no colour to recover and would be a division by zero.
        if (!isMultiplied || pixel.alpha == 0)
            return;
        const int alpha = pixel.alpha;
        // Divides the alpha out again, rounded: 64 at alpha 128 becomes (64 * 255 + 64) / 128 =
        // 128. A channel above its alpha would exceed 255 and is cut.
        for (uint8_t* channel : {&pixel.red, &pixel.green, &pixel.blue})
            *channel = uint8_t(std::min((*channel * 255 + alpha / 2) / alpha, 255));
    });
}
