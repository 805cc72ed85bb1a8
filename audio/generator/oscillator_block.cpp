/*
 * Renders in two steps: a phase and a parameter are laid out for the samples, then
 * RunOscillatorType reads the table through them. The plain type needs no parameter and goes
 * straight to its kernel.
 */
#include "audio/generator/oscillator_block.h"
#include "dsp/kernels/kernels.h"
#include "foundation/memory_pool.h"
#include <cmath>

double RenderOscillatorBlock(const ZWavetable& table, ZOscillatorType type, float* out, double phase, double increment,
    double parameterStart, double parameterStep, int32_t count, bool cubic)
{
    if (type == ZOscillatorType::Plain)
        return cubic ? RenderWavetableCubic(table, out, phase, increment, count)
                     : RenderWavetableLinear(table, out, phase, increment, count);

    constexpr int32_t stackCount = 1024;
    float onStack[2 * stackCount];
    // Up to 1024 samples fit on the stack. A longer block gets one allocation for both arrays,
    // which pooled must hold until the kernel has run.
    const ZMemoryPool::Block pooled = count > stackCount ? ZMemoryPool::Allocate(2 * sizeof(float) * count) : nullptr;
    float* phases = pooled ? static_cast<float*>(pooled.get()) : onStack;
    float* parameters = phases + (pooled ? count : stackCount);

    const double next = FillPhaseRamp(phases, phase, increment, count);
    const bool isConstant = std::abs(parameterStep) < 1e-10;
    if (isConstant) {
        // A parameter that stands still fills only this entry.
        parameters[0] = float(parameterStart);
    } else {
        FillRamp(parameters, count, parameterStart, parameterStep);
        ClampFloats(parameters, parameters, count, 0, 1);
    }
    RunOscillatorType(table, type, out, phases, parameters, isConstant ? 30 : 0, count, cubic);
    return next;
}
