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

/** An angle in which a hand points: 0 is up, positive is clockwise. */
inline Point pointing (float angle, float length)       { return { std::sin (angle) * length, -std::cos (angle) * length }; }

/** Where a knob's pointer stands, from 7 o'clock at 0 to 5 o'clock at 1. */
inline float knobAngle (float position)                 { return (position - 0.5f) * juce::MathConstants<float>::pi * 1.5f; }

/** Brushed metal from its darkest at 0 to its brightest at 1. */
Tone satin (float light);

/** A strip of square frames, one below the other, in which a turned metal knob goes round. */
Picture makeKnobStrip (int frameSize, int numFrames, float radius);

/** A slot milled into the panel. */
void drawSlot (Picture&, Area, Tone inside);

/** The maker's name with its leaf, as high as fits into the area. */
void drawMaker (Picture&, Area, Tone, const juce::Typeface::Ptr&);

} // namespace art
