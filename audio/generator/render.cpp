/*
 * Builds one cycle in stages, each working on the result of the one before. RenderNormalShape
 * crossfades the sources, bends the time axis, adds faster copies of the bent wave and finally
 * maps the amplitude, so a change to an early stage passes through all later ones. Normalizing and
 * post-processing are separate calls that work in place.
 */
#include "audio/generator/render.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr int32_t Size = ZWavetable::Size;
using Buffer = std::array<float, Size>;

double Unipolar(double value)
{
    return std::clamp(value, 0.0, 1.0);
}

double Bipolar(double value)
{
    return std::clamp(value, -1.0, 1.0);
}

double Fraction(double value)
{
    return value - std::floor(value);
}

void MixIn(ZCycle wave, ZConstCycle other, double depth)
{
    // At depth 1 the other wave replaces what was there, so later sources can hide earlier ones.
    const auto share = float(Unipolar(depth));
    WeightedSum(wave.data(), wave.data(), other.data(), Size, 1 - share, share);
}

void RenderBaseShape(double shape, ZCycle out)
{
    // Shape 2.25 is three quarters of shape 2 and one quarter of shape 3. The limit keeps first +
    // 1 a valid shape; the last one is reached with a share of 1.
    const auto first = int32_t(shape > 0 ? std::min<double>(shape, ZSignalShapeCount - 2) : 0);
    std::ranges::copy(GetSignalShape(ZSignalShape(first)), out.begin());
    if (shape > first)
        MixIn(out, GetSignalShape(ZSignalShape(first + 1)), shape - first);
}

// Each value becomes the mean of the width values from the given distance before it, around the cycle's ends.
void Average(ZConstCycle in, ZCycle out, int32_t width, int32_t before)
{
    // The mask wraps indices below 0 as well as beyond the end, which relies on Size being a power
    // of two.
    const auto at = [&](int32_t index) { return double(in[(index - before) & (Size - 1)]); };
    double sum = 0;
    for (int32_t i = 0; i < width; ++i)
        sum += at(i);
    // The running sum makes the cost independent of the width. The two cycles must not overlap, as
    // values are read again after their place in out was written.
    for (int32_t i = 0; i < Size; ++i) {
        out[i] = float(sum / width);
        sum += at(i + width) - at(i);
    }
}

void Smooth(ZCycle wave, double smoothness)
{
    // The width grows with the square: smoothness 0.5 averages 257 values, and 1 averages 1025.
    const auto width = int32_t(1 + std::lround(1024 * std::pow(Unipolar(smoothness), 2)));
    // An even width leans to one side, the second pass to the other.
    Buffer once;
    Average(wave, once, width, width / 2);
    // At width 4 the first pass covers -2 to 1 and this one -1 to 2, so the wave stays in place.
    Average(once, wave, width, (width - 1) / 2);
}

void MixSources(const ZShapeData& data, const ZShapeSettings& settings, ZCycle out)
{
    RenderBaseShape(settings.shape, out);
    Buffer source;
    if (settings.envelopeDepth > 0) {
        data.envelope.Fill(source.data(), 0, 1.0 / Size, Size);
        MixIn(out, source, settings.envelopeDepth);
    }
    if (settings.stepDepth > 0) {
        RenderSteps(data.steps, settings, source);
        MixIn(out, source, settings.stepDepth);
    }
    if (settings.smoothness > 0)
        Smooth(out, settings.smoothness);
    // Mixed in after smoothing, so the custom sample keeps its edges.
    if (data.hasCustomSample)
        MixIn(out, data.customCycle, settings.sampleDepth);
}

// Skew and full skew bend as the oscillator types PhaseKnee and PhasePower do.
void BendTime(const ZShapeData& data, const ZShapeSettings& settings, ZCycle wave)
{
    if (settings.phase == 0 && settings.halve == 0 && settings.skew == 0 && settings.fullSkew == 0
        && !data.transformEnable)
        return;
    // Halve 1 squeezes the wave into the first half of the cycle, -1 into the second.
    const double length = 1 - std::abs(Bipolar(settings.halve)) / 2;
    const double start = settings.halve < 0 ? 1 - length : 0;
    // The knee stays within 0.01..0.99, so neither knee nor 1 - knee is ever a zero divisor.
    const double knee = 0.5 + 0.49 * Bipolar(settings.skew);
    const double power = std::pow(8, std::abs(Bipolar(settings.fullSkew)));

    Buffer phases;
    std::array<bool, Size> isSilent;
    for (int32_t i = 0; i < Size; ++i) {
        // Works backwards, from a place in the output to the place in the wave that is read there.
        double time = (Fraction(double(i) / Size - Bipolar(settings.phase)) - start) / length;
        // Must be decided before the clamp, after which times outside the wave look like its ends.
        isSilent[i] = time < 0 || (time >= 1 && settings.halve > 0);
        time = Unipolar(time);
        // The middle of the wave falls on the knee: at skew 1 its first half takes 99% of the
        // time.
        time = time <= knee ? 0.5 * time / knee : 1 - 0.5 * (1 - time) / (1 - knee);
        // At full skew 1 the power is 8, and time 0.5 reads at 1/256; at -1 it reads at 255/256.
        phases[i] = float(settings.fullSkew >= 0 ? std::pow(time, power) : 1 - std::pow(1 - time, power));
    }
    if (data.transformEnable) {
        data.transform.Transform(phases.data(), phases.data(), Size);
        // The top of the graph means the end of the wave, not its next start.
        ClampFloats(phases.data(), phases.data(), Size, 0, 1 - 1.0f / Size);
    }

    // The wave is both source and output, so it is read from a copy.
    ZWavetable table;
    std::ranges::copy(wave, table.Entries());
    table.UpdateGuards();
    ReadWavetableLinear(table, wave.data(), phases.data(), Size);
    for (int32_t i = 0; i < Size; ++i)
        wave[i] = isSilent[i] ? 0 : wave[i];
}

void AddHarmonics(const ZShapeData& data, const ZShapeSettings& settings, ZCycle wave)
{
    // Copied before the fundamental is scaled, so the harmonics sound even when that is 0.
    ZWavetable table;
    std::ranges::copy(wave, table.Entries());
    table.UpdateGuards();
    ScaleThenOffset(wave.data(), wave.data(), Size, float(Bipolar(data.fundamental)), 0);
    for (int32_t i = 0; i < ZShapeSettings::AddedHarmonicCount; ++i) {
        if (settings.harmonicLevels[i] == 0)
            continue;
        Buffer harmonic;
        // Entry 0 runs through the table twice in a cycle and is the second harmonic.
        RenderWavetableLinear(table, harmonic.data(), Fraction(settings.harmonicPhases[i]), (i + 2.0) / Size, Size);
        AddScaled(wave.data(), harmonic.data(), Size, float(Bipolar(settings.harmonicLevels[i])));
    }
}

} // namespace

void RenderSteps(const ZStepData& steps, const ZShapeSettings& settings, ZCycle out, double depth)
{
    const int32_t count = std::clamp(steps.count, 1, ZShapeSettings::MaxSteps);
    for (int32_t step = 0; step < count; ++step) {
        // Both bounds follow one formula, so steps meet without gaps even if count doesn't divide
        // Size.
        const int32_t first = step * Size / count;
        const int32_t length = (step + 1) * Size / count - first;
        const double value = Bipolar(settings.stepValues[step]) * depth;
        // Such a step starts from -1 instead of 0: value 0.5 at share 0.5 gives -0.25, otherwise
        // 0.25.
        const bool risesFromLowest = steps.baseLowest && steps.types[step] != 0;
        const auto& shape = GetStepShape(steps.types[step]).values;
        for (int32_t i = 0; i < length; ++i) {
            const float share = shape[i * ZStepShape::Size / length];
            out[first + i] = risesFromLowest ? float(share * (value + 1)) - 1 : float(share * value);
        }
    }
}

void RenderNormalShape(const ZShapeData& data, const ZShapeSettings& settings, ZCycle out)
{
    MixSources(data, settings, out);
    BendTime(data, settings, out);
    AddHarmonics(data, settings, out);
    if (data.amplitudeTransformEnable) {
        // The graph is applied on a scale of 0..1, so -0.5 enters as 0.25, and the result is
        // scaled back.
        OffsetThenScale(out.data(), out.data(), Size, 1, 0.5);
        data.amplitudeTransform.Transform(out.data(), out.data(), Size);
        ScaleThenOffset(out.data(), out.data(), Size, 2, -1);
    }
}

void NormalizeCycle(ZCycle cycle)
{
    // Values from -0.2 to 0.6 are moved by -0.2 and multiplied by 2.5.
    const auto [lowest, highest] = std::ranges::minmax(cycle);
    // Less than this is a constant with rounding errors, which must not be blown up.
    if (highest - lowest > 1e-6f)
        OffsetThenScale(cycle.data(), cycle.data(), Size, -(highest + lowest) / 2, 2 / (highest - lowest));
}

void PostProcessCycle(const ZShapeSettings& settings, ZCycle cycle)
{
    if (!settings.postEnable)
        return;
    const auto scale = float(std::clamp(settings.postScale, 0.0, 10.0));
    ScaleThenOffset(cycle.data(), cycle.data(), Size, scale, float(Bipolar(settings.postAdd)));
    // Wrapping repeats with a period of 2, so 1.25 becomes -0.75; without it 1.25 is cut to 1.
    if (!settings.postWrap)
        return ClampFloats(cycle.data(), cycle.data(), Size, -1, 1);
    // A peak that normalizing left a hair above 1 doesn't jump to the bottom.
    for (float& value : cycle)
        if (std::abs(value) > 1 + 1e-6f)
            value = float(2 * Fraction((value + 1.0) / 2) - 1);
}
