#pragma once
#include "qelt/editor/lookandfeel/ScalableLookAndFeel.h"

namespace qelt
{

/** A component that lays itself out for the editor's scale. */
class ScalableComp : public juce::Component
{
public:
    /** Calls resized if the scale is a new one, or if forced. */
    void setScale (float newScale, bool force = false)
    {
        if (std::exchange (scale, newScale) != newScale || force)
            resized();
    }

    /** Components with look-and-feels or scalable children extend this to pass the scale on. */
    virtual void applyScale (float newScale)    { setScale (newScale); }

    float getScale() const                      { return scale; }
    int scaled (float length) const             { return toPixels (length, scale); }

protected:
    float scale = 1.0f;
};

/** The base of buttons that paint themselves. */
class ScalableButton : public juce::Button
{
public:
    explicit ScalableButton (const juce::String& name = {}) : Button (name) {}

    float scale = 1.0f;
};

} // namespace qelt
