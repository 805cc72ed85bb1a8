/*
 * Connects the host's parameters and buses to a KelvorEngine and publishes its meter values. A
 * parameter change ends in parameterChanged, which writes it to the engine's settings or, for
 * quality and channels, tries a switch that has to wait while a fade is running.
 * processDoubleBlock therefore tries both switches again with every block, then sends the audio
 * through the engine in place and updates the meters. The flag startsAfresh joins prepareEngine,
 * reset and the first block with samples: while it is set, switches needn't wait, and that block
 * begins with an engine that was just reset.
 */
#include "kelvor/KelvorProcessor.h"
#include "qelt/core/AudioBlocks.h"
#include <kelvor_resources.h>

namespace qelt
{

using namespace kelvor;

const QeltProduct kelvorProduct {
    "QELT Kelvor", PRODUCT_VERSION, KelvorProcessor::numDataIds, kelvor_resources::getNamedResource,
    { .presetBoxWidth = 190,
      .productPage = VELDENHAUS_WEBSITE "/qelt-kelvor",
      .manual = VELDENHAUS_WEBSITE "/qelt-kelvor/manual",
      .editionPage = VELDENHAUS_WEBSITE "/courtesy-edition" }
};

/** What a value of the Mode parameter stands for, from fast "alpha" at 0.0 over "beta" to "sigma" at 1.0. */
struct CompressorMode
{
    double position;
    bool twoStage, saturation, feedback, kneeRule, allPass;

    // The second stage of the release: times in seconds, and how much of the reduction the first one keeps, in percent.
    double stage2Time1, stage2Split, stage2Time2;
};

// The parameter's integer value is the index of the row, so the order must be that of its steps:
// "0.3" is the fourth step and has index 3. Rows with twoStage off still fill in the values of the
// second stage, with 2.0, 0.0 and 2.0.
static constexpr CompressorMode compressorModes[]
{
    { 0.0, false, true,  false, false, false, 2.0,   0.0,  2.0 },
    { 0.1, false, true,  false, true,  false, 2.0,   0.0,  2.0 },
    { 0.2, false, true,  true,  true,  true,  2.0,   0.0,  2.0 },
    { 0.3, true,  true,  true,  true,  false, 0.28,  9.7,  2.1 },
    { 0.4, true,  true,  true,  false, false, 0.6,   12.0, 3.3 },
    { 0.5, true,  false, true,  false, false, 3.8,   16.5, 0.6 },
    { 0.6, true,  false, false, false, false, 4.0,   10.1, 2.0 },
    { 0.7, true,  false, false, true,  false, 149.0, 0.0,  0.8 },
    { 0.8, false, false, false, true,  true,  2.0,   0.0,  2.0 },
    { 0.9, false, false, false, true,  false, 2.0,   0.0,  2.0 },
    { 1.0, false, true,  false, false, false, 2.0,   0.0,  2.0 }
};

//==============================================================================
KelvorProcessor::KelvorProcessor (bool isInArdour)
    : QeltProcessor (kelvorProduct, createParamManager(),
                     BusesProperties().withInput ("Input", juce::AudioChannelSet::stereo())
                                      .withOutput ("Output", juce::AudioChannelSet::stereo())
                                      .withInput ("Sidechain", juce::AudioChannelSet::stereo())),
      engine (isInArdour ? 8 : 1)
{
    installSnapPoints();
    registerInstance();
}

KelvorProcessor::~KelvorProcessor()
{
    unregisterInstance();
}

void KelvorProcessor::installSnapPoints()
{
    // Points are either a list of values or, after three colons, a distance: ":::0.1" gives Knee
    // 0.00, 0.10 and so on up to 1.00.
    const struct { int index; const char* points; } defaults[]
    {
        { ratio,     "1.1,1.2,1.3,1.4,1.5,1.7,2.0,2.5,3.0,4.0,5.0,7.0,8.0,9.0,10.0" },
        { threshold, ":::4.0" },
        { knee,      ":::0.1" },
        { sideHP,
          "40.0,45.0,50.0,55.0,60.0,65.0,70.0,75.0,80.0,90.0,100.0,110.0,120.0,150.0,160.0,180.0,200.0,220.0,240.0" },
        { makeup,    ":::1.0" },
        { attack,
          "0.1,0.2,0.3,0.4,0.5,0.8,1.0,2.0,3.0,4.0,5.0,6.0,7.0,8.0,10.0,12.0,15.0,18.0,20.0,25.0,30.0,35.0,40.0,50.0,"
          "60.0,80.0,100.0,150.0,180.0,200.0,250.0,500.0,600.0" },
        { release,
          "5.0,8.0,10.0,12.0,15.0,18.0,20.0,25.0,30.0,35.0,40.0,50.0,60.0,80.0,100.0,150.0,180.0,200.0,250.0,300.0,"
          "400.0,500.0,600.0,800.0,1000.0,1500.0,2000.0" }
    };

    // The user may edit them in the settings file.
    for (const auto& [index, points] : defaults)
    {
        auto& parameter = getParams().getParameter (index);
        parameter.setSnapPoints (
            getPresetState().getSettings().getSetting ("snap", parameter.getName()).value_or (points));
    }

    getPresetState().registerSnapSettings();
}

double KelvorProcessor::getTailLengthSeconds() const
{
    return engine.getLatencySamples() / getPreparedSampleRate();
}

// The side chain may be off or have fewer channels than the main input, but not more: 2 in, 2 out
// with 1 beside them is taken, 1 in, 1 out with 2 is refused.
bool KelvorProcessor::isBusesLayoutSupported (const BusesLayout& layout) const
{
    const auto& mainBus = layout.getMainInputChannelSet();
    const int numChannels = mainBus.size(), numSidechainChannels = layout.getNumChannels (true, 1);

    return (mainBus == juce::AudioChannelSet::mono() || mainBus == juce::AudioChannelSet::stereo())
        && layout.getMainOutputChannelSet() == mainBus
        && numSidechainChannels <= numChannels;
}

//==============================================================================
bool KelvorProcessor::isSidechainActive() const
{
    return getChannelCountOfBus (true, 1) > 0;
}

// The offline option goes before the parameter. The cast needs the values of Quality in the order
// of the parameter's steps: Live, Eco, Precise.
Quality KelvorProcessor::getWantedQuality() const
{
    if (isNonRealtime() && isAlwaysHighestQuality())
        return Quality::precise;

    return Quality (getParams().getParameter (quality).getIntValue());
}

void KelvorProcessor::prepareEngine()
{
    // Has to come before updateChannels and the dispatch below, as both can end in
    // mustWaitForFade. With the flag set, that resets the engine, so no switch is put off.
    startsAfresh = true;
    engine.prepare (getPreparedSampleRate(), getWantedQuality());
    // Taking the flag clears it, so a step from the editor that was still waiting for a fade is
    // reported as the editor's, and just once.
    reportLatency (engine.getLatencySamples(), std::exchange (qualityIsByEditor, false));
    updateChannels();
    dispatchAllParameterChanges();
    engine.reset();
    updateMeters (false);
}

void KelvorProcessor::reset()
{
    startsAfresh = true;
}

void KelvorProcessor::parameterChanged (int index)
{
    // Kept in a member because updateQuality may put the switch off, and by then isEditorChange
    // could speak of another change.
    if (index == quality)
        qualityIsByEditor = isEditorChange();

    // A fade may hold up the first two. They read the parameters anew whenever they are called, so
    // a later block makes up for it.
    if (index == stereoMode)
        updateChannels();
    else if (index == quality)
        updateQuality();
    else
        updateSettings (index);

    // A new threshold counts at once. If the makeup gain of the former state took its time to
    // reach the new value, the two together could be too loud.
    if (isStateChange())
        engine.hurryGains();
}

/** The other parameters may have changed as well, but each has its turn. */
void KelvorProcessor::updateSettings (int index)
{
    const auto get = [this] (int i) -> auto& { return getParams().getParameter (i); };
    // Needed for other indices too: a change of attack builds its whole group anew, and that holds
    // the mode's position and kneeRule.
    const auto& mode = compressorModes[get (compressorMode).getIntValue()];
    const bool isNewMode = index == compressorMode;
    // A copy, so the groups that this index doesn't concern go back as they were.
    auto settings = engine.getSettings();
    auto& compressor = settings.compressor;

    if (isNewMode)
    {
        settings.feedback = mode.feedback;
        settings.saturation = mode.saturation;
        // The table keeps the split in percent, the engine takes the rest as a fraction: 9.7
        // becomes 0.903.
        compressor.secondStage = { mode.twoStage, mode.stage2Time1, mode.stage2Time2, 1.0 - mode.stage2Split / 100.0 };
    }

    if (isNewMode || index == sideHP || index == sideHPOn)
        compressor.sidechainFilter = { get (sideHP).getProcessingValue(), get (sideHPOn).getBoolValue(), mode.allPass };

    if (isNewMode || index == attack || index == release)
        compressor.times = { get (attack).getProcessingValue() / 1000.0, get (release).getProcessingValue() / 1000.0,
                             1.0 - mode.position, ! mode.kneeRule };

    if (isNewMode || index == ratio || index == knee || index == threshold)
        compressor.curve = { get (ratio).getProcessingValue(), get (knee).getProcessingValue(),
                             get (threshold).getProcessingValue(), mode.kneeRule };

    if (index == makeup || index == dryMix || index == output)
    {
        settings.makeup = get (makeup).getProcessingValue();
        settings.dryMix = get (dryMix).getProcessingValue() / 100.0;
        settings.output = get (output).getProcessingValue();
    }

    if (index == bypass)
        settings.bypassed = get (bypass).getBoolValue();

    if (index == deltaMode)
        settings.delta = get (deltaMode).getBoolValue();

    if (index == sidechainMode)
        settings.externalSidechain = get (sidechainMode).getIntValue() == 1;

    if (index == meterSpeed)
        compressor.meterSpeed = get (meterSpeed).getIntValue();

    // meterRange, meterMode and meterSource match no branch above and leave the settings
    // unchanged.
    engine.setSettings (settings);
}

/** A whole state has to count at once: half of it may be louder than the former state and the new one. */
bool KelvorProcessor::hasNewState() const
{
    return getParams().anyChangeBits (changedWithState);
}

/** Quality and channels wait for the end of a fade, but before the first block nothing is heard that could fade. */
bool KelvorProcessor::mustWaitForFade()
{
    if (startsAfresh)
        engine.reset();

    return engine.isFading();
}

/** Called with each block, since only there some hosts say that they render offline. */
void KelvorProcessor::updateQuality()
{
    if (mustWaitForFade())
        return;

    // Taken after the wait, so the flag survives a fade, and before the comparison, so it doesn't
    // stay for a later change if the engine has the wanted quality already.
    const bool byEditor = std::exchange (qualityIsByEditor, false);

    // The wanted quality can change without the parameter, when the host starts or ends offline
    // rendering.
    if (engine.getQuality() == getWantedQuality())
        return;

    engine.setQuality (getWantedQuality());
    reportLatency (engine.getLatencySamples(), byEditor);
}

/** Called with each block, so a change may wait for the end of a fade. */
void KelvorProcessor::updateChannels()
{
    if (! mustWaitForFade())
        engine.setMono (getChannelCountOfBus (true, 0) == 1
                        || getParams().getParameter (stereoMode).getIntValue() == 0);
}

//==============================================================================
template <typename T>
void KelvorProcessor::process (juce::AudioBuffer<double>& main, const juce::AudioBuffer<double>& sidechain,
                               bool bypassed)
{
    Block<T> samples, sidechainSamples;

    // Advances by the count set in the body; the last piece may be shorter. With a capacity of 64,
    // say, 150 samples would go in pieces of 64, 64 and 22.
    for (int start = 0; start < main.getNumSamples(); start += samples.count)
    {
        samples.count = sidechainSamples.count = juce::jmin (Block<T>::capacity, main.getNumSamples() - start);
        loadBlock (samples, main, start);
        loadBlock (sidechainSamples, sidechain, start);
        engine.process (samples, sidechainSamples, bypassed);
        // Must follow both loads: without a side chain, sidechain refers to the same samples as
        // main, and storing first would let the compressor listen to its own output.
        storeBlock (samples, main, start);

        if (hasNewState())
            dispatchAllParameterChanges();
        else
            dispatchParameterChangesIncrementally (samples.count);
    }
}

void KelvorProcessor::processDoubleBlock (juce::AudioBuffer<double>& buffer, bool bypassed)
{
    const juce::ScopedNoDenormals noDenormals;

    if (startsAfresh || hasNewState())
        dispatchAllParameterChanges();
    else
        dispatchParameterChanges();

    updateQuality();
    updateChannels();

    // An empty block is none.
    if (buffer.getNumSamples() > 0 && startsAfresh.exchange (false))
        engine.reset();

    auto main = getBusBuffer (buffer, true, 0);
    const auto sidechain = isSidechainActive() ? getBusBuffer (buffer, true, 1) : main;

    if (main.getNumChannels() == 1)
        process<double> (main, sidechain, bypassed);
    else
        process<S_Sample> (main, sidechain, bypassed);

    updateMeters (bypassed);
}

//==============================================================================
void KelvorProcessor::updateMeters (bool bypassed)
{
    const auto getGain = [isFast = engine.getSettings().compressor.meterSpeed == 1] (const KelvorCompressor& compressor)
    {
        return isFast ? compressor.getPeakGain() : compressor.getSlowGain();
    };

    meters[0].gain = getGain (engine.getCompressor());
    meters[0].level = engine.getLevel();

    // Both channels get the gain that the first one shows. The second gain stays 1.
    meters[1].gain = getGain (engine.getStereoCompressor());
    meters[1].level = engine.getStereoLevels()[0];
    meters[2].level = engine.getStereoLevels()[1];

    sidechainActive = isSidechainActive();
    monoBus = getChannelCountOfBus (true, 0) == 1;
    lastBlockBypassed = bypassed;
}

// Each value is atomic by itself, but the set isn't: a block that ends meanwhile may leave old and
// new values side by side.
KelvorProcessor::Meters KelvorProcessor::readMeters() const
{
    // Keeps the logarithm finite: a level of 0 reads as 20 * log10 (1.0e-10) = -200 dB. The gains
    // stay above 0 too, so a caller can turn them into decibels.
    static constexpr double lowestReading = 1.0e-10;
    const auto getGain = [this] (size_t meter) { return std::max (meters[meter].gain.load(), lowestReading); };
    const auto getLevel = [this] (size_t meter)
    {
        return 20.0 * std::log10 (std::max (meters[meter].level.load(), lowestReading));
    };

    return { .sidechainIsActive = sidechainActive, .busIsMono = monoBus, .lastBlockWasBypassed = lastBlockBypassed,
             .gain = getGain (0), .level = getLevel (0),
             .firstGain = getGain (1), .secondGain = getGain (2),
             .firstLevel = getLevel (1), .secondLevel = getLevel (2) };
}

juce::var KelvorProcessor::getValue (int id)
{
    const auto now = readMeters();

    switch (id)
    {
        case sidechainIsActive:     return now.sidechainIsActive;
        case busIsMono:             return now.busIsMono;
        case lastBlockWasBypassed:  return now.lastBlockWasBypassed;
        case gain:                  return now.gain;
        case level:                 return now.level;
        case firstGain:             return now.firstGain;
        case secondGain:            return now.secondGain;
        case firstLevel:            return now.firstLevel;
        case secondLevel:           return now.secondLevel;
        default:                    return {};
    }
}

} // namespace qelt
