/*
 * Reads and writes PNG through libpng, whose errors arrive as a longjmp and leave these functions
 * as exceptions. A job object in the frame of LoadPng or SavePng owns the libpng structures;
 * helpers that set a jump target return false after an error, and the caller then throws through
 * Fail. Reading goes from the header, which settles the row format, to claiming the size, the
 * palette and the rows, and that order must stay. Files of palette or grey can keep one byte a
 * pixel, while others become blue, green, red, alpha.
 */
#include "data/stream/stream.h"
#include "gui/draw/image.h"
#include <algorithm>
#include <csetjmp>
#include <exception>
#include <png.h>

// For writing, too.
static constexpr const char* Failed = "Error loading a PNG file.";

namespace {
// An error leaves libpng by its own road, a longjmp to the function that called it. That function holds nothing that
// would have to be destroyed; everything stands here, in the frame of its caller.
struct PngJob {
    ZStream& stream;
    png_structp png = nullptr;
    png_infop info = nullptr;
    // What the stream threw.
    std::exception_ptr failure = nullptr;

    // Stores png before anything can throw, so that the destructor of the reader or writer frees
    // it even when the info structure can't be made.
    void SetUp(png_structp created)
    {
        png = created;
        if (!png)
            throw ZException("Could not initialize libpng.");
        info = png_create_info_struct(png);
        if (!info)
            throw ZException("Could not initialize libpng info structure.");
    }

    // The stream's own exception goes first, since the libpng error that followed it was raised
    // just to get out of the library.
    [[noreturn]] void Fail() const
    {
        if (failure)
            std::rethrow_exception(failure);
        throw ZException(Failed);
    }

    // From libpng into the stream.
    template <class Body> static void Call(png_structp png, Body&& body)
    {
        auto& job = *static_cast<PngJob*>(png_get_io_ptr(png));
        try {
            body(job.stream);
        } catch (...) {
            job.failure = std::current_exception();
        }
        // Raised after the handler has ended, because a longjmp out of a catch block would skip
        // the end of the caught exception.
        if (job.failure)
            png_error(png, "stream error");
    }
};

struct PngReader : PngJob {
    explicit PngReader(ZStream& source)
        : PngJob{source}
    {
    }
    ~PngReader() { png_destroy_read_struct(&png, &info, nullptr); }

    // Becomes 7 for an interlaced file.
    int passes = 1;
    // Each pixel of a row is a byte: an index, or a grey.
    bool isPalettised = false;
};

struct PngWriter : PngJob {
    explicit PngWriter(ZStream& target)
        : PngJob{target}
    {
    }
    ~PngWriter() { png_destroy_write_struct(&png, &info); }
};
}

static void OnError(png_structp png, png_const_charp)
{
    // Lands in the latest setjmp, whose function must still be running. The text of the error is
    // dropped.
    png_longjmp(png, 1);
}

static void OnWarning(png_structp, png_const_charp)
{
}

static bool ReadHeader(PngReader& reader, bool expand)
{
    // Repeated in each helper that calls into libpng for rows or headers, as a jump target dies
    // with its function.
    if (setjmp(png_jmpbuf(reader.png)))
        return false;
    // The cast matters: Call turns the untyped pointer back into a PngJob, so a PngJob pointer has
    // to go in.
    png_set_read_fn(reader.png, static_cast<PngJob*>(&reader), [](png_structp png, png_bytep bytes, size_t count) {
        int64_t read = 0;
        PngJob::Call(png, [&](ZStream& stream) { read = stream.Read(bytes, int64_t(count)); });
        // libpng expects the full count, so a file that ends early fails here.
        if (read < int64_t(count))
            png_error(png, "read error");
    });
    // The packed data is checked chunk by chunk; a second sum over what it unpacks to would only take time.
    // Debian 13 builds libpng without this option.
#ifdef PNG_IGNORE_ADLER32
    png_set_option(reader.png, PNG_IGNORE_ADLER32, PNG_OPTION_ON);
#endif
    png_read_info(reader.png, reader.info);
    png_set_strip_16(reader.png);
    // A file of greys that names a transparent one becomes true colour.
    const int type = png_get_color_type(reader.png, reader.info);
    const bool isGrey = type == PNG_COLOR_TYPE_GRAY && !png_get_valid(reader.png, reader.info, PNG_INFO_tRNS);
    reader.isPalettised = !expand && (isGrey || type == PNG_COLOR_TYPE_PALETTE);
    if (reader.isPalettised) {
        // Spreads indexes of 1, 2 or 4 bits to a byte each. Greys are also scaled to the full
        // range: in 2 bits, 1 becomes 85.
        png_set_packing(reader.png);
        if (isGrey)
            png_set_expand_gray_1_2_4_to_8(reader.png);
    } else {
        // Whatever the file holds, rows of blue, green, red, alpha.
        png_set_expand(reader.png);
        png_set_gray_to_rgb(reader.png);
        // The 255 is for files without alpha; transparency from a tRNS chunk has become alpha by
        // png_set_expand.
        png_set_add_alpha(reader.png, 255, PNG_FILLER_AFTER);
        png_set_bgr(reader.png);
    }
    // Must precede png_read_update_info, which makes the info structure describe the converted
    // rows.
    reader.passes = png_set_interlace_handling(reader.png);
    png_read_update_info(reader.png, reader.info);
    return true;
}

static void ReadPalette(const PngReader& reader, ZColor* palette)
{
    png_colorp colors;
    int count;
    // Without a palette the rows hold greys, so each index stands for itself: 85 becomes the
    // colour 85, 85, 85.
    if (!png_get_PLTE(reader.png, reader.info, &colors, &count)) {
        for (int i = 0; i < 256; ++i)
            palette[i] = ZColor::Rgb(uint8_t(i), uint8_t(i), uint8_t(i));
        return;
    }
    for (int i = 0; i < count; ++i)
        palette[i] = ZColor::Rgb(colors[i].red, colors[i].green, colors[i].blue);
    png_bytep alphas;
    // The chunk may name fewer alphas than there are colours; the others keep what they have.
    if (png_get_tRNS(reader.png, reader.info, &alphas, &count, nullptr))
        for (int i = 0; i < count; ++i)
            palette[i].alpha = alphas[i];
}

static bool ReadRow(PngReader& reader, void* row)
{
    if (setjmp(png_jmpbuf(reader.png)))
        return false;
    png_read_row(reader.png, static_cast<png_bytep>(row), nullptr);
    return true;
}

void ZBitmap::LoadPng(ZStream& stream, bool expand)
{
    PngReader reader(stream);
    reader.SetUp(png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, OnError, OnWarning));
    if (!ReadHeader(reader, expand))
        reader.Fail();
    SetClaimedSize(png_get_image_width(reader.png, reader.info), png_get_image_height(reader.png, reader.info), Failed,
        reader.isPalettised);
    if (IsPalettised())
        ReadPalette(reader, GetPalette());
    // Each pass runs over all rows again, and libpng adds its pixels to those already in the row.
    // The same memory must therefore be handed in each time.
    for (int pass = 0; pass < reader.passes; ++pass)
        for (int32_t y = 0; y < GetHeight(); ++y)
            if (!ReadRow(reader, IsPalettised() ? static_cast<void*>(GetIndexRow(y)) : GetRow(y)))
                reader.Fail();
}

static void WritePalette(PngWriter& writer, const ZColor* palette)
{
    png_color colors[256];
    png_byte alphas[256];
    for (int i = 0; i < 256; ++i) {
        colors[i] = {palette[i].red, palette[i].green, palette[i].blue};
        alphas[i] = palette[i].alpha;
    }
    png_set_PLTE(writer.png, writer.info, colors, 256);
    // One entry that isn't opaque is enough to write the alphas of the whole palette.
    if (std::any_of(alphas, alphas + 256, [](png_byte alpha) { return alpha != 255; }))
        png_set_tRNS(writer.png, writer.info, alphas, 256, nullptr);
}

static bool Write(PngWriter& writer, const ZBitmap& bitmap)
{
    if (setjmp(png_jmpbuf(writer.png)))
        return false;
    png_set_write_fn(
        writer.png, static_cast<PngJob*>(&writer),
        [](png_structp png, png_bytep bytes, size_t count) {
            PngJob::Call(png, [&](ZStream& stream) { stream.Write(bytes, int64_t(count)); });
        },
        [](png_structp png) { PngJob::Call(png, [](ZStream& stream) { stream.Flush(); }); });
    png_set_compression_level(writer.png, 9);
    png_set_IHDR(writer.png, writer.info, png_uint_32(bitmap.GetWidth()), png_uint_32(bitmap.GetHeight()), 8,
        bitmap.IsPalettised() ? PNG_COLOR_TYPE_PALETTE : PNG_COLOR_TYPE_RGB_ALPHA, PNG_INTERLACE_NONE,
        PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    if (bitmap.IsPalettised())
        WritePalette(writer, bitmap.GetPalette());
    // Concerns the true-colour rows, which lie in memory as blue, green, red, alpha. Indexes are
    // not touched, and the palette is already given as red, green, blue.
    png_set_bgr(writer.png);
    png_write_info(writer.png, writer.info);
    for (int32_t y = 0; y < bitmap.GetHeight(); ++y)
        png_write_row(writer.png,
            bitmap.IsPalettised() ? bitmap.GetIndexRow(y) : reinterpret_cast<png_const_bytep>(bitmap.GetRow(y)));
    png_write_end(writer.png, writer.info);
    return true;
}

void ZBitmap::SavePng(ZStream& stream) const
{
    // Checked before libpng is set up, so nothing reaches the stream.
    if (IsEmpty())
        throw ZException("Empty image cannot be saved to PNG.");
    PngWriter writer(stream);
    writer.SetUp(png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, OnError, OnWarning));
    if (!Write(writer, *this))
        writer.Fail();
}
