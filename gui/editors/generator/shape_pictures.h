#pragma once
#include "audio/generator/shapes.h"
#include "gui/draw/image.h"

// Small pictures of the generator's shapes, for captions: an outline around a faint fill. They are made at their first
// use and stay for good. Main thread only.

// For a button.
const ZAlphaMask& GetShapeIcon(ZSignalShape shape);
// For the shape menu.
const ZAlphaMask& GetShapePreview(ZSignalShape shape);
const ZAlphaMask& GetStepShapeIcon(int32_t type);
