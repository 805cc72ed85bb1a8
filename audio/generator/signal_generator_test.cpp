/*
 * Tests the sound side of the signal generator against waves computed independently, mostly from
 * closed formulas. Rendering is checked one setting at a time, then the wavetable, which follows
 * the settings after Apply and not when a field is merely changed. Further tests cover the
 * oscillators that read this table, the conversion of a cycle into harmonics, the random harmonics
 * made from settings and a seed, and the analysis that finds pitch and harmonics in a sample.
 * Positions and phases are counted in cycles, so 1 is a full turn.
 */
#include "audio/generator/signal_generator.h"
#include "audio/generator/oscillator_block.h"
#include "audio/generator/render.h"
#include "foundation/random.h"
#include "foundation/text/exception.h"
#include <algorithm>
#include <cmath>
#include <complex>
#include <gtest/gtest.h>
#include <numbers>
#include <set>

namespace {

// Positions written out in the tests, such as 2730 and 8191, are worked out for 8192 entries.
constexpr int32_t Size = ZWavetable::Size;
using Wave = std::array<float, Size>;
using Formula = std::function<double(double)>;

// Takes cycles, not radians: Sine(0.25) is 1.
double Sine(double t)
{
    return std::sin(2 * std::numbers::pi * t);
}

// Computes the wave straight from the current settings, so a test can change a field and look at
// the result without Apply.
Wave Render(const ZSignalGenerator& generator)
{
    Wave wave;
    generator.RenderShape(wave);
    return wave;
}

// The formula gets the position in the cycle, from 0 up to but not including 1. A failed ASSERT
// leaves this helper at the first wrong entry, but the calling test goes on.
void ExpectWave(const float* wave, const Formula& formula, double tolerance = 1e-4)
{
    for (int32_t i = 0; i < Size; ++i)
        ASSERT_NEAR(wave[i], formula(double(i) / Size), tolerance) << "at " << i;
}

// Here the formula gets the frame index, not a fraction of the cycle as in ExpectWave. The sample
// keeps its default rate.
ZAudioSample MakeSample(int32_t frameCount, const Formula& valueAtFrame)
{
    ZAudioSample sample(1, frameCount);
    for (int32_t i = 0; i < frameCount; ++i)
        sample.GetChannel(0)[i] = float(valueAtFrame(i));
    return sample;
}

TEST(Shapes, AllDifferAndFillTheirRange)
{
    // Shared by both loops, so a step shape may not repeat a signal shape either.
    std::set<std::vector<float>> seen;
    for (int32_t shape = 0; shape < ZSignalShapeCount; ++shape) {
        const ZConstCycle cycle = GetSignalShape(ZSignalShape(shape));
        const auto [lowest, highest] = std::ranges::minmax(cycle);
        // The peak may lie on either side of zero, but has to be exactly 1.
        EXPECT_EQ(std::max(-lowest, highest), 1) << shape;
        EXPECT_TRUE(seen.emplace(cycle.begin(), cycle.end()).second) << shape;
    }
    for (int32_t type = 0; type < ZStepShape::TypeCount; ++type) {
        const auto& values = GetStepShape(type).values;
        // The comparison serves as a number: type 0 is flat, so its lowest value is 1, while the
        // other types start from or fall to 0.
        EXPECT_NEAR(std::ranges::min(values), type == 0, 1e-4) << type;
        EXPECT_EQ(std::ranges::max(values), 1) << type;
        EXPECT_TRUE(seen.emplace(values.begin(), values.end()).second) << type;
    }
}

TEST(Steps, RiseFromZeroOrFromTheLowestLevel)
{
    // Three steps over 8192 entries are 2730.67 entries long, so the second begins at 2730 and the
    // third at 5461. Type 0 holds its level, type 1 rises to it and type 2 falls from it.
    ZStepData steps{.count = 3, .types = {0, 1, 2}};
    const ZShapeSettings settings{.stepValues = {0.5, 1, -0.5}};
    Wave wave;
    RenderSteps(steps, settings, wave);
    EXPECT_EQ(wave[2729], 0.5);
    EXPECT_EQ(wave[2730], -1);
    EXPECT_EQ(wave[5460], 1);
    EXPECT_EQ(wave[5461], -0.5);
    EXPECT_EQ(wave[8191], -1);
    // The ramps now meet 0 instead of -1. The last argument scales the levels: 1 becomes 0.5 and
    // -0.5 becomes -0.25.
    steps.baseLowest = false;
    RenderSteps(steps, settings, wave, 0.5);
    EXPECT_EQ(wave[2730], 0);
    EXPECT_EQ(wave[5460], 0.5);
    EXPECT_EQ(wave[5461], -0.25);
}

TEST(SignalGenerator, EachSettingShapesTheWave)
{
    using G = ZSignalGenerator;
    // The arcsine straightens the sine: at t = 0.125 the sine is 0.707 and the result 0.5.
    const auto triangle = [](double t) { return std::asin(Sine(t)) * 2 / std::numbers::pi; };
    const auto postProcess
        = [](G& g) { g.settings.postEnable = true, g.settings.postScale = 1.5, g.settings.postAdd = 0.25; };
    // Shape 4.75 blends a quarter of shape 4 with three quarters of shape 5: where the sine is
    // 0.5, the result is 0.5 * (0.75 + 0.125) = 0.4375. The smoothness formula is the effect on a
    // sine of averaging over 577 of the 8192 entries, squared for two passes, which leaves about
    // 0.984 of its height.
    const struct {
        const char* name;
        void (*change)(G&);
        Formula expected;
    } cases[] = {
        {"default", [](G&) {}, Sine},
        {"invert", [](G& g) { g.invert = true; }, [](double t) { return -Sine(t); }},
        {"morph", [](G& g) { g.settings.shape = 4.75; },
            [](double t) { return Sine(t) * (0.75 + 0.25 * std::abs(Sine(t))); }},
        {"custom shape", [](G& g) { g.settings.envelopeDepth = 0.5; },
            [&](double t) { return (Sine(t) + triangle(t)) / 2; }},
        {"steps", [](G& g) { g.settings.stepDepth = 0.25; },
            [](double t) { return 0.75 * Sine(t) + (int(8 * t) % 2 ? -0.25 : 0.25); }},
        {"smoothness", [](G& g) { g.settings.smoothness = 0.75; },
            [](double t) { return Sine(t) * std::pow(Sine(577 / 16384.0) / (577 * Sine(1 / 16384.0)), 2); }},
        {"custom sample",
            [](G& g) {
                // The 300 frames hold two periods, hence 2 * t in the formula. The height of 4 has
                // to be scaled down to 1, as cutting it off would not leave a sine.
                g.SetCustomSample(MakeSample(300, [](double i) { return 4 * Sine(i / 150 + 0.25); }));
                g.settings.sampleDepth = 0.5;
            },
            [](double t) { return (Sine(t) + Sine(2 * t + 0.25)) / 2; }},
        {"phase", [](G& g) { g.settings.phase = 0.1; }, [](double t) { return Sine(t - 0.1); }},
        {"halve", [](G& g) { g.settings.halve = 1; }, [](double t) { return t < 0.5 ? Sine(2 * t) : 0; }},
        {"halve back", [](G& g) { g.settings.halve = -1; }, [](double t) { return t > 0.5 ? Sine(2 * t) : 0; }},
        {"harmonics",
            [](G& g) {
                g.shapeData.fundamental = 0.5;
                // Index 1 is the third harmonic. A negative level turns it upside down, and its
                // phase is in cycles.
                g.settings.harmonicLevels[1] = -0.25;
                g.settings.harmonicPhases[1] = 0.1;
            },
            [](double t) { return 0.5 * Sine(t) - 0.25 * Sine(3 * t + 0.1); }},
        {"fresh curves", [](G& g) { g.shapeData.transformEnable = g.shapeData.amplitudeTransformEnable = true; }, Sine},
        {"transform", [](G& g) { g.shapeData.transformEnable = true, g.shapeData.transform.ResetToTwoPoints(0, 0.5); },
            [](double t) { return Sine(t / 2); }},
        {"amplitude",
            [](G& g) {
                g.shapeData.amplitudeTransformEnable = true;
                // The curve falls from 1 to 0.5 while the input goes from -1 to 1, and its height
                // is mapped back to that range: -1 becomes 1 and 1 becomes 0.
                g.shapeData.amplitudeTransform.ResetToTwoPoints(1, 0.5);
            },
            [](double t) { return 0.5 - 0.5 * Sine(t); }},
        {"normalize", [](G& g) { g.normalize = true, g.shapeData.fundamental = 0.1; }, Sine},
        {"constant", [](G& g) { g.normalize = true, g.settings.stepDepth = 1, g.shapeData.steps.count = 1; },
            [](double) { return 1; }},
        {"harmonics mode",
            [](G& g) {
                g.mode = ZGeneratorMode::Harmonics;
                // Cuts off the fourth level, so its 1 must not be heard in the result.
                g.harmonicCount = 3;
                g.harmonics.tables = {.levels = {0.5, 0, 0.25, 1}, .phases = {0, 0, 0.3}};
            },
            [](double t) { return 0.5 * Sine(t) + 0.25 * Sine(3 * t + 0.3); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        G generator;
        // Scaling to full height would hide changes of level, so it is off before the change runs;
        // the cases that test it turn it on again.
        generator.normalize = false;
        c.change(generator);
        ExpectWave(Render(generator).data(), c.expected);
    }

    // At the sine's peak, 1.5 + 0.25 = 1.75 is cut to 1. With wrapping it comes back in from
    // below, as 1.75 - 2 = -0.25.
    G generator;
    postProcess(generator);
    ExpectWave(Render(generator).data(), [](double t) { return std::clamp(1.5 * Sine(t) + 0.25, -1.0, 1.0); });
    generator.settings.postWrap = true;
    ExpectWave(Render(generator).data(), [](double t) { return std::remainder(1.5 * Sine(t) + 0.25, 2); });
    EXPECT_THROW(generator.SetCustomSample({}), ZException);
}

TEST(SignalGenerator, ACustomSampleOfAnyLengthFillsTheWholeCycle)
{
    // Lengths around 8192 and far from it, down to a single frame, must leave no gap at the ends
    // of the cycle. The level of 0.5 is not raised to 1.
    for (int32_t frameCount : {1, 2, 3, 600, 8191, 8192, 8193, 100003}) {
        SCOPED_TRACE(frameCount);
        ZShapeData data;
        data.SetCustomSample(MakeSample(frameCount, [](double) { return 0.5; }));
        ExpectWave(data.customCycle.data(), [](double) { return 0.5; });
    }
}

TEST(SignalGenerator, SkewsLikeTheOscillators)
{
    const std::pair<double ZShapeSettings::*, ZOscillatorType> cases[] = {
        {&ZShapeSettings::skew, ZOscillatorType::PhaseKnee}, {&ZShapeSettings::fullSkew, ZOscillatorType::PhasePower}};
    for (const auto& [setting, type] : cases) {
        for (double amount : {-1.0, -0.3, 0.6}) {
            ZSignalGenerator generator;
            generator.normalize = false;
            // The expected wave is one pass of an oscillator over the table, which still holds the
            // plain sine. The setting's range of -1 to 1 becomes a parameter from 0 to 1: -0.3
            // gives 0.35.
            Wave expected;
            RenderOscillatorBlock(
                generator.GetWavetable(), type, expected.data(), 0, 1.0 / Size, (1 + amount) / 2, 0, Size, false);
            generator.settings.*setting = amount;
            // Multiplying t by Size gives back the exact index, since Size is a power of two.
            ExpectWave(Render(generator).data(), [&](double t) { return expected[size_t(t * Size)]; }, 1e-3);
        }
    }
}

TEST(OscillatorBlock, MovesPhaseAndParameter)
{
    const ZSignalGenerator generator;
    for (int32_t count : {1, 1024, 1025}) {
        for (ZOscillatorType type : {ZOscillatorType::Plain, ZOscillatorType::PhaseOffset}) {
            std::vector<float> out(count);
            // The odd counts pass true as the last argument and 1024 passes false; the expected
            // values are the same.
            const double next = RenderOscillatorBlock(
                generator.GetWavetable(), type, out.data(), 0.1, 0.0003, -0.25, 0.002, count, count % 2);
            EXPECT_NEAR(next, 0.1 + 0.0003 * count, 1e-6);
            for (int32_t i = 0; i < count; ++i) {
                // The parameter moves past both of its limits in the longer runs: it stays at 0 up
                // to entry 125 and reaches 1 at entry 625.
                const double offset = type == ZOscillatorType::Plain ? 0 : std::clamp(-0.25 + 0.002 * i, 0.0, 1.0);
                ASSERT_NEAR(out[i], Sine(0.1 + 0.0003 * i + offset), 1e-4) << i;
            }
        }
    }
}

TEST(SignalGenerator, TheWavetableFollowsWhatIsApplied)
{
    ZSignalGenerator generator;
    // Fetched once and read after each rebuild, so the table has to stay at the same place in
    // memory.
    const float* entries = generator.GetWavetable().Entries();
    int changes = 0, requests = 0;
    generator.OnWaveChange.AddHandler(&generator, [&] { ++changes; });
    generator.settings.shape = double(ZSignalShape::Rectangle);
    // A changed field alone does not count: without Apply there is nothing to rebuild and the
    // table keeps the sine.
    generator.RebuildWave();
    ExpectWave(entries, Sine);
    generator.Apply();
    ZEventQueue::Run();
    EXPECT_EQ(changes, 1);
    // The guard entries continue the cycle: the one before it repeats the last value, -1, and the
    // two after it the first, 1.
    EXPECT_EQ(
        (std::array{entries[-1], entries[0], entries[Size], entries[Size + 1]}), (std::array{-1.f, 1.f, 1.f, 1.f}));
    // The guards now repeat the nearest end instead, 1 before the cycle and -1 after it, so that
    // reading past an end does not blend across the jump.
    generator.interpolate10 = false;
    generator.Apply();
    EXPECT_EQ((std::array{entries[-1], entries[Size], entries[Size + 1]}), (std::array{1.f, -1.f, -1.f}));

    // With a host the rebuild is the host's.
    generator.OnRebuildRequest.AddHandler(&generator, [&] { ++requests; });
    generator.invert = true;
    generator.Apply();
    // A second Apply before the rebuild must not ask again. The table still starts with 1,
    // although the inverted wave would start with -1.
    generator.Apply();
    ZEventQueue::Run();
    EXPECT_EQ(requests, 1);
    EXPECT_EQ(entries[0], 1);
}

TEST(SignalGenerator, ACycleKeepsItsSpectrumAsHarmonics)
{
    // By the definition, not by the transform that the generator uses.
    const auto getBin = [](const float* wave, int32_t harmonic) {
        std::complex<double> sum, turn = 1;
        // Each entry is multiplied by a turning unit vector, so what belongs to the given harmonic
        // adds up and the rest cancels out.
        const auto step = std::polar(1.0, -2 * std::numbers::pi * harmonic / Size);
        for (int32_t i = 0; i < Size; ++i, turn *= step)
            sum += double(wave[i]) * turn;
        return sum;
    };
    for (int32_t shape = 0; shape < ZSignalShapeCount; ++shape) {
        SCOPED_TRACE(shape);
        ZSignalGenerator generator;
        generator.settings.shape = shape;
        // The phase and the inversion of odd shapes make sure that phases and signs are tested
        // along with levels.
        generator.settings.phase = 0.13;
        generator.invert = shape % 2;
        generator.harmonicCount = 256;
        const Wave before = Render(generator);
        generator.ConvertToHarmonics();
        EXPECT_EQ(generator.mode, ZGeneratorMode::Harmonics);
        const auto& levels = generator.harmonics.tables.levels;
        // The strongest harmonic has a level of exactly 1, and index 0 is harmonic 1. If none is
        // found, the result is 257 and the assertion below stops the test.
        const auto strongest = int32_t(std::ranges::find(levels, 1.0f) - levels.begin()) + 1;
        ASSERT_LE(strongest, 256);

        const float* after = generator.GetWavetable().Entries();
        // The conversion may change the overall height, so both spectra are divided by the size of
        // the same bin. The complex difference then compares levels and phases at once.
        const double scaleBefore = std::abs(getBin(before.data(), strongest));
        const double scaleAfter = std::abs(getBin(after, strongest));
        for (int32_t harmonic : {1, 2, 3, 4, 5, 7, 12, 13, 31, 100, 255, 256})
            EXPECT_LT(
                std::abs(getBin(before.data(), harmonic) / scaleBefore - getBin(after, harmonic) / scaleAfter), 1e-4)
                << harmonic;
    }
}

TEST(HarmonicsGenerator, KnobsChangeLevelsButOnlyTheSeedTheStructure)
{
    // Settings are taken by value, so one call's tables do not reach the next.
    const auto generate = [](ZHarmonicSettings settings, int64_t seed = 7, const ZHarmonicTables* analysed = nullptr) {
        settings.Generate(seed, analysed);
        return settings.tables;
    };
    const auto countPresent
        = [](const ZHarmonicTables& tables) { return 256 - std::ranges::count(tables.levels, 0.0f); };
    const ZHarmonicTables plain = generate({});
    EXPECT_EQ(generate({}), plain);
    EXPECT_NE(generate({}, 8).phases, plain.phases);
    EXPECT_EQ(std::ranges::max(plain.levels), 1);
    EXPECT_NEAR(countPresent(plain), 128, 30);
    EXPECT_EQ(countPresent(generate({.fullness = 0})), 1);
    EXPECT_EQ(countPresent(generate({.harmonicity = 1, .fullness = 1})), 28);
    EXPECT_EQ(countPresent(generate({.noise = 0.1})), 256);
    EXPECT_EQ(generate({.slope = 1}).levels[0], 0.75);
    // Fullness 0 leaves a single harmonic, and harmonize then sets the third to 0.6 / 3 = 0.2.
    EXPECT_FLOAT_EQ(generate({.fullness = 0, .harmonize = 0.6}).levels[2], 0.2f);

    const ZHarmonicTables sharp = generate({.sharpen = -1}), compressed = generate({.compress = 0.5});
    const ZHarmonicTables clean = generate({.clean = 0.1}), bright = generate({.slope = 0});
    EXPECT_EQ(bright.phases, plain.phases);
    // For a plain level of 0.25, sharpening by -1 gives 0.0625 and compressing by 0.5 about 0.47.
    // The slope changes how strong harmonics are, but not which ones are present.
    for (size_t i = 0; i < 256; ++i) {
        const float level = plain.levels[i];
        EXPECT_NEAR(sharp.levels[i], level * level, 1e-6);
        EXPECT_NEAR(compressed.levels[i], std::pow(level, 0.55), 1e-6);
        EXPECT_EQ(clean.levels[i], level < 0.1 ? 0 : level);
        EXPECT_EQ(bright.levels[i] > 0, level > 0);
    }

    // Analysed tables replace the generated ones at the default sampleRatio and have no influence
    // at 0.
    const ZHarmonicTables analysed{.levels = {0.5, 1}, .phases = {0.25}};
    EXPECT_EQ(generate({}, 7, &analysed).levels, analysed.levels);
    EXPECT_FLOAT_EQ(generate({}, 7, &analysed).phases[0], 0.25);
    EXPECT_EQ(generate({.sampleRatio = 0}, 7, &analysed), plain);
}

TEST(HarmonicsGenerator, RandomizesALittleOrAltogether)
{
    ZSignalGenerator generator;
    // A drawn seed is expected to be 0 or more, so -1 shows whether one was drawn. In Normal mode
    // neither call may touch it.
    generator.seed = -1;
    generator.AfterRandomPreset();
    generator.RandomizeHarmonicsSettings(0.1);
    EXPECT_EQ(generator.seed, -1);
    EXPECT_NE(generator.harmonics.slope, -0.5);
    EXPECT_NEAR(generator.harmonics.slope, -0.5, 0.1);
    EXPECT_LE(generator.harmonics.sampleRatio, 1);

    generator.mode = ZGeneratorMode::Harmonics;
    generator.AfterRandomPreset();
    EXPECT_GE(generator.seed, 0);
    EXPECT_NE(generator.harmonics.tables, ZHarmonicSettings().tables);
    EXPECT_TRUE(std::ranges::equal(Render(generator), std::span(generator.GetWavetable().Entries(), Size)));
}

TEST(HarmonicsGenerator, NoRandomTimbreIsSilent)
{
    ZRandomState random(1);
    for (int round = 0; round < 300; ++round) {
        ZHarmonicSettings settings;
        settings.Randomize(random);
        settings.Generate(round, nullptr);
        // A tone with nothing among its lowest 32 harmonics would count as silent here.
        ASSERT_GT(std::ranges::max(std::span(settings.tables.levels).first(32)), 0) << round;
        ASSERT_LE(std::ranges::max(settings.tables.levels), 1) << round;
    }
}

TEST(SampleAnalysis, FindsTheHarmonicsOfAToneAtAnyPosition)
{
    ZSampleAnalysis analysis;
    for (int32_t frameCount : {8192, 30000}) {
        // At the default rate of 48000 a period is about 217.7 frames, not a whole number. 8192
        // frames are the shortest sample accepted, as the end of this test shows.
        analysis.sample = MakeSample(frameCount, [](double i) {
            const double t = i * 220.5 / 48000;
            return 0.4 * Sine(t) + 0.2 * Sine(2 * t + 0.3) + 0.1 * Sine(5 * t);
        });
        for (int32_t mode = 0; mode < 3; ++mode) {
            for (double position : {0.0, 0.2, 1.0}) {
                SCOPED_TRACE(testing::Message() << frameCount << " frames, mode " << mode << " at " << position);
                analysis.detectionMode = ZDetectionMode(mode);
                analysis.position = position;
                analysis.averaging = mode == 1 ? 256 : 1;
                analysis.Analyse();
                ASSERT_TRUE(analysis.isAvailable);
                EXPECT_EQ(analysis.message, "Sample was analyzed successfully. Frequency: 220.5 Hz.");
                EXPECT_EQ(analysis.period.GetFrameCount(), Size);
                // The levels 0.4, 0.2 and 0.1 come out relative to the strongest: 1, 0.5 and 0.25.
                const ZHarmonicTables::Table expected = {1, 0.5, 0, 0, 0.25};
                for (size_t i = 0; i < expected.size(); ++i)
                    ASSERT_NEAR(analysis.harmonics.levels[i], expected[i], 2e-3) << i;
                const auto& phases = analysis.harmonics.phases;
                // Where the found period starts is open. A shift by d adds d to the first phase
                // and 2 * d to the second, so this difference stays at 0.3; the remainder drops
                // whole turns.
                EXPECT_NEAR(std::remainder(phases[1] - 2 * phases[0], 1.0), 0.3, 2e-3);
            }
        }
    }
    for (const auto& [frameCount, message] : {std::pair(8191, "Sample was not loaded or is too short."),
             {8192, "No pitch was found at this position of the sample."}}) {
        // Set beforehand to prove that a failed analysis clears it.
        analysis.isAvailable = true;
        analysis.sample = ZAudioSample(1, frameCount);
        analysis.Analyse();
        EXPECT_FALSE(analysis.isAvailable);
        EXPECT_EQ(analysis.message, message);
    }
}

TEST(SampleAnalysis, FindsLowAndHighSawsAtAnyRateWithinAFewCents)
{
    for (double rate : {44100, 96000, 192000, 384000}) {
        for (double frequency : {50, 1610, 2320, 2785, 4000}) {
            ZSampleAnalysis analysis;
            // A saw from -1 to 1 whose period is rate / frequency frames: about 11 for 4000 Hz at
            // 44100, but 7680 for 50 Hz at 384000, where the sample holds just over five periods.
            analysis.sample = MakeSample(40000, [=](double i) { return std::remainder(2 * i * frequency / rate, 2); });
            analysis.sample.SetRate(rate);
            analysis.Analyse();
            SCOPED_TRACE(testing::Message() << frequency << " Hz at " << rate);
            ASSERT_TRUE(analysis.isAvailable);
            // The period is stored as Size frames, so its rate divided by Size is the frequency
            // found. Three cents are about 0.17%.
            EXPECT_NEAR(1200 * std::log2(analysis.period.GetRate() / Size / frequency), 0, 3);
        }
    }
}

TEST(SampleAnalysis, ByPitchFollowsAVibrato)
{
    // Just after the position the pitch is 1% above its mean.
    ZSampleAnalysis analysis{.position = 0.5};
    // The mean pitch is 48000 / 100 = 480 Hz. The sine term adds up to 1%, most at frame 8600,
    // which gives 484.8 Hz. At the middle frame, 8000, it is still about 484.0, outside the
    // tolerance.
    analysis.sample
        = MakeSample(16000, [](double i) { return Sine((i + 0.01 * 1000 * std::sin((i - 8600) / 1000)) / 100); });
    analysis.Analyse();
    EXPECT_NEAR(analysis.period.GetRate() / Size, 484.8, 0.3);
}

} // namespace
