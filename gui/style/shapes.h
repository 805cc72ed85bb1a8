#pragma once
#include "gui/draw/drawer.h"
#include <map>

// Round shapes with smooth edges, drawn from masks and plain rectangles: every drawer gives the same pixels, wherever
// the clip cuts them. Keeps the masks of the corners that it has drawn.
class ZRoundShapes {
public:
    // The radius is at most half the shorter side, so a large one gives a disc.
    void Fill(ZDrawer& drawer, const ZRect& rect, int32_t radius, ZColor color);
    // A ring along the inside of the rectangle.
    void Outline(ZDrawer& drawer, const ZRect& rect, int32_t radius, int32_t width, ZColor color);

    // A stroke with round ends about the middle of the square, through the points at that distance. Angles are radians,
    // clockwise from straight up, from -pi to pi. Equal angles give a dot.
    static void Arc(
        ZDrawer& drawer, const ZRect& square, double radius, double width, double from, double to, ZColor color);

private:
    void DrawCorners(ZDrawer& drawer, const ZRect& rect, int32_t radius, int32_t width, ZColor color);

    // By radius and width.
    std::map<std::pair<int32_t, int32_t>, ZAlphaMask> m_rings;
};
