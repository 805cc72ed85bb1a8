/*
 * Collects parameters, buses and stored options into plain values that the editor can compare and
 * pass around without going back to their owners. LumenState::read makes the snapshot in two
 * stages: parameters and strings under the preset lock, then the channel counts after its release,
 * since these may ask other instances. LumenSettings::read does the same for the options, with a
 * default for each one that is missing. The small functions at the top set a choice and look up
 * the name and code of a weighting.
 */
#include "lumen/editor/LumenState.h"
#include "qelt/core/Instances.h"
#include "qelt/core/NumberText.h"

namespace qelt::lumen
{

void setChoice (LumenProcessor& processor, int index, int value)
{
    const auto& parameter = processor.getParams().getParameter (index);
    // Clamped before it is normalised, so stepping past an end stays there and doesn't wrap: with
    // a maximum of 3, 5 becomes 3 and -1 becomes 0.
    processor.setParameterValue (index, parameter.toNormalised (std::clamp (value, 0, parameter.getMaximumAsInt())));
}

juce::String getWeightingName (LumenProcessor& processor, int weighting)
{
    // Only values from firstUserWeighting on are looked up: 27 goes straight to the parameter's
    // text, 28 asks for a name first.
    const auto name = weighting >= firstUserWeighting ? processor.getUserSlopeName (weighting) : juce::String();
    return name.isNotEmpty() ? name : processor.getParams().getParameter (fftWeighting).getTextForValue (weighting);
}

juce::String getUserSlopeCode (LumenProcessor& processor, int weighting)
{
    const auto program = processor.getUserSlopeScript (weighting);
    // "////Tilt" followed by a line "x" gives "x". A name with no line after it gives an empty
    // program, and code without the mark is returned whole. As the name is cut off, renaming a
    // program doesn't count as a change in PlotCurves::updateWeighting.
    return program.startsWith (slopeNameMark) ? program.fromFirstOccurrenceOf ("\n", false, false) : program;
}

static bool hasOneChannel (const LumenState::Plot& plot, const LumenProcessor::Meters& meters)
{
    if (plot.source == sourceIsInput)
        return meters.busIsMono;

    if (plot.source == sourceIsSidechain)
        return meters.sidechainIsMono;

    const auto& instances = Instances::get();
    // The value is read only after the fetch has succeeded. If it fails, the plot doesn't count as
    // mono and keeps the user's decode. So do files.
    return plot.source == sourceIsPlugin
        && instances.fetchInstanceValue (plot.sourceName, LumenProcessor::busIsMono)
        && instances.getInstanceValue (plot.sourceName, LumenProcessor::busIsMono);
}

LumenState LumenState::read (LumenProcessor& processor)
{
    // The optional allows the lock to be released before the end of the scope. While it is held,
    // nobody who takes the same lock can leave a mixture of old and new values in the snapshot.
    std::optional<juce::ScopedLock> lock (std::in_place, processor.getPresetState().getLock());
    const auto& params = processor.getParams();
    const auto get = [&] (int index) { return params.getParameter (index).getIntValue(); };

    LumenState state;
    state.precision = Precision (get (fftPrecision));
    state.window = Window (get (fftWindowType));
    state.weighting = get (fftWeighting);
    state.range = get (fftRange);
    state.maximum = get (fftMax);
    state.masking = get (fftMasking) != 0;
    state.maskingInverted = get (fftInvertMasking) != 0;
    state.ridgeLines = get (ridgeLineMode) != 0;
    state.auditoryBandwidth = get (fftBandwidth) != 0;
    const auto meters = processor.readMeters();
    state.hasSidechain = meters.sidechainIsActive;
    state.binWidth = meters.binWidth;
    state.sampleRate = processor.getAnalysisSampleRate();
    state.project = processor.getNumProjectsLoaded();

    for (int i = 0; i < numPlots; ++i)
    {
        // Without the trailing auto& the lambda would return a copy of the parameter.
        const auto own = [&] (PlotParameter p) -> auto& { return params.getParameter (getPlotParameter (i, p)); };
        auto& plot = state.plots[size_t (i)];

        plot.visible = own (plotVisible).getBoolValue();
        plot.source = PlotSource (own (plotSource).getIntValue());
        plot.smoothing = Smoothing (own (plotSmoothing).getIntValue());
        plot.decode = Decode (own (plotDecode).getIntValue());
        plot.detection = Detection (own (plotDetection).getIntValue());
        plot.timing = Timing (own (plotTiming).getIntValue());
        plot.style = PlotStyle (own (plotStyle).getIntValue());
        plot.colour = own (plotColour).getIntValue();
        plot.offsetActive = own (plotOffsetActive).getBoolValue();
        // With an inactive offset read as 0, moving its value doesn't make two snapshots differ.
        plot.offsetDb = plot.offsetActive ? float (own (plotOffset).getValue()) : 0.0f;

        // Other sources leave the name empty, so a name remembered from an earlier choice can't
        // make equal plots look different.
        if (plot.source == sourceIsPlugin || plot.source == sourceIsFile)
            plot.sourceName = params.getStringValue (plot.source == sourceIsFile ? getFileKey (i) : getInstanceKey (i));

        if (plot.source == sourceIsFile)
            plot.filePath = params.getStringValue (getPathKey (i));
    }

    // Whoever renames an instance takes the lock of all instances first, then this one.
    lock.reset();

    // Asking the instances while still holding this lock would reverse that order, and two threads
    // could then wait for each other forever.
    for (auto& plot : state.plots)
        plot.isMono = hasOneChannel (plot, meters);

    return state;
}

//==============================================================================
double LumenSettings::readNumber (SettingsFile& file, const char* section, const char* key)
{
    return qelt::readNumber (file.getSetting (section, key).value_or ("")).value_or (0.0);
}

bool LumenSettings::Switch::isSet (SettingsFile& file) const
{
    // Any number but 0 counts as set, "2" as well as "1". Text that is no number counts as off.
    return readNumber (file, section, key) != 0.0;
}

LumenSettings LumenSettings::read (SettingsFile& file)
{
    const double a4 = readNumber (file, "tooltip", "a4_freq");

    // The two "no" keys are negated, so freeze and tone are on when nothing is stored. The
    // initialisers must keep the order of the fields in the struct. An a4 of 0 or below gives the
    // standard 440.
    return { .highQuality = highQualityKey.isSet (file),
             .resetOnPlayback = resetOnPlaybackKey.isSet (file),
             .fastAnimations = fastAnimationsKey.isSet (file),
             .highContrast = highContrastKey.isSet (file),
             .showNote = showNoteKey.isSet (file),
             .hideLegend = hideLegendKey.isSet (file),
             .freeze = ! noFreezeKey.isSet (file),
             .tone = ! noToneKey.isSet (file),
             .harmonics = harmonicsKey.isSet (file),
             .a4Frequency = a4 > 0.0 ? a4 : standardA4Frequency };
}

} // namespace qelt::lumen
