#pragma once
#include <juce_gui_basics/juce_gui_basics.h>

namespace qelt
{

/** A knob travels 264 degrees. The result is in radians, clockwise from twelve o'clock. */
inline float getKnobAngle (float proportion)    { return juce::degreesToRadians (proportion * 264.0f - 132.0f); }

/** The short white pointer on the rim of a knob that fills an area of this size. */
void drawRotaryValueMarker (juce::Graphics&, int width, int height, float proportion, float shadowOffset);

/** The ring of ticks around a knob. Its setters repaint only if something has changed. */
class RotaryRuler : public juce::Component
{
public:
    /** The side on which the ticks grow faint. */
    enum class FadeMode { toRight, toLeft, none };

    struct Style
    {
        bool operator== (const Style&) const = default;

        float startAngle = -132.0f, sweepAngle = 264.0f;    // degrees, clockwise from twelve o'clock
        int tickCount = 48;             // of intervals
        juce::Colour tickColour { 0xddffffff }, shadowColour { 0x55000000 };
        FadeMode fadeMode = FadeMode::toRight;
        float margin = 0.0f;            // unscaled pixels
        float maxDiameter = 0.0f;       // 0 for no limit
        bool showArc = false;           // a dark band inside the ticks
    };

    RotaryRuler();

    void setStyle (const Style&);
    const Style& getStyle() const                   { return style; }

    /** Where one more long tick stands, for the default value. There is none at 0 and below. */
    void setMarkerValue (float proportion);

    /** The proportions at the two ends of the ring. */
    void setRange (juce::Range<float>);

    void setScale (float);

    juce::Rectangle<float> getRingArea() const;

    void paint (juce::Graphics&) override;

private:
    template <typename Value>
    void change (Value& member, const Value& value);

    Style style;
    float markerValue = -1.0f, scale = 1.0f;
    juce::Range<float> range { 0.0f, 1.0f };
};

} // namespace qelt
