#pragma once

#include "sorrelton/common/ScaledPicture.h"

namespace sorrelton
{

/** A picture that fills the whole component. */
class PictureComponent : public juce::ImageComponent
{
public:
    void paint (juce::Graphics& g) override    { drawScaled (g, *this, getImage(), getLocalBounds().toFloat()); }
};

/** Draws the pictures of buttons as sharp as all others. */
class PictureLookAndFeel : public juce::LookAndFeel_V3
{
public:
    void drawImageButton (juce::Graphics& g, juce::Image* image, int x, int y, int w, int h,
                          const juce::Colour&, float opacity, juce::ImageButton& button) override
    {
        g.setOpacity (button.isEnabled() ? opacity : opacity * 0.3f);
        drawScaled (g, button, *image, juce::Rectangle<int> (x, y, w, h).toFloat());
    }

protected:
    void setColours (juce::Colour colour, std::initializer_list<int> ids)
    {
        for (const int id : ids)
            setColour (id, colour);
    }
};

} // namespace sorrelton
