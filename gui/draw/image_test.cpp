/*
 * Checks size, clip, revision, colour, turning and copying of pictures, and adding, colouring and
 * loading of masks. Small pictures are built pixel by pixel, changed by one operation and compared
 * with values worked out by hand. Palette pictures are compared with true colour instead: the same
 * operation runs on both forms, and the results must agree pixel for pixel. Rectangles include
 * their right and bottom edges, so {0, 0, 0, 0} is one pixel and an empty one ends at -1.
 */
#include "gui/draw/image.h"
#include "data/stream/compressed_stream.h"
#include "data/stream/memory_stream.h"
#include <climits>
#include <functional>
#include <gtest/gtest.h>

// The pixels come row after row from the top. There must be no more than width × height of them,
// because std::copy doesn't check the end of the bitmap; if there are fewer, the rest stays white.
static ZBitmap MakeBitmap(int32_t width, int32_t height, const std::vector<ZColor>& pixels)
{
    ZBitmap bitmap(width, height);
    std::copy(pixels.begin(), pixels.end(), bitmap.GetPixels());
    return bitmap;
}

// Only for true colour: the pixels of a palette picture are its 256 colours, so such a picture
// goes through InTrueColor first.
static std::vector<ZColor> PixelsOf(const ZBitmap& bitmap)
{
    return {bitmap.GetPixels(), bitmap.GetPixels() + size_t(bitmap.GetWidth()) * bitmap.GetHeight()};
}

static constexpr ZColor White = ZColor::Rgb(255, 255, 255);

TEST(Image, SizesAndClips)
{
    ZBitmap bitmap(3, 2);
    EXPECT_EQ(PixelsOf(bitmap), std::vector<ZColor>(6, White));
    EXPECT_EQ(bitmap.GetClipRect(), (ZRect{0, 0, 2, 1}));
    bitmap.SetClipRect({-5, -5, 100, 100});
    EXPECT_EQ(bitmap.GetClipRect(), (ZRect{0, 0, 2, 1}));

    // The same size keeps the content.
    bitmap.Fill({});
    // Filling again would make the pixels white, the default colour of SetSize.
    bitmap.SetSize(3, 2);
    EXPECT_EQ(bitmap.GetPixel(0, 0), ZColor());

    // 2^60 pixels, far above MaxPixels. The exception must also leave the picture empty, not at
    // its old size.
    EXPECT_THROW(bitmap.SetSize(1 << 30, 1 << 30), ZException);
    EXPECT_TRUE(bitmap.IsEmpty());
    bitmap.SetSize(0, 5);
    EXPECT_EQ(bitmap.GetClipRect(), (ZRect{0, 0, -1, -1}));
}

TEST(Image, EveryChangeIsARevision)
{
    ZBitmap bitmap(2, 2);
    const ZBitmap other(2, 2);
    // Only asks whether the revision differs, not by how much, since an operation may raise it
    // more than once.
    const auto changes = [&](auto&& change) {
        const uint32_t before = bitmap.GetRevision();
        change();
        return bitmap.GetRevision() != before;
    };
    EXPECT_TRUE(changes([&] { bitmap.Invert(); }));
    EXPECT_TRUE(changes([&] { bitmap.FillRect({0, 0, 0, 0}, {}); }));
    // The other picture brings its own revision along, which must not end up equal to the one this
    // picture had before.
    EXPECT_TRUE(changes([&] { bitmap = other; }));
    // Moving from a picture empties it, and that counts as a change of the picture that was moved
    // from.
    EXPECT_TRUE(changes([&] { ZBitmap taken = std::move(bitmap); }));
    EXPECT_TRUE(bitmap.IsEmpty());
    EXPECT_EQ(bitmap.GetClipRect(), ZRect());
}

TEST(Image, CopiesAreCutToClipAndSource)
{
    // In the first case the target cuts 2 pixels off the left, so the origin moves from 0 to 2.
    // The source is 4 wide and has only pixels 2 and 3 left, so the place shrinks to 0 to 1. The
    // cases with INT_MIN and INT_MAX would overflow if the differences were taken in 32 bits.
    struct {
        ZRect destination;
        ZPoint origin;
        ZRect expected;
        ZPoint expectedOrigin;
    } cases[] = {
        {{-2, 0, 5, 0}, {0, 0}, {0, 0, 1, 0}, {2, 0}},
        {{0, 0, 9, 9}, {-3, 0}, {3, 0, 6, 0}, {0, 0}},
        {{8, 0, 20, 0}, {0, 0}, {8, 0, 9, 0}, {0, 0}},
        {{INT_MIN, 0, INT_MAX, 0}, {INT_MIN, 0}, {0, 0, 3, 0}, {0, 0}},
        {{0, 0, INT_MAX, INT_MAX}, {INT_MAX, 0}, {}, {}},
        {{INT_MAX, 0, INT_MAX, 0}, {0, 0}, {}, {}},
        {{3, 0, 2, 0}, {0, 0}, {}, {}},
    };
    const ZBitmap target(10, 10);
    const ZBitmap source(4, 1);
    for (auto& c : cases) {
        ZRect destination = c.destination;
        ZPoint origin = c.origin;
        const bool isVisible = target.ClipBlit(destination, source, origin);
        EXPECT_EQ(isVisible, !c.expected.IsEmpty());
        // When nothing is left, the values of the rectangle and the origin are not laid down, so
        // they aren't compared.
        if (isVisible) {
            EXPECT_EQ(destination, c.expected);
            EXPECT_EQ(origin, c.expectedOrigin);
        }
    }
}

TEST(Image, CopiesWithinOnePictureDontReadWhatTheyWrote)
{
    // The 3 × 3 block overlaps its target in each case. Down and right, the later pixels must be
    // copied first, up and left the earlier ones; a fixed order would fail for one of them. No
    // shift reaches beyond the 5 × 5 picture, so nothing is clipped.
    for (const ZPoint shift : {ZPoint{1, 1}, ZPoint{-1, -1}, ZPoint{1, 0}, ZPoint{0, 1}}) {
        ZBitmap bitmap(5, 5);
        for (int i = 0; i < 25; ++i)
            bitmap.GetPixels()[i] = ZColor::Rgb(uint8_t(i), 0, 0);
        // Taken before the copy, because the copy overwrites part of its own source.
        const ZBitmap before = bitmap;
        bitmap.CopyRect(ZRect{1, 1, 3, 3} + shift, bitmap, {1, 1});
        for (int y = 1; y < 4; ++y)
            for (int x = 1; x < 4; ++x)
                EXPECT_EQ(bitmap.GetPixel(x + shift.x, y + shift.y), before.GetPixel(x, y));
    }
}

TEST(Image, ColourOperations)
{
    const auto apply = [](ZColor color, auto&& operation) {
        ZBitmap bitmap = MakeBitmap(1, 1, {color});
        operation(bitmap);
        return bitmap.GetPixel(0, 0);
    };
    // The alpha of 7 is there to show that the colour operations leave it alone.
    const ZColor orange = ZColor::Rgb(200, 100, 0, 7);
    EXPECT_EQ(apply(orange, [](ZBitmap& b) { b.Invert(); }), ZColor::Rgb(55, 155, 255, 7));
    // The largest channel goes from 200 to 255 - 200 = 55 and the others shrink in proportion: 100
    // × 55 / 200 = 27.5, cut to 27.
    EXPECT_EQ(apply(orange, [](ZBitmap& b) { b.InvertValue(); }), ZColor::Rgb(55, 27, 0, 7));
    // Black has no proportions to keep, so it becomes white.
    EXPECT_EQ(apply(ZColor::Rgb(0, 0, 0, 7), [](ZBitmap& b) { b.InvertValue(); }), ZColor::Rgb(255, 255, 255, 7));
    EXPECT_EQ(apply(orange, [](ZBitmap& b) { b.AdjustContrastBrightness(1, 0); }), orange);
    // 2 × 73 + 127, 2 × -27 + 127, 2 × -127 + 127
    EXPECT_EQ(apply(orange, [](ZBitmap& b) { b.AdjustContrastBrightness(2, 0); }), ZColor::Rgb(255, 73, 0, 7));
    // Even an absurd contrast must give a defined colour: 127 in each channel, not the 255 and 0
    // that plain clamping would give.
    EXPECT_EQ(apply(orange, [](ZBitmap& b) { b.AdjustContrastBrightness(1e300, 0); }), ZColor::Rgb(127, 127, 127, 7));
    // Without saturation each channel takes the largest one, 200, not an average.
    EXPECT_EQ(apply(orange, [](ZBitmap& b) { b.AdjustHsv(0, -1, 0); }), ZColor::Rgb(200, 200, 200, 7));
    EXPECT_EQ(apply(orange, [](ZBitmap& b) { b.AdjustSaturation(0, 0); }), ZColor::Rgb(200, 200, 200, 7));
    EXPECT_EQ(apply(orange, [](ZBitmap& b) { b.SetAlpha(9); }), ZColor::Rgb(200, 100, 0, 9));

    ZColorizeSettings red{.enabled = true, .color = ZColor::Rgb(100, 0, 0)};
    // Hue and saturation come from the settings, the brightness of 200 from the pixel.
    EXPECT_EQ(apply(ZColor::Rgb(0, 0, 200, 7), [&](ZBitmap& b) { b.Colorize(red); }), ZColor::Rgb(200, 0, 0, 7));
    // White has no saturation and stays white here; with byValue, below, it takes the full colour.
    EXPECT_EQ(apply(White, [&](ZBitmap& b) { b.Colorize(red); }), White);
    red.byValue = true;
    EXPECT_EQ(apply(White, [&](ZBitmap& b) { b.Colorize(red); }), ZColor::Rgb(255, 0, 0));
    // With alpha 0 the colour has no effect and blue stays blue. Brightness is a part of 255, so
    // -100 / 255 takes 100 off: 255 becomes 155, and the zeros stay at 0.
    red.color.alpha = 0;
    red.brightness = -100 / 255.;
    EXPECT_EQ(apply(ZColor::Rgb(0, 0, 255), [&](ZBitmap& b) { b.Colorize(red); }), ZColor::Rgb(0, 0, 155));
    red.enabled = false;
    EXPECT_EQ(apply(White, [&](ZBitmap& b) { b.Colorize(red); }), White);
}

TEST(Image, Turning)
{
    const ZColor a = ZColor::Rgb(1, 0, 0), b = ZColor::Rgb(2, 0, 0), c = ZColor::Rgb(3, 0, 0), d = ZColor::Rgb(4, 0, 0);
    ZBitmap bitmap = MakeBitmap(2, 2, {a, b, c, d});
    bitmap.RotateClockwise();
    EXPECT_EQ(PixelsOf(bitmap), (std::vector{c, a, d, b}));
    bitmap.FlipVertical();
    EXPECT_EQ(PixelsOf(bitmap), (std::vector{d, b, c, a}));

    // Wider than the squares that are turned at once.
    ZAlphaMask mask(40, 23);
    // Neighbours differ by 6 along a row and by 1 along a column, so a misplaced pixel shows.
    for (int y = 0; y < 23; ++y)
        for (int x = 0; x < 40; ++x)
            mask.GetRow(y)[x] = uint8_t(x * 6 + y);
    ZAlphaMask clockwise, back;
    mask.RotateClockwiseInto(clockwise);
    // The result is 23 wide and 40 high. The bottom right corner (39, 22) lands at the bottom
    // left, (0, 39).
    EXPECT_EQ(clockwise.GetRow(39)[0], mask.GetRow(22)[39]);
    // Must come before the next line, which turns the mask into itself and so replaces what is
    // turned back here.
    clockwise.RotateCounterClockwiseInto(back);
    clockwise.RotateClockwiseInto(clockwise);
    EXPECT_EQ(clockwise.GetRow(0)[0], mask.GetRow(22)[39]);
    for (int y = 0; y < 23; ++y)
        EXPECT_TRUE(std::equal(mask.GetRow(y), mask.GetRow(y) + 40, back.GetRow(y)));
}

TEST(Image, TransparentPixelsTakeTheirNeighboursColour)
{
    const ZColor clear = ZColor::Rgb(9, 9, 9, 0);
    ZBitmap bitmap = MakeBitmap(4, 1, {ZColor::Rgb(255, 0, 0), clear, clear, ZColor::Rgb(10, 20, 30, 5)});
    bitmap.BleedIntoTransparent();
    // The expected 254 instead of 255 allows for a small loss in averaging. On the other side a
    // neighbour with alpha 5 is visible enough to give its colour.
    EXPECT_EQ(bitmap.GetPixel(1, 0), ZColor::Rgb(254, 0, 0, 0));
    EXPECT_EQ(bitmap.GetPixel(2, 0), ZColor::Rgb(10, 20, 30, 0));

    // The colour must travel across all four transparent pixels, not only to the nearest one.
    bitmap = MakeBitmap(5, 1, {White, clear, clear, clear, clear});
    bitmap.BleedIntoTransparent();
    EXPECT_EQ(bitmap.GetPixel(4, 0), ZColor::Rgb(255, 255, 255, 0));

    // With no visible pixel there is no colour to spread; red with alpha 0 is expected then.
    bitmap = MakeBitmap(2, 1, {clear, clear});
    bitmap.BleedIntoTransparent();
    EXPECT_EQ(bitmap.GetPixel(1, 0), ZColor::Rgb(255, 0, 0, 0));
}

// In blocks of four equal pixels, so that all ways to halve it agree.
static ZBitmap MakePalettePicture()
{
    ZBitmap picture;
    picture.SetSizePalettised(12, 8);
    // The alpha runs from 255 down to 0, so the palette also holds transparent colours, which
    // matter for halving and scaling.
    for (int i = 0; i < 256; ++i)
        picture.GetPalette()[i] = ZColor::Rgb(uint8_t(i * 3), uint8_t(i * 5), uint8_t(255 - i), uint8_t(255 - i));
    // Each block gets an index of its own, up to 3 × 60 + 5 × 7 = 215 in the bottom right one.
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 12; ++x)
            picture.GetIndexRow(y)[x] = uint8_t(y / 2 * 60 + x / 2 * 7);
    return picture;
}

TEST(Image, PalettePictures)
{
    ZBitmap picture;
    picture.SetSizePalettised(3, 2);
    EXPECT_TRUE(picture.IsPalettised());
    EXPECT_EQ(picture.GetClipRect(), (ZRect{0, 0, 2, 1}));
    EXPECT_EQ(PixelsOf(picture.InTrueColor()), std::vector<ZColor>(6, White));

    // The same size keeps the content, but only of a picture of the same kind.
    picture.Fill({});
    picture.SetSizePalettised(3, 2);
    EXPECT_EQ(picture.GetPalette()[255], ZColor());
    // The size is the same but the kind isn't, so the picture is made anew in white.
    picture.SetSize(3, 2);
    EXPECT_FALSE(picture.IsPalettised());
    EXPECT_EQ(PixelsOf(picture), std::vector<ZColor>(6, White));

    // The copy must own its indexes: the source is changed and then destroyed before the copy is
    // read.
    auto source = std::make_unique<ZBitmap>(MakePalettePicture());
    picture = *source;
    source->GetIndexRow(7)[11] = 0;
    source = nullptr;
    EXPECT_EQ(picture.GetIndexRow(7)[11], 215);

    EXPECT_THROW(picture.SetSizePalettised(1 << 30, 1 << 30), ZException);
    EXPECT_TRUE(picture.IsEmpty());
    picture.SetSizePalettised(0, 4);
    EXPECT_FALSE(picture.IsPalettised());
    EXPECT_EQ(picture.GetClipRect(), ZRect());
}

TEST(Image, PalettePicturesGiveWhatTrueColourGives)
{
    const ZRectF part{1, 1, 9, 6};
    // The flag tells whether the picture still has a palette after the change. Each change gets
    // the target and a source, and may use the target as its own source.
    const struct {
        const char* name;
        bool keepsPalette;
        std::function<void(ZBitmap& target, const ZBitmap& source)> change;
    } cases[] = {
        {"Invert", true, [](ZBitmap& t, const ZBitmap&) { t.Invert(); }},
        {"AdjustHsv", true, [](ZBitmap& t, const ZBitmap&) { t.AdjustHsv(0.3, -0.2, 0.1); }},
        {"Fill", true, [](ZBitmap& t, const ZBitmap&) { t.Fill(ZColor::Rgb(1, 2, 3, 4)); }},
        {"FlipVertical", true, [](ZBitmap& t, const ZBitmap&) { t.FlipVertical(); }},
        {"RotateClockwise", true, [](ZBitmap& t, const ZBitmap&) { t.RotateClockwise(); }},
        {"HalveFrom", true, [](ZBitmap& t, const ZBitmap& s) { t.HalveFrom(s); }},
        {"HalveFrom itself, to nothing", false,
            [](ZBitmap& t, const ZBitmap&) {
                // 12 × 8 becomes 6 × 4, 3 × 2, 1 × 1 and then empty, and an empty picture has no
                // palette.
                for (int i = 0; i < 4; ++i)
                    t.HalveFrom(t);
            }},
        {"FillRect", false, [](ZBitmap& t, const ZBitmap&) { t.FillRect({2, 3, 4, 5}, White); }},
        {"CopyRect", false, [](ZBitmap& t, const ZBitmap& s) { t.CopyRect({1, 2, 7, 6}, s, {3, 1}); }},
        {"CopyRect from itself", false, [](ZBitmap& t, const ZBitmap&) { t.CopyRect({1, 2, 7, 6}, t, {3, 1}); }},
        {"BlendVerticalLine", false, [](ZBitmap& t, const ZBitmap&) { t.BlendVerticalLine(5, 0, 7, White); }},
        {"StretchFrom", false,
            [&](ZBitmap& t, const ZBitmap& s) { t.StretchFrom({2, 0, 11, 5}, s, part, 99, ZSampling::Bilinear); }},
        {"StretchFrom itself", false,
            [&](ZBitmap& t, const ZBitmap&) { t.StretchFrom({2, 0, 11, 5}, t, part, 255, ZSampling::Bicubic); }},
        {"RotatedCopyFrom", false,
            [&](ZBitmap& t, const ZBitmap& s) { t.RotatedCopyFrom({0, 0, 9, 7}, s, part, 0.5f, 200); }},
        {"Resize", false, [](ZBitmap& t, const ZBitmap&) { t.Resize(17, 5, ZSampling::Nearest); }},
        {"ResizeSmoothly", false, [](ZBitmap& t, const ZBitmap&) { ResizeSmoothly(t, 3, 2); }},
        {"DecodeBlockDeltas", false, [](ZBitmap& t, const ZBitmap&) { t.DecodeBlockDeltas(2); }},
        {"ReadDeltaAlphaPlane", false,
            [](ZBitmap& t, const ZBitmap&) {
                // One byte for each of the 12 × 8 pixels.
                const std::string alphas(96, 'x');
                ZMemoryStream stream(alphas.data(), 96);
                t.ReadDeltaAlphaPlane(2, stream);
            }},
    };
    const ZBitmap source = MakePalettePicture();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The first clip is the whole picture, the second leaves a rim that clipped operations
        // must not touch.
        for (const ZRect& clip : {ZRect{0, 0, 11, 7}, ZRect{2, 1, 8, 5}}) {
            ZBitmap target = source, expected = source.InTrueColor();
            target.SetClipRect(clip);
            expected.SetClipRect(clip);
            const uint32_t revision = target.GetRevision();
            c.change(target, source);
            // The source is in true colour here too, so that no palette takes part in the expected
            // result.
            c.change(expected, source.InTrueColor());
            EXPECT_EQ(target.IsPalettised(), c.keepsPalette);
            EXPECT_NE(target.GetRevision(), revision);
            EXPECT_EQ(target.GetClipRect(), expected.GetClipRect());
            EXPECT_EQ(PixelsOf(target.InTrueColor()), PixelsOf(expected));
        }
    }
}

TEST(Image, VerticalLines)
{
    ZBitmap bitmap = MakeBitmap(1, 3, {ZColor::Rgb(100, 100, 100, 0), ZColor::Rgb(100, 100, 100, 200), White});
    // The rows come in reverse order and are cut to 0 and 1. INT_MIN would make a loop over the
    // uncut rows endless in practice.
    bitmap.BlendVerticalLine(0, 1, INT_MIN, ZColor::Rgb(200, 0, 100, 128));
    // Over a fully transparent pixel the colour is taken as it is, with its alpha.
    EXPECT_EQ(bitmap.GetPixel(0, 0), ZColor::Rgb(200, 0, 100, 128));
    EXPECT_EQ(bitmap.GetPixel(0, 1), ZColor::Rgb((100 * 127 + 200 * 128) >> 8, 100 * 127 >> 8, 100 * 255 >> 8, 255));
    EXPECT_EQ(bitmap.GetPixel(0, 2), White);
    // Column 1 is outside the picture; the call must simply do nothing.
    bitmap.BlendVerticalLine(1, 0, 2, {});
}

TEST(Mask, AddsUpToFullCoverage)
{
    ZAlphaMask mask(2, 1), source(2, 1);
    source.GetRow(0)[0] = 200;
    mask.AddMask({0, 0, 1, 0}, source, {0, 0}, 127);
    // 200 × 127 / 255 is 99.6, expected as 100. Adding the full 200 then gives 300, which stops at
    // 255.
    EXPECT_EQ(mask.GetRow(0)[0], 100);
    mask.AddMask({0, 0, 1, 0}, source, {0, 0});
    EXPECT_EQ(mask.GetRow(0)[0], 255);
    EXPECT_EQ(mask.GetRow(0)[1], 0);
    // Inverted, the source's 200 counts as 255 - 200 = 55.
    mask.AddMask({1, 0, 1, 0}, source, {0, 0}, 255, true);
    EXPECT_EQ(mask.GetRow(0)[1], 55);
}

TEST(Mask, ColouredPictureFollowsMaskAndColour)
{
    ZAlphaMask mask(1, 1);
    mask.Fill(255);
    EXPECT_EQ(mask.GetColoredBitmap(ZColor::Rgb(16, 32, 48)).GetPixel(0, 0), ZColor::Rgb(16, 32, 48));
    mask.Fill(128);
    // Coverage goes into the alpha alone; the colour isn't multiplied by it.
    EXPECT_EQ(mask.GetColoredBitmap(ZColor::Rgb(16, 32, 48)).GetPixel(0, 0), ZColor::Rgb(16, 32, 48, 128));
    EXPECT_EQ(mask.GetColoredBitmap(White).GetPixel(0, 0), ZColor::Rgb(255, 255, 255, 128));
    // The same address means that the picture was kept and not built again.
    const ZBitmap* kept = &mask.GetColoredBitmap(White);
    EXPECT_EQ(&mask.GetColoredBitmap(White), kept);
    mask = ZAlphaMask(2, 1);
    EXPECT_EQ(mask.GetColoredBitmap(White).GetWidth(), 2);
}

TEST(Mask, Files)
{
    // The mark, four 32-bit numbers in the machine's byte order and then one byte per pixel.
    const auto file = [](const char* magic, int32_t width, int32_t height, std::string_view coverage) {
        std::string data = magic;
        for (const int32_t value : {width, height, 7, 7})
            data.append(reinterpret_cast<const char*>(&value), 4);
        return data.append(coverage);
    };
    ZAlphaMask mask;
    const std::string good = file("MASK", 3, 2, "abcdef");
    mask.LoadFromMemory(good, false);
    EXPECT_EQ(mask.GetWidth(), 3);
    EXPECT_EQ(mask.GetRow(1)[2], 'f');

    ZMemoryStream compressed;
    ZZlibStream zlib(compressed, ZCompression::Compress);
    zlib.Write(good.data(), int64_t(good.size()));
    // Without Finish the end of the compressed data might not have reached the memory stream.
    zlib.Finish();
    for (const std::string_view data : {compressed.GetBytes(), std::string_view(good)}) {
        // Clears the 'f' of the load before, so that a load that does nothing can't pass.
        mask.Fill(0);
        mask.LoadFromMemory(data, true);
        EXPECT_EQ(mask.GetRow(1)[2], 'f');
    }

    // In turn: a wrong mark, a byte too few, negative sizes whose product is still 6, too many
    // pixels, exactly MaxPixels (2^28) but only six bytes of data, and a mark with nothing after
    // it.
    for (const std::string& bad :
        {file("MASQ", 3, 2, "abcdef"), file("MASK", 3, 2, "abcde"), file("MASK", -3, -2, "abcdef"),
            file("MASK", 1 << 20, 1 << 20, "abcdef"), file("MASK", 1 << 14, 1 << 14, "abcdef"), std::string("MASK")})
        EXPECT_THROW(mask.LoadFromMemory(bad, false), ZException);
    // A failed load leaves the earlier mask in place.
    EXPECT_EQ(mask.GetWidth(), 3);
}
