/*
 * Turns a cycle into the levels and phases of sines and back, and makes new harmonics from a seed
 * and the knobs. Generate limits a copy of the knobs, draws tables, blends in analysed ones if
 * given, and post-processes the levels. Draw and PostProcess share one random state, so the number
 * and order of their draws decide what a seed sounds like.
 */
#include "audio/generator/harmonics.h"
#include "dsp/real_fft.h"
#include "foundation/random.h"
#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double Tau = 2 * std::numbers::pi;
constexpr int32_t Count = ZHarmonicTables::Size;
// The magnitude of a bin that holds a sine of level 1.
constexpr double FullBin = ZWavetable::Size / 2;

// All end at 1.
constexpr struct {
    // Vary and Randomize spend one random number on each entry, so reordering the list changes
    // which knob gets which.
    double ZHarmonicSettings::* value;
    double lowest;
} Knobs[] = {
    {&ZHarmonicSettings::harmonicity, -1},
    {&ZHarmonicSettings::slope, -1},
    {&ZHarmonicSettings::fullness, 0},
    {&ZHarmonicSettings::fundamentalMinimum, 0},
    {&ZHarmonicSettings::sampleRatio, 0},
    {&ZHarmonicSettings::sharpen, -1},
    {&ZHarmonicSettings::noise, 0},
    {&ZHarmonicSettings::clean, 0},
    {&ZHarmonicSettings::compress, 0},
    {&ZHarmonicSettings::harmonize, 0},
};

// Into 0..1. What rounding errors leave just below a whole period is 0.
float WrapPhase(double phase)
{
    const double wrapped = phase - std::floor(phase);
    return wrapped < 1 - 1e-5 ? float(wrapped) : 0;
}

bool IsOctaveOrFifth(int32_t harmonic)
{
    // Divides out the factors 2 and 3: 12 ends at 1 and counts, 10 ends at 5 and doesn't. The
    // number must not be 0, which would loop forever.
    for (int32_t factor : {2, 3})
        while (harmonic % factor == 0)
            harmonic /= factor;
    return harmonic == 1;
}

ZHarmonicTables Draw(const ZHarmonicSettings& settings, ZRandomState& random)
{
    ZHarmonicTables tables;
    for (int32_t i = 0; i < Count; ++i) {
        // Three numbers are drawn for each harmonic, present or not. More fullness thus adds
        // harmonics without changing what the others drew.
        const double level = random.NextFraction();
        const bool isPresent = random.NextFraction() < settings.fullness;
        const double favour = IsOctaveOrFifth(i + 1) ? settings.harmonicity : -settings.harmonicity;
        // With harmonicity 0.5 the 7th harmonic is halved, while the 8th keeps its level because
        // 1.5 is capped at 1. Slope -0.5 then divides by the harmonic's number.
        if (isPresent)
            tables.levels[i] = float(level * std::min(1 + favour, 1.0) * std::pow(i + 1, 2 * settings.slope));
        tables.phases[i] = WrapPhase(random.NextFraction());
    }
    // A rising slope makes levels far above 1, beside which the fundamental would vanish again.
    ScaleToPeak(tables.levels, 1);
    tables.levels[0] = std::max(tables.levels[0], float(settings.fundamentalMinimum));
    ScaleToPeak(tables.levels);
    return tables;
}

void MixIn(ZHarmonicTables& tables, const ZHarmonicTables& other, double share)
{
    // From phase 0.9 to 0.1 the remainder is 0.2 and not -0.8, so a share of one half ends at 0
    // instead of 0.5.
    for (int32_t i = 0; i < Count; ++i) {
        tables.levels[i] = float(std::lerp(double(tables.levels[i]), double(other.levels[i]), share));
        // The shorter way round.
        tables.phases[i]
            = WrapPhase(tables.phases[i] + share * std::remainder(other.phases[i] - tables.phases[i], 1.0));
    }
}

void PostProcess(const ZHarmonicSettings& settings, ZRandomState& random, ZHarmonicTables::Table& levels)
{
    for (float& level : levels) {
        // Sharpen 1 takes the square root, -1 the square. A negative level would make pow give
        // NaN.
        double value = std::pow(std::max(level, 0.0f), std::exp2(-settings.sharpen));
        value += random.NextFraction() * settings.noise;
        // The gate spares the fundamental, or many random timbres would be silence.
        const bool isGated = value < settings.clean && &level != &levels.front();
        // Full compression has the exponent 0.1 and lifts 0.01 to about 0.63. An exponent of 0
        // would turn even silent harmonics into 1.
        level = isGated ? 0 : float(std::pow(value, 1 - 0.9 * settings.compress));
    }
    // Reading from a copy keeps the additions from cascading: a lone fundamental feeds harmonics 2
    // and 3, but not 4 or 6 through them.
    const ZHarmonicTables::Table original = levels;
    for (int32_t multiple : {2, 3})
        for (int32_t harmonic = 1; harmonic * multiple <= Count; ++harmonic)
            levels[harmonic * multiple - 1] += float(settings.harmonize * original[harmonic - 1] / multiple);
    ScaleToPeak(levels, 1);
}

} // namespace

ZHarmonicTables ZHarmonicTables::Analyse(ZConstCycle cycle)
{
    std::array<float, ZWavetable::Size> spectrum;
    std::ranges::copy(cycle, spectrum.begin());
    ZRealFft::ForWavetables().Forward(spectrum.data());

    ZHarmonicTables tables;
    for (int32_t i = 0; i < Size; ++i) {
        // The first two entries aren't a harmonic, so harmonic i + 1 begins at 2 * (i + 1).
        const double real = spectrum[2 * i + 2], imaginary = spectrum[2 * i + 3];
        const double level = std::hypot(real, imaginary) / FullBin;
        // Rounding errors would fill the graph of the phases with noise.
        if (level < 1e-6)
            continue;
        tables.levels[i] = float(level);
        // A sine of phase p has the bin sin p - i cos p, times its level and FullBin. Render
        // writes the same pair.
        tables.phases[i] = WrapPhase(std::atan2(real, -imaginary) / Tau);
    }
    return tables;
}

void ZHarmonicTables::Render(int32_t count, ZCycle out) const
{
    std::ranges::fill(out, 0.0f);
    for (int32_t i = 0; i < std::min(count, Size); ++i) {
        out[2 * i + 2] = float(FullBin * levels[i] * std::sin(Tau * phases[i]));
        out[2 * i + 3] = float(-FullBin * levels[i] * std::cos(Tau * phases[i]));
    }
    ZRealFft::ForWavetables().Inverse(out.data());
}

void ZHarmonicSettings::Generate(int64_t seed, const ZHarmonicTables* analysed)
{
    // The caller's own knobs keep their values, even out of range; only the tables change.
    ZHarmonicSettings limited = *this;
    for (const auto& [value, lowest] : Knobs)
        limited.*value = std::clamp(limited.*value, lowest, 1.0);

    ZRandomState random(seed);
    tables = Draw(limited, random);
    if (analysed)
        MixIn(tables, *analysed, limited.sampleRatio);
    PostProcess(limited, random, tables.levels);
}

void ZHarmonicSettings::Vary(double amount, ZRandomState& random)
{
    for (const auto& [value, lowest] : Knobs)
        this->*value = std::clamp(this->*value + amount * (2 * random.NextFraction() - 1), lowest, 1.0);
}

void ZHarmonicSettings::Randomize(ZRandomState& random)
{
    for (const auto& [value, lowest] : Knobs)
        this->*value = std::lerp(lowest, 1.0, random.NextFraction());
}
