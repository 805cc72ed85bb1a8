/*
 * Scales and turns bitmaps and alpha masks by going over the target's pixels and finding for each
 * the place in the source that it shows. ZStretchAxis::Set maps and clips one direction;
 * ZStretchedRows and ZRotatedRows then produce one target row per call of Sample, leaving the
 * inner loops to ZMixRows where they can. The results replace what the target held, and opacity
 * only scales their alpha. Where the source may be the target itself, the work reads from a copy
 * or builds a separate image that is taken over at the end.
 */
#include "gui/draw/resample.h"
#include <algorithm>
#include <cmath>

// Into 0..last; no number gives 0.
static float ClampPosition(float position, int32_t last)
{
    // Above 2^24 a float can't name each pixel, and the nearest to the last one may lie outside.
    const float end = last <= 1 << 24 ? float(last) : float(last & ~15);
    // What is no number fails the comparison, which matters because callers turn the result into
    // an index.
    return position > 0 ? std::min(position, end) : 0;
}

// A position between two pixels: the first of them, and the second one's share of 255.
struct Cell {
    int32_t first;
    int32_t weight;

    // Position 2.25 gives first 2 and weight 64, as 63.75 is rounded. Places in mix_rows.cpp has
    // to compute the same, or the two ways of rotating would differ.
    Cell(float position, int32_t size)
    {
        position = ClampPosition(position, size - 1);
        // Stops one short of the last pixel, so that first + 1 exists: with size 10, position 9
        // gives first 8 and weight 255. A size of 1 gives 0.
        first = std::min(int32_t(position), std::max(size - 2, 0));
        weight = int32_t(std::lrintf(255 * (position - float(first))));
    }
    // In 256ths, so that the ends give a pixel unchanged; between them both shares add up to 255.
    uint16_t FirstShare() const { return weight == 0 ? 256 : uint16_t(255 - weight); }
    uint16_t SecondShare() const { return weight == 255 ? 256 : uint16_t(weight); }
};

// The shares add up to 256 at most, so a channel can't exceed 255 * 256 >> 8 = 255.
static ZColor Mix(ZColor first, ZColor second, const Cell& cell)
{
    const uint32_t a = cell.FirstShare();
    const uint32_t b = cell.SecondShare();
    return {uint8_t((first.blue * a + second.blue * b) >> 8), uint8_t((first.green * a + second.green * b) >> 8),
        uint8_t((first.red * a + second.red * b) >> 8), uint8_t((first.alpha * a + second.alpha * b) >> 8)};
}

// Mixes along both rows first and then between them, rounding down after each step in the same
// order as MixTurned.
ZColor ZBitmap::GetPixelBilinear(float x, float y) const
{
    const Cell column(x, GetWidth());
    const Cell row(y, GetHeight());
    // The limit only takes effect in a picture one pixel wide, since a Cell otherwise leaves room
    // for the second pixel.
    const int32_t right = std::min(column.first + 1, GetWidth() - 1);
    const ZColor* top = GetRow(row.first);
    const ZColor* bottom = GetRow(std::min(row.first + 1, GetHeight() - 1));
    return Mix(Mix(top[column.first], top[right], column), Mix(bottom[column.first], bottom[right], column), row);
}

// Takes 4 x 4 pixels, from one before the position to two after it, and mixes each row across
// before mixing the four results downwards.
ZColor ZBitmap::GetPixelBicubic(float x, float y) const
{
    x = ClampPosition(x, GetWidth() - 1);
    y = ClampPosition(y, GetHeight() - 1);
    const auto x0 = int32_t(x);
    const auto y0 = int32_t(y);
    // A Catmull-Rom curve: it passes through b at f = 0 and through c at f = 1, and a and d only
    // shape the slopes there.
    const auto curve = [](float a, float b, float c, float d, float f) {
        const float value = b + 0.5f * f * (c - a) + f * f * (2 * c + a - (5 * b + d) * 0.5f)
            + 0.5f * f * f * f * (3 * (b - c) - a + d);
        // The curve can overshoot: 0, 255, 255, 0 at f = 0.5 gives 286.875, which wouldn't fit
        // into a byte.
        return uint8_t(std::clamp(value, 0.f, 255.f));
    };
    const auto mix = [&curve](const ZColor(&p)[4], float f) {
        return ZColor{curve(p[0].blue, p[1].blue, p[2].blue, p[3].blue, f),
            curve(p[0].green, p[1].green, p[2].green, p[3].green, f), curve(p[0].red, p[1].red, p[2].red, p[3].red, f),
            curve(p[0].alpha, p[1].alpha, p[2].alpha, p[3].alpha, f)};
    };
    ZColor rows[4];
    for (int i = 0; i < 4; ++i) {
        // Beyond the edges the outermost row is repeated, and likewise the outermost column below.
        const ZColor* row = GetRow(std::clamp(y0 + i - 1, 0, GetHeight() - 1));
        ZColor pixels[4];
        for (int k = 0; k < 4; ++k)
            pixels[k] = row[std::clamp(x0 + k - 1, 0, GetWidth() - 1)];
        rows[i] = mix(pixels, x - float(x0));
    }
    return mix(rows, y - float(y0));
}

// Both ranges include their ends, and the first and last target pixels fall exactly on sourceFirst
// and sourceLast: 10 pixels over 0 to 3 have a step of 3 / 9. Cutting the target moves the source
// along, so what stays visible shows the same as without a clip. False means that nothing is to be
// drawn.
bool ZStretchAxis::Set(int32_t targetFirst, int32_t targetLast, float sourceFirst, float sourceLast, int32_t clipFirst,
    int32_t clipLast, int32_t sourceSize)
{
    // In 64 bits, so that the differences below can't overflow.
    int64_t from = targetFirst;
    int64_t to = targetLast;
    // The negated comparison also rejects bounds that are no numbers.
    if (to < from || sourceSize < 1 || !(sourceFirst <= sourceLast))
        return false;
    step = to == from ? 0 : (sourceLast - sourceFirst) / float(to - from);
    if (!std::isfinite(sourceFirst) || !std::isfinite(step))
        return false;
    // A step of 0 comes from a single target pixel or a source range of no length. With an inverse
    // of 0 the cuts below then move nothing.
    const float inverse = step == 0 ? 0 : 1 / step;
    // Beyond 32 bits nothing is visible.
    const auto truncate = [](float value) {
        // Converting a float that int64_t can't hold is undefined, and a tiny step makes the
        // inverse huge.
        return int64_t(value >= -4e9f && value <= 4e9f ? value : value > 0 ? 4e9f : -4e9f);
    };

    start = sourceFirst;
    // With target 0 to 9, step 2 and a clip from 3, the range begins at 3 and start moves on by 6.
    if (from < clipFirst) {
        start += float(clipFirst - from) * step;
        from = clipFirst;
    }
    // Target pixels left of the source are skipped: a start of -4 with step 2 moves from on by 2
    // pixels.
    if (start < 0) {
        from -= truncate(start * inverse);
        start = 0;
    }
    if (to > clipLast) {
        sourceLast -= float(to - clipLast) * step;
        to = clipLast;
    }
    // Ends the target where the source ends: from start 0 with step 2 and size 9, the last pixel
    // is from + 4, at position 8. A smaller excess, below one pixel, is left to ClampPosition.
    if (sourceLast >= float(sourceSize))
        to = std::min(to, from + truncate(inverse * (float(sourceSize - 1) - start)));
    if (to < from)
        return false;
    first = int32_t(from);
    last = int32_t(to);
    return true;
}

// Columns map alike in every row, so their positions and shares are worked out once here. A source
// with fewer than 2 pixels either way has no neighbours to mix and falls back to the nearest
// pixel. With step 1 and a whole start inside the source, its rows can be used as they are.
ZStretchedRows::ZStretchedRows(const ZBitmap& source, const ZStretchAxis& columns, ZSampling quality)
    : m_source(source)
    , m_columns(columns)
    , m_quality(source.GetWidth() < 2 || source.GetHeight() < 2 ? ZSampling::Nearest : quality)
    , m_isSameWidth(columns.step == 1 && columns.start == std::floor(columns.start) && columns.start >= 0
          && double(columns.start) + GetWidth() <= source.GetWidth())
{
    // Neither case needs tables: bicubic asks for each pixel by itself, and at the same width
    // Stretch points into the source.
    if (m_quality == ZSampling::Bicubic || (m_quality == ZSampling::Bilinear && m_isSameWidth))
        return;
    const auto width = size_t(GetWidth());
    m_positions.resize(width);
    if (m_quality == ZSampling::Nearest) {
        for (size_t i = 0; i < width; ++i)
            m_positions[i]
                = int32_t(std::lrintf(ClampPosition(columns.At(columns.first + int32_t(i)), source.GetWidth() - 1)));
        return;
    }
    // Four at a time.
    m_positions.resize((width + 3) & ~size_t(3));
    // A width of 5 is padded to 8 for ZMixRows::neighbours. Sample copies or mixes no more than
    // the width, so the padding never reaches the target.
    m_shares.resize(m_positions.size());
    for (size_t i = 0; i < width; ++i) {
        const Cell cell(columns.At(columns.first + int32_t(i)), source.GetWidth());
        m_positions[i] = cell.first;
        // The left neighbour's four channels come first, then the right one's, as MixNeighbours
        // loads them.
        std::fill_n(m_shares[i].values, 4, cell.FirstShare());
        std::fill_n(m_shares[i].values + 4, 4, cell.SecondShare());
    }
    for (Row& row : m_stretched)
        row.pixels.resize(m_positions.size());
}

// Gives source row y at the target's width, from one of two kept rows if it is there already; when
// enlarging, successive target rows often need the same two. The pointer holds only until its row
// is filled again, so other names the one that the caller still uses.
const ZColor* ZStretchedRows::Stretch(int32_t y, const ZColor* other)
{
    if (m_isSameWidth)
        return m_source.GetRow(y) + int32_t(m_columns.start);
    for (const Row& row : m_stretched)
        if (row.y == y)
            return row.pixels.data();
    // The comparison serves as the index: row 1 is replaced if other is row 0, and row 0
    // otherwise.
    Row& row = m_stretched[other == m_stretched[0].pixels.data()];
    row.y = y;
    ZMixRows::Get().neighbours(
        row.pixels.data(), m_positions.size(), m_source.GetRow(y), m_positions.data(), m_shares.data());
    return row.pixels.data();
}

// y is a position in the source. Exactly the target's width is written, so row may point straight
// into the target image.
void ZStretchedRows::Sample(float y, ZColor* row)
{
    const auto width = size_t(GetWidth());
    if (m_quality == ZSampling::Bicubic) {
        for (size_t i = 0; i < width; ++i)
            row[i] = m_source.GetPixelBicubic(m_columns.At(m_columns.first + int32_t(i)), y);
        return;
    }
    if (m_quality == ZSampling::Nearest) {
        const ZColor* source = m_source.GetRow(int32_t(std::lrintf(ClampPosition(y, m_source.GetHeight() - 1))));
        for (size_t i = 0; i < width; ++i)
            row[i] = source[m_positions[i]];
        return;
    }
    const Cell cell(y, m_source.GetHeight());
    // Weight 255 puts everything on the second row, so that one is fetched and copied without
    // mixing.
    const ZColor* upper = Stretch(cell.first + (cell.weight == 255), nullptr);
    if (cell.weight == 0 || cell.weight == 255) {
        std::copy_n(upper, width, row);
        return;
    }
    // Passing upper keeps this call from overwriting it before both are mixed.
    const ZColor* lower = Stretch(cell.first + 1, upper);
    ZMixRows::Get().rows(row, width, upper, lower, cell.FirstShare(), cell.SecondShare());
}

static bool IsKnown(ZSampling quality)
{
    // Relies on Nearest being the lowest value and Bicubic the highest; with a value outside,
    // StretchFrom draws nothing.
    return quality >= ZSampling::Nearest && quality <= ZSampling::Bicubic;
}

// False when nothing is to be drawn.
static bool MapAxes(const ZImage& target, const ZRect& to, const ZImage& source, const ZRectF& part,
    ZStretchAxis& columns, ZStretchAxis& rows)
{
    const ZRect& clip = target.GetClipRect();
    return columns.Set(to.left, to.right, float(part.left), float(part.right), clip.left, clip.right, source.GetWidth())
        && rows.Set(to.top, to.bottom, float(part.top), float(part.bottom), clip.top, clip.bottom, source.GetHeight());
}

void ZBitmap::StretchFrom(
    ZRect destination, const ZBitmap& source, const ZRectF& part, uint8_t opacity, ZSampling quality)
{
    // Rows already written would otherwise be read again as source.
    if (&source == this || source.IsPalettised()) {
        StretchFrom(destination, source.InTrueColor(), part, opacity, quality);
        return;
    }
    ZStretchAxis columns, rows;
    // Checked before the conversion, so that a call that draws nothing leaves the target as it
    // was.
    if (!IsKnown(quality) || !MapAxes(*this, destination, source, part, columns, rows))
        return;
    ConvertToTrueColor();
    ZStretchedRows samples(source, columns, quality);
    for (int32_t y = rows.first; y <= rows.last; ++y) {
        ZColor* row = GetRow(y) + columns.first;
        samples.Sample(rows.At(y), row);
        // Alpha 255 becomes the opacity itself, 256 * 128 >> 8 = 128, and 0 stays 0. Opacity 255
        // would change nothing, so the loop is left out.
        if (opacity != 255)
            for (int32_t i = 0; i < samples.GetWidth(); ++i)
                row[i].alpha = uint8_t((row[i].alpha + 1) * opacity >> 8);
    }
    Touch();
}

ZRotatedRows::ZRotatedRows(const ZRect& destination, const ZBitmap& source, const ZRectF& part, float angle)
    : m_source(source)
    , m_left(float(part.left))
    , m_top(float(part.top))
    , m_right(float(part.right))
    , m_bottom(float(part.bottom))
    , m_sine(std::sin(angle))
    , m_cosine(std::cos(angle))
    , m_firstColumn(destination.left)
    , m_firstRow(destination.top)
    , m_stepX((m_right - m_left) / float(int64_t(destination.right) - destination.left))
    , m_stepY((m_bottom - m_top) / float(int64_t(destination.bottom) - destination.top))
{
}

// Narrows first to last to the pixels that the turned picture covers, moves first accordingly, and
// fills row from its beginning. Returns the number of pixels, 0 if the row misses the picture.
int32_t ZRotatedRows::Sample(int32_t y, int32_t& first, int32_t last, ZColor* row) const
{
    const float centerX = (m_left + m_right) * 0.5f;
    const float centerY = (m_top + m_bottom) * 0.5f;
    // The row's distance from the centre in source pixels, before turning; u is the same along the
    // row.
    const float v = float(int64_t(y) - m_firstRow) * m_stepY + (m_top - centerY);
    // Turns (u, v) about the centre: x = centerX + cosine * u - sine * v, and y = centerY + sine *
    // u + cosine * v. The parts with v stay the same along the row and become the offsets.
    const ZTurnedRow turned{m_stepX, m_left - centerX,
        {m_left, m_right, m_source.GetWidth(), m_cosine, centerX, -m_sine * v},
        {m_top, m_bottom, m_source.GetHeight(), m_sine, centerY, m_cosine * v}};
    const auto isCovered = [&](int32_t x) {
        const float u = turned.GetU(int64_t(x) - m_firstColumn);
        return turned.columns.Contains(u) && turned.lines.Contains(u);
    };
    // A row crosses the picture once.
    while (first <= last && !isCovered(first))
        ++first;
    while (first <= last && !isCovered(last))
        --last;
    const int32_t count = last - first + 1;
    // Counted from the uncut left edge, which u starts from, and not from the clip.
    const int64_t start = int64_t(first) - m_firstColumn;

    // Pictures without neighbours, and those too large for a float to name each pixel.
    if (std::min(m_source.GetWidth(), m_source.GetHeight()) < 2
        || std::max(m_source.GetWidth(), m_source.GetHeight()) > 1 << 24) {
        for (int32_t i = 0; i < count; ++i) {
            const float u = turned.GetU(start + i);
            row[i] = m_source.GetPixelBilinear(turned.columns.At(u), turned.lines.At(u));
        }
        return count;
    }
    ZMixRows::Get().turned(row, count, m_source.GetPixels(), turned, start);
    return count;
}

void ZBitmap::RotatedCopyFrom(
    ZRect destination, const ZBitmap& source, const ZRectF& part, float angle, uint8_t opacity)
{
    if (&source == this || source.IsPalettised()) {
        RotatedCopyFrom(destination, source.InTrueColor(), part, angle, opacity);
        return;
    }
    // Made before the rectangle is cut, so that a partial repaint shows the same picture.
    const ZRotatedRows samples(destination, source, part, angle);
    // Pixels outside the turned picture keep what the target had.
    if (source.IsEmpty() || !Clip(destination))
        return;
    ConvertToTrueColor();
    std::vector<ZColor> row(size_t(destination.Width()));
    for (int32_t y = destination.top; y <= destination.bottom; ++y) {
        // Set anew for each row, because Sample moves it.
        int32_t first = destination.left;
        const int32_t count = samples.Sample(y, first, destination.right, row.data());
        for (int32_t i = 0; i < count; ++i) {
            row[size_t(i)].alpha = uint8_t((row[size_t(i)].alpha + 1) * opacity >> 8);
            GetRow(y)[first + i] = row[size_t(i)];
        }
    }
    Touch();
}

void ZBitmap::HalveFrom(const ZBitmap& source)
{
    // Built apart, as source may be this very bitmap when called through Resize. An odd last row
    // or column is dropped: 5 pixels become 2.
    ZBitmap halved;
    if (source.IsPalettised()) {
        halved.SetSizePalettised(source.GetWidth() / 2, source.GetHeight() / 2);
        std::copy_n(source.GetPalette(), halved.m_pixels.size(), halved.GetPalette());
        // Palette indices can't be averaged, so the upper left of each four is kept.
        for (int32_t y = 0; y < halved.GetHeight(); ++y)
            for (int32_t x = 0; x < halved.GetWidth(); ++x)
                halved.GetIndexRow(y)[x] = source.GetIndexRow(2 * y)[2 * x];
        return TakePixels(halved);
    }
    halved.SetSizeTransparent(source.GetWidth() / 2, source.GetHeight() / 2);
    for (int32_t y = 0; y < halved.GetHeight(); ++y) {
        const ZColor* upper = source.GetRow(2 * y);
        const ZColor* lower = source.GetRow(2 * y + 1);
        ZColor* row = halved.GetRow(y);
        for (int32_t x = 0; x < halved.GetWidth(); ++x, upper += 2, lower += 2) {
            const uint32_t alpha = upper[0].alpha + upper[1].alpha + lower[0].alpha + lower[1].alpha;
            // Four fully transparent pixels would mean a division by 0.
            if (alpha == 0) {
                row[x] = upper[0];
                continue;
            }
            // Colours are weighted by alpha, so that invisible pixels don't tint the result: one
            // opaque pixel of 200 among three transparent ones stays 200, with alpha 63.
            const auto mix = [&](uint8_t ZColor::* channel) {
                return uint8_t((upper[0].*channel * upper[0].alpha + upper[1].*channel * upper[1].alpha
                                   + lower[0].*channel * lower[0].alpha + lower[1].*channel * lower[1].alpha)
                    / alpha);
            };
            row[x] = {mix(&ZColor::blue), mix(&ZColor::green), mix(&ZColor::red), uint8_t(alpha >> 2)};
        }
    }
    TakePixels(halved);
}

// All of the source onto all of the target.
template <class Image> static void StretchWhole(Image& target, const Image& source, ZSampling quality)
{
    if (target.GetWidth() > source.GetWidth() && quality == ZSampling::Nearest)
        quality = ZSampling::Bilinear;
    // Less 1, because positions name pixels: the last target pixel shows the last source pixel.
    const ZRectF whole{0, 0, source.GetWidth() - 1.0, source.GetHeight() - 1.0};
    target.StretchFrom(target.GetClipRect(), source, whole, 255, quality);
}

void ZBitmap::ResampleFrom(const ZBitmap& source, int32_t width, int32_t height, ZSampling quality)
{
    // Exactly half the size is averaged, whatever the quality asked for.
    if (width == source.GetWidth() / 2 && height == source.GetHeight() / 2)
        return HalveFrom(source);
    ZBitmap resampled;
    resampled.SetSizeTransparent(width, height);
    StretchWhole(resampled, source, quality);
    TakePixels(resampled);
}

void ZBitmap::Resize(int32_t width, int32_t height, ZSampling quality)
{
    if (width != GetWidth() || height != GetHeight())
        ResampleFrom(*this, width, height, quality);
}

void ResizeSmoothly(ZBitmap& picture, int32_t width, int32_t height)
{
    // Comes first, since HalveFrom would only pick every second pixel of a palettised picture.
    picture.ConvertToTrueColor();
    // Bilinear mixing looks at four source pixels only and would skip many in a strong reduction.
    // Each halving here averages them all but an odd edge: from 1000 to 100 it goes by way of 500
    // and 250, and the last call does the rest.
    while (picture.GetWidth() >= 3 * width && picture.GetHeight() >= 3 * height)
        picture.Resize(picture.GetWidth() / 2, picture.GetHeight() / 2, ZSampling::Bilinear);
    picture.Resize(width, height, ZSampling::Bilinear);
}

static uint8_t SampleMask(const ZAlphaMask& mask, float x, float y, ZSampling quality)
{
    x = ClampPosition(x, mask.GetWidth() - 1);
    y = ClampPosition(y, mask.GetHeight() - 1);
    if (quality == ZSampling::Nearest || mask.GetWidth() < 2 || mask.GetHeight() < 2)
        return mask.GetRow(int32_t(std::lrintf(y)))[std::lrintf(x)];
    // Leaves room for the second neighbour: at x = 9 in a width of 10, left is 8 and share is 1.
    const int32_t left = std::min(int32_t(x), mask.GetWidth() - 2);
    const int32_t top = std::min(int32_t(y), mask.GetHeight() - 2);
    const auto mix = [](uint8_t first, uint8_t second, float share) {
        return uint8_t(float(first) * (1 - share) + float(second) * share);
    };
    const uint8_t* upper = mask.GetRow(top) + left;
    const uint8_t* lower = mask.GetRow(top + 1) + left;
    const float share = x - float(left);
    return mix(mix(upper[0], upper[1], share), mix(lower[0], lower[1], share), y - float(top));
}

void ZAlphaMask::StretchFrom(
    ZRect destination, const ZAlphaMask& source, const ZRectF& part, uint8_t level, ZSampling quality)
{
    if (&source == this)
        return StretchFrom(destination, ZAlphaMask(source), part, level, quality);
    ZStretchAxis columns, rows;
    if (!IsKnown(quality) || !MapAxes(*this, destination, source, part, columns, rows))
        return;
    // Full coverage gives the level itself, 200 * 256 >> 8 = 200, and no coverage gives 0.
    for (int32_t y = rows.first; y <= rows.last; ++y)
        for (int32_t x = columns.first; x <= columns.last; ++x)
            GetRow(y)[x] = uint8_t(level * (SampleMask(source, columns.At(x), rows.At(y), quality) + 1) >> 8);
    Touch();
}

void ZAlphaMask::ResampleFrom(const ZAlphaMask& source, int32_t width, int32_t height, ZSampling quality)
{
    ZAlphaMask resampled(width, height);
    StretchWhole(resampled, source, quality);
    // Replaced only after sampling, since Resize passes this mask as the source.
    m_coverage = std::move(resampled.m_coverage);
    ChangeSize(width, height);
}

void ZAlphaMask::Resize(int32_t width, int32_t height, ZSampling quality)
{
    if (width != GetWidth() || height != GetHeight())
        ResampleFrom(*this, width, height, quality);
}
