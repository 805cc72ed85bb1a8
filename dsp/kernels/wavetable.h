#pragma once
#include <cstdint>

// One period of a wave. Whoever has written the entries calls UpdateGuards before a kernel reads them.
struct ZWavetable {
    static constexpr int32_t Size = 8192;

    float* Entries() { return guarded + 1; }
    const float* Entries() const { return guarded + 1; }

    void UpdateGuards()
    {
        guarded[0] = guarded[Size];
        guarded[Size + 1] = guarded[1];
        guarded[Size + 2] = guarded[2];
    }

    // The last entry, all entries, the first two: the four neighbours of any phase lie side by side.
    float guarded[Size + 3] = {};
};

// What an oscillator does with its wave w, steered by a parameter p of 0..1. The phase x is 1 for a period.
enum class ZOscillatorType : uint32_t {
    Plain,
    PhaseKnee, // The middle of the wave moves to p.
    PhasePower, // Hurries the phase (p < 0.5) or delays it, by a power of up to 8.
    PhaseCompress, // The whole wave within 0..p, then its first entry.
    HardSync, // 1 + 15 p waves in a period.
    HardSyncTapered, // The same, faded in over the first quarter and out over the last.
    HardSyncHann, // The same under a Hann window.
    RingSine, // Times a sine of 1 + 15 p cycles.
    ChirpSync, // w(x + 15 p x²)
    ChirpSyncTapered,
    ChirpSyncHann,
    PhaseSymmetricPower, // An S-curve of the phase; straight at p = 0.5.
    PhaseOffset, // w(x + p)
    PhaseSplitCycle, // One wave before p and one after it.
    PhaseMirroredKnee, // Backwards, then forwards, each as PhaseKnee.
    PhaseMirroredPower, // Backwards, then forwards, each as PhasePower.
    PhaseReflect, // w(1 - x) from p on.
    ReverseBlend, // Fades to w(1 - x).
    SignFlip, // Negated after p.
    FoldOver, // Values from 2p - 1 up to 1 are turned upside down.
    FloorClip, // At least 2p - 1.
    Gate, // 0 where the magnitude is below p.
    SignedPower, // The magnitude to the power of 20^(2p - 1).
    PhaseQuantize, // 2 + 100 p² steps in a period.
    OffsetRing, // w(x) w(x + p)
    MirrorRing, // Fades to w(x) w(1 - x).
    SelfShape, // Fades to the wave read at its own value.
    SelfShapeTwice,
    SelfPhaseDrive, // The wave read at its own value, spread over 1 + 16 p² periods.
    SelfPhaseDriveTwice, // Twice, over 1 + 4 p² periods.
};
constexpr uint32_t ZOscillatorTypeCount = uint32_t(ZOscillatorType::SelfPhaseDriveTwice) + 1;
