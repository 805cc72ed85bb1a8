#pragma once
#include "kelvor/engine/Smoothing.h"
#include "qelt/dsp/AnalogFilter.h"
#include "qelt/dsp/Decibels.h"
#include <algorithm>

namespace qelt
{

/** An asymmetric soft clipper that works on the low end less than on the rest. It fades in and out. */
template <typename T>
class Saturator
{
public:
    void setSampleRate (double sampleRate)
    {
        const auto makeShelf = [=] (double gain)
        {
            const auto g = std::sqrt (gain);
            return AnalogFirstOrder { 1.0, g, 1.0, 1.0 / g }.toOnePole (85.0 / sampleRate);
        };

        preEmphasis.setCoefficients (makeShelf (decibelsToGain (-15.0)));
        deEmphasis.setCoefficients (makeShelf (decibelsToGain (15.0)));
        dcRate = 2.0 * std::numbers::pi * 5.0 / sampleRate;
        fade.setLength (getFadeLength (sampleRate));
    }

    void setOn (bool on)        { fade.headForFirst (! on); }

    void reset()
    {
        preEmphasis.reset();
        deEmphasis.reset();
        dc = 0.0;
        fade.settle();
    }

    void process (T* samples, int count)
    {
        for (int i = 0; i < count && ! fade.isAtFirst(); ++i)
            samples[i] = fade.process (samples[i], saturate (samples[i]));
    }

private:
    T saturate (T x)
    {
        const auto drive = 0.1 / 5.011872336272722;     // 14 dB below 0.1

        // The curve is flat long before 40 dB above full scale. Louder input would only leave a lasting DC offset.
        const auto limit = [] (double sample) { return std::clamp (sample, -100.0, 100.0); };
        const auto v = preEmphasis.process (eachLane (x, limit)) * drive;
        const auto u = 14.678979967837043 * (v * v - dc * dc) + 23.51630155474819 * (v - dc);
        const auto h = 0.04252577546176272 * softTanh (u);
        dc += h * dcRate;       // removes the DC offset that the shaper makes
        return deEmphasis.process (h / drive);
    }

    static T softTanh (T u)
    {
        const auto u2 = u * u;
        const auto curve = u * (((u2 + 378.0) * u2 + 17325.0) * u2 + 135135.0)
                             / (((28.0 * u2 + 3150.0) * u2 + 62370.0) * u2 + 135135.0);
        return continueStraight (u, curve);
    }

    // Beyond a level of 1 the curve would bend back, so it goes on as a straight line.
    static double continueStraight (double u, double curve)
    {
        constexpr double end = 5.187452781, level = 1.0000724063967288, slope = 0.0003297531093614757;
        return std::abs (u) <= end ? curve : std::copysign (level + (std::abs (u) - end) * slope, u);
    }

    static S_Sample continueStraight (S_Sample u, S_Sample curve)
    {
        return { continueStraight (u[0], curve[0]), continueStraight (u[1], curve[1]) };
    }

    OnePole<T> preEmphasis, deEmphasis;
    T dc = 0.0;
    double dcRate = 0.0;
    LinearCrossfade fade;
};

} // namespace qelt
