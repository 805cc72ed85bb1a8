#include "corvel/Processor.h"
#include <gtest/gtest.h>

using corvel::Processor;

namespace
{
    juce::AudioBuffer<float> makeNoise (int channels, int samples)
    {
        juce::Random random (7);
        juce::AudioBuffer<float> buffer (channels, samples);

        for (int c = 0; c < channels; ++c)
            for (int i = 0; i < samples; ++i)
                buffer.setSample (c, i, random.nextFloat() - 0.5f);

        return buffer;
    }

    void setParameter (Processor& p, Processor::Parameter index, float value)
    {
        auto* parameter = p.apvts.getParameter (p.paramIDs[index]);
        parameter->setValueNotifyingHost (parameter->convertTo0to1 (value));
    }

    void setLayout (Processor& p, const juce::AudioChannelSet& in, const juce::AudioChannelSet& out)
    {
        juce::AudioProcessor::BusesLayout layout;
        layout.inputBuses.add (in);
        layout.outputBuses.add (out);
        ASSERT_TRUE (p.setBusesLayout (layout));
    }

    void process (Processor& p, juce::AudioBuffer<float>& buffer)
    {
        juce::MidiBuffer midi;
        p.processBlock (buffer, midi);
    }

    bool isEqual (const float* a, const float* b, int samples)
    {
        return std::equal (a, a + samples, b);
    }
}

TEST (CorvelProcessor, ParametersReadAsWords)
{
    Processor p;

    struct { Processor::Parameter parameter; float value; int maximumLength; const char* text; } cases[] = {
        { Processor::decay, 0.0f, 0, "0.5" },
        { Processor::decay, 0.33f, 0, "2.0" },
        { Processor::decay, 1.0f, 2, "20.0" },
        { Processor::preDelayMs, 0.0f, 0, "OFF" },
        { Processor::preDelayMs, 12.5f, 0, "12.5" },
        { Processor::mix, 0.0f, 2, "DRY" },
        { Processor::mix, 100.0f, 0, "WET" },
        { Processor::mix, 50.0f, 0, "50.0" },
        { Processor::mix, 50.0f, 2, "50" },
        { Processor::input, 1.0f, 0, "stereo" },
    };

    for (auto& c : cases)
    {
        auto* parameter = p.apvts.getParameter (p.paramIDs[c.parameter]);
        EXPECT_EQ (parameter->getText (parameter->convertTo0to1 (c.value), c.maximumLength), c.text);
    }
}

TEST (CorvelProcessor, TypedDecayTimes)
{
    Processor p;
    const auto* decay = p.apvts.getParameter ("DECAY");

    struct { const char* text; float position; } cases[] = {
        { "0.5", 0.0f }, { "1", 0.167f }, { "3", 0.389f }, { "5 s", 0.5f }, { "20", 1.0f },
        { "0.2", 0.0f }, { "25", 1.0f }, { "abc", 0.33f }, { "500 ms", 0.0f }, { "3000ms", 0.389f },
        { "3000 milliseconds", 0.389f }, { "3sec", 0.389f },
    };

    for (auto& c : cases)
        EXPECT_NEAR (decay->getValueForText (c.text), c.position, 0.001f) << c.text;
}

TEST (CorvelProcessor, TypedWords)
{
    Processor p;

    struct { const char* id; const char* typed; const char* shown; } cases[] = {
        { "MIX", "WET", "WET" }, { "MIX", " wet", "WET" }, { "MIX", "DRY", "DRY" }, { "MIX", "off", "DRY" },
        { "MIX", "35 %", "35.0" }, { "MIX", "", "50.0" }, { "MIX", "loud", "50.0" }, { "MIX", "nan", "50.0" },
        { "PREDELAYMS", "OFF", "OFF" }, { "PREDELAYMS", "wet", "99.2" },
        { "PREDELAYMS", "20ms", "20.0" }, { "PREDELAYMS", "0,1 s", "100.0" },
        { "CHARACTER", "nan", "0.00" }, { "CHARACTER", "-2.5", "-2.50" },
    };

    for (auto& c : cases)
    {
        auto* parameter = p.apvts.getParameter (c.id);
        parameter->setValueNotifyingHost (0.5f);
        EXPECT_EQ (parameter->getText (parameter->getValueForText (c.typed), 0), c.shown) << c.id << " " << c.typed;
    }
}

// Each parameter's way to the engine, held against an engine that is told the same by hand.
TEST (CorvelProcessor, ParametersReachTheEngine)
{
    corvel::EngineSettings bright { .preDelayMs = 10.0f, .decaySeconds = 5.0f, .characterA = 0.75f, .characterB = 0.8f,
                                    .characterC = 0.7f, .lowShelfDb = -6.0f, .highShelfDb = 6.0f, .mix = 0.5f,
                                    .stereoInput = true },
                           dark { .decaySeconds = 20.0f, .characterA = 0.75f, .characterB = 0.3f, .characterC = 0.45f,
                                  .slotDestination = { 2 }, .slotDepth = { 0.09f }, .lowShelfDb = 4.0f,
                                  .highShelfDb = -6.0f };
    dark.slots[0].rateHz = 0.75f;

    struct { std::array<float, 6> values; corvel::EngineSettings settings; } cases[] = {
        { { 0.5f, 10.0f, 50.0f, 1.0f, 10.0f, 0.0f }, bright },
        { { 1.0f, 0.0f, 100.0f, 0.0f, -5.0f, 1.0f }, dark },
    };

    for (const auto& c : cases)
    {
        Processor p;

        for (size_t i = 0; i < c.values.size(); ++i)
            setParameter (p, (Processor::Parameter) i, c.values[i]);

        auto output = makeNoise (2, 10000), expected = output;
        p.prepareToPlay (44100.0, 512);
        process (p, output);

        corvel::ReverbEngine engine;
        engine.prepare ({ 44100.0, 512, 2 });
        engine.setParameters (c.settings);
        engine.process (expected);

        for (int i = 0; i < output.getNumSamples(); ++i)
            ASSERT_NEAR (output.getSample (1, i), expected.getSample (1, i), 1.0e-3f) << &c - cases << " " << i;
    }
}

TEST (CorvelProcessor, AcceptsThreeLayouts)
{
    Processor p;
    const auto mono = juce::AudioChannelSet::mono(), stereo = juce::AudioChannelSet::stereo(),
               none = juce::AudioChannelSet::disabled();

    struct { juce::AudioChannelSet in, out; bool accepted; } cases[] = {
        { mono, mono, true }, { mono, stereo, true }, { stereo, stereo, true },
        { stereo, mono, false }, { none, stereo, false }, { stereo, none, false },
        { stereo, juce::AudioChannelSet::quadraphonic(), false },
    };

    for (auto& c : cases)
    {
        juce::AudioProcessor::BusesLayout layout;
        layout.inputBuses.add (c.in);
        layout.outputBuses.add (c.out);
        EXPECT_EQ (p.isBusesLayoutSupported (layout), c.accepted)
            << c.in.getDescription() << " to " << c.out.getDescription();
    }
}

TEST (CorvelProcessor, DryAndSwitchedOffLeaveTheSound)
{
    for (const auto parameter : { Processor::mix, Processor::on })
    {
        for (const bool monoInput : { false, true })
        {
            Processor p;
            setLayout (p, monoInput ? juce::AudioChannelSet::mono() : juce::AudioChannelSet::stereo(),
                       juce::AudioChannelSet::stereo());
            setParameter (p, parameter, 0.0f);
            p.prepareToPlay (44100.0, 256);

            const auto input = makeNoise (2, 1000);     // more than was announced
            auto output = input;
            process (p, output);

            EXPECT_TRUE (isEqual (output.getReadPointer (0), input.getReadPointer (0), 1000));
            EXPECT_TRUE (isEqual (output.getReadPointer (1), input.getReadPointer (monoInput ? 0 : 1), 1000));
        }
    }
}

TEST (CorvelProcessor, BypassedByTheHostItPlaysBothSidesAndForgetsItsTail)
{
    Processor p;
    setLayout (p, juce::AudioChannelSet::mono(), juce::AudioChannelSet::stereo());
    p.prepareToPlay (44100.0, 512);
    juce::MidiBuffer midi;

    const auto input = makeNoise (2, 4410);
    auto sound = input;
    process (p, sound);

    sound = input;
    p.processBlockBypassed (sound, midi);
    const int fade = 441;

    for (const int side : { 0, 1 })
        EXPECT_TRUE (isEqual (sound.getReadPointer (side, fade), input.getReadPointer (0, fade), 4410 - fade)) << side;

    sound.clear();
    process (p, sound);
    EXPECT_EQ (sound.getMagnitude (0, 4410), 0.0f);
}

TEST (CorvelProcessor, BypassedFromTheStartItKeepsTheFirstBeat)
{
    Processor p;
    p.prepareToPlay (44100.0, 512);
    juce::MidiBuffer midi;
    const auto input = makeNoise (2, 100);
    auto sound = input;
    p.processBlockBypassed (sound, midi);
    EXPECT_TRUE (isEqual (sound.getReadPointer (0), input.getReadPointer (0), 100));

    sound = input;
    process (p, sound);
    EXPECT_NEAR (sound.getSample (0, 5), input.getSample (0, 5), 0.05f) << "from here on it fades";
}

TEST (CorvelProcessor, TellsHowLongItRingsOn)
{
    Processor p;
    setParameter (p, Processor::preDelayMs, 100.0f);

    for (const float position : { 0.0f, 0.5f, 1.0f })
    {
        setParameter (p, Processor::decay, position);
        p.prepareToPlay (44100.0, 512);
        auto sound = makeNoise (2, 44100);
        process (p, sound);

        const int tail = (int) (44100.0 * p.getTailLengthSeconds());
        sound.setSize (2, tail + 100);
        sound.clear();
        process (p, sound);
        EXPECT_LT (sound.getMagnitude (tail, 100), 3.0e-4f) << position;      // -70 dBFS
        EXPECT_GT (sound.getMagnitude (tail / 2, 100), 3.0e-4f) << position;
    }

    setParameter (p, Processor::on, 0.0f);
    EXPECT_EQ (p.getTailLengthSeconds(), 0.0);
}

TEST (CorvelProcessor, UnpreparedLeavesTheSound)
{
    Processor p;
    const auto input = makeNoise (2, 100);
    auto output = input;
    process (p, output);
    EXPECT_TRUE (isEqual (output.getReadPointer (0), input.getReadPointer (0), 100));
}

TEST (CorvelProcessor, AutomationIsHeardInTheNextBlock)
{
    Processor p;
    p.prepareToPlay (44100.0, 512);
    const auto input = makeNoise (2, 512);

    auto output = input;
    process (p, output);
    EXPECT_FALSE (isEqual (output.getReadPointer (0), input.getReadPointer (0), 512));

    setParameter (p, Processor::mix, 0.0f);
    output = input;
    process (p, output);
    const int glide = 441;
    EXPECT_TRUE (isEqual (output.getReadPointer (0, glide), input.getReadPointer (0, glide), 512 - glide));
}

TEST (CorvelProcessor, StateComesBack)
{
    const float values[Processor::parameterCount] = { 0.5f, 100.0f, 30.0f, 1.0f, -2.5f, 1.0f, 0.0f };
    Processor saved, restored;
    juce::MemoryBlock state;

    for (int i = 0; i < Processor::parameterCount; ++i)
        setParameter (saved, (Processor::Parameter) i, values[i]);

    saved.getStateInformation (state);
    restored.setStateInformation (state.getData(), (int) state.getSize());

    // Blocks of another kind change nothing.
    restored.setStateInformation ("", 0);
    restored.setStateInformation ("no state at all", 15);
    restored.setStateInformation (state.getData(), 40);

    for (int i = 0; i < Processor::parameterCount; ++i)
        EXPECT_NEAR (*restored.apvts.getRawParameterValue (restored.paramIDs[i]), values[i], 0.001f)
            << restored.paramIDs[i];
}

TEST (CorvelProcessor, StateWithoutANumberGivesTheDefaultAndWithoutAnEntryChangesNothing)
{
    Processor p;
    setParameter (p, Processor::mix, 30.0f);
    setParameter (p, Processor::decay, 0.5f);
    setParameter (p, Processor::preDelayMs, 100.0f);
    setParameter (p, Processor::character, 5.0f);

    juce::MemoryBlock state;
    juce::AudioProcessor::copyXmlToBinary (*juce::parseXML (
        "<Other><PARAM id='MIX' value='nan'/><PARAM id='DECAY' value='inf'/><PARAM id='PREDELAYMS'/></Other>"), state);
    p.setStateInformation (state.getData(), (int) state.getSize());

    EXPECT_FLOAT_EQ (*p.apvts.getRawParameterValue ("MIX"), 100.0f);
    EXPECT_FLOAT_EQ (*p.apvts.getRawParameterValue ("DECAY"), 0.33f);
    EXPECT_FLOAT_EQ (*p.apvts.getRawParameterValue ("PREDELAYMS"), 0.0f);
    EXPECT_FLOAT_EQ (*p.apvts.getRawParameterValue ("CHARACTER"), 5.0f);

    state.reset();
    p.getStateInformation (state);
    const auto saved = Processor::getXmlFromBinary (state.getData(), (int) state.getSize());
    EXPECT_EQ (saved->getTagName(), "SorreltonCorvel");
    EXPECT_EQ (saved->getNumChildElements(), Processor::parameterCount);

    for (const auto* entry : saved->getChildIterator())
    {
        const auto id = entry->getStringAttribute ("id");
        EXPECT_FLOAT_EQ ((float) entry->getDoubleAttribute ("value", -1.0), *p.apvts.getRawParameterValue (id)) << id;
    }
}

TEST (CorvelProcessor, SettingsFileIsSharedByAllInstances)
{
    Processor first;
    EXPECT_TRUE (first.globalSettings->get().showEditValues);
    EXPECT_FALSE (first.globalSettings->get().faderSnapsToMousePosition);

    const juce::File file ("~/.config/Sorrelton/Corvel/settings.xml");
    file.create();
    file.replaceWithText ("<Other faderSnapsToMousePosition=\"yes\"/>");
    Processor second;
    EXPECT_FALSE (first.globalSettings->get().showEditValues) << "the file doesn't say";
    EXPECT_TRUE (first.globalSettings->get().faderSnapsToMousePosition);
    EXPECT_TRUE (file.deleteFile());
}
