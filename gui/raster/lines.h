#pragma once
#include "gui/draw/image.h"

// Lines one pixel wide, for code that draws into a picture without a drawer. Both ends belong to a line; their order
// doesn't matter. Cut to the picture's clip.
void DrawLine(ZBitmap& target, ZPoint from, ZPoint to, ZColor color, ZBlendMode mode);
// Smoothed: pixel (i, j) lies at (i, j). Needs a clip of at least 2 × 2 pixels.
void DrawLineF(ZBitmap& target, ZPointF from, ZPointF to, ZColor color, ZBlendMode mode);

// Cuts a line to what lies in the rectangle, and makes its left end the first. False when nothing is left; the ends may
// then lie anywhere.
bool ClipLine(const ZRect& rect, ZPoint& from, ZPoint& to);
// An edge belongs to the rectangle, but a rectangle without width or height has no inside.
bool ClipLine(const ZRectF& rect, ZPointF& from, ZPointF& to);
