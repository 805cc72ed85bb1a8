/*
 * Stores and edits bitmaps and alpha masks over a common base that holds size and clip rectangle.
 * A bitmap in true colour keeps its pixels in m_pixels; a palettised one keeps 256 colours there
 * and one byte per pixel in m_indexes. Colour adjustments therefore run over m_pixels in both
 * cases, while drawing into a part clips first, then converts to true colour. A mask holds one
 * byte of coverage per pixel and caches a coloured bitmap, which it reuses while colour and
 * revision match.
 */
#include "gui/draw/image.h"
#include "data/stream/compressed_stream.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include "gui/draw/round_shapes.h"
#include <algorithm>
#include <cmath>
#include <cstring>

// The argument is already a copy, so assigning an image to itself does no harm. The target is
// touched instead of taking over the source's revision.
ZImage& ZImage::operator=(ZImage source) noexcept
{
    scalable = source.scalable;
    scaleDivisor = source.scaleDivisor;
    m_width = source.m_width;
    m_height = source.m_height;
    m_clip = source.m_clip;
    Touch();
    return *this;
}

// Sets the size alone; the caller must supply storage to match. If either side is zero or
// negative, both become 0. A size that is too large also leaves 0 x 0 before the exception, so the
// object stays consistent.
void ZImage::ChangeSize(int64_t width, int64_t height)
{
    const bool hasPixels = width > 0 && height > 0;
    // Dividing avoids an overflow of width * height. With a limit of 100 and a height of 30, 100 /
    // 30 is 3: a width of 3 passes, 4 does not.
    const bool isTooLarge = hasPixels && width > MaxPixels / height;
    m_width = hasPixels && !isTooLarge ? int32_t(width) : 0;
    m_height = hasPixels && !isTooLarge ? int32_t(height) : 0;
    ResetClipRect();
    Touch();
    if (isTooLarge)
        throw ZException(ZFormat("An image of {0} x {1} pixels is too large.", width, height));
}

template <class Pixel>
void ZImage::Allocate(ZPixels<Pixel>& pixels, int64_t width, int64_t height, ZPixels<Pixel> (*make)(size_t count))
{
    // The old pixels go first, so that old and new storage need not exist together. The old
    // picture is therefore lost if the new one cannot be made.
    pixels = {};
    ChangeSize(width, height);
    try {
        pixels = make(size_t(m_width) * size_t(m_height));
    } catch (const ZException&) {
        // Without this, the size would describe pixels that do not exist.
        ChangeSize(0, 0);
        throw;
    }
}

// Cuts the destination to this image's clip rectangle and to what the source can supply, moving
// sourceOrigin along with it. On false the rectangle and origin may be half changed, as the
// horizontal axis is written before the vertical one is tested.
bool ZImage::ClipBlit(ZRect& destination, const ZImage& source, ZPoint& sourceOrigin) const
{
    if (destination.IsEmpty())
        return false;
    // One axis; everything in 64 bits, since callers' rectangles may lie anywhere.
    const auto clip
        = [](int32_t& from, int32_t& to, int32_t clipFrom, int32_t clipTo, int32_t& origin, int32_t sourceSize) {
              // For a destination of -3 to 6, a clip from 0 to 99, origin 0 and 5 source pixels,
              // start is 0, first is 3 and end is 0 + 5 - 3 - 1 = 1: pixels 0 and 1 receive source
              // pixels 3 and 4.
              int64_t start = std::max(from, clipFrom);
              int64_t first = origin + (start - from);
              // An origin before the source leaves the first pixels without a counterpart: origin
              // -4 moves the start 4 further and reads from 0.
              if (first < 0) {
                  start -= first;
                  first = 0;
              }
              const int64_t end = std::min({int64_t(to), int64_t(clipTo), start + sourceSize - first - 1});
              if (end < start)
                  return false;
              from = int32_t(start);
              to = int32_t(end);
              origin = int32_t(first);
              return true;
          };
    return clip(destination.left, destination.right, m_clip.left, m_clip.right, sourceOrigin.x, source.m_width)
        && clip(destination.top, destination.bottom, m_clip.top, m_clip.bottom, sourceOrigin.y, source.m_height);
}

// Pixel (x, y) goes to (height - 1 - y, x), or to (y, width - 1 - x).
template <class Pixel>
static void RotatePixels(const Pixel* from, int32_t width, int32_t height, Pixel* to, bool clockwise)
{
    // In squares, so that neither side runs through the whole memory for each pixel.
    constexpr int32_t Square = 16;
    for (int32_t top = 0; top < height; top += Square)
        for (int32_t left = 0; left < width; left += Square)
            for (int32_t y = top; y < std::min(top + Square, height); ++y)
                for (int32_t x = left; x < std::min(left + Square, width); ++x) {
                    // Rows of the target are height pixels long. In a picture of 3 x 2, pixel (2,
                    // 0) goes to row 2, column 1 when turned clockwise, and to row 0, column 0
                    // otherwise.
                    const int32_t row = clockwise ? x : width - 1 - x;
                    const int32_t column = clockwise ? height - 1 - y : y;
                    to[size_t(row) * height + column] = from[size_t(y) * width + x];
                }
}

ZBitmap& ZBitmap::operator=(ZBitmap source) noexcept
{
    ZImage::operator=(source);
    m_pixels = std::move(source.m_pixels);
    m_indexes = std::move(source.m_indexes);
    linePosition = source.linePosition;
    linePositionF = source.linePositionF;
    return *this;
}

// The colour fills new storage only: a true-colour bitmap that already has this size keeps its
// pixels.
void ZBitmap::SetSize(int32_t width, int32_t height, ZColor color)
{
    if (width == GetWidth() && height == GetHeight() && !IsPalettised()) {
        Touch();
        return;
    }
    m_indexes = {};
    Allocate(m_pixels, width, height, ZPixels<ZColor>::Unwritten);
    Fill(color);
}

// Allocates anew even when the size stays the same, unlike SetSize.
void ZBitmap::SetSizeTransparent(int64_t width, int64_t height)
{
    m_indexes = {};
    Allocate(m_pixels, width, height);
}

void ZBitmap::SetSizePalettised(int64_t width, int64_t height)
{
    if (width == GetWidth() && height == GetHeight() && IsPalettised()) {
        Touch();
        return;
    }
    // Allocated before the old picture is freed, so that a failure here leaves that picture
    // intact.
    ZPixels<ZColor> palette(256);
    Free();
    Allocate(m_indexes, width, height);
    if (IsEmpty())
        return;
    m_pixels = std::move(palette);
    // Fills the palette, not the indexes, so the picture is white whatever the indexes are.
    Fill(ZColor::Rgb(255, 255, 255));
}

void ZBitmap::ExpandPalette()
{
    // A separate array, because m_pixels is the palette that the indexes are looked up in until
    // the last one is done.
    auto pixels = ZPixels<ZColor>::Unwritten(m_indexes.size());
    std::transform(m_indexes.begin(), m_indexes.end(), pixels.begin(),
        [palette = GetPalette()](uint8_t index) { return palette[index]; });
    m_pixels = std::move(pixels);
    m_indexes = {};
    Touch();
}

ZBitmap ZBitmap::InTrueColor() const
{
    ZBitmap copy = *this;
    copy.ConvertToTrueColor();
    return copy;
}

// Moves the storage over and leaves the other bitmap empty, so it must not be this one. The clip
// rectangle is reset; fields such as linePosition stay as they were.
void ZBitmap::TakePixels(ZBitmap& other)
{
    ChangeSize(other.GetWidth(), other.GetHeight());
    m_pixels = std::move(other.m_pixels);
    m_indexes = std::move(other.m_indexes);
    other.Free();
}

// A few one by one, as whole words; the rest is copied from them, which is as quick as the memory allows.
static void FillPixels(ZColor* pixels, size_t count, ZColor color)
{
    // The filled part doubles as the source: for 100 pixels, 32 are written singly, then 32 and 36
    // are copied. A copy is never longer than what is done, so source and target do not overlap.
    size_t done = std::min<size_t>(count, 32);
    for (size_t i = 0; i < done; ++i)
        std::memcpy(static_cast<void*>(pixels + i), &color, sizeof color);
    while (done < count) {
        const size_t more = std::min({done, count - done, size_t(16384)});
        std::memcpy(static_cast<void*>(pixels + done), pixels, more * sizeof color);
        done += more;
    }
}

void ZBitmap::Fill(ZColor color)
{
    FillPixels(m_pixels.data(), m_pixels.size(), color);
    Touch();
}

// Clips before converting, so a rectangle that lies outside leaves a palettised bitmap palettised.
void ZBitmap::FillRect(ZRect rect, ZColor color)
{
    if (!Clip(rect))
        return;
    ConvertToTrueColor();
    // Rows of full width follow each other in memory and can be filled as one run.
    if (rect.Width() == GetWidth()) {
        FillPixels(GetRow(rect.top), size_t(rect.Width()) * size_t(rect.Height()), color);
    } else {
        for (int32_t y = rect.top; y <= rect.bottom; ++y)
            FillPixels(GetRow(y) + rect.left, size_t(rect.Width()), color);
    }
    Touch();
}

void ZBitmap::CopyRect(ZRect destination, const ZBitmap& source, ZPoint sourceOrigin)
{
    if (!ClipBlit(destination, source, sourceOrigin))
        return;
    // The source is const, so a converted copy stands in for it. The rectangle and origin are
    // already clipped, and clipping them again changes nothing.
    if (source.IsPalettised())
        return CopyRect(destination, source.InTrueColor(), sourceOrigin);
    ConvertToTrueColor();
    size_t columns = size_t(destination.Width());
    int32_t rows = destination.Height();
    // With equal widths and a full-width destination, both sides are one unbroken run, and a
    // single memmove does it, overlap included.
    if (destination.Width() == GetWidth() && GetWidth() == source.GetWidth()) {
        columns *= size_t(rows);
        rows = 1;
    }
    // Within one picture, rows must not be overwritten before they are read.
    const bool isUpward = &source == this && destination.top > sourceOrigin.y;
    for (int32_t i = 0; i < rows; ++i) {
        // When a picture is copied onto itself further down, the last row goes first; from the
        // top, row 0 would overwrite a row still to be read. Overlap within a row is left to
        // memmove.
        const int32_t row = isUpward ? rows - 1 - i : i;
        std::memmove(static_cast<void*>(GetRow(destination.top + row) + destination.left),
            source.GetRow(sourceOrigin.y + row) + sourceOrigin.x, columns * sizeof(ZColor));
    }
    Touch();
}

// In a palettised bitmap this changes the 256 palette entries and so the whole picture, without
// conversion. The colour adjustments below work the same way.
void ZBitmap::SetAlpha(uint8_t alpha)
{
    for (ZColor& pixel : m_pixels)
        pixel.alpha = alpha;
    Touch();
}

void ZBitmap::Invert()
{
    for (ZColor& pixel : m_pixels)
        pixel = ZColor::Rgb(uint8_t(~pixel.red), uint8_t(~pixel.green), uint8_t(~pixel.blue), pixel.alpha);
    Touch();
}

// Scales the channels so that the largest, value, becomes 255 - value and their ratios stay. Red
// 200, green 100, blue 0 turn into 55, 27, 0. Black has no ratio to keep and would divide by zero,
// so it becomes white.
void ZBitmap::InvertValue()
{
    for (ZColor& pixel : m_pixels) {
        const int value = std::max({pixel.red, pixel.green, pixel.blue});
        const auto turn
            = [value](uint8_t channel) { return value == 0 ? uint8_t(255) : uint8_t(channel * (255 - value) / value); };
        pixel = ZColor::Rgb(turn(pixel.red), turn(pixel.green), turn(pixel.blue), pixel.alpha);
    }
    Touch();
}

void ZBitmap::AdjustContrastBrightness(double contrast, double brightness)
{
    const int64_t factor = RoundToInt(contrast * 255);
    const int64_t offset = RoundToInt(brightness * 255);
    Touch();
    if (factor == 255 && offset == 0)
        return;
    // Each channel depends on its own value only, so 256 results serve all pixels. Contrast turns
    // around 127: at contrast 2 and brightness 0, 100 becomes 2 * -27 + 127 = 73, and 200 becomes
    // 273, cut to 255.
    uint8_t table[256];
    for (int i = 0; i < 256; ++i)
        table[i] = uint8_t(std::clamp<int64_t>(factor * (i - 127) / 255 + offset + 127, 0, 255));
    for (ZColor& pixel : m_pixels)
        pixel = ZColor::Rgb(table[pixel.red], table[pixel.green], table[pixel.blue], pixel.alpha);
}

void ZBitmap::AdjustHsv(double hue, double saturation, double value)
{
    const int32_t addHue = RoundToInt(hue * 255);
    const int64_t addSaturation = RoundToInt(saturation * 255);
    const int64_t addValue = RoundToInt(value * 255);
    Touch();
    if (addHue == 0 && addSaturation == 0 && addValue == 0)
        return;
    for (ZColor& pixel : m_pixels) {
        ZHsv hsv = pixel.ToHsv();
        // Hue is a circle, so it wraps instead of being clamped: 10 with -20 added gives 246.
        hsv.hue = uint8_t(hsv.hue + uint32_t(addHue));
        // Saturation is scaled, so grey stays grey: a setting of 1 gives 511 / 256, turning 100
        // into 199. Value, in contrast, is shifted by a fixed amount.
        hsv.saturation = uint8_t(std::clamp<int64_t>((addSaturation + 256) * hsv.saturation / 256, 0, 255));
        hsv.value = uint8_t(std::clamp<int64_t>(hsv.value + addValue, 0, 255));
        pixel = ZColor::FromHsv(hsv, pixel.alpha);
    }
}

void ZBitmap::AdjustSaturation(int32_t add, float scale)
{
    for (ZColor& pixel : m_pixels) {
        ZHsv hsv = pixel.ToHsv();
        // A scale that is no number gives 0.
        const float scaled = hsv.saturation * scale;
        // The range is tested before the cast, because converting a float that does not fit the
        // integer is undefined. A huge positive result becomes 1e10, which ends as 255 whatever
        // add is.
        const int64_t saturation = scaled >= -1e9f && scaled <= 1e9f ? int64_t(scaled) : scaled > 0 ? int64_t(1e10) : 0;
        hsv.saturation = uint8_t(std::clamp<int64_t>(add + saturation, 0, 255));
        pixel = ZColor::FromHsv(hsv, pixel.alpha);
    }
    Touch();
}

// Tints first, then adjusts contrast and brightness, then hue and saturation, so the later steps
// act on the tinted colours. They also run when the colour is transparent and the tint is skipped.
void ZBitmap::Colorize(const ZColorizeSettings& settings)
{
    const auto isZero = [](double value) { return std::abs(value) < 1e-10; };
    if (!settings.enabled
        || (settings.color.alpha == 0 && isZero(settings.brightness) && isZero(settings.contrast - 1)
            && isZero(settings.saturation) && isZero(settings.hue)))
        return;
    const ZHsv tint = settings.color.ToHsv();
    const auto colorize = [&](ZColor& pixel) {
        if (settings.useColorizeMode) {
            pixel.Colorize(settings.color, settings.byValue, true, settings.colorizeMode);
        } else {
            const ZHsv own = pixel.ToHsv();
            // Takes the hue of the tint and, with byValue, its saturation too. The pixel's own
            // value and alpha remain, so light and dark parts stay apart.
            pixel = ZColor::FromHsv(
                {tint.hue, settings.byValue ? tint.saturation : own.saturation, own.value}, pixel.alpha);
        }
    };
    // A transparent colour is none.
    if (settings.color.alpha != 0)
        std::for_each(m_pixels.begin(), m_pixels.end(), colorize);
    AdjustContrastBrightness(settings.contrast, settings.brightness);
    AdjustHsv(settings.hue, settings.saturation, 0);
}

// Swaps rows from both ends towards the middle: of 5 rows, 0 and 4 then 1 and 3 change places, and
// row 2 stays. A palettised bitmap swaps its indexes, since the order of the palette must not
// change.
void ZBitmap::FlipVertical()
{
    const auto flip = [this](auto* pixels) {
        const auto row = [&](int32_t y) { return pixels + size_t(y) * GetWidth(); };
        for (int32_t y = 0; y < GetHeight() / 2; ++y)
            std::swap_ranges(row(y), row(y + 1), row(GetHeight() - 1 - y));
    };
    if (IsPalettised())
        flip(m_indexes.data());
    else
        flip(m_pixels.data());
    Touch();
}

void ZBitmap::RotateClockwise()
{
    ZBitmap turned;
    if (IsPalettised()) {
        turned.SetSizePalettised(GetHeight(), GetWidth());
        turned.m_pixels = m_pixels;
        RotatePixels(m_indexes.data(), GetWidth(), GetHeight(), turned.m_indexes.data(), true);
    } else {
        turned.SetSizeTransparent(GetHeight(), GetWidth());
        RotatePixels(m_pixels.data(), GetWidth(), GetHeight(), turned.GetPixels(), true);
    }
    // The turned picture is complete before the old one is given up, so a failed allocation leaves
    // this bitmap as it was.
    TakePixels(turned);
}

// Gives fully transparent pixels the colour of the nearest visible ones and keeps their alpha at
// 0. First they are all marked Unreached, then those beside a visible pixel take a colour, and
// from these it spreads outwards ring by ring.
void ZBitmap::BleedIntoTransparent()
{
    if (IsPalettised())
        return;
    constexpr ZColor Unreached = ZColor::Rgb(255, 0, 0, 0);
    const int32_t width = GetWidth();
    const int32_t height = GetHeight();
    for (ZColor& pixel : m_pixels)
        if (pixel.alpha == 0)
            pixel = Unreached;

    const auto forNeighbours = [&](int32_t x, int32_t y, auto&& visit) {
        for (int32_t column = std::max(x - 1, 0); column <= std::min(x + 1, width - 1); ++column)
            for (int32_t row = std::max(y - 1, 0); row <= std::min(y + 1, height - 1); ++row)
                if (column != x || row != y)
                    visit(column, row);
    };

    ZPointArray reached;
    for (int32_t x = 0; x < width; ++x)
        for (int32_t y = 0; y < height; ++y) {
            ZColor& pixel = GetRow(y)[x];
            if (pixel.alpha != 0)
                continue;
            ZColor strongest;
            // Picks the neighbour with the highest alpha. Pixels coloured earlier in this pass
            // have alpha 0 and do not count, so the order of the scan does not matter.
            forNeighbours(x, y, [&](int32_t column, int32_t row) {
                const ZColor neighbour = GetPixel(column, row);
                if (neighbour.alpha > strongest.alpha)
                    strongest = neighbour;
            });
            if (strongest.alpha == 0)
                continue;
            strongest.alpha = 0;
            // A colour equal to the marker would make coloured pixels look unreached, and the loop
            // below would add them again without end.
            if (strongest == Unreached)
                strongest.red = 254;
            pixel = strongest;
            reached.push_back({x, y});
        }
    // The list grows while it is walked, which may move its elements, hence the index and the
    // copied point. A pixel enters once, as it no longer equals Unreached after it is coloured.
    for (size_t i = 0; i < reached.size(); ++i) {
        const ZPoint from = reached[i];
        const ZColor color = GetPixel(from.x, from.y);
        forNeighbours(from.x, from.y, [&](int32_t column, int32_t row) {
            if (GetPixel(column, row) != Unreached)
                return;
            GetRow(row)[column] = color;
            reached.push_back({column, row});
        });
    }
    Touch();
}

void ZBitmap::BlendVerticalLine(int32_t x, int32_t y0, int32_t y1, ZColor color)
{
    ZRect column{x, std::min(y0, y1), x, std::max(y0, y1)};
    if (!Clip(column))
        return;
    ConvertToTrueColor();
    // Yields the alpha itself for every value: 255 gives 65280 >> 8 = 255, and 128 gives 32895 >>
    // 8 = 128.
    const int opacity = (color.alpha * 255 + 255) >> 8;
    for (int32_t y = column.top; y <= column.bottom; ++y) {
        ZColor& pixel = GetRow(y)[x];
        // The end cases bypass the formula, which loses a little: 255 over 255 at full opacity
        // would give 65025 >> 8 = 254. A transparent pixel takes the line's colour outright, so
        // its hidden colour does not show through.
        const auto mix = [&](uint8_t from, uint8_t to) {
            return pixel.alpha == 0 || color.alpha == 255 ? to
                : color.alpha == 0                        ? from
                                                          : uint8_t((from * (255 - opacity) + to * opacity) >> 8);
        };
        pixel = ZColor::Rgb(mix(pixel.red, color.red), mix(pixel.green, color.green), mix(pixel.blue, color.blue),
            uint8_t(std::min(pixel.alpha + opacity, 255)));
    }
    Touch();
}

ZAlphaMask& ZAlphaMask::operator=(ZAlphaMask source) noexcept
{
    ZImage::operator=(source);
    m_coverage = std::move(source.m_coverage);
    // The cached bitmap was made from the coverage just replaced.
    m_colored.reset();
    return *this;
}

void ZAlphaMask::SetSize(int32_t width, int32_t height)
{
    Allocate(m_coverage, width, height);
}

void ZAlphaMask::Fill(uint8_t coverage)
{
    std::fill(m_coverage.begin(), m_coverage.end(), coverage);
    Touch();
}

namespace {

// Lets the round_shapes functions draw into a mask. They pass 64-bit positions, which Row clamps
// and clips, so shapes may reach beyond the image. The coverage replaces what was there, scaled by
// level: 128 at level 127 gives 128 * 128 >> 8 = 64, and level 255 changes nothing.
struct MaskPainter {
    const ZRect& GetClip() const { return mask.GetClipRect(); }
    void Pixel(int64_t x, int64_t y, uint8_t coverage) const { Row(x, x, y, coverage); }
    void Row(int64_t left, int64_t right, int64_t y, uint8_t coverage = 255) const
    {
        ZRect row{ZClampCoordinate(left), ZClampCoordinate(y), ZClampCoordinate(right), ZClampCoordinate(y)};
        if (mask.Clip(row))
            std::fill_n(mask.GetRow(row.top) + row.left, row.Width(), uint8_t(coverage * (level + 1) >> 8));
    }

    ZAlphaMask& mask;
    uint8_t level;
};

}

void ZAlphaMask::FillCircle(ZPoint center, int32_t radius, uint8_t level)
{
    round_shapes::FillCircle(MaskPainter{*this, level}, center, radius);
    Touch();
}

void ZAlphaMask::FillRoundRectangle(const ZRect& rect, int32_t radius, uint8_t level)
{
    round_shapes::FillRoundRectangle(MaskPainter{*this, level}, rect, radius);
    Touch();
}

// Adds the scaled source to the existing coverage and stops at 255: 200 at level 127 counts as
// 100, so 180 becomes 255 rather than 280. Inverting flips the bits first, which equals 255 minus
// the coverage.
void ZAlphaMask::AddMask(ZRect destination, const ZAlphaMask& source, ZPoint sourceOrigin, uint8_t level, bool invert)
{
    if (!ClipBlit(destination, source, sourceOrigin))
        return;
    const uint8_t flip = invert ? 255 : 0;
    const int factor = level + 1;
    for (int32_t row = 0; row < destination.Height(); ++row) {
        uint8_t* to = GetRow(destination.top + row) + destination.left;
        const uint8_t* from = source.GetRow(sourceOrigin.y + row) + sourceOrigin.x;
        for (int32_t i = 0; i < destination.Width(); ++i)
            to[i] = uint8_t(std::min(to[i] + ((from[i] ^ flip) * factor >> 8), 255));
    }
    Touch();
}

void ZAlphaMask::RotateInto(ZAlphaMask& target, bool clockwise) const
{
    // Turned in an array of its own, so the target may be this same mask.
    ZPixels<uint8_t> turned(m_coverage.size());
    RotatePixels(m_coverage.data(), GetWidth(), GetHeight(), turned.data(), clockwise);
    target.ChangeSize(GetHeight(), GetWidth());
    target.m_coverage = std::move(turned);
}

// The reference lasts only until the cache is replaced, by a call with another colour or revision
// or by an assignment to the mask. Callers should not keep it.
const ZBitmap& ZAlphaMask::GetColoredBitmap(ZColor color) const
{
    if (m_colored && m_colored->color == color && m_colored->revision == GetRevision())
        return m_colored->bitmap;
    auto colored = std::make_unique<Colored>();
    colored->color = color;
    colored->revision = GetRevision();
    colored->bitmap.SetSize(GetWidth(), GetHeight());
    ZColor* pixel = colored->bitmap.GetPixels();
    // Coverage becomes alpha, scaled by the colour's own: 200 with alpha 127 gives 128 * 200 >> 8
    // = 100.
    for (const uint8_t coverage : m_coverage)
        *pixel++ = ZColor::Rgb(color.red, color.green, color.blue, uint8_t((color.alpha + 1) * coverage >> 8));
    m_colored = std::move(colored);
    return m_colored->bitmap;
}

void ZAlphaMask::LoadFromStream(ZStream& stream)
{
    struct {
        char magic[4];
        int32_t width, height, unused[2];
    } header;
    stream.ReadExactly(&header, sizeof header);
    if (std::memcmp(header.magic, "MASK", 4) != 0 || header.width < 0 || header.height < 0
        || int64_t(header.width) * header.height > MaxPixels)
        throw ZException("Alphamask stream content is invalid.");

    // Read into a separate array after the header has been checked, so a failed read leaves the
    // mask unchanged.
    ZPixels<uint8_t> coverage(size_t(header.width) * size_t(header.height));
    stream.ReadExactly(coverage.data(), int64_t(coverage.size()));
    ChangeSize(header.width, header.height);
    m_coverage = std::move(coverage);
}

// Data flagged as compressed is tried as zlib first; if that throws, the stream is rewound and
// read as a plain mask. An exception from the plain reading goes to the caller.
void ZAlphaMask::LoadFromMemory(std::string_view data, bool compressed)
{
    ZMemoryStream stream(data.data(), int64_t(data.size()));
    if (compressed) {
        try {
            ZZlibStream inflated(stream, ZCompression::Decompress);
            LoadFromStream(inflated);
            return;
        } catch (const ZException&) {
            stream.Seek(0);
        }
    }
    LoadFromStream(stream);
}
