/*
 * Draws bitmaps, masks and text as textured quads and triangles that go into the batch. The
 * upright bitmap calls meet in PaintGLTexture and differ in the axes along which they repeat the
 * part, while RotatedBlt and StretchBltArc compute their own corners. Text becomes one AlphaMask
 * for each glyph that has a mask. Rectangles include their last pixel, so 1 is added to right and
 * bottom wherever they become edges.
 */
#include "gui/opengl/drawer_opengl.h"
#include "gui/opengl/texture.h"
#include <cmath>
#include <numbers>

// Right and bottom still name the last pixel; PaintGLTexture and the others add the 1.
static ZRectF ToRectF(const ZRect& rect)
{
    return {double(rect.left), double(rect.top), double(rect.right), double(rect.bottom)};
}

// Cuts a copy at 1:1 to the clip and to the image, and gives the part of the image that is left.
static ZRect CutCopy(ZRect& destination, const ZRect& clip, const ZImage& image, ZPoint origin)
{
    // Where the image's pixel (0, 0) would land. A destination at 100 with the origin 10 gives 90;
    // if the clip starts at 120, the part then starts at 120 - 90 = 30.
    const ZPoint corner = destination.TopLeft() - origin;
    destination
        = destination.Intersected(clip).Intersected(ZRect::OfSize(image.GetWidth(), image.GetHeight()) + corner);
    return destination.IsEmpty() ? ZRect{} : destination - corner;
}

// The vertex at a fraction of the part's width and height.
static ZOpenGLBatch::Vertex VertexAt(
    ZPointF position, const ZOpenGLTexture& texture, const ZRect& part, ZPointF fraction, uint8_t opacity)
{
    // White keeps the texels' own colours under OpenGL's default modulation, and the alpha carries
    // the opacity.
    return {position, ZColor::Rgb(255, 255, 255, opacity),
        texture.GetCoordinates(part.left + part.Width() * fraction.x, part.top + part.Height() * fraction.y)};
}

// Also cuts the caller's part to the bitmap, so compute sizes and coordinates from the part after
// this call. Null when nothing of it is left.
const ZOpenGLTexture* ZDrawerOpenGL::GetTexture(const ZBitmap& source, ZRect& part, bool tiled)
{
    part = part.Intersected(ZRect::OfSize(source.GetWidth(), source.GetHeight()));
    return part.IsEmpty() ? nullptr : ZOpenGLTexture::Get(source, part, tiled);
}

// Draws a single quad however often the part repeats: the texture coordinates run past the part,
// and the texture's wrapping makes the copies.
void ZDrawerOpenGL::PaintGLTexture(
    const ZRectF& destination, const ZBitmap& source, ZRect part, Repeat repeat, uint8_t opacity, ZBlendMode mode)
{
    // Cut here: far away, OpenGL's single precision no longer tells the pixels apart.
    const double left = std::max<double>(destination.left, m_clip.left),
                 right = std::min<double>(destination.right, m_clip.right) + 1;
    const double top = std::max<double>(destination.top, m_clip.top),
                 bottom = std::min<double>(destination.bottom, m_clip.bottom) + 1;
    // Written as a negation so that NaN is turned away too. Past this point a stretched width or
    // height is above 0 and can be divided by.
    if (!(left < right && top < bottom))
        return;
    const ZOpenGLTexture* texture = GetTexture(source, part, repeat.across || repeat.down);
    if (!texture)
        return;

    // The length on the screen of one copy of the part, and where the first visible copy starts.
    const double width = repeat.across ? part.Width() : destination.right + 1 - destination.left;
    // A repeated axis shows the part at its own size; any other stretches one copy over the whole
    // uncut destination, so that clipping doesn't change the scale.
    const double height = repeat.down ? part.Height() : destination.bottom + 1 - destination.top;
    // Steps back from the visible edge to the start of its copy. With a part 10 wide, a
    // destination from 0 to 24 and a clip from 13, the start is 10, and the fractions run from 0.3
    // to 1.5.
    const ZPointF start{
        left - std::fmod(left - destination.left, width), top - std::fmod(top - destination.top, height)};
    const auto corner = [&](double x, double y) {
        return VertexAt({x, y}, *texture, part, {(x - start.x) / width, (y - start.y) / height}, opacity);
    };
    GetBatch({mode, texture->GetName(), repeat.across, repeat.down})
        .AddQuad(corner(left, top), corner(right, top), corner(right, bottom), corner(left, bottom));
}

// The copies are counted from the destination's top left corner, so moving the destination moves
// the pattern with it.
void ZDrawerOpenGL::PatBlt(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::PatBlt",
        [&] { PaintGLTexture(ToRectF(destination), source, part, {true, true}, opacity, mode); });
}

void ZDrawerOpenGL::BitBlt(
    const ZRect& destination, const ZBitmap& source, ZPoint origin, uint8_t opacity, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::BitBlt", [&] {
        ZRect area = destination;
        // Cuts both sides alike to keep the copy at 1:1. Without this, an image that ends inside
        // the destination would be stretched to fill it.
        const ZRect part = CutCopy(area, m_clip, source, origin);
        PaintGLTexture(ToRectF(area), source, part, {}, opacity, mode);
    });
}

void ZDrawerOpenGL::StretchBlt(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    StretchBltF(ToRectF(destination), source, part, opacity, mode);
}

void ZDrawerOpenGL::StretchBltF(
    const ZRectF& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::StretchBlt", [&] { PaintGLTexture(destination, source, part, {}, opacity, mode); });
}

// Stretches across and repeats down.
void ZDrawerOpenGL::StretchBltH(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::StretchBltH",
        [&] { PaintGLTexture(ToRectF(destination), source, part, {.down = true}, opacity, mode); });
}

// Stretches down and repeats across.
void ZDrawerOpenGL::StretchBltV(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::StretchBltV",
        [&] { PaintGLTexture(ToRectF(destination), source, part, {.across = true}, opacity, mode); });
}

// Turns the stretched part around the destination's middle. The corners may leave the destination,
// and what leaves the clip is cut by the batch's scissor.
void ZDrawerOpenGL::RotatedBlt(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, float angle, uint8_t opacity, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::RotatedBlt", [&] {
        ZRect texels = part;
        const ZOpenGLTexture* texture = destination.IsEmpty() ? nullptr : GetTexture(source, texels, false);
        if (!texture)
            return;
        const ZRectF area = ToRectF(destination);
        const double width = area.right + 1 - area.left, height = area.bottom + 1 - area.top;
        const double sine = std::sin(angle), cosine = std::cos(angle);
        // Positive angles turn counter-clockwise.
        const auto corner = [&](ZPointF fraction) {
            // Relative to the middle, with y downwards. In a 10 by 10 area the top left corner
            // (-5, -5) turned by a quarter becomes (-5, 5), the bottom left.
            const double x = (fraction.x - 0.5) * width, y = (fraction.y - 0.5) * height;
            return VertexAt(
                {area.left + width / 2 + x * cosine + y * sine, area.top + height / 2 - x * sine + y * cosine},
                *texture, texels, fraction, opacity);
        };
        GetBatch({mode, texture->GetName()}).AddQuad(corner({0, 0}), corner({1, 0}), corner({1, 1}), corner({0, 1}));
    });
}

// Shows the sector of the stretched part between two angles, as a fan of triangles around the
// middle. Angle 0 points down, and a quarter turn points left, so angles grow clockwise.
void ZDrawerOpenGL::StretchBltArc(const ZRect& destination, const ZBitmap& source, const ZRect& part, double firstAngle,
    double lastAngle, uint8_t opacity, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::StretchBltArc", [&] {
        constexpr double Octant = std::numbers::pi / 4;
        // The angles may come in either order; what lies outside one full turn is cut off, not
        // wrapped around.
        const double low = std::max(std::min(firstAngle, lastAngle), 0.0);
        const double high = std::min(std::max(firstAngle, lastAngle), 8 * Octant);
        ZRect texels = part;
        const ZOpenGLTexture* texture
            = high - low >= 1e-10 && !destination.IsEmpty() ? GetTexture(source, texels, false) : nullptr;
        if (!texture)
            return;
        const ZRectF area = ToRectF(destination);
        const auto at = [&](ZPointF fraction) {
            return VertexAt(
                {std::lerp(area.left, area.right + 1, fraction.x), std::lerp(area.top, area.bottom + 1, fraction.y)},
                *texture, texels, fraction, opacity);
        };
        const auto onBorder = [&](double angle) {
            const double sine = std::sin(angle), cosine = std::cos(angle);
            // Brings the larger of sine and cosine to 0.5, which puts the point on the border
            // instead of a circle. An angle of pi / 4 gives the fraction (0, 1), the bottom left
            // corner.
            const double scale = 0.5 / std::max(std::abs(sine), std::abs(cosine));
            return at({0.5 - sine * scale, 0.5 + cosine * scale});
        };
        ZOpenGLBatch& batch = GetBatch({mode, texture->GetName()});
        // Within an octant the border is straight.
        for (int octant = 0; octant < 8; ++octant) {
            // The corners lie at odd multiples of pi / 4, so no triangle spans one. Angles from 1
            // to 2 give two triangles, which meet at pi / 2.
            const double from = std::max(low, octant * Octant), to = std::min(high, (octant + 1) * Octant);
            if (from < to)
                batch.AddTriangle(at({0.5, 0.5}), onBorder(from), onBorder(to));
        }
    });
}

void ZDrawerOpenGL::AlphaMask(
    const ZRect& destination, const ZAlphaMask& mask, ZPoint origin, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::AlphaMask", [&] {
        ZRect area = destination;
        // The part has the size of the cut area, so mask pixels and screen pixels match one to
        // one.
        const ZRect part = CutCopy(area, m_clip, mask, origin);
        if (const ZOpenGLTexture* texture = part.IsEmpty() ? nullptr : ZOpenGLTexture::Get(mask))
            GetBatch({.mode = mode, .texture = texture->GetName(), .isMask = true})
                .AddRect(area, color, texture->GetCoordinates(part.left, part.top),
                    texture->GetCoordinates(part.right + 1, part.bottom + 1));
    });
}

void ZDrawerOpenGL::TextOut(
    const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZBlendMode mode)
{
    if (!font.HasFace())
        return;
    Draw("ZDrawerOpenGL::AlignedTextOut", [&] {
        ZStringTextSource source(text, font);
        ZTextLayout layout(rect, source, flags);
        // AlphaMask calls Draw again inside this Draw, so Draw must allow nesting.
        for (ZLayoutItem item; layout.NextGlyph(item);)
            if (item.mask)
                AlphaMask(item.GetMaskRect(), *item.mask, {}, color, mode);
    });
}
