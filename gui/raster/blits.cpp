/*
 * Draws pictures onto a bitmap: as they are, tiled, stretched, rotated or cut to a sector. Each
 * method gives DrawPicture a function that clips the destination, collects the source's pixels for
 * a target row and hands them to the blend mode's draw. Only BitBlt passes source rows on
 * directly, and in mode Copy it goes past all this to CopyRect. Right and bottom edges belong to
 * the rectangles, so loops run up to and including them.
 */
#include "gui/draw/resample.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

template <class DrawFunction>
void ZDrawerToZBitmap::DrawPicture(const char* name, const ZBitmap& source, ZBlendMode mode, DrawFunction draw)
{
    // The source handed to draw need not be the caller's bitmap. The functions below therefore
    // name their own parameter source, which hides the outer one, and must read from that alone.
    Draw(name, mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        if (source.IsEmpty())
            return;
        // Drawn onto itself, a picture would change while it is read.
        if (&source == &target || source.IsPalettised())
            draw(target, rows, source.InTrueColor());
        else
            draw(target, rows, source);
    });
}

// Which row or column of a repeated tile lies at the position.
static int32_t PhaseAt(int32_t position, int32_t start, int32_t period)
{
    // Position 25 with start 5 and period 8 gives 20 % 8 = 4. The position must not lie before
    // start, as the remainder would be negative; callers pass positions from an area clipped out
    // of the destination. The difference is taken in 64 bits because it may not fit in 32.
    return int32_t((int64_t(position) - start) % period);
}

// Repeats a tile's row, beginning in its midst.
static void RepeatRow(const ZColor* tile, int32_t period, int32_t phase, ZColor* row, int32_t count)
{
    // First comes the tile's end from phase on, then its beginning, which makes one whole period.
    // After that the finished part is copied behind itself and doubles each time. With period 5,
    // phase 3 and count 14 the row grows to 2, 5, 10 and 14 pixels.
    int32_t filled = std::min(period - phase, count);
    std::copy_n(tile + phase, filled, row);
    const int32_t restOfTile = std::min(phase, count - filled);
    std::copy_n(tile, restOfTile, row + filled);
    // The finished part is a whole number of periods long here, so a copy from the row's start
    // continues the pattern. No more than that part is copied at once, so source and target do not
    // overlap.
    for (filled += restOfTile; filled < count; filled += std::min(filled, count - filled))
        std::copy_n(row, std::min(filled, count - filled), row + filled);
}

// Draws the rows of a tile from top to bottom and over again. makeRow(i) gives the area's pixels for the tile's row i;
// each is made once.
template <class MakeRow>
static void DrawRowsRepeated(ZBitmap& target, const ZBlendRows& rows, const ZRect& area, int32_t start, int32_t period,
    uint8_t opacity, MakeRow makeRow)
{
    // Goes through the first period of the area only; the inner loop draws each row at all its
    // places further down. With 10 rows and period 4, the first row is drawn at 0, 4 and 8. The
    // row from makeRow is finished with before the next is made, so one buffer is enough.
    for (int32_t top = area.top; top <= area.bottom && top - area.top < period; ++top) {
        const ZColor* row = makeRow(PhaseAt(top, start, period));
        for (int32_t y = top; y <= area.bottom; y += period)
            rows.draw(target.GetRow(y) + area.left, row, area.Width(), opacity);
    }
}

void ZDrawerToZBitmap::PatBlt(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    DrawPicture(
        "ZDrawerToZBitmap::PatBlt", source, mode, [&](ZBitmap& target, const ZBlendRows& rows, const ZBitmap& source) {
            // Only what lies within the source is repeated, so the period is the size of this
            // rectangle and not that of part.
            const ZRect tile = part.Intersected(ZRect::OfSize(source.GetWidth(), source.GetHeight()));
            ZRect area = destination;
            if (tile.IsEmpty() || !target.Clip(area))
                return;
            std::vector<ZColor> row(size_t(area.Width()));
            DrawRowsRepeated(target, rows, area, destination.top, tile.Height(), opacity, [&](int32_t y) {
                // The phase is counted from the unclipped destination. Taken from area.left, the
                // pattern would shift as soon as the left side is cut off.
                RepeatRow(source.GetRow(tile.top + y) + tile.left, tile.Width(),
                    PhaseAt(area.left, destination.left, tile.Width()), row.data(), area.Width());
                return row.data();
            });
        });
}

void ZDrawerToZBitmap::BitBlt(
    const ZRect& destination, const ZBitmap& source, ZPoint origin, uint8_t opacity, ZBlendMode mode)
{
    // Copy takes the pixels over through CopyRect, without blend rows and without regard to
    // opacity. Without a target nothing happens.
    if (mode == ZBlendMode::Copy) {
        if (m_target)
            Guard("ZDrawerToZBitmap::BitBlt", [&] { m_target->CopyRect(destination, source, origin); });
        return;
    }
    DrawPicture(
        "ZDrawerToZBitmap::BitBlt", source, mode, [&](ZBitmap& target, const ZBlendRows& rows, const ZBitmap& source) {
            ZRect area = destination;
            // Area and origin are copied because clipping has to move them together: if the left
            // side is cut off, reading must start further right as well.
            ZPoint from = origin;
            if (!target.ClipBlit(area, source, from))
                return;
            for (int32_t row = 0; row < area.Height(); ++row)
                rows.draw(target.GetRow(area.top + row) + area.left, source.GetRow(from.y + row) + from.x, area.Width(),
                    opacity);
        });
}

static bool SetColumns(
    ZStretchAxis& columns, const ZBitmap& target, const ZBitmap& source, const ZRect& destination, const ZRect& part)
{
    // The clip rectangle's sides go into the axis, so its columns from first to last can be drawn
    // without a further clip. False means that there is nothing to draw.
    return columns.Set(destination.left, destination.right, float(part.left), float(part.right),
        target.GetClipRect().left, target.GetClipRect().right, source.GetWidth());
}

static bool SetLines(
    ZStretchAxis& lines, const ZBitmap& target, const ZBitmap& source, const ZRect& destination, const ZRect& part)
{
    return lines.Set(destination.top, destination.bottom, float(part.top), float(part.bottom), target.GetClipRect().top,
        target.GetClipRect().bottom, source.GetHeight());
}

void ZDrawerToZBitmap::StretchBlt(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    StretchBlt(destination, source, part, opacity, mode, ZSampling::Bilinear);
}

void ZDrawerToZBitmap::StretchBlt(const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity,
    ZBlendMode mode, ZSampling sampling)
{
    DrawPicture("ZDrawerToZBitmap::StretchBlt", source, mode,
        [&](ZBitmap& target, const ZBlendRows& rows, const ZBitmap& source) {
            ZStretchAxis columns, lines;
            if (!SetColumns(columns, target, source, destination, part)
                || !SetLines(lines, target, source, destination, part))
                return;
            // The columns are the same for each row, so they are given once; the loop only changes
            // the source line, which may lie between two rows.
            ZStretchedRows samples(source, columns, sampling);
            std::vector<ZColor> row(size_t(samples.GetWidth()));
            for (int32_t y = lines.first; y <= lines.last; ++y) {
                samples.Sample(lines.At(y), row.data());
                rows.draw(target.GetRow(y) + columns.first, row.data(), samples.GetWidth(), opacity);
            }
        });
}

void ZDrawerToZBitmap::StretchBltH(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    DrawPicture("ZDrawerToZBitmap::StretchBltH", source, mode,
        [&](ZBitmap& target, const ZBlendRows& rows, const ZBitmap& source) {
            // Stretches across and repeats downwards. The tile's height is the number of part's
            // rows that exist in the source.
            const int32_t top = std::max(part.top, 0);
            const int32_t bottom = std::min(part.bottom, source.GetHeight() - 1);
            ZStretchAxis columns;
            // The last condition concerns a part that reaches past the source's right edge: if
            // even the first visible column would be read from behind the last source column,
            // nothing is drawn.
            if (bottom < top || !SetColumns(columns, target, source, destination, part)
                || (part.right >= source.GetWidth() && columns.start > float(source.GetWidth() - 1)))
                return;
            // Left and right come from the axis, which already knows the clip rectangle, so Clip
            // is needed here for top and bottom. The buffer's first pixel belongs to columns.first
            // and must stay the area's left edge.
            ZRect area{columns.first, destination.top, columns.last, destination.bottom};
            if (!target.Clip(area))
                return;
            ZStretchedRows samples(source, columns, ZSampling::Bilinear);
            std::vector<ZColor> row(size_t(samples.GetWidth()));
            // Sampling is the costly step, and it is done once for each row of the tile, however
            // often that row is repeated.
            DrawRowsRepeated(target, rows, area, destination.top, bottom - top + 1, opacity, [&](int32_t y) {
                samples.Sample(float(top + y), row.data());
                return row.data();
            });
        });
}

void ZDrawerToZBitmap::StretchBltV(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
{
    DrawPicture("ZDrawerToZBitmap::StretchBltV", source, mode,
        [&](ZBitmap& target, const ZBlendRows& rows, const ZBitmap& source) {
            // The counterpart of StretchBltH: stretches downwards and repeats across. Each target
            // row has its own source line, so rows cannot be reused as they are there.
            const int32_t left = std::max(part.left, 0);
            const int32_t right = std::min(part.right, source.GetWidth() - 1);
            ZStretchAxis lines;
            if (right < left || !SetLines(lines, target, source, destination, part))
                return;
            ZRect area{destination.left, lines.first, destination.right, lines.last};
            if (!target.Clip(area))
                return;
            const int32_t period = right - left + 1;
            // This axis runs from left to right, starts at source column left and advances by 1,
            // so columns are taken over unscaled and only the line is interpolated.
            ZStretchedRows samples(source, {left, right, float(left), 1}, ZSampling::Bilinear);
            std::vector<ZColor> tile(size_t(samples.GetWidth()));
            std::vector<ZColor> row(size_t(area.Width()));
            for (int32_t y = area.top; y <= area.bottom; ++y) {
                // The line is worked out from the target row itself, so rows cut off at the top do
                // not shift the picture.
                samples.Sample(lines.At(y), tile.data());
                RepeatRow(tile.data(), period, PhaseAt(area.left, destination.left, period), row.data(), area.Width());
                rows.draw(target.GetRow(y) + area.left, row.data(), area.Width(), opacity);
            }
        });
}

void ZDrawerToZBitmap::RotatedBlt(
    const ZRect& destination, const ZBitmap& source, const ZRect& part, float angle, uint8_t opacity, ZBlendMode mode)
{
    DrawPicture("ZDrawerToZBitmap::RotatedBlt", source, mode,
        [&](ZBitmap& target, const ZBlendRows& rows, const ZBitmap& source) {
            ZRect area = destination;
            if (!target.Clip(area))
                return;
            // Takes the whole destination, not the clipped area, because the picture's position
            // and rotation must not depend on what is visible.
            const ZRotatedRows samples(destination, source,
                {double(part.left), double(part.top), double(part.right), double(part.bottom)}, angle);
            std::vector<ZColor> row(size_t(area.Width()));
            for (int32_t y = area.top; y <= area.bottom; ++y) {
                int32_t first = area.left;
                // Sample tells through first where the row's pixels begin, and returns how many
                // there are. They stand at the start of the buffer, so they are drawn from first
                // on; a count of 0 draws nothing.
                const int32_t count = samples.Sample(y, first, area.right, row.data());
                rows.draw(target.GetRow(y) + first, row.data(), count, opacity);
            }
        });
}

void ZDrawerToZBitmap::StretchBltArc(const ZRect& destination, const ZBitmap& source, const ZRect& part,
    double firstAngle, double lastAngle, uint8_t opacity, ZBlendMode mode)
{
    DrawPicture("ZDrawerToZBitmap::StretchBltArc", source, mode,
        [&](ZBitmap& target, const ZBlendRows& rows, const ZBitmap& source) {
            ZStretchAxis columns, lines;
            if (!SetColumns(columns, target, source, destination, part)
                || !SetLines(lines, target, source, destination, part))
                return;
            const double centerX = (double(destination.left) + destination.right) * 0.5;
            const double centerY = (double(destination.top) + destination.bottom) * 0.5;
            // The two angles may be given in either order.
            const double low = std::min(firstAngle, lastAngle);
            const double high = std::max(firstAngle, lastAngle);
            const auto isInSector = [&](int32_t x, int32_t y) {
                constexpr double FullTurn = 2 * std::numbers::pi;
                // Turns the angle so that it starts straight down and grows clockwise on the
                // screen: left is a quarter turn, up a half, right three quarters. Straight down
                // is the seam where it jumps from a full turn back to 0.
                double angle = std::atan2(y - centerY, x - centerX) + 0.75 * FullTurn;
                if (angle > FullTurn)
                    angle -= FullTurn;
                return angle >= low && angle <= high;
            };
            // Takes one source pixel without interpolation: position 3.7 reads pixel 3. Positions
            // outside are held at the edge, so in a source 10 wide 12 reads pixel 9.
            const auto pixelAt
                = [](float position, int32_t size) { return int32_t(std::clamp(position, 0.f, float(size - 1))); };
            std::vector<ZColor> row(size_t(columns.last - columns.first + 1));
            for (int32_t y = lines.first; y <= lines.last; ++y) {
                const ZColor* from = source.GetRow(pixelAt(lines.At(y), source.GetHeight()));
                // Along a row the sector begins and ends only where one of its sides, or straight down, is crossed.
                const double crossings[]
                    = {centerX, centerX - (y - centerY) * std::tan(low), centerX - (y - centerY) * std::tan(high)};
                bool isVisible = isInSector(columns.first, y);
                int32_t count = 0;
                for (int32_t x = columns.first; x <= columns.last; ++x) {
                    // The angle is calculated only within 2 pixels of a crossing; elsewhere
                    // isVisible carries over from the pixel before. The margin leaves room for
                    // rounding.
                    const auto isNear = [x](double crossing) { return std::abs(x - crossing) < 2; };
                    if (std::any_of(std::begin(crossings), std::end(crossings), isNear))
                        isVisible = isInSector(x, y);
                    if (isVisible) {
                        // Visible pixels are gathered from the start of the buffer, so that each
                        // unbroken run is drawn with one call.
                        row[size_t(count++)] = from[pixelAt(columns.At(x), source.GetWidth())];
                        continue;
                    }
                    // The run ended just before x: with pixels 10 to 14 gathered, x is 15, count
                    // 5, and drawing starts at 10. For further hidden pixels count is 0 and the
                    // call does nothing.
                    rows.draw(target.GetRow(y) + x - count, row.data(), count, opacity);
                    count = 0;
                }
                // A run that reaches the last column has no hidden pixel after it to end it, so it
                // is drawn here.
                rows.draw(target.GetRow(y) + columns.last + 1 - count, row.data(), count, opacity);
            }
        });
}
