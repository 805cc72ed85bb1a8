/*
 * Runs the whole editor against a live processor: its fixed size, the area that a parameter change
 * repaints, the effect of clicks, drags and the wheel, and the place of the meter's marker. Each
 * test gets a new processor, editor and host from the fixture. Results are read from the
 * parameters, from what the host heard or from components found in the editor. The mix text and
 * the marker follow with a delay, so those tests run the message loop until they arrive.
 */
#include "quoin/Editor.h"
#include "testing/WidgetTesting.h"

using namespace widgetTesting;

namespace
{

struct QuoinEditor : testing::Test
{
    quoin::Processor processor;
    // Declared after the processor, since it is built from it and must be destroyed before it.
    quoin::Editor editor { processor };
    Host host { processor };
};

} // namespace

TEST_F (QuoinEditor, KeepsItsSize)
{
    editor.setSize (800, 100);
    EXPECT_EQ (editor.getLocalBounds(), juce::Rectangle<int> (396, 478));
}

TEST_F (QuoinEditor, AParameterChangesTheAreaOfItsControl)
{
    struct { juce::RangedAudioParameter* parameter; float value; juce::Rectangle<int> area; } cases[] = {
        { processor.inputParam,     12.0f, { 46, 185, 153, 178 } },
        { processor.outputParam,    -3.0f, { 201, 185, 153, 178 } },
        { processor.mixParam,       37.4f, { 79, 121, 42, 19 } },
        { processor.deepParam,       1.0f, { 67, 416, 28, 28 } },
        { processor.relaxedParam,    1.0f, { 143, 416, 28, 28 } },
        { processor.dualMonoParam,   1.0f, { 220, 416, 28, 28 } },
        { processor.negativeParam,   1.0f, { 295, 416, 28, 28 } },
        { processor.meterTypeParam,  0.0f, { 44, 64, 311, 80 } },   // the meter and its keys
        { processor.bypassParam,     1.0f, { 46, 66, 307, 58 } },
    };

    for (auto& c : cases)
    {
        // The processor keeps the values of earlier cases. A fresh editor starts from those, so
        // the measured area belongs to this one change.
        quoin::Editor fresh (processor);
        const auto changed = getAreaChangedBy (fresh, [&] { automate (*c.parameter, c.value); });
        EXPECT_TRUE (c.area.contains (changed)) << c.parameter->paramID << ": " << changed.toString();
    }

    // Nothing is written back, not even the rounded mix.
    EXPECT_EQ (host.heard(), "");
}

TEST_F (QuoinEditor, ClicksOnTheLampsAndOnTheMeter)
{
    // The order of the rows matters, as each click must change a value: MeterType starts at 1, so
    // the key for 0 comes first, and the last two clicks switch bypass on and off again.
    struct { juce::Point<int> position; juce::RangedAudioParameter* parameter; float value; } cases[] = {
        { { 81, 430 },  processor.deepParam,      1.0f },
        { { 157, 430 }, processor.relaxedParam,   1.0f },
        { { 234, 430 }, processor.dualMonoParam,  1.0f },
        { { 309, 430 }, processor.negativeParam,  1.0f },
        { { 287, 132 }, processor.meterTypeParam, 0.0f },
        { { 340, 132 }, processor.meterTypeParam, 1.0f },
        { { 200, 90 },  processor.bypassParam,    1.0f },
        { { 200, 90 },  processor.bypassParam,    0.0f },
    };

    for (auto& c : cases)
    {
        SCOPED_TRACE (c.parameter->paramID);
        click (editor, c.position);
        EXPECT_EQ (c.parameter->getValue(), c.value);
        EXPECT_EQ (host.heard(), "(v)");
    }
}

TEST_F (QuoinEditor, AKnobTurnsFullyInAThousandPixels)
{
    // 40 dB over 1000 pixels make 10 dB for 250 pixels downwards: from the default 8 to -2.
    drag (find<juce::Slider> (editor, "Output"), { 0, 250 });
    EXPECT_NEAR (*processor.outputParam, -2.0f, 1e-4f);
}

TEST_F (QuoinEditor, MixBox)
{
    auto& slider = find<juce::Slider> (editor, "Mix");
    auto& box = find<juce::Label> (slider);
    EXPECT_EQ (box.getText(), "100%");
    EXPECT_TRUE (box.getTooltip().startsWith ("Amount of the processed signal"));

    turnWheel (box, -1.0f);
    EXPECT_EQ (*processor.mixParam, 85.0f);

    // A press without movement. It goes to the slider's defaultValue of 0, not to the parameter's
    // default of 100.
    drag (slider, {}, left | alt);
    EXPECT_EQ (*processor.mixParam, 0.0f);

    // The box shows 37, and a text without a number doesn't round the value to that.
    automate (*processor.mixParam, 37.4f);
    ASSERT_TRUE (runMessagesUntil ([&] { return box.getText() == "37%"; }));
    // Discards the record of the automation, so that the next check sees only what the text
    // causes.
    host.heard();
    box.setText ("loud", juce::sendNotificationSync);
    EXPECT_EQ (host.heard(), "");
    EXPECT_EQ (box.getText(), "37%");
    box.setText ("50", juce::sendNotificationSync);
    EXPECT_EQ (*processor.mixParam, 50.0f);
}

TEST_F (QuoinEditor, TheMarkerFollowsTheChosenMeter)
{
    auto& indicator = find<quoin::VuMeterIndicator> (editor);
    const auto getLeftEdge = [&] { return indicator.getX() + indicator.getMarkerBounds().getX(); };
    // The marker is limited to 0.03 and 0.925 of the width, which gives the left edges 44 and 335
    // in this test.
    EXPECT_EQ (getLeftEdge(), 335) << "beyond the scale's end before the first block";

    *processor.meterTypeParam = 0;
    EXPECT_TRUE (runMessagesUntil ([&] { return getLeftEdge() == 44; }));

    juce::AudioBuffer<float> loud (2, 44100);
    juce::MidiBuffer midi;

    for (int i = 0; i < loud.getNumSamples(); ++i)
        for (const int channel : { 0, 1 })
            loud.setSample (channel, i, std::sin ((float) i * 0.1f));

    processor.prepareToPlay (44100.0, 512);
    processor.processBlock (loud, midi);
    // A full-scale sine is 15 dB above one of -18 dBFS RMS. By MeterLaw.h that is a position of
    // about 5.07, so the marker stops at its right limit.
    EXPECT_TRUE (runMessagesUntil ([&] { return getLeftEdge() == 335; }));

    indicator.setPosition (std::nanf (""));
    EXPECT_EQ (getLeftEdge(), 335);
}
