/*
 * Paints a box with its fill and frame in one of several shapes. PaintBox first bounds the numbers
 * of the style, which the plain int32_t sums in the painters rely on. Round and triangular boxes
 * with a corner size mostly have painters of their own that do fill and frame together; the others
 * go through FillInside and then PaintFrame. Right and bottom coordinates belong to the box, hence
 * the many corrections by one. A colour with an alpha of zero means that its part is not painted.
 */
#include "gui/draw/drawer.h"
#include <algorithm>

static constexpr const char* boxShapeNames[] = {
    "Normal",
    "Round",
    "Round exterior",
    "Round left line",
    "Round right line",
    "Round left & right line",
    "Round top line",
    "Round bottom line",
    "Round top & bottom line",
    "Triangle",
    "Triangle exterior",
};
constexpr ZKeywordTable ZBoxShapeNames(boxShapeNames);

using Shape = ZBoxStyle::Shape;

// Corners in the wrong order are no side: they would paint outside the box.
static void FillSide(ZDrawer& drawer, const ZBoxStyle& style, int64_t left, int64_t top, int64_t right, int64_t bottom)
{
    // The callers calculate in 64 bits, so nothing has wrapped around before it is clamped here. A
    // frame width of 0 gives a right edge one less than the left, and so no side.
    const ZRect side{ZClampCoordinate(left), ZClampCoordinate(top), ZClampCoordinate(right), ZClampCoordinate(bottom)};
    if (!side.IsEmpty())
        drawer.FillRectangle(side, style.frameColor, style.frameMode);
}

// The inset shortens both strips at their upper and lower ends, to leave the corners to other
// code. For a box from 0 to 9 in both directions, a width of 2 and an inset of 2, they cover x 0
// to 1 and 8 to 9, with y from 2 to 7.
void ZDrawer::FillFrameLeftRight(const ZBoxStyle& style, int32_t inset, bool left, bool right)
{
    const ZRect& box = style.box;
    const int64_t width = style.frameWidth;
    const int64_t top = int64_t(box.top) + inset;
    const int64_t bottom = int64_t(box.bottom) - inset;
    if (left)
        FillSide(*this, style, box.left, top, box.left + width - 1, bottom);
    if (right)
        FillSide(*this, style, box.right - width + 1, top, box.right, bottom);
}

// The counterpart for the horizontal strips: here the inset is taken off at the left and right
// ends.
void ZDrawer::FillFrameTopBottom(const ZBoxStyle& style, int32_t inset, bool top, bool bottom)
{
    const ZRect& box = style.box;
    const int64_t width = style.frameWidth;
    const int64_t left = int64_t(box.left) + inset;
    const int64_t right = int64_t(box.right) - inset;
    if (top)
        FillSide(*this, style, left, box.top, right, box.top + width - 1);
    if (bottom)
        FillSide(*this, style, left, box.bottom - width + 1, right, box.bottom);
}

static void PaintRoundBox(ZDrawer& drawer, const ZBoxStyle& style)
{
    // The frame width has no part in this shape: the outline is drawn the same way for every
    // width.
    if (style.fillColor.alpha)
        drawer.FillRoundRectangle(style.box, style.cornerSize, style.fillColor, style.fillMode);
    if (style.frameColor.alpha)
        drawer.RoundRectangle(style.box, style.cornerSize, style.frameColor, style.frameMode);
}

static void PaintOctagon(ZDrawer& drawer, const ZBoxStyle& style)
{
    const auto [left, top, right, bottom] = style.box;
    const int32_t cut = style.cornerSize;
    // Down the left side, along the bottom, up the right side and back along the top. A box from 0
    // to 9 with a cut of 3 begins with (0, 3), (0, 6), (3, 9), (6, 9).
    ZPointArray points = {{left, top + cut}, {left, bottom - cut}, {left + cut, bottom}, {right - cut, bottom},
        {right, bottom - cut}, {right, top + cut}, {right - cut, top}, {left + cut, top}};
    if (style.fillColor.alpha)
        drawer.FillPolygon(points, style.fillColor, style.fillMode);
    if (style.frameColor.alpha) {
        // A line has to return to its first point to close the outline. The polygon above is
        // filled without that.
        points.push_back(points.front());
        drawer.PolyLine(points, {style.frameColor, 1, style.frameMode});
    }
}

static void PaintThickOctagon(ZDrawer& drawer, const ZBoxStyle& style)
{
    const auto [left, top, right, bottom] = style.box;
    const int32_t cut = style.cornerSize;
    const int32_t width = style.frameWidth;
    if (style.fillColor.alpha)
        drawer.FillPolygon(
            {{left + width, top + cut}, {left + width, bottom - cut}, {left + cut, bottom - width},
                {right - cut, bottom - width}, {right - width + 1, bottom - cut}, {right - width + 1, top + cut},
                {right - cut, top + width - 1}, {left + cut, top + width - 1}},
            style.fillColor, style.fillMode);
    if (!style.frameColor.alpha)
        return;
    // Each corner is a slanted piece with four points, from the vertical side to the horizontal
    // one. With the box at 0, a cut of 10 and a width of 3, the first is (0, 10), (3, 10), (11,
    // 3), (11, 0). PaintBox comes here only while the width is less than the cut; otherwise the
    // inner edge would turn back on itself.
    const ZPointArray corners[] = {
        {{left, top + cut}, {left + width, top + cut}, {left + cut + 1, top + width}, {left + cut + 1, top}},
        {{left, bottom - cut - 1}, {left + width, bottom - cut - 1}, {left + cut + 1, bottom - width},
            {left + cut + 1, bottom}},
        {{right, bottom - cut - 1}, {right - width, bottom - cut - 1}, {right - cut, bottom - width},
            {right - cut, bottom}},
        {{right, top + cut}, {right - width, top + cut}, {right - cut, top + width}, {right - cut, top}},
    };
    for (const ZPointArray& points : corners)
        drawer.FillPolygon(points, style.frameColor, style.frameMode);
    // The straight strips start one pixel beyond the cut, between the corner pieces.
    drawer.FillFrameLeftRight(style, cut + 1);
    drawer.FillFrameTopBottom(style, cut + 1);
}

// What the frame leaves free.
static void FillInside(ZDrawer& drawer, const ZBoxStyle& style)
{
    const auto [left, top, right, bottom] = style.box;
    // An invisible frame takes no room, so the fill then reaches the edge of the box.
    const int32_t inset = style.frameColor.alpha ? style.frameWidth : 0;
    const ZRect inside{left + inset, top + inset, right - inset, bottom - inset};
    if (inside.IsEmpty())
        return;
    if (style.fillColor == style.secondFillColor)
        drawer.FillRectangle(inside, style.fillColor, style.fillMode);
    else
        drawer.FillGradient(inside, style.fillColor, style.secondFillColor, style.gradient, style.fillMode);
}

// A quarter of a circle in each corner.
static void PaintRoundedFrame(ZDrawer& drawer, const ZBoxStyle& style)
{
    const auto [left, top, right, bottom] = style.box;
    const int32_t width = style.frameWidth;
    // Paints a full circle, but clipped to the corner's square, so that only the outer quarter
    // shows. For a width of 4 at the origin the square starts at (0, 0) and the centre is (4, 4).
    const auto paintCorner = [&](ZPoint square, ZPoint center) {
        const ZClipScope clip(drawer, ZRect::OfSize(width, width) + square);
        if (!clip.IsEmpty())
            drawer.FillCircle(center, width, style.frameColor, style.frameMode);
    };
    paintCorner({left, top}, {left + width, top + width});
    paintCorner({left, bottom - width + 1}, {left + width, bottom - width});
    paintCorner({right - width + 1, bottom - width + 1}, {right - width, bottom - width});
    paintCorner({right - width + 1, top}, {right - width, top + width});
    drawer.FillFrameLeftRight(style, width);
    drawer.FillFrameTopBottom(style, width);
}

static void PaintMitredFrame(ZDrawer& drawer, const ZBoxStyle& style)
{
    const auto [left, top, right, bottom] = style.box;
    const int32_t width = style.frameWidth;
    // Rows outside the clip area are skipped one by one, as a frame can be thousands of pixels
    // wide.
    const ZRect clip = drawer.GetClipRect();
    for (int32_t i = 0; i < width; ++i) {
        // The outermost row is the shortest, and each step inwards starts one pixel further left:
        // 2, 1, 0 for a width of 3 at the origin. In a narrow box the two ends can cross; they are
        // put in order because FillSide drops a reversed row.
        const auto [from, to] = std::minmax({left + width - 1 - i, right - width + i});
        for (const int32_t y : {top + i, bottom - i})
            if (y >= clip.top && y <= clip.bottom)
                FillSide(drawer, style, from, y, to, y);
    }
    drawer.FillFrameLeftRight(style, width);
}

static void PaintFrame(ZDrawer& drawer, const ZBoxStyle& style)
{
    using enum ZBoxStyle::Shape;
    const Shape shape = style.shape;
    const int32_t width = style.frameWidth;
    // The range tests here and below need the line shapes to stay next to each other in the enum,
    // with the single sides before the one that has both.
    if (shape >= LeftLine && shape <= LeftAndRightLine) {
        // Each single line excludes the opposite side, so the shape for both gets two strips. The
        // inset keeps them level with the area that FillInside has filled.
        drawer.FillFrameLeftRight(style, width, shape != RightLine, shape != LeftLine);
    } else if (shape >= TopLine && shape <= TopAndBottomLine) {
        drawer.FillFrameTopBottom(style, width, shape != BottomLine, shape != TopLine);
    } else if (width <= 1) {
        // Widths of 0 and 1 both end here, whatever the remaining shape.
        drawer.Rectangle(style.box, style.frameColor, style.frameMode);
    } else if (shape == RoundExterior) {
        PaintRoundedFrame(drawer, style);
    } else if (shape == TriangleExterior) {
        PaintMitredFrame(drawer, style);
    } else if (shape == Normal || shape == Round || (shape == Triangle && style.cornerSize == 0)) {
        // The vertical strips take the corners and the horizontal ones stop short of them. No
        // pixel is painted twice, which would show with a translucent colour.
        drawer.FillFrameLeftRight(style, 0);
        drawer.FillFrameTopBottom(style, width);
    }
}

// Larger than any screen, and small enough for the sums above.
static ZBoxStyle Bounded(ZBoxStyle style)
{
    constexpr int32_t Largest = 1 << 16;
    constexpr int32_t FarAway = 1 << 30;
    // A negative width or corner size becomes 0. The largest coordinate plus the largest width is
    // 1073741824 + 65536, about half of what an int32_t holds.
    style.frameWidth = std::clamp(style.frameWidth, 0, Largest);
    style.cornerSize = std::clamp(style.cornerSize, 0, Largest);
    for (int32_t* side : {&style.box.left, &style.box.top, &style.box.right, &style.box.bottom})
        *side = std::clamp(*side, -FarAway, FarAway);
    return style;
}

void ZDrawer::PaintBox(const ZBoxStyle& given)
{
    const ZBoxStyle style = Bounded(given);
    if (style.box.IsEmpty())
        return;
    // With a corner size of 0 every shape takes the general way below.
    if (style.cornerSize > 0) {
        if (style.shape == Shape::Round)
            return PaintRoundBox(*this, style);
        if (style.shape == Shape::Triangle && style.frameWidth <= 1)
            return PaintOctagon(*this, style);
        // For a corner of 5 the widths 2 to 4 come here, while 0 and 1 have been handled by the
        // thin outline above.
        if (style.shape == Shape::Triangle && style.frameWidth < style.cornerSize)
            return PaintThickOctagon(*this, style);
    }
    if (style.fillColor.alpha)
        FillInside(*this, style);
    if (style.frameColor.alpha)
        PaintFrame(*this, style);
}
