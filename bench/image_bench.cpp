// Links: gui_draw PkgConfig::pixman
#include "bench/compare.h"
#include "gui/draw/image.h"
#include <cstring>
#include <pixman.h>
#include <random>
#include <vector>

// The sum of a few pixels, so that no result can be left out.
static size_t Probe(const ZBitmap& bitmap)
{
    size_t sum = 0;
    for (int32_t y = 0; y < bitmap.GetHeight(); y += 97)
        sum += bitmap.GetPixel(bitmap.GetWidth() / 2, y).green;
    return sum;
}

static ZBitmap MakeNoise(int32_t width, int32_t height)
{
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
    CompareSpeed(name, "memcpy",
        [&] {
            for (int i = 0; i < repeats; ++i)
                target.CopyRect(all, source, {});
            return Probe(target);
        },
        [&] {
            for (int i = 0; i < repeats; ++i) {
                std::memcpy(target.GetPixels(), source.GetPixels(), bytes);
                asm volatile("" ::: "memory");
            }
            return Probe(target);
        });

    std::snprintf(name, sizeof name, "FillRect %s", size);
    CompareSpeed(name, "memset",
        [&] {
            for (int i = 0; i < repeats; ++i)
                target.FillRect(all, ZColor::Rgb(3, 1, 2));
            return Probe(target);
        },
        [&] {
            for (int i = 0; i < repeats; ++i) {
                std::memset(static_cast<void*>(target.GetPixels()), 1, bytes);
                asm volatile("" ::: "memory");
            }
            return Probe(target);
        });
}

// Both map pixel centres their own way, so the results are only alike; a picture of one colour is the same in both.
static void CompareStretch(const char* name, ZSize from, ZSize to, int repeats)
{
    ZBitmap source(from.width, from.height);
    ZBitmap target(to.width, to.height);
    ZBitmap other(to.width, to.height);
    pixman_image_t* in = pixman_image_create_bits(PIXMAN_a8r8g8b8, from.width, from.height,
        reinterpret_cast<uint32_t*>(source.GetPixels()), from.width * 4);
    pixman_image_t* out = pixman_image_create_bits(PIXMAN_a8r8g8b8, to.width, to.height,
        reinterpret_cast<uint32_t*>(other.GetPixels()), to.width * 4);
    pixman_transform_t scale;
    pixman_transform_init_scale(&scale, pixman_double_to_fixed(double(from.width) / to.width),
        pixman_double_to_fixed(double(from.height) / to.height));
    pixman_image_set_transform(in, &scale);
    pixman_image_set_filter(in, PIXMAN_FILTER_BILINEAR, nullptr, 0);
    pixman_image_set_repeat(in, PIXMAN_REPEAT_PAD);
    CompareSpeed(name, "pixman bilinear",
        [&] {
            for (int i = 0; i < repeats; ++i)
                target.StretchFrom(ZRect::OfSize(to.width, to.height), source,
                    {0, 0, double(from.width - 1), double(from.height - 1)}, 255, ZSampling::Bilinear);
            return target.GetPixel(0, 0).red;
        },
        [&] {
            for (int i = 0; i < repeats; ++i)
                pixman_image_composite32(PIXMAN_OP_SRC, in, nullptr, out, 0, 0, 0, 0, 0, 0, to.width, to.height);
            return other.GetPixel(0, 0).red;
        });
    pixman_image_unref(in);
    pixman_image_unref(out);
}

int main()
{
    CompareCopies("1920 x 1080", 1920, 1080, 1);
    CompareCopies("24 x 24", 24, 24, 10000);
    CompareStretch("StretchFrom 960 x 540 to 1920 x 1080", {960, 540}, {1920, 1080}, 1);
    CompareStretch("StretchFrom 1920 x 1080 to 1300 x 700", {1920, 1080}, {1300, 700}, 1);
    CompareStretch("StretchFrom 16 x 16 to 24 x 24", {16, 16}, {24, 24}, 1000);
}
