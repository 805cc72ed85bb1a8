/*
 * Checks the engine from outside by playing synthetic signals through it and comparing levels,
 * gains or exact samples; a few tests drive Oversampler, SmoothedValue and
 * KelvorCompressorFeedback directly. Engine tests set a baseline with apply, adjust single
 * settings with change and play frames with run, which cuts them into blocks and feeds the signal
 * as its own sidechain. An engine keeps its state between runs, so a test can let it settle in one
 * run and measure in the next.
 */
#include "kelvor/engine/KelvorEngine.h"
#include "testing/RealtimeCheck.h"
#include <gtest/gtest.h>
#include <functional>
#include <random>

using namespace qelt;

namespace
{

constexpr Quality allQualities[] = { Quality::live, Quality::eco, Quality::precise };

// The values that tests vary; apply supplies the rest. The threshold of 0.1 is -20 dB, so a sine
// of amplitude 1 is well above it and one of 0.01 stays below.
struct Settings
{
    bool feedback = false, twoStage = false;
    double mix = 0.1, threshold = 0.1, ratio = 4.0;
};

// Edits a copy of the engine's present settings and gives it back whole, so what the function
// leaves alone keeps its value. Since apply goes through here too, it preserves for example a
// meterSpeed or externalSidechain that was set before it.
template <typename Function>
void change (KelvorEngine& engine, Function&& function)
{
    auto settings = engine.getSettings();
    function (settings);
    engine.setSettings (settings);
}

void apply (KelvorEngine& engine, const Settings& s)
{
    change (engine, [&] (KelvorSettings& settings)
    {
        settings.feedback = s.feedback;
        // These groups are filled by position, so a field that is added or moved in the settings
        // shifts the values.
        settings.compressor.sidechainFilter = { 120.0, true, s.feedback };
        settings.compressor.times = { 0.01, 0.1, s.mix, s.feedback };
        settings.compressor.curve = { s.ratio, 0.5, s.threshold, true };
        settings.compressor.secondStage = { s.twoStage, 3.8, 0.6, 0.835 };
    });
}

// The frequency is in cycles per sample. The default is 1 kHz at 48 kHz, or 48 samples a period.
// Both channels get the same value.
std::vector<S_Sample> makeSine (int count, double amplitude, double frequency = 1000.0 / 48000.0)
{
    std::vector<S_Sample> frames;
    for (int i = 0; i < count; ++i)
        frames.emplace_back (amplitude * std::sin (2.0 * std::numbers::pi * frequency * i));
    return frames;
}

// Runs frames through an engine in blocks whose sizes `getSize` gives.
std::vector<S_Sample> run (KelvorEngine& engine, std::vector<S_Sample> frames, bool bypass = false,
                           const std::function<int()>& getSize = [] { return 32; })
{
    // A size of 0 is allowed: the engine gets an empty block, and the loop asks again without
    // moving on. getSize has to return more than 0 at some point, or the loop never ends.
    for (std::size_t start = 0; start < frames.size();)
    {
        Block<S_Sample> block;
        block.count = std::min (getSize(), int (frames.size() - start));
        std::copy_n (frames.begin() + std::ptrdiff_t (start), block.count, block.begin());
        engine.process (block, block, bypass);
        std::copy (block.begin(), block.end(), frames.begin() + std::ptrdiff_t (start));
        start += std::size_t (block.count);
    }
    return frames;
}

// Starting at a later frame leaves out latency and settling. The result is 0 if no frames remain.
double getPeak (const std::vector<S_Sample>& frames, std::size_t from, std::size_t lane = 0)
{
    double peak = 0.0;
    for (auto i = from; i < frames.size(); ++i)
        peak = std::max (peak, std::abs (frames[i][lane]));
    return peak;
}

} // namespace

TEST (Oversampler, ReturnsAnImpulseAfterItsLatency)
{
    // The rates lie on both sides of the limits: eco raises 48000 Hz by 2 and 48001 Hz not at all,
    // while precise drops from 4 to 2 there and from 2 to 1 above 96000 Hz.
    struct { Quality quality; double rate; int factor, latency; } cases[] = {
        { Quality::live,    44100.0,    4,  0 },    { Quality::live,    50000.0,  2,  0 },
        { Quality::live,    100000.0,   1,  0 },
        { Quality::eco,     44100.0,    2,  171 },  { Quality::eco,     48000.0,  2,  171 },
        { Quality::eco,     48001.0,    1,  0 },
        { Quality::precise, 48000.0,    4,  184 },  { Quality::precise, 48001.0,  2,  25 },
        { Quality::precise, 96000.0,    2,  25 },   { Quality::precise, 96001.0,  1,  0 },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (testing::Message() << "quality " << int (c.quality) << " at " << c.rate);
        Oversampler<S_Sample> oversampler;
        oversampler.setQuality (c.quality, c.rate);
        oversampler.reset();
        EXPECT_EQ (oversampler.getFactor(), c.factor);
        ASSERT_EQ (oversampler.getLatencySamples(), c.latency);

        if (! oversampler.isAudioRaised())
            continue;

        // 12 blocks give 384 frames. The longest latency is 184, so a response that is symmetric
        // around it ends at frame 368 and fits.
        std::vector<S_Sample> response;
        for (int block = 0; block < 12; ++block)
        {
            // The raised buffer holds 32 frames at the highest factor, 4.
            S_Sample samples[32] = {}, raised[128];
            if (block == 0)
                samples[0] = { 1.0, -0.5 };
            oversampler.raise (samples, raised, 32);
            oversampler.lower (raised, samples, 32);
            response.insert (response.end(), samples, samples + 32);
        }

        // The peak lies there, and all else evenly around it: no fraction of a sample is lost.
        const auto at = std::size_t (c.latency);
        S_Sample sum = 0.0;
        for (const auto sample : response)
            sum += sample;
        // The sum of the response is the gain at 0 Hz.
        EXPECT_NEAR (sum[0], 1.0, 1.0e-6);
        EXPECT_GT (response[at][0], 0.9);
        for (std::size_t i = 1; i <= at && at + i < response.size(); ++i)
            EXPECT_NEAR (response[at - i][0], response[at + i][0], 1.0e-14) << i;
        // The second channel got -0.5 times the impulse, so crosstalk between the channels would
        // break this ratio.
        for (const auto sample : response)
            EXPECT_DOUBLE_EQ (sample[1], sample[0] * -0.5);
    }
}

TEST (SmoothedValue, HurriesOnlyToThePresentTarget)
{
    SmoothedValue value (0.0);
    value.setSampleRate (48000.0);
    value.reset();

    const auto getAfter20Milliseconds = [&]
    {
        // 959 calls and the returned one make 960, which is 20 ms at 48 kHz.
        for (int i = 0; i < 959; ++i)
            value.getNext();

        return value.getNext();
    };

    value.setTarget (1.0);
    EXPECT_NEAR (getAfter20Milliseconds(), 0.26, 0.01);
    value.hurry();
    EXPECT_NEAR (value.getNext(), 0.27, 0.01) << "a step";
    EXPECT_NEAR (getAfter20Milliseconds(), 0.99, 0.01);
    // The new target ends the hurry. In 20 ms the value again covers about 26 % of the way, 0.99 +
    // 0.26 * 1.01 = 1.25, where a hurried glide would come close to 2.
    value.setTarget (2.0);
    EXPECT_NEAR (getAfter20Milliseconds(), 1.26, 0.01);
}

TEST (KelvorEngine, PassesWhatItDoesNotCompress)
{
    const auto input = makeSine (4000, 0.01);

    for (const auto quality : allQualities)
        for (const auto rate : { 44100.0, 96000.0 })
            for (const bool feedback : { false, true })
            {
                SCOPED_TRACE (testing::Message() << int (quality) << " at " << rate << ", feedback " << feedback);
                KelvorEngine engine;
                engine.prepare (rate, quality);
                apply (engine, { .feedback = feedback, .threshold = 0.5 });
                // Takes the fades and glides that the settings started to their ends, so that the
                // comparison can begin with the first input frame that comes out.
                engine.reset();
                const auto output = run (engine, input);
                const auto latency = std::size_t (engine.getLatencySamples());

                // Where gains are filtered that costs a rounding; otherwise the very bits come back.
                const auto tolerance = quality == Quality::live || feedback ? 1.0e-11 : 0.0;
                for (std::size_t i = latency; i < input.size(); ++i)
                    ASSERT_NEAR (output[i][0], input[i - latency][0], tolerance) << i;
            }
}

TEST (KelvorEngine, WithoutTheDifferenceModeAllPassesTheFilters)
{
    // At half the sample rate the filters let half of it through.
    std::vector<S_Sample> input (4000);
    for (std::size_t i = 0; i < input.size(); ++i)
        input[i] = i % 2 == 0 ? 0.01 : -0.01;

    for (const auto differenceMode : { true, false })
        for (const auto quality : { Quality::eco, Quality::precise })
        {
            KelvorEngine engine (1, differenceMode);
            engine.prepare (44100.0, quality);
            EXPECT_NEAR (getPeak (run (engine, input), 2000), differenceMode ? 0.01 : 0.005, 1.0e-5) << int (quality);
            // A low tone keeps its level in both modes, so the loss above comes from the filters
            // and not from a wrong gain.
            EXPECT_NEAR (getPeak (run (engine, makeSine (4000, 0.01)), 2000), 0.01, 1.0e-5) << int (quality);
        }
}

TEST (KelvorEngine, CompressesASine)
{
    for (const auto quality : allQualities)
        for (const auto rate : { 16000.0, 48000.0 })
        {
            KelvorEngine engine;
            engine.prepare (rate, quality);
            apply (engine, {});
            change (engine, [] (auto& s) { s.compressor.times.releaseToLevel = false; });
            const auto output = run (engine, makeSine (48000, 1.0, 1000.0 / rate));
            // The sine peaks 20 dB above the threshold. A ratio of 4 leaves 5 dB of that, so the
            // static curve alone would give -15 dB; the peak expected here is 0.8 dB higher.
            EXPECT_NEAR (gainToDecibels (getPeak (output, 40000)), -14.2, 0.1) << int (quality) << " at " << rate;
        }
}

TEST (KelvorEngine, MetersShowLevelAndGain)
{
    for (const int speed : { 0, 1 })
        for (const bool mono : { false, true })
        {
            KelvorEngine engine;
            engine.setMono (mono);
            change (engine, [=] (auto& s) { s.compressor.meterSpeed = speed; });
            apply (engine, {});
            // getCompressor picks the stereo or the mono engine by the present choice, so the
            // reference has to be taken after setMono. It doesn't follow a later change.
            const auto& compressor = engine.getCompressor();
            EXPECT_EQ (compressor.getSlowGain(), 1.0);
            EXPECT_EQ (compressor.getPeakGain(), 1.0);
            EXPECT_EQ (engine.getLevel(), 0.0);

            // The input peaks at 1, so the peak of the output is the gain itself. Only the meter
            // that meterSpeed selects moves, so only that one is compared.
            const auto gain = getPeak (run (engine, makeSine (88200, 1.0)), 80000);
            EXPECT_NEAR (speed == 0 ? compressor.getSlowGain() : compressor.getPeakGain(), gain, 0.02);
            EXPECT_NEAR (engine.getLevel(), 1.0, 0.05);
        }
}

// The detector has three speeds; the feedback topology takes the attack for longer.
TEST (KelvorEngine, DetectorFollowsTheAttackInSteps)
{
    const auto getLevel = [] (bool feedback, double attack)
    {
        KelvorEngine engine;
        engine.prepare (192000.0, Quality::live);
        change (engine, [=] (auto& s) { s.feedback = feedback, s.compressor.times.attack = attack; });
        // 32 frames at 192 kHz last a sixth of a millisecond, so the detector is caught while it
        // still rises, and a faster one reads higher.
        run (engine, std::vector<S_Sample> (32, 1.0));
        return engine.getLevel();
    };

    // Each pair lies on both sides of a step between two speeds. The feedback topology matches the
    // slower side at an attack shorter by a factor of 2.56: 0.0096 / 2.56 = 0.00375 s and 0.0246 /
    // 2.56 = 0.0096 s.
    struct { double longest, next; } steps[] = { { 0.0095, 0.0096 }, { 0.0245, 0.0246 } };
    for (const auto& step : steps)
    {
        EXPECT_GT (getLevel (false, step.longest), 1.5 * getLevel (false, step.next));
        EXPECT_EQ (getLevel (false, step.longest), getLevel (false, step.longest - 0.002));
        EXPECT_EQ (getLevel (false, step.next), getLevel (true, step.next / 2.56));
    }
}

TEST (KelvorCompressorFeedback, SettlesAtTheGainThatItsOutputAsksFor)
{
    AnalyticCurve curve;
    curve.setup (0.1, 0.5, 4.0);

    for (const bool twoStage : { false, true })
        for (const auto input : { 0.0, 0.1, 1.0, 1000.0 })
        {
            KelvorCompressorFeedback compressor;
            compressor.setSampleRate (48000.0);
            compressor.setSettings ({ .times = { .attack = 0.002, .release = 0.01 },
                                      .curve = { .ratio = 4.0, .knee = 0.5, .threshold = 0.1 },
                                      .secondStage = { twoStage, 0.02, 0.02, 0.8 } });
            compressor.reset();

            Block<double> level, gains;
            level.count = 32;
            std::fill (level.begin(), level.end(), input);

            // 3000 blocks of 32 are 96000 samples, 2 s at 48 kHz, while the longest time set here
            // is 0.02 s. What remains is the fixed point: the gain that the curve gives for the
            // output level, gains[31] * input. The inputs reach from silence to far beyond full
            // scale.
            for (int i = 0; i < 3000; ++i)
                compressor.process (level, gains);

            EXPECT_NEAR (gains[31] / curve.getGain (gains[31] * input), 1.0, 1.0e-9) << input << ", " << twoStage;
        }
}

// While the level falls, several gains may fit it. Another one would stay 0.7 dB too loud for as long as the release.
TEST (KelvorCompressorFeedback, TakesTheGainNextToTheLastOne)
{
    KelvorCompressorFeedback compressor;
    compressor.setSampleRate (192000.0);
    compressor.setSettings ({ .times = { .attack = 0.0003, .release = 2.0, .mix = 0.6 },
                              .curve = { .ratio = 10.0, .knee = 1.0, .threshold = 0.05 },
                              .secondStage = { true, 0.6, 3.3, 0.88 } });
    compressor.reset();

    Block<double> level, gains;
    level.count = 32;

    // 26 blocks are 832 samples of a period of 1920, which is 100 Hz at 192 kHz. So the level
    // falls the whole time, from 0.95 to about 0.09. The counter n runs on across the blocks to
    // keep the curve unbroken.
    for (int i = 0, n = 0; i < 26; ++i)
    {
        for (auto& sample : level)
            sample = 0.5 + 0.45 * std::cos (2.0 * std::numbers::pi * n++ / 1920.0);

        compressor.process (level, gains);
    }

    // A gain that is 0.7 dB higher would be about 0.542, far outside the tolerance.
    EXPECT_NEAR (gains[31], 0.5003, 0.0001);
}

// The host's blocks may have any size, and projects must sound the same on every run.
TEST (KelvorEngine, DoesNotHearHowBlocksAreCut)
{
    // The fixed seed repeats the same noise whenever the test runs. The channels get different
    // noise, so mixing them up would show.
    std::mt19937 random (3);
    std::normal_distribution<> noise;
    std::vector<S_Sample> input (2000);

    for (auto& frame : input)
        frame = { noise (random) * 0.3, noise (random) * 0.2 };

    // Plays the input six times, 12000 frames in all, and joins the output. Settings change
    // between the runs, hence at the same frames however the blocks are cut. Only the position of
    // a fade or glide within its blocks differs.
    const auto play = [&] (Quality quality, const Settings& settings, bool mono, const std::function<int()>& getSize)
    {
        KelvorEngine engine;
        engine.setMono (mono);
        engine.prepare (44100.0, quality);
        apply (engine, settings);

        // Everything that fades or moves, on and off again; the fades end within blocks.
        auto output = run (engine, input, false, getSize);
        const auto goOn = [&] (bool bypass = false)
        {
            const auto more = run (engine, input, bypass, getSize);
            output.insert (output.end(), more.begin(), more.end());
        };

        change (engine, [] (auto& s) { s.saturation = true; });
        change (engine, [] (auto& s) { s.makeup = 2.0, s.dryMix = 0.3, s.output = 0.5; });
        goOn();
        change (engine, [] (auto& s) { s.saturation = false; });
        change (engine, [] (auto& s) { s.compressor.sidechainFilter.hertz = 250.0; });
        // No block runs between the two frequencies, so the second one arrives before the first
        // has been heard.
        change (engine, [] (auto& s) { s.compressor.sidechainFilter.hertz = 200.0; });
        goOn (true);
        goOn();
        change (engine, [] (auto& s) { s.bypassed = true; });
        change (engine, [] (auto& s) { s.delta = true; });
        goOn();
        change (engine, [] (auto& s) { s.bypassed = false; });
        change (engine, [] (auto& s) { s.saturation = true; });
        change (engine, [] (auto& s) { s.feedback = ! s.feedback; });
        goOn();
        return output;
    };

    const Settings settings[] = { {}, { .twoStage = true }, { .feedback = true },
                                  { .feedback = true, .twoStage = true, .mix = 0.5 } };

    for (const auto quality : allQualities)
        for (const auto& s : settings)
            for (const bool mono : { false, true })
            {
                const auto expected = play (quality, s, mono, [] { return 32; });
                // Sizes from 0 to 32, so empty blocks occur too. The generator goes on from case
                // to case instead of starting anew.
                const auto output = play (quality, s, mono, [&] { return int (random() % 33); });

                // The comparison is exact: state that moved once per call instead of at fixed
                // frames would show here even if it changed only the last bit.
                for (std::size_t i = 0; i < output.size(); ++i)
                    ASSERT_TRUE (output[i][0] == expected[i][0] && output[i][1] == expected[i][1])
                        << "quality " << int (quality) << ", feedback " << s.feedback << ", two stages " << s.twoStage
                        << ", mono " << mono << ", frame " << i;
            }
}

TEST (KelvorEngine, ChangesTheTopologyWithoutAStep)
{
    struct { const char* name; double amplitude; bool twoStage; } cases[] = {
        { "no reduction",               0.001,  false },
        { "deep reduction",             1.0,    false },
        { "deep, held by two stages",   1.0,    true },
    };
    for (const auto& c : cases)
        for (const bool feedback : { false, true })
        {
            SCOPED_TRACE (testing::Message() << c.name << (feedback ? ", from feedback" : ", to feedback"));
            KelvorEngine engine;
            engine.prepare (44100.0, Quality::live);
            // The detector listens to the sine in the sidechain, so the audio itself can be
            // constant. apply leaves this switch alone, so it also holds after the topology
            // changes.
            change (engine, [] (auto& s) { s.externalSidechain = true; });
            const auto set = [&] (bool isFeedback)
            {
                apply (engine, { .feedback = isFeedback, .twoStage = c.twoStage });
            };
            set (feedback);

            // A constant signal shows the gain of every sample.
            Block<S_Sample> frames, sidechain;
            frames.count = sidechain.count = 32;
            double phase = 0.0;
            const auto process = [&]
            {
                std::fill (frames.begin(), frames.end(), S_Sample (1.0));
                for (auto& frame : sidechain)
                    frame = c.amplitude * std::sin (phase += 0.3);
                engine.process (frames, sidechain, false);
            };

            // 6000 blocks are 192000 frames, more than 4 s at 44.1 kHz, so the gain has settled
            // before the change.
            for (int i = 0; i < 6000; ++i)
                process();

            const auto gainBefore = frames[31][0];
            set (! feedback);
            process();

            // The first 32 gains after the change may be off by 5 %, about 0.4 dB. A topology that
            // started from a gain of 1 would fail in the deep cases.
            for (const auto frame : frames)
                ASSERT_NEAR (frame[0] / gainBefore, 1.0, 0.05);
        }
}

// An all-pass that is tuned anew hides the tone from the detector until it rings.
TEST (KelvorEngine, SidechainFilterMovesWithoutABurst)
{
    const struct { bool highPassOn; double tone; std::vector<double> hertz; } cases[] = {
        { false,    50.0,   { 260.0, 40.0 } },
        { false,    200.0,  { 40.0, 260.0 } },
        { false,    100.0,  { 60.0, 80.0, 100.0, 120.0, 140.0, 160.0, 180.0 } },
        { true,     200.0,  { 60.0, 200.0 } },
    };
    for (const auto& c : cases)
    {
        KelvorEngine engine;
        engine.prepare (48000.0, Quality::live);
        apply (engine, { .feedback = true });

        // Whole periods, so that the tone goes on without a step.
        const auto play = [&] (double hertz, int count)
        {
            change (engine, [=] (auto& s) { s.compressor.sidechainFilter = { hertz, c.highPassOn, true }; });
            return getPeak (run (engine, makeSine (count, 0.5, c.tone / 48000.0)), 0);
        };

        // The first second lets the filter and the gain settle, and its peak is dropped. The next
        // one gives the level to compare with.
        play (c.hertz.front(), 48000);
        const auto before = play (c.hertz.front(), 48000);
        double loudest = 0.0;

        // Each frequency lasts 960 frames, or 20 ms, which is one period at 50 Hz, two at 100 Hz
        // and four at 200 Hz. The first entry repeats the present setting, so the filter starts to
        // move with the second.
        for (const auto hertz : c.hertz)
            loudest = std::max (loudest, play (hertz, 960));

        loudest = std::max (loudest, play (c.hertz.back(), 48000));
        const auto after = play (c.hertz.back(), 48000);
        // The level may differ between the first and the last frequency, so a burst is what rises
        // more than 0.5 dB above the louder of the two.
        EXPECT_LT (gainToDecibels (loudest / std::max (before, after)), 0.5) << c.tone << " Hz";
    }
}

TEST (KelvorEngine, SidechainFilterChangesOncePerBlock)
{
    const auto play = [] (bool inTwoSteps)
    {
        KelvorEngine engine;
        engine.prepare (48000.0, Quality::live);
        apply (engine, { .feedback = true });
        change (engine, [] (auto& s) { s.compressor.sidechainFilter = { 260.0, false, true }; });
        run (engine, makeSine (48000, 0.5, 100.0 / 48000.0));

        // This puts a high-pass at 260 Hz that is replaced before a block runs. The output has to
        // be the same as if it had never been set.
        if (inTwoSteps)
            change (engine, [] (auto& s) { s.compressor.sidechainFilter.highPassOn = true; });

        change (engine, [] (auto& s) { s.compressor.sidechainFilter = { 40.0, true, true }; });
        return getPeak (run (engine, makeSine (9600, 0.5, 100.0 / 48000.0)), 0);
    };
    EXPECT_EQ (play (true), play (false));
}

TEST (KelvorEngine, SidechainFilterFollowsWhileItIsAutomated)
{
    const auto play = [] (double first, double second)
    {
        KelvorEngine engine;
        engine.prepare (48000.0, Quality::live);
        apply (engine, { .feedback = true });
        double peak = 0.0;

        for (int i = 0; i < 200; ++i)
        {
            // After the first run the frequency alternates between the second one and 0.1 Hz below
            // it, so it is new in each run of 480 frames, or 10 ms. A filter that waited for the
            // setting to rest would stay at the first frequency.
            const auto hertz = i == 0 ? first : i % 2 == 0 ? second : second - 0.1;
            change (engine, [=] (auto& s) { s.compressor.sidechainFilter.hertz = hertz; });
            // Each run overwrites the peak, so only the last 10 ms of the 2 s count.
            peak = getPeak (run (engine, makeSine (480, 0.5, 100.0 / 48000.0)), 0);
        }
        return gainToDecibels (peak);
    };
    // Shows that the peak tells the two frequencies apart, by more than 2 dB. Only with that does
    // the 0.2 dB of the next check prove that the filter has moved from 40 to 260 Hz.
    EXPECT_GT (play (260.0, 260.0), play (40.0, 40.0) + 2.0);
    EXPECT_NEAR (play (40.0, 260.0), play (260.0, 260.0), 0.2);
}

// Hosts change the quality while they play.
TEST (KelvorEngine, AllocatesOnlyWhenItIsBuilt)
{
    // Built before the watch begins, because construction may allocate. The settings that apply
    // and change copy are watched, though.
    const auto engine = std::make_unique<KelvorEngine>();
    Block<S_Sample> frames;
    frames.count = 32;
    std::fill (frames.begin(), frames.end(), S_Sample (0.5));

    const auto use = watchRealtime ([&]
    {
        for (const auto rate : { 44100.0, 96000.0, 192000.0 })
            for (const auto quality : allQualities)
                for (const bool feedback : { false, true })
                {
                    engine->prepare (rate, quality);
                    apply (*engine, { .feedback = feedback, .twoStage = true });
                    change (*engine, [] (auto& s) { s.saturation = true; });
                    engine->process (frames, frames, false);
                    // Prepares the pair that isn't heard and starts a fade, and setMono follows
                    // before that fade has begun. So the next process runs both the leaving and
                    // the active engine under the watch.
                    engine->setQuality (Quality::eco);
                    engine->setMono (feedback);
                    engine->process (frames, frames, false);
                }
    });
    EXPECT_EQ (use, RealtimeUse());
}

TEST (KelvorEngine, BypassIsTheDelayedInput)
{
    KelvorEngine engine;
    apply (engine, {});
    const auto input = makeSine (4000, 1.0);
    run (engine, input);
    const auto output = run (engine, input, true);
    const auto latency = std::size_t (engine.getLatencySamples());

    // 1588 frames at 44.1 kHz are 36 ms, by which time the fade into bypass is over. From there on
    // the samples match exactly, so the bypassed signal may be delayed but not filtered or scaled.
    for (std::size_t i = 1588; i < input.size(); ++i)       // 36 ms
        ASSERT_EQ (output[i][0], input[i - latency][0]) << i;
}

TEST (KelvorEngine, FadesIntoBypassAndBackWithoutAStep)
{
    for (const auto quality : allQualities)
    {
        KelvorEngine engine;
        engine.prepare (44100.0, quality);
        apply (engine, {});
        change (engine, [] (auto& s) { s.saturation = true; });

        // Bypassed in the second third, which begins and ends close to the crest of a wave.
        constexpr int period = 240, third = 20 * period + period / 3;
        // A third has 4880 frames, 20 periods and 80 frames. So bypass begins 20 frames after a
        // crest and ends 20 frames before a trough, where the compressed and the dry wave lie far
        // apart.
        const auto input = makeSine (3 * third, 1.0, 1.0 / period);
        std::vector<S_Sample> output;

        for (int part = 0; part < 3; ++part)
        {
            const auto start = input.begin() + part * third;
            const auto played = run (engine, { start, start + third }, part == 1);
            output.insert (output.end(), played.begin(), played.end());
        }

        // A step bends the curve far more than the wave itself does.
        const auto bendOfWave = std::pow (2.0 * std::numbers::pi / period, 2.0);
        // The second difference of a sine of amplitude 1 is at most about (2 pi / 240)^2 =
        // 0.00069, which puts the limit near 0.002. The first 2440 frames are left out, since the
        // compressor is still settling there.
        for (std::size_t i = third / 2; i < output.size(); ++i)
            ASSERT_LT (std::abs (output[i][0] - 2.0 * output[i - 1][0] + output[i - 2][0]), 3.0 * bendOfWave)
                << "quality " << int (quality) << ", frame " << i;
    }
}

TEST (KelvorEngine, DeltaIsWhatTheCompressorTakesAway)
{
    KelvorEngine engine;
    engine.prepare (44100.0, Quality::live);
    apply (engine, {});
    const auto input = makeSine (44100, 1.0);
    const auto compressed = getPeak (run (engine, input), 40000);

    change (engine, [] (auto& s) { s.delta = true; });
    change (engine, [] (auto& s) { s.makeup = 4.0, s.dryMix = 0.5, s.output = 4.0; });     // neither gain counts
    // Clears the compressor's state, so that the input meets the same start as in the first run,
    // and ends the glides of the gains set above.
    engine.reset();
    // With half of the mix dry, half of the reduction is left: a compressed peak of 0.2 would give
    // (1 - 0.2) * 0.5 = 0.4.
    EXPECT_NEAR (getPeak (run (engine, input), 40000), (1.0 - compressed) * 0.5, 0.01);
}

TEST (KelvorEngine, StereoSharesOneGainAndMonoOneChannel)
{
    auto input = makeSine (44100, 1.0);
    for (std::size_t i = 0; i < input.size(); ++i)
        input[i] = { input[i][0], input[i][0] * 1.0e-3 };

    KelvorEngine engine;
    apply (engine, {});
    const auto stereo = run (engine, input);
    const auto left = getPeak (stereo, 40000, 0), right = getPeak (stereo, 40000, 1);
    // The right channel lies 60 dB below the left and under the threshold, so it wouldn't be
    // compressed by itself. The ratio survives only if both get the same gain.
    EXPECT_NEAR (right / left, 1.0e-3, 1.0e-6);

    engine.setMono (true);
    apply (engine, {});
    const auto mono = run (engine, input);
    // A factor below 0.8 means at least 1.9 dB more reduction than in stereo, because the left
    // channel alone feeds the detector.
    EXPECT_LT (getPeak (mono, 40000, 0), left * 0.8);       // its level isn't halved by a silent channel
    EXPECT_EQ (getPeak (mono, 40000, 0), getPeak (mono, 40000, 1));
}

TEST (KelvorEngine, ListensToTheExternalSidechain)
{
    KelvorEngine engine;
    apply (engine, {});
    change (engine, [] (auto& s) { s.externalSidechain = true; });
    double lastPeak = 0.0;

    for (int i = 0; i < 1000; ++i)
    {
        Block<S_Sample> frames, sidechain;
        frames.count = sidechain.count = 32;
        // The audio is 40 dB below the threshold, so it wouldn't cause any reduction itself.
        std::fill (frames.begin(), frames.end(), S_Sample (0.001));
        for (int k = 0; k < 32; ++k)
            sidechain[k] = std::sin (0.1 * (i * 32 + k));
        engine.process (frames, sidechain, false);
        lastPeak = frames[0][0];
    }
    // This is a gain below 0.3, or more than 10 dB of reduction, which the loud sidechain has to
    // bring about.
    EXPECT_LT (lastPeak, 0.0003);
}

TEST (KelvorEngine, SaturatesUnlessItWouldAlias)
{
    struct { Quality quality; double rate; bool saturates; } cases[] = {
        { Quality::live, 44100.0, false }, { Quality::live, 96000.0, true }, { Quality::eco, 44100.0, true }
    };
    for (const auto& c : cases)
    {
        KelvorEngine engine;
        engine.prepare (c.rate, c.quality);
        // With a ratio of 1 the compressor leaves the level alone, so what differs from the
        // delayed input comes from the saturation.
        apply (engine, { .threshold = 1.0, .ratio = 1.0 });
        change (engine, [] (auto& s) { s.saturation = true; });
        const auto input = makeSine (20000, 1.0, 1.0 / 50.0);
        const auto latency = std::size_t (engine.getLatencySamples());
        const auto output = run (engine, input);

        double difference = 0.0;
        // A latency that is wrong by one frame would make a difference of up to 2 pi / 50 = 0.13,
        // so the case that doesn't saturate checks the alignment as well.
        for (std::size_t i = 10000; i < input.size(); ++i)
            difference = std::max (difference, std::abs (output[i][0] - input[i - latency][0]));
        EXPECT_EQ (difference > 0.001, c.saturates) << difference;
        EXPECT_LT (difference, 0.3);
    }
}
