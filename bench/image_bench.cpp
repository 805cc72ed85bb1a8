// Links: gui_draw PkgConfig::pixman png jpeg
#include "bench/compare.h"
#include "data/stream/memory_stream.h"
#include "gui/draw/image.h"
#include <cmath>
#include <cstring>
#include <jpeglib.h>
#include <pixman.h>
#include <png.h>
#include <random>

// The sum of a few pixels, so that no result can be left out.
static size_t Probe(const ZBitmap& bitmap)
{
    // Adds the green of the middle column in each 97th row: 12 pixels for a height of 1080, and
    // only the one in row 0 for a height of 24. It must stay cheap, as it runs inside the measured
    // time.
    size_t sum = 0;
    for (int32_t y = 0; y < bitmap.GetHeight(); y += 97)
        sum += bitmap.GetPixel(bitmap.GetWidth() / 2, y).green;
    return sum;
}

static ZBitmap MakeNoise(int32_t width, int32_t height)
{
    // The fixed seed gives the same picture in each run of the program.
    std::mt19937 random(7);
    ZBitmap bitmap(width, height);
    for (int32_t i = 0; i < width * height; ++i)
        bitmap.GetPixels()[i] = ZColor::Rgb(uint8_t(random()), uint8_t(i), uint8_t(i >> 8));
    return bitmap;
}

static void CompareCopies(const char* size, int32_t width, int32_t height, int repeats)
{
    const ZBitmap source = MakeNoise(width, height);
    ZBitmap target(width, height);
    const ZRect all = ZRect::OfSize(width, height);
    const size_t bytes = size_t(width) * size_t(height) * sizeof(ZColor);
    char name[64];

    std::snprintf(name, sizeof name, "CopyRect %s", size);
    CompareSpeed(
        name, "memcpy",
        [&] {
            for (int i = 0; i < repeats; ++i)
                target.CopyRect(all, source, {});
            return Probe(target);
        },
        [&] {
            for (int i = 0; i < repeats; ++i) {
                std::memcpy(target.GetPixels(), source.GetPixels(), bytes);
                // Tells the compiler that the memory may be read here. Otherwise it could merge
                // the repeated copies into one, as each writes the same bytes.
                asm volatile("" ::: "memory");
            }
            return Probe(target);
        });

    std::snprintf(name, sizeof name, "FillRect %s", size);
    CompareSpeed(
        name, "pixman_fill",
        [&] {
            for (int i = 0; i < repeats; ++i)
                target.FillRect(all, ZColor::Rgb(3, 1, 2));
            return Probe(target);
        },
        [&] {
            for (int i = 0; i < repeats; ++i) {
                // The stride is counted in units of 32 bits, so it is the width. The colour is red
                // 3, green 1, blue 2 with full alpha, the same as on our side. For 1080 rows,
                // Probe thus gives 12 for both.
                pixman_fill(
                    reinterpret_cast<uint32_t*>(target.GetPixels()), width, 32, 0, 0, width, height, 0xFF030102);
            }
            return Probe(target);
        });
}

// Soft waves with some grain, as photographs have.
static ZBitmap MakePhotograph(int32_t width, int32_t height)
{
    std::mt19937 random(7);
    ZBitmap bitmap(width, height);
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) {
            const auto wave = [&](double scale) {
                // The wave lies between 20 and 220 and the grain adds 0 to 7, so the sum stays
                // below 256 and the conversion never wraps.
                return uint8_t(120 + 100 * std::sin(x * scale) * std::cos(y * scale * 1.3) + random() % 8);
            };
            bitmap.GetRow(y)[x] = ZColor::Rgb(wave(0.01), wave(0.013), wave(0.031));
        }
    return bitmap;
}

// Both map pixel centres their own way, so the results are only alike: on average a channel may differ by 3.
// Both write to the same memory, since its place alone can make a third of the time.
static void CompareStretch(const char* name, ZSize from, ZSize to, int repeats)
{
    ZBitmap source = MakePhotograph(from.width, from.height);
    ZBitmap target(to.width, to.height);
    // The pixman images only refer to the pixels of the bitmaps, which must outlive them. The
    // stride is in bytes here, 4 for each pixel.
    pixman_image_t* in = pixman_image_create_bits(
        PIXMAN_a8r8g8b8, from.width, from.height, reinterpret_cast<uint32_t*>(source.GetPixels()), from.width * 4);
    pixman_image_t* out = pixman_image_create_bits(
        PIXMAN_a8r8g8b8, to.width, to.height, reinterpret_cast<uint32_t*>(target.GetPixels()), to.width * 4);
    pixman_transform_t scale;
    // Pixman's transform leads from the target back to the source, so the factor is from / to: 0.5
    // for stretching 960 to 1920.
    pixman_transform_init_scale(&scale, pixman_double_to_fixed(double(from.width) / to.width),
        pixman_double_to_fixed(double(from.height) / to.height));
    pixman_image_set_transform(in, &scale);
    pixman_image_set_filter(in, PIXMAN_FILTER_BILINEAR, nullptr, 0);
    // Repeats the edge pixels outwards. Without it, samples beyond the border would be transparent
    // and darken the edges.
    pixman_image_set_repeat(in, PIXMAN_REPEAT_PAD);
    const auto ours = [&] {
        for (int i = 0; i < repeats; ++i)
            target.StretchFrom(ZRect::OfSize(to.width, to.height), source,
                {0, 0, double(from.width - 1), double(from.height - 1)}, 255, ZSampling::Bilinear);
        // A constant, because CompareSpeed accepts only equal results and these are merely alike.
        // The check below takes the place of that comparison.
        return 0;
    };
    const auto theirs = [&] {
        for (int i = 0; i < repeats; ++i)
            pixman_image_composite32(PIXMAN_OP_SRC, in, nullptr, out, 0, 0, 0, 0, 0, 0, to.width, to.height);
        return 0;
    };

    // Both write into the same target, so our result has to be copied before pixman replaces it.
    ours();
    const ZBitmap ourResult = target;
    theirs();
    const int64_t count = int64_t(to.width) * to.height;
    int64_t difference = 0;
    for (int64_t i = 0; i < count; ++i) {
        const ZColor a = ourResult.GetPixels()[i];
        const ZColor b = target.GetPixels()[i];
        // The channels are widened to int before the subtraction, so a negative difference is no
        // problem. Alpha is left out.
        difference += std::abs(a.blue - b.blue) + std::abs(a.green - b.green) + std::abs(a.red - b.red);
    }
    // 3 for each of three channels of each pixel: for 24 x 24 pixels the sum may be up to 9 * 576
    // = 5184.
    if (difference > 3 * 3 * count) {
        std::printf("%s: a channel differs by %.1f on average\n", name, difference / (3.0 * count));
        std::exit(1);
    }
    CompareSpeed(name, "pixman bilinear", ours, theirs);
    pixman_image_unref(in);
    pixman_image_unref(out);
}

template <class Load>
static void CompareLoading(const char* name, const char* library, std::string_view file, int repeats, Load loadTheirs)
{
    // Makes a new stream for each load, so that reading starts at the beginning again. It refers
    // to the caller's bytes without owning them.
    const auto loadOurs = [file](ZBitmap& bitmap) {
        ZMemoryStream stream(file.data(), int64_t(file.size()));
        LoadImage(bitmap, stream);
    };
    // Both sides load into this one bitmap, and CompareSpeed checks through Probe that they decode
    // the same greens there.
    ZBitmap bitmap;
    const auto repeat = [&](auto& load) {
        for (int i = 0; i < repeats; ++i)
            load(bitmap);
        return Probe(bitmap);
    };
    CompareSpeed(name, library, [&] { return repeat(loadOurs); }, [&] { return repeat(loadTheirs); });
}

static void ComparePng(const char* name, const ZBitmap& picture, int repeats)
{
    ZMemoryStream file;
    picture.SavePng(file);
    CompareLoading(name, "png_image_finish_read", file.GetBytes(), repeats, [&](ZBitmap& theirs) {
        // libpng writes straight into the pixels, so the bitmap must have its size before.
        theirs.SetSizeTransparent(picture.GetWidth(), picture.GetHeight());
        png_image image{.version = PNG_IMAGE_VERSION};
        png_image_begin_read_from_memory(&image, file.GetData(), size_t(file.GetSize()));
        // Must be set between the two calls: the first reads the header and fills in the file's
        // own format, the second converts to the one that stands here. The stride of 0 means rows
        // without gaps.
        image.format = PNG_FORMAT_BGRA;
        png_image_finish_read(&image, nullptr, theirs.GetPixels(), 0, nullptr);
    });
}

static void CompareJpeg(const char* name, const ZBitmap& picture, int repeats)
{
    // Used by the writer and later by each reader, so it has to live until the comparison is over.
    jpeg_error_mgr errors;
    jpeg_compress_struct writer;
    writer.err = jpeg_std_error(&errors);
    jpeg_create_compress(&writer);
    unsigned char* file = nullptr;
    unsigned long size = 0;
    // The library allocates the buffer and may replace it while it grows. The pointer and the size
    // are valid only after jpeg_finish_compress, and the buffer is ours to free.
    jpeg_mem_dest(&writer, &file, &size);
    writer.image_width = JDIMENSION(picture.GetWidth());
    writer.image_height = JDIMENSION(picture.GetHeight());
    writer.input_components = 4;
    writer.in_color_space = JCS_EXT_BGRA;
    jpeg_set_defaults(&writer);
    jpeg_set_quality(&writer, 90, TRUE);
    jpeg_start_compress(&writer, TRUE);
    for (int32_t y = 0; y < picture.GetHeight(); ++y) {
        // The library's type for rows is not const, but compressing only reads them.
        auto* row = const_cast<JSAMPROW>(reinterpret_cast<const JSAMPLE*>(picture.GetRow(y)));
        jpeg_write_scanlines(&writer, &row, 1);
    }
    jpeg_finish_compress(&writer);
    jpeg_destroy_compress(&writer);

    CompareLoading(name, "libjpeg-turbo", {reinterpret_cast<char*>(file), size}, repeats, [&](ZBitmap& theirs) {
        theirs.SetSizeTransparent(picture.GetWidth(), picture.GetHeight());
        jpeg_decompress_struct reader;
        reader.err = &errors;
        jpeg_create_decompress(&reader);
        jpeg_mem_src(&reader, file, size);
        jpeg_read_header(&reader, TRUE);
        // Must follow jpeg_read_header, which sets a default here, and precede the start of
        // decompression.
        reader.out_color_space = JCS_EXT_BGRA;
        jpeg_start_decompress(&reader);
        // Each call decodes one row straight into the bitmap and advances output_scanline, which
        // ends the loop.
        while (reader.output_scanline < reader.output_height) {
            auto* row = reinterpret_cast<JSAMPROW>(theirs.GetRow(int32_t(reader.output_scanline)));
            jpeg_read_scanlines(&reader, &row, 1);
        }
        jpeg_destroy_decompress(&reader);
    });
    // Only now, since both loaders read from this buffer.
    std::free(file);
}

int main()
{
    const ZBitmap photograph = MakePhotograph(1920, 1080);
    const ZBitmap icon = MakePhotograph(24, 24);
    ComparePng("LoadImage, PNG 1920 x 1080", photograph, 1);
    // A small picture takes too little time to be measured once, so the small jobs are repeated
    // 1000 times or more.
    ComparePng("LoadImage, PNG 24 x 24", icon, 1000);
    CompareJpeg("LoadImage, JPEG 1920 x 1080", photograph, 1);
    CompareJpeg("LoadImage, JPEG 24 x 24", icon, 1000);
    CompareCopies("1920 x 1080", 1920, 1080, 1);
    CompareCopies("24 x 24", 24, 24, 10000);
    CompareStretch("StretchFrom 960 x 540 to 1920 x 1080", {960, 540}, {1920, 1080}, 1);
    CompareStretch("StretchFrom 1920 x 1080 to 1300 x 700", {1920, 1080}, {1300, 700}, 1);
    // Here the scale is 1, which shows what stretching costs when there is nothing to stretch.
    CompareStretch("StretchFrom 1920 x 1080 to the same", {1920, 1080}, {1920, 1080}, 1);
    CompareStretch("StretchFrom 16 x 16 to 24 x 24", {16, 16}, {24, 24}, 1000);
}
