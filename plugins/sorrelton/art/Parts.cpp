#include "Parts.h"

namespace art
{

Picture makeKnobStrip (int size, int numFrames, const KnobLook& look)
{
    const Point centre ((float) size * 0.5f, (float) size * 0.5f);
    const float edge = look.radius, rim = edge * 0.86f, face = edge * 0.80f;

    // What the light makes of the knob stays where it is while the knob turns.
    Picture still (size, size);
    still.paint (still.getBounds(), [&] (Point p)
    {
        const auto d = p - centre;
        const float r = d.getDistanceFromOrigin(), light = facing (d);

        if (r > rim)
            return Tone();

        // The chamfer between skirt and face.
        if (r > face)
            return look.face * (0.72f + 0.55f * light);

        // Fine grooves all around gather the light in two beams through the middle.
        const float beam = std::pow (std::abs (light), 5.0f), side = std::pow (1.0f - std::abs (light), 3.0f);
        const float dish = 0.05f * (r / face) * light;
        return look.face * (0.80f + 0.30f * beam * (0.35f + 0.65f * r / face) - 0.10f * side - dish);
    });

    Picture strip (size, size * numFrames);

    for (int frame = 0; frame < numFrames; ++frame)
    {
        const float angle = knobAngle ((float) frame / (float) (numFrames - 1));
        const Point middle = centre + Point (0.0f, (float) (frame * size));

        // The grip: flutes that catch the light as they come round.
        constexpr int flutes = 48;
        strip.paint (Area (edge * 2.0f + 2.0f, edge * 2.0f + 2.0f).withCentre (middle), [&] (Point p)
        {
            const auto d = p - middle;
            const float r = d.getDistanceFromOrigin();

            if (r < rim - 1.0f || r > edge)
                return Tone();

            const float around = std::atan2 (d.x, -d.y), wave = std::sin ((around - angle) * flutes);

            if (r > edge - 1.2f + 1.2f * wave)
                return Tone();

            const float turned = around + 0.9f * std::cos ((around - angle) * flutes);
            const float light = facing (pointing (turned, 1.0f)), depth = ramp (rim, edge, r);
            return look.skirt * (0.75f + 0.55f * light + 0.35f * depth * facing (d));
        });

        strip.draw (still, 0, frame * size);

        const auto line = [&] (float from, float to, float width)
        {
            juce::Path path;
            path.startNewSubPath (middle + pointing (angle, from));
            path.lineTo (middle + pointing (angle, to));
            juce::Path outline;
            juce::PathStrokeType (width, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (outline, path);
            return outline;
        };

        auto lower = line (face * 0.48f, face * 0.88f, edge * 0.085f);
        lower.applyTransform (juce::AffineTransform::translation (0.3f, 1.0f));
        strip.fill (lower, Tone (0xffffffff).withAlpha (0.35f));
        strip.fill (line (face * 0.48f, face * 0.88f, edge * 0.085f), look.pointer);
    }

    return strip;
}

void drawSlot (Picture& picture, Area slot, Tone tone)
{
    const float radius = juce::jmin (slot.getWidth(), slot.getHeight()) * 0.5f;

    picture.paint (slot.expanded (4.0f), [&] (Point p)
    {
        const float d = toBox (p, slot, radius), e = 0.5f;
        const Point slope (toBox (p.translated (e, 0), slot, radius) - toBox (p.translated (-e, 0), slot, radius),
                           toBox (p.translated (0, e), slot, radius) - toBox (p.translated (0, -e), slot, radius));
        const float light = -facing (slope);

        if (d > 0.0f)   // the broken edge
            return Tone (light > 0.0f ? 0xffffffff : 0xff000000).withAlpha ((light > 0.0f ? 0.28f : 0.35f) * std::abs (light) * (1.0f - ramp (0.0f, 1.8f, d)));

        // The upper wall shades the ground.
        return tone * (1.0f - 0.55f * (1.0f - ramp (0.0f, radius, -d)) * (light < 0.0f ? 1.0f : 0.4f));
    });
}

void drawMaker (Picture& picture, Area area, Tone tone, const juce::Typeface::Ptr& typeface)
{
    // Three heart-shaped leaves.
    const float size = area.getHeight() * 0.5f;
    const Point middle (area.getX() + size, area.getCentreY() + size * 0.08f);

    for (int leaf = 0; leaf < 3; ++leaf)
    {
        juce::Path heart;
        heart.startNewSubPath (0.0f, -0.06f);
        heart.cubicTo (-0.20f, -0.30f, -0.52f, -0.42f, -0.52f, -0.70f);
        heart.cubicTo (-0.52f, -0.98f, -0.16f, -1.06f, 0.0f, -0.80f);
        heart.cubicTo (0.16f, -1.06f, 0.52f, -0.98f, 0.52f, -0.70f);
        heart.cubicTo (0.52f, -0.42f, 0.20f, -0.30f, 0.0f, -0.06f);
        heart.closeSubPath();
        heart.applyTransform (juce::AffineTransform::rotation ((float) leaf * juce::MathConstants<float>::twoPi / 3.0f)
                                  .scaled (size * 0.95f).translated (middle.x, middle.y));
        picture.fill (heart, tone);
    }

    const Lettering letters { typeface, area.getHeight() * 0.62f, 0.02f };
    picture.fill (letters ("Sorrelton", { area.getX() + size * 2.3f, area.getCentreY() + area.getHeight() * 0.22f }, juce::Justification::left), tone);
}

} // namespace art
