// Links: gui_raster PkgConfig::pixman PkgConfig::cairo
#include "bench/compare.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <cairo.h>
#include <cmath>
#include <cstring>
#include <functional>
#include <pixman.h>
#include <random>
#include <string>

// Every pair draws the same onto pictures that the other sees as well, after a look at whether the results agree. Small
// pictures show what a call costs, large ones what a pixel costs.

enum class Content { Random, Opaque, Glyphs };
// Indexed by the value of Content, so the order must be that of the enumerators.
static const char* const contentNames[] = {"random alpha", "opaque", "like glyphs"};

// The position counts through the whole picture, row after row.
static uint8_t MakeAlpha(Content content, std::mt19937& random, int32_t position)
{
    if (content == Content::Random)
        return uint8_t(random());
    // Mostly empty or covered, in runs, with a smooth edge between them.
    const int32_t place = (position + 6) % 24;
    // A period has 12 empty pixels, an edge, 10 covered ones and an edge. Position 0 is place 6
    // and empty, 6 is an edge, 7 to 16 are covered and 17 is the other edge. Widths of 24 and 1920
    // are multiples of 24, so the runs of all rows stand below each other as upright bars.
    return content == Content::Opaque ? 255 : place < 12 ? 0 : place == 12 || place == 23 ? uint8_t(random()) : 255;
}

// pixman neither copies nor frees the pixels: they must outlive the image. The stride is in bytes.
static pixman_image_t* ImageOf(pixman_format_code_t format, int32_t width, int32_t height, void* pixels, int32_t stride)
{
    return pixman_image_create_bits(format, width, height, static_cast<uint32_t*>(pixels), stride);
}

// pixman expects colours already multiplied by their alpha, while our drawer gets the plain ones.
static ZBitmap Premultiplied(const ZBitmap& source)
{
    ZBitmap copy = source;
    for (int32_t i = 0; i < copy.GetWidth() * copy.GetHeight(); ++i) {
        ZColor& pixel = copy.GetPixels()[i];
        // Adding 127 rounds to the nearest: 130 at alpha 180 is 91.76, and (23400 + 127) / 255
        // gives 92.
        const auto scale = [&pixel](uint8_t channel) { return uint8_t((channel * pixel.alpha + 127) / 255); };
        pixel = {scale(pixel.blue), scale(pixel.green), scale(pixel.red), pixel.alpha};
    }
    return copy;
}

static pixman_image_t* SolidColor(ZColor color)
{
    // The factor 257 stretches 8 bits to 16, as 255 * 257 = 65535. Green 220 at alpha 180 becomes
    // 220 * 257 * 180 / 255 = 39910. The largest product, about 16.7 million, fits an int.
    const auto scale = [&color](uint8_t channel) { return uint16_t(channel * 257 * color.alpha / 255); };
    const pixman_color_t value{scale(color.red), scale(color.green), scale(color.blue), uint16_t(color.alpha * 257)};
    // The caller owns the image and has to unref it.
    return pixman_image_create_solid_fill(&value);
}

// Runs both jobs a few times on equal pictures; they may differ by 2 a channel, and 1 % of the pixels that either
// has drawn by more.
static void Compare(const std::string& job, const char* library, ZBitmap& ours, ZBitmap& theirs, int32_t repeats,
    const std::function<void()>& drawOurs, const std::function<void()>& drawTheirs, bool mustAgree = true)
{
    constexpr ZColor Background{200, 100, 50, 255};
    ours.Fill(Background);
    theirs.Fill(Background);
    drawOurs();
    drawTheirs();
    // A pixel counts as drawn when it no longer has the background's colour. Of 576 drawn pixels,
    // 5 may differ and the sixth fails. Without mustAgree, both must have drawn at least 288 of
    // them. If no pixel was drawn by both, the pair fails in either case.
    int32_t drawn = 0, drawnByBoth = 0, different = 0;
    for (int32_t i = 0; i < ours.GetWidth() * ours.GetHeight(); ++i) {
        const ZColor a = ours.GetPixels()[i];
        const ZColor b = theirs.GetPixels()[i];
        drawn += a != Background || b != Background;
        drawnByBoth += a != Background && b != Background;
        // The channels are promoted to int, so a difference below zero doesn't wrap. Alpha is left
        // out, because the pixman and cairo targets don't use that byte.
        different += std::abs(a.blue - b.blue) > 2 || std::abs(a.green - b.green) > 2 || std::abs(a.red - b.red) > 2;
    }
    // Where the two smooth their edges differently, ours must still cover much the same pixels.
    if (drawnByBoth == 0 || (mustAgree ? different > drawn / 100 : drawnByBoth < drawn / 2)) {
        std::printf("%s: of %d pixels that were drawn, both drew %d, and %d differ\n", job.c_str(), drawn, drawnByBoth,
            different);
        // Ends the whole benchmark: a time for a wrong picture would mean nothing.
        std::exit(1);
    }
    // The pictures aren't filled again, so each repeat draws over the result of the one before, on
    // both sides alike.
    const auto repeat = [repeats](const std::function<void()>& draw) {
        for (int32_t i = 0; i < repeats; ++i)
            draw();
        return 0;
    };
    CompareSpeed(job.c_str(), library, [&] { return repeat(drawOurs); }, [&] { return repeat(drawTheirs); });
}

static void ComparePictures(int32_t width, int32_t height, int32_t repeats)
{
    const std::string size = " " + std::to_string(width) + " x " + std::to_string(height);
    // In a window, as widgets are.
    constexpr ZSize Window{1920, 1080};
    // A picture of 24 x 24 lies at 948, 528; one as large as the window at 0, 0.
    const ZPoint corner{(Window.width - width) / 2, (Window.height - height) / 2};
    const ZRect all = ZRect::OfSize(width, height) + corner;
    ZBitmap ours(Window.width, Window.height);
    ZBitmap theirs(Window.width, Window.height);
    ZDrawerToZBitmap drawer(&ours);
    // The format without alpha: the window counts as opaque, and the fourth byte is ignored.
    pixman_image_t* target
        = ImageOf(PIXMAN_x8r8g8b8, Window.width, Window.height, theirs.GetPixels(), Window.width * 4);
    // The mask may be null; the source is then drawn as it is.
    const auto over = [&](pixman_image_t* source, pixman_image_t* mask) {
        pixman_image_composite32(PIXMAN_OP_OVER, source, mask, target, 0, 0, 0, 0, corner.x, corner.y, width, height);
    };
    const ZColor color{10, 220, 130, 180};
    pixman_image_t* solid = SolidColor(color);
    // As a mask, just its alpha matters: 128 of 255, the same opacity that BitBlt is given below.
    pixman_image_t* half = SolidColor({0, 0, 0, 128});

    for (const Content content : {Content::Random, Content::Opaque, Content::Glyphs}) {
        const std::string name = size + ", " + contentNames[int(content)];
        // Seeded anew, so that the pictures of one content don't depend on which contents came
        // before.
        std::mt19937 random(1);
        ZBitmap source(width, height);
        // pixman wants rows of whole 32-bit words: 25 would become 28, while 24 and 1920 stay.
        const int32_t stride = (width + 3) & ~3;
        ZAlphaMask mask(width, height);
        std::vector<uint8_t> maskCopy(size_t(stride) * size_t(height));
        for (int32_t i = 0; i < width * height; ++i) {
            const uint8_t alpha = MakeAlpha(content, random, i);
            // The same alpha goes into the picture, our mask and pixman's copy of it, so one loop
            // serves the three comparisons below.
            source.GetPixels()[i] = {uint8_t(random()), uint8_t(random()), uint8_t(random()), alpha};
            mask.GetRow(i / width)[i % width] = alpha;
            maskCopy[size_t(i / width * stride + i % width)] = alpha;
        }
        // Like maskCopy, it has to live until the images on it are released at the end of the
        // round.
        ZBitmap premultiplied = Premultiplied(source);
        pixman_image_t* picture = ImageOf(PIXMAN_a8r8g8b8, width, height, premultiplied.GetPixels(), width * 4);
        pixman_image_t* coverage = ImageOf(PIXMAN_a8, width, height, maskCopy.data(), stride);
        Compare(
            "BitBlt" + name, "pixman over", ours, theirs, repeats,
            [&] { drawer.BitBlt(all, source, {}, 255, ZBlendMode::AlphaBlend); }, [&] { over(picture, nullptr); });
        Compare(
            "BitBlt, half opaque" + name, "pixman over", ours, theirs, repeats,
            [&] { drawer.BitBlt(all, source, {}, 128, ZBlendMode::AlphaBlend); }, [&] { over(picture, half); });
        Compare(
            "AlphaMask" + name, "pixman over", ours, theirs, repeats,
            [&] { drawer.AlphaMask(all, mask, {}, color, ZBlendMode::AlphaBlend); }, [&] { over(solid, coverage); });

        // From a quarter of the picture. Both map its pixels their own way.
        pixman_transform_t scale;
        // pixman's transforms lead from the target back to the source, so a half doubles the
        // picture: target pixel 100 reads near source pixel 50.
        pixman_transform_init_scale(&scale, pixman_fixed_1 / 2, pixman_fixed_1 / 2);
        // The transform stays with the picture, so the comparisons that need it unscaled have to
        // come first.
        pixman_image_set_transform(picture, &scale);
        // The filter stays as well and also serves the rotation below.
        pixman_image_set_filter(picture, PIXMAN_FILTER_BILINEAR, nullptr, 0);
        Compare(
            "StretchBlt, doubled" + name, "pixman bilinear over", ours, theirs, repeats,
            [&] { drawer.StretchBlt(all, source, {0, 0, width / 2 - 1, height / 2 - 1}, 255, ZBlendMode::AlphaBlend); },
            [&] { over(picture, nullptr); }, false);

        // By half a radian about the centre.
        pixman_f_transform_t turn;
        // Each step is applied after those before it: the centre goes to the origin, the turn
        // leaves it there, and the last step takes it back. At 24 x 24, (12, 12) therefore stays
        // in place. The null arguments stand for the inverse, which isn't needed.
        pixman_f_transform_init_translate(&turn, -width / 2.0, -height / 2.0);
        pixman_f_transform_rotate(&turn, nullptr, std::cos(0.5), std::sin(0.5));
        pixman_f_transform_translate(&turn, nullptr, width / 2.0, height / 2.0);
        // Overwrites the scale with the turn in fixed point; the picture uses it once it is set
        // again.
        pixman_transform_from_pixman_f_transform(&scale, &turn);
        pixman_image_set_transform(picture, &scale);
        Compare(
            "RotatedBlt" + name, "pixman bilinear over", ours, theirs, repeats,
            [&] { drawer.RotatedBlt(all, source, ZRect::OfSize(width, height), 0.5f, 255, ZBlendMode::AlphaBlend); },
            [&] { over(picture, nullptr); }, false);
        pixman_image_unref(picture);
        pixman_image_unref(coverage);
    }

    Compare(
        "FillRectangle, translucent" + size, "pixman over", ours, theirs, repeats,
        [&] { drawer.FillRectangle(all, color, ZBlendMode::AlphaBlend); }, [&] { over(solid, nullptr); });
    const size_t bytes = size_t(width) * sizeof(ZColor);
    // memset puts 7 into the alpha bytes too, where our colour has 255; the count of different
    // pixels doesn't look at them.
    Compare(
        "FillRectangle, opaque" + size, "memset", ours, theirs, repeats,
        [&] { drawer.FillRectangle(all, {7, 7, 7, 255}, ZBlendMode::AlphaBlend); },
        [&] {
            // The bottom row belongs to the rectangle, hence <=.
            for (int32_t y = all.top; y <= all.bottom; ++y)
                std::memset(static_cast<void*>(theirs.GetRow(y) + all.left), 7, bytes);
        });
    const ZBitmap source(width, height);
    Compare(
        "BitBlt, Copy" + size, "memmove", ours, theirs, repeats,
        [&] { drawer.BitBlt(all, source, {}, 255, ZBlendMode::Copy); },
        [&] {
            for (int32_t y = all.top; y <= all.bottom; ++y)
                std::memmove(static_cast<void*>(theirs.GetRow(y) + all.left), source.GetRow(y - all.top), bytes);
        });
    // These served all contents, so they are released after the last use. The pixels under the
    // target belong to theirs.
    for (pixman_image_t* image : {target, solid, half})
        pixman_image_unref(image);
}

static void CompareShapes()
{
    // Room for the largest shape: the circle of radius 500 about 530 reaches 1030.
    ZBitmap ours(1100, 1100);
    ZBitmap theirs(1100, 1100);
    ZDrawerToZBitmap drawer(&ours);
    // cairo draws straight into the pixels of theirs, which Compare fills and reads. RGB24 ignores
    // the fourth byte.
    cairo_surface_t* surface = cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(theirs.GetPixels()), CAIRO_FORMAT_RGB24, 1100, 1100, 1100 * 4);
    cairo_t* cairo = cairo_create(surface);
    const ZColor color{10, 220, 130, 180};
    const ZPen pen{color, 1, ZBlendMode::AlphaBlend};
    // Unlike pixman, cairo takes colours that aren't multiplied by alpha, from 0 to 1.
    cairo_set_source_rgba(cairo, color.red / 255.0, color.green / 255.0, color.blue / 255.0, color.alpha / 255.0);
    cairo_set_line_width(cairo, 1);
    // Shapes are judged by the looser rule, as the two smooth edges in their own ways.
    const auto compare = [&](const std::string& job, int32_t repeats, auto drawOurs, auto drawTheirs) {
        Compare(job, "cairo", ours, theirs, repeats, drawOurs, drawTheirs, false);
    };

    // cairo's pixel (i, j) has its centre at (i + 0.5, j + 0.5).
    for (const int32_t length : {10, 1000}) {
        // 2000 times 10 pixels or 20 times 1000: the same length in total.
        const int32_t repeats = 20000 / length;
        const std::string size = ", " + std::to_string(length) + " pixels";
        // cairo_stroke also clears the path, so the next repeat starts with an empty one.
        const auto line = [&](double x, double y) {
            cairo_move_to(cairo, 20.5, 20.5);
            cairo_line_to(cairo, 20.5 + x, 20.5 + y);
            cairo_stroke(cairo);
        };
        // Both sides divide whole numbers, so the lines end on the same pixel: 10 / 3 is 3 here,
        // while LineF goes on to 3.33.
        compare(
            "Line" + size, repeats, [&] { drawer.Line({20, 20}, {20 + length, 20 + length / 3}, pen); },
            [&] { line(length, length / 3); });
        compare(
            "LineF" + size, repeats, [&] { drawer.LineF({20, 20}, {20.0 + length, 20 + length / 3.0}, pen); },
            [&] { line(length, length / 3.0); });
        compare(
            "LineF, steep" + size, repeats, [&] { drawer.LineF({20, 20}, {20 + length / 3.0, 20.0 + length}, pen); },
            [&] { line(length / 3.0, length); });

        const int32_t radius = length / 2;
        // Leaves a path behind that the stroke or the fill after it uses up.
        const auto circle = [&] { cairo_arc(cairo, 30.5 + radius, 30.5 + radius, radius, 0, 2 * M_PI); };
        compare(
            "Circle" + size, repeats, [&] { drawer.Circle({30 + radius, 30 + radius}, radius, color, pen.mode); },
            [&] {
                circle();
                cairo_stroke(cairo);
            });
        compare(
            "FillCircle" + size, repeats,
            [&] { drawer.FillCircle({30 + radius, 30 + radius}, radius, color, pen.mode); },
            [&] {
                circle();
                cairo_fill(cairo);
            });

        // The first cairo_line_to on an empty path just sets the start, and cairo_fill closes the
        // outline. Smoothing is off for the fill alone and has to come back, since the lines and
        // circles of the next length use the same context.
        const auto polygon = [&](const ZPointArray& points) {
            for (const ZPoint& point : points)
                cairo_line_to(cairo, point.x + 0.5, point.y + 0.5);
            cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
            cairo_fill(cairo);
            cairo_set_antialias(cairo, CAIRO_ANTIALIAS_DEFAULT);
        };
        const ZPointArray triangle{{20, 20}, {20 + length, 20 + length / 3}, {20 + length / 2, 20 + length}};
        compare(
            "FillPolygon, triangle" + size, repeats, [&] { drawer.FillPolygon(triangle, color, pen.mode); },
            [&] { polygon(triangle); });
        // The outline starts and ends on the base line, with a jagged top of a point every 2
        // pixels. For length 10, six points lie at heights 25 or 26; for 1000, 501 points lie
        // between 520 and 719.
        ZPointArray graph{{20, 20 + length}};
        std::mt19937 random(2);
        for (int32_t x = 0; x <= length; x += 2)
            graph.push_back({20 + x, 20 + length / 2 + int32_t(random() % uint32_t(length / 5))});
        graph.push_back({20 + length, 20 + length});
        compare(
            "FillPolygon, graph" + size, repeats, [&] { drawer.FillPolygon(graph, color, pen.mode); },
            [&] { polygon(graph); });
    }
    // Context and surface go while theirs, whose memory they draw into, still exists.
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}

int main()
{
    ComparePictures(1920, 1080, 1);
    // 3000 times 576 pixels are 1.7 million, close to the 2.1 million of the one large picture.
    ComparePictures(24, 24, 3000);
    CompareShapes();
}
