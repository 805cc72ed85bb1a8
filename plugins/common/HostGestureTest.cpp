/*
 * Checks what a host hears of a gesture, written as "(" for its begin, "v" for a value and ")" for
 * its end. Each reading returns only what is new since the last. One test plays wheel notches
 * against plain changes, the other holds a mouse button while the window is hidden, and both rely
 * on the timer of HostGesture running in the message loop.
 */
#include "common/HostGesture.h"
#include "common/HostWindow.h"
#include "testing/WidgetTesting.h"

using common::HostGesture;

TEST (HostGesture, LastsUntilTheWheelRestsOrTheMouseLetsGo)
{
    juce::AudioProcessorGraph processor;
    // The processor takes ownership in addParameter.
    auto& level = *new juce::AudioParameterFloat ({ "Level", 1 }, "Level", 0.0f, 1.0f, 0.0f);
    processor.addParameter (&level);
    widgetTesting::Host host (processor);
    auto gesture = std::make_unique<HostGesture> (level);

    const auto change = [&]
    {
        gesture->begin();
        level.setValueNotifyingHost (0.5f);
        gesture->end();
    };

    const auto turnWheel = [&]
    {
        // Lives until change() has returned, so that end() finds a depth above 0 and starts the
        // half-second wait.
        const HostGesture::WheelNotch notch;
        change();
    };

    // The second notch comes within the wait and joins the open gesture, hence one "(" for two
    // values.
    turnWheel();
    turnWheel();
    EXPECT_EQ (host.heardSoFar(), "(vv");
    EXPECT_EQ (host.heard(), ")");

    // The change without a notch joins the gesture, too, but its end() finds depth 0 and closes it
    // at once.
    turnWheel();
    change();
    EXPECT_EQ (host.heardSoFar(), "(vv)");

    turnWheel();
    // The destructor doesn't wait for the wheel either.
    gesture.reset();
    EXPECT_EQ (host.heardSoFar(), "(v)");
}

/** The mouse buttons as the X server knows them. */
struct RealMouse : juce::ComponentPeer
{
    using juce::ComponentPeer::getNativeRealtimeModifiers;
};

TEST (HostGesture, EndsWithTheMouseButtonAlsoWhenTheHostHasHiddenTheEditor)
{
    juce::AudioProcessorGraph processor;
    auto& level = *new juce::AudioParameterFloat ({ "Level", 1 }, "Level", 0.0f, 1.0f, 0.0f);
    processor.addParameter (&level);
    widgetTesting::Host host (processor);

    struct Knob : juce::Component
    {
        explicit Knob (juce::AudioProcessorParameter& p) : gesture (p) {}
        void mouseDown (const juce::MouseEvent&) override   { gesture.begin(); }
        void mouseUp (const juce::MouseEvent&) override     { gesture.end(); }

        HostGesture gesture;
    };

    Knob knob (level);
    knob.setSize (100, 100);
    knob.addToDesktop (0);
    knob.setVisible (true);
    ASSERT_NE (knob.getPeer(), nullptr) << "The test needs a display.";
    const auto isShown = [&] { return ! common::isWindowHidden (*knob.getPeer()); };
    ASSERT_TRUE (runMessagesUntil (isShown));

    juce::ModifierKeys buttons;
    bool wasAsked = false;
    // Stands in for the X server's answer about the buttons. HostGesture asks for it only once it
    // has found the window hidden, so wasAsked tells that its timer has noticed.
    const auto getButtons = [&]
    {
        wasAsked = true;
        return buttons;
    };
    const juce::ScopedValueSetter<std::function<juce::ModifierKeys()>> mouse (RealMouse::getNativeRealtimeModifiers,
                                                                              getButtons);

    for (const bool comesBack : { false, true })
    {
        SCOPED_TRACE (comesBack);
        buttons = juce::ModifierKeys::leftButtonModifier;
        // Otherwise JUCE takes the real pointer, which may lie here, for a release.
        juce::ModifierKeys::currentModifiers = buttons;
        knob.getPeer()->handleMouseEvent (juce::MouseInputSource::mouse, { 50.0f, 50.0f }, buttons, 1.0f, 0.0f,
                                          juce::Time::currentTimeMillis());

        // Behind JUCE's back, as by a host.
        knob.getPeer()->setVisible (false);
        // Cleared after hiding, so that an earlier question doesn't count.
        wasAsked = false;
        EXPECT_TRUE (runMessagesUntil ([&] { return wasAsked; }));

        if (comesBack)
        {
            // The gesture must remember that the window was hidden, although it is visible again
            // at the release.
            knob.getPeer()->setVisible (true);
            ASSERT_TRUE (runMessagesUntil (isShown));
        }

        EXPECT_EQ (host.heardSoFar(), "(");
        // The next tick of the timer, at most 200 ms later, finds no button down and sends the
        // release, which reaches mouseUp.
        buttons = {};
        EXPECT_EQ (host.heard(), ")");
        EXPECT_FALSE (juce::Desktop::getInstance().getMainMouseSource().isDragging());
    }
}
