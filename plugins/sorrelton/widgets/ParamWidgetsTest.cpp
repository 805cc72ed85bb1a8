/*
 * Drives the widgets as a user and a host would, and checks the parameter, the display and what
 * the host hears. The host's log has "(" for the start of a gesture, "v" for a value and ")" for
 * the end; reading it empties it, and automation leaves no trace in it. Polls run only while
 * messages are handled, so a test decides when a widget catches up with its parameter.
 */
#include "sorrelton/common/ParameterState.h"
#include "sorrelton/widgets/ParamWidgets.h"
#include "testing/WidgetTesting.h"

using namespace sorrelton;
using namespace widgetTesting;

namespace
{

struct ParamWidgets : testing::Test
{
    ParamWidgets()
    {
        // The processor takes ownership of the parameters, hence the plain new below.
        processor.addParameter (&level);
        processor.addParameter (&on);
    }

    // Declared first and so destroyed last. The widgets are local to the tests and go before it,
    // as they must.
    juce::AudioProcessorGraph processor;
    juce::AudioParameterFloat& level = *new NumberParameter ({ "Level", 1 }, "Level", { -20, 20, 0.1f }, -8);
    juce::AudioParameterBool& on = *new juce::AudioParameterBool ({ "On", 1 }, "On", false);
    Host host { processor };
};

} // namespace

TEST_F (ParamWidgets, ADragIsOneGestureEvenIfTheWindowClosesInIt)
{
    {
        FilmstripSlider_Param knob (level);
        knob.setSize (100, 100);
        knob.setMouseDragSensitivity (1000);
        // 250 of the 1000 pixels for the full range are a quarter of 40, so -8 becomes 2. Up is
        // negative.
        drag (knob, { 0, -250 });
        EXPECT_NEAR (level, 2.0f, 1e-4f);
        EXPECT_EQ (host.heard(), "(v)");

        // There is no mouseUp: the end of the knob has to close the gesture.
        knob.mouseDown (makeEvent (knob, left));
    }

    EXPECT_EQ (host.heard(), "()");
}

TEST_F (ParamWidgets, AltClickAndDoubleClickResetThoughTheHandTrembles)
{
    FilmstripSlider_Param_Label knob (level);
    knob.setSize (100, 150);

    for (const auto& [modifiers, clicks] : { std::pair { left | alt, 1 }, { left, 2 } })
    {
        knob.slider.setValue (5.0);
        // Throws away the gesture of the line above, so that only the reset is counted.
        host.heard();
        // As a drag, three pixels up would add about 0.5 at JUCE's default of 250 pixels for the
        // range.
        drag (knob.slider, { 3, -3 }, modifiers, clicks);
        EXPECT_NEAR (level, -8.0f, 1e-4f);
        EXPECT_EQ (host.heard(), "(v)");
    }
}

TEST_F (ParamWidgets, TwoQuickDragsBothCountAndADoubleClickAfterThemResets)
{
    FilmstripSlider_Param knob (level);
    knob.setSize (100, 100);
    knob.setMouseDragSensitivity (1000);

    // JUCE counts all quick presses at a place as clicks.
    drag (knob, { 0, -100 }, left, 1);
    // Each drag adds 4. This one arrives as a second click, but follows a drag and so must not
    // reset.
    drag (knob, { 0, -100 }, left, 2);
    EXPECT_NEAR (level, 0.0f, 1e-4f);

    // This press still follows a drag, so it doesn't reset. As it ends without a movement, the
    // next one does.
    drag (knob, {}, left, 3);
    EXPECT_NEAR (level, 0.0f, 1e-4f);
    drag (knob, {}, left, 4);
    EXPECT_NEAR (level, -8.0f, 1e-4f);
}

TEST_F (ParamWidgets, ASlowDragWithCtrlIsFine)
{
    FilmstripSlider_Param knob (level);
    const int modifiers = left | juce::ModifierKeys::ctrlModifier;
    knob.mouseDown (makeEvent (knob, modifiers));

    // 99 pixels, one for each event, add only about 1.6 here. An ordinary drag would add 15.8.
    for (float y = 0.0f; y > -100.0f; --y)
        knob.mouseDrag (makeEvent (knob, modifiers, { 0.0f, y }));

    knob.mouseUp (makeEvent (knob, modifiers));
    EXPECT_NEAR (level, -6.4f, 0.2f);
}

TEST_F (ParamWidgets, ATurnOfTheWheelIsOneGestureAndShiftMakesItFine)
{
    FilmstripSlider_Param knob (level);
    // JUCE moves by 0.15 of the range for a delta of 1, so 2.0 adds 0.3 * 40 = 12 to -8.
    turnWheel (knob, 2.0f);
    EXPECT_NEAR (level, 4.0f, 1e-4f);
    turnWheel (knob, 2.0f, shift);
    EXPECT_NEAR (level, 4.1f, 1e-4f);
    // The slider takes and lets go of the parameter at each turn, yet the host hears one gesture.
    EXPECT_EQ (host.heard(), "(vv)");
}

TEST_F (ParamWidgets, TheArrowKeysBelongToTheHost)
{
    FilmstripSlider_Param knob (level);
    // False says that the key wasn't used, so it can travel on.
    EXPECT_FALSE (knob.keyPressed (juce::KeyPress (juce::KeyPress::upKey)));
    EXPECT_EQ (host.heard(), "");
}

TEST_F (ParamWidgets, TypedValues)
{
    // The order matters: the two texts without a number have to keep the 3.5 of the first case. 99
    // is limited to the range, and -4.26 goes to the nearest step of 0.1.
    struct { const char* typed; float value; const char* shown; } cases[] = {
        { "3,5", 3.5f, "3.5" }, { "loud", 3.5f, "3.5" }, { "", 3.5f, "3.5" }, { "99", 20.0f, "20.0" },
        { "-4.26 dB", -4.3f, "-4.3" },
    };

    FilmstripSlider_Param_Label knob (level);

    for (auto& c : cases)
    {
        SCOPED_TRACE (c.typed);
        // The notification stands for the end of typing and runs takeText.
        knob.valueLabel.setText (c.typed, juce::sendNotificationSync);
        EXPECT_NEAR (level, c.value, 1e-4f);
        EXPECT_EQ (knob.valueLabel.getText(), c.shown);
    }

    // Three gestures for five texts, since "loud" and the empty text change nothing.
    EXPECT_EQ (host.heard(), "(v)(v)(v)");
}

TEST_F (ParamWidgets, AutomationDoesNotInterruptTyping)
{
    FilmstripSlider_Param_Label knob (level);
    SliderParam<SliderSorrelton> slider (level);
    // Nobody types into this one, so it shows when the polls have brought a new value.
    FilmstripSlider_Param witness (level);
    auto& valueBox = find<juce::Label> (slider);
    knob.valueLabel.showEditor();
    slider.showTextBox();

    // Two rounds, so that all have had their look.
    for (const float value : { 5.0f, 10.0f })
    {
        automate (level, value);
        ASSERT_TRUE (runMessagesUntil ([&] { return std::abs (witness.getValue() - value) < 0.01; }));
    }

    EXPECT_TRUE (knob.valueLabel.isBeingEdited());
    EXPECT_TRUE (valueBox.isBeingEdited());
    // No widget has written the automated values back.
    EXPECT_EQ (host.heard(), "");
}

TEST_F (ParamWidgets, AutomationIsShownMoreThanTwentyTimesASecond)
{
    FilmstripSlider_Param knob (level);

    struct Automation : juce::Timer
    {
        explicit Automation (std::function<void()> action)   : act (std::move (action)) { startTimerHz (20); }
        void timerCallback() override                        { act(); }

        std::function<void()> act;
    };

    int numValues = 0, numShown = 0;
    const Automation automation ([&]
    {
        // Each tick first checks whether the last value has arrived, then sets the next one.
        // Neighbouring values differ by at least 1, so an old one can't pass for the new one.
        numShown += std::abs (knob.getValue() - level) < 0.01;
        automate (level, (float) (++numValues % 20));
    });

    EXPECT_TRUE (runMessagesUntil ([&] { return numValues == 30; }));
    // At 60 refreshes a second about three fall between two ticks. Up to four misses are allowed
    // for a busy machine.
    EXPECT_GT (numShown, 25);
}

TEST_F (ParamWidgets, WhatTheHostTakesBackIsShown)
{
    ImageButton_Param button (on, SwitchWrites::always);
    FilmstripSlider_Param knob (level);
    automate (on, 1);
    automate (level, 0);
    const auto showsAutomation = [&] { return button.getToggleState() && std::abs (knob.getValue()) < 0.01; };
    ASSERT_TRUE (runMessagesUntil (showsAutomation));

    button.setToggleState (false, juce::sendNotificationSync);
    knob.setValue (10.0);
    EXPECT_EQ (host.heard(), "(v)(v)");

    // No messages ran since the user's change, so the polls find the same values as at their last
    // look. They must show them all the same.
    automate (on, 1);
    automate (level, 0);
    EXPECT_TRUE (runMessagesUntil (showsAutomation));
    EXPECT_EQ (host.heard(), "");
}

TEST_F (ParamWidgets, ASwitchWritesWhatIsThereOnlyIfAskedTo)
{
    for (const auto& [writes, heard] : { std::pair { SwitchWrites::always, "(v)" }, { SwitchWrites::onlyChanges, "" } })
    {
        automate (on, 0);
        ImageButton_Param button (on, writes);
        // The button hasn't polled yet and is still off while the parameter is on. So the click
        // changes the button, but not the parameter.
        automate (on, 1);
        button.setToggleState (true, juce::sendNotificationSync);
        EXPECT_EQ (host.heard(), heard);
    }
}

TEST (FilmstripSlider, ShowsTheNearestFrameAndFadesWhenDisabled)
{
    const juce::Colour frames[] = { juce::Colours::red, juce::Colours::lime, juce::Colours::blue };
    juce::Image strip (juce::Image::ARGB, 20, 60, true);

    for (int i = 0; i < 3; ++i)
        strip.clear ({ 0, 20 * i, 20, 20 }, frames[i]);

    FilmstripSlider knob;
    knob.setSize (7, 7);
    knob.setRange (0.0, 1.0);
    knob.setFilmstripImage (strip, 3);
    const auto getColour = [&] (int y)
    {
        return knob.createComponentSnapshot (knob.getLocalBounds()).getPixelAt (3, y);
    };

    // With three frames the position is doubled and rounded: 0.4 gives frame 0, 0.6 gives 1, and
    // 2.0 gives the last.
    for (const auto& [value, frame] : { std::pair { 0.2, 0 }, { 0.3, 1 }, { 1.0, 2 } })
    {
        knob.setValue (value);

        // The neighbouring frames don't bleed in at the edges.
        for (const int y : { 0, 6 })
            EXPECT_EQ (getColour (y), frames[frame]) << value;
    }

    knob.setEnabled (false);
    // The snapshot's background is transparent, so the alpha is the opacity with which the frame
    // was drawn.
    EXPECT_NEAR (getColour (3).getFloatAlpha(), 0.333f, 0.01f);
}
