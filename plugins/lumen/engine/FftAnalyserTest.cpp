/*
 * Checks the analysis by itself and then the analyser with its queue, feeds and worker. The first
 * group pushes samples straight into a SpectrumAnalysis and compares levels, frequencies and frame
 * times with values worked out by hand. The second plays blocks into a FftAnalyser and calls
 * catchUp() before it reads, so that the results don't depend on when the worker runs. Only the
 * test with a reader thread leaves the analysis to the worker.
 */
#include "lumen/engine/FftAnalyser.h"
#include "testing/RealtimeCheck.h"
#include <gtest/gtest.h>
#include <numbers>
#include <thread>

using namespace qelt;

static constexpr double sampleRate = 48000.0;

static double getPower (const Spectrum& spectrum, size_t bin, size_t lane = 0)
{
    const double real = spectrum.bins[bin].real[lane], imaginary = spectrum.bins[bin].imaginary[lane];
    return real * real + imaginary * imaginary;
}

// Both limits are included. A sine of amplitude A should give A * A when all bins that the window
// spreads it over are inside.
static double getPowerBetween (const Spectrum& spectrum, double lowest, double highest, size_t lane = 0)
{
    double sum = 0.0;

    for (size_t i = 0; i < spectrum.bins.size(); ++i)
        if (spectrum.frequencies[i] >= lowest && spectrum.frequencies[i] <= highest)
            sum += getPower (spectrum, i, lane);

    return sum;
}

static double sine (double frequency, int i)  { return std::sin (2.0 * std::numbers::pi * frequency * i / sampleRate); }

/** The last spectrum of so many samples. */
template <typename Signal>
static Spectrum analyse (SpectrumAnalysis& analysis, int numSamples, Signal&& signal)
{
    Spectrum spectrum;

    // Each frame overwrites the last. The index starts at 0 in every call, while the analysis
    // keeps the samples of earlier calls.
    for (int i = 0; i < numSamples; ++i)
        if (analysis.push (signal (i)))
            analysis.makeSpectrum (spectrum);

    return spectrum;
}

//==============================================================================
TEST (SpectrumAnalysis, FramesHaveSizesThatTransformFast)
{
    // The size is at least the rate divided by the resolution. 48000 / 5 = 9600 fits as it is,
    // 44100 / 5 = 8820 goes up to 9216, and 330 / 10 = 33 goes up to 64.
    const struct { double rate, resolution; int size; } cases[] = {
        { 44100, 10, 4608 },  { 44100, 5, 9216 },   { 44100, 2.5, 18432 }, { 48000, 5, 9600 },   { 88200, 2.5, 36000 },
        { 96000, 2.5, 38400 }, { 192000, 2.5, 76800 }, { 16000, 2.5, 6400 }, { 320, 10, 32 },    { 330, 10, 64 },
    };

    for (const auto& c : cases)
        EXPECT_EQ (chooseFftSize (c.rate, c.resolution), c.size) << c.rate << " " << c.resolution;
}

TEST (SpectrumAnalysis, ShowsTheLevelAndFrequencyOfASine)
{
    // The bins are 5 Hz apart. halfWidth covers those that hold nearly all of the sine: three from
    // 995 to 1005 Hz for Hann on a bin, six from 990 to 1015 Hz between two bins, and fifteen for
    // the widest window.
    const struct { Window window; double frequency, amplitude, halfWidth; } cases[] = {
        { Window::none,            1000.0,  1.0,   0.0 },      // just on a bin
        { Window::hann,            1000.0,  1.0,   5.0 },
        { Window::hann,            1002.5,  0.01,  12.5 },     // between two
        { Window::blackmanHarris4, 5001.0,  0.5,   20.0 },
        { Window::blackmanHarris7, 23000.0, 0.5,   35.0 },
        { Window::blackmanHarris7, 40.0,    0.001, 35.0 },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (testing::Message() << int (c.window) << " " << c.frequency);
        SpectrumAnalysis analysis;
        analysis.prepare ({ .sampleRate = sampleRate, .window = c.window });
        const auto spectrum = analyse (analysis, 20000, [&] (int i)
        {
            return S_Sample (c.amplitude * sine (c.frequency, i), 0.0);
        });
        // 48000 / 5 = 9600 samples give 9600 / 2 + 1 bins, from 0 Hz up to half the sample rate.
        ASSERT_EQ (spectrum.bins.size(), 4801u);
        EXPECT_EQ (spectrum.frequencies.back(), sampleRate / 2);

        size_t highest = 0;

        for (size_t i = 0; i < spectrum.bins.size(); ++i)
            if (getPower (spectrum, i) > getPower (spectrum, highest))
                highest = i;

        // A sine between two bins is 2.5 Hz away from both, and either may come out higher.
        EXPECT_NEAR (spectrum.frequencies[highest], c.frequency, 2.51);
        // The extra 0.1 Hz keeps the outermost bins inside despite rounding.
        EXPECT_NEAR (getPowerBetween (spectrum, c.frequency - c.halfWidth - 0.1, c.frequency + c.halfWidth + 0.1),
                     c.amplitude * c.amplitude, 0.002 * c.amplitude * c.amplitude);
        EXPECT_EQ (getPowerBetween (spectrum, 0.0, sampleRate, 1), 0.0) << "the other channel is silent";
    }
}

TEST (SpectrumAnalysis, ShowsNoiseEvenlyWithEveryWindowAndPrecision)
{
    for (const auto window : { Window::none, Window::hann, Window::blackmanHarris4, Window::blackmanHarris7 })
    {
        for (const double resolution : { 10.0, 2.5 })
        {
            SpectrumAnalysis analysis;
            analysis.prepare ({ .sampleRate = sampleRate, .resolutionHz = resolution, .window = window });
            // The fixed seed makes every run and every window see the same noise.
            juce::Random random (1);
            double lower = 0.0, upper = 0.0;
            int count = 0;
            Spectrum spectrum;

            for (int i = 0; i < 10 * int (sampleRate); ++i)
            {
                if (analysis.push ({ 2.0 * random.nextDouble() - 1.0, 0.0 }))
                {
                    analysis.makeSpectrum (spectrum);
                    // One frame of noise scatters widely, so the test compares the average over
                    // ten seconds. The limits leave out 100 Hz at either end, which takes less
                    // than 0.003 from each half.
                    lower += getPowerBetween (spectrum, 100.0, 12000.0);
                    upper += getPowerBetween (spectrum, 12000.0, 23900.0);
                    ++count;
                }
            }

            // The mean square is 1/3, and a sine's is half the square of its amplitude: 2/3 for both halves.
            EXPECT_NEAR (lower / count, 1.0 / 3.0, 0.01) << int (window) << " " << resolution;
            EXPECT_NEAR (upper / count, 1.0 / 3.0, 0.01) << int (window) << " " << resolution;
        }
    }
}

// At 10 Hz a frame has 4800 samples and the next one follows after a quarter of that, 1200. The
// second pass shows that reset() makes the analysis wait for a full frame again.
TEST (SpectrumAnalysis, FramesOverlap)
{
    SpectrumAnalysis analysis;
    analysis.prepare ({ .sampleRate = sampleRate, .resolutionHz = 10.0 });

    for (int pass = 0; pass < 2; ++pass)
    {
        std::vector<int> frames;

        for (int i = 1; i <= 12000; ++i)
            if (analysis.push (0.0))
                frames.push_back (i);

        EXPECT_EQ (frames, std::vector<int> ({ 4800, 6000, 7200, 8400, 9600, 10800, 12000 }));
        analysis.reset();
    }
}

TEST (SpectrumAnalysis, DualResolutionFollowsWhatSetsIn)
{
    const AnalysisSettings settings { .sampleRate = sampleRate, .resolutionHz = 2.5, .overlap = 8,
                                      .dualResolution = true };
    SpectrumAnalysis analysis, single;
    analysis.prepare (settings);
    auto singleSettings = settings;
    singleSettings.dualResolution = false;
    single.prepare (singleSettings);
    // 48000 / 2.5 = 19200 samples to a frame, and 2400 from one to the next.
    const int size = 19200, hop = size / 8;

    // After silence, all bins are those of the short frame.
    auto spectrum = analyse (analysis, size, [] (int) { return 0.0; });
    EXPECT_EQ (spectrum.bins.size(), size_t (size / 4));
    // The short frame has half the size, so its bins are 5 Hz apart and there are half as many.
    EXPECT_EQ (spectrum.frequencies[2], 7.5);
    // Only feeds the same silence to the other analysis, so that both have the same past.
    analyse (single, size, [] (int) { return 0.0; });

    // A lasting sound is shown at the full resolution.
    const auto impulses = [] (int i) { return S_Sample (i % 2400 == 100 ? 1.0 : 0.0); };
    spectrum = analyse (analysis, 10 * hop, impulses);
    const auto expected = analyse (single, 10 * hop, impulses);
    ASSERT_EQ (spectrum.bins.size(), size_t (size / 2 - 1));

    for (size_t i = 0; i < spectrum.bins.size(); ++i)
    {
        // Exactly equal, not just near: where nothing sets in, the second resolution must leave no
        // trace.
        ASSERT_EQ (spectrum.frequencies[i], expected.frequencies[i]);
        ASSERT_EQ (getPower (spectrum, i), getPower (expected, i)) << i;
    }

    // A tone that sets in changes the resolution around it only.
    spectrum = analyse (analysis, hop, [&] (int i) { return impulses (i) + S_Sample (sine (1000.0, i), 0.0); });
    const auto has = [&] (double frequency) { return std::ranges::count (spectrum.frequencies, frequency) > 0; };
    EXPECT_TRUE (has (997.5));
    // A bin at 1000 Hz exists only at the full resolution. That it is missing here but present at
    // 10000 Hz shows that the change stays local.
    EXPECT_FALSE (has (1000.0));
    EXPECT_TRUE (has (10000.0));
}

//==============================================================================
/** Sound for a number of blocks; each lane is a bin's sine. */
static void play (FftAnalyser& analyser, int numBlocks, int& position, double offset = 0.0)
{
    // The caller's position carries the phase from one call to the next, so the sines have no
    // jumps. The offset goes to the first lane as it is and to the second halved and negated.
    Block<S_Sample> block;
    block.count = Block<S_Sample>::capacity;

    for (int i = 0; i < numBlocks; ++i)
    {
        for (auto& x : block)
        {
            x = { sine (1000.0, position) + offset, 0.5 * (sine (2000.0, position) - offset) };
            ++position;
        }

        analyser.push (block);
    }

    analyser.wake();
}

TEST (FftAnalyser, MakesASpectrumOfEachFrameForASecondFromEachRequest)
{
    FftAnalyser analyser;
    analyser.prepare (sampleRate);
    int position = 0;

    const auto playFor = [&] (double seconds)
    {
        play (analyser, int (seconds * sampleRate) / Block<S_Sample>::capacity, position);
        // The worker may have analysed a part already. When this returns the queue is empty, and
        // what was made is published.
        analyser.catchUp();
    };

    // 9600 samples, just enough to fill the first frame. The call below finds nothing, but it is
    // the first request.
    playFor (0.2);
    EXPECT_TRUE (analyser.getSpectra().empty()) << "nobody had asked";

    playFor (0.2);
    const auto first = analyser.getSpectra();
    // Another 9600 samples with a hop of 2400 make four spectra.
    ASSERT_EQ (first.size(), 4u);
    const auto serial = first.back()->serial;
    EXPECT_EQ (first.front()->serial, serial - 3);
    EXPECT_NEAR (getPowerBetween (*first.back(), 990.0, 1010.0, 0), 1.0, 1.0e-3);
    EXPECT_NEAR (getPowerBetween (*first.back(), 1990.0, 2010.0, 1), 0.25, 1.0e-3);

    playFor (0.9);
    // 43200 samples make 18 more, of which the newest 16 are kept.
    EXPECT_EQ (analyser.getSpectra().size(), 16u);
    EXPECT_EQ (first.back()->serial, serial) << "whoever holds one keeps it as it is";

    // This outlasts the request. Spectra that were still waiting then are published when the queue
    // is empty, and the next 0.1 s makes updateFeeds() clear them.
    playFor (1.2);
    playFor (0.1);
    EXPECT_TRUE (analyser.getSpectra().empty()) << "nobody has looked for a second";

    playFor (0.1);
    // 4800 samples are two hops. An analysis that had paused meanwhile would first need a full
    // frame of 9600 and show nothing.
    EXPECT_EQ (analyser.getSpectra().size(), 2u);
    analyser.prepare (sampleRate);
    EXPECT_TRUE (analyser.getSpectra().empty()) << "a new start shows nothing old";
}

TEST (FftAnalyser, GivesEachReaderItsPrecisionAndWindow)
{
    FftAnalyser analyser;
    analyser.prepare (sampleRate);
    int position = 0;

    for (int round = 0; round < 2; ++round)
    {
        // The results don't matter here: the calls make the requests, before the sound that they
        // are to cover.
        analyser.getSpectra();
        analyser.getSpectra (Precision::low, Window::none);
        analyser.getSpectra (Precision::low, Window::sinc);
        play (analyser, 300, position);
        analyser.catchUp();
    }

    const auto own = analyser.getSpectra(), others = analyser.getSpectra (Precision::low, Window::none);
    ASSERT_FALSE (own.empty() || others.empty());
    EXPECT_EQ (own.back()->bins.size(), 4801u);
    EXPECT_EQ (others.back()->bins.size(), 2401u);
    // Hann spreads a sine on a bin over three, with powers of 1, 1/4 and 1/4, so the middle one
    // has 1 / 1.5 of the sum. 1000 Hz is bin 200 at 5 Hz and bin 100 at 10 Hz.
    EXPECT_NEAR (getPower (*own.back(), 200), 1.0 / 1.5, 1.0e-3);
    EXPECT_NEAR (getPower (*others.back(), 100), 1.0, 1.0e-3);
    EXPECT_NEAR (getPower (*analyser.getSpectra (Precision::low, Window::sinc).back(), 100), 0.7698, 1.0e-3);
    EXPECT_EQ (analyser.getSpectra (Precision::medium, Window::hann), own) << "the same wish shares one analysis";
}

TEST (FftAnalyser, KnowsTheMeanOfTheLastSecond)
{
    FftAnalyser analyser;
    analyser.prepare (sampleRate);
    int position = 0;

    const auto getMeanAfter = [&] (int numBlocks)
    {
        // Asks before playing, or no spectrum would carry the mean. The sines run through whole
        // periods and add nothing to it, so only the offset remains.
        analyser.getSpectra();
        play (analyser, numBlocks, position, 0.25);
        analyser.catchUp();
        return analyser.getSpectra().back()->mean;
    };

    // 750 blocks are 24000 samples, half a second. The other half counts as silence, which halves
    // the offset of 0.25.
    EXPECT_NEAR (getMeanAfter (750)[0], 0.125, 1.0e-9);
    EXPECT_NEAR (getMeanAfter (1500)[0], 0.25, 1.0e-9);
    EXPECT_NEAR (getMeanAfter (1500)[1], -0.125, 1.0e-9);
    analyser.setWindow (Window::none);
    // 300 blocks are 9600 samples, just one frame for the new feed. Had the mean started again, it
    // would be 0.05.
    EXPECT_NEAR (getMeanAfter (300)[0], 0.25, 1.0e-9) << "another window doesn't disturb it";
    analyser.prepare (sampleRate, false);
    EXPECT_EQ (getMeanAfter (300)[0], 0.0) << "the meter is off";
}

TEST (FftAnalyser, AudioThreadGoesOnWhileOthersChangeAndRead)
{
    FftAnalyser analyser;
    analyser.prepare (sampleRate);
    std::atomic<bool> stop { false };
    std::atomic<int> numSpectra { 0 };

    std::thread reader ([&]
    {
        for (juce::int64 serial = 0; ! stop;)
        {
            if (const auto spectra = analyser.getSpectra(); ! spectra.empty() && spectra.back()->serial != serial)
            {
                serial = spectra.back()->serial;
                EXPECT_EQ (spectra.back()->frequencies.size(), spectra.back()->bins.size());
                // Each new spectrum changes the settings, so feeds come and go while the audio
                // thread pushes. Serial 7, for example, gives precision 1 and window 3.
                analyser.setPrecision (Precision (serial % 3));
                analyser.setWindow (Window (serial % 4));
                ++numSpectra;
            }
        }
    });

    RealtimeUse use;
    int position = 0;

    // Ends after 36 new spectra, or earlier if the calls in play() leave something in the record
    // that a fresh RealtimeUse doesn't have.
    while (numSpectra < 36 && use == RealtimeUse())
        use = watchRealtime ([&] { play (analyser, 16, position); });

    // The reader uses the analyser and the counters by reference, so it must end before they go
    // out of scope.
    stop = true;
    reader.join();
    EXPECT_EQ (use, RealtimeUse());
}

TEST (FftAnalyser, BinWidthFollowsTheSettingsAtOnce)
{
    FftAnalyser analyser;
    // 44100 / 9216, from the settings that an analyser starts with. No sound is needed, as the
    // width doesn't come from a spectrum.
    EXPECT_EQ (analyser.getBinWidth(), 4.78515625);
    analyser.setPrecision (Precision::high);
    analyser.prepare (96000.0);
    // 96000 / 38400.
    EXPECT_EQ (analyser.getBinWidth(), 2.5);
}
