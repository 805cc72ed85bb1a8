#pragma once
#include "audio/generator/shape_data.h"

// The step sequence alone, with its values scaled by the depth.
void RenderSteps(const ZStepData& steps, const ZShapeSettings& settings, ZCycle out, double depth = 1);

// The wave of the normal mode up to the amplitude transformation; it may leave -1..1.
void RenderNormalShape(const ZShapeData& data, const ZShapeSettings& settings, ZCycle out);

// The smallest value becomes -1 and the greatest 1. A constant stays.
void NormalizeCycle(ZCycle cycle);
// Does nothing unless the settings enable it.
void PostProcessCycle(const ZShapeSettings& settings, ZCycle cycle);
