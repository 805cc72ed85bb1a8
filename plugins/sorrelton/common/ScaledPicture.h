#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace sorrelton
{

/** Draws a part of an ARGB picture into an area of the component that is being painted, at any size. Every pixel of the
    screen gets the mean of what it covers, so that letters and fine lines stay sharp and even. The component must not
    be buffered to an image: pixels are counted from the window's corner. */
void drawScaled (juce::Graphics&, const juce::Component&, const juce::Image&, juce::Rectangle<int> part,
                 juce::Rectangle<float> area);

inline void drawScaled (juce::Graphics& g, const juce::Component& component, const juce::Image& image,
                        juce::Rectangle<float> area)
{
    drawScaled (g, component, image, image.getBounds(), area);
}

} // namespace sorrelton
