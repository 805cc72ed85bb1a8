// What every plug-in of ours must do, whatever it sounds like. Built once for each of them (see corvinta_plugin): the
// Product tests run its processor in this program, the Hosted ones load its finished files.
#include "tools/plughost/EditorWindow.h"
#include "testing/CommaLocale.h"
#include "testing/RealtimeCheck.h"
#include "testing/WidgetTesting.h"

#include <gtest/gtest.h>
#include <juce_events/native/juce_linux_EventLoopInternal.h>
#include <pluginterfaces/vst/ivstaudioprocessor.h>
#include <pluginterfaces/vst/ivstparameterchanges.h>
#include <pluginterfaces/vst/vstspeaker.h>

#include <malloc.h>
#include <set>
#include <thread>

namespace Vst2
{
struct AEffect;
#include <pluginterfaces/vst2.x/aeffectx.h>
}

// The factory that JUCE's wrappers call for a new processor. The caller owns the result, so the
// tests put it into a unique_ptr at once.
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter();

namespace
{

constexpr double sampleRate = 44100;

/** A second of tones and noise that swells and stops. */
juce::AudioBuffer<float> makeSound (int numChannels)
{
    juce::AudioBuffer<float> sound (numChannels, (int) sampleRate);
    // The fixed seed gives the same noise at each call, so sounds made separately can be compared.
    juce::Random random (1);

    // The factor rises from 0 to just below 0.5 within 20000 samples and then falls to 0 at once,
    // so there are soft and loud parts and two hard stops, at 20000 and 40000. The channels get
    // different tones, about 211 Hz in the first and 421 Hz in the second, so that mixed-up
    // channels show.
    for (int channel = 0; channel < numChannels; ++channel)
        for (int i = 0; i < sound.getNumSamples(); ++i)
            sound.setSample (channel, i, (float) (i % 20000) / 40000.0f
                                             * (std::sin ((float) i * 0.03f * (float) (channel + 1))
                                                + random.nextFloat() - 0.5f));

    return sound;
}

float getLargestDifference (const juce::AudioBuffer<float>& a, const juce::AudioBuffer<float>& b)
{
    // A wrong number of channels counts as a difference that no test accepts.
    if (a.getNumChannels() != b.getNumChannels())
        return 1000.0f;

    float largest = 0.0f;

    // Only the common length is compared, because a rendered sound may have a tail that the
    // expected one lacks.
    for (int channel = 0; channel < a.getNumChannels(); ++channel)
        for (int i = 0; i < juce::jmin (a.getNumSamples(), b.getNumSamples()); ++i)
            largest = juce::jmax (largest, std::abs (a.getSample (channel, i) - b.getSample (channel, i)));

    return largest;
}

template <typename Sample>
bool isFinite (const juce::AudioBuffer<Sample>& buffer)
{
    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        for (int i = 0; i < buffer.getNumSamples(); ++i)
            if (! std::isfinite (buffer.getSample (channel, i)))
                return false;

    return true;
}

/** Faint random parts of a product's sound are below this, faults at the edge of a block are above. */
constexpr float sameSound = 1.0e-3f;

std::unique_ptr<juce::AudioProcessor> makeProcessor (int numChannels, int largestBlock)
{
    // The layout must be set before the processor is prepared. Null means that the product refuses
    // this number of channels, which callers with several layouts take as a reason to skip it.
    std::unique_ptr<juce::AudioProcessor> processor (createPluginFilter());
    auto layout = processor->getBusesLayout();
    layout.inputBuses.getReference (0) = layout.outputBuses.getReference (0)
        = juce::AudioChannelSet::canonicalChannelSet (numChannels);

    if (! processor->setBusesLayout (layout))
        return nullptr;

    // prepareToPlay tells the processor these numbers, but only this call stores them where
    // getSampleRate and getBlockSize find them.
    processor->setRateAndBufferSizeDetails (sampleRate, largestBlock);
    processor->prepareToPlay (sampleRate, largestBlock);
    return processor;
}

void setContinuousParameters (juce::AudioProcessor& processor, float value)
{
    // Switches and choices keep their defaults, so that a middle value doesn't turn something on
    // or pick another mode.
    for (auto* parameter : processor.getParameters())
        if (! parameter->isDiscrete() && ! parameter->isBoolean())
            parameter->setValueNotifyingHost (value);
}

/** The input goes to the main bus; side chains hear nothing. */
juce::AudioBuffer<float> process (juce::AudioProcessor& processor, const juce::AudioBuffer<float>& input,
                                  const std::vector<int>& blockSizes)
{
    // There is room for the larger of both sides, as the processor works in place. Channels beyond
    // the input's stay at zero.
    juce::AudioBuffer<float> output (
        juce::jmax (processor.getTotalNumInputChannels(), processor.getTotalNumOutputChannels()),
        input.getNumSamples());
    output.clear();

    for (int channel = 0; channel < input.getNumChannels(); ++channel)
        output.copyFrom (channel, 0, input, channel, 0, input.getNumSamples());

    juce::MidiBuffer midi;

    for (int position = 0, block = 0; position < output.getNumSamples(); ++block)
    {
        // The last block is cut to what is left: with blocks of 512, a second takes 86 of them and
        // then one of 68. The sizes are used in turn and may contain 0, as long as one is above
        // it.
        const int size = juce::jmin (blockSizes[(size_t) block % blockSizes.size()], output.getNumSamples() - position);
        juce::AudioBuffer<float> part (output.getArrayOfWritePointers(), output.getNumChannels(), position, size);
        processor.processBlock (part, midi);
        position += size;
    }

    // Drops the side chain's channels, so that the result has the shape of the input.
    output.setSize (input.getNumChannels(), input.getNumSamples(), true);
    return output;
}

} // namespace

//==============================================================================
TEST (Product, SoundDoesNotDependOnTheBlocks)
{
    for (const int numChannels : { 1, 2 })
    {
        // Two processors, because the second run would otherwise begin with the filters and delays
        // that the first one left behind.
        auto whole = makeProcessor (numChannels, 512);
        auto cut = makeProcessor (numChannels, 512);

        if (whole == nullptr)
            continue;

        setContinuousParameters (*whole, 0.6f);
        setContinuousParameters (*cut, 0.6f);
        const auto sound = makeSound (numChannels);
        const auto expected = process (*whole, sound, { 512 });

        // Two silent outputs would be equal as well, so there has to be a sound first.
        EXPECT_GT (expected.getMagnitude (0, expected.getNumSamples()), 0.01f);
        // The sizes include a single sample, an empty block, and 2000 samples where only 512 were
        // announced. They add up to 2572, so the pattern starts at ever new places in the sound.
        EXPECT_LT (getLargestDifference (process (*cut, sound, { 1, 7, 0, 64, 2000, 500 }), expected), sameSound)
            << numChannels << " channels";
    }
}

template <typename Sample>
static void playWhileParametersMove (juce::AudioProcessor& processor)
{
    juce::MidiBuffer midi;
    juce::Random random (1);
    juce::AudioBuffer<Sample> sound;
    // Made in float and then converted, so both precisions play the same sound.
    sound.makeCopyOf (makeSound (processor.getTotalNumInputChannels()));

    for (int block = 0; block < 200; ++block)
    {
        // On average a quarter of the parameters jumps before each block, switches and choices
        // among them.
        for (auto* parameter : processor.getParameters())
            if (random.nextInt (4) == 0)
                parameter->setValueNotifyingHost (random.nextFloat());

        const int sizes[] = { 512, 0, 1, 2000 };
        // The part begins at 19999 at the latest and has at most 2000 samples, so it stays within
        // the second of sound. It is processed in place, and later blocks may meet samples that
        // were already processed.
        juce::AudioBuffer<Sample> part (sound.getArrayOfWritePointers(), sound.getNumChannels(), random.nextInt (20000),
                                        sizes[block % 4]);
        // A RealtimeUse as constructed stands for no use at all. Parameters move outside the
        // watched call, so only the processing itself is measured. The ASSERT leaves just this
        // helper, and the calling test goes on.
        ASSERT_EQ (watchRealtime ([&] { processor.processBlock (part, midi); }), RealtimeUse()) << "block " << block;
        ASSERT_TRUE (isFinite (part)) << "block " << block;
    }
}

TEST (Product, AudioThreadNeitherAllocatesNorWaitsNorWrites)
{
    for (const int numChannels : { 1, 2 })
    {
        if (auto processor = makeProcessor (numChannels, 512))
        {
            playWhileParametersMove<float> (*processor);

            if (processor->supportsDoublePrecisionProcessing())
            {
                // The precision has to be chosen before prepareToPlay, so the processor is
                // prepared once more.
                processor->setProcessingPrecision (juce::AudioProcessor::doublePrecision);
                processor->prepareToPlay (sampleRate, 512);
                playWhileParametersMove<double> (*processor);
            }
        }
    }
}

TEST (Product, BadSamplesLeaveNoTrace)
{
    const auto sound = makeSound (2);

    // 1.0e38 is still a finite float, but its square is not, so it tests what happens when a
    // calculation overflows.
    for (const float bad : { std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity(), 1.0e38f })
    {
        // A new processor for each value, so that damage by one can't be taken for that by the
        // next.
        auto processor = makeProcessor (2, 512);
        setContinuousParameters (*processor, 0.6f);
        auto broken = sound;
        // Both bad samples lie in the first block of 512, one in each channel at different places.
        broken.setSample (0, 100, bad);
        broken.setSample (1, 200, bad);
        // This output is of no interest. What counts is what the processor still remembers when
        // good sound follows.
        process (*processor, broken, { 512 });

        const auto after = process (*processor, sound, { 512 });
        // The output must be finite again, but neither muted for good nor blown up, hence a lower
        // and an upper limit beside it.
        EXPECT_TRUE (isFinite (after)) << bad;
        EXPECT_GT (after.getMagnitude (0, after.getNumSamples()), 0.01f) << bad;
        EXPECT_LT (after.getMagnitude (0, after.getNumSamples()), 100.0f) << bad;
    }
}

// A cut from the processed sound to the input would be a loud click.
TEST (Product, HostFadesIntoBypassAndBack)
{
    for (const int numChannels : { 1, 2 })
    {
        auto processor = makeProcessor (numChannels, 512);

        if (processor == nullptr)
            continue;

        setContinuousParameters (*processor, 0.6f);
        // A period of 441 samples is a wave of 100 Hz. A part has 8967 samples and ends a third
        // into a wave, where the sine is at 0.87 of its peak, so a hard switch there would make a
        // clear step.
        constexpr int period = 441, length = 20 * period + period / 3;      // ends close to the crest of a wave
        juce::AudioBuffer<float> sound (processor->getTotalNumInputChannels(), 5 * length);
        juce::MidiBuffer midi;

        for (int channel = 0; channel < sound.getNumChannels(); ++channel)
            for (int i = 0; i < sound.getNumSamples(); ++i)
                sound.setSample (channel, i, 0.5f * std::sin (juce::MathConstants<float>::twoPi * (float) i / period));

        for (int part = 0; part < 5; ++part)
        {
            juce::AudioBuffer<float> block (sound.getArrayOfWritePointers(), sound.getNumChannels(), part * length,
                                            length);

            // Parts 1 and 3 are bypassed, so the sound passes twice into the bypass and twice out
            // of it. All parts come from one continuous wave.
            if (part % 2 == 1)
                processor->processBlockBypassed (block, midi);
            else
                processor->processBlock (block, midi);
        }

        // The last main channel is checked: the only one in mono, the right one in stereo.
        const float* x = sound.getReadPointer (numChannels - 1);

        // This second difference shows bends and steps. The wave itself, with a peak of 0.5, gives
        // only about 0.0001, while a jump of 0.1 would give about 0.1. The first half part is left
        // out, so that the start from silence isn't counted.
        for (int i = length / 2; i < sound.getNumSamples(); ++i)
            ASSERT_LT (std::abs (x[i] - 2 * x[i - 1] + x[i - 2]), 0.06f) << i << ", " << numChannels << " channels";
    }
}

template <typename Sample>
static int countSubnormalsOfADecay (juce::AudioProcessor& processor)
{
    juce::AudioBuffer<Sample> sound;
    sound.makeCopyOf (makeSound (processor.getTotalNumInputChannels()));
    juce::MidiBuffer midi;
    int count = 0;

    // The first round plays a second of sound, and the five after it silence. Clearing between the
    // rounds also removes the output of the last one, as it stands in the same buffer.
    for (int second = 0; second < 6; ++second, sound.clear())
    {
        processor.processBlock (sound, midi);

        // A comparison counts as 0 or 1, so the sum is the number of subnormal samples in the
        // output channels.
        for (int channel = 0; channel < processor.getTotalNumOutputChannels(); ++channel)
            for (int i = 0; i < sound.getNumSamples(); ++i)
                count += std::fpclassify (sound.getSample (channel, i)) == FP_SUBNORMAL;
    }

    return count;
}

// Subnormal samples would slow down whatever plug-in comes next.
TEST (Product, DecayIntoSilenceHasNoSubnormalSamples)
{
    const auto processor = makeProcessor (2, 512);
    EXPECT_EQ (countSubnormalsOfADecay<float> (*processor), 0);

    if (processor->supportsDoublePrecisionProcessing())
    {
        processor->setProcessingPrecision (juce::AudioProcessor::doublePrecision);
        processor->prepareToPlay (sampleRate, 512);
        EXPECT_EQ (countSubnormalsOfADecay<double> (*processor), 0);
    }
}

TEST (Product, TextThatMeansNothingLeavesAParameterInItsRange)
{
    const std::unique_ptr<juce::AudioProcessor> processor (createPluginFilter());

    for (auto* parameter : processor->getParameters())
    {
        // An empty text, a letter before a digit, and a word that number parsers may take for NaN.
        for (const auto* text : { "", "x5", "nan" })
        {
            parameter->setValue (1.0f);
            // The value is read back rather than taken as 1, since a parameter may round what it
            // is given.
            const float before = parameter->getValue(), answer = parameter->getValueForText (text);
            parameter->setValue (answer);
            const float after = parameter->getValue();
            // A negative answer is the sign of a refusal, and setting it must change nothing. With
            // any other answer the value must lie from 0 to 1, which also fails for NaN, as it is
            // in no range.
            EXPECT_TRUE (answer < 0 ? after == before : after >= 0 && after <= 1) << parameter->getName (100) << text;
        }
    }
}

TEST (Product, PlaysBeforeItIsPrepared)
{
    const std::unique_ptr<juce::AudioProcessor> processor (createPluginFilter());
    // There is no prepareToPlay here, as some hosts may send a block too early. The sound may be
    // anything finite.
    EXPECT_TRUE (isFinite (process (*processor, makeSound (2), { 512 })));
}

// The VST3 interface's validator refuses a plug-in with a nameless one.
TEST (Product, ProgramsHaveNames)
{
    const std::unique_ptr<juce::AudioProcessor> processor (createPluginFilter());

    for (int program = 0; program < processor->getNumPrograms(); ++program)
    {
        const auto name = processor->getProgramName (program);
        EXPECT_TRUE (name.isNotEmpty()) << program;

        // Audacity's preset files have an empty one.
        processor->changeProgramName (program, {});
        // An empty new name must be ignored, so the old one is still there.
        EXPECT_EQ (processor->getProgramName (program), name);
    }
}

static juce::StringArray getTexts (const juce::AudioProcessor& processor)
{
    juce::StringArray texts;

    // The tests compare states by these texts, so what counts is what a user would see, and
    // rounding too small to be shown does no harm.
    for (auto* parameter : processor.getParameters())
        texts.add (parameter->getName (100) + ": " + parameter->getCurrentValueAsText());

    return texts;
}

static std::string join (const juce::StringArray& texts)    { return texts.joinIntoString (", ").toStdString(); }

TEST (Product, StateComesBackAndForeignStateIsRefused)
{
    const std::unique_ptr<juce::AudioProcessor> saved (createPluginFilter()), loaded (createPluginFilter());
    // Taken before anything is loaded, as this is what starting anew looks like.
    const auto initial = getTexts (*loaded);

    // Moves each parameter to the other side of its range: a default of 0.3 becomes 0.8 and one of
    // 0.7 becomes 0.2. A value that the state forgets then shows as a difference.
    for (auto* parameter : saved->getParameters())
        parameter->setValueNotifyingHost (parameter->getDefaultValue() < 0.5f ? 0.8f : 0.2f);

    juce::MemoryBlock state;
    saved->getStateInformation (state);

    // Nothing at all, a mark with no more behind it, a mark with a length far beyond the bytes
    // that follow, and plain text. The second and third ones look right at first, so the length
    // has to be checked as well.
    for (const auto* foreign : { "", "VC2!", "VC2!\xff\xff\xff\x7f nothing", "something else altogether" })
    {
        // The good state is loaded again for each round, so that every foreign one meets the same
        // values.
        loaded->setStateInformation (state.getData(), (int) state.getSize());
        EXPECT_EQ (join (getTexts (*loaded)), join (getTexts (*saved)));

        // Everything stays, or everything starts anew.
        loaded->setStateInformation (foreign, (int) strlen (foreign));
        const auto after = getTexts (*loaded);
        EXPECT_TRUE (after == getTexts (*saved) || after == initial) << join (after);
    }
}

TEST (Product, StateDoesNotDependOnTheLocale)
{
    // Lives to the end of the test, so that saving and loading both happen under this locale.
    const CommaLocale locale;
    const std::unique_ptr<juce::AudioProcessor> saved (createPluginFilter()), loaded (createPluginFilter());
    // A value with a fraction is needed, because a whole number looks the same in every locale.
    setContinuousParameters (*saved, 0.37f);
    juce::MemoryBlock state;
    saved->getStateInformation (state);
    loaded->setStateInformation (state.getData(), (int) state.getSize());
    EXPECT_EQ (join (getTexts (*loaded)), join (getTexts (*saved)));
}

TEST (Product, DeeplyNestedStateIsRefused)
{
    juce::MemoryOutputStream state;
    state << "VC2!";
    // The length is right, 200000 tags of 3 characters, so the state isn't refused for that. A
    // parser that calls itself for each level would run out of stack here.
    state.writeInt (600000);
    state << juce::String::repeatedString ("<a>", 200000);

    const std::unique_ptr<juce::AudioProcessor> processor (createPluginFilter());
    const auto initial = getTexts (*processor);
    processor->setStateInformation (state.getData(), (int) state.getDataSize());
    // The parameters must still show what they did before, as nothing of such a state may be
    // taken.
    EXPECT_EQ (join (getTexts (*processor)), join (initial));
}

static void expectNoUseForKeys (const juce::Component& parent)
{
    for (auto* child : parent.getChildren())
    {
        if (dynamic_cast<juce::Button*> (child) != nullptr || dynamic_cast<juce::ComboBox*> (child) != nullptr)
        {
            EXPECT_FALSE (child->getWantsKeyboardFocus()) << child->getName() << " at "
                                                          << child->getBounds().toString();
        }

        // Goes down through the whole tree, as a button may sit in a panel within a panel.
        expectNoUseForKeys (*child);
    }
}

// Return would press a clicked button again, and the arrow keys would go on choosing from a list.
TEST (Product, ButtonsAndListsLeaveTheKeysToTheHost)
{
    const std::unique_ptr<juce::AudioProcessor> processor (createPluginFilter());
    // The editor is declared after the processor and so is destroyed before it, which JUCE
    // requires.
    const std::unique_ptr<juce::AudioProcessorEditor> editor (processor->createEditorIfNeeded());
    expectNoUseForKeys (*editor);
}

//==============================================================================
class Hosted : public testing::TestWithParam<const char*>
{
protected:
    // googletest makes a new fixture for each test, so each one loads the file afresh and finds
    // the default values.
    HostedPlugin plugin { juce::File (GetParam()) };
};

// Runs the Hosted tests once for each format. The names follow the order of the values, so the
// VST3 has to stay first.
INSTANTIATE_TEST_SUITE_P (, Hosted, testing::Values (PLUGIN_VST3, PLUGIN_VST),
                          [] (const auto& info) { return info.index == 0 ? "VST3" : "VST2"; });

TEST_P (Hosted, ShowsTheProcessorsParameters)
{
    const std::unique_ptr<juce::AudioProcessor> processor (createPluginFilter());
    auto& instance = plugin.getInstance();
    EXPECT_EQ (instance.getName(), processor->getName());
    // The wrapper may add parameters of its own after the product's, such as a bypass, so more are
    // allowed and only the product's are compared.
    ASSERT_GE (instance.getParameters().size(), processor->getParameters().size());

    for (int i = 0; i < processor->getParameters().size(); ++i)
    {
        auto* shown = instance.getParameters()[i];
        auto* own = processor->getParameters()[i];
        // Both names are asked for with the same limit and trimmed, so that padding or cutting by
        // an interface makes no difference.
        EXPECT_EQ (shown->getName (32).trim(), own->getName (32).trim());
        EXPECT_NEAR (shown->getValue(), own->getValue(), 1.0e-6f) << own->getName (100);
        // A longer text is expected to come through only with its first 24 characters.
        EXPECT_EQ (shown->getCurrentValueAsText(), own->getCurrentValueAsText().substring (0, 24))
            << own->getName (100);
    }
}

TEST_P (Hosted, SoundsLikeTheProcessorInAnyBlocks)
{
    const auto sound = makeSound (2);
    const auto processor = makeProcessor (2, 512);
    // Lets the processor's pending messages run before it plays, as prepare does for the hosted
    // one.
    runMessages (50);
    auto expected = process (*processor, sound, { 512 });
    const int latency = processor->getLatencySamples();
    // A view that skips the latency, without a copy. render has already moved its result, so both
    // now start with the same moment of the input. For a latency of 100 there are 44000 samples to
    // compare.
    juce::AudioBuffer<float> inTime (expected.getArrayOfWritePointers(), 2, latency,
                                     expected.getNumSamples() - latency);
    // The sizes are taken in turn, empty blocks included. The tail that render may add is passed
    // over by the comparison.
    EXPECT_LT (getLargestDifference (plugin.render (sound, sampleRate, { 1, 0, 333, 64 }), inTime), sameSound);
}

TEST_P (Hosted, StateGoesThroughAFile)
{
    auto& instance = plugin.getInstance();
    // Deletes the file when the test ends, even after a failure.
    const juce::TemporaryFile file;

    // Moves all values well away from where they are, so that a state that wasn't loaded can't
    // pass for one that was.
    for (auto* parameter : instance.getParameters())
        parameter->setValueNotifyingHost (parameter->getValue() < 0.5f ? 0.8f : 0.2f);

    plugin.saveState (file.getFile());
    // A second instance knows nothing of the first, so what it shows can only come from the file.
    HostedPlugin other { juce::File (GetParam()) };
    other.loadState (file.getFile());
    // Gives new values that arrive by message the time to do so.
    runMessages (100);

    for (int i = 0; i < instance.getParameters().size(); ++i)
        EXPECT_EQ (other.getInstance().getParameters()[i]->getCurrentValueAsText(),
                   instance.getParameters()[i]->getCurrentValueAsText()) << instance.getParameters()[i]->getName (100);
}

TEST_P (Hosted, TextThatTheProcessorRefusesFailsAndChangesNothing)
{
    const std::unique_ptr<juce::AudioProcessor> processor (createPluginFilter());

    for (auto* own : processor->getParameters())
    {
        // Only parameters that answer nonsense with a negative number are meant. Others may take
        // any text for some value.
        if (own->getValueForText ("x5") >= 0)
            continue;

        // Asks the hosted plug-in for the name, because setParameter looks it up there and the
        // format may have shortened it.
        const auto name = plugin.getInstance().getParameters()[own->getParameterIndex()]->getName (1000);
        // Starts at the top, so that a text wrongly taken for 0 would show as a change.
        plugin.setParameter (name, "@1");
        const auto shown = plugin.getParameter (name).getCurrentValueAsText();
        EXPECT_THROW (plugin.setParameter (name, "x5"), std::runtime_error) << name;
        EXPECT_EQ (plugin.getParameter (name).getCurrentValueAsText(), shown) << name;
        // The parameter still stands at 1, so this text names the present value. It doesn't move
        // anything at first, and setByText has to make its second try to see that it was
        // understood.
        EXPECT_NO_THROW (plugin.setParameter (name, own->getText (1.0f, 100))) << name;
    }
}

// JUCE's wrapper puts data of its own at the end of a state: the bypass switch, that data's size, and a mark.
TEST (HostedVst3, OutlivesAnyFlippedBitAtTheEndOfItsState)
{
    HostedPlugin plugin { juce::File (PLUGIN_VST3) };
    auto& instance = plugin.getInstance();
    plugin.prepare (2, sampleRate, 512);

    // Packs bare component bytes as JUCE's VST3 host keeps them: base64 text within XML, in JUCE's
    // binary form. So the damage hits the plug-in's own data and not the wrapping around it.
    const auto loadState = [&] (const juce::MemoryBlock& bytes)
    {
        juce::XmlElement xml ("VST3PluginState");
        xml.createNewChildElement ("IComponent")->addTextElement (bytes.toBase64Encoding());
        juce::MemoryBlock state;
        juce::AudioProcessor::copyXmlToBinary (xml, state);
        instance.setStateInformation (state.getData(), (int) state.getSize());
    };

    // The way back: takes the component's bytes out of the state that the host gives.
    const auto saveState = [&]
    {
        juce::MemoryBlock state, bytes;
        instance.getStateInformation (state);
        const auto xml = juce::AudioProcessor::getXmlFromBinary (state.getData(), (int) state.getSize());
        bytes.fromBase64Encoding (xml->getChildElementAllSubText ("IComponent", {}));
        return bytes;
    };

    const auto playing = saveState();
    instance.getBypassParameter()->setValue (1.0f);
    // The new bypass value reaches the plug-in's processing side only with a block, so one run has
    // to come before the state is saved.
    process (instance, makeSound (2), { 512 });
    const auto bypassed = saveState();

    // These are the 512 bits of the last 64 bytes, counted from the end. Bit 0 is the lowest of
    // the last byte, and bit 9 the second lowest of the byte before it.
    for (size_t bit = 0; bit < 64 * 8; ++bit)
    {
        // A fresh copy each time, so exactly one bit is wrong in each state.
        auto damaged = bypassed;
        damaged[damaged.getSize() - 1 - bit / 8] ^= char (1 << bit % 8);
        // Nothing is expected of the damaged states themselves; the plug-in only has to survive
        // them.
        loadState (damaged);
    }

    // Afterwards the whole states must still work, in both directions of the switch, or the damage
    // has left something behind.
    loadState (playing);
    EXPECT_EQ (instance.getBypassParameter()->getValue(), 0.0f);
    loadState (bypassed);
    EXPECT_EQ (instance.getBypassParameter()->getValue(), 1.0f);
}

TEST (HostedVst3, TakesALongerBlockThanAnnounced)
{
    HostedPlugin plugin { juce::File (PLUGIN_VST3) };
    plugin.prepare (2, sampleRate, 64);
    // The whole second comes as one block, though only 64 samples were announced.
    const auto output = process (plugin.getInstance(), makeSound (2), { (int) sampleRate });
    EXPECT_GT (output.getMagnitude (0, output.getNumSamples()), 0.01f);
}

/** One block, as JUCE's host never passes it. */
static juce::AudioBuffer<float> processVst3 (Steinberg::Vst::IComponent* component,
                                             const juce::AudioBuffer<float>& input, int numOutputChannels,
                                             Steinberg::Vst::IParameterChanges* changes = nullptr,
                                             const Steinberg::Vst::AudioBusBuffers* sideChain = nullptr)
{
    using namespace Steinberg::Vst;
    juce::AudioBuffer<float> output (numOutputChannels, input.getNumSamples());
    // The second input bus is for the side chain and goes unused without one. The buffers are made
    // empty by their constructors.
    AudioBusBuffers inputBuses[2], outputBus;
    inputBuses[0].numChannels = input.getNumChannels();
    // The interface has no const pointers for inputs. The output has memory of its own, so this
    // isn't processing in place.
    inputBuses[0].channelBuffers32 = const_cast<float**> (input.getArrayOfReadPointers());
    outputBus.numChannels = output.getNumChannels();
    outputBus.channelBuffers32 = const_cast<float**> (output.getArrayOfWritePointers());

    ProcessData data;
    data.symbolicSampleSize = kSample32;
    data.numSamples = input.getNumSamples();
    data.numInputs = data.numOutputs = 1;
    data.inputs = inputBuses;
    data.outputs = &outputBus;
    data.inputParameterChanges = changes;

    // Puts the side chain at index 1 and raises the number of inputs to 2 in one step. It is
    // copied as it comes, null pointers included, because the tests are about those.
    if (sideChain != nullptr)
        inputBuses[data.numInputs++] = *sideChain;

    Steinberg::FUnknownPtr<IAudioProcessor> (component)->process (data);
    return output;
}

// Ardour does so on mono tracks: it passes two channels and takes one, whatever the plug-in has agreed to.
TEST (HostedVst3, PlaysForAHostThatKeepsToARefusedArrangement)
{
    using namespace Steinberg::Vst;
    // The block announced is as long as the sound, since processVst3 passes all of it at once.
    constexpr int length = (int) sampleRate;
    HostedPlugin plugin { juce::File (PLUGIN_VST3) };
    plugin.prepare (2, sampleRate, length);
    auto* component = findVst3Component (plugin.getInstance());
    const Steinberg::FUnknownPtr<IAudioProcessor> processor (component);

    // Two channels in and one out, then the other way round.
    for (auto [in, out] : { std::pair { SpeakerArr::kStereo, SpeakerArr::kMono },
                            { SpeakerArr::kMono, SpeakerArr::kStereo } })
    {
        // A VST3 component has to be inactive while its buses are arranged, and active again to
        // process.
        component->setActive (false);
        // The answer is ignored on purpose. The buffers below follow what the host asked for, even
        // if the plug-in refused it.
        processor->setBusArrangements (&in, 1, &out, 1);
        component->setActive (true);

        const auto output = processVst3 (component, makeSound (SpeakerArr::getChannelCount (in)),
                                         SpeakerArr::getChannelCount (out));

        // Each channel is checked by itself, as one left silent would be hidden by the loudest of
        // them all.
        for (int channel = 0; channel < output.getNumChannels(); ++channel)
            EXPECT_GT (output.getMagnitude (channel, 0, length), 0.01f) << channel << " of " << output.getNumChannels();
    }
}

// Debian 13's qtractor does so.
TEST (HostedVst3, PlaysForAHostWithoutBuffersForTheSideChain)
{
    using namespace Steinberg::Vst;
    HostedPlugin plugin { juce::File (PLUGIN_VST3) };
    plugin.prepare (2, sampleRate, (int) sampleRate);
    auto* component = findVst3Component (plugin.getInstance());
    component->setActive (false);
    // Input bus 1 is the side chain. A plug-in without one refuses the call, and the test then
    // only shows that surplus buses do no harm.
    component->activateBus (kAudio, kInput, 1, true);
    component->setActive (true);

    float* nullPointers[2] {};
    // The cases are no second bus at all, a bus without channels, one with two channels but no
    // list of pointers, and one whose list holds two null pointers.
    AudioBusBuffers noChannels, noPointers, nullChannels;
    noPointers.numChannels = nullChannels.numChannels = 2;
    nullChannels.channelBuffers32 = nullPointers;

    // Measures the right channel in the middle of the sound, samples 10000 to 19999, where it
    // swells to its loudest.
    for (const auto* sideChain : { (AudioBusBuffers*) nullptr, &noChannels, &noPointers, &nullChannels })
        EXPECT_GT (processVst3 (component, makeSound (2), 2, nullptr, sideChain).getMagnitude (1, 10000, 10000), 0.01f);
}

/** A host's list of the changes in a block: a single one, which bypasses the plug-in. */
struct BypassAt : Steinberg::Vst::IParameterChanges, Steinberg::Vst::IParamValueQueue
{
    using int32 = Steinberg::int32;
    using tresult = Steinberg::tresult;
    using ParamID = Steinberg::Vst::ParamID;

    BypassAt (juce::AudioPluginInstance& instance, int placeToUse) : place (placeToUse)
    {
        const auto* parameter = dynamic_cast<juce::HostedAudioProcessorParameter*> (instance.getBypassParameter());
        // The hosted parameter gives its VST3 number as text, and the plug-in expects it back as a
        // number.
        id = (ParamID) parameter->getParameterID().getLargeIntValue();
    }

    tresult PLUGIN_API queryInterface (const Steinberg::TUID, void**) override      { return Steinberg::kNoInterface; }
    // The object lives on the test's stack, so references aren't counted and a release doesn't
    // delete it.
    Steinberg::uint32 PLUGIN_API addRef() override                                  { return 1; }
    Steinberg::uint32 PLUGIN_API release() override                                 { return 1; }

    int32 PLUGIN_API getParameterCount() override                                   { return 1; }
    // The same object is the list and its only queue, so the index doesn't matter.
    IParamValueQueue* PLUGIN_API getParameterData (int32) override                  { return this; }
    IParamValueQueue* PLUGIN_API addParameterData (const ParamID&, int32&) override { return nullptr; }

    ParamID PLUGIN_API getParameterId() override                                    { return id; }
    int32 PLUGIN_API getPointCount() override                                       { return 1; }
    tresult PLUGIN_API addPoint (int32, double, int32&) override                    { return Steinberg::kResultFalse; }

    tresult PLUGIN_API getPoint (int32, int32& offset, double& value) override
    {
        // The single point switches the bypass on at this sample of the block.
        offset = place;
        value = 1.0;
        return Steinberg::kResultTrue;
    }

    ParamID id;
    const int place;
};

TEST (HostedVst3, AutomationCountsFromItsPlaceInTheBlock)
{
    const auto sound = makeSound (2);

    // Bypasses the plug-in at this place of the second block.
    const auto play = [&] (const std::vector<int>& blockSizes, int place)
    {
        // Every run has a plug-in of its own, which first plays the same second of sound, so that
        // only the place of the bypass can make a difference.
        HostedPlugin plugin { juce::File (PLUGIN_VST3) };
        setContinuousParameters (plugin.getInstance(), 0.6f);
        plugin.prepare (2, sampleRate, 5000);
        process (plugin.getInstance(), sound, { 5000 });

        auto* component = findVst3Component (plugin.getInstance());
        BypassAt bypass (plugin.getInstance(), place);
        juce::AudioBuffer<float> output (2, 10000);

        // The step adds the size of the block just played and then goes on to the next size, so
        // the sizes must add up to the 10000 samples of the output.
        for (int block = 0, start = 0; start < output.getNumSamples(); start += blockSizes[(size_t) block++])
        {
            juce::AudioBuffer<float> input (2, blockSizes[(size_t) block]);

            // Starts at 10000, in the loud half of the swell, where a bypass at the wrong sample
            // would be plain to hear.
            for (int channel = 0; channel < 2; ++channel)
                input.copyFrom (channel, 0, sound, channel, 10000 + start, input.getNumSamples());

            // Only the second block carries the change, so the first one is always processed
            // normally.
            const auto result = processVst3 (component, input, 2, block == 1 ? &bypass : nullptr);

            for (int channel = 0; channel < 2; ++channel)
                output.copyFrom (channel, start, result, channel, 0, result.getNumSamples());
        }

        return output;
    };

    // Both runs switch at the same sample: 5000 + 300 is where the block of 5300 ends. In the next
    // pair it is 5000 + 1000 = 6000. In the last, place 20 in a block of 32 counts as its
    // beginning, so the switch comes at 5000.
    EXPECT_LT (getLargestDifference (play ({ 5000, 1000, 4000 }, 300), play ({ 5300, 4700 }, 0)), sameSound);

    // Ardour adds a point at the block's end, which belongs to the next block.
    EXPECT_LT (getLargestDifference (play ({ 5000, 1000, 4000 }, 1000), play ({ 6000, 4000 }, 0)), sameSound);

    // A short block isn't cut: that would take too long.
    EXPECT_LT (getLargestDifference (play ({ 5000, 32, 4968 }, 20), play ({ 5000, 5000 }, 0)), sameSound);
}

// A VST3 hears of its events through the host's loop, all instances by one entry for each source.
TEST (HostedVst3, EditorStaysAliveWhenThatOfAnotherInstanceCloses)
{
    if (! EditorWindow::isDisplayAvailable())
        GTEST_SKIP() << "There is no display.";

    const auto countEventSources = [] { return juce::LinuxEventLoopInternal::getRegisteredFds().size(); };
    HostedPlugin plugin { juce::File (PLUGIN_VST3) }, other { juce::File (PLUGIN_VST3) };
    // This window stays open through the whole test, so its sources are in the first count.
    const EditorWindow window (plugin);
    const auto before = countEventSources();
    // Opens and closes the other editor at once. If that removed entries which both instances
    // share, the count would fall and the first editor would hear no more events.
    std::make_unique<EditorWindow> (other).reset();
    EXPECT_EQ (countEventSources(), before);
}

// JUCE's wrappers and hosts take locks of their own around every block, so only the Product test can count those.
TEST_P (Hosted, AutomationNeitherAllocatesNorWrites)
{
    auto& instance = plugin.getInstance();
    const auto sound = makeSound (2);
    plugin.prepare (2, sampleRate, 512);
    juce::AudioBuffer<float> block (plugin.getNumBlockChannels(), 512);
    juce::Random random (1);

    // Fifty blocks end at sample 25600, so the sound covers all of them.
    for (int i = 0; i < 50; ++i)
    {
        // The values are set before the watched call, as automation would, so what is measured is
        // how the block takes them in.
        for (auto* parameter : instance.getParameters())
            if (parameter->isAutomatable() && ! parameter->isDiscrete())
                parameter->setValue (random.nextFloat());

        const auto use = watchRealtime ([&] { plugin.processBlock (block, sound, 512 * i); });

        // JUCE's host makes its lists in the first block.
        if (i > 0)
        {
            ASSERT_EQ (use.allocations + use.files, 0) << use << " in block " << i;
        }
    }
}

// The VST3 interface forbids them.
TEST (HostedVst2, IsNotToldOfTheValuesInAStateThatItLoads)
{
    HostedPlugin plugin { juce::File (PLUGIN_VST) };
    auto& instance = plugin.getInstance();
    juce::MemoryBlock state;
    // The state is saved before the values move, so loading it really changes them and gives the
    // plug-in something it could tell.
    instance.getStateInformation (state);

    for (auto* parameter : instance.getParameters())
        parameter->setValue (parameter->getValue() < 0.5f ? 0.8f : 0.2f);

    // Starts listening only now, so the changes made above aren't heard.
    widgetTesting::Host host (instance);
    instance.setStateInformation (state.getData(), (int) state.getSize());
    EXPECT_EQ (host.heardSoFar(), "");
}

// Audacity switches a plug-in on before it tells the project's rate.
TEST (HostedVst2, FollowsASampleRateThatComesLate)
{
    const auto sound = makeSound (2);
    HostedPlugin plugin { juce::File (PLUGIN_VST) }, expected { juce::File (PLUGIN_VST) };
    setContinuousParameters (plugin.getInstance(), 0.6f);
    setContinuousParameters (expected.getInstance(), 0.6f);
    // One plug-in is prepared at 44100 Hz and hears of 96000 afterwards, the other is prepared at
    // 96000 from the start. They must sound alike.
    plugin.prepare (2, sampleRate, 512);
    expected.prepare (2, 96000, 512);
    // Goes straight to the plug-in, past JUCE's host, which would prepare it again for a new rate.
    juce::VSTPluginFormat::dispatcher (&plugin.getInstance(), Vst2::effSetSampleRate, 0, 0, nullptr, 96000);
    EXPECT_LT (getLargestDifference (process (plugin.getInstance(), sound, { 512 }),
                                     process (expected.getInstance(), sound, { 512 })), sameSound);
}

TEST (HostedVst2, TakesLongerBlocksThanAnnounced)
{
    HostedPlugin plugin { juce::File (PLUGIN_VST) };
    plugin.prepare (2, sampleRate, 64);
    // The announced 64 samples come first, then 5000, then 3, so that a short block also follows
    // the long one.
    EXPECT_TRUE (isFinite (process (plugin.getInstance(), makeSound (2), { 64, 5000, 3 })));
}

static void expectPlughost (int exitCode, juce::StringArray arguments)
{
    arguments.insert (0, PLUGHOST);
    juce::ChildProcess process;
    EXPECT_TRUE (process.start (arguments));
    // Reads to the end before waiting. A program that fills its pipe would otherwise stand still
    // and never finish.
    const auto text = process.readAllProcessOutput();
    // Waits without a limit, and so makes sure that there is an exit code to read.
    process.waitForProcessToFinish (-1);
    EXPECT_EQ ((int) process.getExitCode(), exitCode) << arguments.joinIntoString (" ") << "\n" << text;
}

TEST_P (Hosted, CommandLineHostSavesRendersAndTakesPictures)
{
    const juce::String file = GetParam();
    // This only chooses an unused name; the folder is made in the next line.
    const auto folder = juce::File::createTempFile ("plughost");
    ASSERT_TRUE (folder.createDirectory());
    const auto inFolder = [&] (const char* name) { return folder.getChildFile (name).getFullPathName(); };

    {
        // The writer owns the stream. The inner block closes the file, so that it is complete
        // before the program reads it.
        const std::unique_ptr<juce::AudioFormatWriter> writer (juce::WavAudioFormat().createWriterFor (
            juce::File (inFolder ("in.wav")).createOutputStream().release(), sampleRate, 2, 16, {}, 0));
        writer->writeFromAudioSampleBuffer (makeSound (2), 0, 10000);
    }

    const auto first = plugin.getInstance().getParameters()[0]->getName (100);
    expectPlughost (0, { "list", file });
    // The state is saved with the first parameter at 0.8. Rendering from that state and rendering
    // with the same setting must then give the same sound.
    expectPlughost (0, { "save", file, inFolder ("state"), "--set", first + "=@0.8" });
    expectPlughost (0, { "render", file, inFolder ("in.wav"), inFolder ("a.wav"), "--state", inFolder ("state") });
    expectPlughost (0, { "render", file, inFolder ("in.wav"), inFolder ("b.wav"), "--set", first + "=@0.8" });

    juce::AudioBuffer<float> fromState (2, 10000), fromSetting (2, 10000);

    for (auto [name, sound] : { std::pair { "a.wav", &fromState }, { "b.wav", &fromSetting } })
    {
        const std::unique_ptr<juce::AudioFormatReader> reader (juce::WavAudioFormat().createReaderFor (
            juce::File (inFolder (name)).createInputStream().release(), true));
        ASSERT_NE (reader, nullptr);
        // render never gives less than the input's length, so the 10000 samples must be there,
        // perhaps with a tail.
        EXPECT_GE (reader->lengthInSamples, 10000);
        reader->read (sound, 0, 10000, 0, true, true);
    }

    EXPECT_LT (getLargestDifference (fromState, fromSetting), sameSound);
    // The parameter isn't found before any rendering starts, so the exit code is 1 and no output
    // file may appear.
    expectPlughost (1, { "render", file, inFolder ("in.wav"), inFolder ("c.wav"), "--set", "no such=1" });
    EXPECT_FALSE (juce::File (inFolder ("c.wav")).exists());

    expectPlughost (0, { "picture", file, inFolder ("editor.png") });
    const auto picture = juce::ImageFileFormat::loadFrom (juce::File (inFolder ("editor.png")));
    std::set<juce::uint32> colours;

    // An empty picture has one colour or a few, while a drawn editor has many through its text and
    // smooth edges.
    for (int y = 0; y < picture.getHeight(); ++y)
        for (int x = 0; x < picture.getWidth(); ++x)
            colours.insert (picture.getPixelAt (x, y).getARGB());

    EXPECT_GT (colours.size(), 20u) << "nothing was drawn";
    folder.deleteRecursively();
}

/** What was allocated and not freed, in megabytes. The process itself may keep tens of them in reserve. */
static double getMemoryInUse()
{
    // Blocks within the heap and large ones that were mapped by themselves are counted apart, so
    // both are added.
    const auto heap = mallinfo2();
    return (double) (heap.uordblks + heap.hblkhd) / 1.0e6;
}

TEST_P (Hosted, EditorOpensAgainAndAgainWhileItPlays)
{
    if (! EditorWindow::isDisplayAvailable())
        GTEST_SKIP() << "There is no display.";

    plugin.prepare (2, sampleRate, 512);
    std::atomic<bool> stop = false;
    // Plays all the while on a second thread, as in a host, so that opening and closing an editor
    // meets a running audio thread.
    std::thread audio ([&]
    {
        const auto sound = makeSound (2);

        while (! stop)
        {
            process (plugin.getInstance(), sound, { 512 });
            juce::Thread::sleep (1);
        }
    });

    // Builds with a sanitizer leave out the comparison that reads it, hence the attribute.
    [[maybe_unused]] double memoryAfterSome = 0.0;

   #ifdef __SANITIZE_THREAD__
    const int numOpenings = 20;
   #else
    // Lumen's plot takes a fifth of a second to start on a software renderer.
    const int numOpenings = juce::String (PLUGIN_VST).contains ("Lumen") ? 20 : 100;
   #endif

    for (int i = 0; i < numOpenings; ++i)
    {
        {
            EditorWindow window (plugin);
            // Each tenth window gets time to draw, while the others close after 5 milliseconds,
            // perhaps in the middle of starting up.
            runMessages (i % 10 == 0 ? 150 : 5);
        }

        // Opening 30 of 100, or 6 of 20. By then caches that are filled once should be full, so
        // what grows later would be a leak.
        if (i == numOpenings * 3 / 10)
            memoryAfterSome = getMemoryInUse();
    }

    // An editor holds megabytes of pictures. A sanitizer holds freed memory back, and finds leaks by itself.
   #if ! defined (__SANITIZE_ADDRESS__) && ! defined (__SANITIZE_THREAD__)
    EXPECT_LT (getMemoryInUse(), memoryAfterSome + 5.0);
   #endif

    // The thread has to end before the plug-in does, and a std::thread destroyed without a join
    // would end the program. The check above is an EXPECT, so this is reached even when it fails.
    stop = true;
    audio.join();
}
