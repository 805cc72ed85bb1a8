#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace bramblet
{

/** The needle of a meter, which turns about a pivot below the visible dial, and its shadow. */
class VUneedleComponent : public juce::Component
{
public:
    VUneedleComponent();

    /** Moves the needle: 0 is far left, 1 far right. The needle stops a little short of both. */
    void setPosition (float);
    float getPosition() const                            { return position; }

    void setNeedleColour (juce::Colour colour)           { needleColour = colour; }
    void setNeedleStyle (float widthScale, const juce::Image& shadow);

    void paint (juce::Graphics&) override;
    void resized() override                              { rebuildNeedlePath(); }

private:
    void rebuildNeedlePath();

    float position = 0.0f, widthFactor = 0.02f;
    juce::Colour needleColour { 0xff000000 };
    juce::Image shadowImage;
    juce::Path needlePath;      // from the pivot downwards
};

} // namespace bramblet
