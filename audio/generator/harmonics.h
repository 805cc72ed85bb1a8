#pragma once
#include "audio/generator/shapes.h"

class ZRandomState;

// A cycle as a sum of sines: entry i stands for level * sin(2 pi ((i + 1) t + phase)). Both run from 0 to 1.
struct ZHarmonicTables {
    static constexpr int32_t Size = 256;
    using Table = std::array<float, Size>;

    // As they are in the cycle: the greatest level needn't be 1.
    static ZHarmonicTables Analyse(ZConstCycle cycle);
    // The first count harmonics.
    void Render(int32_t count, ZCycle out) const;

    bool operator==(const ZHarmonicTables&) const = default;

    Table levels = {}, phases = {};
};

// The harmonics of a signal generator, and the values from which it can make new ones. These run from 0 to 1, and
// harmonicity, slope and sharpen from -1; out of range they act like the nearest one within.
struct ZHarmonicSettings {
    // Fills the tables. Only the seed decides which harmonics are strong, so turning a knob changes the timbre by
    // degrees. The harmonics of an analysed sample, if any, are mixed in by the sample ratio.
    void Generate(int64_t seed, const ZHarmonicTables* analysed);
    // Moves each of the ten values by up to the amount.
    void Vary(double amount, ZRandomState& random);
    // Draws all ten anew.
    void Randomize(ZRandomState& random);

    bool operator==(const ZHarmonicSettings&) const = default;

    ZHarmonicTables tables = {.levels = {1}};

    // Above 0 it favours the octaves and fifths of the fundamental, below 0 the others.
    double harmonicity = 0.5;
    // Levels follow the harmonic's number to the power of twice this.
    double slope = -0.5;
    // The share of the harmonics that are present.
    double fullness = 0.5;
    double fundamentalMinimum = 0.75;
    double sampleRatio = 1;

    // The post-processor, in its order.
    double sharpen = 0, noise = 0, clean = 0, compress = 0, harmonize = 0;
};
