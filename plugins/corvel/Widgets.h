#pragma once
#include "sorrelton/widgets/ParamWidgets.h"

namespace corvel
{

/** A fader: the picture of a handle that moves over whatever is behind. */
class ImageFader : public sorrelton::SliderSorrelton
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

/** Binds a slider to a parameter, whose texts its value box shows. */
template <typename SliderType>
class SliderParam : public sorrelton::SliderParam<SliderType>
{
public:
    template <typename... Arguments>
    explicit SliderParam (juce::RangedAudioParameter& p, Arguments&&... arguments)
        : sorrelton::SliderParam<SliderType> (p, std::forward<Arguments> (arguments)...)
    {
        this->textFromValueFunction = [&p] (double value) { return p.getText (p.convertTo0to1 ((float) value), 0); };
        this->updateText();
    }
};

/** A button that draws nothing, laid over a part of the background picture. */
class InvisibleButton : public sorrelton::TextButton_Sorrelton
{
public:
    using TextButton_Sorrelton::TextButton_Sorrelton;
    void paint (juce::Graphics&) override {}
};

} // namespace corvel
