/*
 * Turns plain numbers into what the user sees of a plot, colours and short texts, and keeps no
 * state. A colour takes two steps: getPlotColour gives a solid colour or a spectrum marker, and
 * getSpectrumColourAt recognises a marker by its exact value and works out the colour at a
 * position from a wavelength. The names of notes and intervals are empty outside their ranges.
 */
#include "lumen/view/PlotText.h"
#include "qelt/core/NumberText.h"

namespace qelt::lumen
{

juce::Colour getPlotColour (bool solid, int index)
{
    static constexpr juce::uint32 colours[] = { 0xffff7c8e, 0xffffcc99, 0xffffff99, 0xffcde399, 0xff99ffc1,
                                                0xff99ccff, 0xff7583ff, 0xffa980ff, 0xffff99ff, 0xffffffff,
                                                0xffa8a8b7, 0xff646473, 0xffffffff, 0xffff8c00, 0xff87ceeb };
    static constexpr juce::uint32 markers[] = { spectrumMarker::rainbow, spectrumMarker::warm, spectrumMarker::cold };
    // With 15 colours and 3 markers this is 12, so index 13 gives markers[1] unless the colour
    // must be solid.
    static constexpr int firstMarker = int (std::size (colours) - std::size (markers));

    if (! juce::isPositiveAndBelow (index, std::size (colours)))
        return juce::Colours::white;

    return juce::Colour (solid || index < firstMarker ? colours[index] : markers[index - firstMarker]);
}

static juce::Colour wavelengthToColour (float nanometres)
{
    // t runs from 0 at 400 nm to 1 at 700 nm, and each channel is a parabola around its own
    // centre.
    const auto channel = [t = std::clamp ((nanometres - 400.0f) / 300.0f, 0.0f, 1.0f)]
                         (float centre, float narrowness, float offset)
    {
        const float linear = std::clamp (1.0f - juce::square (narrowness * (t - centre)) - offset, 0.0f, 1.0f);
        // A factor just below 256 turns 1.0 into 255 without overflowing the byte.
        return juce::uint8 (std::pow (linear, 1.0f / 2.2f) * 255.996f);
    };

    return { channel (0.69548917f, 3.5454173f, 0.02320775f),
             channel (0.49416935f, 2.8667006f, 0.15936245f),
             channel (0.28269708f, 2.29422f, 0.53520024f) };
}

juce::Colour getSpectrumColourAt (juce::Colour colour, float position)
{
    static constexpr struct { juce::uint32 marker; float shortest, span; int lift; float saturation, brightness; }
    runs[] =
    {
        { spectrumMarker::rainbow, 440.0f, 240.0f, 9,  0.9f, 1.0638298f },
        { spectrumMarker::warm,    570.0f, 100.0f, 11, 0.9f, 1.0638298f },
        { spectrumMarker::cold,    440.0f, 120.0f, 64, 0.8f, 1.1764705f }
    };

    for (const auto& run : runs)
    {
        if (run.marker != colour.getARGB())
            continue;

        // Wavelengths fall from left to right: rainbow goes from 680 nm at position 0 to 440 nm at
        // 1.
        const auto pure = wavelengthToColour (run.shortest + (1.0f - position) * run.span);
        const auto lift = [&] (int channel) { return juce::uint8 (std::min (channel + run.lift, 255)); };

        return juce::Colour (lift (pure.getRed()), lift (pure.getGreen()), lift (pure.getBlue()))
                   .withMultipliedSaturation (run.saturation).withMultipliedBrightness (run.brightness);
    }

    return colour;
}

juce::String getNoteName (double frequencyHz, double a4Hz)
{
    static constexpr const char* names[] = { "C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B" };
    // A4 is 4 * 12 + 9 = 57 semitones above C0.
    const double aboveC0 = 57.0 + 12.0 * std::log2 (frequencyHz / a4Hz);

    // The negated test also catches NaN. From 107.5 on, the note would round to C9.
    if (! (aboveC0 >= 0.0 && aboveC0 < 107.5))
        return {};

    // With A4 at 440 Hz, 30 Hz is 10.506 above C0, which rounds to 11, B0, and leaves -49 cents.
    const int note = int (aboveC0 + 0.5);
    return names[note % 12] + juce::String (note / 12) + " " + juce::String (int (100.0 * (aboveC0 - note)));
}

juce::String getIntervalName (double octaves)
{
    static constexpr const char* names[] =
    {
        "Unison", "Min 2nd", "Maj 2nd", "Min 3rd", "Maj 3rd", "Perf 4th", "Tritone", "Perf 5th", "Min 6th", "Maj 6th",
        "Min 7th", "Maj 7th", "Octave", "Min 9th", "Maj 9th", "Min 10th", "Maj 10th", "Perf 11th", "Aug 11th",
        "Perf 12th", "Min 13th", "Maj 13th", "Min 14th", "Maj 14th", "2 Octaves"
    };

    // The added half makes truncation round to the nearest: 7.75 semitones become 8.25, so 8 and
    // 25 - 50 = -25 cents.
    const double raised = 12.0 * octaves + 0.5;

    if (! (raised >= 0.0 && raised < double (std::size (names))))
        return {};

    const int semitones = int (raised), cents = int ((raised - semitones) * 100.0) - 50;
    return names[semitones] + (cents == 0 ? juce::String() : (cents > 0 ? " +" : " ") + juce::String (cents) + "c");
}

juce::String getLevelText (double decibels)
{
    return formatNumber (decibels, 1) + " dB";
}

juce::String getFrequencyText (double frequencyHz)
{
    const double hz = std::abs (frequencyHz);
    return hz < 3000.0 ? formatNumber (hz, 1) + " Hz" : formatNumber (hz / 1000.0, 1) + " kHz";
}

} // namespace qelt::lumen
