#pragma once
#include <juce_core/juce_core.h>
#include <array>
#include <optional>
#include <vector>

namespace qelt::lumen
{

/** What a plot makes of two channels, as the values of its parameter plotDecode. */
enum class Decode { average, left, right, sum, difference };

constexpr size_t numDecodes = 5;

/** A spectrum that is kept: the analysis of a sound file, or a plot that the user has saved. */
struct PlotData
{
    /** Shared between the plots that show the record; never changed once it is shared. */
    using Ptr = std::shared_ptr<const PlotData>;

    /** The text of plot files and host states: each array as its length and its values, all as floats, in JUCE's
        base 64. */
    juce::String toFloatBlock() const;

    /** None if the text is damaged in any way. */
    static std::optional<PlotData> fromFloatBlock (const juce::String& text);

    /** False if all ten curves are the same, as in a saved live plot. */
    bool hasCurvePerDecode() const;

    /** Zeroes the ten curves, which keep their lengths. */
    void clear();

    std::vector<double> frequencies;                            // Hz, rising
    std::array<std::vector<double>, numDecodes> peaks, means;   // powers; from a file they may be of any length
};

inline constexpr auto plotFileExtension = ".lumen";

/** None if the file can't be read, or is damaged. */
std::optional<PlotData> loadPlotData (const juce::File&);

/** A failure leaves the old file as it was. Its message is for the user. */
juce::Result savePlotData (const juce::File&, const PlotData&);

} // namespace qelt::lumen
