#include "qelt/core/Instances.h"
#include "qelt/core/ParameterKinds.h"
#include "qelt/core/QeltProcessor.h"
#include "testing/Messages.h"
#include "testing/RealtimeCheck.h"
#include <gtest/gtest.h>
#include <pluginterfaces/base/funknown.h>
#include <qelt_resources.h>
#include <thread>

using namespace qelt;

static const QeltProduct testProduct { "QELT Test", "1.2.3", 2, nullptr };

static std::unique_ptr<ParamManager> makeParams (int numParameters)
{
    auto params = std::make_unique<ParamManager> (numParameters, 3, 2);

    for (int i = 0; i < numParameters; ++i)
        params->setParameter (i, std::make_unique<Parameter> ("P" + juce::String (i), "", "", 0.0, 10.0, 5.0, 1,
                                                              juce::String(), parameterFollowsRate));

    params->getBands().addSeries (0, { 0 }, []
    {
        return std::make_unique<Parameter> ("P", "", "", 0.0, 10.0, 5.0, 1);
    });
    params->initialisePresetSlots();
    return params;
}

/** Writes down what it is told. */
class TestProcessor : public QeltProcessor
{
public:
    explicit TestProcessor (int numParameters = 3, const std::vector<int>& hostOrder = {})
        : QeltProcessor (testProduct, makeParams (numParameters),
                         BusesProperties().withInput ("Input", juce::AudioChannelSet::stereo())
                                          .withOutput ("Output", juce::AudioChannelSet::stereo()), hostOrder)
    {
        registerInstance();
    }

    ~TestProcessor() override                               { unregisterInstance(); }

    void prepareEngine() override                           { dispatchAllParameterChanges(); }

    /** Swaps the channels. */
    void processDoubleBlock (juce::AudioBuffer<double>& buffer, bool) override
    {
        for (int i = 0; i < buffer.getNumSamples(); ++i)
            std::swap (buffer.getWritePointer (0)[i], buffer.getWritePointer (1)[i]);

        dispatchParameterChanges();

        for (int start = 0; start < buffer.getNumSamples(); start += 32)
            dispatchParameterChangesIncrementally (juce::jmin (32, buffer.getNumSamples() - start));
    }

    void parameterChanged (int index) override
    {
        heard[index] = getParams().getParameter (index).getValue();
        ++numHeard;

        if (whenToldOnce)
            std::exchange (whenToldOnce, nullptr)();
    }

    juce::var getValue (int id) override                    { return id == 0 ? juce::var (42) : juce::var(); }

    std::map<int, double> heard;
    int numHeard = 0;
    std::function<void()> whenToldOnce;
};

static void processBlock (QeltProcessor& processor, int numSamples)
{
    juce::AudioBuffer<float> buffer (2, numSamples);
    buffer.clear();
    juce::MidiBuffer midi;
    processor.processBlock (buffer, midi);
}

//==============================================================================
TEST (Processor, TakesFloatsInAnyLengthAndNumberOfChannels)
{
    TestProcessor processor;
    juce::MidiBuffer midi;

    for (const int numChannels : { 1, 2, 3 })
    {
        juce::AudioBuffer<float> buffer (numChannels, 5000);

        for (int channel = 0; channel < numChannels; ++channel)
            for (int i = 0; i < 5000; ++i)
                buffer.setSample (channel, i, float (channel * 10000 + i + 1));

        processor.processBlock (buffer, midi);

        for (const int i : { 0, 1023, 1024, 4999 })
        {
            const int expected[] { numChannels > 1 ? 10000 + i + 1 : 0, i + 1, 20000 + i + 1 };

            for (int channel = 0; channel < numChannels; ++channel)
                EXPECT_EQ (buffer.getSample (channel, i), float (expected[channel])) << numChannels << " channels";
        }
    }
}

// Some hosts hand on parameters that way while nothing plays.
TEST (Processor, HearsOfChangesWithAnEmptyBlock)
{
    TestProcessor processor;
    processor.getParams().getParameter (1).setValue (9.0, false);
    processBlock (processor, 0);
    EXPECT_EQ (processor.heard[1], 9.0);
}

TEST (Processor, HearsOfAChangeThatComesWhileItIsToldOfAnother)
{
    TestProcessor processor;
    processor.prepareToPlay (44100.0, 512);
    auto& parameter = processor.getParams().getParameter (1);
    processor.whenToldOnce = [&] { parameter.setValue (9.0, false); };
    processor.setParameterValue (1, 0.2f);
    processBlock (processor, 512);
    EXPECT_EQ (processor.heard[1], 9.0);
}

TEST (Processor, DeliversABoundedNumberOfChangesWhileAudioRuns)
{
    TestProcessor processor (100);
    processor.setRateAndBufferSizeDetails (44100.0, 512);
    processor.prepareToPlay (44100.0, 512);
    processor.getPresetState().markAllChanged (changedForAll);
    processor.numHeard = 0;
    processor.dispatchIfFree();
    EXPECT_EQ (processor.numHeard, 16);

    for (int block = 0; block < 10; ++block)
        processBlock (processor, 512);

    EXPECT_GE (processor.numHeard, 100);
    EXPECT_FALSE (processor.getParams().anyChangeBits (changedForProcessing));
}

TEST (Processor, ChangesNeverWaitForTheAudioThread)
{
    TestProcessor processor;
    processor.prepareToPlay (44100.0, 512);
    juce::WaitableEvent inBlock, done;
    std::thread audio ([&]
    {
        const juce::ScopedLock scopedLock (processor.getCallbackLock());
        inBlock.signal();
        done.wait();
        processBlock (processor, 512);
    });

    inBlock.wait();
    processor.numHeard = 0;
    EXPECT_EQ (watchRealtime ([&] { processor.getParameters()[0]->setValue (0.1f); }), RealtimeUse());
    processor.setParameterValue (1, 0.2f);
    processor.setCurrentProgram (1);
    EXPECT_EQ (processor.numHeard, 0);
    done.signal();
    audio.join();
    EXPECT_EQ (processor.heard[1], 5.0) << "the program's value";
}

/** Counts what a host is told. */
struct Listener : juce::AudioProcessorListener
{
    void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float) override
    {
        ++values;
        lastIndex = index;
    }

    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override               { ++changes; }
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int) override            { ++gestures; }
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int) override              { ++gestures; }

    int values = 0, changes = 0, gestures = 0, lastIndex = -1;
};

TEST (Processor, TellsTheHostOnceOfEachChange)
{
    TestProcessor processor;
    Listener host;
    processor.addListener (&host);

    processor.setParameterValue (0, 0.2f);
    processor.flushParameterChangesToHost();
    EXPECT_EQ (host.values, 1);
    EXPECT_EQ (host.gestures, 2);

    processor.getPresetState().beginParameterGesture (0);
    processor.setParameterValue (0, 0.3f);
    processor.getPresetState().endParameterGesture (0);
    EXPECT_EQ (host.gestures, 2) << "the editor has begun it";

    host.values = 0;
    processor.getParameters()[0]->setValue (0.4f);
    processor.flushParameterChangesToHost();
    EXPECT_EQ (host.values, 0) << "it came from there";

    processor.setCurrentProgram (1);
    EXPECT_GT (host.values, 0);
    processor.removeListener (&host);
}

TEST (Processor, HostMaySeeTheParametersInAnotherOrder)
{
    TestProcessor processor (3, { 2, 0, 1 });
    Listener host;
    processor.addListener (&host);

    for (const auto& [index, hostIndex] : { std::pair (0, 1), { 1, 2 }, { 2, 0 } })
    {
        auto& parameter = processor.getParams().getParameter (index);
        EXPECT_EQ (processor.getParameters()[hostIndex]->getName (100), parameter.getHostName());
        processor.getParameters()[hostIndex]->setValue (0.25f);
        EXPECT_EQ (parameter.getValue(), 2.5);

        processor.setParameterValue (index, 0.2f);
        EXPECT_EQ (std::exchange (host.lastIndex, -1), hostIndex);
        parameter.setValue (3.0, false);
        processor.flushParameterChangesToHost();
        EXPECT_EQ (host.lastIndex, hostIndex);
    }

    processor.removeListener (&host);
}

TEST (Processor, FirstUndoTellsTheHostOnlyWhatItChanges)
{
    TestProcessor processor;
    Listener host;
    processor.setRateAndBufferSizeDetails (48000.0, 512);
    processor.prepareToPlay (48000.0, 512);
    processor.setParameterValue (0, 0.2f);
    processor.addListener (&host);
    ASSERT_TRUE (processor.getPresetState().undo());
    processor.flushParameterChangesToHost();
    EXPECT_EQ (host.values, 1);
    processor.removeListener (&host);
}

TEST (Processor, TellsTheHostOfAProgramsValuesOnlyOnTheMessageThread)
{
    TestProcessor processor;
    Listener host;
    processor.addListener (&host);
    std::thread ([&] { processor.setCurrentProgram (1); }).join();
    EXPECT_EQ (host.values, 0);

    runMessagesUntil ([&] { return host.values != 0; });
    EXPECT_EQ (host.values, 3);
    processor.removeListener (&host);
}

TEST (Processor, TellsTheHostThatTheProjectIsToBeSaved)
{
    TestProcessor processor;
    Listener host;
    processor.addListener (&host);
    processor.setInstanceName ("Vocals", false);
    juce::MessageManager::getInstance()->runDispatchLoopUntil (1500);
    EXPECT_EQ (host.changes, 0) << "the track's name is the host's own";

    processor.renameInstance ("Drums");
    EXPECT_TRUE (runMessagesUntil ([&] { return std::exchange (host.changes, 0) > 0; }));
    processor.setProjectAttribute ("refLineStartX", "1.5");
    EXPECT_TRUE (runMessagesUntil ([&] { return host.changes > 0; }));
    processor.removeListener (&host);
}

TEST (Processor, HearsOfBandsOfWhichTheHostKnowsTheStaticOnes)
{
    TestProcessor processor;
    Listener host;
    processor.addListener (&host);
    processor.prepareToPlay (44100.0, 512);
    processor.heard.clear();

    const int dynamicCode = BandsParamList::getCode (1, 0);
    processor.getPresetState().loadStateFromXml (*juce::parseXML ("<S _Bands_='2'/>"));
    processor.setParameterValue (dynamicCode, 0.25f);
    EXPECT_TRUE (processor.heard.contains (BandsParamList::structureCode));
    EXPECT_EQ (processor.heard[dynamicCode], 2.5);
    EXPECT_EQ (host.values, 0);

    processor.setParameterValue (BandsParamList::getCode (0, 0), 0.75f);
    EXPECT_EQ (processor.heard[0], 7.5);
    EXPECT_EQ (host.values, 1);
    processor.removeListener (&host);
}

TEST (Processor, InstancesHaveNamesOfTheirOwn)
{
    auto first = std::make_unique<TestProcessor>(), second = std::make_unique<TestProcessor>(),
         third = std::make_unique<TestProcessor>();
    EXPECT_EQ (first->getInstanceName(), "QELT Test (1)");
    EXPECT_EQ (third->getInstanceName(), "QELT Test (3)");
    second = nullptr;
    second = std::make_unique<TestProcessor>();
    EXPECT_EQ (second->getInstanceName(), "QELT Test (2)");

    first->setInstanceName ("Taken 2", false);

    const struct { const char* wanted; bool unique; const char* expected; } cases[] = {
        { "Drums",          true,   "Drums (1)" },
        { "Drums",          false,  "Drums" },
        { "Drums",          false,  "Drums" },
        { "QELT Test (3)",  false,  "Drums" },
        { "Taken 2",        false,  "Taken (1)" },
    };

    for (const auto& c : cases)
    {
        second->setInstanceName (c.wanted, c.unique);
        EXPECT_EQ (second->getInstanceName(), c.expected) << c.wanted;
    }

    EXPECT_TRUE (Instances::get().fetchInstanceValue ("Taken 2", 0));
    EXPECT_EQ (int (Instances::get().getInstanceValue ("Taken 2", 0)), 42);
    EXPECT_FALSE (Instances::get().fetchInstanceValue ("Taken 2", 1)) << "there is nothing new";
    first = nullptr;
    EXPECT_FALSE (Instances::get().fetchInstanceValue ("Taken 2", 0));
}

TEST (Processor, IsNamedAfterItsTrackOnce)
{
    TestProcessor processor;

    for (const auto* name : { "", "Vocals", "Lead" })
    {
        juce::AudioProcessor::TrackProperties track;
        track.name = name;
        processor.updateTrackProperties (track);
        EXPECT_EQ (processor.getInstanceName(), *name == 0 ? "QELT Test (1)" : "Vocals (1)") << name;
    }
}

/** The interface that REAPER adds to VST3, with a track named "Vocals" and no take. */
struct FakeReaper : Steinberg::FUnknown
{
    Steinberg::tresult PLUGIN_API queryInterface (const Steinberg::TUID identifier, void** object) override
    {
        const Steinberg::TUID expected = INLINE_UID (0x79655e36, 0x77ee4267, 0xa573fef7, 0x4912c27c);

        if (! isReaper || memcmp (identifier, expected, sizeof (expected)) != 0)
            return Steinberg::kNoInterface;

        ++references;
        *object = this;
        return Steinberg::kResultOk;
    }

    Steinberg::uint32 PLUGIN_API addRef() override      { return juce::uint32 (++references); }
    Steinberg::uint32 PLUGIN_API release() override     { return juce::uint32 (--references); }

    virtual void* PLUGIN_API getReaperApi (const char* name)
    {
        const std::map<std::string, void*> functions {
            { "GetCursorPosition",          reinterpret_cast<void*> (+[] { return 0.0; }) },
            { "GetSetMediaTrackInfo_String", reinterpret_cast<void*> (+[] (void* track, const char*, char* text, bool)
                                                                       {
                                                                           strcpy (text, "Vocals");
                                                                           return track != nullptr;
                                                                       }) },
            { "OnPlayButton",               reinterpret_cast<void*> (+[] { ++numPlays; }) },
            { "OnStopButton",               reinterpret_cast<void*> (+[] {}) }
        };

        const auto function = functions.find (name);
        return function != functions.end() ? function->second : nullptr;
    }

    virtual void* PLUGIN_API getReaperParent (juce::uint32 parent)      { return parent == 1 ? this : nullptr; }

    bool isReaper = true;
    int references = 0;
    static inline int numPlays = 0;
};

TEST (Processor, IsNamedAfterItsTrackAndWorksTheTransportInReaper)
{
    FakeReaper host;

    {
        TestProcessor processor;
        processor.setIHostApplication (&host);
        EXPECT_EQ (watchRealtime ([&] { processor.setPlayHead (nullptr); }), RealtimeUse());
        ASSERT_TRUE (processor.getPlayHead()->canControlTransport());
        EXPECT_FALSE (processor.getPlayHead()->getPosition());
        processor.prepareToPlay (44100.0, 512);
        EXPECT_EQ (processor.getInstanceName(), "QELT Test \"Vocals\" (1)");
        processor.getPlayHead()->transportPlay (true);
        processor.getPlayHead()->transportRecord (true);
        EXPECT_EQ (FakeReaper::numPlays, 1);
    }

    EXPECT_EQ (host.references, 0);
    host.isReaper = false;
    TestProcessor processor;
    processor.setIHostApplication (&host);
    EXPECT_FALSE (processor.getHostPlayHead().canControlTransport());
    processor.getHostPlayHead().transportPlay (true);
    EXPECT_EQ (FakeReaper::numPlays, 1);
}

TEST (Processor, AnswersReapersQuestionsAboutParameters)
{
    TestProcessor processor;
    EXPECT_EQ (processor.handleVstManufacturerSpecific (8, 0, nullptr, 0.0f), 0) << "continuous";
    EXPECT_EQ (processor.handleVstManufacturerSpecific (9, 0, nullptr, 0.0f), 0);

    for (const auto& [text, expected] : { std::pair ("2.5", "0.250000"), { "loud", "" } })
    {
        char buffer[256] = {};
        strcpy (buffer, text);
        EXPECT_EQ (processor.handleVstManufacturerSpecific (27, 0, buffer, 0.0f), 0xbeef);
        EXPECT_STREQ (buffer, expected);
    }
}

TEST (Processor, ProjectKeepsTheEditorsAttributesAndTheVersion)
{
    TestProcessor saved, loaded;
    saved.setProjectAttribute ("refLineStartX", "1.5");
    juce::MemoryBlock state;
    saved.getStateInformation (state);

    const auto root = juce::AudioProcessor::getXmlFromBinary (state.getData(), int (state.getSize()));
    ASSERT_NE (root, nullptr);
    EXPECT_TRUE (root->hasTagName ("QELTTest"));
    EXPECT_EQ (root->getChildByName ("info")->getStringAttribute ("version"), "1.2.3");
    EXPECT_EQ (root->getChildByName ("param")->getStringAttribute ("instance"), saved.getInstanceName());

    const auto ownName = loaded.getInstanceName();
    loaded.setStateInformation (state.getData(), int (state.getSize()));
    EXPECT_EQ (loaded.getProjectAttribute ("refLineStartX"), "1.5");
    EXPECT_EQ (loaded.getInstanceName(), ownName) << "the other one is still there";
}

TEST (Processor, FirstInstanceWritesTheSettings)
{
    const TestProcessor processor;
    const auto folder = getUserDataFile();
    EXPECT_EQ (folder, juce::File ("~/.config/Veldenhaus"));
    const auto global = juce::parseXML (folder.getChildFile ("global.conf")),
               product = juce::parseXML (folder.getChildFile ("QELT Test.conf"));
    ASSERT_TRUE (global != nullptr && product != nullptr);

    for (const auto& [name, text]
         : { std::pair ("sliderMode", "velocity"), { "mouseSensitivity", "100" }, { "useOpenGL", "no" } })
        EXPECT_EQ (global->getChildElementAllSubText (name, {}), text);

    EXPECT_EQ (product->getChildByName ("rendering")->getStringAttribute ("always_highest_quality"), "no");
    EXPECT_EQ (product->getChildByName ("on_load")->getNumAttributes(), 2);
}

TEST (GlobalParams, AreSharedAndKeepWhatIsntTheirs)
{
    GlobalParamList first, second;
    first.getFile().setSetting ("file_selection", "lastDirectory", "/music");
    first.getParameter (GlobalParamList::sliderMode).setValueFromText ("linear");
    first.getParameter (GlobalParamList::id).setValue (87654321.0, false);
    ASSERT_TRUE (first.saveAndStamp());
    second.reloadIfChanged();
    EXPECT_EQ (second.getParameter (GlobalParamList::sliderMode).getText(), "linear");
    EXPECT_EQ (second.getParameter (GlobalParamList::id).getText(), "87654321") << "more digits than a float has";
    EXPECT_EQ (GlobalParamList().getFile().getSetting ("file_selection", "lastDirectory"), juce::String ("/music"));
}

TEST (Fonts, AreReadOnce)
{
    const TestProcessor processor;
    EXPECT_EQ (getRegularFont (12.0f).getTypefacePtr(), getRegularFont (20.0f).getTypefacePtr());
    EXPECT_EQ (getSemiBoldFont (12.0f).getTypefaceName(), "Open Sans");
    EXPECT_FALSE (getSymbolTypeface()->getName().isEmpty());
}

TEST (Fonts, AreTheFacesAskedFor)
{
    const TestProcessor processor;
    EXPECT_EQ (getRegularFont (12.0f).getTypefaceStyle(), "Regular");
    EXPECT_EQ (getSemiBoldFont (12.0f).getTypefaceStyle(), "Semibold");
    EXPECT_EQ (getBoldFont (12.0f).getTypefaceStyle(), "Bold");

    const auto monospace = getMonospaceFont (17.0f);
    EXPECT_GT (monospace.getStringWidthFloat ("iii"), 17.0f);
    EXPECT_EQ (monospace.getStringWidthFloat ("iii"), monospace.getStringWidthFloat ("WWW"));
}

TEST (Fonts, ComeWithTheirLicences)
{
    const struct { const char* resource; const char* words; } cases[] = {
        { "opensanslicence_txt",    "Google Corporation" },
        { "apachelicence_txt",      "END OF TERMS AND CONDITIONS" },
        { "fontawesomelicence_txt", "PERMISSION & CONDITIONS" },
        { "dejavulicence_txt",      "Permission is hereby granted" },
    };

    for (const auto& c : cases)
    {
        int size = 0;
        const auto* text = qelt_resources::getNamedResource (c.resource, size);
        EXPECT_TRUE (juce::String::fromUTF8 (text, size).contains (c.words)) << c.resource;
    }
}
