#pragma once

namespace qelt
{

/** What a compressor can be told. Times are in seconds, and levels are linear. */
struct CompressorSettings
{
    /** The mix (0 to 1) moves the detector's times towards very short ones. With releaseToLevel the gain reduction
        falls towards the reduction that the level asks for, otherwise towards 0. */
    struct Times
    {
        bool operator== (const Times&) const = default;
        double attack = 0.01, release = 0.1, mix = 0.0;
        bool releaseToLevel = true;
    };

    /** GainComputer says more about knee and knee rule. */
    struct Curve
    {
        bool operator== (const Curve&) const = default;
        double ratio = 2.0, knee = 0.5, threshold = 1.0;
        bool kneeRule = true;
    };

    struct SecondStage
    {
        bool operator== (const SecondStage&) const = default;
        bool on = false;
        double attack = 2.0, release = 2.0, firstStageShare = 1.0;
    };

    /** The frequency in hertz shapes the high pass, which stands at 35 Hz, and places the all-pass. */
    struct SidechainFilter
    {
        bool operator== (const SidechainFilter&) const = default;
        double hertz = 120.0;
        bool highPassOn = false, allPassOn = false;
    };

    Times times;
    Curve curve;
    SecondStage secondStage;
    SidechainFilter sidechainFilter;
    int meterSpeed = 0;                 // 0 slow, 1 fast
};

/** All settings of the engine but its quality and the number of channels, which it changes by a fade of its own. */
struct KelvorSettings
{
    CompressorSettings compressor;
    bool feedback = false;              // the topology
    bool saturation = false;            // stays off in the quality Live at low sample rates, where it would alias
    double makeup = 1.0, output = 1.0;  // linear gains
    double dryMix = 0.0;                // the share of the input, 0 to 1
    bool delta = false;                 // to hear what the compressor takes away
    bool bypassed = false;
    bool externalSidechain = false;
};

} // namespace qelt
