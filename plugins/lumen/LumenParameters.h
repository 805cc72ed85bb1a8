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

/** Makes Lumen's parameters, and the string values "plotSourceInstance_0", "plotSourceFile_0" and so on, which name
    each plot's source. */
std::unique_ptr<ParamManager> createParameterSet();

} // namespace lumen

} // namespace qelt
