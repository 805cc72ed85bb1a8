/*
 * Turns a stretch of one-channel input into left and right reverb. processStretch diffuses and
 * filters the input, sends it through the five-line feedback network, then adds an extra feedback
 * path and a direct path, both of which reuse the diffuser's change kept in smear. applyRoom sets
 * up what hangs on the room and the sample rate, applyParameters works out filters, gains and
 * levels, and updateLengths sets the delays. updateLengths reads normalisedDecay, so after a
 * change of decay applyParameters has to run before it.
 */
#include "corvel/dsp/TankA.h"

namespace corvel
{

namespace
{
    constexpr float outputScale = 0.2f;
    constexpr float swing = 0.05f;      // of a modulated line, to either side

    /** Spreads the loop gains of the five lines so that no two of them keep a tone to themselves. Orthogonal. */
    constexpr FeedbackNetwork<5>::Matrix scatter { {
        { -0.572504f, -0.561219f, 0.122269f, -0.479996f, -0.334554f },
        { 0.601604f, -0.508036f, -0.130789f, -0.442069f, 0.409196f },
        { 0.102876f, -0.171144f, -0.853351f, 0.173219f, -0.449348f },
        { 0.541921f, 0.0930954f, 0.394793f, -0.152789f, -0.720034f },
        { -0.0777768f, 0.62368f, -0.289611f, -0.721685f, 0.0164464f } } };

    /** From 0 through a value in the middle to a value at 1. */
    float throughHalf (float position, float atHalf, float at1)
    {
        // Two straight pieces that meet at position 0.5. With 0.5 in the middle and 0.6 at 1,
        // position 0.25 gives 0.25 and position 0.75 gives 0.55.
        return position < 0.5f ? 2.0f * position * atHalf : atHalf + (at1 - atHalf) * 2.0f * (position - 0.5f);
    }

    float modulatedMix (float mix, const float* change, int i)
    {
        // The modulation shifts the mix itself, not the parameter it was worked out from.
        return juce::jlimit (0.0f, 1.0f, change == nullptr ? mix : mix + change[i]);
    }
}

TankA::TankA()
{
    // An orthogonal matrix keeps the energy of what it mixes. So scatter can't be tuned entry by
    // entry: that would change the level on each round through the loop.
    network.matrices = { Network::householder (5), scatter };
    network.timeDepth = 0.3f;
    network.decaySpan = 39.2f;
}

float TankA::getLongestDelayMs() const
{
    float longest = 0.0f;

    // Goes through every room, not just the current one, at size 0, where the lines are longest.
    // The maximum comes from set 3, side 1: 410 ms * 3 * 0.36713 = 451.6 ms, which the margins
    // below raise to about 647 ms.
    for (const auto& set : tankARecords)
        for (const TankARecord& r : set)
            for (float factor : r.lineFactors)
                longest = std::max (longest, r.baseLengthMs * r.sizeFactorAt0 * factor);

    // The last line may be a little longer than the first.
    return longest * 1.05f * (1.0f + swing) * (1.0f + network.timeDepth);
}

void TankA::resetFilters()
{
    extraDelay.reset();
    extraChain.reset();

    lowerShelf.reset();
    upperShelf.reset();

    for (auto* chain : { &inputHighPass, &extraHighPass, &extraLowPass, &directHighPass, &directLowPass })
        for (auto& section : *chain)
            section.reset();
}

void TankA::applyRoom()
{
    const TankARecord& r = record();

    for (size_t i = 0; i < network.lines.size(); ++i)
    {
        auto& line = network.lines[i];
        // Assigned for every line, so that the marks of the previous room go away.
        line.modulated = r.modulatedLines[0] == (int) i || r.modulatedLines[1] == (int) i;
        // Both counts follow the sample rate and are cut to whole numbers: at 16 kHz, 19 stages of
        // 15 samples become 20 stages of 10. A stage keeps at least one sample.
        line.chain.setStages ((int) (sampleRate / 14700.0f * (float) r.chainStages[i]),
                              std::max (1, (int) ((float) r.chainLengths[i] * sampleRate / 24000.0f)));
    }

    extraDelay.prepare (getLongestDelayMs() * 0.001 * sampleRate, Network::longestStretch);
    extraChain.setStages (r.extraChainStages, std::max (1, r.chainLengths[4]));

    inputHighPass = makeHighPass (r.inputHighPassHz, sampleRate, r.inputHighPassOrder);
    extraHighPass = makeHighPass (r.extraHighPassHz, sampleRate, r.extraHighPassOrder);
    extraLowPass = makeLowPass (r.extraLowPassHz, sampleRate, r.extraLowPassOrder);
    directHighPass = makeHighPass (r.directHighPassHz, sampleRate, r.directHighPassOrder);
    directLowPass = makeLowPass (r.directLowPassHz, sampleRate, r.directLowPassOrder);
}

void TankA::applyParameters()
{
    const TankARecord& r = record();
    const float decay = parameters.decaySeconds, a = parameters.characterA;

    // Negative for a decay under 0.2 s, hence the std::max with 0 wherever a root or a power is
    // taken of it.
    normalisedDecay = (std::min (4.0f, decay) - 0.2f) / 3.8f;
    network.decaySeconds = decay;

    const float longDecay = std::max (0.0f, (decay - 4.0f) / 36.0f);        // 0 up to 4 s, 1 at 40 s
    network.damping = makeHighShelf (r.dampingHz, sampleRate, r.dampingQ, r.dampingDb - 2.0f * longDecay);

    // The pieces meet at 4 s: 0.5 at 0.2 s, 1 at 4 s, 1.75 at 40 s. A shelf of -27.578 dB thus
    // goes from -13.8 dB to -48.3 dB.
    const float shelfDepth = decay <= 4.0f ? 0.5f + 0.5f * normalisedDecay : 1.0f + 0.75f * longDecay;
    lowerShelf.coefficients = makeHighShelf (r.shelfHz, sampleRate, r.shelfQ, r.shelfDb * shelfDepth);
    upperShelf.coefficients = makeHighShelf (3.0f * r.shelfHz, sampleRate, r.shelfQ, 2.0f * r.shelfDb);

    diffuserMix = throughHalf (a, r.diffuserMixAtHalf, r.diffuserMixAt1);
    extraMix = throughHalf (a, r.extraMixAtHalf, r.extraMixAt1);
    directMix = throughHalf (a, r.directMixAtHalf, r.directMixAt1);

    // Short decays don't bear strong all-pass stages: those ring on by themselves.
    const float gainLimit = 0.1f + 0.65f * std::pow (std::max (0.0f, normalisedDecay), 0.75f);

    for (size_t i = 0; i < network.lines.size(); ++i)
    {
        // A fifth of the record's gain at characterA 0, the gain itself at 0.5, and 0.9 with the
        // record's sign at 1. gainLimit then cuts it, from 0.1 at 0.2 s to 0.75 from 4 s on, so
        // -0.220391 can get to -0.75 but not to -0.9.
        const float g = r.chainGains[i];
        const float gain = a < 0.5f ? 2.0f * g * (0.1f + 0.8f * a)
                                    : g + (std::copysign (0.9f, g) - g) * 2.0f * (a - 0.5f);
        network.setChainGain (network.lines[i], juce::jlimit (-gainLimit, gainLimit, gain));
    }

    const float share = parameters.pairedOutputs ? 1.0f : 0.5f;
    extraChain.setGain (juce::jlimit (-gainLimit, gainLimit, r.extraChainGain));
    extraFeedback = r.extraFeedback * normalisedDecay;
    // Gets to 0 at a decay of 0.2 s, where processStretch leaves the extra path out.
    extraLevel = std::sqrt (std::max (0.0f, normalisedDecay)) * r.extraLevel * share;
    directLevel = r.directLevel * (0.25f + 0.75f * normalisedDecay) * share;

    const float levelFactor = decay <= 4.0f ? 0.8f + 0.2f * normalisedDecay : 1.0f + longDecay;
    const float level = r.outputLevel * levelFactor * outputScale;

    for (size_t i = 0; i < network.lines.size(); ++i)
    {
        network.lines[i].left = (parameters.pairedOutputs ? 1.0f : 1.0f - r.rightShares[i]) * level;
        network.lines[i].right = (parameters.pairedOutputs ? 1.0f : r.rightShares[i]) * level;
    }
}

void TankA::updateLengths (float size)
{
    const TankARecord& r = record();
    // A greater size means shorter lines: in the default record the factor is 4 at size 0, 1 at
    // 0.5 and 1/9 at 1.
    const float factor = size <= 0.5f ? r.sizeFactorAt0 + (1.0f - r.sizeFactorAt0) * 2.0f * size
                                      : 1.0f + (r.sizeFactorAt1 - 1.0f) * 2.0f * (size - 0.5f);
    const float samples = r.baseLengthMs * factor * 0.001f * sampleRate;
    auto& lines = network.lines;

    // The order matters, since the last line needs lines[0].length to be set already. At size 0.5
    // the default record gives 69.2 ms for the first line and 46.7 ms for the last; a decay of 0.2
    // s stretches the last to 72.6 ms, and from 4 s on it keeps its 46.7 ms.
    for (size_t i = 0; i < lines.size(); ++i)
    {
        float length = std::max (1.0f, samples * r.lineFactors[i]);

        // With a short decay the last line is almost as long as the first.
        if (i == 4)
            length = 1.05f * lines[0].length + (length - 1.05f * lines[0].length) * normalisedDecay;

        network.setLength (lines[i], length, swing);
        lines[i].loopLength = (float) (r.chainStages[i] * r.chainLengths[i]) + lines[i].length;
    }

    network.setDecay (parameters.decaySeconds * (sampleRate > 21000.0f ? 1.0f : 1.25f), sampleRate);
    extraDelayLength = (int) lines[4].length;
}

//==============================================================================
void TankA::processStretch (const float* input, const Modulation& modulation, float* left, float* right, int count)
{
    Buffer diffused, shaped;
    std::copy (input, input + count, diffused.begin());
    diffuser.process (diffused.data(), count, record().diffuserStages);

    for (size_t i = 0; i < (size_t) count; ++i)
    {
        // Kept apart from the input because each path mixes in its own amount of it: 0 leaves the
        // input as it is, 1 gives the diffused signal.
        smear[i] = diffused[i] - input[i];
        shaped[i] = input[i] + modulatedMix (diffuserMix, modulation[3], (int) i) * smear[i];
    }

    processFurther (inputHighPass, shaped.data(), count);
    // The loop runs on copies, whose state has to go back into the members afterwards, or the next
    // stretch would start from an old one.
    Filter highPass = inputHighPass[0], lower = lowerShelf, upper = upperShelf;

    for (size_t i = 0; i < (size_t) count; ++i)
    {
        const float blend = parameters.characterB + (modulation[4] == nullptr ? 0.0f : modulation[4][i]);
        const float x = highPass.process (shaped[i]), dark = lower.process (x), bright = upper.process (x);
        // A blend of 0 gives the bright shelf alone, 0.25 the mean of the two, 0.5 and more the
        // dark one alone. Both run on every sample, so neither state is out of date when the blend
        // moves.
        shaped[i] = bright + (dark - bright) * 2.0f * juce::jlimit (0.0f, 0.5f, blend);
    }

    inputHighPass[0] = highPass;
    lowerShelf = lower;
    upperShelf = upper;
    network.process (shaped.data(), modulation, left, right, count);

    if (extraLevel > 0.0f)
        addExtraPath (input, modulation, left, right, count);

    if (directLevel > 0.0f)
        addDirectPath (input, modulation, left, right, count);
}

void TankA::addExtraPath (const float* input, const Modulation& modulation, float* left, float* right, int count)
{
    const bool delayFirst = parameters.recordSet >= 3;      // these rooms feed the chain from the delay, not before it
    Buffer source, delayed, fed {}, chained;
    extraDelay.readWhole (delayed.data(), extraDelayLength, count);

    for (size_t i = 0; i < (size_t) count; ++i)
    {
        source[i] = input[i] + modulatedMix (extraMix, modulation[3], (int) i) * smear[i];
        // With delayFirst the delay holds the source minus the feedback and feeds the chain.
        // Otherwise the chain takes the source minus the delay, which holds the chain's scaled
        // output. Both ways the loop subtracts.
        fed[i] = delayFirst ? delayed[i] : source[i] - delayed[i];
    }

    extraChain.process (fed.data(), chained.data(), count);

    for (size_t i = 0; i < (size_t) count; ++i)
    {
        // Taken before the filters below overwrite chained, so they colour what is heard but not
        // what goes round.
        const float fedBack = chained[i] * extraFeedback;
        source[i] = delayFirst ? source[i] - fedBack : fedBack;
    }

    processBoth (extraHighPass, extraLowPass, chained.data(), count);

    for (int i = 0; i < count; ++i)
    {
        left[i] += chained[(size_t) i] * extraLevel;
        right[i] += chained[(size_t) i] * extraLevel;
    }

    extraDelay.write (source.data(), count);
}

void TankA::addDirectPath (const float* input, const Modulation& modulation, float* left, float* right, int count)
{
    Buffer direct;

    // smear has to belong to this same input, so processStretch fills it before it calls this.
    for (int i = 0; i < count; ++i)
        direct[(size_t) i] = input[i] + modulatedMix (directMix, modulation[3], i) * smear[(size_t) i];

    processBoth (directHighPass, directLowPass, direct.data(), count);

    for (int i = 0; i < count; ++i)
    {
        left[i] += direct[(size_t) i] * directLevel;
        right[i] += direct[(size_t) i] * directLevel;
    }
}

} // namespace corvel
