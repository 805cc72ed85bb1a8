// Shows the spectrum of a sound file as QELT Lumen sees it, in text and as a picture.
#include "lumen/LumenProcessor.h"
#include <iostream>
#include <juce_audio_formats/juce_audio_formats.h>
#include <numeric>
#include <thread>

using namespace qelt;

static const char* const usage =
    "lumen-probe SOUND [PICTURE.png] [PARAMETER=VALUE]...\n"
    "    Plays a sound file to QELT Lumen and shows the mean spectrum of both channels. 0 dB is a full-scale sine.\n"
    "    The parameters that matter are fftPrecision (Low, Medium, High) and fftWindowTypeParam (None, Hann, BH4, BH7).\n";

/** The mean and the highest power of each bin. */
struct SoundSpectrum
{
    double binWidth = 0.0;
    std::vector<double> mean, highest;
    int count = 0;

    void add (const Spectrum& spectrum)
    {
        const auto getIndex = [&] (size_t i) { return i < spectrum.bins.size() ? size_t (std::lround (spectrum.frequencies[i] / binWidth)) : mean.size(); };
        const auto getPower = [] (S_Sample x) { return 0.5 * (x[0] * x[0] + x[1] * x[1]); };

        for (size_t i = 0; i < spectrum.bins.size(); ++i)
        {
            // With dual resolution some stand for two.
            const size_t index = getIndex (i), width = juce::jlimit (size_t (1), size_t (2), getIndex (i + 1) - index);
            const double power = (getPower (spectrum.bins[i].real) + getPower (spectrum.bins[i].imaginary)) / double (width);

            for (size_t k = index; k < index + width; ++k)
            {
                mean[k] += power;
                highest[k] = std::max (highest[k], power);
            }
        }

        ++count;
    }

    double getMeanBetween (double low, double high) const
    {
        double sum = 0.0;

        for (size_t k = size_t (std::ceil (low / binWidth)); k < mean.size() && double (k) * binWidth < high; ++k)
            sum += mean[k];

        return sum;
    }
};

static double toDecibels (double power)     { return 10.0 * std::log10 (std::max (power, 1.0e-20)); }

static juce::File toFile (const juce::String& path)     { return juce::File::getCurrentWorkingDirectory().getChildFile (path); }

//==============================================================================
static SoundSpectrum analyse (LumenProcessor& processor, juce::AudioFormatReader& reader)
{
    const double rate = reader.sampleRate;
    const auto& params = processor.getParams();
    const auto settings = getAnalysisSettings (rate, Precision (params.getParameter (lumen::fftPrecision).getIntValue()), Window::none);
    const int frameLength = chooseFftSize (rate, settings.resolutionHz), hop = frameLength / settings.overlap;

    processor.getBus (true, 1)->enable (false);
    processor.prepareToPlay (rate, hop);
    processor.fetchValue (LumenProcessor::binWidth);
    SoundSpectrum sum { processor.getStoredValue (LumenProcessor::binWidth) };
    sum.mean.resize (size_t (frameLength / 2 + 1));
    sum.highest = sum.mean;

    juce::AudioBuffer<float> buffer (2, frameLength);
    juce::MidiBuffer midi;
    processor.fetchValue (LumenProcessor::newInputSpectrum);

    // The first spectrum comes after a whole frame, then there is one for each hop. The rest of the last hop is left out:
    // a sound cut off in the middle of a frame would spread over all frequencies.
    for (juce::int64 position = 0; position == 0 || position + hop <= reader.lengthInSamples;)
    {
        reader.read (&buffer, 0, buffer.getNumSamples(), position, true, true);
        position += buffer.getNumSamples();
        processor.processBlock (buffer, midi);

        while (! processor.fetchValue (LumenProcessor::newInputSpectrum))
            std::this_thread::yield();

        sum.add (*Spectrum::from (processor.getStoredValue (LumenProcessor::newInputSpectrum)));
        buffer.setSize (2, hop);
    }

    for (auto& power : sum.mean)
        power /= juce::jmax (1, sum.count);

    return sum;
}

//==============================================================================
static void printPeaks (const SoundSpectrum& spectrum)
{
    static constexpr int mostPeaks = 10;
    static constexpr double range = 100.0;

    // A tone is this many bins wide to each side, with any window.
    static constexpr size_t reach = 7;

    const auto& mean = spectrum.mean;
    std::vector<size_t> order (mean.size());
    std::iota (order.begin(), order.end(), 0);
    std::ranges::sort (order, [&] (size_t a, size_t b) { return mean[a] > mean[b]; });
    int numPeaks = 0;
    std::cout << "\nHighest peaks\n";

    for (const size_t peak : order)
    {
        if (numPeaks == mostPeaks || toDecibels (mean[peak]) < toDecibels (mean[order[0]]) - range)
            break;

        const size_t first = peak - std::min (peak, reach), last = std::min (peak + reach, mean.size() - 1);

        if (peak == 0 || *std::max_element (&mean[first], &mean[last] + 1) > mean[peak])
            continue;

        ++numPeaks;
        double power = 0.0, moment = 0.0;

        for (size_t k = first; k <= last; ++k)
        {
            power += mean[k];
            moment += mean[k] * double (k);
        }

        std::printf ("%10.1f Hz %8.1f dB\n", moment / power * spectrum.binWidth, toDecibels (power));
    }
}

static void printBands (const SoundSpectrum& spectrum)
{
    static constexpr int barLength = 60;
    static constexpr double range = 120.0;
    std::cout << "\nThird octaves\n";

    for (int band = -17; band <= 13; ++band)
    {
        const double centre = 1000.0 * std::pow (10.0, band / 10.0), edge = std::pow (10.0, 0.05);

        if (centre / edge > double (spectrum.mean.size() - 1) * spectrum.binWidth)
            break;

        const double level = toDecibels (spectrum.getMeanBetween (centre / edge, centre * edge));
        const int length = juce::jlimit (0, barLength, juce::roundToInt ((1.0 + level / range) * barLength));
        std::printf ("%7.0f Hz %7.1f dB %s\n", centre, level, std::string (size_t (length), '#').c_str());
    }
}

//==============================================================================
static bool writePicture (const SoundSpectrum& spectrum, const juce::File& file)
{
    static constexpr int width = 1200, height = 600;
    static constexpr double lowest = 20.0, range = 120.0;
    const double highest = double (spectrum.mean.size() - 1) * spectrum.binWidth;
    const auto getX = [&] (double frequency) { return float (width * std::log (frequency / lowest) / std::log (highest / lowest)); };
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

    const juce::TemporaryFile temporary (file);
    auto stream = temporary.getFile().createOutputStream();
    const bool written = stream != nullptr && juce::PNGImageFormat().writeImageToStream (image, *stream);
    stream.reset();
    return written && temporary.overwriteTargetFileWithTemporary();
}

//==============================================================================
static int fail (const juce::String& message)
{
    std::cerr << message << "\n";
    return 1;
}

static int run (const juce::StringArray& arguments)
{
    LumenProcessor processor;
    auto& params = processor.getParams();
    juce::StringArray files;

    // It shows faint tones beside loud ones.
    params.getParameter (lumen::fftWindowType).setValueFromText ("BH7");

    for (const auto& argument : arguments)
    {
        const auto name = argument.upToFirstOccurrenceOf ("=", false, false);
        const auto found = std::find_if (params.begin(), params.end(), [&] (auto& p) { return p->getName() == name; });

        if (! argument.contains ("=") || toFile (argument).existsAsFile())
            files.add (argument);
        else if (found == params.end() || ! (*found)->setValueFromText (argument.fromFirstOccurrenceOf ("=", false, false)))
            return fail ("\"" + argument + "\" sets no parameter of QELT Lumen.");
    }

    if (files.isEmpty() || files.size() > 2)
        return fail (usage);

    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    const std::unique_ptr<juce::AudioFormatReader> reader (formats.createReaderFor (toFile (files[0])));

    if (reader == nullptr || reader->lengthInSamples == 0)
        return fail ("\"" + files[0] + "\" is no sound file that can be read.");

    const auto spectrum = analyse (processor, *reader);
    std::printf ("%s: %.0f Hz, %u channels, %.1f s, %d spectra with bins of %.2f Hz\n", files[0].toRawUTF8(), reader->sampleRate,
                 reader->numChannels, double (reader->lengthInSamples) / reader->sampleRate, spectrum.count, spectrum.binWidth);
    printPeaks (spectrum);
    printBands (spectrum);

    if (files.size() == 2 && ! writePicture (spectrum, toFile (files[1])))
        return fail ("\"" + files[1] + "\" could not be written.");

    return 0;
}

int main (int argc, char** argv)
{
    const juce::ScopedJuceInitialiser_GUI juce;
    return run (juce::StringArray (argv + 1, argc - 1));
}
