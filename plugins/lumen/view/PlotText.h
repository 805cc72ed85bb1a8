#pragma once
#include <juce_graphics/juce_graphics.h>

namespace qelt::lumen
{

/** The values of a plot's parameter plotStyle. */
enum class PlotStyle { line, halfFill, fill, xRay };

/** Transparent colours that stand for a run of colours along the frequency axis, wherever a plot's colour goes. */
namespace spectrumMarker
{
    constexpr juce::uint32 rainbow = 0x00ffffff, warm = 0x00ff0000, cold = 0x000000ff;
}

/** For a value of plotColour: a spectrum marker for the last three, or if it must be solid one colour in its place. */
juce::Colour getPlotColour (bool solid, int index);

/** The colour of a spectrum marker from 0 at the left to 1 at the right. Any other colour comes back as it is. */
juce::Colour getSpectrumColourAt (juce::Colour, float position);

/** The nearest note with its octave and the cents from there, "C#4 -7". Empty below C0 and above B8. */
juce::String getNoteName (double frequencyHz, double a4Hz);

/** "Perf 5th +25c". Empty beyond two octaves. */
juce::String getIntervalName (double octaves);

/** "-12.5 dB" */
juce::String getLevelText (double decibels);

/** "440.0 Hz" or "12.5 kHz", without a sign. */
juce::String getFrequencyText (double frequencyHz);

} // namespace qelt::lumen
