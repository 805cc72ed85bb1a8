#pragma once
#include <juce_graphics/juce_graphics.h>

namespace qelt::lumen
{

/** A place on the plot. */
struct PlotPoint
{
    float frequency, level;     // Hz, dB

    bool operator== (const PlotPoint&) const = default;
};

/** The axes of the plot, and their pixels: frequency is logarithmic, level linear. */
struct PlotGeometry
{
    float xOfFrequency (float frequency) const
    {
        return std::log (frequency / minFrequency) / std::log (maxFrequency / minFrequency) * float (width);
    }

    float yOfLevel (float level) const      { return (maxLevel - level) / (maxLevel - minLevel) * float (height); }

    juce::Point<float> getPosition (PlotPoint p) const    { return { xOfFrequency (p.frequency), yOfLevel (p.level) }; }

    /** A position outside the plot counts as its edge. */
    PlotPoint getPointAt (juce::Point<float> position) const
    {
        const float across = std::clamp (position.x / float (std::max (width, 1)), 0.0f, 1.0f);
        const float down = std::clamp (position.y / float (std::max (height, 1)), 0.0f, 1.0f);
        return { minFrequency * std::pow (maxFrequency / minFrequency, across), std::lerp (maxLevel, minLevel, down) };
    }

    /** A length of the design in whole pixels. */
    int pixels (float length) const         { return int ((length + 0.5f) * scale); }

    bool operator== (const PlotGeometry&) const = default;

    float minLevel = -180.0f, maxLevel = 20.0f, minFrequency = 4.0f, maxFrequency = 198000.0f;
    int width = 0, height = 0;
    float scale = 1.0f;
};

/** Stretches the frequency axis up to four times about the pointer. */
struct Magnifier
{
    float getFactor() const                 { return 1.0f + 3.0f * zoom; }
    float apply (float x) const             { return centreX + (x - centreX) * getFactor(); }

    bool operator== (const Magnifier&) const = default;

    float zoom = 0.0f;                      // 0 to 1
    float centreX = 0.0f;
};

} // namespace qelt::lumen
