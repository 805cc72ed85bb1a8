/*
 * Feeds the sound to two analysers, one for the input and one for the side chain, and then lets
 * the tone generator work on it while a test tone is on. The audio thread does this in process,
 * but analyses a source just while a visible plot or, for the input, another instance wants it.
 * This instance's editor fetches finished spectra through takeNewSpectra or getValue; other
 * instances find this one by name in getSpectraOfInstance. The flags that readMeters reports are
 * atomic, as the audio thread writes them. prepareEngine has to run before the first block.
 */
#include "lumen/LumenProcessor.h"
#include "qelt/core/AudioBlocks.h"
#include "qelt/core/Instances.h"
#include <lumen_resources.h>

namespace qelt
{

using namespace lumen;

const QeltProduct lumenProduct {
    "QELT Lumen", PRODUCT_VERSION, LumenProcessor::numDataIds, lumen_resources::getNamedResource,
    { .toolbarHeights = { 29, 36, 43 },
      .fixedFrameRate = 100,
      .productPage = VELDENHAUS_WEBSITE "/qelt-lumen",
      .manual = VELDENHAUS_WEBSITE "/qelt-lumen/manual" }
};

LumenProcessor::LumenProcessor()
    : QeltProcessor (lumenProduct, createParameterSet(),
                     BusesProperties().withInput ("Input", juce::AudioChannelSet::stereo())
                                      .withInput ("Sidechain", juce::AudioChannelSet::stereo())
                                      .withOutput ("Output", juce::AudioChannelSet::stereo()))
{
    getPresetState().registerSnapSettings();
    // Last, because from here on other instances can find this one by name and ask for its
    // spectra.
    registerInstance();
}

LumenProcessor::~LumenProcessor()
{
    // Done before the members are destroyed, so that a later search by name can't find an instance
    // without its analysers.
    unregisterInstance();
}

bool LumenProcessor::isBusesLayoutSupported (const BusesLayout& layout) const
{
    const auto& mainBus = layout.getMainInputChannelSet();
    const auto& sidechainBus = layout.getChannelSet (true, 1);
    const auto isMonoOrStereo = [] (const juce::AudioChannelSet& set)
    {
        return set == juce::AudioChannelSet::mono() || set == juce::AudioChannelSet::stereo();
    };

    // A disabled main bus is refused, as it is neither mono nor stereo. The side chain may be
    // disabled or differ from the main bus, as in stereo with a mono side chain.
    return isMonoOrStereo (mainBus) && layout.getMainOutputChannelSet() == mainBus
        && (sidechainBus.isDisabled() || isMonoOrStereo (sidechainBus));
}

//==============================================================================
double LumenProcessor::getAnalysisSampleRate() const
{
    const double rate = getPreparedSampleRate();
    // The comparison is false for NaN as well, so a rate that is too low or no number gives 44100.
    // One above the highest is cut to it.
    return rate >= lowestSampleRate ? juce::jmin (rate, highestSampleRate) : 44100.0;
}

void LumenProcessor::prepareEngine()
{
    const double rate = getAnalysisSampleRate();

    updateBuses();
    tone.prepare (rate);
    // Before the analysers are prepared, so that they start with the chosen precision and window.
    dispatchAllParameterChanges();
    input.analyser.prepare (rate);
    sidechain.analyser.prepare (rate);
    startPlayback();
}

void LumenProcessor::parameterChanged (int index)
{
    const int value = getParams().getParameter (index).getIntValue();

    switch (index)
    {
        case fftPrecision:
            input.analyser.setPrecision (Precision (value));
            sidechain.analyser.setPrecision (Precision (value));
            break;

        case fftWindowType:
            input.analyser.setWindow (Window (value));
            sidechain.analyser.setWindow (Window (value));
            break;

        case toneGeneratorMode:
            tone.setMode (ToneGenerator::Mode (value));
            break;

        default:
            break;
    }
}

void LumenProcessor::updateBuses()
{
    monoBus = getChannelCountOfBus (true, 0) == 1;
    sidechainActive = getChannelCountOfBus (true, 1) > 0;
    // Without a side chain, bus 0 is counted instead, because processDoubleBlock then passes the
    // main bus in its place.
    monoSidechain = getChannelCountOfBus (true, sidechainActive ? 1 : 0) == 1;
}

void LumenProcessor::startPlayback()
{
    playbackStarted = true;
    input.analyser.startPlayback();
    sidechain.analyser.startPlayback();
}

void LumenProcessor::updateTransport()
{
    if (getPlayHead() == nullptr)
        return;

    if (const auto position = getPlayHead()->getPosition())
    {
        const bool isPlaying = position->getIsPlaying();

        // Just the step from stopped to playing counts. While the host gives no position,
        // wasPlaying keeps its value.
        if (isPlaying && ! wasPlaying)
            startPlayback();

        wasPlaying = isPlaying;
    }
}

/** Whether a plot of this instance shows the source. */
bool LumenProcessor::isShown (PlotSource source) const
{
    for (int plot = 0; plot < numPlots; ++plot)
        if (getParams().getParameter (getPlotParameter (plot, plotVisible)).getBoolValue()
             && getParams().getParameter (getPlotParameter (plot, plotSource)).getIntValue() == source)
            return true;

    return false;
}

// T is double for a mono bus and S_Sample for a stereo one. The sound is cut into pieces of at
// most Block<T>::capacity samples. Both blocks get the same count, so the side chain's block must
// hold as many.
template <typename T>
void LumenProcessor::process (juce::AudioBuffer<double>& mainBuffer, const juce::AudioBuffer<double>& sidechainBuffer)
{
    const bool isFollowed = samplesForOthers > 0;
    const bool inputShown = isFollowed || isShown (sourceIsInput), sidechainShown = isShown (sourceIsSidechain);
    Block<T> block;
    Block<S_Sample> sidechainBlock;
    input.setHeard (inputShown);
    sidechain.setHeard (sidechainShown);

    for (int start = 0; start < mainBuffer.getNumSamples(); start += block.count)
    {
        block.count = sidechainBlock.count = juce::jmin (Block<T>::capacity, mainBuffer.getNumSamples() - start);
        loadBlock (block, mainBuffer, start);

        if (inputShown)
            input.analyser.push (block);

        if (sidechainShown)
        {
            loadBlock (sidechainBlock, sidechainBuffer, start);
            sidechain.analyser.push (sidechainBlock);
        }

        // After both analysers have had this piece, so that the spectra don't show the tone.
        // Without a side chain both buffers refer to the same samples, and storing any earlier
        // would put the tone into the side chain's spectrum.
        if (tone.isSounding())
        {
            tone.process (block);
            storeBlock (block, mainBuffer, start);
        }

        dispatchParameterChangesIncrementally (block.count);
    }

    // Counts down by the whole host block and may end below 0. At 48 kHz in blocks of 500, one
    // request lasts for 96 blocks.
    if (isFollowed)
        samplesForOthers -= mainBuffer.getNumSamples();

    if (inputShown)
        input.analyser.wake();

    if (sidechainShown)
        sidechain.analyser.wake();
}

void LumenProcessor::processDoubleBlock (juce::AudioBuffer<double>& buffer, bool bypassed)
{
    const juce::ScopedNoDenormals noDenormals;
    lastBlockBypassed = bypassed;
    hasPlayed = true;
    dispatchParameterChanges();

    // What is rendered to a file has no spectators, and must have no test tone.
    if (isNonRealtime())
    {
        input.setHeard (false);
        sidechain.setHeard (false);
        return;
    }

    updateTransport();
    updateBuses();
    auto mainBuffer = getBusBuffer (buffer, true, 0);
    const auto sidechainBuffer = sidechainActive ? getBusBuffer (buffer, true, 1) : mainBuffer;

    if (monoBus)
        process<double> (mainBuffer, sidechainBuffer);
    else
        process<S_Sample> (mainBuffer, sidechainBuffer);
}

//==============================================================================
/** A splice of old sound and new would be a click, which an infinite hold never forgets. */
void LumenProcessor::Source::setHeard (bool shouldBeHeard)
{
    // Calls endSound in the first unheard block only; the following ones find isHeard already
    // false.
    if (std::exchange (isHeard, shouldBeHeard) && ! shouldBeHeard)
        analyser.endSound();
}

SpectrumList LumenProcessor::Source::takeNewSpectra()
{
    auto spectra = analyser.getSpectra();

    // getValue and the processor's takeNewSpectra share lastSerial through this method, so what
    // one of them has taken is no longer new for the other.
    if (! spectra.empty())
        removeSeen (spectra, lastSerial.exchange (spectra.back()->serial));

    return spectra;
}

SpectrumList LumenProcessor::takeNewSpectra (PlotSource source)
{
    // Whatever isn't sourceIsInput gives the side chain, so sourceIsPlugin and sourceIsFile
    // mustn't be passed.
    return (source == sourceIsInput ? input : sidechain).takeNewSpectra();
}

SpectrumList LumenProcessor::getSpectraOfInstance (const juce::String& name, Precision precision, Window window)
{
    const auto& instances = Instances::get();
    const juce::ScopedLock lock (instances.getLock());
    auto* source = dynamic_cast<LumenProcessor*> (instances.find (name));

    if (source == nullptr)
        return {};

    // Has the instance analyse its input for another second, even if none of its own plots shows
    // it. Its lastSerial isn't touched, so its editor misses nothing.
    source->samplesForOthers = juce::roundToInt (source->getAnalysisSampleRate());
    return source->input.analyser.getSpectra (precision, window);
}

LumenProcessor::Meters LumenProcessor::readMeters() const
{
    return { monoBus, lastBlockBypassed, sidechainActive, monoSidechain, input.analyser.getBinWidth() };
}

juce::var LumenProcessor::getValue (int id)
{
    const auto getLast = [] (const SpectrumList& spectra)
    {
        // Older spectra from the same request are dropped for good, since lastSerial has already
        // moved past them.
        return spectra.empty() ? juce::var() : juce::var (spectra.back().get());
    };

    switch (id)
    {
        case busIsMono:             return readMeters().busIsMono;
        case lastBlockWasBypassed:  return readMeters().lastBlockWasBypassed;
        case sidechainIsActive:     return readMeters().sidechainIsActive;
        case newInputSpectrum:      return getLast (input.takeNewSpectra());
        case newSidechainSpectrum:  return getLast (sidechain.takeNewSpectra());
        case binWidth:              return readMeters().binWidth;
        case playbackHasStarted:    return playbackStarted.exchange (false);
        default:                    return {};
    }
}

void LumenProcessor::setValue (int id, const juce::var& value)
{
    // A value that isn't an array has size 0 and starts no tone, nor does an array of another
    // length.
    if (id == startTone && value.size() == 2)
        tone.setFrequencyAndLevel (value[0], value[1]);
    else if (id == stopTone)
        tone.switchOff();
}

/** Other instances go on showing this one. */
void LumenProcessor::instanceRenamed (const juce::String& oldName, const juce::String& newName, bool byUser)
{
    // While a project is loaded, a new instance has a name for a moment that means another one there.
    if (! byUser && ! hasPlayed)
        return;

    const auto& instances = Instances::get();
    const juce::ScopedLock lock (instances.getLock());

    for (auto* instance : instances.all())
        if (dynamic_cast<LumenProcessor*> (instance) != nullptr)
            for (int plot = 0; plot < numPlots; ++plot)
                instance->getPresetState().replaceStringValue (getInstanceKey (plot), oldName, newName);
}

//==============================================================================
juce::String LumenProcessor::slopeKey (int weighting) const
{
    // Each blank, dot, slash and hyphen becomes an underscore: value 23, "ITU-R 468 weighting",
    // gives "ITU_R_468_weighting".
    const auto& parameter = getParams().getParameter (fftWeighting);
    const int value = weighting == currentWeighting ? parameter.getIntValue() : weighting;
    return parameter.getTextForValue (value).replaceCharacters (" ./-", "____");
}

juce::String LumenProcessor::getUserSlopeScript (int weighting)
{
    const auto stored = getPresetState().getSettings().getSetting ("slope", slopeKey (weighting)).value_or ("");
    juce::MemoryOutputStream program;
    // A missing setting and text that isn't Base64 both end as an empty string, which
    // hasUserSlopeScript takes for no program.
    return juce::Base64::convertFromBase64 (program, stored) ? program.toUTF8() : juce::String();
}

juce::Result LumenProcessor::setUserSlopeScript (int weighting, const juce::String& program)
{
    return getPresetState().getSettings().setSetting ("slope", slopeKey (weighting), juce::Base64::toBase64 (program));
}

juce::String LumenProcessor::getUserSlopeName (int weighting)
{
    // Without a "////" the first step gives an empty string, and so the name is empty, too.
    return getUserSlopeScript (weighting).fromFirstOccurrenceOf ("////", false, false)
                                         .upToFirstOccurrenceOf ("\n", false, false);
}

} // namespace qelt
