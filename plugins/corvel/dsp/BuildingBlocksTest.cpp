/*
 * Checks the signal processing classes against something simpler: plain loops that take a sample
 * at a time, responses worked out from formulas, or fixed numbers. The largest piece is a slow
 * feedback network that reads its settings from the quick one, so that both run with the same
 * values. Several tests cut the signal into blocks of uneven length, because state carried wrongly
 * from one block to the next shows only there. Noise comes from fixed seeds, which makes a failure
 * repeatable.
 */
#include "corvel/dsp/FeedbackNetwork.h"
#include "corvel/dsp/HalfBandFilter.h"
#include "corvel/dsp/Modulator.h"
#include "corvel/dsp/RateConverter.h"
#include "corvel/dsp/SteepFilter.h"
#include "corvel/dsp/TankB.h"
#include "testing/Signals.h"
#include <gtest/gtest.h>

using namespace corvel;

namespace
{
    // Values from -0.5 up to, but not including, 0.5. The same seed gives the same noise, and
    // different seeds keep two signals apart.
    std::vector<float> makeNoise (int count, int seed = 1)
    {
        juce::Random random (seed);
        std::vector<float> noise ((size_t) count);

        for (auto& x : noise)
            x = random.nextFloat() - 0.5f;

        return noise;
    }
}

// The quick network against a plain one that takes a sample at a time and is made of JUCE's delay lines and filters.
template <int lineCount>
class PlainNetwork
{
public:
    // Keeps a reference, so the network has to outlive this object, and its settings are read anew
    // for each sample.
    explicit PlainNetwork (FeedbackNetwork<lineCount>& n) : network (n)
    {
        for (auto& line : linear)
            line.prepare ({ 44100.0, 512, 1 });

        for (auto& line : thiran)
            line.prepare ({ 44100.0, 512, 1 });
    }

    // Gives the same stages to the reference and to the network under test. Setting only one of
    // them would make the two differ.
    void setChain (int line, int stages, int length)
    {
        chains[(size_t) line].assign ((size_t) stages, std::vector<float> ((size_t) length));
        network.lines[(size_t) line].chain.setStages (stages, length);
    }

    // One sample through the whole loop: read the delay lines, run the all-pass chains, damp,
    // decay, mix through the matrices and write back. The lines are read before they are written,
    // so a value written now comes back after the full delay.
    std::pair<float, float> process (float input, const Modulation& m, int i)
    {
        std::array<float, lineCount> u, v;
        const auto& c = network.damping;

        for (size_t k = 0; k < lineCount; ++k)
        {
            // A modulated line moves between its shortest and longest delay with the size of the
            // control, and rests halfway without one. Destination 2 then stretches the delay of
            // any line: a control of 0.1 at a depth of 0.5 makes it 5 % longer.
            const auto& line = network.lines[k];
            float t = ! line.modulated
                    ? line.length
                    : line.shortest + (line.longest - line.shortest) * (m[1] != nullptr ? std::abs (m[1][i]) : 0.5f);

            if (m[2] != nullptr)
                t += t * m[2][i] * network.timeDepth;

            // The feedback is subtracted from the input. Modulated lines interpolate linearly and
            // the others with Thiran's all-pass, so each kind of line is compared with its own
            // kind of interpolation.
            u[k] = input - (line.modulated ? linear[k].popSample (0, t) : thiran[k].popSample (0, t));

            // The control changes the size of the gain and leaves its sign alone: -0.3 with a
            // control of 0.1 becomes -0.4. The size stays between 0 and 0.9, below the 1 at which
            // a stage would no longer die away.
            const float g = m[3] == nullptr
                          ? line.chainGain
                          : std::copysign (std::min (0.9f, std::max (0.0f, std::abs (line.chainGain) + m[3][i])),
                                           line.chainGain);

            for (auto& stage : chains[k])
            {
                // One counter serves rings of every length, since each takes it modulo its own
                // size. The slot read here holds what was stored one stage length ago and is
                // overwritten at once.
                const size_t position = (size_t) time % stage.size();
                const float y = g * u[k] + stage[position];
                stage[position] = u[k] - g * y;
                u[k] = y;
            }

            v[k] = c.b0 * u[k] + s1[k];
            // Has to come before the next line, because it needs the s2 of the sample before.
            s1[k] = c.b1 * u[k] - c.a1 * v[k] + s2[k];
            s2[k] = c.b2 * u[k] - c.a2 * v[k];

            // The decay time is held between 0.2 and 40 seconds, which also keeps the division
            // below away from zero.
            const float seconds = m[5] == nullptr ? 0.0f
                                : juce::jlimit (0.2f, 40.0f, m[5][i] * network.decaySpan + network.decaySeconds);
            // The gain that makes the loop fall by 60 dB in the given time. A loop of 1200.5
            // samples and 0.3 seconds at 44.1 kHz give 10 to the power of -0.272, about 0.53 a
            // round.
            v[k] *= m[5] == nullptr ? line.decayGain
                                    : std::pow (10.0f, -3.0f * line.loopLength / (seconds * network.sampleRate));
        }

        // The matrices are applied in turn, each to the result of the one before. The sum needs a
        // separate array, as each output depends on the old value of every line.
        for (const auto& matrix : network.matrices)
        {
            std::array<float, lineCount> z {};

            for (size_t from = 0; from < lineCount; ++from)
                for (size_t to = 0; to < lineCount; ++to)
                    z[to] += matrix[from][to] * v[from];

            v = z;
        }

        std::pair<float, float> outputs;

        // The outputs are taken behind the all-pass chains but before damping, decay and mixing,
        // while the delay lines receive the fully processed values.
        for (size_t k = 0; k < lineCount; ++k)
        {
            if (network.lines[k].modulated)
                linear[k].pushSample (0, v[k]);
            else
                thiran[k].pushSample (0, v[k]);

            outputs.first += u[k] * network.lines[k].left;
            outputs.second += u[k] * network.lines[k].right;
        }

        ++time;
        return outputs;
    }

private:
    template <typename Interpolation>
    using Lines = std::array<juce::dsp::DelayLine<float, Interpolation>, lineCount>;

    // The greatest delay in samples that the reference's lines can hold. The longest line of the
    // test, 1200.5 samples, stays well below it even when it is modulated.
    static constexpr int longest = 4000;
    FeedbackNetwork<lineCount>& network;
    // The capacity goes through the constructor, so the elements are written out one by one, for
    // the four lines used here.
    Lines<juce::dsp::DelayLineInterpolationTypes::Linear> linear { Linear (longest), Linear (longest), Linear (longest),
                                                                   Linear (longest) };
    Lines<juce::dsp::DelayLineInterpolationTypes::Thiran> thiran { Thiran (longest), Thiran (longest), Thiran (longest),
                                                                   Thiran (longest) };
    using Linear = juce::dsp::DelayLine<float, juce::dsp::DelayLineInterpolationTypes::Linear>;
    using Thiran = juce::dsp::DelayLine<float, juce::dsp::DelayLineInterpolationTypes::Thiran>;
    // By line, then by stage; each innermost vector is the ring of one stage.
    std::array<std::vector<std::vector<float>>, lineCount> chains;
    // The state of the damping filter, for each line.
    std::array<float, lineCount> s1 {}, s2 {};
    int time = 0;
};

// Runs the quick network over the whole signal in uneven stretches, then the plain one sample by
// sample, once for each modulated destination and once without modulation. The quick run comes
// first, and the settings stay as they are until the comparison is done.
TEST (BuildingBlocks, NetworkEqualsItsPlainForm)
{
    constexpr int count = 6000;
    const auto input = makeNoise (count);
    auto control = makeNoise (count, 2);

    // The control now lies between 0 and 0.15. It is small enough that the decay time, 0.3 + 2 *
    // 0.15 = 0.6 seconds at most, stays inside its limits.
    for (auto& x : control)
        x = 0.3f * std::abs (x);

    // Which destination is modulated; 0 is none.
    for (const size_t destination : { 0, 1, 2, 3, 5 })
    {
        SCOPED_TRACE (destination);
        FeedbackNetwork<4> network;
        network.matrices = { FeedbackNetwork<4>::householder (4), FeedbackNetwork<4>::householder (4) };
        network.damping = juce::dsp::IIR::ArrayCoefficients<float>::makeHighShelf (44100.0, 5000.0f, 0.5f, 0.8f);
        network.timeDepth = 0.5f;
        network.decaySeconds = 0.3f;
        network.decaySpan = 2.0f;
        network.prepare (3000.0);

        PlainNetwork<4> plain (network);

        // Fractional lengths make the interpolation count, and the negative gain shows whether its
        // sign survives modulation. The stage lengths run from a single sample to 44.
        struct { float length; int stages, stageLength; float gain; } lines[] = {
            { 300.2f, 19, 9, -0.3f }, { 97.9f, 7, 31, 0.5f }, { 1200.5f, 12, 1, 0.2f }, { 40.0f, 3, 44, 0.4f } };

        for (int i = 0; i < 4; ++i)
        {
            auto& line = network.lines[(size_t) i];
            // The first two lines stay fixed and the last two are modulated, so both kinds of
            // interpolation run in the same network.
            line.modulated = i >= 2;
            network.setLength (line, lines[i].length, 0.2f);
            plain.setChain (i, lines[i].stages, lines[i].stageLength);
            network.setChainGain (line, lines[i].gain);
            // Only the delay line's own length is counted here, without its chain. The plain
            // network reads the same value, so the two agree on the decay.
            line.loopLength = lines[i].length;
            line.left = 0.1f * (float) i;
            line.right = 0.5f;
        }

        // Comes after the loop, when every line has the loop length on which its decay depends.
        network.setDecay (0.3f, 44100.0f);

        Modulation modulation {};

        if (destination != 0)
            modulation[destination] = control.data();

        std::vector<float> left (count), right (count);

        // The wanted lengths run 1, 8, 15 and so on up to 92, then 9, 16 and further, so the cuts
        // fall at ever different places.
        for (int done = 0, wanted = 1; done < count; wanted = wanted % 90 + 7)
        {
            // The network may grant fewer samples than wanted, so the loop advances by what it
            // returns. A result of 0 would keep the loop from ending, hence the assertion, which
            // leaves the test.
            const int n = network.beginStretch (skip (modulation, done), std::min (wanted, count - done));
            ASSERT_GT (n, 0);
            network.process (input.data() + done, skip (modulation, done), left.data() + done, right.data() + done, n);
            done += n;
        }

        for (int i = 0; i < count; ++i)
        {
            // The plain network gets the modulation from its start together with an index, whereas
            // the quick one got it moved on to each stretch.
            const auto [l, r] = plain.process (input[(size_t) i], modulation, i);
            ASSERT_NEAR (left[(size_t) i], l, 2.0e-5f) << i;
            ASSERT_NEAR (right[(size_t) i], r, 2.0e-5f) << i;
        }
    }
}

// The filter is compared with the same sections computed in double precision, one section after
// another over the whole signal. The tolerance covers the rounding of the single-precision path.
TEST (BuildingBlocks, SteepFilterIsExactInBlocksOfAnyLength)
{
    const auto design = juce::dsp::FilterDesign<float>::designIIRLowpassHighOrderChebyshev1Method (
        6917.0f, 44100.0, 0.015f, -0.5f, -100.0f);
    const auto input = makeNoise (8000);

    std::vector<double> exact (input.begin(), input.end());

    for (const auto* section : design)
    {
        const BiquadCoefficients c (*section);
        double s1 = 0.0, s2 = 0.0;

        for (auto& x : exact)
        {
            const double y = c.b0 * x + s1;
            // Takes the old s2, which the next line replaces.
            s1 = c.b1 * x - c.a1 * y + s2;
            s2 = c.b2 * x - c.a2 * y;
            x = y;
        }
    }

    // A single sample, an odd length, a power of two and the whole signal at once.
    for (const int blockLength : { 1, 5, 64, 8000 })
    {
        SteepFilter filter;
        filter.setSections (design);
        auto left = input, right = input;

        for (int i = 0; i < (int) left.size(); i += blockLength)
            filter.process (left.data() + i, right.data() + i, std::min (blockLength, (int) left.size() - i));

        for (size_t i = 0; i < left.size(); ++i)
            ASSERT_NEAR (left[i], exact[i], 1.0e-4) << blockLength << " " << i;

        // Both channels had the same input, so they have to agree exactly and not just within the
        // tolerance.
        EXPECT_EQ (left, right);
    }
}

// Each set of kernels has to equal a plain loop without any tolerance. That holds only while the
// kernels round in the same places, so reordering a sum or fusing a multiplication with an
// addition on one side alone can break it.
TEST (BuildingBlocks, EveryInstructionSetGivesTheBitsOfPlainCode)
{
    constexpr int count = 3000;
    // The first signal is longer than what is compared, because the all-pass kernels need their
    // input and output to go on for the margin.
    const auto input = makeNoise (count + AllpassStages::margin), other = makeNoise (count, 2);

    // Block lengths run 1, 14, 27 and so on, and stay below 213; the last block is cut to fit.
    const auto inBlocks = [] (auto&& process)
    {
        for (int done = 0, wanted = 1; done < count; done += wanted, wanted = wanted % 200 + 13)
            process (done, std::min (wanted, count - done));
    };

    // Lengths below, at and above a multiple of 16, the unit in which the stride grows.
    for (const int length : { 1, 4, 9, 16, 22, 36, 67, AllpassStages::longest })
    {
        constexpr int stageCount = 20;
        constexpr float gain = 0.4f;
        std::vector<float> plain (input.begin(), input.begin() + count);

        // Here each stage runs over the whole signal before the next one starts. As a stage
        // depends only on its own input, the order doesn't change the result.
        for (int stage = 0; stage < stageCount; ++stage)
        {
            std::vector<float> stored ((size_t) length);

            for (size_t i = 0; i < plain.size(); ++i)
            {
                float& s = stored[i % stored.size()];
                const float y = gain * plain[i] + s;
                s = plain[i] - gain * y;
                plain[i] = y;
            }
        }

        for (const auto& kernels : getAllKernels())
        {
            // The same rule as in AllpassChain::setStages, repeated because this test fills in the
            // stages by hand. A length of 36 gives 96.
            const int stride = 2 * ((length + 15) / 16 * 16);
            std::vector<float> memory ((size_t) (stageCount * stride)), output (input.size());
            AllpassStages stages { gain, length, stageCount, memory.data(), stride };
            inBlocks ([&] (int start, int n)
            {
                kernels.processStages (stages, input.data() + start, output.data() + start, n);
            });
            // Drops the margin, whose contents are not part of the result.
            output.resize (count);
            EXPECT_EQ (output, plain) << length << " samples, set " << &kernels - getAllKernels().data();
        }
    }

    for (int sectionCount = 2; sectionCount <= StereoSections::most; sectionCount += 2)
    {
        StereoSections sections;
        sections.count = sectionCount;
        std::vector<float> plain[] = { { input.begin(), input.begin() + count }, other };

        // Left and right alternate: with two sections, 0 and 2 belong to the left channel, 1 and 3
        // to the right. The slots past the count are filled too, but left out of the reference, so
        // a kernel that ran too many sections would be noticed.
        for (int i = 0; i < 2 * StereoSections::most; ++i)
        {
            const BiquadCoefficients c = juce::dsp::IIR::ArrayCoefficients<float>::makePeakFilter (
                44100.0, 300.0f * (float) (i + 1), 2.0f, 1.5f);
            sections.b0[i] = c.b0;
            sections.b1[i] = c.b1;
            sections.b2[i] = c.b2;
            sections.a1[i] = c.a1;
            sections.a2[i] = c.a2;

            if (i < 2 * sectionCount)
            {
                Filter filter { c };

                for (auto& x : plain[i % 2])
                    x = filter.process (x);
            }
        }

        for (const auto& kernels : getAllKernels())
        {
            auto left = input, right = other;
            // The sections are shared by the sets of kernels, so each has to start again from
            // silence.
            sections.state = {};
            inBlocks ([&] (int start, int n)
            {
                kernels.processSections (sections, left.data() + start, right.data() + start, n);
            });
            left.resize (count);
            EXPECT_EQ (left, plain[0]) << sectionCount << " sections, set " << &kernels - getAllKernels().data();
            EXPECT_EQ (right, plain[1]) << sectionCount << " sections, set " << &kernels - getAllKernels().data();
        }
    }
}

// First a step on the left and an impulse on the right, then a tone just above the pass band for a
// range of orders.
TEST (BuildingBlocks, HalfBandFilter)
{
    HalfBandFilter filter (8, false);
    std::vector<float> left (400, 1.0f), right (400, 0.0f);
    right[0] = 1.0f;
    filter.process (left.data(), right.data(), 400);

    // The first output for the impulse is half the product of four coefficients, about 0.0023. The
    // step on the left has to settle at 1, which is unity gain at frequency 0.
    EXPECT_FLOAT_EQ (right[0], 0.5f * 0.0358327888f * 0.272040129f * 0.572057188f * 0.827124774f);
    EXPECT_NEAR (left.back(), 1.0f, 1.0e-5f);

    // What is left of a tone a little above a quarter of the sample rate.
    struct { int order; bool steep; float left; } cases[] = {
        { 4, true, 0.02f },    { 4, false, 0.1f },    { 6, true, 0.002f },   { 6, false, 0.03f },
        { 8, true, 0.001f },   { 8, false, 0.01f },   { 10, true, 1.0e-4f }, { 10, false, 0.003f },
        { 12, true, 3.0e-6f }, { 12, false, 0.001f }, { 3, true, 0.6f },
    };

    for (const auto& c : cases)
    {
        auto tone = makeSine<float> (1.0, 4000, 0.265 * 44100.0);
        HalfBandFilter (c.order, c.steep).process (tone.data(), tone.data(), 4000);
        // The first 3000 samples are left out, to let the onset die away.
        const float peak = *std::max_element (tone.begin() + 3000, tone.end());
        EXPECT_LT (peak, c.left) << c.order << " " << c.steep;
        // The lower bound matters as well: a filter that gives silence, or one of another order,
        // should not pass just because little is left.
        EXPECT_GT (peak, c.left / 10.0f) << c.order << " " << c.steep;
    }
}

TEST (BuildingBlocks, SteepLowPasses)
{
    // Only the first design goes on falling beyond the edge of the stop band.
    struct { SteepDesign design; float stopBandDb, farDb, passBandDb = -0.5f, transition = 0.015f; } cases[] = {
        { SteepDesign::chebyshev1, -100.0f, -200.0f }, { SteepDesign::chebyshev1, -60.0f, -200.0f },
        { SteepDesign::chebyshev2, -100.0f, -110.0f }, { SteepDesign::chebyshev2, -60.0f, -60.0f },
        { SteepDesign::elliptic, -100.0f, -112.0f }, { SteepDesign::chebyshev1, -60.0f, -80.0f, -6.0f, 0.1f },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (testing::Message() << (int) c.design << " " << c.stopBandDb);
        const auto sections = makeSteepLowPass (c.design, 6917.0f, 44100.0, c.stopBandDb, c.passBandDb, c.transition);
        // Half the width of the transition, which lies evenly around 6917 Hz. A transition of
        // 0.015 gives 330.75 Hz, so the edges are at 6586.25 and 7247.75 Hz.
        const double toEdge = 0.5 * c.transition * 44100.0;

        for (const auto& [frequency, expected] : { std::pair { 6917.0 - toEdge, c.passBandDb },
                                                   { 6917.0 + toEdge, c.stopBandDb }, { 12000.0, c.farDb } })
        {
            // The sections are in series, so their magnitudes multiply.
            double gain = 1.0;

            for (const auto* section : sections)
                gain *= section->getMagnitudeForFrequency (frequency, 44100.0);

            // Gains below -200 dB are reported as -200, which is why that value stands for designs
            // that have fallen further still.
            EXPECT_NEAR (juce::Decibels::gainToDecibels (gain, -200.0), expected, 3.0) << frequency;
        }
    }
}

TEST (BuildingBlocks, ButterworthFiltersOfAnyOrder)
{
    // Orders 1 and 2 fit into one section, while 3 and 6 also go through processFurther.
    for (const int order : { 1, 2, 3, 6 })
    {
        for (const double frequency : { 500.0, 2000.0 })
        {
            auto highPass = makeHighPass (1000.0f, 44100.0, order), lowPass = makeLowPass (1000.0f, 44100.0, order);
            auto tone = makeSine<float> (1.0, 8000, frequency);
            processBoth (highPass, lowPass, tone.data(), 8000);

            const double pi = juce::MathConstants<double>::pi;
            // The bilinear transform bends the frequency axis, so the ratio is taken between
            // tangents. At 2000 Hz it is about 2.01 instead of 2.
            const double ratio = std::tan (pi * frequency / 44100.0) / std::tan (pi * 1000.0 / 44100.0);
            // The product of both Butterworth magnitudes, whose square roots multiply to a plain
            // sum. For order 1 at 2000 Hz this is 2.01 / (1 + 4.04), about 0.40.
            const double expected = std::pow (ratio, order) / (1.0 + std::pow (ratio, 2 * order));
            EXPECT_NEAR (*std::max_element (tone.begin() + 4000, tone.end()) / expected, 1.0, 0.01)
                << order << " " << frequency;
        }
    }
}

TEST (BuildingBlocks, RateConverterKeepsOffWhatWouldFoldBack)
{
    for (const auto& [highAttenuation, left] : { std::pair { true, 1.0e-4f }, { false, 1.0e-2f } })
    {
        RateConverter converter (false, highAttenuation);
        converter.prepare (44100.0, 3, 8000);
        auto tone = makeSine<float> (1.0, 8000, 7300.0);
        float* const block[] = { tone.data() };
        const int count = converter.decimate (block, 1, 8000);
        const auto* inner = converter.getInnerChannels()[0];
        // Looks at the second half of what decimate returned, when the filter has settled.
        const float peak = *std::max_element (inner + count / 2, inner + count);
        EXPECT_LT (peak, left);
        EXPECT_GT (peak, left / 10.0f);
    }
}

// Compares the digital gain with that of the analogue prototype at frequency 0, at the cutoff and
// at half the sample rate. The last is the hard one, as a plain bilinear design would fall to zero
// there.
TEST (BuildingBlocks, MatchedLowPassFollowsTheAnalogueOne)
{
    for (const double q : { 0.6, 1.8916, 3.0 })
    {
        for (const double cutoff : { 500.0, 3760.0, 9000.0 })
        {
            const auto c = makeMatchedLowPass (cutoff, 44100.0, q);

            for (const double frequency : { 0.0, cutoff, 22050.0 })
            {
                // This is the delay of one sample, so the coefficients multiply its rising powers
                // directly.
                const auto z = std::polar (1.0, -2.0 * juce::MathConstants<double>::pi * frequency / 44100.0);
                const double gain = std::abs (((double) c.b0 + (double) c.b1 * z + (double) c.b2 * z * z)
                                              / (1.0 + (double) c.a1 * z + (double) c.a2 * z * z));
                const double x = frequency / cutoff;
                // At the cutoff x is 1 and the gain equals q. For a cutoff of 9000 Hz and a q of
                // 3, half the sample rate gives about 0.2.
                const double analogue = 1.0 / std::sqrt (std::pow (1.0 - x * x, 2.0) + x * x / (q * q));
                EXPECT_NEAR (gain / analogue, 1.0, 0.03) << q << " " << cutoff << " " << frequency;
            }
        }
    }
}

// Waveforms lie between 0 and 1 with their centre at 0.5, and a cycle starts at -pi. A rising ramp
// has therefore covered a quarter of its way at -pi/2.
TEST (BuildingBlocks, Waveforms)
{
    // At -pi, -pi/2, 0 and pi/2.
    struct { Waveform waveform; float values[4]; } cases[] = {
        { Waveform::sine, { 0.5f, 0.0f, 0.5f, 1.0f } },
        { Waveform::triangle, { 0.5f, 0.0f, 0.5f, 1.0f } },
        { Waveform::fallingRamp, { 0.0f, 0.75f, 0.5f, 0.25f } },
        { Waveform::risingRamp, { 0.0f, 0.25f, 0.5f, 0.75f } },
        { Waveform::pulse, { 1.0f, 1.0f, 1.0f, 0.0f } },
        { Waveform::bentSine, { 0.5f, 0.0f, 0.5f, 1.0f } },
        { Waveform::bentTriangle, { 0.5f, 0.0f, 0.5f, 1.0f } },
        { Waveform::trapezoid, { 0.5f, 0.0f, 0.5f, 1.0f } },
    };

    for (auto& c : cases)
        for (int i = 0; i < 4; ++i)
            EXPECT_NEAR (waveformValue (c.waveform, (float) (i - 2) * juce::MathConstants<float>::halfPi),
                         c.values[i], 1.0e-4f) << (int) c.waveform << " " << i;

    // Close to a crossing the bent ones part from the plain ones.
    for (const auto& [waveform, value] : { std::pair { Waveform::sine, 0.5008f }, { Waveform::bentSine, 0.5643f },
                                           { Waveform::triangle, 0.5005f }, { Waveform::bentTriangle, 0.5294f },
                                           { Waveform::trapezoid, 0.508f }, { Waveform::square, 1.0f } })
        EXPECT_NEAR (waveformValue (waveform, 3.14f), value, 2.0e-4f) << (int) waveform;
}

// The pulse falls after its width as a fraction of the cycle: with 0.25 that is at -pi/2, about
// -1.571, so -1.6 is still high and -1.5 is low.
TEST (BuildingBlocks, VariedWaveforms)
{
    struct { Waveform waveform; float shape, pulseWidth, phase, value; } cases[] = {
        { Waveform::bentSine, 0.0f, 0.5f, 0.5f, 0.7537f },     { Waveform::bentSine, 0.5f, 0.5f, 0.5f, 0.9548f },
        { Waveform::bentTriangle, 0.0f, 0.5f, 0.5f, 0.6598f }, { Waveform::bentTriangle, 0.5f, 0.5f, 0.5f, 0.7651f },
        { Waveform::pulse, 1.0f, 0.25f, -1.6f, 1.0f },         { Waveform::pulse, 1.0f, 0.25f, -1.5f, 0.0f },
    };

    for (auto& c : cases)
        EXPECT_NEAR (waveformValue (c.waveform, c.phase, { c.shape, c.pulseWidth }), c.value, 1.0e-4f)
            << (int) c.waveform << " " << c.shape << " " << c.phase;
}

TEST (BuildingBlocks, TheSecondOscillatorIsAQuarterOfACycleAway)
{
    struct { Waveform waveform; float first, second; } cases[] = {
        { Waveform::sine, 0.5f, 0.0f },        { Waveform::triangle, 0.5f, 0.0f },
        { Waveform::risingRamp, 0.0f, 0.25f }, { Waveform::fallingRamp, 0.0f, 0.75f },
        { Waveform::pulse, 1.0f, 0.0f },       { Waveform::random, 0.0f, 0.0f },
    };

    for (auto& c : cases)
    {
        for (const float offset : { 0.0f, 0.5f })
        {
            // A new modulator for each case, so the pair read below is the first of a cycle. An
            // offset of 0.5 puts the second sine at its lowest point, while 0 makes both values
            // equal.
            Modulator modulator;
            modulator.prepare (1000.0);
            modulator.setParameters (1.0f, c.waveform, offset);
            const auto [first, second] = modulator.nextPair();
            EXPECT_NEAR (first, c.first, 1.0e-4f) << (int) c.waveform;
            EXPECT_NEAR (second, offset == 0.0f ? c.first : c.second, 1.0e-4f) << (int) c.waveform;
        }
    }
}

TEST (BuildingBlocks, RandomStepsHoldHalfACycleAndComeRoundAfter127)
{
    Modulator modulator;
    modulator.prepare (1000.0);
    modulator.setParameters (1.0f, Waveform::random);
    std::vector<float> steps;

    // Half a cycle at 1 Hz is about 500 samples, and one reading is kept every 501. The modulator
    // is advanced in the condition itself, so it also moves on for values that are not kept.
    for (int i = 1; i <= 129 * 501; ++i)
        if (const float value = modulator.next(); i % 501 == 500)
            steps.push_back (value);

    EXPECT_EQ (steps[0], 0.0f);
    EXPECT_NEAR (steps[1], 0.584117f, 1.0e-4f);
    EXPECT_NEAR (steps[2], 0.957782f, 1.0e-4f);
    // Readings 1 and 128 are 127 steps apart, so the sequence has come round to the same value.
    EXPECT_NEAR (steps[128], steps[1], 1.0e-4f);
}
