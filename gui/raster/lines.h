#pragma once
#include "gui/draw/image.h"

// Cuts a line to what lies in the rectangle, and makes its left end the first. False when nothing is left; the ends may
// then lie anywhere.
bool ClipLine(const ZRect& rect, ZPoint& from, ZPoint& to);
// An edge belongs to the rectangle, but a rectangle without width or height has no inside.
bool ClipLine(const ZRectF& rect, ZPointF& from, ZPointF& to);
