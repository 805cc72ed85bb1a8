/*
 * Checks the path from spectra and sound files to the levels, records and texts of a plot. Made-up
 * spectra go through View, which feeds an analyser frame by frame and reads its curve back in
 * decibels, so time passes without a clock. The file tests write sounds into the home directory,
 * run them through analyse() and compare the powers of single bins with values worked out by hand,
 * or with the same sound analysed live. One constant grid serves all views, and frequencies are
 * looked up in it with bandAt.
 */
#include "lumen/view/AnalyserView.h"
#include "lumen/view/FileAnalysis.h"
#include "lumen/view/MaskingModel.h"
#include "lumen/view/PlotText.h"
#include "qelt/core/Constants.h"
#include "testing/SoundFiles.h"
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/stat.h>

namespace qelt::lumen
{
namespace
{

using Reduction = DisplayGrid::Reduction;

// From 4 to 31200 Hz in 1023 equal pitch steps of about 0.88 %, except where such a step would be
// narrower than the 5 Hz between bins, which is below some 568 Hz.
const DisplayGrid grid (4.0, 31200.0, 5.0);

// Finds the first band whose centre is not below the frequency. The search needs rising centres,
// and a frequency above the last one would give an index past the end.
size_t bandAt (double frequency)
{
    return size_t (std::ranges::lower_bound (grid.getFrequencies(), frequency) - grid.getFrequencies().begin());
}

/** Real bins of the same amplitudes up to 24 kHz. */
Spectrum makeFlatSpectrum (double left, double right, double dc = 0.0, double binWidth = 5.0)
{
    Spectrum spectrum;
    spectrum.mean = dc;

    // Multiplying instead of adding up keeps rounding errors from growing. With 5 Hz there are
    // 4801 bins, and bin 400 is 2000 Hz.
    for (int i = 0; i * binWidth <= 24000.0; ++i)
    {
        spectrum.frequencies.push_back (binWidth * i);
        // The power of a channel is its amplitude squared, and a negative amplitude stands for the
        // opposite phase.
        spectrum.bins.push_back ({ { left, right }, 0.0 });
    }

    return spectrum;
}

// An analyser on the shared grid, driven by hand: each call of advance() is one frame.
struct View : AnalyserView
{
    View (Detection detection, Timing timing)
    {
        setGrid (lumen::grid);
        setDetection (detection, timing);
    }

    // The first frame gets a spectrum whatever the rhythm, so a call with one frame adds exactly
    // one. By default 200 frames take 40 spectra.
    void play (const Spectrum& spectrum, int numFrames, int framesPerSpectrum = 5)
    {
        for (int frame = 0; frame < numFrames; ++frame)
        {
            if (frame % framesPerSpectrum == 0)
                addSpectrum (spectrum);

            advance();
        }
    }

    // The weighting holds decibels for each band of the grid; left empty, it changes nothing.
    double levelAt (double frequency, const std::vector<double>& weighting = {}) const
    {
        std::vector<double> curve;
        getCurve (weighting, curve);
        return curve[bandAt (frequency)];
    }
};

// Only names the file; nothing is created here.
juce::File inHome (const char* name)
{
    return juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile (name);
}

// Builds the expected text without toFloatBlock, so that a mistake there can't hide. JUCE's base
// 64 begins with the number of bytes and a dot.
juce::String encode (std::vector<float> floats)
{
    return juce::MemoryBlock (floats.data(), floats.size() * sizeof (float)).toBase64Encoding();
}

// A file that doesn't open fails the test and gives an empty record, so a caller that indexes the
// result relies on the file being good. EXPECT is used because ASSERT can't stand in a function
// that returns a value.
PlotData analyse (const juce::File& file)
{
    FileAnalysis analysis (file, Precision::medium, Window::hann);

    EXPECT_TRUE (analysis.isOpen()) << file.getFileName();

    // The result is taken only after proceed() has returned false.
    while (analysis.isOpen() && analysis.proceed()) {}

    return analysis.isOpen() ? analysis.getResult() : PlotData();
}

//==============================================================================
TEST (DisplayGrid, HasTheBinsAtTheLowEndAndEqualPitchStepsAbove)
{
    const auto& centres = grid.getFrequencies();
    EXPECT_EQ (centres[0], 5.0);
    // Band 112 is the 113th bin, 113 * 5 Hz. From the next band on the steps are equal in pitch.
    EXPECT_EQ (centres[112], 565.0);
    EXPECT_NEAR (centres[114] / centres[113], std::pow (7800.0, 1.0 / 1023.0), 1.0e-12);
    EXPECT_NEAR (centres.back(), 31200.0, 1.0e-6);
    // No neighbours with the left one greater or equal means that the centres rise strictly, as
    // bandAt needs.
    EXPECT_EQ (std::ranges::adjacent_find (centres, std::greater_equal()), centres.end());
}

// Powers are joined by straight lines, and beyond the first and last frequency there is nothing.
// The band's edges are the geometric means of neighbouring centres, such as sqrt (95 * 100).
TEST (DisplayGrid, MapsAnyFrequencies)
{
    // The band of 100 Hz reaches from 97.47 to 102.47.
    const double low = std::sqrt (9500.0), high = std::sqrt (10500.0);

    // In the second case the line rises to 3 and falls again within 2 Hz, an area of 3 spread over
    // the band's 5 Hz. A single point has no width, so it has a maximum but no mean. Repeated
    // frequencies do no harm, and arrays of unequal length count as empty.
    const struct { std::vector<double> frequencies, powers; double mean, maximum; } cases[] =
    {
        { { 0.0, 200.0 },                       { 0.0, 200.0 },             (low + high) / 2.0,             100.0 },
        { { 0.0, 99.0, 100.0, 101.0, 200.0 },   { 0, 0, 3.0, 0, 0 },        3.0 / (high - low),             3.0 },
        { { 0.0, 100.0 },                       { 2.0, 2.0 },               2.0 * (100.0 - low) / (high - low), 2.0 },
        { { 100.0, 200.0 },                     { 2.0, 2.0 },               2.0 * (high - 100.0) / (high - low), 2.0 },
        { { 0.0, 90.0 },                        { 2.0, 2.0 },               0.0,                            0.0 },
        { { 110.0, 200.0 },                     { 2.0, 2.0 },               0.0,                            0.0 },
        { { 100.0 },                            { 2.0 },                    0.0,                            2.0 },
        { { 0.0, 100.0, 100.0, 200.0 },         { 2.0, 2.0, 2.0, 2.0 },     2.0,                            2.0 },
        { { 0.0, 50.0, 200.0 },                 { 2.0, 2.0 },               0.0,                            0.0 },
        { {},                                   {},                         0.0,                            0.0 },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (&c - cases);
        std::vector<double> bands;
        grid.mapToDisplayBands (c.frequencies, c.powers, Reduction::mean, bands);
        EXPECT_NEAR (bands[bandAt (100.0)], c.mean, 1.0e-9);
        grid.mapToDisplayBands (c.frequencies, c.powers, Reduction::maximum, bands);
        EXPECT_NEAR (bands[bandAt (100.0)], c.maximum, 1.0e-9);
    }
}

TEST (AnalyserView, DecodesTwoChannels)
{
    // With 0.3 and -0.5 the channels have powers of 0.09 and 0.25. The average is their mean for
    // rms but the louder one for peak. Sum and difference are halved before squaring: (-0.2 / 2)²
    // = 0.01 and (0.8 / 2)² = 0.16.
    const struct { Decode decode; Detection detection; double power; } cases[] =
    {
        { Decode::average, Detection::rms, 0.17 },  { Decode::average, Detection::peak, 0.25 },
        { Decode::left, Detection::rms, 0.09 },     { Decode::right, Detection::rms, 0.25 },
        { Decode::sum, Detection::peak, 0.01 },     { Decode::difference, Detection::peak, 0.16 },
    };

    for (const auto& c : cases)
    {
        View view (c.detection, Timing::fast);
        view.setDecode (c.decode);
        // 200 frames are enough for the fast timing to settle within 0.001 dB.
        view.play (makeFlatSpectrum (0.3, -0.5), 200);
        EXPECT_NEAR (view.levelAt (3000.0), 10.0 * std::log10 (c.power), 0.001) << &c - cases;
    }
}

TEST (AnalyserView, NoiseIsAsHighInEachPrecision)
{
    // Noise puts half the power into a bin of half the width, so levels are referred to 5 Hz: for
    // 2.5 Hz the gain is 10 log10 (5 / 2.5) = 3.01 dB. Widths near 5 Hz, or far from the known
    // ones, get no gain.
    const struct { double binWidth, gainDb; } cases[] =
    {
        { 10.0, -3.0103 }, { 5.0, 0.0 }, { 2.5, 3.0103 },
        { 4.78515625, 0.0 },        // at 44.1 kHz; a tone has the same height as at 48 kHz
        { 0.5, 0.0 },               // no precision of ours
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.binWidth);
        const auto spectrum = makeFlatSpectrum (0.1, 0.1, 0.0, c.binWidth);
        auto record = std::make_shared<PlotData>();
        record->frequencies = spectrum.frequencies;
        // The power of amplitude 0.1, so that both views should stand at -20 dB before the gain.
        record->peaks.fill (std::vector (spectrum.bins.size(), 0.01));
        record->means = record->peaks;

        for (const auto detection : { Detection::peak, Detection::rms })
        {
            View live (detection, Timing::fast), stored (detection, Timing::fast);
            live.play (spectrum, 200);
            stored.setStoredData (record);
            EXPECT_NEAR (live.levelAt (3000.0), -20.0 + c.gainDb, 0.001);
            EXPECT_NEAR (stored.levelAt (3000.0), -20.0 + c.gainDb, 0.001);
            // The gain belongs to the display alone; a copy that contained it would get it twice
            // when loaded again.
            EXPECT_EQ (stored.copyToPlotData().peaks, record->peaks) << "it's saved as it was";
        }
    }
}

TEST (AnalyserView, TakesTheHighestOrTheMeanOfTheSpectraInOneFrame)
{
    for (const auto& [detection, power] : { std::pair (Detection::peak, 1.0), { Detection::rms, 0.5 } })
    {
        View view (detection, Timing::fast);

        for (int frame = 0; frame < 200; ++frame)
        {
            // The loud spectra are in the middle, so a view that kept only the first or the last
            // one would fail. The mean of the powers 0, 1, 1, 0 is 0.5.
            for (const double amplitude : { 0.0, 1.0, 1.0, 0.0 })
                view.addSpectrum (makeFlatSpectrum (amplitude, amplitude));

            view.advance();
        }

        EXPECT_NEAR (view.levelAt (1000.0), 10.0 * std::log10 (power), 0.001);
    }
}

TEST (AnalyserView, ARisingPeakNeitherFallsNorPassesItsLevel)
{
    for (const int framesPerSpectrum : { 1, 2, 3, 5 })
    {
        View view (Detection::peak, Timing::slow);
        // Silence comes first in the same rhythm, so the rise begins from a low level with spectra
        // already arriving regularly.
        view.play (makeFlatSpectrum (0.0, 0.0), 60, framesPerSpectrum);

        for (int spectrum = 0; spectrum < 10; ++spectrum)
        {
            view.play (makeFlatSpectrum (0.1, 0.1), framesPerSpectrum, framesPerSpectrum);
            // Checked after each spectrum's frames, so that an overshoot on the way up is found
            // and not just a wrong final level.
            EXPECT_LE (view.levelAt (1000.0), -19.999) << framesPerSpectrum << ", " << spectrum;
        }

        EXPECT_NEAR (view.levelAt (1000.0), -20.0, 0.001);

        // The next hit comes while the first one still fades.
        view.play (makeFlatSpectrum (0.0, 0.0), 20, framesPerSpectrum);
        const double faded = view.levelAt (1000.0);
        // One spectrum and one frame: even the first step towards the new hit must not go below
        // the faded level.
        view.play (makeFlatSpectrum (0.1, 0.1), 1);
        EXPECT_GE (view.levelAt (1000.0), faded) << framesPerSpectrum;
    }
}

TEST (AnalyserView, FallsByItsTimingAndThenRests)
{
    View peak (Detection::peak, Timing::slow), rms (Detection::rms, Timing::slow);

    for (auto* view : { &peak, &rms })
    {
        view->play (makeFlatSpectrum (1.0, 1.0), 2000);
        view->play (makeFlatSpectrum (0.0, 0.0), 50);
    }

    EXPECT_NEAR (peak.levelAt (1000.0), floorDb * (1.0 - std::exp (-1.0)), 1.0);
    EXPECT_NEAR (rms.levelAt (1000.0), 10.0 * std::log10 (std::exp (-0.5 / 1.581)), 0.05);

    const double before = rms.levelAt (1000.0);
    // Switching the detection must go on from the level that is shown, without a jump.
    rms.setDetection (Detection::peak, Timing::slow);
    EXPECT_NEAR (rms.levelAt (1000.0), before, 1.0e-9);

    peak.play (makeFlatSpectrum (0.0, 0.0), 1000);
    // Takes the flag left by the fall, so that the next call speaks only of the ten frames after
    // it.
    peak.takeChanged();
    peak.play (makeFlatSpectrum (0.0, 0.0), 10);
    EXPECT_FALSE (peak.takeChanged());
    // A weighting of +20 dB must not lift a band that is on the floor.
    EXPECT_EQ (peak.levelAt (1000.0, std::vector<double> (grid.size(), 20.0)), floorDb);
}

TEST (AnalyserView, InfiniteTimingKeepsEverythingUntilTheReset)
{
    // Each detection has its own decode, and knows also what was heard while the other one was chosen.
    const std::pair<Detection, double> powers[] = { { Detection::peak, 1.0 }, { Detection::rms, 0.15625 } };

    // The outer loop chooses the detection that is active while the sound plays, the inner one
    // reads both. The rms power is the mean over all 200 frames: (50 * 0.5 + 50 * 0.125 + 100 * 0)
    // / 200 = 0.15625.
    for (const auto& [first, _] : powers)
    {
        View view (first, Timing::infinite);
        view.reset();
        view.play (makeFlatSpectrum (1.0, 0.0, 0.3), 50);
        view.play (makeFlatSpectrum (0.5, 0.0, -0.1), 50);
        // The offset is averaged with its sign: 0.3 and -0.1 for equal times give 0.1, or -20 dB.
        EXPECT_NEAR (view.getDcLevelDb(), -20.0, 1.0e-6);
        view.play (makeFlatSpectrum (0.0, 0.0, 0.1), 100);

        for (const auto& [detection, power] : powers)
        {
            view.setDetection (detection, Timing::infinite);
            EXPECT_NEAR (view.levelAt (1000.0), 10.0 * std::log10 (power), 1.0e-6);
        }

        view.reset();
        EXPECT_EQ (view.levelAt (1000.0), floorDb);
    }
}

TEST (AnalyserView, InfiniteTimingBeginsWithTheCurveThatIsShown)
{
    for (const auto detection : { Detection::peak, Detection::rms })
    {
        View view (detection, Timing::fast);
        view.play (makeFlatSpectrum (0.1, 0.1), 200);

        // The first round keeps the detection and the others switch it, so the curve must survive
        // both.
        for (const auto next : { detection, Detection::peak, Detection::rms })
        {
            view.setDetection (next, Timing::infinite);
            EXPECT_NEAR (view.levelAt (1000.0), -20.0, 1.0e-3);
        }
    }
}

TEST (AnalyserView, SmoothingSpreadsAPeakOverItsWidthAndKeepsTheFloor)
{
    auto spectrum = makeFlatSpectrum (0.01, 0.01);
    // Bins 400 and 2 are 2000 Hz and 10 Hz, at 0 dB above a bed of -40 dB.
    spectrum.bins[400].real = spectrum.bins[2].real = 1.0;
    View view (Detection::peak, Timing::fast);
    view.setSmoothing (Smoothing::thirdOctave);
    view.play (spectrum, 100);

    // A third of an octave at 10 Hz is narrower than the 5 Hz between bands, so nothing is spread.
    EXPECT_NEAR (view.levelAt (10.0), 0.0, 0.001);
    // A third of an octave holds about 26.4 bands here, and 1 / 26.4 of the power is -14.2 dB.
    EXPECT_NEAR (view.levelAt (2000.0), -14.2, 0.3);
    EXPECT_GT (view.levelAt (2400.0), -25.0);
    EXPECT_NEAR (view.levelAt (2600.0), -40.0, 0.001);
    EXPECT_NEAR (view.levelAt (1500.0), -40.0, 0.001);
}

TEST (AnalyserView, ShowsASavedPlotUnchangedUntilLiveSoundComes)
{
    auto spectrum = makeFlatSpectrum (0.01, 0.01);
    spectrum.bins[400].real = 1.0;
    // The copy has another detection and timing on purpose: neither may alter a stored plot.
    View live (Detection::peak, Timing::fast), copy (Detection::rms, Timing::infinite);
    live.play (spectrum, 100);

    // The detour through text rounds to floats, hence the wider tolerance below.
    const auto record = PlotData::fromFloatBlock (live.copyToPlotData().toFloatBlock());
    EXPECT_FALSE (record->hasCurvePerDecode());
    copy.setStoredData (std::make_shared<PlotData> (*record));
    // A reset clears what was measured, but not a stored record.
    copy.reset();

    for (const double frequency : { 100.0, 1990.0, 2000.0, 2010.0, 10000.0 })
        EXPECT_NEAR (copy.levelAt (frequency), live.levelAt (frequency), 1.0e-4) << frequency;

    // A single spectrum drops the record. The old 0 dB at 2000 Hz must not linger in the new
    // curve.
    copy.play (makeFlatSpectrum (0.1, 0.1), 1);
    EXPECT_EQ (copy.getStoredData(), nullptr);
    EXPECT_NEAR (copy.levelAt (2000.0), -20.0, 1.0e-6);
}

//==============================================================================
TEST (MaskingModel, AToneMasksItsNeighboursAndSilenceLeavesTheThresholdInQuiet)
{
    AuditoryMaskingModel model;
    model.setFrequencies (grid.getFrequencies());
    std::vector<double> power (grid.size()), quiet, threshold;
    // All powers are zero here, so this is the threshold in quiet, kept to compare with the masked
    // one.
    model.computeThreshold (power, quiet);
    EXPECT_NEAR (10.0 * std::log10 (quiet[bandAt (100.0)]), 22.967 + 0.0001 - 137.427, 0.02);

    power[bandAt (1000.0)] = 1.0;
    model.computeThreshold (power, threshold);
    EXPECT_GT (threshold[bandAt (1100.0)], 1.0e-4);
    // The tone stays above its own threshold, so it doesn't mask itself.
    EXPECT_LT (threshold[bandAt (1000.0)], 0.1);
    // 1400 and 714 Hz are equally far from the tone in pitch, and masking reaches further upwards.
    // At 4000 Hz it has ended, leaving exactly the quiet value.
    EXPECT_GT (threshold[bandAt (1400.0)], threshold[bandAt (714.0)]);
    EXPECT_EQ (threshold[bandAt (4000.0)], quiet[bandAt (4000.0)]);

    // Noise masks what is 6 dB below it.
    model.computeThreshold (std::vector<double> (grid.size(), 1.0), threshold);
    EXPECT_NEAR (10.0 * std::log10 (threshold[bandAt (3000.0)]), -6.0, 0.3);
}

//==============================================================================
TEST (PlotData, KeepsItsArraysInOrder)
{
    // Read as length and values: two frequencies 10 and 20, then the five peak curves {1, 2},
    // three empty ones and {3}, then the five mean curves {4, 5}, three empty ones and {6}.
    const auto text = encode ({ 2, 10, 20, 2, 1, 2, 0, 0, 0, 1, 3, 2, 4, 5, 0, 0, 0, 1, 6 });
    // A line break inside the text must be ignored.
    auto record = PlotData::fromFloatBlock (text.substring (0, 20) + "\r\n" + text.substring (20));
    ASSERT_TRUE (record);
    EXPECT_EQ (record->frequencies, (std::vector { 10.0, 20.0 }));
    EXPECT_EQ (record->peaks[4], std::vector { 3.0 });
    EXPECT_EQ (record->means[0], (std::vector { 4.0, 5.0 }));
    EXPECT_TRUE (record->hasCurvePerDecode());
    EXPECT_EQ (record->toFloatBlock(), text);

    record->clear();
    // The lengths and the frequencies stay, and only the curves' values turn to zero.
    EXPECT_EQ (record->toFloatBlock(), encode ({ 2, 10, 20, 2, 0, 0, 0, 0, 0, 1, 0, 2, 0, 0, 0, 0, 0, 1, 0 }));
}

TEST (PlotData, RefusesDamagedTexts)
{
    // The ten zeros that are added are the lengths of ten empty curves.
    const auto withEmptyCurves = [] (std::vector<float> floats)
    {
        floats.resize (floats.size() + 10);
        return encode (floats);
    };

    // Shows that the undamaged text is accepted, so the refusals below come from the damage alone.
    ASSERT_TRUE (PlotData::fromFloatBlock (withEmptyCurves ({ 1, 5 })));

    // Among these are byte counts that the text doesn't fill, one float too many, and a length of
    // 2 that swallows the first curve's length. Then come lengths that are negative, broken or
    // huge, a frequency that is NaN, and frequencies that fall.
    for (const auto& text : juce::StringArray { "", "44", "0.", ".AAAA", "-1.AAAA", "3000000000.AAAA",
                                                "999999999.AAAA", "3.AAAA",
                                                withEmptyCurves ({ 1, 5 }).dropLastCharacters (3),
                                                withEmptyCurves ({ 1, 5 }).replace (".....", "..?.."),
                                                withEmptyCurves ({ 1, 5, 0 }), withEmptyCurves ({ 2, 5 }),
                                                withEmptyCurves ({ -1, 5 }), withEmptyCurves ({ 1.5f, 5 }),
                                                withEmptyCurves ({ 1.0e30f, 5 }), withEmptyCurves ({ 1, NAN }),
                                                withEmptyCurves ({ 2, 6, 5 }) })
        EXPECT_FALSE (PlotData::fromFloatBlock (text)) << text;
}

//==============================================================================
TEST (FileAnalysis, FindsASineInEachFormat)
{
    const auto offered = juce::StringArray::fromTokens (getSoundFileWildcard(), ";", {});

    for (const char* name : { "sine.wav", "SINE.WAV", "sine.aiff", "sine.flac", "sine.ogg", "sine.mp3" })
    {
        SCOPED_TRACE (name);
        // The comparison is case-sensitive, so the wildcard has to offer *.WAV beside *.wav.
        EXPECT_TRUE (offered.contains ("*" + inHome (name).getFileExtension()));
        writeSoundFile (inHome (name), { makeSine<float> (0.5, 480001, 1000.0, 48000.0), std::vector<float> (480001) },
                        48000.0);
        const auto record = analyse (inHome (name));
        // An assertion, because the lines below index the arrays.
        ASSERT_EQ (record.frequencies.size(), 4801u);
        EXPECT_EQ (record.frequencies[200], 1000.0);

        // The window leaves two thirds of the power in the middle bin.
        const double power = 0.25 / 1.5, shares[] = { 0.5, 1.0, 0.0, 0.25, 0.25 };

        // The sine is only in the left channel. The average therefore has half its power, and sum
        // and difference (0.5 / 2)², a quarter. Peaks differ in the average alone, which takes the
        // louder channel.
        for (size_t decode = 0; decode < numDecodes; ++decode)
        {
            EXPECT_NEAR (record.means[decode][200], power * shares[decode], 0.02 * power);
            EXPECT_NEAR (record.peaks[decode][200], decode == 0 ? power : power * shares[decode], 0.04 * power);
        }
    }
}

TEST (FileAnalysis, AFileStandsWhereTheSameSoundStandsLive)
{
    // Of a drum, which begins at its loudest and is shorter than a frame; and of a longer sound.
    static constexpr struct { int before, length, after; } cases[] = { { 0, 5000, 0 }, { 50000, 5000, 70000 },
                                                                       { 0, 60001, 0 } };
    // A fixed seed gives the same noise in each run.
    juce::Random random (1);

    for (const auto& [before, length, after] : cases)
    {
        SCOPED_TRACE (before + length);
        std::vector<float> sound (size_t (before + length + after));

        for (int i = 0; i < length; ++i)
            sound[size_t (before + i)] = (random.nextFloat() - 0.5f) * std::exp (-float (i) / 2000.0f);

        // What is no sound is left out, in both.
        if (length > 50000)
            sound[40000] = 100000.0f;

        writeSoundFile (inHome ("noise.wav"), { sound }, 44100.0, 32);
        const auto record = analyse (inHome ("noise.wav"));
        // A mono file fills both channels alike, so their difference is zero.
        EXPECT_EQ (record.means[1], record.means[2]);
        EXPECT_EQ (std::ranges::max (record.peaks[4]), 0.0);

        View live (Detection::rms, Timing::infinite), file (Detection::rms, Timing::infinite);
        file.setStoredData (std::make_shared<PlotData> (record));
        SpectrumAnalysis analysis;
        analysis.prepare ({});

        // Silences by hand the block of 32 samples that sample 40000 begins, as 40000 = 1250 * 32.
        // loadBlock likewise drops a whole block for one sample that is too loud.
        if (length > 50000)
            std::fill_n (sound.begin() + 40000, 32, 0.0f);

        // The sound's first and last samples are in as many frames as others.
        constexpr size_t hop = 2304, silence = 3 * hop;
        // Rounds up to whole hops before adding three more: 5000 samples become 3 + 3 hops, and
        // with the silence in front 9. Without whole hops the last samples would miss a frame.
        sound.resize ((sound.size() + hop - 1) / hop * hop + silence);
        sound.insert (sound.begin(), silence, 0.0f);

        int numSpectra = 0;

        for (const float sample : sound)
            if (Spectrum spectrum; analysis.push (sample))
            {
                // The spectrum is made as soon as push() reports one, before further samples go
                // in.
                analysis.makeSpectrum (spectrum);
                live.addSpectrum (spectrum);
                ++numSpectra;
            }

        for (const auto detection : { Detection::rms, Detection::peak })
            for (const double frequency : { 50.0, 500.0, 5000.0 })
            {
                live.setDetection (detection, Timing::infinite);
                file.setDetection (detection, Timing::infinite);

                // The file's mean doesn't count the silence around it.
                const double silenceDb = detection == Detection::rms
                                       ? 10.0 * std::log10 (numSpectra / (numSpectra - 3.0)) : 0.0;
                // With 9 live spectra, for example, the file's mean would be over 6 and stand 10
                // log10 (9 / 6) = 1.76 dB higher. Peaks need no such correction.
                EXPECT_NEAR (file.levelAt (frequency), live.levelAt (frequency) + silenceDb, 1.0e-6) << frequency;
                // Keeps the comparison from passing just because both are silent.
                EXPECT_GT (file.levelAt (frequency), -80.0) << frequency;
            }
    }
}

TEST (FileAnalysis, RefusesWhatItCantAnalyse)
{
    inHome ("text.wav").replaceWithText ("RIFF and no more");
    writeSoundFile (inHome ("slow.wav"), { makeSine<float> (0.5, 100) }, 500.0);

    const auto sine = makeSine<float> (0.5, 10000);
    writeSoundFile (inHome ("mono.ogg"), { sine }, 48000.0);
    writeSoundFile (inHome ("chain.ogg"), { sine, sine }, 48000.0);
    // JUCE opens an existing file at its end, so this appends a second stream with one channel to
    // the first with two.
    juce::FileOutputStream (inHome ("chain.ogg")).writeFromInputStream (*inHome ("mono.ogg").createInputStream(), -1);

    // Opening a pipe that nobody writes to would block, so the analysis has to turn it down
    // without waiting.
    ASSERT_EQ (mkfifo (inHome ("pipe.wav").getFullPathName().toRawUTF8(), 0600), 0);

    for (const char* name : { "text.wav", "slow.wav", "missing.wav", "chain.ogg", "pipe.wav" })
        EXPECT_FALSE (FileAnalysis (inHome (name), {}, {}).isOpen()) << name;
}

TEST (FileAnalysis, WhatAFileLacksIsSilent)
{
    const double power = 0.25 / 1.5;

    for (const char* name : { "cut.wav", "cut.aiff", "cut.flac" })
        for (const double share : { 0.75, 0.25 })
        {
            const auto file = inHome (name);
            writeSoundFile (file, { makeSine<float> (0.5, 480000, 1000.0, 48000.0) }, 48000.0);
            // The header still claims the whole length. The missing part counts as silence in the
            // mean, so 0.75 of the file gives 0.75 of the power, while the peak stays whole.
            std::filesystem::resize_file (file.getFullPathName().toStdString(),
                                          size_t (share * double (file.getSize())));
            const auto record = analyse (file);
            EXPECT_NEAR (record.means[0][200], share * power, 0.02 * power) << name;
            EXPECT_NEAR (record.peaks[0][200], power, 0.04 * power) << name;
        }

    // A small file may claim years of sound.
    const auto file = inHome ("years.wav");
    writeSoundFile (file, { makeSine<float> (0.5, 10000, 1000.0, 48000.0) }, 48000.0);

    {
        // Turns the header into RF64, whose ds64 chunk holds 64-bit sizes: the whole file's at 20
        // and the sound data's at 28. The inner scope closes the stream before the file is
        // analysed.
        juce::FileOutputStream output (file);
        output.setPosition (0);
        output << "RF64";
        output.setPosition (12);
        output << "ds64";
        output.setPosition (20);
        output.writeInt64 (4ll << 40);
        output.writeInt64 (3ll << 40);
    }

    const auto record = analyse (file);
    // The mean is taken over the claimed length. 10000 samples out of some 2^40 leave about 1e-8
    // of the power, which is tiny but not zero.
    EXPECT_GT (record.means[0][200], 0.0);
    EXPECT_LT (record.means[0][200], 1.0e-6 * power);
}

TEST (FileAnalysis, ReadsAFileFromAPipeToItsEnd)
{
    const auto file = inHome ("piped.wav");
    writeSoundFile (file, { makeSine<float> (0.5, 480000, 1000.0, 48000.0) }, 48000.0);

    // A program that writes to a pipe can't go back to fill in the size, so it leaves a huge one.
    // Such sizes mean "to the end of the file" and must not dilute the mean, unlike the claims
    // above.
    for (const auto claimedBytes : { 0x7ffff000u, 0xffffffffu })
    {
        {
            juce::FileOutputStream output (file);
            // The size stands in the four bytes before the data, which is 480000 samples of three
            // bytes at the end of the file.
            output.setPosition (file.getSize() - 3 * 480000 - 4);
            output.writeInt (int (claimedBytes));
        }

        EXPECT_NEAR (analyse (file).means[0][200], 0.25 / 1.5, 0.005);
    }
}

//==============================================================================
TEST (PlotText, NamesNotesAndIntervals)
{
    // 16.36 and 16.35 Hz lie on either side of C0, and 8134 Hz is just past the point where B8
    // would round up to C9. Cents are cut off, not rounded: 445 Hz is 19.6 above A4.
    for (const auto& [frequency, name] : std::initializer_list<std::pair<double, const char*>> {
             { 440.0, "A4 0" }, { 261.63, "C4 0" }, { 445.0, "A4 19" }, { 30.0, "B0 -49" }, { 100.0, "G2 34" },
             { 16.36, "C0 0" }, { 16.35, "" }, { 8000.0, "B8 21" }, { 8134.0, "" }, { 0.0, "" } })
        EXPECT_EQ (getNoteName (frequency, 440.0), name);

    EXPECT_EQ (getNoteName (442.0, 442.0), "A4 0");

    // 24.6 semitones would round to 25, for which there is no name.
    for (const auto& [semitones, name] : std::initializer_list<std::pair<double, const char*>> {
             { 12.0, "Octave" }, { 7.25, "Perf 5th +25c" }, { 7.75, "Min 6th -25c" }, { 24.25, "2 Octaves +25c" },
             { 24.6, "" } })
        EXPECT_EQ (getIntervalName (semitones / 12.0), name);
}

TEST (PlotText, ColoursRunFromRedToBlue)
{
    const auto rainbow = getPlotColour (false, 12);
    EXPECT_EQ (getPlotColour (true, 12), juce::Colours::white);
    // Position 0.2 is 632 nm and 0.9 is 464 nm, well inside the red and the blue.
    EXPECT_GT (getSpectrumColourAt (rainbow, 0.2f).getRed(), 2 * getSpectrumColourAt (rainbow, 0.2f).getBlue());
    EXPECT_GT (getSpectrumColourAt (rainbow, 0.9f).getBlue(), 2 * getSpectrumColourAt (rainbow, 0.9f).getRed());
    EXPECT_EQ (getSpectrumColourAt (getPlotColour (false, 3), 0.3f), juce::Colour (0xffcde399));
}

} // namespace
} // namespace qelt::lumen
