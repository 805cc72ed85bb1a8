#pragma once
#include "sorrelton/dsp/OnePoleSection.h"
#include "sorrelton/dsp/SoftClip.h"

#include <algorithm>
#include <cstdint>

/*  The stages that colour the sound around the compressor. Setting one up never touches its signal state. */
namespace bramblet
{

using sorrelton::Stereo, sorrelton::softClip;
using sorrelton::abs, sorrelton::clamp, sorrelton::leftOf, sorrelton::min, sorrelton::sqrt, sorrelton::sumsOf;

/** Times in milliseconds are turned into seconds with this factor in single precision. */
constexpr double secondsPerMs = 0.001f;

/** What remains of a difference after one sample, when it decays by the given time constant. */
inline double decayCoefficient (double timeMs, double sampleRate)
{
    return std::exp (-1.0 / (timeMs * secondsPerMs * sampleRate));
}

/** Bends positive and negative half-waves differently. */
inline Stereo asymmetricClip (Stereo drive, Stereo x)
{
    return drive > 0.0 ? softClip (x) : x / sqrt (1.0 + x * x);
}

/** A saturation stage whose drive rises with the level. */
class InputStage
{
public:
    void setup (double driveDb, double sampleRate, double releaseMs, double frequencyLowHz, double frequencyHighHz)
    {
        coefLow  = 1.0 - std::exp (-2.0 * std::numbers::pi * frequencyLowHz / sampleRate);
        coefHigh = 1.0 - std::exp (-2.0 * std::numbers::pi * frequencyHighHz / sampleRate);
        envelopeRelease = decayCoefficient (releaseMs, sampleRate);
        driveTarget = std::exp ((driveDb - 6.0) * 0.1151292546497);
        driveSmoother.setup (sampleRate, 15.0);
    }

    Stereo process (Stereo x)
    {
        const auto drive = driveSmoother.process (driveTarget);
        const auto u = drive * x;
        const auto level = abs (u);
        envelope = level > envelope ? level : level + (envelope - level) * envelopeRelease;
        const auto weightHigh = min (coefHigh * (1.0 + 100.0 * envelope), 1.0);

        auto v = u - lowState;
        v = u > 0.0 ? softClip (curveFactor * v) / curveFactor : v / sqrt (1.0 + v * v);
        lowState += (v - lowState) * coefLow;

        const auto z = asymmetricClip (u, highState + u);
        highState += (v - highState) * weightHigh;
        return (z + v) * 0.36 / drive * outputScale;
    }

private:
    static constexpr double curveFactor = 8.0, outputScale = 1.3724609610075533;

    sorrelton::LowPass driveSmoother;
    double driveTarget = 0.0, coefLow = 0.0, coefHigh = 0.0, envelopeRelease = 0.0;
    Stereo envelope {}, lowState {}, highState {};
};

/** Models a transformer, whose iron core saturates when much low-frequency signal has built up. */
class TransformerStage
{
public:
    void setup (double levelDb, double sampleRate, double leakHz)
    {
        driveTarget = std::exp ((levelDb - 50.0) * 0.1151292546497) * 44100.0 / sampleRate;
        leak = 2.0 * std::numbers::pi * leakHz / sampleRate;
        driveSmoother.setup (sampleRate, 15.0);
    }

    Stereo process (Stereo x)
    {
        const auto drive = driveSmoother.process (driveTarget);
        const auto u = drive * x;
        integrator = u - integrator * leak + integrator;

        const auto a = abs (integrator);
        const auto bounded = min (a, 1.0);
        const auto q = min ((bounded - 0.5 * bounded * bounded) * 0.24, 1.0);
        const auto r = (q - q * q * q * 0.33333333) * 4.166666667;
        const auto ratio = abs (r) > 1.0e-9 ? a / r : Stereo { 1.0, 1.0 };
        ratioSmooth += 0.43 * (ratio - ratioSmooth);
        const auto v = (ratio - ratioSmooth) * 0.691 + ratioSmooth;

        // The state swings around a third of 1 / v: that ripple is part of the sound.
        gainState = (1.0 / v - gainState) * 0.5;
        return gainState * u * 3.0 / drive;
    }

private:
    sorrelton::LowPass driveSmoother;
    double driveTarget = 0.0, leak = 0.0;
    Stereo integrator {};

    // As after silence; from 0 the first sample would be a click.
    Stereo ratioSmooth { 1.0, 1.0 }, gainState { 1.0 / 3.0, 1.0 / 3.0 };
};

/** A soft clipper whose output can't jump: its slew rate is limited softly, too. */
class OutputSaturator
{
public:
    void setup (double levelDb, double sampleRate, double slewHz)
    {
        driveTarget = std::exp ((levelDb - 11.0) * 0.1151292546497);
        slew = std::tan (2.0 * std::numbers::pi * slewHz / sampleRate);
        slewInverse = 1.0 / slew;
        driveSmoother.setup (sampleRate, 1.0);
    }

    Stereo process (Stereo x)
    {
        const auto drive = driveSmoother.process (driveTarget);
        const auto u = drive * x;
        state += softClip ((asymmetricClip (u, u) - state) * slewInverse) * slew;
        return state / drive;
    }

private:
    sorrelton::LowPass driveSmoother;
    double driveTarget = 0.0, slew = 0.0, slewInverse = 0.0;
    Stereo state {};
};

/** A value that glides from one random target to the next. */
class DriftGenerator
{
public:
    void setup (double sampleRate)
    {
        glide = std::exp (-1.0 / (0.018 * sampleRate));
    }

    double next()
    {
        if (std::abs (value - target) <= 0.1)
        {
            random = random * 1664525u + 1013904223u;
            target = ((random >> 17) + 1) * 0.000025;
        }

        value = value * glide + target * (1.0 - glide);
        return value;
    }

private:
    uint32_t random = 1;
    double glide = 0.0, value = 1.0, target = 1.0;
};

} // namespace bramblet
