#pragma once
#include "qelt/core/ParamManager.h"

namespace qelt
{

namespace lumen
{

constexpr int numPlots = 4;

/** The parameters of QELT Lumen by index. Each plot has ten of its own, see getPlotParameter. */
enum ParameterIndex
{
    fftPrecision, fftWindowType, fftWeighting, fftMasking, fftRange,
    firstPlotParameter,
    fftMax = firstPlotParameter + 10 * numPlots, toneGeneratorMode, fftBandwidth, fftInvertMasking, ridgeLineMode,
    numParameters
};

enum PlotParameter
{
    plotVisible, plotSource, plotSmoothing, plotDecode, plotDetection, plotTiming, plotStyle, plotColour, plotOffset,
    plotOffsetActive
};

/** What a plot can show, as the values of its parameter plotSource. */
enum PlotSource { sourceIsInput, sourceIsSidechain, sourceIsPlugin, sourceIsFile };

constexpr int getPlotParameter (int plot, PlotParameter parameter)
{
    return firstPlotParameter + 10 * plot + parameter;
}

/** The names of the string values that say which instance or file a plot shows, and where that file is. */
inline juce::String getInstanceKey (int plot)       { return "plotSourceInstance_" + juce::String (plot); }
inline juce::String getFileKey (int plot)           { return "plotSourceFile_" + juce::String (plot); }
inline juce::String getPathKey (int plot)           { return "plotSourcePath_" + juce::String (plot); }

/** Makes Lumen's parameters and string values. */
std::unique_ptr<ParamManager> createParameterSet();

} // namespace lumen

} // namespace qelt
