#pragma once
#include "dsp/kernels/wavetable.h"

// Plays the wavetable from a phase on, and gives the phase after the last sample. The type's parameter begins at its
// start value; when it moves, by a step for each sample, it is limited to 0..1.
double RenderOscillatorBlock(const ZWavetable& table, ZOscillatorType type, float* out, double phase, double increment,
    double parameterStart, double parameterStep, int32_t count, bool cubic);
