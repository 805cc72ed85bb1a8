/*
 * Renders oscillator waves by bending the phase at which a wavetable is read, changing the value
 * that was read, or mixing in a second reading. RunOscillatorType cuts the output into chunks and
 * lines up a parameter for each sample; OscillatorChunk::Run then chooses the formulas. These are
 * generic, since Map calls them with vectors and, for the rest, with single numbers. Bent phases
 * may go past 1, as ReadWavetable wraps them.
 */
#pragma once
#include "dsp/kernels/variant/functions.h"
#include "dsp/kernels/variant/interpolation.h"

// In the formulas x is the phase, p the parameter and y a value of the wave.

namespace {

constexpr double Pi = 3.141592653589793;

// Bends of the phase

constexpr auto Offset = [](auto x, auto p) { return x + p; };
constexpr auto Reverse = [](auto x, auto) { return Max(1.0f - x, 0.0f); };
constexpr auto Reflect = [](auto x, auto p) { return p <= x ? Reverse(x, p) : x; };
// The factor goes from 1 to 16 as p goes from 0 to 1. With p = 0.2 it is 4, so x = 0.3 gives 1.2,
// which reads the same place as 0.2.
constexpr auto Sync = [](auto x, auto p) { return MulAddIfSingle(p, 15.0f, 1.0f) * x; };

// For p from 0 to 1 the knee stays between 0.01 and 0.99, so neither side divides by 0. Both sides
// meet at 0.5.
constexpr auto Knee = [](auto x, auto p) {
    const auto knee = MulAdd(p, 0.98f, 0.01f);
    return x <= knee ? x * 0.5f / knee : (x - knee) * 0.5f / (1.0f - knee) + 0.5f;
};

constexpr auto Compress = [](auto x, auto p) {
    const auto end = MulAdd(p, 0.99f, 0.01f);
    return end < x ? 0.0f : x / end;
};

// Both parts run from 0 to 1, so one period holds two whole cycles of different lengths.
constexpr auto SplitCycle = [](auto x, auto p) {
    const auto split = MulAdd(p, 0.98f, 0.01f);
    return x < split ? x / split : 1.0f - (1.0f - x) / (1.0f - split);
};

// p = 0.1 gives 3 steps, and x = 0.5 becomes floor(1.5) / 3 = 1/3.
constexpr auto Quantize = [](auto x, auto p) {
    const auto steps = MulAddIfSingle(p * p, 100.0f, 2.0f);
    return Floor(x * steps) / steps;
};

// Both branches are x + 15 p x^2. They differ in grouping and therefore in rounding, so merging
// them would change bits.
constexpr auto Chirp
    = []<class V>(V x, V p) { return IsVector<V> ? MulAdd(x * 15.0f * p, x, x) : MulAdd(x * x * 15.0f, p, x); };

template <class V> V EightToThe(V exponent)
{
    if constexpr (IsApproximated<V>)
        return Exp(exponent * 2.0794415f);
    else
        return PerLane([](float lane) { return __builtin_exp2f(lane); }, exponent * 3.0f);
}

// p = 0.5 leaves the phase as it is. For x = 0.5, p = 1 gives 0.5^8 = 1/256, and p = 0 gives
// 255/256.
constexpr auto Power = [](auto x, auto p) {
    const auto power = Pow(p >= 0.5f ? x : 1.0f - x, EightToThe(Abs(p + p - 1.0f)));
    return p >= 0.5f ? power : AtLeastZero(1.0f - power);
};

// The second half is the first one turned about the point (0.5, 0.5). The exponent is 1 at p =
// 0.5.
constexpr auto SymmetricPower = [](auto x, auto p) {
    const auto half = 0.5f * Pow(x <= 0.5f ? x + x : 2.0f - (x + x), Exp(MulAdd(p, 8.0f, -4.0f)));
    return x <= 0.5f ? half : AtMostOne(1.0f - half);
};

constexpr auto MirroredKnee = [](auto x, auto p) { return Knee(Abs(x + x - 1.0f), p); };
constexpr auto MirroredPower = [](auto x, auto p) { return AtMostOne(Power(Abs(x + x - 1.0f), p)); };

constexpr auto ValueAsPhase = [](auto y) { return Clamp((y + 1.0f) * 0.5f, 0.0f, 1.0f); };

// Changes of the value

constexpr auto SignFlip = [](auto y, auto x, auto p) { return x > p ? -y : y; };
constexpr auto FloorClip = [](auto y, auto, auto p) { return Max(y, p + p - 1.0f); };
constexpr auto Gate = [](auto y, auto, auto p) { return p > Abs(y) ? 0.0f : y; };

// Values from the level up are turned over between the level and 1: with p = 0.75 the level is
// 0.5, and 0.7 becomes 0.8.
constexpr auto FoldOver = [](auto y, auto, auto p) {
    const auto level = p + p - 1.0f;
    return level <= y ? 1.0f - y + level : y;
};

// The exponent is 20^(2p - 1), from 1/20 to 20; 2.9957323 is ln 20. The power is taken of the
// magnitude because a negative base would give NaN.
constexpr auto SignedPower = []<class V>(V y, V, V p) {
    const V exponent = IsApproximated<V> ? Exp((p + p - 1.0f) * 2.9957323f) : Pow(Spread<V>(20.0f), p + p - 1.0f);
    const V magnitude = Pow(Abs(y), exponent);
    return y >= 0.0f ? magnitude : -magnitude;
};

constexpr auto RingSine = []<class V>(V y, V x, V p) {
    constexpr auto turn = float(2 * Pi);
    return y * Sin(IsVector<V> ? Sync(x, p) * turn : Sync(x * turn, p));
};

constexpr auto Hann = []<class V>(V y, V x, V) {
    if constexpr (IsVector<V>)
        return y * ((1.0f - Cos(x * float(2 * Pi))) * 0.5f);
    else
        return y * float((1 - __builtin_cos(x * (2 * Pi))) * 0.5);
};

// The two halves of a Hann window in the first and the last quarter.
constexpr auto Taper = [](auto y, auto x, auto p) {
    // x = 0.1 takes the window at 0.2 and x = 0.9 at 0.8. At 0.25 and 0.75 the window is 1, so it
    // joins the untouched middle without a jump.
    const auto tapered = Hann(y, (x < 0.5f ? x : x - 0.5f) * 2.0f, p);
    return Abs(x - 0.5f) > 0.25f ? tapered : y;
};

// Mixes of two readings

constexpr auto Product = [](auto y, auto other, auto) { return y * other; };
constexpr auto Blend = [](auto y, auto other, auto p) { return MulAddIfSingle(other - y, p, y); };
constexpr auto BlendToProduct = [](auto y, auto other, auto p) { return Blend(y, y * other, p); };
constexpr auto FusedBlend = [](auto y, auto other, auto p) { return MulAdd(other - y, p, y); };

// Up to 256 samples, with one parameter for each. Every step runs over all of them before the next begins.
struct OscillatorChunk {
    static constexpr int32_t Capacity = 256;

    void Read(float* values, const float* phases) const
    {
        (cubic ? ReadWavetable<true> : ReadWavetable<false>)(wavetable, values, phases, count);
    }

    // Reads the wave at the phases that the formula makes of the inputs.
    void ReadAt(float* values, auto formula, const auto*... inputs) const
    {
        // The phases are written to `values` and then replaced by the readings. This works in
        // place, as Map loads each group before storing it, so an input may be `values` itself.
        Map(values, count, formula, inputs...);
        Read(values, values);
    }

    void Bend(auto bend) const { ReadAt(out, bend, phase, param); }

    void BendAndShape(auto bend, auto shape) const
    {
        // The shape gets the phase before bending. A window thus spans one period, however many
        // cycles the bend puts into it, and fades the jump at its end.
        Bend(bend);
        Map(out, count, shape, out, phase, param);
    }

    void Shape(auto shape) const
    {
        Read(out, phase);
        Map(out, count, shape, out, phase, param);
    }

    // Mixes the wave with a second reading.
    void Mix(auto mix, auto bend) const
    {
        alignas(VectorBytes) float other[Capacity];
        Read(out, phase);
        ReadAt(other, bend, phase, param);
        Map(out, count, mix, out, other, param);
    }

    void SelfShape(int32_t rounds) const
    {
        alignas(VectorBytes) float other[Capacity];
        Read(out, phase);
        // Later rounds read at the previous result. `out` keeps the first reading, which the blend
        // still needs.
        for (int32_t round = 0; round < rounds; ++round)
            ReadAt(other, ValueAsPhase, round == 0 ? out : other);
        Map(out, count, FusedBlend, out, other, param);
    }

    void SelfDrive(int32_t rounds, float depth) const
    {
        // With p = 1 and a depth of 8 the phases reach 2 * 8.5 = 17. With p = 0 they are (y + 1) /
        // 2, so the wave is still read at its own values.
        const auto drive = [=](auto y, auto p) { return (Clamp(y, -1.0f, 1.0f) + 1.0f) * (p * p * depth + 0.5f); };
        Read(out, phase);
        for (int32_t round = 0; round < rounds; ++round)
            ReadAt(out, drive, out, param);
    }

    void Run(ZOscillatorType type) const
    {
        using Type = ZOscillatorType;
        switch (type) {
        case Type::Plain: return Read(out, phase);
        case Type::PhaseKnee: return Bend(Knee);
        case Type::PhasePower: return Bend(Power);
        case Type::PhaseCompress: return Bend(Compress);
        case Type::HardSync: return Bend(Sync);
        case Type::HardSyncTapered: return BendAndShape(Sync, Taper);
        case Type::HardSyncHann: return BendAndShape(Sync, Hann);
        case Type::RingSine: return Shape(RingSine);
        case Type::ChirpSync: return Bend(Chirp);
        case Type::ChirpSyncTapered: return BendAndShape(Chirp, Taper);
        case Type::ChirpSyncHann: return BendAndShape(Chirp, Hann);
        case Type::PhaseSymmetricPower: return Bend(SymmetricPower);
        case Type::PhaseOffset: return Bend(Offset);
        case Type::PhaseSplitCycle: return Bend(SplitCycle);
        case Type::PhaseMirroredKnee: return Bend(MirroredKnee);
        case Type::PhaseMirroredPower: return Bend(MirroredPower);
        case Type::PhaseReflect: return Bend(Reflect);
        case Type::ReverseBlend: return Mix(Blend, Reverse);
        case Type::SignFlip: return Shape(SignFlip);
        case Type::FoldOver: return Shape(FoldOver);
        case Type::FloorClip: return Shape(FloorClip);
        case Type::Gate: return Shape(Gate);
        case Type::SignedPower: return Shape(SignedPower);
        case Type::PhaseQuantize: return Bend(Quantize);
        case Type::OffsetRing: return Mix(Product, Offset);
        case Type::MirrorRing: return Mix(BlendToProduct, Reverse);
        case Type::SelfShape: return SelfShape(1);
        case Type::SelfShapeTwice: return SelfShape(2);
        case Type::SelfPhaseDrive: return SelfDrive(1, 8);
        case Type::SelfPhaseDriveTwice: return SelfDrive(2, 2);
        }
    }

    const ZWavetable& wavetable;
    // Must not overlap phase or param: several types read those again after writing here.
    float* out;
    const float* phase;
    const float* param;
    // At most Capacity, the size of the buffers on the stack.
    int32_t count;
    bool cubic;
};

void RunOscillatorType(const ZWavetable& wavetable, ZOscillatorType type, float* out, const float* phase,
    const float* param, int32_t shift, int32_t count, bool cubic)
{
    if (uint32_t(type) >= ZOscillatorTypeCount)
        return;
    shift &= 31;
    alignas(VectorBytes) float spread[OscillatorChunk::Capacity];
    for (int32_t first = 0, size; first < count; first += size) {
        size = Min(count - first, OscillatorChunk::Capacity);
        // The plain oscillator may have no parameters at all.
        const float* parameters = nullptr;
        if (type != ZOscillatorType::Plain) {
            parameters = shift == 0 ? param + first : spread;
            // Sample i takes param[i >> shift]. With a shift of 5 a full chunk uses 8 parameters;
            // from 8 on, one covers the whole chunk and is simply repeated.
            if (first >> shift == (first + size - 1) >> shift)
                ForEach(spread, size, [&spread, value = param[first >> shift]](int64_t i) { spread[i] = value; });
            else if (shift != 0)
                ForEach(spread, size, [&](int64_t i) { spread[i] = param[(first + i) >> shift]; });
        }
        OscillatorChunk{wavetable, out + first, phase + first, parameters, size, cubic}.Run(type);
    }
}

} // namespace
