#pragma once
#include "qelt/core/DataInterface.h"
#include "qelt/core/Fonts.h"
#include "qelt/core/GlobalParamList.h"
#include "qelt/core/HostAdapter.h"
#include "qelt/core/HostPlayHead.h"
#include "qelt/core/PresetStateManager.h"
#include "qelt/core/QeltProduct.h"

namespace qelt
{

/** The base class of both products' processors. It connects their parameters to the host and to their signal
    processing, keeps states, presets and settings, and converts the host's audio to doubles.

    A product's constructor ends with registerInstance(), and its destructor begins with unregisterInstance().

    A parameter change is announced by change bits. The thread that makes the change never waits for the audio thread:
    if a block is running, the audio thread dispatches the change itself. The audio thread takes no lock, allocates
    nothing and never calls the host. */
class QeltProcessor : public juce::AudioProcessor,
                      public DataInterface,
                      public juce::VSTCallbackHandler,
                      public juce::VST3ClientExtensions
{
public:
    /** The host sees the parameters in hostOrder, which has each index once, or in their own order if it is empty. */
    QeltProcessor (const QeltProduct&, std::unique_ptr<ParamManager>, const BusesProperties&,
                   const std::vector<int>& hostOrder = {});
    ~QeltProcessor() override;

    const QeltProduct& getProduct() const                   { return product; }
    PresetStateManager& getPresetState()                    { return presetState; }
    const ParamManager& getParams() const                   { return presetState.getParameters(); }
    GlobalParamList& getGlobalParams()                      { return globalParams; }

    //==============================================================================
    /** Changes a parameter for the editor and tells the host. */
    Parameter& setParameterValue (int index, float normalisedValue);

    /** A parameter as the host sees it. Null for a code without one. */
    HostAdapter* getHostAdapter (int index) const;

    /** Tells the host of the parameters that programs, undo or A and B have changed. Call it on the message thread. */
    void flushParameterChangesToHost();
    void refreshHostDisplay();

    /** Dispatches pending parameter changes now, unless a block is running; then the audio thread dispatches them. */
    void dispatchIfFree();

    //==============================================================================
    juce::String getInstanceName() const;

    /** Names the instance after its track or as a project says; no two instances have the same name. With makeUnique a
        number is added to the name, or to the product's name if the name is empty. Without it, a name that is in use is
        accepted only if it ends with a number, which is then changed. */
    void setInstanceName (const juce::String& name, bool makeUnique)
    {
        changeInstanceName (name, makeUnique, false);
    }

    /** Names the instance for the user. The host hears that the project has changed. */
    void renameInstance (const juce::String& name)          { changeInstanceName (name, false, true); }

    /** Texts that an editor saves in the host's project. A missing attribute reads as empty. */
    juce::String getProjectAttribute (const juce::String& name) const;
    void setProjectAttribute (const juce::String& name, const juce::String& value);

    /** Grows whenever a state from the host has replaced the project's attributes. */
    int getNumProjectsLoaded() const                        { return numProjectsLoaded; }

    /** The wrapper that getPlayHead returns once the host has set a play head. */
    HostPlayHead& getHostPlayHead()                         { return hostPlayHead; }

    /** The rate given to prepareToPlay; 44100 before the first call. */
    double getPreparedSampleRate() const                    { return sampleRate; }

    /** The latency in samples, even if the host hasn't been told of it yet. */
    int getReportedLatency() const                          { return pendingLatencySamples; }

    /** Whether a change made in the editor has changed the latency since the last call. */
    bool takeLatencyChanged()                               { return latencyChanged.exchange (false); }

    /** Makes offline rendering use the best quality, whatever is chosen for playing. Saved in the settings file. */
    juce::Result setAlwaysHighestQuality (bool);
    bool isAlwaysHighestQuality() const                     { return alwaysHighestQuality; }

    /** Set by createPluginFilter, since the editors' libraries stand on those of the processors. */
    std::function<juce::AudioProcessorEditor*()> makeEditor;

    //==============================================================================
    const juce::String getName() const override             { return product.name; }
    bool hasEditor() const override                         { return makeEditor != nullptr; }
    juce::AudioProcessorEditor* createEditor() override     { return hasEditor() ? makeEditor() : nullptr; }
    bool acceptsMidi() const override                       { return false; }
    bool producesMidi() const override                      { return false; }
    double getTailLengthSeconds() const override            { return 0.0; }
    bool supportsDoublePrecisionProcessing() const override { return true; }
    juce::AudioProcessorParameter* getBypassParameter() const override      { return bypassParameter; }

    int getNumPrograms() override                           { return getParams().getNumSlots(); }
    int getCurrentProgram() override                        { return getParams().getCurrentProgram(); }

    /** Unlike automation this allocates, and waits while a preset is being saved. */
    void setCurrentProgram (int index) override;

    const juce::String getProgramName (int index) override  { return presetState.getProgramName (index); }

    /** Leaves out an empty name, which Audacity's preset files have. */
    void changeProgramName (int index, const juce::String& name) override
    {
        if (name.isNotEmpty())
            presetState.renameProgram (index, name);
    }

    void getStateInformation (juce::MemoryBlock&) override;
    void setStateInformation (const void* data, int size) override;

    void prepareToPlay (double newSampleRate, int maximumBlockSize) final;
    void releaseResources() override                        { prepared = false; }
    void processorLayoutsChanged() override;

    void processBlock (juce::AudioBuffer<float>& b, juce::MidiBuffer&) final          { processFloatBlock (b, false); }
    void processBlock (juce::AudioBuffer<double>& b, juce::MidiBuffer&) final         { processDoubleBlock (b, false); }
    void processBlockBypassed (juce::AudioBuffer<float>& b, juce::MidiBuffer&) final  { processFloatBlock (b, true); }
    void processBlockBypassed (juce::AudioBuffer<double>& b, juce::MidiBuffer&) final { processDoubleBlock (b, true); }

    void setPlayHead (juce::AudioPlayHead*) override;
    void updateTrackProperties (const TrackProperties&) override;
    void handleVstHostCallbackAvailable (std::function<VstHostCallbackType>&&) override;
    juce::pointer_sized_int handleVstManufacturerSpecific (juce::int32 index, juce::pointer_sized_int value,
                                                           void* pointer, float) override;
    void setIHostApplication (Steinberg::FUnknown*) override;

protected:
    /** The product's signal path. The first channels are the inputs, and the outputs replace them. */
    virtual void processDoubleBlock (juce::AudioBuffer<double>& buffer, bool bypassed) = 0;

    /** Tells the product of a changed parameter, or of one of the codes of BandsParamList. The callback lock is held,
        so no block is running. The audio thread may be the caller: allocate nothing, and wait for nothing. */
    virtual void parameterChanged (int index) = 0;

    /** Whether the change that parameterChanged hears of came with a whole state, and not from a knob or automation. */
    bool isStateChange() const                              { return dispatchingStateChange; }

    /** Whether that change was made in the editor. */
    bool isEditorChange() const                             { return dispatchingEditorChange; }

    /** Prepares the product for getPreparedSampleRate(). Called with the callback lock held, not on the audio thread.
        Parameters that follow the rate are marked as changed: call dispatchAllParameterChanges() when the engine is
        ready for them. */
    virtual void prepareEngine() = 0;

    /** Tells the product of its instance's new name. Called on the thread that gave the name, with no lock held. */
    virtual void instanceRenamed (const juce::String& /*oldName*/, const juce::String& /*newName*/, bool /*byUser*/) {}

    /** Makes this processor known to other instances, under a unique name. */
    void registerInstance();
    void unregisterInstance();

    /** Dispatches pending changes: while audio is running at most one for each 32 samples of a block, else all. The
        caller holds the callback lock. */
    void dispatchParameterChanges();

    /** Dispatches all pending changes. The caller holds the callback lock. */
    void dispatchAllParameterChanges();

    /** Dispatches the change of one parameter, taking them in turn. The audio thread calls it every 32 samples or
        less. */
    void dispatchParameterChangesIncrementally (int numSamples);

    /** Sets the latency; the message thread tells the host later. The editor tells the user of a change that was made
        there. The caller holds the callback lock. */
    void reportLatency (int samples, bool byEditor);

private:
    /** Makes, on the message thread, the calls to the host that other threads must not make, and looks for new user
        presets every second. */
    struct HostUpdater : juce::Timer
    {
        explicit HostUpdater (QeltProcessor& processor) : owner (processor)     { startTimer (50); }
        ~HostUpdater() override                             { stopTimer(); }
        void timerCallback() override;

        QeltProcessor& owner;
        int numTicks = 0;
    };

    void processFloatBlock (juce::AudioBuffer<float>&, bool bypassed);
    bool dispatch (int index);
    void dispatchWatched();
    void dispatchBandStructure();
    void dispatchPasses (int maxChanges);
    void updateLatency();
    void readRenderingQuality();
    void hostReadsAllValues();
    void refreshInstanceNameFromHost();
    void changeInstanceName (const juce::String& name, bool makeUnique, bool byUser);
    void chooseInstanceName (const juce::String& name, bool makeUnique);
    juce::String getRootName() const    { return juce::String (product.name).removeCharacters (" "); }

    const QeltProduct& product;
    const juce::SharedResourcePointer<FontCache> fonts;
    PresetStateManager presetState;
    GlobalParamList globalParams;
    std::unique_ptr<ReaperHost> reaperHost;         // null in other hosts
    HostPlayHead hostPlayHead { reaperHost };

    std::vector<HostAdapter*> hostAdapters;         // by the index of the parameter, not by the host's
    HostAdapter* bypassParameter = nullptr;
    std::vector<int> watchedParameters;             // meta parameters, which are dispatched first
    juce::AudioBuffer<double> conversionBuffer;

    std::atomic<double> sampleRate { 44100.0 };
    double announcedSampleRate = 0.0;
    std::atomic<bool> prepared { false }, alwaysHighestQuality { false };
    int sampleCounter = 0, announcedBandCount = 0;
    bool dispatchingEditorChange = false, dispatchingStateChange = false;       // guarded by the callback lock

    std::atomic<int> pendingLatencySamples { 0 };
    std::atomic<int> toldLatencySamples { 0 };
    juce::CriticalSection latencyLock;      // guards setLatencySamples; only ever try-locked
    std::atomic<bool> latencyChanged { false };
    std::atomic<bool> programRefused { false }, flushIsDue { false }, projectChanged { false };

    juce::String instanceName;                      // guarded by the lock of Instances
    std::atomic<bool> instanceNameIsAutomatic { true };
    juce::String stateVersion;                      // of the state that was loaded
    juce::XmlElement paramElement { "param" };      // guarded by the lock of the preset state
    std::atomic<int> numProjectsLoaded { 0 };

    HostUpdater hostUpdater { *this };
};

} // namespace qelt
