#include "gui/draw/resample.h"
#include <climits>
#include <cmath>
#include <gtest/gtest.h>
#include <random>

// A row of greys, repeated downwards.
static ZBitmap MakeRows(const std::vector<uint8_t>& greys, int32_t height)
{
    ZBitmap bitmap(int32_t(greys.size()), height);
    for (int32_t y = 0; y < height; ++y)
        for (size_t x = 0; x < greys.size(); ++x)
            bitmap.GetRow(y)[x] = ZColor::Rgb(greys[x], greys[x], greys[x]);
    return bitmap;
}

static ZBitmap MakeRandom(int32_t width, int32_t height)
{
    std::mt19937 random(width * 1000 + height);
    ZBitmap bitmap(width, height);
    for (int32_t i = 0; i < width * height; ++i) {
        const uint32_t value = random();
        bitmap.GetPixels()[i] = {uint8_t(value), uint8_t(value >> 8), uint8_t(value >> 16), uint8_t(value >> 24)};
    }
    return bitmap;
}

static std::vector<int> RedsOf(const ZBitmap& bitmap, int32_t y)
{
    std::vector<int> reds;
    for (int32_t x = 0; x < bitmap.GetWidth(); ++x)
        reds.push_back(bitmap.GetPixel(x, y).red);
    return reds;
}

TEST(Resampling, Samples)
{
    ZBitmap two = MakeRows({0, 255}, 2);
    two.GetRow(0)[0] = two.GetRow(1)[0] = ZColor::Rgb(0, 0, 0);
    EXPECT_EQ(two.GetPixelBilinear(0.5f, 0), ZColor::Rgb(127, 127, 127, 254));
    EXPECT_EQ(two.GetPixelBilinear(1, 1), ZColor::Rgb(255, 255, 255));

    const ZBitmap random = MakeRandom(5, 4);
    const ZBitmap even = MakeRows({77, 77, 77}, 3);
    for (const float x : {0.f, 1.f, 2.7f, 4.f})
        EXPECT_EQ(even.GetPixelBicubic(x, 1.3f), even.GetPixel(0, 0));
    // Outside counts as the nearest inside.
    for (const auto sample : {&ZBitmap::GetPixelBilinear, &ZBitmap::GetPixelBicubic}) {
        EXPECT_EQ((random.*sample)(2, 3), random.GetPixel(2, 3));
        EXPECT_EQ((random.*sample)(4.5f, 1e30f), random.GetPixel(4, 3));
        EXPECT_EQ((random.*sample)(-INFINITY, NAN), random.GetPixel(0, 0));
        EXPECT_EQ((MakeRandom(1, 1).*sample)(0.5f, 0.5f), MakeRandom(1, 1).GetPixel(0, 0));
    }
}

TEST(Resampling, Stretching)
{
    const std::vector<uint8_t> ramp = {0, 25, 50, 75, 100, 125, 150, 175, 200, 225};
    struct {
        const char* name;
        int32_t left, right;
        double sourceLeft, sourceRight;
        ZSampling quality;
        // What the target's 10 pixels of 7 become.
        std::vector<int> expected;
    } cases[] = {
        {"same size", 0, 9, 0, 9, ZSampling::Bilinear, {0, 25, 50, 75, 100, 125, 150, 175, 200, 225}},
        {"nearest", 0, 3, 0, 1, ZSampling::Nearest, {0, 0, 25, 25, 7, 7, 7, 7, 7, 7}},
        {"every third", 0, 3, 0, 9, ZSampling::Bilinear, {0, 75, 150, 225, 7, 7, 7, 7, 7, 7}},
        {"one column", 2, 2, 3, 8, ZSampling::Bilinear, {7, 7, 75, 7, 7, 7, 7, 7, 7, 7}},
        {"beyond the target", -4, 12, 0, 16, ZSampling::Bilinear, {100, 125, 150, 175, 200, 225, 7, 7, 7, 7}},
        {"left of the source", 0, 4, -3, 6, ZSampling::Nearest, {7, 0, 50, 100, 175, 7, 7, 7, 7, 7}},
        {"right of the source", 0, 9, 5, 14, ZSampling::Bilinear, {125, 150, 175, 200, 225, 7, 7, 7, 7, 7}},
        {"no quality", 0, 9, 0, 9, ZSampling(7), {7, 7, 7, 7, 7, 7, 7, 7, 7, 7}},
        {"no source", 0, 9, 4, 3, ZSampling::Bilinear, {7, 7, 7, 7, 7, 7, 7, 7, 7, 7}},
        {"no number", 0, 9, NAN, 3, ZSampling::Bilinear, {7, 7, 7, 7, 7, 7, 7, 7, 7, 7}},
        {"all there is", INT_MIN, INT_MAX, -INFINITY, INFINITY, ZSampling::Bilinear, {7, 7, 7, 7, 7, 7, 7, 7, 7, 7}},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.name);
        ZBitmap target = MakeRows(std::vector<uint8_t>(10, 7), 3);
        target.StretchFrom(
            {c.left, 0, c.right, 2}, MakeRows(ramp, 3), {c.sourceLeft, 0, c.sourceRight, 2}, 255, c.quality);
        for (int y = 0; y < 3; ++y)
            EXPECT_EQ(RedsOf(target, y), c.expected);
    }
}

TEST(Resampling, StretchedRowsAreSamplesOneByOne)
{
    const ZBitmap source = MakeRandom(13, 9);
    const ZRectF part{1, 0, 11.5, 8};
    for (const ZSampling quality : {ZSampling::Bilinear, ZSampling::Bicubic})
        for (const ZPoint size : {ZPoint{29, 31}, ZPoint{5, 4}, ZPoint{13, 9}}) {
            ZBitmap target(size.x, size.y);
            target.StretchFrom(ZRect::OfSize(size.x, size.y), source, part, 100, quality);
            const float stepX = float(part.right - part.left) / float(size.x - 1);
            const float stepY = float(part.bottom - part.top) / float(size.y - 1);
            for (int y = 0; y < size.y; ++y)
                for (int x = 0; x < size.x; ++x) {
                    const float u = float(x) * stepX + 1;
                    const float v = float(y) * stepY;
                    ZColor expected
                        = quality == ZSampling::Bilinear ? source.GetPixelBilinear(u, v) : source.GetPixelBicubic(u, v);
                    expected.alpha = uint8_t((expected.alpha + 1) * 100 >> 8);
                    ASSERT_EQ(target.GetPixel(x, y), expected) << x << ' ' << y;
                }

            // A partial repaint gives the same pixels.
            ZBitmap cut = target;
            cut.Fill({});
            cut.SetClipRect({2, 1, size.x - 2, size.y - 2});
            cut.StretchFrom(ZRect::OfSize(size.x, size.y), source, part, 100, quality);
            EXPECT_EQ(cut.GetPixel(1, 1), ZColor());
            for (int x = 2; x < size.x - 1; ++x)
                EXPECT_NEAR(cut.GetPixel(x, 2).red, target.GetPixel(x, 2).red, 2);
        }
}

TEST(Resampling, Rotation)
{
    const ZBitmap source = MakeRandom(32, 32);
    const ZRect all = ZRect::OfSize(32, 32);
    const ZRectF part{0, 0, 31, 31};
    ZBitmap turned(32, 32);
    turned.RotatedCopyFrom(all, source, part, 0, 255);
    for (int i = 0; i < 32 * 32; ++i)
        ASSERT_EQ(turned.GetPixels()[i], source.GetPixels()[i]);

    // A quarter turn reaches all edge pixels.
    const auto isNear
        = [](ZColor a, ZColor b) { return std::abs(a.red - b.red) < 3 && std::abs(a.alpha - b.alpha) < 3; };
    turned.Fill({});
    turned.RotatedCopyFrom(all, source, part, float(M_PI / 2), 255);
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 32; ++x)
            ASSERT_TRUE(isNear(turned.GetPixel(x, y), source.GetPixel(31 - y, x))) << x << ' ' << y;

    // A partial repaint shows the same picture.
    ZBitmap whole(32, 32), cut(32, 32);
    cut.SetClipRect({10, 10, 20, 20});
    for (ZBitmap* target : {&whole, &cut})
        target->RotatedCopyFrom({-5, -5, 35, 35}, source, part, 0.7f, 200);
    for (int y = 10; y <= 20; ++y)
        for (int x = 10; x <= 20; ++x)
            ASSERT_EQ(cut.GetPixel(x, y), whole.GetPixel(x, y));
    cut.RotatedCopyFrom({INT_MIN, INT_MIN, INT_MAX, INT_MAX}, source, {NAN, 0, INFINITY, 1}, INFINITY, 255);
    cut.RotatedCopyFrom({12, 12, 12, 12}, source, part, 0, 255);
}

TEST(Resampling, NewSizes)
{
    // Half of each: what is transparent has no say in the colour.
    ZBitmap bitmap = MakeRows({100, 200, 10, 20, 30}, 2);
    bitmap.GetRow(0)[0].alpha = bitmap.GetRow(1)[0].alpha = 0;
    bitmap.Resize(2, 1, ZSampling::Nearest);
    EXPECT_EQ(bitmap.GetPixel(0, 0), ZColor::Rgb(200, 200, 200, 127));
    EXPECT_EQ(bitmap.GetPixel(1, 0), ZColor::Rgb(15, 15, 15));

    // Growing is always smooth, shrinking as asked.
    bitmap = MakeRows({0, 90, 180}, 2);
    bitmap.Resize(5, 2, ZSampling::Nearest);
    EXPECT_EQ(RedsOf(bitmap, 1), (std::vector<int>{0, 45, 90, 134, 180}));
    bitmap.Resize(4, 2, ZSampling::Nearest);
    EXPECT_EQ(RedsOf(bitmap, 1), (std::vector<int>{0, 45, 134, 180}));
    bitmap.Resize(0, 2, ZSampling::Nearest);
    EXPECT_TRUE(bitmap.IsEmpty());

    ZAlphaMask mask(3, 2);
    for (int y = 0; y < 2; ++y)
        mask.GetRow(y)[2] = 200;
    mask.Resize(5, 3, ZSampling::Bilinear);
    const uint8_t expected[] = {0, 0, 0, 100, 200};
    EXPECT_TRUE(std::equal(expected, expected + 5, mask.GetRow(2)));
    mask.Resize(1, 1, ZSampling::Bilinear);
    EXPECT_EQ(mask.GetRow(0)[0], 0);
    mask.Resize(4, 4, ZSampling::Bilinear);
    EXPECT_EQ(mask.GetWidth(), 4);

    // The size that the target had before says nothing.
    bitmap = MakeRows({1, 1}, 1);
    bitmap.ResampleFrom(MakeRows({10, 20, 30, 40}, 2), 2, 1, ZSampling::Nearest);
    EXPECT_EQ(RedsOf(bitmap, 0), (std::vector<int>{15, 35}));
    bitmap.HalveFrom(MakeRows({10}, 8));
    EXPECT_TRUE(bitmap.IsEmpty());
}

TEST(Resampling, PartOfAMask)
{
    ZAlphaMask source(3, 2);
    source.GetRow(0)[2] = source.GetRow(1)[2] = 200;
    ZAlphaMask target(6, 1);
    target.Fill(7);
    target.SetClipRect({1, 0, 5, 0});
    target.StretchFrom({0, 0, 4, 0}, source, {1, 0, 2, 1}, 128, ZSampling::Bicubic);
    EXPECT_EQ(std::vector<int>(target.GetRow(0), target.GetRow(0) + 6), (std::vector<int>{7, 25, 50, 75, 100, 7}));

    // The float nearest to this row's last column lies in the next row.
    source.SetSize((1 << 24) + 4, 2);
    source.GetRow(1)[0] = 200;
    source.Resize(2, 2, ZSampling::Nearest);
    EXPECT_EQ(source.GetRow(0)[1], 0);
}
