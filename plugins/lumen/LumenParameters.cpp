/*
 * Builds the whole set of parameters and string values that the processor passes to its base
 * class. The general choices are added first, then ten parameters and three string values for each
 * plot, and finally the presets from the embedded XML, which refer to the rest by name. Parameters
 * are stored by index, and every index below numParameters needs one. The order of the texts in a
 * choice matters, because other code casts the position of a text to an enum.
 */
#include "lumen/LumenParameters.h"
#include "qelt/core/ParameterKinds.h"
#include <lumen_resources.h>

namespace qelt::lumen
{

// Positions count from 0: "Slope 1.5 dB/Oct" is 1, "ITU-R 468 weighting" is 23 and "User 1" is 28.
// LumenProcessor::slopeKey makes the keys of stored programs from these texts, so changing a text
// loses the programs kept under the old one.
static constexpr auto weightings =
    "No Weighting|Slope 1.5 dB/Oct|Slope 2 dB/Oct|Slope 2.5 dB/Oct|Slope 3 dB/Oct|Slope 3.5 dB/Oct|Slope 4 dB/Oct|"
    "Slope 4.5 dB/Oct|Slope 5 dB/Oct|Slope 5.5 dB/Oct|Slope 6 dB/Oct|Slope 6.5 dB/Oct|Slope 7 dB/Oct|Slope 7.5 dB/Oct|"
    "Slope 8 dB/Oct|Slope 8.5 dB/Oct|Slope 9 dB/Oct|X-Curve weighting|N-Curve weighting|A-weighting|"
    "B-weighting|C-weighting|D-weighting|ITU-R 468 weighting|ISO 226 weighting|K-weighting|Placement|Velocity|"
    "User 1|User 2|User 3|User 4|User 5|User 6|User 7|User 8|User 9|User 10";

std::unique_ptr<ParamManager> createParameterSet()
{
    // Nine factory slots and 30 for the user make 39 programs; the embedded XML holds nine
    // presets.
    auto params = std::make_unique<ParamManager> (numParameters, 9, 30);
    const auto add = [&] (int index, auto* parameter)
    {
        params->setParameter (index, std::unique_ptr<Parameter> (parameter));
    };

    const auto addChoice = [&] (int index, const char* name, const char* hostName, int defaultValue,
                                const juce::String& choices, int flags = 0)
    {
        // The highest value is one less than the number of texts: "Off|On" gives 1, and the eight
        // texts of fftRange give 7.
        const int last = juce::StringArray::fromTokens (choices, "|", {}).size() - 1;
        add (index, new DiscreteParameter (name, hostName, "", 0, last, defaultValue, choices,
                                           parameterIsNotAutomatable | flags));
    };

    addChoice (fftPrecision,      "fftPrecision",       "Analyzer Precision",  1, "Low|Medium|High",
               parameterFollowsRate);
    addChoice (fftWindowType,     "fftWindowTypeParam", "FFT Window Type",     1, "None|Hann|BH4|BH7");
    addChoice (fftWeighting,      "fftWeighting",       "Analyzer Weighting",  11, weightings);
    addChoice (fftMasking,        "fftMasking",         "Auditory Masking",    0, "Off|On");
    addChoice (fftRange,          "fftRange",           "Analyzer Range",      3,
               "30 dB|40 dB|60 dB|80 dB|100 dB|120 dB|140 dB|160 dB");
    addChoice (fftMax,            "fftMax",             "Analyzer Max",        1, "10 dB|0 dB|-10 dB|-20 dB|-30 dB");
    addChoice (toneGeneratorMode, "toneGeneratorMode",  "Tone Generator Mode", 0,
               "Static Sine|Dynamic Sine|Dynamic Noise|Bandpass");
    addChoice (fftBandwidth,      "fftBandwidth",       "Analyzer Bandwidth",  0,
               "Bandwidth: System|Bandwidth: Auditory");
    addChoice (fftInvertMasking,  "fftInvertMasking",   "Invert Masking",      0, "Off|On");
    addChoice (ridgeLineMode,     "ridgeLineMode",      "Ridge Line Mode",     0, "Off|On");

    // Plot 0 takes the indices 5 to 14 and plot 3 those from 35 to 44, so fftMax follows at 45.
    for (int plot = 0; plot < numPlots; ++plot)
    {
        const juce::String number (plot);
        const auto name = [&] (const char* stem) { return stem + number; };
        const auto hostName = [&] (const char* suffix) { return "Plot " + number + suffix; };

        const auto addPlotChoice = [&] (PlotParameter parameter, const char* stem, const char* suffix, int defaultValue,
                                        const char* choices)
        {
            // The strings made here live until addChoice returns, so the pointers into them
            // mustn't be used after that.
            addChoice (getPlotParameter (plot, parameter), name (stem).toRawUTF8(), hostName (suffix).toRawUTF8(),
                       defaultValue, choices);
        };

        add (getPlotParameter (plot, plotVisible),
             new BooleanParameter (name ("plotVisible_"), hostName (" Visible"), "", plot == 0, "Off|On",
                                   parameterIsNotAutomatable));
        addPlotChoice (plotSource,    "plotSource_",    " Source",    0, "Input|Sidechain|Plugin|File");
        addPlotChoice (plotSmoothing, "plotSmoothing_", " Smoothing", 0, "Raw|1 oct|1/3 oct|1/6 oct|1/12 oct|Human");
        // Plots 0 and 1 start with "LR Avg", plot 2 with 3, "Sum", and plot 3 with 4, "Diff".
        addPlotChoice (plotDecode,    "plotDecode_",    " Decode",    plot < 2 ? 0 : plot + 1,
                       "LR Avg|Left|Right|Sum|Diff");
        addPlotChoice (plotDetection, "plotDetection_", " Detection", plot == 1 ? 1 : 0, "Peak|RMS");
        addPlotChoice (plotTiming,    "plotTiming_",    " Timing",    1, "Fast|Default|Gentle|Slow|Infinite");
        addPlotChoice (plotStyle,     "plotStyle_",     " Style",     2, "Line|Half Fill|Fill|XRay");
        addPlotChoice (plotColour,    "plotColour_",    " Colour",    3 - plot,
                       "Red|Orange|Yellow|Olive|Green|Blue|Azure|Violet|Magenta|White|BrightGrey|DarkGrey|"
                       "Spectrum|Warm Spectr.|Cold Spectr.");
        // Without parameterIsNotAutomatable, unlike the other parameters: a host can automate the
        // offset and its switch.
        add (getPlotParameter (plot, plotOffset),
             new DecibelParameter (name ("plotOffset_"), hostName ("Offset"), "", -30.0, 10.0, 0.0));
        add (getPlotParameter (plot, plotOffsetActive),
             new BooleanParameter (name ("plotOffsetActive_"), hostName ("Offset Active "), "", false, "Off|On"));

        params->registerStringParameter (getInstanceKey (plot));
        params->registerStringParameter (getFileKey (plot));
        params->registerStringParameter (getPathKey (plot));
    }

    // Comes last, since the presets name the parameters and strings from above. The XML has to
    // parse, because its root is dereferenced at once.
    params->initialisePresetSlots();
    params->loadFactoryPresets (*juce::parseXML (juce::String::fromUTF8 (lumen_resources::presets_xml,
                                                                         lumen_resources::presets_xmlSize)));
    return params;
}

} // namespace qelt::lumen
