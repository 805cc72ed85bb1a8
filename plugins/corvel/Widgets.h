#pragma once
#include "sorrelton/widgets/ResettableSlider.h"

namespace corvel
{

/** What the editor's knobs and faders have in common. With shift the mouse wheel moves them a tenth as far. */
class SliderSorrelton : public sorrelton::ResettableSlider
{
public:
    SliderSorrelton();

    /** Where an alt-click or a double-click takes it. */
    void setDefaultValue (double);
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

    /** Where in its picture the handle's mark is, as a part of its height or, if it is horizontal, of its width. */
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
