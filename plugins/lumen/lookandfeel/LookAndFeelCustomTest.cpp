/*
 * Checks where a slider's text box and track come out for knobs, horizontal and vertical sliders
 * and a bar, at several sizes and scales. One table holds the inputs beside the expected
 * rectangles, and a loop hands each slider straight to getSliderLayout, so nothing is painted.
 */
#include "lumen/lookandfeel/LookAndFeelCustom.h"
#include <gtest/gtest.h>

using juce::Slider;

TEST (LookAndFeelCustom, PutsAKnobsValueInsideTheKnobAndOthersBesideTheTrack)
{
    using enum Slider::SliderStyle;
    using enum Slider::TextEntryBoxPosition;

    const struct
    {
        Slider::SliderStyle style;
        Slider::TextEntryBoxPosition position;
        int width, height;
        float scale;
        // A 200 wide horizontal slider gives its box 64 and keeps the thumb radius of 8 free at
        // both ends, so the track starts at 64 + 8 = 72 and is 200 - 64 - 16 = 120 wide. A
        // vertical slider 10 high has less than the 16 needed, so its track length stops at 0.
        juce::Rectangle<int> textBox, track;
    } cases[] = {
        { Rotary,             TextBoxBelow,   100, 100,   1.0f,   { 18, 47, 64, 20 },     { 0, 0, 100, 100 } },
        { Rotary,             NoTextBox,      100, 100,   1.0f,   {},                     { 0, 0, 100, 100 } },
        { Rotary,             TextBoxAbove,   100, 100,   1.25f,  { 10, 0, 80, 20 },      { 0, 20, 100, 80 } },
        { LinearHorizontal,   TextBoxLeft,    200, 30,    1.0f,   { 0, 5, 64, 20 },       { 72, 0, 120, 30 } },
        { LinearHorizontal,   TextBoxRight,   60, 30,     1.0f,   { 30, 5, 30, 20 },      { 8, 0, 14, 30 } },
        { LinearVertical,     TextBoxBelow,   30, 200,    1.5f,   { 0, 106, 30, 20 },     { 0, 12, 30, 176 } },
        { LinearVertical,     NoTextBox,      30, 10,     1.0f,   {},                     { 0, 8, 30, 0 } },
        { LinearBar,          TextBoxLeft,    80, 20,     1.0f,   { 0, 0, 80, 20 },       { 1, 1, 78, 18 } },
    };

    for (const auto& c : cases)
    {
        qelt::lumen::LookAndFeelCustom lookAndFeel;
        lookAndFeel.scale = c.scale;
        Slider slider (c.style, c.position);
        slider.setSize (c.width, c.height);
        const auto layout = lookAndFeel.getSliderLayout (slider);
        EXPECT_EQ (layout.textBoxBounds, c.textBox) << &c - cases << ": " << layout.textBoxBounds.toString();
        EXPECT_EQ (layout.sliderBounds, c.track) << &c - cases << ": " << layout.sliderBounds.toString();
    }
}
