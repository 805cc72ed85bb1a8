#pragma once
#include <array>

/*  What the reverb engine can be told.

    The plug-in's controls reach the pre-delay, the decay time, the mix, the input mode, the character (its three
    numbers and the two shelves), and one modulation: a sine of 0.75 Hz in the first slot, on destination 2.

    All else is there because the design has it, and only tests play it: the other arrangements and sets of rooms, the
    input's high-pass, the other two slots, and their other destinations, shapes and sources. */

namespace corvel
{

/** One modulation source: an oscillator or, with source 0, the level of the input. */
struct ModulatorSettings
{
    int source = 1;
    float attackMs = 0.0f, releaseMs = 0.0f;
    int shapeCode = 0;      // 0 to 5: sine, triangle, falling ramp, rising ramp, bent sine, random steps
    float rateHz = 0.0f;

    bool operator== (const ModulatorSettings&) const = default;
};

/** All settings of the engine. Those that the processor doesn't set keep the defaults given here. */
struct EngineSettings
{
    int mode = 0;                   // arrangement of the tanks, 0 to 3
    float preDelayMs = 0.0f;
    int recordSet = 0;              // which set of rooms the tanks use, 0 to 4
    float decaySeconds = 4.0f;
    float characterA = 0.5f, characterB = 0.5f, characterC = 0.5f;      // density, brightness, size

    /** What a slot modulates: 1 pre-delay, 2 delay times between their short and long ends, 3 all delay times,
        4 diffusion, 5 input filters, 6 decay time, 7 low shelf, 8 high shelf, 10 mix; anything else is nothing. */
    std::array<int, 3> slotDestination {};
    std::array<float, 3> slotDepth {};
    std::array<int, 3> slotStage {};        // 1: the slot runs after the reverb and can follow it
    std::array<ModulatorSettings, 3> slots;

    float lowShelfDb = 0.0f;
    bool inputHighPassOn = false;
    float highShelfDb = 0.0f;
    float mix = 1.0f;
    float stereoInput = 0.0f;       // 0: the channels are summed first, 1: each has a tank of its own

    bool operator== (const EngineSettings&) const = default;
};

/** Signals that modulate a tank, by destination; null where nothing does. */
using Modulation = std::array<const float*, 6>;

/** What one tank is set to. */
struct TankParameters
{
    int recordSet = 0, side = 0;    // choose one of ten rooms
    float decaySeconds = 4.0f;
    bool pairedOutputs = false;     // both outputs carry every line
    float characterA = 0.5f, characterB = 0.5f, characterC = 0.5f;

    bool operator== (const TankParameters&) const = default;
};

} // namespace corvel
