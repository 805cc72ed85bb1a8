/*
 * Tests the editor's sliders, ruler and combo controls by calling their mouse and wheel handlers
 * directly, without a window of a host. Most checks run through tables of cases, where each row
 * gives the start, the gesture and the expected result. The slider tests share a fixture that ties
 * a slider to one parameter, while the other tests build their own component. Slider values are
 * normalised from 0 to 1, whereas texts carry the parameter's own units.
 */
#include "qelt/core/ParameterKinds.h"
#include "qelt/editor/widgets/BetterSlider.h"
#include "qelt/editor/widgets/ComboButtons.h"
#include "qelt/testing/TestRepaints.h"
#include "testing/WidgetTesting.h"

using namespace qelt;
using namespace widgetTesting;

static constexpr float notch = 50.0f / 256;
static constexpr int ctrl = juce::ModifierKeys::ctrlModifier;

// The parameter runs from 0 to 100 and starts at 20, so the slider starts at 0.2 and its snap
// points lie at 0, 0.1, 0.3 and 1. With a drag sensitivity of 100, one pixel moves the value by
// 0.01. The parameter is declared before the slider and so outlives it.
struct SliderTest : testing::Test
{
    SliderTest()
    {
        parameter.setSnapPoints ("0,10,30,100");
        slider.setSliderStyle (juce::Slider::RotaryVerticalDrag);
        slider.setMouseDragSensitivity (100);
        slider.setSize (100, 120);
        slider.attachParameter (parameter, 7);
    }

    Parameter parameter { "p", "P", "", 0.0, 100.0, 20.0, 0 };
    BetterSlider slider;
};

TEST_F (SliderTest, TakesRangeAndTextsFromItsParameter)
{
    EXPECT_EQ (slider.getTextFromValue (slider.getValue()), "20");
    EXPECT_NEAR (slider.getValueFromText ("75"), 0.75, 1e-6);
    // Text without a number leaves the value at 0.2 and does not fall to 0.
    EXPECT_NEAR (slider.getValueFromText ("loud"), 0.2, 1e-6);
    EXPECT_EQ (slider.getInterval(), 0.0);

    // The five values from 0 to 4 lie 0.25 apart. The parameter starts at 1, which is 0.25, so one
    // notch leads to 0.5.
    DiscreteParameter steps ("s", "S", "", 0, 4, 1);
    slider.attachParameter (steps, 8);
    EXPECT_EQ (slider.getInterval(), 0.25);
    turnWheel (slider, notch);
    EXPECT_EQ (slider.getValue(), 0.5);

    // Whoever types 0.3 for a release of at least 5 ms means seconds.
    LogTimeParameter release ("r", "R", 5.0, 3000.0, 100.0);
    slider.attachParameter (release, 9);
    EXPECT_NEAR (release.fromNormalised (float (slider.getValueFromText ("0.3"))), 300.0, 0.01);
}

TEST_F (SliderTest, TheWheelStepsOrGoesToTheNextSnapPoint)
{
    const double step = parameter.getNormalisedInterval (true);

    // Ctrl reverses the step mode: snapping happens with exactly one of the two. Snapping takes
    // the next point in the direction of the turn and not the nearest, so 0.28 goes down to 0.1
    // although 0.3 is closer. At the last point, or with no movement, the value stays.
    const struct { double from; float wheel; int keys; bool stepMode; double to; } cases[] = {
        { 0.2, notch, 0, false, 0.2 + step },
        { 0.2, -notch, shift, false, 0.2 - step / 10 },
        { 0.2, notch, ctrl | shift, true, 0.2 + step },
        { 0.1, notch, ctrl, false, 0.3 },
        { 0.28, notch, 0, true, 0.3 },
        { 0.28, -notch, 0, true, 0.1 },
        { 1.0, notch, ctrl, false, 1.0 },
        { 0.2, 0.0f, ctrl, false, 0.2 },
    };

    for (const auto& c : cases)
    {
        slider.setValue (c.from, juce::dontSendNotification);
        slider.setStepMode (c.stepMode);
        turnWheel (slider, c.wheel, c.keys);
        // The pointer difference is the index of the row, which names the case in a failure
        // message.
        EXPECT_NEAR (slider.getValue(), c.to, 1e-6) << &c - cases;
    }
}

TEST_F (SliderTest, ADragSnapsWithTheModifierOrInStepModeWithoutIt)
{
    // A drag of 15 pixels upwards leads from 0.2 to 0.35, and snapping turns that into 0.3. The
    // right button acts like Ctrl with the left one, so in step mode it gives the free value.
    const struct { int buttons; bool stepMode; double to; } cases[] = {
        { left, false, 0.35 }, { right, false, 0.3 }, { left | ctrl, false, 0.3 },
        { left, true, 0.3 }, { right, true, 0.35 }
    };

    for (const auto& c : cases)
    {
        // Each row has to start from the parameter's 0.2 again, because the row before has moved
        // the slider.
        slider.showParameterValue();
        slider.setStepMode (c.stepMode);

        // A click alone changes nothing.
        const double before = slider.getValue();
        slider.mouseDown (makeEvent (slider, c.buttons));
        slider.mouseUp (makeEvent (slider, c.buttons));
        EXPECT_EQ (slider.getValue(), before) << &c - cases;

        drag (slider, { 0, -15 }, c.buttons);
        EXPECT_NEAR (slider.getValue(), c.to, 1e-6) << &c - cases;
    }
}

TEST_F (SliderTest, ShowsANewValueWhenTheTypingHasEnded)
{
    // The parameter changes while the text box is open, and the editor must survive that. Closing
    // it with true discards the typed text; the new value is expected once the pending messages
    // have run.
    auto& box = find<juce::Label> (slider);
    slider.showTextBox();
    parameter.setValue (75.0, true);
    slider.showParameterValue();
    EXPECT_TRUE (box.isBeingEdited());

    box.hideEditor (true);
    runPendingMessages();
    EXPECT_EQ (box.getText(), "75");
}

TEST_F (SliderTest, LeavesTheArrowKeysToTheHost)
{
    // A false result tells JUCE that the key was not used, so it is offered to the parent
    // components.
    EXPECT_FALSE (slider.keyPressed (juce::KeyPress (juce::KeyPress::upKey)));
}

TEST (RotaryVUSlider, RepaintsOnlyTheSliverThatMoved)
{
    RotaryVUSlider knob;
    // The text box takes 20 of the 120 pixels, which leaves a square of 100 for the knob, with its
    // centre at (50, 50).
    knob.setTextBoxStyle (juce::Slider::TextBoxBelow, false, 60, 20);
    knob.setSize (100, 120);
    knob.setRing (0.0f, 0.5f);
    auto& repaints = RepaintSpy::attach (knob);

    // The same two ends in reverse order describe the same ring, so nothing may be repainted.
    knob.setRing (0.5f, 0.0f);
    EXPECT_TRUE (repaints.take().isEmpty());

    // From twelve o'clock to 26 degrees.
    knob.setRing (0.0f, 0.6f);
    const auto area = repaints.take();
    EXPECT_TRUE (area.contains (60, 3) && juce::Rectangle (49, 0, 25, 12).contains (area)) << area.toString();

    const auto picture = knob.createComponentSnapshot (knob.getLocalBounds());
    EXPECT_EQ (picture.getPixelAt (60, 4), juce::Colour (0xffff0000));
    // This point is at three o'clock, 90 degrees, well beyond the end of the ring.
    EXPECT_NE (picture.getPixelAt (96, 50), juce::Colour (0xffff0000));
}

TEST (RotaryRuler, CentresItsRing)
{
    RotaryRuler ruler;
    ruler.setSize (100, 60);
    EXPECT_EQ (ruler.getRingArea(), juce::Rectangle (20.25f, 0.0f, 60.0f, 60.0f));

    ruler.setSize (60, 60);
    // The limit of 50 moves x by (60 - 50) / 2 = 5. The margin of 2 at scale 1.5 then takes 3
    // pixels from each side, which gives x = 8, y = 3 and a diameter of 44.
    ruler.setStyle ({ .margin = 2, .maxDiameter = 50 });
    ruler.setScale (1.5f);
    EXPECT_EQ (ruler.getRingArea(), juce::Rectangle (8.0f, 3.0f, 44.0f, 44.0f));
}

TEST (RotaryRuler, DrawsItsTicksFromTheStartOverTheSweep)
{
    RotaryRuler ruler;
    ruler.setSize (60, 60);
    ruler.setStyle ({ .startAngle = 0, .sweepAngle = 90, .tickCount = 6 });
    const auto picture = ruler.createComponentSnapshot (ruler.getLocalBounds());

    // Six intervals over 90 degrees put a tick at every 15, so the first three places are at 0, 90
    // and 45 degrees and the others lie outside the sweep. The check is for any alpha at all,
    // because the default fading leaves the right side with a tenth of it.
    const struct { int x, y; bool isTick; } places[] = {
        { 30, 1, true }, { 58, 30, true }, { 50, 9, true }, { 9, 9, false }, { 9, 50, false }, { 50, 50, false }
    };

    for (const auto& [x, y, isTick] : places)
        EXPECT_EQ (picture.getPixelAt (x, y).getAlpha() > 0, isTick) << x << ", " << y;
}

TEST (ComboSlider, StepsOrOpensItsList)
{
    // A drag of 51 pixels steps and one of 49 does not. When a drag leaves the selection as it
    // was, the list opens, also at the end of the items. Alt with a click selects the first item
    // and opens nothing.
    const struct { const char* name; int from; float way; int keys; int to; bool opens; } cases[] = {
        { "short drag", 1, 49, left, 1, true },
        { "drag down", 1, 51, left, 2, false },
        { "drag up", 1, -51, left, 0, false },
        { "beyond the end", 2, 51, left, 2, true },
        { "reset", 2, 0, left | alt, 0, false },
    };

    for (const auto& c : cases)
    {
        // A new box for each row keeps an open list from reaching the next case.
        ComboSlider box;
        box.addItemList ({ "a", "b", "c" }, 1);
        box.setSize (60, 20);
        box.setSelectedItemIndex (c.from);

        box.mouseDown (makeEvent (box, c.keys));
        box.mouseDrag (makeEvent (box, c.keys, { 0, c.way }));
        box.mouseUp (makeEvent (box, c.keys, { 0, c.way }));
        EXPECT_EQ (box.getSelectedItemIndex(), c.to) << c.name;
        EXPECT_EQ (box.isPopupActive(), c.opens) << c.name;

        turnWheel (box, -notch);
        EXPECT_EQ (box.getSelectedItemIndex(), std::min (c.to + 1, 2)) << c.name;
    }
}

TEST (SubMenuComboButton, ReportsNotchesButNoTrackpad)
{
    struct : SubMenuComboButton::Listener
    {
        void comboButtonStepped (SubMenuComboButton&, int step) override    { steps.push_back (step); }
        std::vector<int> steps;
    } listener;

    SubMenuComboButton button;
    button.addStepListener (&listener);
    button.itemCount = 2;

    // The first pair is written out because the bare braces after it cannot give the list its
    // element type. The second turn finds the last item already selected: the index stays at 1,
    // yet the listener still gets its step.
    for (const auto& [turn, index] : { std::pair (-notch, 1), { -notch, 1 }, { notch, 0 } })
    {
        turnWheel (button, turn);
        EXPECT_EQ (button.getSelectedIndex(), index);
    }

    // The fourth field marks the movement as smooth, as a trackpad sends it. Neither this nor the
    // turn on the disabled button may add a step.
    button.mouseWheelMove (makeEvent (button, 0), { 0.0f, notch, false, true, false });
    button.setEnabled (false);
    turnWheel (button, notch);
    EXPECT_EQ (listener.steps, (std::vector { 1, 1, -1 }));
}
