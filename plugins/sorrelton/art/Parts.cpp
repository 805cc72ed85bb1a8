/*
 * Makes the parts that pictures are put together from: knob strips, screws, slots and the maker's
 * mark. Metal and shadows are painted point by point, from a point's distance to a shape and the
 * way it faces, and satin and glossy turn that light into colour. A knob strip holds its frames
 * one below the other. From frame to frame the knob's own shapes turn, while light and shadow keep
 * their direction.
 */
#include "Parts.h"

namespace art
{

juce::Path straightLine (Point from, Point to, float thickness)
{
    juce::Path path;
    path.addLineSegment ({ from, to }, thickness);
    return path;
}

/** Satin metal: bright parts mirror a warm lamp, dark ones a blue room. */
Tone satin (float light)
{
    // Each half of the range is stretched to a full mix: 0.25 is halfway from shade to middle,
    // 0.75 halfway from middle to bright. Light below 0 stays at shade.
    const Tone shade (0xff39414b), middle (0xffa9abad), bright (0xfffaf7f0);
    return light < 0.5f ? mix (shade, middle, juce::jmax (0.0f, light) * 2.0f)
                        : mix (middle, bright, light * 2.0f - 1.0f);
}

Tone glossy (Tone colour, Point slope, float shine)
{
    // The lamp hangs above the upper edge; the eye is straight over the panel.
    const float steepness = std::sqrt (1.0f + slope.x * slope.x + slope.y * slope.y);
    // slope points to where the surface falls away, so (slope, 1) divided by its length is the
    // normal. Here it is multiplied with the lamp's direction, and on the next line with the
    // direction halfway between lamp and eye, which peaks where the lamp is mirrored.
    const float light = (0.77f - 0.18f * slope.x - 0.61f * slope.y) / steepness;
    const float mirrored = (0.94f - 0.095f * slope.x - 0.325f * slope.y) / steepness;
    // A level surface has 0.77 of light, and 0.30 + 0.91 * 0.77 is about 1, so it keeps its
    // colour. The narrow ramp makes the highlight, the wide one a sheen around it.
    return colour * (0.30f + 0.91f * juce::jmax (0.0f, light))
         + shine * (0.8f * ramp (0.95f, 0.998f, mirrored) + 0.2f * ramp (0.7f, 0.95f, mirrored));
}

Picture makeKnobStrip (juce::Point<int> frame, int numFrames, Point pixelsPerUnit, Point centre, float radius,
                       float shadowStrength, const std::function<Surface (Point)>& getSurface)
{
    // The upright knob, in points close enough for a frame's.
    const float step = 0.2f / pixelsPerUnit.x, reach = radius * 1.5f;
    const int side = (int) (2.0f * reach / step);
    struct Spot
    {
        Surface surface;
        float away, close;    // how much of the light it takes from what lies far below it and just below
    };
    // getSurface is asked once per spot, five to a pixel across, and the frames look the turned
    // knob up in this table. A radius of 20 at one pixel per unit takes about 300 x 300 spots.
    std::vector<Spot> spots;
    spots.reserve ((size_t) (side * side));

    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
        {
            const auto s = getSurface ({ ((float) x + 0.5f) * step - reach, ((float) y + 0.5f) * step - reach });
            spots.push_back ({ s, shadow (s.distance + 1.0f, 5.0f), shadow (s.distance, 1.5f) });
        }

    Picture strip (frame.x, frame.y * numFrames, pixelsPerUnit);

    for (int i = 0; i < numFrames; ++i)
    {
        // The last frame has to reach 1, hence the divisor of one less than the count; numFrames
        // must be at least 2.
        const float angle = knobAngle ((float) i / (float) (numFrames - 1)), sine = std::sin (angle),
                    cosine = std::cos (angle);
        const Point middle = centre.translated (0.0f, (float) (i * frame.y) / pixelsPerUnit.y);

        // Turns a point back by the knob's angle to find its spot on the upright knob. Points
        // beyond the table take a spot at its border.
        const auto at = [&] (Point d) -> const Spot&
        {
            const auto toIndex = [&] (float v) { return juce::jlimit (0, side - 1, (int) ((v + reach) / step)); };
            return spots[(size_t) (toIndex (d.y * cosine - d.x * sine) * side
                                   + toIndex (d.x * cosine + d.y * sine))];
        };

        // Cut to the frame's own part of the strip, so that a wide shadow does not reach into its
        // neighbours.
        const auto area = Area (reach * 2.0f, reach * 2.0f)
                              .withCentre (middle)
                              .getIntersection (Area ((float) frame.x, (float) frame.y) / pixelsPerUnit
                                                + Point (0.0f, (float) (i * frame.y) / pixelsPerUnit.y));
        strip.paint (area, [&] (Point p)
        {
            const auto d = p - middle;

            // Spun metal is lit by where the point lies in the picture, so its beams stand still.
            // Other surfaces have their slope turned with the knob and catch the light anew in
            // each frame.
            if (const auto& s = at (d).surface; s.distance <= 0.0f && s.isSpun)
                return s.colour
                     * (0.62f + 0.75f * std::pow (juce::square (facing (d)), 3.0f) + 0.10f * juce::square (facing (d))
                        - 0.12f * facing (d) * d.getDistanceFromOrigin() / radius);
            else if (s.distance <= 0.0f)
                return glossy (s.colour,
                               { s.slope.x * cosine - s.slope.y * sine, s.slope.x * sine + s.slope.y * cosine },
                               s.shine);

            if (shadowStrength <= 0.0f)
                return Tone();

            // The offsets are taken off before the point is turned back, so the shadow falls down
            // and to the right at every angle.
            const float away = at (d - Point (2.0f, 7.0f)).away, close = at (d - Point (0.5f, 2.0f)).close;
            return Tone (0, 0, 0, shadowStrength * (1.0f - (1.0f - 0.6f * away) * (1.0f - 0.6f * close)));
        });
    }

    return strip;
}

void drawScrew (Picture& picture, Point centre, float radius, float angle, Tone tone)
{
    const auto along = pointing (angle, 1.0f);

    picture.paint (Area (radius * 4.0f, radius * 4.0f).withCentre (centre), [&] (Point p)
    {
        const auto d = p - centre;
        const float r = d.getDistanceFromOrigin() / radius;

        if (r > 1.0f)
            return Tone (
                0, 0, 0,
                0.45f
                    * shadow (toCircle (p, centre.translated (radius * 0.1f, radius * 0.35f), radius), radius * 0.3f));

        // across is the signed distance from the slot's middle line. For a level slot the product
        // below comes to 0.96 * d.y, so the lower wall is the brighter one, even with the screw
        // turned by half.
        const float across = d.x * along.y - d.y * along.x, slot = radius * 0.17f;

        if (std::abs (across) < slot)
            return tone * (0.22f + 0.25f * ramp (-slot, slot, across * (along.y * 0.28f - along.x * 0.96f)));

        return glossy (tone, d / radius * (r > 0.86f ? 1.3f : 0.45f), 0.25f);
    });
}

Picture makeKnobStrip (int size, int numFrames, float radius)
{
    const Point centre ((float) size * 0.5f, (float) size * 0.5f);
    const float rim = radius * 0.87f, face = radius * 0.82f;

    // What the light makes of the cap stays where it is while the knob turns.
    Picture cap (size, size);
    cap.paint (cap.getBounds(), [&] (Point p)
    {
        const auto d = p - centre;
        const float r = d.getDistanceFromOrigin(), light = facing (d);

        if (r > rim)
            return Tone();

        if (r > face)    // the chamfer
            return satin (0.58f + 0.46f * light);

        // Fine grooves all around gather the light in two beams through the middle.
        const float beams = light * light, out = ramp (0.0f, face, r);
        // Squaring makes the sides towards and away from the lamp equal, hence two beams; the
        // third power narrows them.
        return satin (0.50f + 0.28f * std::pow (beams, 3.0f) + 0.06f * beams - 0.05f * light * out - 0.05f * out);
    });

    Picture strip (size, size * numFrames);

    for (int frame = 0; frame < numFrames; ++frame)
    {
        const float angle = knobAngle ((float) frame / (float) (numFrames - 1));
        const Point middle = centre + Point (0.0f, (float) (frame * size));

        // The grip: flutes that catch the light as they come round.
        constexpr float flutes = 54.0f;
        strip.paint (Area (radius * 2.0f + 2.0f, radius * 2.0f + 2.0f).withCentre (middle), [&] (Point p)
        {
            const auto d = p - middle;
            const float r = d.getDistanceFromOrigin();

            // The grip begins one unit inside the rim, where the cap drawn later covers it, so no
            // gap shows between them.
            if (r < rim - 1.0f || r > radius)
                return Tone();

            // The number of flutes must be whole for the wave to close where atan2 jumps from pi
            // to -pi. The same wave moves the outer edge in by up to 1.6 units.
            const float turned = (std::atan2 (d.x, -d.y) - angle) * flutes, wave = std::cos (turned);

            if (r > radius - 0.8f + 0.8f * wave)
                return Tone();

            const float light = facing (d), side = d.x / r * std::sin (turned);
            return Tone (0xff1c2026)
                 * (1.0f + 0.45f * light + (0.55f + 0.25f * light) * wave + 0.25f * side
                    - 0.5f * (1.0f - ramp (rim, rim + 3.0f, r)));
        });

        strip.draw (cap, 0, frame * size);

        // The pointer is milled into the cap, and its lower edge catches the light.
        const auto pointer = [&] (float from, float to, float width, Point offset)
        {
            juce::Path path, outline;
            path.startNewSubPath (middle + pointing (angle, from) + offset);
            path.lineTo (middle + pointing (angle, to) + offset);
            juce::PathStrokeType (width, juce::PathStrokeType::curved, juce::PathStrokeType::rounded)
                .createStrokedPath (outline, path);
            return outline;
        };

        const float width = radius * 0.075f;
        // The light copy goes first and the dark pointer covers all but a thin edge of it. The
        // offset is not turned, so that edge stays below at every angle.
        strip.fill (pointer (face * 0.42f, face * 0.90f, width, { 0.3f, 1.2f }), Tone (0xffffffff).withAlpha (0.5f));
        strip.fill (pointer (face * 0.42f, face * 0.90f, width, {}), Tone (0xff171b20));
    }

    return strip;
}

void drawSlot (Picture& picture, Area slot, Tone tone)
{
    const float radius = juce::jmin (slot.getWidth(), slot.getHeight()) * 0.5f;

    picture.paint (slot.expanded (4.0f), [&] (Point p)
    {
        const float d = toBox (p, slot, radius), e = 0.5f;
        // Differences of the distance across one unit give the direction away from the slot. The
        // sign is turned for the light, because the slot's walls face inwards.
        const Point slope (toBox (p.translated (e, 0), slot, radius) - toBox (p.translated (-e, 0), slot, radius),
                           toBox (p.translated (0, e), slot, radius) - toBox (p.translated (0, -e), slot, radius));
        const float light = -facing (slope);

        if (d > 0.0f)    // the broken edge
            return Tone (light > 0.0f ? 0xffffffff : 0xff000000)
                .withAlpha ((light > 0.0f ? 0.28f : 0.35f) * std::abs (light) * (1.0f - ramp (0.0f, 1.8f, d)));

        // The upper wall shades the ground.
        return tone * (1.0f - 0.55f * (1.0f - ramp (0.0f, radius, -d)) * (light < 0.0f ? 1.0f : 0.4f));
    });
}

void drawMaker (Picture& picture, Area area, Tone tone, const juce::Typeface::Ptr& typeface)
{
    // Three heart-shaped leaves.
    const float size = area.getHeight() * 0.5f;
    const Point middle (area.getX() + size * 0.95f, area.getCentreY() + size * 0.16f);

    for (int leaf = 0; leaf < 3; ++leaf)
    {
        juce::Path heart;
        heart.startNewSubPath (0.0f, -0.06f);
        heart.cubicTo (-0.20f, -0.30f, -0.52f, -0.42f, -0.52f, -0.70f);
        heart.cubicTo (-0.52f, -0.98f, -0.16f, -1.06f, 0.0f, -0.80f);
        heart.cubicTo (0.16f, -1.06f, 0.52f, -0.98f, 0.52f, -0.70f);
        heart.cubicTo (0.52f, -0.42f, 0.20f, -0.30f, 0.0f, -0.06f);
        heart.closeSubPath();
        // The heart's tip lies near the origin, so thirds of a turn set the leaves around one
        // middle. The move must come after the turn.
        heart.applyTransform (juce::AffineTransform::rotation ((float) leaf * juce::MathConstants<float>::twoPi / 3.0f)
                                  .scaled (size * 0.95f)
                                  .translated (middle.x, middle.y));
        picture.fill (heart, tone);
    }

    auto name = Lettering { typeface, 100.0f, 0.01f } ("Sorrelton", {}, juce::Justification::left);
    const auto place = area.withTrimmedLeft (size * 2.6f);
    // This sets the final size, so the 100 above is only a size to lay the name out at; its
    // proportions are kept.
    name.applyTransform (name.getTransformToScaleToFit (place, true, juce::Justification::centredLeft));
    picture.fill (name, tone);
}

} // namespace art
