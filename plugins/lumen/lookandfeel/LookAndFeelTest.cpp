/*
 * Checks one knob layout, then paints knobs into pictures and reads single pixels to tell which
 * part of the ring is lit. The second test compares a look that lights the ring from its start
 * with one that lights it from the top.
 */
#include "lumen/lookandfeel/Variants.h"
#include <gtest/gtest.h>

namespace qelt::lumen
{
namespace
{

TEST (LookAndFeelCustom, PutsAKnobsValueInsideTheKnob)
{
    LookAndFeelCustom look;
    juce::Slider knob (juce::Slider::Rotary, juce::Slider::TextBoxBelow);
    knob.setSize (100, 100);

    EXPECT_EQ (look.getSliderLayout (knob).textBoxBounds, juce::Rectangle (18, 47, 64, 20));
    EXPECT_EQ (look.getSliderLayout (knob).sliderBounds, juce::Rectangle (100, 100));
}

TEST (LookAndFeelCustom, DrawsAKnobsArcFromTheStartOrFromTheTop)
{
    LookAndFeelCustom fromStart;
    LookAndFeelGRSlider fromTop;

    const struct { juce::LookAndFeel* look; double value; bool isLeftLit, isRightLit; } cases[] =
    {
        { &fromStart, 0.0, false, false },  { &fromStart, 5.0, true, false },   { &fromStart, 10.0, true, true },
        { &fromTop, 0.0, true, false },     { &fromTop, 5.0, false, false },    { &fromTop, 10.0, false, true },
    };

    for (const auto& c : cases)
    {
        juce::Slider knob (juce::Slider::Rotary, juce::Slider::NoTextBox);
        knob.setLookAndFeel (c.look);
        knob.setColour (juce::Slider::rotarySliderOutlineColourId, juce::Colours::red);
        knob.setSize (100, 100);
        knob.setValue (c.value);

        // A slider's default range is 0 to 10, so 5.0 is the middle. The lit part is red, so a red
        // value above 200 at the ring's left or right edge, halfway down, means that the arc
        // covers that point.
        const auto picture = knob.createComponentSnapshot (knob.getLocalBounds());
        EXPECT_EQ (picture.getPixelAt (5, 50).getRed() > 200, c.isLeftLit) << &c - cases;
        EXPECT_EQ (picture.getPixelAt (94, 50).getRed() > 200, c.isRightLit) << &c - cases;
    }
}

} // namespace
} // namespace qelt::lumen
