#pragma once
#include "audio/generator/shapes.h"
#include "gui/draw/drawer.h"

// Small pictures of the generator's shapes, for captions: an outline around a fill.

// For a button. It is made at its first use and stays for good. Main thread only.
const ZAlphaMask& GetShapeIcon(ZSignalShape shape);
// For the shape menu, in the style's colours and scale.
ZBitmap DrawShapePreview(ZDrawerStyle& style, ZSignalShape shape);
// For the buttons of the step sequencer, in the style's colours.
ZBitmap DrawStepShapeIcon(ZDrawerStyle& style, int32_t type);
