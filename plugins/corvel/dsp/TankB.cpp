/*
 * Turns a stretch of one-channel input into left and right reverb, through a low pass, a high
 * pass, a diffuser that is mixed in, and a feedback network of up to four lines. applyParameters
 * works out what holds for a whole stretch; when characterA or characterB is modulated,
 * processStretch calls the same small getters again for each sample, so both ways follow the same
 * curves. applyParameters also leaves the shortened decay in the network, from where updateLengths
 * passes it on, so it has to run first. makeMatchedLowPass designs the fixed low pass.
 */
#include "corvel/dsp/TankB.h"

namespace corvel
{

static constexpr float wideSwing = 0.2f;        // of a modulated line, to either side

TankB::TankB()
{
    network.timeDepth = 0.9f;
    network.decaySpan = 40.0f;
    // The same lines for every room, unlike in TankA, where the record chooses them.
    network.lines[2].modulated = network.lines[3].modulated = true;
}

float TankB::getLongestDelayMs() const
{
    float longest = 0.0f;

    // An upper bound, since updateLengths goes only 0.7 of the way to the full multiplier at size
    // 1. The maximum is 23.5135 ms * 9 * 1.85161 = 391.8 ms, which the margins raise to about 893
    // ms.
    for (const auto& set : tankBRecords)
        for (const TankBRecord& r : set)
            longest = std::max (longest, r.baseLengthMs * r.sizeMultiplier * std::ranges::max (r.lineFactors));

    return longest * (1.0f + wideSwing) * (1.0f + network.timeDepth);
}

void TankB::resetFilters()
{
    inputLowPass.reset();
    modulatedLowPass.reset();

    for (auto& section : inputHighPass)
        section.reset();
}

void TankB::applyRoom()
{
    const TankBRecord& r = record();
    // A room may have three lines; applyParameters then gives the fourth no share in the outputs.
    network.matrices = { Network::householder (r.lineCount) };

    for (size_t i = 0; i < network.lines.size(); ++i)
        network.lines[i].chain.setStages ((int) (sampleRate / 44100.0f * (float) r.chainStages[i]),
                                          std::max (1, (int) ((float) r.chainLengths[i] * sampleRate / 48000.0f)));

    inputHighPass = makeHighPass (r.inputHighPassHz, sampleRate, r.inputHighPassOrder);
    // One channel and blocks of one sample, as processStretch passes single samples. Has to come
    // before the cutoff is set, which the filter relates to the sample rate.
    modulatedLowPass.prepare ({ sampleRate, 1, 1 });
}

/** The decay of this tank falls behind the one that was asked for: the long tail belongs to the other tank. */
float TankB::getEffectiveDecay() const
{
    const TankBRecord& r = record();
    const float a = parameters.characterA, b = parameters.characterB, t = parameters.decaySeconds;
    float factor = 1.0f;

    // Straight pieces between the record's points, from a factor of 1 at 0.2 s. By default 4 s
    // become 2.55 s, 20 s become 4 s and 40 s become 8 s.
    if (t <= 4.0f)
        factor = 1.0f + (r.decayFactorAt4s - 1.0f) * (t - 0.2f) / 3.8f;
    else if (t <= 20.0f)
        factor = r.decayFactorAt4s + (r.decayFactorAt20s - r.decayFactorAt4s) * (t - 4.0f) / 16.0f;
    else if (t <= 40.0f)
        factor = r.decayFactorAt20s + (r.decayFactorAt40s - r.decayFactorAt20s) * (t - 20.0f) / 20.0f;

    const float dense = factor * t;
    // characterB leaves a tenth of the decay at 0, all of it at 0.5 and four tenths at 1. This
    // counts in full at characterA 0 and fades out until 0.5, from where on dense holds alone.
    const float sparse = dense * (b < 0.5f ? 0.1f + 1.8f * b : 1.0f - 1.2f * (b - 0.5f));
    return a < 0.5f ? sparse + (dense - sparse) * 2.0f * a : dense;
}

void TankB::applyParameters()
{
    static constexpr float rightShares[] = { 0.0f, 0.6f, 1.0f, 0.3f };

    const TankBRecord& r = record();
    const float a = parameters.characterA, b = parameters.characterB, t = parameters.decaySeconds;

    network.decaySeconds = getEffectiveDecay();
    network.damping = makeHighShelf (r.dampingHz, sampleRate, r.dampingQ,
                                     r.dampingDb - std::max (0.0f, (t - 4.0f) * 0.1f / 36.0f));
    diffusion = getDiffusion (a, b);
    inputGain = getInputGain (b);

    // Up by 500 Hz at 0.2 s, unchanged at 4 s, down by 1250 Hz at 40 s: 3760 Hz goes from 4260 Hz
    // to 2510 Hz. The cap below keeps the cutoff under half the sample rate, as JUCE's filter
    // demands.
    const float shiftHz = t <= 4.0f ? 500.0f - (t - 0.2f) * 500.0f / 3.8f : (4.0f - t) * 1250.0f / 36.0f;
    const float cutoff = std::min (0.48f * sampleRate, r.inputLowPassHz + shiftHz);
    inputLowPass.coefficients = makeMatchedLowPass (cutoff, sampleRate, getInputQ (b));
    // Tuned like the fixed filter, so that the cutoff stays the same when modulation sets in.
    modulatedLowPass.setCutoffFrequency (cutoff);
    modulatedLowPass.setResonance (getInputQ (b));

    // applyRoom builds fewer stages at a lower rate, and the gains rise in the same proportion, by
    // 1.378 at 32 kHz.
    const float lowRateFactor = sampleRate < 44000.0f ? 44100.0f / sampleRate : 1.0f;

    for (size_t i = 0; i < network.lines.size(); ++i)
    {
        auto& line = network.lines[i];
        const float g = r.chainGains[i];
        // Half the record's gain at characterA 0, the gain itself at 0.5, twice the gain at 1:
        // 0.306411 goes from 0.153 to 0.613.
        const float gain = (a < 0.5f ? 0.5f * g + g * a : g + 2.0f * g * (a - 0.5f)) * lowRateFactor;
        network.setChainGain (line, juce::jlimit (-0.8f, 0.8f, gain));

        const float share = (int) i < r.lineCount ? 1.0f / (float) r.lineCount : 0.0f;
        line.left = (parameters.pairedOutputs ? 1.0f : 1.0f - rightShares[i]) * share;
        line.right = (parameters.pairedOutputs ? 1.0f : rightShares[i]) * share;
    }
}

void TankB::updateLengths (float size)
{
    const TankBRecord& r = record();
    const float base = r.baseLengthMs, smallest = base / r.sizeDivisor;
    // The pieces meet at base for size 0.5, but stop short of their outer ends: size 0 stays 0.3
    // of the way above smallest. By default the range is 7.7 ms to 42 ms around 17.4863 ms.
    const float ms = size <= 0.5f ? smallest + (base - smallest) * (0.3f + 1.4f * size)
                                  : base + (base * r.sizeMultiplier - base) * 1.4f * (size - 0.5f);

    for (size_t i = 0; i < network.lines.size(); ++i)
    {
        auto& line = network.lines[i];
        network.setLength (line, ms * r.lineFactors[i] * 0.001f * sampleRate, wideSwing);
        line.loopLength = (float) (r.chainStages[i] * r.chainLengths[i]) + line.length;
    }

    network.setDecay (network.decaySeconds, sampleRate);
}

float TankB::getDiffusion (float a, float b) const
{
    const float d = record().diffusion;
    // Above 0.5, a raises the record's value towards 1, while b takes the result down to 0; at b
    // 0.75 half of it is left.
    return (a >= 0.5f ? d + (1.0f - d) * 2.0f * (a - 0.5f) : d) * (b > 0.5f ? 1.0f - 2.0f * (b - 0.5f) : 1.0f);
}

float TankB::getInputGain (float b) const
{
    // A tenth of the record's gain at b 0, the gain itself at 0.5, 1.25 times as much at 1.
    return record().inputGain * (b < 0.5f ? 0.1f + 1.8f * b : 1.0f + 0.5f * (b - 0.5f));
}

float TankB::getInputQ (float b) const
{
    return record().inputLowPassQ * (b > 0.5f ? 1.0f + 0.75f * 2.0f * (b - 0.5f) : 1.0f);
}

//==============================================================================
void TankB::processStretch (const float* input, const Modulation& modulation, float* left, float* right, int count)
{
    Buffer filtered, diffused;
    Filter lowPass = inputLowPass, highPass = inputHighPass[0];

    for (int i = 0; i < count; ++i)
    {
        float x;

        // Without modulation the gain and resonance from applyParameters hold. With it, both are
        // worked out for each sample, while the cutoff stays.
        if (modulation[4] == nullptr)
        {
            x = inputGain * lowPass.process (input[i]);
        }
        else
        {
            const float b = juce::jlimit (0.0f, 1.0f, modulation[4][i] + parameters.characterB);
            modulatedLowPass.setResonance (getInputQ (b));
            x = getInputGain (b) * modulatedLowPass.processSample (0, input[i]);
        }

        filtered[(size_t) i] = highPass.process (x);
    }

    inputLowPass = lowPass;
    inputHighPass[0] = highPass;
    processFurther (inputHighPass, filtered.data(), count);
    // The diffuser works in place, and the mix below needs the undiffused signal as well.
    std::copy (filtered.begin(), filtered.begin() + count, diffused.begin());
    diffuser.process (diffused.data(), count, record().diffuserStages);

    for (int i = 0; i < count; ++i)
    {
        float mix = diffusion;

        if (modulation[3] != nullptr || modulation[4] != nullptr)
        {
            const auto modulated = [&] (float value, const float* change)
            {
                return change == nullptr ? value : juce::jlimit (0.0f, 1.0f, value + change[i]);
            };

            mix = getDiffusion (modulated (parameters.characterA, modulation[3]),
                                modulated (parameters.characterB, modulation[4]));
        }

        filtered[(size_t) i] += (diffused[(size_t) i] - filtered[(size_t) i]) * mix;
    }

    network.process (filtered.data(), modulation, left, right, count);
}

//==============================================================================
BiquadCoefficients makeMatchedLowPass (double frequency, double sampleRate, double q)
{
    constexpr double pi = juce::MathConstants<double>::pi;
    const auto square = [] (double x) { return x * x; };
    const double w0 = 2.0 * pi * frequency / sampleRate;

    // The analogue filter's gain at half the sample rate, which the digital one is to meet.
    const double atNyquist = 2.0 / std::sqrt (square (2.0 * pi / (w0 * q))
                                              + square (2.0 - square (pi * std::sqrt (2.0) / w0)));
    const double nyquist2 = square (atNyquist);
    // r and s below divide by the square of limit - 1, so a gain of almost exactly 1 is moved just
    // under it.
    const double limit = std::abs (1.0 - atNyquist) < 1.0e-6 ? atNyquist - 1.0e-6 : atNyquist;
    double m;

    if (q <= std::sqrt (0.5))
    {
        const double root = std::sqrt ((1.0 - 4.0 * q * q) / std::pow (q, 4.0) + 4.0 / limit);
        m = std::min (std::pow (1.0 - nyquist2, 0.25) * w0 / 2.0,
                      std::tan (std::sqrt ((root + 2.0 - 1.0 / (q * q)) / 2.0) * w0 / 2.0));
    }
    else
    {
        // Above this q the analogue response has a peak, and this is its gain squared: for q
        // 1.8916 the gain is 1.96, at 0.93 of the frequency. It is greater than 1 and no less than
        // nyquist2, so the fourth root below gets no negative number.
        const double peak = square (2.0 * q * q / std::sqrt (4.0 * q * q - 1.0));
        m = juce::jlimit (1.0e-6, 1.0e6, std::abs (std::tan (std::sqrt (1.0 - 1.0 / (2.0 * q * q)) * w0 / 2.0)))
                * std::pow ((peak - nyquist2) / (peak - 1.0), 0.25);
    }

    const auto analoguePower = [&] (double w)
    {
        return 1.0 / (square (w / (w0 * q)) + square (1.0 - square (w / w0)));
    };

    const double h1 = analoguePower (2.0 * std::atan (m));
    const double h2 = analoguePower (2.0 * std::atan (m / std::sqrt (limit)));

    const double r = std::sqrt ((h1 - h2) * nyquist2 / ((h1 + limit) * h2 * square (limit - 1.0)));
    const double s = std::sqrt ((h1 - h2) * limit / ((h2 + limit) * square (limit - 1.0)));
    const double a0 = m / s + m * m + 1.0;

    BiquadCoefficients c;
    // Divided by a0 throughout, as the filter form has no a0 of its own. The gain comes to exactly
    // 1 at 0 Hz, where both sums are 4 * m * m / a0, and to limit at half the sample rate.
    c.b0 = (float) ((std::sqrt (limit) * m / r + m * m + limit) / a0);
    c.b1 = (float) (2.0 * (m * m - limit) / a0);
    c.b2 = (float) ((m * m - std::sqrt (limit) * m / r + limit) / a0);
    c.a1 = (float) (2.0 * (m * m - 1.0) / a0);
    c.a2 = (float) ((m * m - m / s + 1.0) / a0);
    return c;
}

} // namespace corvel
