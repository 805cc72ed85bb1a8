/*
 * Builds the plug-in's complete parameter set and returns it to the caller, who owns it. Each
 * parameter is created with its identifier, name, range and default and stored under its index;
 * the preset slots and the factory presets from the embedded XML follow once all parameters are in
 * place.
 */
#include "kelvor/KelvorParameters.h"
#include "qelt/core/ParameterKinds.h"
#include <kelvor_resources.h>

namespace qelt::kelvor
{

std::unique_ptr<ParamManager> createParamManager()
{
    auto params = std::make_unique<ParamManager> (numParameters, 14, 24);
    // Takes over the raw pointer at once, so the calls below can pass a plain new of whatever
    // parameter class they need.
    const auto add = [&] (int index, auto* parameter)
    {
        params->setParameter (index, std::unique_ptr<Parameter> (parameter));
    };
    // Two sets of flags: neither is undoable, but only display is also left out of recall.
    constexpr int display = parameterIsNotUndoable | parameterIsNotRecalled;
    constexpr int listening = parameterIsNotUndoable | parameterIsForListening;

    add (sideHP,         new Parameter ("SideHP", "SC Filter Freq", "Hz", 40.0, 260.0, 120.0, 0, {},
                                        parameterFollowsRate));
    add (sideHPOn,       new BooleanParameter ("SideHPOn", "SC Filter On", "", true, "Off|On"));
    add (attack,         new LogTimeParameter ("Attack", "Attack", 0.1, 600.0, 10.0));
    // The value is an index into the eleven labels, so 0 to 10 stand for 0.0 to 1.0. Range and
    // labels have to change together.
    add (compressorMode, new DiscreteParameter ("CompressorMode", "Mode", "", 0, 10, 0,
                                                "0.0|0.1|0.2|0.3|0.4|0.5|0.6|0.7|0.8|0.9|1.0"));
    add (release,        new LogTimeParameter ("Release", "Release", 5.0, 2000.0, 100.0));
    add (ratio,          new RatioParameter ("Ratio", "Ratio", 1.1, 10.9, 4.0));
    add (threshold,      new DecibelParameter ("Threshold", "Thresh.", "dB", -48.0, 0.0, -10.0));
    add (knee,           new Parameter ("Knee", "Knee", "", 0.0, 1.0, 0.5, 2));
    add (makeup,         new DecibelParameter ("Makeup", "Makeup", "dB", -12.0, 12.0, 0.0));
    add (dryMix,         new Parameter ("DryMix", "DryMix", "%", 0.0, 100.0, 0.0, 1));
    add (output,         new DecibelParameter ("Output", "Output", "dB", -12.0, 12.0, 0.0));
    add (stereoMode,     new DiscreteParameter ("StereoMode", "Stereo Mode", "", 0, 1, 1, "Mono|Stereo"));
    // Starts at index 2, Precise. Not recalled, but without the undo flag that the display
    // settings carry.
    add (quality,        new DiscreteParameter ("Quality", "Quality", "", 0, 2, 2, "Live|Eco|Precise",
                                                parameterIsNotRecalled));
    // listening already holds the flag against undo, so only the bypass flag is added.
    add (bypass,         new BooleanParameter ("Bypass", "Bypass", "", false, "Off|On",
                                               parameterIsBypass | listening));
    add (sidechainMode,  new DiscreteParameter ("SidechainMode", "Sidechain Mode", "", 0, 1, 0, "Int. SC|Ext. SC"));
    add (deltaMode,      new BooleanParameter ("DeltaMode", "Delta", "", false, "Off|On", listening));
    // The default is an index, not a number of decibels: 3 selects 6 dB.
    add (meterRange,     new DiscreteParameter ("MeterRange", "Meter Range", "", 0, 8, 3,
                                                "2 dB|3 dB|4 dB|6 dB|9 dB|12 dB|18 dB|24 dB|32 dB", display));
    add (meterMode,      new DiscreteParameter ("MeterMode", "Meter Mode", "", 0, 1, 0, "Relative|Absolute", display));
    add (meterSource,    new DiscreteParameter ("MeterSource", "Meter Source", "", 0, 1, 1, "Internal|Effective",
                                                display));
    add (meterSpeed,     new DiscreteParameter ("MeterSpeed", "Meter Speed", "", 0, 1, 0, "Slow|Fast"));

    params->initialisePresetSlots();
    // The parsed XML is a temporary that lives until this statement ends, so the presets have to
    // be read from it during the call.
    params->loadFactoryPresets (*juce::parseXML (juce::String::fromUTF8 (kelvor_resources::presets_xml,
                                                                         kelvor_resources::presets_xmlSize)));
    return params;
}

} // namespace qelt::kelvor
