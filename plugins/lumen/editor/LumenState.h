#pragma once
#include "lumen/LumenProcessor.h"
#include "lumen/view/AnalyserView.h"
#include "lumen/view/PlotText.h"

namespace qelt::lumen
{

/** Sets a parameter of whole numbers for the user. The host may answer by closing the editor. */
void setChoice (LumenProcessor&, int index, int value);

/** The values of fftWeighting from here on are the user's programs. */
constexpr int firstUserWeighting = 28;

/** The name of a user's program if it has one, else the parameter's text. */
juce::String getWeightingName (LumenProcessor&, int weighting);

/** A user's program begins with a line of this and its name. */
constexpr auto slopeNameMark = "////";

/** The program that the user has stored for a weighting, without the line of its name. */
juce::String getUserSlopeCode (LumenProcessor&, int weighting);

/** The parameters and buses at one moment. The editor compares one tick's with the last one's. */
struct LumenState
{
    struct Plot
    {
        bool visible = false;
        PlotSource source = sourceIsInput;
        juce::String sourceName;        // of the instance or the file, else empty
        juce::String filePath;          // see FilePlotStore::findPaths
        bool isMissing = false;         // that instance or file is gone
        Smoothing smoothing {};
        bool isMono = false;            // the source has one channel, and nothing to decode
        Decode decode {};
        Detection detection {};
        Timing timing {};
        PlotStyle style {};
        int colour = 0;
        bool offsetActive = false;
        float offsetDb = 0.0f;          // 0 unless active

        bool shows (PlotSource kind, const juce::String& name) const    { return source == kind && sourceName == name; }
        Decode getUsedDecode() const                                    { return isMono ? Decode::left : decode; }
        bool operator== (const Plot&) const = default;
    };

    static LumenState read (LumenProcessor&);

    bool anyPlotVisible() const         { return std::ranges::any_of (plots, &Plot::visible); }
    bool operator== (const LumenState&) const = default;

    std::array<Plot, numPlots> plots;
    Precision precision {};
    Window window {};
    int weighting = 0, range = 0, maximum = 0;      // the parameters' values
    bool masking = false, maskingInverted = false, ridgeLines = false, auditoryBandwidth = false;
    bool hasSidechain = false;
    double sampleRate = 0.0, binWidth = 0.0;
    int project = 0;                                // how many projects the host had loaded
};

/** What the user has chosen for all instances. */
struct LumenSettings
{
    /** An option that is stored as "0" or "1". A missing one is "0". */
    struct Switch
    {
        const char* section;
        const char* key;

        bool isSet (SettingsFile&) const;
    };

    static constexpr Switch highQualityKey { "graphics", "quality" },
                            resetOnPlaybackKey { "plots", "resetOnPlaybackStart" },
                            hideLegendKey { "legend", "auto_hide" }, noFreezeKey { "plot", "freeze" },
                            noToneKey { "plot", "no_tone" }, harmonicsKey { "plot", "harmonics" },
                            showNoteKey { "tooltip", "show_note" }, fastAnimationsKey { "animations", "fast" },
                            highContrastKey { "highcontrast", "active" };

    static constexpr double standardA4Frequency = 440.0;

    static LumenSettings read (SettingsFile&);

    /** 0 if it is missing or no number. */
    static double readNumber (SettingsFile&, const char* section, const char* key);

    bool highQuality = false, resetOnPlayback = false, fastAnimations = false, highContrast = false, showNote = false;
    bool hideLegend = false, freeze = true, tone = true, harmonics = false;     // while the user inspects the plot
    double a4Frequency = standardA4Frequency;
};

} // namespace qelt::lumen
