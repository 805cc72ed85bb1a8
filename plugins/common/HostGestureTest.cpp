#include "common/HostGesture.h"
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
