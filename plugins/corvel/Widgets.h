#pragma once
#include "sorrelton/widgets/ResettableSlider.h"

namespace corvel
{

/** What the editor's knobs and faders have in common. With shift the mouse wheel moves them a tenth as far. */
class SliderSorrelton : public sorrelton::ResettableSlider
{
public:
    SliderSorrelton();

    /** Sets the value to which an alt-click or a double-click resets the slider. */
    void setDefaultValue (double);
};

/** A knob that draws one frame of a vertical filmstrip. */
class FilmstripSlider : public SliderSorrelton
{
public:
    FilmstripSlider();

    /** The fraction of the width that stays free around the knob, both sides together. */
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

    /** A vertical fader's travel is shortened by this fraction of the handle's height. A horizontal fader draws its
        handle at this scale. */
    float handleScale = 0.5f;

    /** The position of the mark in the handle's picture, as a fraction of its height, or of its width if horizontal. */
    float handleMark = 0.5f;

    void setHandleImage (const juce::Image&);
    void paint (juce::Graphics&) override;

    /** The area in which the handle's mark travels. */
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

/** A button that draws nothing, laid over a part of the background picture. */
class InvisibleButton : public TextButton_Sorrelton
{
public:
    using TextButton_Sorrelton::TextButton_Sorrelton;
    void paint (juce::Graphics&) override {}
};

} // namespace corvel
