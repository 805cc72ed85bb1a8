// Shows the spectrum of a sound file as QELT Lumen sees it, in text and as a picture.
#include "lumen/LumenProcessor.h"
#include "common/SafeFile.h"
#include "lumen/engine/WeightingCurve.h"
#include <iostream>
#include <juce_audio_formats/juce_audio_formats.h>
#include <numeric>
#include <thread>

using namespace qelt;

// Goes to fail() when no sound is named or two files of one kind are given, so it ends up on the
// error stream with exit code 1.
static const char* const usage =
    "lumen-probe SOUND [PICTURE.png] [PROGRAM.js] [PARAMETER=VALUE]...\n"
    "    Plays a WAV or AIFF file to QELT Lumen and shows the mean spectrum of its first two channels; 0 dB is\n"
    "    a full-scale sine in both. The parameters that matter, with their values unless you give others:\n"
    "        fftPrecision=Medium             or Low, High\n"
    "        fftWindowTypeParam=BH7          or None, Hann, BH4\n"
    "        \"fftWeighting=No Weighting\"     or A-weighting, \"Slope 3 dB/Oct\", \"User 1\" and so on\n"
    "    A slope program, whose main(f) gives decibels at a frequency, takes the place of the weighting.";

// The exception unwinds through run() to main(), which prints the message and returns 1. As this
// never returns, the code after a check may rely on it.
[[noreturn]] static void fail (const juce::String& message)
{
    throw std::runtime_error (message.toStdString());
}

/** The mean and the highest power of each bin. */
struct SoundSpectrum
{
    // Entry k of the vectors stands for k * binWidth Hz. This must be set and both vectors sized
    // before add(), which divides by it and doesn't make them longer.
    double binWidth = 0.0;
    // mean holds sums of power until analyse() divides them by count.
    std::vector<double> mean, highest;
    int count = 0;

    void add (const Spectrum& spectrum)
    {
        // One past the last bin gives the end of the vectors, so that the last bin's width can be
        // found as well and its entries stop there.
        const auto getIndex = [&] (size_t i)
        {
            return i < spectrum.bins.size() ? size_t (std::lround (spectrum.frequencies[i] / binWidth)) : mean.size();
        };
        // The mean of both channels' powers: a sound in one channel alone is 3 dB lower than the
        // same sound in both.
        const auto getPower = [] (S_Sample x) { return 0.5 * (x[0] * x[0] + x[1] * x[1]); };

        for (size_t i = 0; i < spectrum.bins.size(); ++i)
        {
            // With dual resolution some stand for two.
            const size_t index = getIndex (i), width = juce::jlimit (size_t (1), size_t (2), getIndex (i + 1) - index);
            // If one bin is at entry 10 and the next at 12, entries 10 and 11 each get half the
            // first one's power, and sums over a band or a tone stay right.
            const double power = (getPower (spectrum.bins[i].real) + getPower (spectrum.bins[i].imaginary))
                               / double (width);

            for (size_t k = index; k < index + width; ++k)
            {
                mean[k] += power;
                highest[k] = std::max (highest[k], power);
            }
        }

        ++count;
    }

    // Adds the mean powers up and doesn't average them. The low edge is inside and the high one
    // outside, so a bin on the edge of two bands counts once.
    double getMeanBetween (double low, double high) const
    {
        double sum = 0.0;

        for (size_t k = size_t (std::ceil (low / binWidth)); k < mean.size() && double (k) * binWidth < high; ++k)
            sum += mean[k];

        return sum;
    }
};

// The lowest result is -200 dB, which also stands for a power of 0.
static double toDecibels (double power)     { return 10.0 * std::log10 (std::max (power, 1.0e-20)); }

static juce::File toFile (const juce::String& path)
{
    return juce::File::getCurrentWorkingDirectory().getChildFile (path);
}

//==============================================================================
/** Whether the sound ends 60 dB below its peak, such as a drum or an impulse. */
static bool diesAway (juce::AudioFormatReader& reader, int numLastSamples)
{
    const auto getPeak = [&] (juce::int64 start)
    {
        float low[2], high[2];
        reader.readMaxLevels (start, reader.lengthInSamples - start, low[0], high[0], low[1], high[1]);
        return std::max ({ -low[0], high[0], -low[1], high[1] });
    };

    // Silence gives 0 < 0, so it doesn't count as dying away.
    return getPeak (juce::jmax (juce::int64 (0), reader.lengthInSamples - numLastSamples)) < 0.001f * getPeak (0);
}

// Plays the sound block by block and takes one spectrum for each. The parameters must be set
// before, with a visible plot of the input, or the wait in the loop has no end.
static SoundSpectrum analyse (LumenProcessor& processor, juce::AudioFormatReader& reader)
{
    const double rate = reader.sampleRate;
    const auto& params = processor.getParams();
    const auto settings
        = getAnalysisSettings (rate, Precision (params.getParameter (lumen::fftPrecision).getIntValue()), Window::none);
    // With a frame of 8192 samples and an overlap of 4, for example, the hop is 2048.
    const int frameLength = chooseFftSize (rate, settings.resolutionHz), hop = frameLength / settings.overlap;

    // The first frame is played at once, and none of it may get lost.
    if (frameLength > FftAnalyser::capacity)
        fail ("At this sample rate, choose a lower fftPrecision.");

    processor.getBus (true, 1)->enable (false);
    processor.prepareToPlay (rate, hop);
    // The bin width depends on the sample rate, so it is fetched after prepareToPlay().
    processor.fetchValue (LumenProcessor::binWidth);
    SoundSpectrum sum { processor.getStoredValue (LumenProcessor::binWidth) };
    // A frame of 8192 samples has 4097 bins, from 0 Hz to half the sample rate.
    sum.mean.resize (size_t (frameLength / 2 + 1));
    sum.highest = sum.mean;

    juce::AudioBuffer<float> buffer (2, frameLength);
    juce::MidiBuffer midi;
    // Takes away a spectrum that may be waiting already, so that the first one in the loop belongs
    // to the first block.
    processor.fetchValue (LumenProcessor::newInputSpectrum);

    // A steady sound fills its frames: cut off in the middle of one, it would spread over all frequencies. Any other
    // passes through them with silence around it, for the window hides what stands at a frame's edge only.
    const bool isSteady = reader.lengthInSamples >= frameLength && ! diesAway (reader, hop);
    // With a frame of 8192 and a hop of 2048 this is 6144. The first frame then ends with the
    // first 2048 samples, and sample 0 lies in four frames, as one in the middle does.
    const int silence = isSteady ? 0 : frameLength - hop;

    // The first spectrum comes after a whole frame, then there is one for each hop.
    for (juce::int64 position = -silence; position == -silence || position + hop <= reader.lengthInSamples + silence;)
    {
        // The reader puts zeros where there is no sound, before its start or after its end, and
        // copies a mono sound to both channels.
        reader.read (&buffer, 0, buffer.getNumSamples(), position, true, true);
        position += buffer.getNumSamples();
        processor.processBlock (buffer, midi);

        // The next block waits until this one's spectrum has been fetched, so that none is
        // replaced before it is counted.
        while (! processor.fetchValue (LumenProcessor::newInputSpectrum))
            std::this_thread::yield();

        sum.add (*Spectrum::from (processor.getStoredValue (LumenProcessor::newInputSpectrum)));
        buffer.setSize (2, hop);
    }

    for (auto& power : sum.mean)
        power /= juce::jmax (1, sum.count);

    return sum;
}

/** As a display does, it has the weighting computed at about a thousand frequencies and draws lines between them. */
static void weight (SoundSpectrum& spectrum, const Weighting& weighting, const juce::String& program)
{
    static constexpr size_t numPoints = 1024;
    // The points go from entry 1, as 0 has no logarithm, to the last entry in equal ratios. With
    // 4097 entries, that is 1 to 4096.
    const double logOfLastBin = std::log (double (spectrum.mean.size() - 1));
    std::vector<double> frequencies;

    for (size_t i = 0; i < numPoints; ++i)
        frequencies.push_back (spectrum.binWidth * std::exp (logOfLastBin * double (i) / (numPoints - 1)));

    WeightingCurve curve;
    curve.setWeighting (weighting, program);
    curve.setFrequencies (frequencies);
    const auto& decibels = curve.getCurve();

    if (curve.getLastScriptError().isNotEmpty())
        fail ("The slope program has failed: " + curve.getLastScriptError());

    // The negation makes NaN fail too, as no comparison with it is true. The limit also keeps the
    // power factor below 10^100, well within a double.
    for (size_t i = 0; i < numPoints; ++i)
        if (! (std::abs (decibels[i]) < 1000.0))
            fail ("The slope program gives no usable gain at " + juce::String (frequencies[i], 1) + " Hz.");

    // Entry 0 keeps its unweighted power. The bands and the picture leave it out, and it is never
    // listed as a peak of its own.
    for (size_t k = 1; k < spectrum.mean.size(); ++k)
    {
        // The way back from an entry to the points: with a last entry of 4096, entry 64 is at log
        // 64 / log 4096 = 0.5, so at position 511.5, halfway between points 511 and 512.
        const double position = std::log (double (k)) / logOfLastBin * (numPoints - 1);
        // The last entry is at position 1023, and there is no point 1024. It takes points 1022 and
        // 1023 with a fraction of 1.
        const size_t below = std::min (size_t (position), numPoints - 2);
        const double gain
            = std::pow (10.0, std::lerp (decibels[below], decibels[below + 1], position - double (below)) / 10.0);
        spectrum.mean[k] *= gain;
        spectrum.highest[k] *= gain;
    }
}

//==============================================================================
static void printPeaks (const SoundSpectrum& spectrum)
{
    static constexpr size_t mostPeaks = 10;
    static constexpr double range = 100.0;

    // A tone is this many bins wide to each side, with any window.
    static constexpr size_t reach = 7;

    const auto& mean = spectrum.mean;
    // Entries from the highest mean to the lowest, so that the loop below can stop at the first
    // one that is too low.
    std::vector<size_t> order (mean.size());
    std::iota (order.begin(), order.end(), 0);
    std::ranges::sort (order, [&] (size_t a, size_t b) { return mean[a] > mean[b]; });

    /** Its power and its frequency. */
    std::vector<std::pair<double, double>> peaks;

    for (const size_t peak : order)
    {
        // A mean of 0 needs its own test: in silence the highest is 0 as well, and the range would
        // exclude nothing.
        if (peaks.size() == mostPeaks || mean[peak] == 0.0
            || toDecibels (mean[peak]) < toDecibels (mean[order[0]]) - range)
            break;

        // The indices are unsigned, so the subtraction must not pass 0: entry 3 gives the range 0
        // to 10.
        const size_t first = peak - std::min (peak, reach), last = std::min (peak + reach, mean.size() - 1);

        // With a higher bin in reach, this one is only on the slope of another peak.
        if (peak == 0 || *std::max_element (&mean[first], &mean[last] + 1) > mean[peak])
            continue;

        // The window spreads a tone over several bins. Their sum is its power, and their centre of
        // gravity gives a frequency finer than the bins: powers of 1 at entry 10 and 3 at entry 11
        // give 43 / 4 = 10.75.
        double power = 0.0, moment = 0.0;

        for (size_t k = first; k <= last; ++k)
        {
            power += mean[k];
            moment += mean[k] * double (k);
        }

        peaks.emplace_back (power, moment / power * spectrum.binWidth);
    }

    // A broad peak may have more power than a narrow one that is higher.
    std::ranges::sort (peaks, std::greater<>());
    std::cout << "\nHighest peaks\n";

    for (const auto& [power, frequency] : peaks)
        std::printf ("%10.1f Hz %8.1f dB\n", frequency, toDecibels (power));
}

static void printBands (const SoundSpectrum& spectrum)
{
    static constexpr int barLength = 60;
    static constexpr double range = 120.0;
    std::cout << "\nThird octaves\n";

    for (int band = -17; band <= 13; ++band)
    {
        // The edge is half a band as a ratio, about 1.122: the band at 1000 Hz goes from 891 to
        // 1122 Hz, where the next begins.
        const double centre = 1000.0 * std::pow (10.0, band / 10.0), edge = std::pow (10.0, 0.05);

        // The centres rise, so no later band has bins either. A band that is cut off by the last
        // bin still shows what it has.
        if (centre / edge > double (spectrum.mean.size() - 1) * spectrum.binWidth)
            break;

        const double level = toDecibels (spectrum.getMeanBetween (centre / edge, centre * edge));
        // 0 dB gives 60 characters, -60 dB gives 30, and -120 dB or less none. Above 0 dB the bar
        // grows no longer.
        const int length = juce::jlimit (0, barLength, juce::roundToInt ((1.0 + level / range) * barLength));
        std::printf ("%7.0f Hz %7.1f dB %s\n", centre, level, std::string (size_t (length), '#').c_str());
    }
}

//==============================================================================
static juce::Image drawPicture (const SoundSpectrum& spectrum)
{
    static constexpr int width = 1200, height = 600;
    static constexpr double lowest = 20.0, range = 120.0;
    const double highest = double (spectrum.mean.size() - 1) * spectrum.binWidth;
    // Equal ratios have equal widths, from 20 Hz at the left to the last bin at the right. If that
    // is at 24 kHz, 200 Hz is at 1200 * ln 10 / ln 1200, about 390. Bins below 20 Hz get a
    // negative x, outside the picture.
    const auto getX = [&] (double frequency)
    {
        return float (width * std::log (frequency / lowest) / std::log (highest / lowest));
    };
    // 0 dB is at the top, -60 dB at 300 and -120 dB at the bottom.
    const auto getY = [] (double decibels) { return float (-decibels / range * height); };

    juce::Image image (juce::Image::RGB, width, height, true);
    juce::Graphics g (image);
    g.fillAll (juce::Colour (0xff16181c));
    g.setFont (getRegularFont (14.0f));

    const auto drawLine = [&] (juce::Line<float> line, const juce::String& text)
    {
        g.setColour (juce::Colour (0xff3a3e46));
        g.drawLine (line);
        g.setColour (juce::Colour (0xffa0a4ac));
        g.drawSingleLineText (text, int (line.getStartX()) + 4, int (line.getStartY()) + 14);
    };

    for (const int frequency : { 50, 100, 200, 500, 1000, 2000, 5000, 10000, 20000, 50000 })
        if (frequency < highest)
            drawLine ({ getX (frequency), 0.0f, getX (frequency), float (height) },
                      frequency < 1000 ? juce::String (frequency) : juce::String (frequency / 1000) + "k");

    for (int level = -20; level > -range; level -= 20)
        drawLine ({ 0.0f, getY (level), float (width), getY (level) }, juce::String (level) + " dB");

    // The mean comes second so that it lies on top of the highest powers.
    for (const auto& [powers, colour] : { std::pair { &spectrum.highest, 0xff4a6fa5 }, { &spectrum.mean, 0xffffb347 } })
    {
        juce::Path curve;

        for (size_t k = 1; k < powers->size(); ++k)
        {
            const juce::Point<float> point { getX (double (k) * spectrum.binWidth), getY (toDecibels ((*powers)[k])) };

            if (k == 1)
                curve.startNewSubPath (point);
            else
                curve.lineTo (point);
        }

        g.setColour (juce::Colour (juce::uint32 (colour)));
        g.strokePath (curve, juce::PathStrokeType (1.5f));
    }

    return image;
}

static void writePicture (const juce::Image& image, const juce::File& file)
{
    // The picture is encoded in memory first, so that replaceFile() gets all of its data in one
    // call.
    juce::MemoryOutputStream png;
    juce::PNGImageFormat().writeImageToStream (image, png);

    if (const auto result = common::replaceFile (file, png.getData(), png.getDataSize()); result.failed())
        fail (result.getErrorMessage());
}

//==============================================================================
/** The files on the command line, told apart by their names: a second sound is never taken for the picture to write. */
struct Files
{
    void add (const juce::File& file)
    {
        auto& place = file.hasFileExtension ("png") ? picture : file.hasFileExtension ("js") ? program : sound;

        // The exchange stores the file and returns what was there before, which is an empty File
        // unless this kind comes a second time.
        if (std::exchange (place, file) != juce::File())
            fail (usage);
    }

    juce::File sound, picture, program;
};

/** NAME=VALUE */
static void setParameter (const ParamManager& params, const juce::String& argument)
{
    // Both parts are cut at the first =, so a value may contain another.
    const auto name = argument.upToFirstOccurrenceOf ("=", false, false);
    const auto found = std::find_if (params.begin(), params.end(), [&] (auto& p) { return p->getName() == name; });

    // The end is tested first, as it can't be dereferenced. A value that the parameter doesn't
    // take gives the same message as an unknown name.
    if (found == params.end() || ! (*found)->setValueFromText (argument.fromFirstOccurrenceOf ("=", false, false)))
        fail (argument.quoted() + " sets no parameter of QELT Lumen.");
}

static std::unique_ptr<juce::AudioFormatReader> openSound (const juce::File& file)
{
    if (! file.existsAsFile())
        fail ("There is no file " + file.getFullPathName().quoted() + ".");

    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    std::unique_ptr<juce::AudioFormatReader> reader (formats.createReaderFor (file));

    // Null is tested before the reader is used, and the negated range refuses a rate that is NaN
    // as well.
    if (reader == nullptr || reader->lengthInSamples == 0
        || ! (reader->sampleRate >= lowestSampleRate && reader->sampleRate <= highestSampleRate))
        fail (file.getFullPathName().quoted() + " is no WAV or AIFF file with sound that can be read.");

    return reader;
}

static void run (const juce::StringArray& arguments)
{
    LumenProcessor processor;
    const auto& params = processor.getParams();
    Files files;

    // This window shows faint tones beside loud ones.
    for (const auto* setting : { "fftPrecision=Medium", "fftWindowTypeParam=BH7", "fftWeighting=No Weighting" })
        setParameter (params, setting);

    // Arguments come after the defaults, so they win over them, and a later one wins over an
    // earlier one.
    for (const auto& argument : arguments)
    {
        // An argument that contains = but names an existing file is taken for that file.
        if (argument.contains ("=") && ! toFile (argument).existsAsFile())
            setParameter (params, argument);
        else
            files.add (toFile (argument));
    }

    // Without a plot to show it, nothing is analysed.
    for (const auto* setting : { "plotVisible_0=On", "plotSource_0=Input" })
        setParameter (params, setting);

    if (files.sound == juce::File())
        fail (usage);

    // Read after all arguments, since one of them may have changed the weighting.
    auto weighting = Weighting::fromParameter (params.getParameter (lumen::fftWeighting).getIntValue());
    auto program = processor.getUserSlopeScript (LumenProcessor::currentWeighting);

    if (files.program != juce::File())
    {
        weighting.kind = Weighting::Kind::user1;
        program = files.program.loadFileAsString();

        // loadFileAsString() also returns an empty string for a file it can't open.
        if (program.isEmpty())
            fail (files.program.getFullPathName().quoted() + " is empty or can't be read.");
    }

    const auto reader = openSound (files.sound);
    // The weighting is then applied to this spectrum in place, so the peaks, the bands and the
    // picture all show weighted levels.
    auto spectrum = analyse (processor, *reader);
    weight (spectrum, weighting, program);

    std::printf ("%s: %.0f Hz, %u channels, %.1f s, %d spectra with bins of %.2f Hz\n",
                 files.sound.getFileName().toRawUTF8(),
                 reader->sampleRate, reader->numChannels, double (reader->lengthInSamples) / reader->sampleRate,
                 spectrum.count, spectrum.binWidth);
    printPeaks (spectrum);
    printBands (spectrum);

    // This comes last, so a failure before it leaves an existing picture as it was.
    if (files.picture != juce::File())
        writePicture (drawPicture (spectrum), files.picture);
}

int main (int argc, char** argv)
{
    // Must outlive the processor and the graphics objects, which run() creates and destroys.
    const juce::ScopedJuceInitialiser_GUI juce;
    juce::StringArray arguments;

    for (int i = 1; i < argc; ++i)
        arguments.add (juce::String::fromUTF8 (argv[i]));

    try
    {
        run (arguments);
        return 0;
    }
    catch (const std::exception& failure)
    {
        std::cerr << failure.what() << "\n";
        return 1;
    }
}
