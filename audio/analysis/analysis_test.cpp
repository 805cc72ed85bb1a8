/*
 * Checks the analysis classes against signals whose right answer is known beforehand. Ramps show
 * where blocks are cut and what each hook receives, while tones of a given period go through the
 * spectrum analyser and the pitch tracker. The tones pass as bare pointers, so their length must
 * suit the block size of the class that reads them.
 */
#include "audio/analysis/pitch_tracker.h"
#include "audio/analysis/spectrum_analyser.h"
#include "foundation/random.h"
#include "foundation/text/exception.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace {

constexpr double Tau = 2 * std::numbers::pi;

// The wave takes the number of periods so far.
std::vector<float> MakeTone(double period, auto wave)
{
    // As long as the blocks of both analysers: FindPeriod reads 8192 samples from the pointer,
    // whatever the vector holds.
    std::vector<float> tone(8192);
    for (size_t i = 0; i < tone.size(); ++i)
        tone[i] = float(wave(0.3 + double(i) / period));
    return tone;
}

double Sine(double t)
{
    return std::sin(Tau * t);
}

TEST(AnalysisWindow, HasTheKnownValues)
{
    using enum ZAnalysisWindowType;
    const struct {
        ZAnalysisWindowType type;
        float edge, quarter;
    } cases[]
        = {{Rectangle, 1, 1}, {Hamming, 0.07672, 0.53836}, {Hann, 0, 0.5}, {Blackman, 0, 0.34}, {Sine, 0, 0.70711},
            {Sinc, 0, 0.63662}, {Bartlett, 0, 0.5}, {Gaussian, 0.04394, 0.45783}, {Kaiser, 0.00091, 0.32258}};
    // Five values stand at -1, -0.5, 0, 0.5 and 1, so edge and quarter describe the whole window.
    // For Hamming the edge is 0.53836 - 0.46164 = 0.07672, and at the quarter the cosine is 0.
    ZAnalysisWindow window;
    for (const auto& [type, edge, quarter] : cases) {
        SCOPED_TRACE(int(type));
        window.Set(5, type);
        const float expected[] = {edge, quarter, 1, quarter, edge};
        for (int i = 0; i < 5; ++i)
            EXPECT_NEAR(window.GetValues()[i], expected[i], 1e-5);
    }
    // A single value stands in the middle, where the weight is 1, though Hann is 0 at its edges.
    window.Set(1, Hann);
    EXPECT_EQ(window.GetSum(), 1);
    EXPECT_THROW(window.Set(5, ZAnalysisWindowType(9)), ZException);
}

// Checks the order of the hooks and that each sees what the one before left. The ramp rises by 1,
// so block[2] is the first value plus 2, before its weight. The block is then filled with 2, and
// the first value of the spectrum, the sum of 8 samples, must be 16.
struct Recorder : ZBlockAnalyser {
    explicit Recorder(double overlapRatio)
        : ZBlockAnalyser(8, overlapRatio)
    {
    }
    void OnBlock(std::span<const float> block) override { firstValues.push_back(block[0]); }
    void OnWindowedBlock(std::span<float> block) override
    {
        EXPECT_FLOAT_EQ(block[2], (firstValues.back() + 2) * GetWindow().GetValues()[2]);
        std::ranges::fill(block, 2.0f);
    }
    void OnSpectrum(std::span<float> spectrum) override { EXPECT_FLOAT_EQ(spectrum[0], 16); }

    std::vector<float> firstValues;
};

TEST(BlockAnalyser, CutsOverlappingBlocksHoweverItIsFed)
{
    const float ramp[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
    // Half of 8 repeats 4 samples, so blocks start at 1, 5 and 9. A ratio of 1 is capped at 7
    // repeated samples, which moves each block on by one.
    const std::pair<double, std::vector<float>> cases[]
        = {{0, {1, 9}}, {0.5, {1, 5, 9}}, {1, {1, 2, 3, 4, 5, 6, 7, 8, 9}}};
    for (const auto& [overlapRatio, expected] : cases) {
        for (int32_t split : {0, 3, 8, 11}) {
            Recorder recorder(overlapRatio);
            // Five samples complete no block; if Clear left them waiting, the first block would
            // begin with them and end too early.
            recorder.AddSamples(ramp, 5);
            recorder.Clear();
            recorder.AddSamples(ramp, split);
            recorder.AddSamples(ramp + split, 16 - split);
            EXPECT_EQ(recorder.firstValues, expected);
        }
    }
}

TEST(LogFrequencyGrid, StepsByEqualRatios)
{
    ZLogFrequencyGrid grid;
    grid.Set(3, 10, 1000);
    // Within 1e-10 of the old end, so the grid stays as it was and its first value is still
    // exactly 10.
    grid.Set(3, 10 + 5e-11, 1000);
    EXPECT_EQ(grid.GetValues()[0], 10);
    EXPECT_DOUBLE_EQ(grid.GetValues()[1], 100);
    EXPECT_DOUBLE_EQ(grid.GetValues()[2], 1000);
    EXPECT_DOUBLE_EQ(grid.GetPointsPerDecade(), 1.5);
}

TEST(SpectrumAnalyser, ShowsASineAtItsFrequencyAndLevel)
{
    // A bin is 32000 / 8192 = 3.90625 Hz wide, so these tones fall exactly on bins 32, 256 and
    // 3840 and lose no level between two bins.
    for (double frequency : {125.0, 1000.0, 15000.0}) {
        SCOPED_TRACE(frequency);
        ZSpectrumAnalyser analyser(32000, {.lowestLevel = -100});
        analyser.AddSamples(MakeTone(32000 / frequency, [](double t) { return 0.1 * Sine(t); }).data(), 8192);
        const std::span<const float> levels = analyser.GetLevels();
        const auto top = std::ranges::max_element(levels);
        // An amplitude of 0.1 is -20 dB, which is 80 of the 100 dB above the lowest level.
        EXPECT_NEAR(*top, 0.8, 0.001);
        EXPECT_NEAR(analyser.GetFrequencies()[top - levels.begin()] / frequency, 1, 0.025);
        EXPECT_LT(levels.front(), 0.05);
        // The grid ends at 20 kHz, above half the rate of 32 kHz, where no bins are left to show.
        EXPECT_EQ(levels.back(), 0);
    }
}

TEST(PitchTracker, FindsTonesFrom50HzTo4kHzWithinAFewCents)
{
    ZPitchTracker tracker;
    ZRandomState random(1);
    const std::pair<const char*, std::function<double(double)>> waves[] = {
        {"sine", Sine},
        {"saw", [](double t) { return 1 - 2 * (t - std::floor(t)); }},
        {"quiet sine with an offset", [](double t) { return 0.2 + 0.01 * Sine(t); }},
        {"no fundamental", [](double t) { return Sine(2 * t) + Sine(3 * t); }},
    };
    for (const auto& [name, wave] : waves) {
        for (double rate : {44100.0, 48000.0, 96000.0}) {
            for (int step = 0; step <= 150; ++step) {
                // Equal ratios from 50 Hz to 50 * 80 = 4000 Hz.
                const double frequency = 50 * std::pow(80, step / 150.0);
                const auto period = tracker.FindPeriod(MakeTone(rate / frequency, wave).data());
                ASSERT_TRUE(period) << name << ", " << frequency << " Hz at " << rate;
                EXPECT_NEAR(1200 * std::log2(rate / *period / frequency), 0, rate > 48000 ? 4 : 2)
                    << name << ", " << frequency << " Hz at " << rate;
            }
        }
    }
    const auto noisy = [&](double t) { return Sine(t) + 0.5 * (random.NextFraction() - 0.5); };
    EXPECT_NEAR(tracker.FindPeriod(MakeTone(218.2, noisy).data()).value_or(0), 218.2, 0.3);
}

TEST(PitchTracker, FindsNothingInSilenceAndNoise)
{
    ZPitchTracker tracker;
    ZRandomState random(1);
    EXPECT_FALSE(tracker.FindPeriod(MakeTone(1, [](double) { return 0; }).data()));
    // A constant is silence as well: once its offset is taken away, only rounding errors remain.
    EXPECT_FALSE(tracker.FindPeriod(MakeTone(1, [](double) { return 0.7; }).data()));
    EXPECT_FALSE(tracker.FindPeriod(MakeTone(1, [&](double) { return random.NextFraction() - 0.5; }).data()));
}

} // namespace
