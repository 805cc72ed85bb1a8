#include "qelt/core/QeltProcessor.h"
#include "common/SafeXml.h"
#include "qelt/core/Instances.h"
#include "qelt/core/NumberText.h"

namespace qelt
{

/** Longer blocks of floats are converted in pieces. */
static constexpr int conversionLength = 1024;

QeltProcessor::QeltProcessor (const QeltProduct& productToUse, std::unique_ptr<ParamManager> params,
                              const BusesProperties& buses, const std::vector<int>& hostOrder)
    : juce::AudioProcessor (buses), DataInterface (productToUse.numDataIds), product (productToUse),
      presetState (std::move (params), juce::String (productToUse.name) + ".conf"),
      hostAdapters (size_t (getParams().getNumParameters())), stateVersion (productToUse.version)
{
    for (int i = 0; i < getParams().getNumParameters(); ++i)
    {
        const int index = hostOrder.empty() ? i : hostOrder[size_t (i)];
        auto adapter = std::make_unique<HostAdapter> (*this, index);
        hostAdapters[size_t (index)] = adapter.get();

        if (getParams().getParameter (index).hasFlag (parameterIsBypass))
            bypassParameter = adapter.get();

        if (getParams().getParameter (i).hasFlag (parameterIsMeta))
            watchedParameters.push_back (i);

        addParameter (adapter.release());
    }

    auto& settings = presetState.getSettings();

    if (settings.getSetting ("rendering", "always_highest_quality").value_or ("").isEmpty())
        settings.setSetting ("rendering", "always_highest_quality", "no");

    readRenderingQuality();

    // Only plug-ins of another format read them, but they share the file.
    for (const auto* key : { "AAX_stepped_force_old_behavior", "AAX_useLegacyPluginID" })
        if (! settings.getSetting ("on_load", key))
            settings.setSetting ("on_load", key, "0");

    hostReadsAllValues();

    QeltProcessor::processorLayoutsChanged();
}

QeltProcessor::~QeltProcessor() = default;

void QeltProcessor::registerInstance()
{
    const juce::ScopedLock scopedLock (Instances::get().getLock());
    chooseInstanceName ({}, true);
    Instances::get().add (*this);
}

void QeltProcessor::unregisterInstance()
{
    Instances::get().remove (*this);
}

void QeltProcessor::readRenderingQuality()
{
    alwaysHighestQuality
        = presetState.getSettings().getSetting ("rendering", "always_highest_quality") == juce::String ("yes");
}

juce::Result QeltProcessor::setAlwaysHighestQuality (bool shouldBe)
{
    const auto result
        = presetState.getSettings().setSetting ("rendering", "always_highest_quality", shouldBe ? "yes" : "no");
    readRenderingQuality();
    return result;
}

//==============================================================================
void QeltProcessor::processorLayoutsChanged()
{
    conversionBuffer.setSize (juce::jmax (getTotalNumInputChannels(), getTotalNumOutputChannels()), conversionLength);
}

void QeltProcessor::prepareToPlay (double newSampleRate, int)
{
    refreshInstanceNameFromHost();
    readRenderingQuality();

    // Keeps the timer from telling the new latency: the host must have it when this call returns.
    const juce::ScopedTryLock tryLock (latencyLock);

    {
        const juce::ScopedLock scopedLock (getCallbackLock());
        prepared = false;
        sampleRate = newSampleRate;

        if (std::exchange (announcedSampleRate, newSampleRate) != newSampleRate)
            presetState.markRateChanged();

        sampleCounter = 0;
        prepareEngine();
        prepared = true;
    }

    updateLatency();
}

void QeltProcessor::processFloatBlock (juce::AudioBuffer<float>& buffer, bool bypassed)
{
    // Also for the way back: a tiny double would become a subnormal float.
    const juce::ScopedNoDenormals noDenormals;
    const int numInputs = getTotalNumInputChannels(), numOutputs = getTotalNumOutputChannels();
    const int numGiven = buffer.getNumChannels(), numChannels = conversionBuffer.getNumChannels();

    // Also for an empty block, with which a host may hand on changes of parameters.
    for (int start = 0; start == 0 || start < buffer.getNumSamples(); start += conversionLength)
    {
        const int length = juce::jmin (conversionLength, buffer.getNumSamples() - start);
        juce::AudioBuffer<double> piece (conversionBuffer.getArrayOfWritePointers(), numChannels, length);

        for (int channel = 0; channel < numChannels; ++channel)
        {
            if (channel < juce::jmin (numInputs, numGiven))
                std::copy_n (buffer.getReadPointer (channel) + start, length, piece.getWritePointer (channel));
            else
                piece.clear (channel, 0, length);
        }

        processDoubleBlock (piece, bypassed);

        for (int channel = 0; channel < juce::jmin (numOutputs, numGiven); ++channel)
            std::copy_n (piece.getReadPointer (channel), length, buffer.getWritePointer (channel) + start);
    }
}

//==============================================================================
bool QeltProcessor::dispatch (int index)
{
    auto& parameter = getParams().getParameter (index);

    // A change that comes while the product is being told raises the bit again.
    if (! parameter.testAndClearChangeBits (changedForProcessing))
        return false;

    const auto takeBit = [&] (int bit) { return parameter.testAndClearChangeBits (bit); };
    const juce::ScopedValueSetter byEditor (dispatchingEditorChange, takeBit (changedByEditor));
    const juce::ScopedValueSetter withState (dispatchingStateChange, takeBit (changedWithState));
    parameterChanged (index);
    return true;
}

void QeltProcessor::dispatchWatched()
{
    for (const int index : watchedParameters)
        dispatch (index);
}

void QeltProcessor::dispatchBandStructure()
{
    const int count = getParams().getBands().getBandCount();

    if (std::exchange (announcedBandCount, count) != count)
        parameterChanged (BandsParamList::structureCode);
}

void QeltProcessor::dispatchPasses (int maxChanges)
{
    const juce::ScopedNoDenormals noDenormals;
    const auto& bands = getParams().getBands();
    dispatchWatched();
    dispatchBandStructure();
    int numDelivered = 0;

    // What the product does may change further parameters.
    for (int pass = 0; pass < 3; ++pass)
    {
        const int before = numDelivered;

        for (int i = 0; i < getParams().getNumParameters() && numDelivered < maxChanges; ++i)
            numDelivered += dispatch (i) ? 1 : 0;

        for (int i = 0; i < bands.getNumDynamicParameters() && numDelivered < maxChanges; ++i)
            numDelivered += dispatch (bands.getDynamicCode (i)) ? 1 : 0;

        if (numDelivered == before)
            break;
    }
}

void QeltProcessor::dispatchParameterChanges()
{
    const int perBlock = getBlockSize() / 32;
    const bool running = reaperHost != nullptr ? reaperHost->isAudioRunning() : prepared.load();
    dispatchPasses (running && perBlock > 0 ? perBlock : std::numeric_limits<int>::max());
}

void QeltProcessor::dispatchAllParameterChanges()
{
    dispatchPasses (std::numeric_limits<int>::max());
}

void QeltProcessor::dispatchIfFree()
{
    const juce::ScopedTryLock tryLock (getCallbackLock());

    if (tryLock.isLocked())
        dispatchParameterChanges();
}

void QeltProcessor::dispatchParameterChangesIncrementally (int numSamples)
{
    dispatchWatched();
    dispatchBandStructure();
    sampleCounter = (sampleCounter + numSamples) % 1000000000;
    const int turn = sampleCounter / 32;
    dispatch (turn % getParams().getNumParameters());

    if (const auto& bands = getParams().getBands(); const int numDynamic = bands.getNumDynamicParameters())
        dispatch (bands.getDynamicCode (turn % numDynamic));
}

//==============================================================================
Parameter& QeltProcessor::setParameterValue (int index, float normalisedValue)
{
    const bool inGesture = presetState.setParameterValue (index, normalisedValue);
    auto& parameter = getParams().getParameter (index);
    dispatchIfFree();

    if (auto* adapter = getHostAdapter (index))
    {
        if (! inGesture)
            adapter->gesture.begin();

        adapter->sendValueChangedMessageToListeners (normalisedValue);

        if (! inGesture)
            adapter->gesture.end();
    }

    parameter.testAndClearChangeBits (changedForHost);
    return parameter;
}

HostAdapter* QeltProcessor::getHostAdapter (int index) const
{
    const int plainIndex = getParams().resolvePlainIndex (index);
    return plainIndex >= 0 ? hostAdapters[size_t (plainIndex)] : nullptr;
}

void QeltProcessor::flushParameterChangesToHost()
{
    for (int i = 0; i < getParams().getNumParameters(); ++i)
        if (auto& parameter = getParams().getParameter (i); parameter.testAndClearChangeBits (changedForHost))
            getHostAdapter (i)->sendValueChangedMessageToListeners (parameter.getNormalisedValue());
}

void QeltProcessor::refreshHostDisplay()
{
    dispatchIfFree();
    updateHostDisplay (ChangeDetails().withParameterInfoChanged (true).withProgramChanged (true));
}

void QeltProcessor::setCurrentProgram (int index)
{
    presetState.setCurrentProgramIfSelectable (index);
    dispatchIfFree();

    // What another thread tells a VST3 host gets there with the next block, and a state loaded until then makes it
    // wrong.
    if (juce::MessageManager::existsAndIsCurrentThread())
        flushParameterChangesToHost();
    else
        flushIsDue = true;

    // The host shouldn't go on showing a slot without a preset. It hears of it when this call is over.
    if (getCurrentProgram() != index)
        programRefused = true;
}

void QeltProcessor::HostUpdater::timerCallback()
{
    owner.updateLatency();

    if (++numTicks % 20 == 0)
    {
        // Others save to the same file, and a host may export without preparing the plug-in anew.
        owner.presetState.refreshUserPresets();
        owner.readRenderingQuality();

        // Otherwise the host wouldn't ask whether to save the project. It may read the whole state each time.
        if (owner.projectChanged.exchange (false))
            owner.updateHostDisplay (ChangeDetails().withNonParameterStateChanged (true));
    }

    if (owner.flushIsDue.exchange (false))
        owner.flushParameterChangesToHost();

    if (owner.programRefused.exchange (false))
        owner.updateHostDisplay (ChangeDetails().withProgramChanged (true));
}

//==============================================================================
void QeltProcessor::reportLatency (int samples, bool byEditor)
{
    if (pendingLatencySamples.exchange (samples) != samples && byEditor)
        latencyChanged = true;
}

void QeltProcessor::updateLatency()
{
    if (toldLatencySamples == pendingLatencySamples)
        return;

    // The host may answer by waiting for another of its threads, so no thread waits for this lock, and the callback
    // lock isn't held. If another thread is telling the host, the timer's next tick catches up.
    if (const juce::ScopedTryLock tryLock (latencyLock); tryLock.isLocked())
    {
        setLatencySamples (pendingLatencySamples);
        toldLatencySamples = getLatencySamples();
    }
}

//==============================================================================
juce::String QeltProcessor::getInstanceName() const
{
    const juce::ScopedLock scopedLock (Instances::get().getLock());
    return instanceName;
}

void QeltProcessor::changeInstanceName (const juce::String& name, bool makeUnique, bool byUser)
{
    const auto before = getInstanceName();
    chooseInstanceName (name, makeUnique);
    const auto now = getInstanceName();

    if (now == before)
        return;

    if (byUser)
        projectChanged = true;

    instanceRenamed (before, now, byUser);
}

void QeltProcessor::chooseInstanceName (const juce::String& name, bool makeUnique)
{
    const auto& instances = Instances::get();
    const juce::ScopedLock scopedLock (instances.getLock());

    if (makeUnique)
    {
        for (int number = 1; number <= 999; ++number)
        {
            const auto candidate = (name.isEmpty() ? product.name : name) + " (" + juce::String (number) + ")";

            if (instances.isNameFree (candidate, this))
            {
                instanceName = candidate;
                instanceNameIsAutomatic = name.isEmpty();
                return;
            }
        }
    }
    else if (instances.isNameFree (name, this))
    {
        instanceName = name;
        instanceNameIsAutomatic = false;
    }
    else if (name.containsChar (' ') && juce::CharacterFunctions::isDigit (name.getLastCharacter()))
    {
        chooseInstanceName (name.upToLastOccurrenceOf (" ", false, false), true);
    }
}

void QeltProcessor::refreshInstanceNameFromHost()
{
    if (reaperHost == nullptr || ! instanceNameIsAutomatic)
        return;

    if (const auto name = reaperHost->getTakeOrTrackName(); name.isNotEmpty())
        setInstanceName (juce::String (product.name) + " \"" + name + "\"", true);
}

void QeltProcessor::updateTrackProperties (const TrackProperties& properties)
{
    if (instanceNameIsAutomatic && properties.name.isNotEmpty())
        setInstanceName (properties.name, true);
}

juce::String QeltProcessor::getProjectAttribute (const juce::String& name) const
{
    const juce::ScopedLock scopedLock (presetState.getLock());
    return paramElement.getStringAttribute (name);
}

void QeltProcessor::setProjectAttribute (const juce::String& name, const juce::String& value)
{
    const juce::ScopedLock scopedLock (presetState.getLock());

    if (paramElement.getStringAttribute (name) == value)
        return;

    paramElement.setAttribute (name, value);
    projectChanged = true;
}

//==============================================================================
void QeltProcessor::getStateInformation (juce::MemoryBlock& destination)
{
    refreshInstanceNameFromHost();
    const auto name = getInstanceName();
    juce::XmlElement root (getRootName());

    {
        const juce::ScopedLock scopedLock (presetState.getLock());
        presetState.writeState (root);
        root.createNewChildElement ("info")->setAttribute ("version", stateVersion);

        auto param = std::make_unique<juce::XmlElement> (paramElement);
        param->setAttribute ("instance", name);
        root.addChildElement (param.release());
    }

    copyXmlToBinary (root, destination);
}

void QeltProcessor::setStateInformation (const void* data, int size)
{
    refreshInstanceNameFromHost();
    const auto root = common::readXmlState (data, size);

    if (root != nullptr && root->hasTagName (getRootName()))
    {
        juce::String storedName;

        {
            const juce::ScopedLock scopedLock (presetState.getLock());
            presetState.readState (*root);

            if (const auto* param = root->getChildByName ("param"))
            {
                paramElement = *param;
                ++numProjectsLoaded;
                storedName = param->getStringAttribute ("instance");
            }

            const auto* info = root->getChildByName ("info");
            stateVersion = info != nullptr ? info->getStringAttribute ("version") : juce::String();
        }

        if (storedName.isNotEmpty() && storedName != getInstanceName())
            setInstanceName (storedName, false);
    }
    else
    {
        presetState.reset();
    }

    {
        const juce::ScopedLock scopedLock (getCallbackLock());
        dispatchAllParameterChanges();
    }

    updateLatency();
    hostReadsAllValues();
}

/** By itself, so it needn't be told of them. */
void QeltProcessor::hostReadsAllValues()
{
    for (auto& parameter : getParams())
        parameter->testAndClearChangeBits (changedForHost);
}

//==============================================================================
void QeltProcessor::setPlayHead (juce::AudioPlayHead* newPlayHead)
{
    hostPlayHead.setSource (newPlayHead);
    juce::AudioProcessor::setPlayHead (&hostPlayHead);
}

void QeltProcessor::setIHostApplication (Steinberg::FUnknown* host)
{
    if (host != nullptr && reaperHost == nullptr)
        reaperHost = ReaperHost::connect (host);
}

void QeltProcessor::handleVstHostCallbackAvailable (std::function<VstHostCallbackType>&& callback)
{
    reaperHost = ReaperHost::connect (std::move (callback));
}

// What REAPER asks VST2 plug-ins beyond the format: whether a parameter has steps, and what a text means to it.
juce::pointer_sized_int QeltProcessor::handleVstManufacturerSpecific (juce::int32 index, juce::pointer_sized_int value,
                                                                      void* pointer, float)
{
    constexpr juce::pointer_sized_int understood = 0xbeef;
    const auto& parameter = getParams().getParameter (int (value));

    if (index == 8)
        return parameter.getNumSteps() >= 1 ? understood : 0;

    if (index != 27 || pointer == nullptr)
        return 0;

    auto* text = static_cast<char*> (pointer);
    const auto parsed = parameter.parseHostTextNormalised (juce::String::fromUTF8 (text));
    (parsed ? formatNumber (*parsed, 6) : juce::String()).copyToUTF8 (text, 256);
    return understood;
}

} // namespace qelt
