#pragma once
#include "gui/draw/geometry.h"
#include <functional>
#include <span>

// The pixels of a polygon inside the clip, the same for every drawer: whatever the outline winds around, the outline
// included, each pixel once. Floating-point corners are truncated; one that is not finite leaves nothing.
using ZSpanFunction = std::function<void(int32_t left, int32_t right, int32_t y)>;
void ForEachPolygonSpan(std::span<const ZPoint> points, ZPoint origin, const ZRect& clip, const ZSpanFunction& span);
void ForEachPolygonSpan(std::span<const ZPointF> points, ZPoint origin, const ZRect& clip, const ZSpanFunction& span);
