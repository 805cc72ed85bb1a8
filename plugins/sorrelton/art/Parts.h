#pragma once

#include "Picture.h"

/** Things that stand on a panel. The light comes from above, a little from the left. */
namespace art
{

/** How much a slope faces the light, from -1 to 1. The direction is the one in which the surface falls off. */
inline float facing (Point direction)
{
    const float length = direction.getDistanceFromOrigin();
    return length > 0.0f ? -(direction.x * 0.28f + direction.y * 0.96f) / length : 0.0f;
}

/** A vector of this length at a clock hand's angle: 0 is up, positive is clockwise. */
inline Point pointing (float angle, float length)
{
    return { std::sin (angle) * length, -std::cos (angle) * length };
}

/** Where a knob's pointer stands, from 7 o'clock at 0 to 5 o'clock at 1. */
inline float knobAngle (float position)
{
    return (position - 0.5f) * juce::MathConstants<float>::pi * 1.5f;
}

/** A straight stroke with square ends. */
juce::Path straightLine (Point from, Point to, float thickness);

/** A smooth, hard surface of this colour: enamel, bakelite, glass. The slope is the way in which it falls, and how
    steeply; the shine is how much of the lamp it mirrors. */
Tone glossy (Tone colour, Point slope, float shine);

/** Brushed metal from its darkest at 0 to its brightest at 1. */
Tone satin (float light);

/** A strip of square frames, one below the other, in which a turned metal knob goes round. */
Picture makeKnobStrip (int frameSize, int numFrames, float radius);

/** A knob's surface at one point of its upright picture, whose centre is (0, 0). */
struct Surface
{
    float distance = 0;     // to its outline, negative inside
    Tone colour;
    Point slope;
    float shine = 0;
    bool isSpun = false;    // fine grooves all around gather the light in two beams through the middle
};

/** A vertical filmstrip of a knob of any shape that turns under a fixed light. A shadowStrength of 0 leaves the shadow
    out. */
Picture makeKnobStrip (juce::Point<int> frameSize, int numFrames, Point pixelsPerUnit, Point centre, float radius,
                       float shadowStrength, const std::function<Surface (Point)>&);

/** The slope of a surface whose height is known. */
template <typename Function>
Point getSlope (Function&& getHeight, Point p)
{
    constexpr float e = 0.05f;
    return { (getHeight (p.translated (-e, 0)) - getHeight (p.translated (e, 0))) / (2 * e),
             (getHeight (p.translated (0, -e)) - getHeight (p.translated (0, e))) / (2 * e) };
}

/** A round-headed screw with a slot at this angle. */
void drawScrew (Picture&, Point centre, float radius, float angle, Tone);

/** A slot milled into the panel. */
void drawSlot (Picture&, Area, Tone inside);

/** The maker's name with its leaf, as high as fits into the area. */
void drawMaker (Picture&, Area, Tone, const juce::Typeface::Ptr&);

} // namespace art
