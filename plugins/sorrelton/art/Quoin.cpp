#include "Parts.h"

#include "quoin/dsp/MeterLaw.h"

// A small box for the feet or the desk: deep green enamel, cream pointers, amber lamps, and one black pane with all that
// is to be read. Positions are pixels of the editor.

using namespace art;

namespace
{
    const Tone green (0xff0b5a50), cream (0xffe9e0c4), black (0xff15171a), amber (0xffffa03a);

    /** The editor shows the pictures at half their size. */
    const Point unit (2.0f, 2.0f);
    constexpr float width = 396.0f, height = 478.0f;

    const Area meter (46, 66, 307, 50), bypassArea (46, 66, 307, 58), pane (32, 46, 332, 104);
    const Point knobs[] = { { 122.5f, 270.0f }, { 277.5f, 270.0f } };
    const float lamps[] = { 81.0f, 157.0f, 234.0f, 309.0f };
    constexpr float lampLine = 430.0f;

    struct Letters
    {
        juce::Typeface::Ptr din = loadTypeface (DIN), semibold = loadTypeface (INTER "/Inter-SemiBold.otf");
        Lettering title { din, 18.0f, 0.06f }, small { din, 13.5f, 0.05f }, scale { din, 12.5f, 0.02f }, name { din, 31.0f, 0.02f };
    };

    juce::Path line (Point from, Point to, float thickness)
    {
        juce::Path path;
        path.addLineSegment ({ from, to }, thickness);
        return path;
    }

    //==============================================================================
    /** A lamp in its ring, unlit. The lit one is laid over it. */
    void drawLamp (Picture& picture, Point centre, float radius, bool lit)
    {
        picture.paint (Area (radius * 5.0f, radius * 5.0f).withCentre (centre), [&] (Point p)
        {
            const auto d = p - centre;
            const float r = d.getDistanceFromOrigin() / radius;

            if (r < 1.0f)
                return lit ? mix (Tone (0xfffff3d0), amber, ramp (0.0f, 0.9f, r)) : glossy (Tone (0xff4a2c12), d / radius * 0.9f, 0.35f);

            if (r < 1.15f)
                return Tone (0xff0a0a0a);

            if (r < 1.5f)
                return lit ? mix (satin (0.45f + 0.35f * facing (d)), amber, 0.35f) : satin (0.45f + 0.35f * facing (d));

            const float glow = lit ? 0.5f * std::exp (-(r - 1.5f) / 0.45f) * (1.0f - ramp (1.9f, 2.45f, r)) : 0.0f;
            return lit ? amber.withAlpha (glow) : Tone (0, 0, 0, 0.5f * shadow (toCircle (p, centre.translated (0.5f, 1.5f), radius * 1.5f), radius * 0.4f));
        });
    }

    Picture drawPanel (const Letters& letters)
    {
        Picture panel (792, 956, unit);
        const Area box (0, 0, width, height);

        panel.paint (box, [&] (Point p)
        {
            if (toBox (p, meter.reduced (-1.0f), 1.0f) < 0.0f)
                return Tone();      // the meter's window stays open

            const auto getHeight = [&] (Point q) { return 4.0f * std::sqrt (juce::jlimit (0.0f, 1.0f, -toBox (q, box, 4.0f) / 5.0f)); };
            const float light = std::exp (-(juce::square ((p.x - 120.0f) / 250.0f) + juce::square ((p.y - 20.0f) / 300.0f)));
            return glossy (green * (0.72f + 0.50f * light), getSlope (getHeight, p), 0.3f);
        });

        // The corners are built of stones, long and short by turns: their joints are cut into the metal.
        for (const float side : { 0.0f, 1.0f })
        {
            constexpr float stone = 39.0f, top = 165.0f;
            juce::Path joints, cut;

            for (int row = 0; row < 9; ++row)
            {
                const float length = row % 2 == 0 ? 30.0f : 18.0f, y = top + (float) row * stone;
                joints.startNewSubPath (0.0f, y);
                joints.lineTo (30.0f, y);
                joints.startNewSubPath (length, y);
                joints.lineTo (length, y + stone);
            }

            juce::PathStrokeType (1.0f).createStrokedPath (cut, joints);
            cut.applyTransform (side > 0.0f ? juce::AffineTransform::scale (-1.0f, 1.0f).translated (width, 0.0f) : juce::AffineTransform());
            panel.fill (cut, Tone (0, 0, 0, 0.45f));
            cut.applyTransform (juce::AffineTransform::translation (0.3f, 1.0f));
            panel.fill (cut, Tone (0.7f, 1.0f, 0.9f, 0.14f));
        }

        // The pane.
        panel.paint (pane.expanded (3.0f), [&] (Point p)
        {
            const float d = toBox (p, pane, 8.0f);

            if (d > 0.0f || toBox (p, meter, 0.0f) < 0.0f)
                return d > 0.0f ? Tone (1, 1, 1, 0.25f * ramp (pane.getBottom() - 8.0f, pane.getBottom(), p.y) * (1.0f - ramp (0.0f, 1.5f, d))) : Tone();     // the cut's lower edge

            // What the bypass darkens below the meter is black anyway.
            return toBox (p, bypassArea, 0.0f) < 0.0f ? Tone (0xff040405) : mix (black * 1.25f, black * 0.85f, ramp (pane.getY(), pane.getBottom(), p.y));
        });

        // Glass over the meter: dark at its upper edge, and with the warmth of the lamp behind.
        panel.paint (meter, [] (Point p)
        {
            const float edge = -toBox (p, meter, 0.0f), top = p.y - meter.getY();
            const float shade = juce::jmax (0.75f * std::exp (-top / 5.0f), 0.45f * std::exp (-edge / 4.0f));
            return mix (Tone (1.0f, 0.75f, 0.4f, 0.28f), Tone (0, 0, 0, 0.78f), juce::jlimit (0.0f, 1.0f, shade));
        });

        panel.fill (letters.small ("MIX", { 74.0f, 135.5f }, juce::Justification::right), cream.withAlpha (0.75f));
        panel.fill (letters.small ("OUT", { 276.0f, 137.0f }, juce::Justification::right), cream.withAlpha (0.75f));
        panel.fill (letters.small ("GR", { 329.0f, 137.0f }, juce::Justification::right), cream.withAlpha (0.75f));
        drawLamp (panel, { 287.0f, 132.0f }, 4.95f, false);
        drawLamp (panel, { 340.0f, 132.0f }, 4.95f, false);

        
        // The mark: the stones at the corner of a house, long and short by turns.
        for (int stone = 0; stone < 3; ++stone)
        {
            juce::Path path;
            path.addRectangle (32.0f, 14.0f + 7.0f * (float) stone, stone == 1 ? 9.0f : 15.0f, 6.0f);
            panel.fill (path, stone == 1 ? amber : cream);
        }

        panel.fill (letters.name ("quoin", { 54.0f, 34.0f }, juce::Justification::left), cream);
        drawMaker (panel, Area (80.0f, 16.0f).withPosition (286.0f, 18.0f), cream.withAlpha (0.85f), letters.semibold);

        for (int k = 0; k < 2; ++k)
        {
            panel.fill (letters.title (k == 0 ? "INPUT" : "OUTPUT", { knobs[k].x, 178.0f }), cream);

            for (int i = 0; i <= 20; ++i)
            {
                const bool main = i % 5 == 0;
                const float angle = knobAngle ((float) i / 20.0f);
                panel.fill (line (knobs[k] + pointing (angle, 60.0f), knobs[k] + pointing (angle, main ? 67.0f : 64.0f), main ? 1.6f : 1.0f), cream.withAlpha (main ? 0.95f : 0.6f));

                if (i % 10 == 0)
                {
                    const int value = i * 2 - 20;
                    const auto text = (value > 0 ? "+" : "") + juce::String (value);
                    const auto at = knobs[k] + pointing (angle, i == 10 ? 75.0f : 79.0f);
                    panel.fill (letters.scale (text, { at.x, at.y + 4.5f }), cream);
                }
            }
        }

        const char* const names[] = { "DEEP", "RELAXED", "DUAL MONO", "NEGATIVE" };

        for (int i = 0; i < 4; ++i)
        {
            panel.fill (letters.small (names[i], { lamps[i], 408.0f }), cream);
            drawLamp (panel, { lamps[i], lampLine }, 6.3f, false);
        }

        return panel;
    }

    //==============================================================================
    /** The marker's middle for a position of the meter. */
    float toX (double position)     { return 35.0f + 325.0f * (float) position + 9.0f; }

    Picture drawMeter (const Letters& letters)
    {
        Picture face (792, 956, unit);
        face.paint (meter.expanded (2.0f), [] (Point p)
        {
            const float light = std::exp (-juce::square ((p.x - 200.0f) / 190.0f)) * (0.75f + 0.25f * ramp (meter.getY(), meter.getBottom(), p.y));
            return mix (Tone (0xffd9a860), Tone (0xfffff4d2), light);
        });

        const Tone print (0xff2b241c), warning (0xffc0341c);

        const auto drawRow = [&] (float rule, float direction, const char* name, auto&& toPosition, std::initializer_list<int> numbered, std::initializer_list<int> between, const char* sign)
        {
            for (const int value : between)
                face.fill (line ({ toX (toPosition (value)), rule }, { toX (toPosition (value)), rule + direction * 4.0f }, 0.9f), print);

            for (const int value : numbered)
            {
                const float x = toX (toPosition (value));
                face.fill (line ({ x, rule }, { x, rule + direction * 6.0f }, 1.4f), print);
                face.fill (letters.scale ((value != 0 ? sign : "") + juce::String (value), { x, direction > 0.0f ? rule + 17.0f : rule - 8.0f }), print);
            }

            face.fill (letters.scale (name, { direction > 0.0f ? 57.0f : 285.0f, direction > 0.0f ? rule + 17.0f : rule - 8.0f }), warning);
        };

        drawRow (89.5f, -1.0f, "GR", quoin::toMarkerPositionOfReduction, { 0, 1, 2, 3, 5, 7, 10, 20 }, { 4, 6, 8, 9, 12, 15 }, "");
        drawRow (92.5f, 1.0f, "VU", [] (int v) { return quoin::toMarkerPositionOfLevel (-v); }, { 0, 1, 2, 3, 5, 7, 10, 20 }, { 4, 6, 8, 9, 12, 15 }, "");
        return face;
    }

    Picture drawMarker()
    {
        Picture marker (38, 130, unit);
        marker.paint (marker.getBounds(), [] (Point p)
        {
            const float d = std::abs (p.x - 9.5f);
            return d < 1.0f ? Tone (0xffd0301a) : Tone (0.2f, 0.1f, 0.02f, 0.45f * std::exp (-juce::square ((p.x - 11.5f) / 2.2f)));
        });
        return marker;
    }

    //==============================================================================
    /** A round body with a long beak that points, and a blade along both to hold it by. */
    Surface getKnobSurface (Point p)
    {
        const auto getDistance = [] (Point q)
        {
            const float along = juce::jlimit (0.0f, 1.0f, (-q.y - 3.0f) / 48.0f), behind = juce::jlimit (0.0f, 1.0f, (q.y - 3.0f) / 23.0f);
            const float body = toCircle (q, {}, 24.0f), beak = toCircle (q, { 0.0f, -3.0f - 48.0f * along }, 23.5f - 19.7f * along),
                        tail = toCircle (q, { 0.0f, 3.0f + 23.0f * behind }, 23.0f - 17.0f * behind);
            const auto join = [] (float a, float b) { const float h = juce::jmax (3.0f - std::abs (a - b), 0.0f); return juce::jmin (a, b) - h * h / 12.0f; };
            return join (join (body, beak), tail);
        };

        const auto getHeight = [&] (Point q)
        {
            const float inwards = -getDistance (q), blade = 6.5f - 4.0f * ramp (0.0f, 52.0f, -q.y) - 3.5f * ramp (0.0f, 32.0f, q.y);
            return 4.0f * std::sqrt (1.0f - juce::square (1.0f - juce::jlimit (0.0f, 1.0f, inwards / 4.5f)))
                 + 11.0f * (1.0f - ramp (blade - 1.0f, blade + 8.5f, std::abs (q.x))) * ramp (0.0f, 6.0f, inwards);
        };

        Surface surface { getDistance (p), cream * 0.97f, {}, 0.2f };

        if (surface.distance <= 0.0f)
            surface.slope = getSlope (getHeight, p) * 0.55f;

        if (std::abs (p.x) < 1.2f && p.y < -18.0f && p.y > -52.0f)
            surface.colour = black, surface.shine = 0.0f;

        return surface;
    }
}

void drawPictures (const juce::File& folder)
{
    const auto save = [&] (const char* name, const Picture& picture, bool dither = false) { picture.save (folder.getChildFile (name), dither); };
    const Letters letters;

    save ("BG.png", drawPanel (letters), true);
    save ("VUbg.png", drawMeter (letters), true);
    save ("VUindicator.png", drawMarker());

    Picture lamp (50, 50, { 50.0f / 28.0f, 50.0f / 28.0f });
    drawLamp (lamp, { 14.0f, 14.0f }, 6.3f, true);
    save ("LEDorange.png", lamp);

    save ("ChickenheadCreme.png", makeKnobStrip ({ 306, 372 }, 144, unit, { 76.5f, 85.0f }, 56.0f, 0.9f, getKnobSurface));
}
