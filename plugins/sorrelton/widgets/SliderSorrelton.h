#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace sorrelton
{

/** A slider that goes back to its default value on an alt-click or a double-click, and that the mouse wheel moves in
    finer steps while shift is held. A drag with ctrl held is finer the slower it is. */
class SliderSorrelton : public juce::Slider
{
public:
    SliderSorrelton();

    double defaultValue = 0.0;

    /** The factors for the wheel's horizontal and vertical movement while shift is held. */
    juce::Point<float> fineWheel { 0.01f, 0.01f };

    /** The opacity of a disabled slider. */
    float disabledOpacity = 0.333f;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

    /** The arrow keys are the host's. After a click anywhere, JUCE moves the slider whose value box comes first. */
    bool keyPressed (const juce::KeyPress&) override    { return false; }

protected:
    /** The value's place between minimum and maximum, from 0 to 1. */
    float getPosition() const;

    void setOpacity (juce::Graphics&) const;

private:
    bool wasReset = false;      // the current mouse press has reset the value
    bool wasDragged = false;    // the one before it was a drag
};

/** A knob that draws one frame of a vertical filmstrip. */
class FilmstripSlider : public SliderSorrelton
{
public:
    FilmstripSlider();

    void setFilmstripImage (const juce::Image&, int numFrames);
    juce::Rectangle<int> getFrameSize() const    { return { frameWidth, frameHeight }; }

    /** The fraction of the width that stays free around the knob, both sides together. */
    float marginRatio = 0.0f;

    void paint (juce::Graphics&) override;

private:
    void paintPlainKnob (juce::Graphics&);

    juce::Image stripImage;
    int numFrames = 0, frameWidth = 0, frameHeight = 0;
};

} // namespace sorrelton
