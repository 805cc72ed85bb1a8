#pragma once
#include <juce_gui_basics/juce_gui_basics.h>

namespace corvel
{

/** A slider that goes back to its default value on an alt-click or a double-click, and that the mouse wheel moves in finer
    steps while shift is held. */
class SliderSorrelton : public juce::Slider
{
public:
    SliderSorrelton();

    void setDefaultValue (double);

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

protected:
    /** The value's place between minimum and maximum, from 0 to 1. */
    float getPosition() const;

    /** Sliders that can't be used are drawn faintly. */
    void setOpacity (juce::Graphics&) const;

private:
    double defaultValue = 0.0;
    bool wasReset = false;      // by the press that still lasts
};

/** A knob: one of the frames that stand below each other in a picture. */
class FilmstripSlider : public SliderSorrelton
{
public:
    FilmstripSlider();

    /** The part of the width that stays free around the knob, both sides together. */
    float marginRatio = 0.11f;

    void setFilmstripImage (const juce::Image&);
    void paint (juce::Graphics&) override;

private:
    juce::Image stripImage;
    int numFrames = 0, frameWidth = 0, frameHeight = 0;
};

/** A fader: the picture of a handle that moves over whatever is behind. */
class ImageFader : public SliderSorrelton
{
public:
    explicit ImageFader (bool vertical);

    /** Shortens the way of a vertical handle; a horizontal one is drawn at this size. */
    float handleScale = 0.5f;

    /** Where in its picture the handle's mark is: from the top of a vertical fader's, from the left of a horizontal one's. */
    float handleMark = 0.5f;

    void setHandleImage (const juce::Image&);
    void paint (juce::Graphics&) override;

    /** The area between the handle's marks at both ends. */
    juce::Rectangle<int> getHandleWay() const;

private:
    juce::Rectangle<int> getHandleBounds (float position) const;

    juce::Image handleImage;
    bool isVertical;
};

class ImageButtonSorrelton : public juce::ImageButton
{
public:
    ImageButtonSorrelton();
};

void setButtonImages (juce::ImageButton&, const juce::Image& on, const juce::Image& off);

/** A picture that fills the whole component. */
class ImageComponentSorrelton : public juce::ImageComponent
{
public:
    void paint (juce::Graphics&) override;
};

class TextButton_Sorrelton : public juce::TextButton
{
public:
    explicit TextButton_Sorrelton (const juce::String& text);
};

/** Takes clicks on what is drawn behind it. */
class InvisibleButton : public TextButton_Sorrelton
{
public:
    using TextButton_Sorrelton::TextButton_Sorrelton;
    void paint (juce::Graphics&) override {}
};

} // namespace corvel
