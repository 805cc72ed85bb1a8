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

/** The processor that both products stand on: it brings their parameters to the host and to their signal processing,
    keeps states, presets and settings, and turns the host's audio into doubles.

    A product's constructor ends with registerInstance(), its destructor begins with unregisterInstance().

    A parameter change travels as change bits. Who makes it never waits for the audio thread: if that is busy, it finds
    the change itself. The audio thread in turn takes no lock, allocates nothing and tells the host nothing. */
class QeltProcessor : public juce::AudioProcessor,
                      public DataInterface,
                      public juce::VSTCallbackHandler,
                      public juce::VST3ClientExtensions
{
public:
    QeltProcessor (const QeltProduct&, std::unique_ptr<ParamManager>, const BusesProperties&);
    ~QeltProcessor() override;

    const QeltProduct& getProduct() const                   { return product; }
    PresetStateManager& getPresetState()                    { return presetState; }
    ParamManager& getParams() const                         { return presetState.getParameters(); }
    GlobalParamList& getGlobalParams()                      { return globalParams; }

    //==============================================================================
    /** Changes a parameter for the editor and tells the host. */
    Parameter& setParameterValue (int index, float normalisedValue);

    /** Tells the host of all other changes: programs, undo, A and B. Message thread. */
    void flushParameterChangesToHost();
    void refreshHostDisplay();

    /** Lets the product hear of changes now, unless the audio thread is busy; then it finds them itself. */
    void dispatchIfFree();

    //==============================================================================
    juce::String getInstanceName() const;

    /** No two instances have the same name. To make one unique, a number is added to it, or to the product's name if it is
        empty. Otherwise a name in use is taken only if it ends with a number, which then changes. */
    void setInstanceName (const juce::String& name, bool makeUnique);

    /** What an editor keeps in the host's project. */
    juce::String getProjectAttribute (const juce::String& name) const;
    void setProjectAttribute (const juce::String& name, const juce::String& value);

    /** What getPlayHead gives once the host has set its own. */
    HostPlayHead& getHostPlayHead()                         { return hostPlayHead; }

    /** As given to prepareToPlay, 44100 before. */
    double getPreparedSampleRate() const                    { return sampleRate; }

    /** In samples, even if the host hasn't heard of it yet. */
    int getReportedLatency() const                          { return pendingLatencySamples; }

    /** Whether a change made in the editor has changed the latency since the last call. */
    bool takeLatencyChanged()                               { return latencyChanged.exchange (false); }

    /** Offline rendering then uses the best quality, whatever is chosen for playing. It is kept in the settings. */
    juce::Result setAlwaysHighestQuality (bool);
    bool isAlwaysHighestQuality() const                     { return alwaysHighestQuality; }

    //==============================================================================
    const juce::String getName() const override             { return product.name; }
    bool hasEditor() const override                         { return true; }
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
    void changeProgramName (int index, const juce::String& name) override   { presetState.renameProgram (index, name); }

    void getStateInformation (juce::MemoryBlock&) override;
    void setStateInformation (const void* data, int size) override;

    void prepareToPlay (double newSampleRate, int maximumBlockSize) final;
    void releaseResources() override                        { prepared = false; }
    void processorLayoutsChanged() override;

    void processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer&) final           { processFloatBlock (buffer, false); }
    void processBlock (juce::AudioBuffer<double>& buffer, juce::MidiBuffer&) final          { processDoubleBlock (buffer, false); }
    void processBlockBypassed (juce::AudioBuffer<float>& buffer, juce::MidiBuffer&) final   { processFloatBlock (buffer, true); }
    void processBlockBypassed (juce::AudioBuffer<double>& buffer, juce::MidiBuffer&) final  { processDoubleBlock (buffer, true); }

    void setPlayHead (juce::AudioPlayHead*) override;
    void updateTrackProperties (const TrackProperties&) override;
    void handleVstHostCallbackAvailable (std::function<VstHostCallbackType>&&) override;
    juce::pointer_sized_int handleVstManufacturerSpecific (juce::int32 index, juce::pointer_sized_int value, void* pointer, float) override;
    void setIHostApplication (Steinberg::FUnknown*) override;

protected:
    /** The product's signal path. The first channels are the inputs, and the outputs replace them. */
    virtual void processDoubleBlock (juce::AudioBuffer<double>& buffer, bool bypassed) = 0;

    /** The product's answer to a changed parameter, or to one of the codes of BandsParamList. The callback lock is held, so
        no block is running. It may be the audio thread that calls: allocate nothing, and wait for nothing. */
    virtual void parameterChanged (int index) = 0;

    /** Makes the product ready for getPreparedSampleRate(). The callback lock is held, but it isn't the audio thread. Parameters
        that follow the rate are marked as changed: call dispatchAllParameterChanges() when the engine is ready for them. */
    virtual void prepareEngine() = 0;

    /** From here on other instances find it, under a name of its own. */
    void registerInstance();
    void unregisterInstance();

    /** With the callback lock held: up to one change for each 32 samples of a block while audio is running, else all. */
    void dispatchParameterChanges();

    /** With the callback lock held: all of them. */
    void dispatchAllParameterChanges();

    /** Audio thread, after each 32 samples or less: looks at one parameter after the other. */
    void dispatchParameterChangesIncrementally (int numSamples);

    /** With the callback lock held. The host hears of it later, from another thread. */
    void reportLatency (int samples);

private:
    /** Tells the host what other threads mustn't. */
    struct HostUpdater : juce::Timer
    {
        explicit HostUpdater (QeltProcessor& processor) : owner (processor)     { startTimer (50); }
        ~HostUpdater() override                             { stopTimer(); }
        void timerCallback() override;

        QeltProcessor& owner;
    };

    void processFloatBlock (juce::AudioBuffer<float>&, bool bypassed);
    bool dispatch (int index);
    void dispatchWatched();
    void dispatchBandStructure();
    void dispatchPasses (int maxChanges);
    void updateLatency();
    void readRenderingQuality();
    void refreshInstanceNameFromHost();
    juce::String getRootName() const                        { return juce::String (product.name).removeCharacters (" "); }

    const QeltProduct& product;
    const juce::SharedResourcePointer<FontCache> fonts;
    PresetStateManager presetState;
    GlobalParamList globalParams;
    std::unique_ptr<ReaperHost> reaperHost;         // null in other hosts
    HostPlayHead hostPlayHead { reaperHost };

    HostAdapter* bypassParameter = nullptr;
    std::vector<int> watchedParameters;             // they change others, so they come first
    juce::AudioBuffer<double> conversionBuffer;

    std::atomic<double> sampleRate { 44100.0 };
    double announcedSampleRate = 0.0;
    std::atomic<bool> prepared { false }, alwaysHighestQuality { false };
    int sampleCounter = 0, announcedBandCount = 0;
    bool dispatchingEditorChange = false;           // guarded by the callback lock

    std::atomic<int> pendingLatencySamples { 0 };
    std::atomic<bool> latencyChanged { false };
    std::atomic<bool> programRefused { false }, flushIsDue { false };

    juce::String instanceName;                      // guarded by the lock of Instances
    std::atomic<bool> instanceNameIsAutomatic { true };
    juce::String stateVersion;                      // of the state that was loaded
    juce::XmlElement paramElement { "param" };      // guarded by the lock of the preset state

    HostUpdater hostUpdater { *this };
};

} // namespace qelt
