/*
 * Computes the generator's lookup tables: one period for each base shape, and the course of each
 * step type. Small functions return closures over 0..1, which are combined by mirroring, repeating
 * or summing, then sampled into arrays and scaled to a peak of 1. A base shape is made when first
 * asked for, while the first request for a step shape makes all step shapes. The tables stay
 * allocated until the program ends, so the returned references remain valid and can be read
 * without a lock.
 */
#include "audio/generator/shapes.h"
#include "foundation/random.h"
#include <algorithm>
#include <cmath>
#include <functional>
#include <mutex>
#include <numbers>
#include <vector>

namespace {

// Over 0..1.
using Formula = std::function<double(double)>;

double Sine(double t)
{
    return std::sin(2 * std::numbers::pi * t);
}

double Triangle(double t)
{
    return t < 0.25 ? 4 * t : t < 0.75 ? 2 - 4 * t : 4 * t - 4;
}

double Rectangle(double t)
{
    return t < 0.5 ? 1 : -1;
}

double Saw(double t)
{
    return 1 - 2 * t;
}

// The power is taken of the sine's first, non-negative half, since a fractional power of a
// negative number would be NaN; Rectangle puts the sign back. At t = 0.75 with power 2, fmod gives
// 0.25, the sine is 1 and the result is -1.
Formula SinePower(double power)
{
    // Each half is computed from its start, so that both begin at exactly 0, whatever a root makes of rounding errors.
    return [=](double t) { return Rectangle(t) * std::pow(Sine(std::fmod(t, 0.5)), power); };
}

struct Partial {
    double harmonic, phase = 0, level = 1;
};

Formula SumOfSines(std::vector<Partial> partials, double slope = -1)
{
    // Replaces the level that a partial came with: at slope -1 harmonic 4 gets 0.25, at slope 0
    // all get 1.
    for (Partial& partial : partials)
        partial.level = std::pow(partial.harmonic, slope);
    return [=](double t) {
        double sum = 0;
        for (const Partial& partial : partials)
            sum += Sine(partial.harmonic * t + partial.phase) * partial.level;
        return sum;
    };
}

Formula MakeMess()
{
    // A constant seed keeps the shape the same from run to run. The harmonics are whole numbers,
    // so that the sum closes at the end of the period.
    ZRandomState random(2);
    std::vector<Partial> partials(12);
    for (Partial& partial : partials)
        partial = {1 + std::floor(32 * random.NextFraction()), random.NextFraction()};
    return SumOfSines(partials, 0);
}

void MakeSignalShape(ZSignalShape shape, ZCycle cycle)
{
    // The enum value is the index, so the order must match ZSignalShape. Formulas may exceed 1, as
    // the scaling at the end evens that out: the first reaches about 53.6, and Rectangle plus Saw
    // starts at 2.
    const Formula formulas[ZSignalShapeCount] = {
        [](double t) { return std::copysign(std::expm1(4 * std::abs(Triangle(t))), Triangle(t)); },
        Triangle,
        SinePower(8),
        SinePower(4),
        SinePower(2),
        Sine,
        SumOfSines({{1}, {2}, {3}, {4}}),
        SumOfSines({{1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}, {10}, {11}, {12}}),
        SumOfSines({{1}, {3}, {5}, {7}, {11}, {13}}),
        SinePower(0.5),
        SinePower(0.25),
        Rectangle,
        [](double t) { return Rectangle(t) + Saw(t); },
        Saw,
        [random = ZRandomState(1)](double) mutable { return 2 * random.NextFraction() - 1; },
        MakeMess(),
    };
    for (int32_t i = 0; i < ZWavetable::Size; ++i)
        cycle[i] = float(formulas[size_t(shape)](double(i) / ZWavetable::Size));
    ScaleToPeak(cycle);
}

Formula Power(double power)
{
    return [=](double u) { return std::pow(u, power); };
}

double Ease(double u)
{
    return (1 - std::cos(std::numbers::pi * u)) / 2;
}

Formula Backwards(Formula formula)
{
    return [=](double u) { return formula(1 - u); };
}

Formula UpsideDown(Formula formula)
{
    return [=](double u) { return 1 - formula(u); };
}

// Without the exception for u = 1, fmod(4, 1) = 0 would end the last repetition on the formula's
// start instead of its end. For u = 0.3 the formula gets 0.2.
Formula FourTimes(Formula formula)
{
    return [=](double u) { return formula(u < 1 ? std::fmod(4 * u, 1) : 1); };
}

// Ease repeats with a period of 2 beyond 0..1, which gives count humps: with count 1 it is 0 at u
// = 0, 1 at 0.5 and 0 again at 1.
Formula Wobble(int count)
{
    return [=](double u) { return Ease(2 * count * u); };
}

Formula GrowingWobble(int count)
{
    return [=](double u) { return u * Ease(2 * count * u); };
}

using StepShapes = std::array<ZStepShape, ZStepShape::TypeCount>;

const StepShapes& MakeStepShapes()
{
    const Formula left = [](double u) { return u < 0.5 ? 1 : 0; };
    // Rises during the first eighth and falls from 0.375 to 0.5; beyond that the clamp holds it at
    // 0. At u = 0.0625 the clamped value is 0.5, and so is the eased one.
    const Formula smoothLeft = [](double u) { return Ease(std::clamp(8 * std::min(u, 0.5 - u), 0.0, 1.0)); };
    // The index is the type number that presets store, so moving an entry would change the sound
    // of stored steps.
    const std::pair<const char*, Formula> formulas[ZStepShape::TypeCount] = {
        {"Default", Power(0)},
        {"Linear up", Power(1)},
        {"Linear down", Backwards(Power(1))},
        {"Sqr up", Power(2)},
        {"Sqr down", Backwards(Power(2))},
        {"4th up", Power(4)},
        {"4th down", Backwards(Power(4))},
        {"SqrRoot up", Power(0.5)},
        {"SqrRoot down", Backwards(Power(0.5))},
        {"1/4th up", Power(0.25)},
        {"1/4th down", Backwards(Power(0.25))},
        {"Sine up", Ease},
        {"Sine down", UpsideDown(Ease)},
        {"Step left smooth", smoothLeft},
        {"Step right smooth", Backwards(smoothLeft)},
        {"Step left", left},
        {"Step right", Backwards(left)},
        {"Saw", FourTimes(Power(1))},
        {"Saw down", UpsideDown(FourTimes(Power(1)))},
        {"Sine saw", FourTimes(Ease)},
        {"Sine saw down", UpsideDown(FourTimes(Ease))},
        {"Wobble 1", Wobble(1)},
        {"Wobble 2", Wobble(2)},
        {"Wobble 3", Wobble(3)},
        {"Wobble 4", Wobble(4)},
        {"Wobble 1", GrowingWobble(1)},
        {"Wobble 2", GrowingWobble(2)},
        {"Wobble 3", GrowingWobble(3)},
        {"Wobble 4", GrowingWobble(4)},
        {"Wobble 1 mirror", UpsideDown(Wobble(1))},
        {"Wobble 2 mirror", UpsideDown(Wobble(2))},
        {"Wobble 3 mirror", UpsideDown(Wobble(3))},
        {"Wobble 4 mirror", UpsideDown(Wobble(4))},
        {"Wobble 1 mirror", Backwards(GrowingWobble(1))},
        {"Wobble 2 mirror", Backwards(GrowingWobble(2))},
        {"Wobble 3 mirror", Backwards(GrowingWobble(3))},
        {"Wobble 4 mirror", Backwards(GrowingWobble(4))},
    };
    auto& shapes = *new StepShapes;
    for (int32_t type = 0; type < ZStepShape::TypeCount; ++type) {
        shapes[type].name = formulas[type].first;
        // Dividing by Size - 1 makes the last entry exactly u = 1. A cycle divides by its full
        // size instead, because its end is the start of the next period.
        for (int32_t i = 0; i < ZStepShape::Size; ++i)
            shapes[type].values[i] = float(formulas[type].second(i / (ZStepShape::Size - 1.0)));
        // Needed for the growing wobbles, whose humps stay below 1.
        ScaleToPeak(shapes[type].values);
    }
    return shapes;
}

} // namespace

ZConstCycle GetSignalShape(ZSignalShape shape)
{
    struct Shape {
        std::once_flag isMade;
        std::array<float, ZWavetable::Size> cycle;
    };
    // All of them take 20 ms, and a generator needs one or two.
    static auto& shapes = *new std::array<Shape, ZSignalShapeCount>;
    Shape& wanted = shapes[size_t(shape)];
    // Each shape has its own flag, so threads wait for each other only when they want the same
    // one.
    std::call_once(wanted.isMade, [&] { MakeSignalShape(shape, wanted.cycle); });
    return wanted.cycle;
}

const ZStepShape& GetStepShape(int32_t type)
{
    static const StepShapes& shapes = MakeStepShapes();
    return shapes[type > 0 && type < ZStepShape::TypeCount ? type : 0];
}

void ScaleToPeak(std::span<float> values, float limit)
{
    float peak = 0;
    for (float value : values)
        peak = std::max(peak, std::abs(value));
    // With limit 0 silence stays as it is, which also avoids a division by 0. With limit 1 a peak
    // of 0.5 stays, while a peak of 2 halves all values.
    if (peak > limit)
        for (float& value : values)
            value /= peak;
}
