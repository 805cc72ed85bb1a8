#pragma once

#include <cmath>
#include <numbers>

namespace sorrelton
{

/** Coefficients of a second-order section, already divided by a0. */
struct BiquadCoefficients
{
    double b0 = 0.0, b1 = 0.0, b2 = 0.0, a1 = 0.0, a2 = 0.0;

    /** The low-pass of the Audio EQ Cookbook, given its Q. */
    static BiquadCoefficients lowPass (double sampleRate, double frequencyHz, double q)
    {
        const double w = 2.0 * std::numbers::pi * frequencyHz / sampleRate;
        return lowPassWithAlpha (w, std::sin (w) / (2.0 * q));
    }

    /** The same low-pass, given its bandwidth in octaves. */
    static BiquadCoefficients lowPassOfBandwidth (double sampleRate, double frequencyHz, double octaves)
    {
        const double w = 2.0 * std::numbers::pi * frequencyHz / sampleRate;
        return lowPassWithAlpha (w, alphaOfBandwidth (w, octaves));
    }

    /** The peak filter of the Audio EQ Cookbook. Its height at the centre frequency is twice gainDb. */
    static BiquadCoefficients peaking (double sampleRate, double frequencyHz, double octaves, double gainDb)
    {
        const double w = 2.0 * std::numbers::pi * frequencyHz / sampleRate;
        const double alpha = alphaOfBandwidth (w, octaves);
        const double gain = std::pow (10.0, gainDb / 20.0);
        const double a0 = 1.0 + alpha / gain;
        const double b1 = -2.0 * std::cos (w) / a0;
        return { (1.0 + alpha * gain) / a0, b1, (1.0 - alpha * gain) / a0, b1, (1.0 - alpha / gain) / a0 };
    }

private:
    static double alphaOfBandwidth (double w, double octaves)
    {
        return std::sin (w) * std::sinh (std::numbers::ln2 / 2.0 * octaves * w / std::sin (w));
    }

    static BiquadCoefficients lowPassWithAlpha (double w, double alpha)
    {
        const double a0 = 1.0 + alpha;
        const double b1 = (1.0 - std::cos (w)) / a0;
        return { b1 * 0.5, b1, b1 * 0.5, -2.0 * std::cos (w) / a0, (1.0 - alpha) / a0 };
    }
};

/** A second-order section, direct form I. New coefficients leave its state as it is. */
template <typename Sample = double>
struct BiquadSection
{
    BiquadCoefficients coefficients;

    void reset()    { x1 = x2 = y1 = y2 = Sample(); }

    Sample process (Sample x)
    {
        const auto& c = coefficients;
        // The newest values are added last, which shortens the dependency chain from sample to sample.
        const Sample y = c.b2 * x2 - c.a2 * y2 + c.b1 * x1 - c.a1 * y1 + c.b0 * x;
        x2 = x1;
        x1 = x;
        y2 = y1;
        y1 = y;
        return y;
    }

private:
    Sample x1 {}, x2 {}, y1 {}, y2 {};
};

} // namespace sorrelton
