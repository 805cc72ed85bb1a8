#include "common/HostGesture.h"
#include "common/HiddenWindow.h"
#include "testing/WidgetTesting.h"

using common::HostGesture;

TEST (HostGesture, LastsUntilTheWheelRestsOrTheMouseLetsGo)
{
    juce::AudioProcessorGraph processor;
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
        const HostGesture::WheelNotch notch;
        change();
    };

    turnWheel();
    turnWheel();
    EXPECT_EQ (host.heardSoFar(), "(vv");
    EXPECT_EQ (host.heard(), ")");

    turnWheel();
    change();
    EXPECT_EQ (host.heardSoFar(), "(vv)");

    turnWheel();
    gesture.reset();
    EXPECT_EQ (host.heardSoFar(), "(v)");
}

TEST (HostGesture, EndsWhenTheHostHidesTheEditorInWhichAControlIsHeld)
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
    ASSERT_TRUE (runMessagesUntil ([&] { return ! common::isWindowHidden (*knob.getPeer()); }));

    knob.getPeer()->handleMouseEvent (juce::MouseInputSource::mouse, { 50.0f, 50.0f },
                                      juce::ModifierKeys::leftButtonModifier, 1.0f, 0.0f,
                                      juce::Time::currentTimeMillis());
    juce::MessageManager::getInstance()->runDispatchLoopUntil (500);
    EXPECT_EQ (host.heardSoFar(), "(");

    // Behind JUCE's back, as by a host.
    knob.getPeer()->setVisible (false);
    EXPECT_EQ (host.heard(), ")");
    EXPECT_FALSE (juce::Desktop::getInstance().getMainMouseSource().isDragging());
}
