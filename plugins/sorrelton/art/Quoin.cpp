#include "Parts.h"

#include "quoin/dsp/MeterLaw.h"

// A small box for the feet or the desk: deep green enamel, cream pointers, amber keys, and one black pane with all
// that is to be read. Positions are pixels of the editor.

using namespace art;

namespace
{

const Tone green (0xff0b5a50), cream (0xffe9e0c4), black (0xff15171a), amber (0xffffa03a);

/** The editor shows the pictures at half their size. */
const Point unit (2.0f, 2.0f);
constexpr float width = 396.0f, height = 478.0f;

const Area meter (46, 66, 307, 50), mixBox (79, 121, 42, 19), pane (33, 46, 333, 103);
const Point knobs[] = { { 122.5f, 270.0f }, { 277.5f, 270.0f } };
const float keys[] = { 81.0f, 157.0f, 234.0f, 309.0f };
constexpr float keyLine = 430.0f;

struct Letters
{
    juce::Typeface::Ptr din = loadTypeface (DIN), semibold = loadTypeface (INTER "/Inter-SemiBold.otf");
    Lettering title { din, 17.0f, 0.10f }, small { din, 12.5f, 0.05f }, scale { din, 12.5f, 0.02f },
        name { din, 25.0f, 0.14f };
};

//==============================================================================
/** A push key in its recess, 28 pixels square at a scale of 1. The panel has the unlit key; the editor lays the lit
    one, which is pressed in, over it. */
void drawKey (Picture& picture, Point centre, float scale, bool lit)
{
    const auto recess = Area (26.0f, 26.0f).withCentre ({});
    const auto cap = lit ? recess.reduced (2.0f) : recess.reduced (1.5f).withTrimmedBottom (2.5f);
    const auto window = Area (11.0f, 3.0f).withCentre ({ 0.0f, lit ? -4.0f : -5.5f });

    const auto getHeight = [&] (Point q)
    {
        return 1.6f * ramp (0.0f, 2.0f, -toBox (q, cap, 3.0f)) + 0.006f * q.y * q.y;
    };

    picture.paint (Area (28.0f * scale, 28.0f * scale).withCentre (centre), [&] (Point at)
    {
        const auto p = (at - centre) / scale;

        if (const float d = toBox (p, recess, 4.5f); d > 0.0f)    // the recess's lower edge catches the light
            return Tone (1, 1, 1, p.y > 10.0f && d < 0.8f && ! lit ? 0.22f : 0.0f);

        if (toBox (p, window, 1.5f) < 0.0f)
            return lit ? Tone (0xfffffbe8) : Tone (0xff4a3418);

        if (toBox (p, cap, 3.0f) < 0.0f)
            return glossy (lit ? mix (Tone (0xffffd489), amber * 0.95f, ramp (0.0f, 15.0f, p.getDistanceFromOrigin()))
                               : cream * 0.86f,
                           getSlope (getHeight, p) * 0.6f, 0.08f);

        const bool isFront = ! lit && toBox (p, recess.reduced (1.5f), 3.0f) < 0.0f;
        return isFront ? cream * 0.42f : Tone (0xff070b0b);
    });
}

void drawCase (Picture& panel)
{
    const Area box (0, 0, width, height);
    const auto getHeight = [&] (Point q)
    {
        return 4.0f * std::sqrt (juce::jlimit (0.0f, 1.0f, -toBox (q, box, 4.0f) / 5.0f));
    };

    panel.paint (box, [&] (Point p)
    {
        if (toBox (p, meter.expanded (1.0f), 1.0f) < 0.0f)
            return Tone();    // the meter's window stays open

        const float light
            = std::exp (-(juce::square ((p.x - 120.0f) / 250.0f) + juce::square ((p.y - 20.0f) / 300.0f)));
        return glossy (green * (0.72f + 0.50f * light), getSlope (getHeight, p), 0.3f);
    });

    // The corners are built of stones, long and short by turns, that stand out a little.
    for (int row = 0; row < 8; ++row)
    {
        const float length = row % 2 == 0 ? 33.0f : 21.0f, y = 160.0f + 38.0f * (float) row;

        for (const Area stone :
             { Area (-4.0f, y, length + 4.0f, 36.0f), Area (width - length + 3.0f, y, length + 1.0f, 36.0f) })
            panel.paint (stone.expanded (4.0f), [&] (Point p)
            {
                const auto getDepth = [&] (Point q) { return -toBox (q, stone, 2.0f); };

                if (getDepth (p) < 0.0f)
                    return Tone (0, 0, 0, 0.35f * shadow (toBox (p, stone.translated (0.4f, 1.2f), 2.0f), 1.2f));

                const float edge = facing (getSlope (getDepth, p)) * (1.0f - ramp (0.5f, 1.8f, getDepth (p)));
                return edge < 0.0f ? Tone (0, 0, 0, -0.2f * edge) : Tone (0.6f, 1.0f, 0.9f, 0.035f + 0.22f * edge);
            });
    }
}

void drawNames (Picture& panel, const Letters& letters)
{
    // The mark: three courses of a wall, and the stones at its corner.
    for (int course = 0; course < 3; ++course)
    {
        const float length = course == 1 ? 7.0f : 13.0f, y = 19.5f + 6.5f * (float) course, x = pane.getX() + 2.0f;
        panel.fill (straightLine ({ x, y }, { x + length, y }, 5.0f), amber);
        panel.fill (straightLine ({ x + length + 1.5f, y }, { x + 21.5f, y }, 5.0f), cream);
    }

    panel.fill (letters.name ("QUOIN", { 66.0f, 35.0f }, juce::Justification::left), cream);
    drawMaker (panel, { 284.0f, 18.0f, 80.0f, 16.0f }, cream.withAlpha (0.85f), letters.semibold);
}

void drawPane (Picture& panel, const Letters& letters)
{
    panel.paint (pane.expanded (3.0f), [] (Point p)
    {
        if (const float d = toBox (p, pane, 8.0f); d > 0.0f)    // the cut's lower edge
            return Tone (1, 1, 1,
                         0.25f * ramp (pane.getBottom() - 8.0f, pane.getBottom(), p.y) * (1.0f - ramp (0.0f, 1.5f, d)));

        // Below the meter it is so black that the veil of the bypass, which reaches further, doesn't show.
        return toBox (p, meter, 0.0f) < 0.0f
                 ? Tone()
                 : mix (black * 1.5f, black * 0.25f, ramp (pane.getY() - 20.0f, 112.0f, p.y));
    });

    // Glass over the meter: dark at its upper edge, and with the warmth of the lamp behind.
    panel.paint (meter, [] (Point p)
    {
        const float edge = -toBox (p, meter, 0.0f), top = p.y - meter.getY();
        const float shade = juce::jmax (0.75f * std::exp (-top / 3.5f), 0.45f * std::exp (-edge / 3.0f));
        return mix (Tone (1.0f, 0.75f, 0.4f, 0.28f), Tone (0, 0, 0, 0.78f), juce::jlimit (0.0f, 1.0f, shade));
    });

    const auto caption = cream.withAlpha (0.75f);
    panel.fill (Lettering { letters.din, 11.5f, 0.22f } ("COMPRESSOR", { meter.getX() + 1.0f, 61.0f },
                                                        juce::Justification::left),
                Tone (0xff9d9051));
    panel.fill (letters.small ("MIX", { meter.getX() + 1.0f, 136.0f }, juce::Justification::left), caption);
    panel.paint (mixBox, [] (Point p) { return toBox (p, mixBox, 9.5f) < 0.0f ? Tone (0xff353a40) : Tone(); });

    for (const auto& [name, x] : { std::pair { "OUT", 287.0f }, { "GR", 340.0f } })
    {
        panel.fill (letters.small (name, { x - 14.0f, 136.0f }, juce::Justification::right), caption);
        drawKey (panel, { x, 132.0f }, 22.0f / 28.0f, false);
    }
}

/** A dark plate sunk into the case, with the scale around it. */
void drawKnobPlate (Picture& panel, const Letters& letters, Point centre)
{
    constexpr float radius = 56.0f;
    drawSlot (panel, Area (2.0f * radius, 2.0f * radius).withCentre (centre), black);
    panel.paint (Area (2.0f * radius, 2.0f * radius).withCentre (centre), [&] (Point p)
    {
        const auto d = p - centre;
        const float r = d.getDistanceFromOrigin(), beams = std::pow (juce::square (facing (d)), 2.0f);
        return r > radius - 1.5f
                 ? Tone()
                 : Tone (0xff0c2a27) * (0.85f + 0.55f * beams - 0.5f * ramp (radius - 8.0f, radius, r) * facing (d));
    });

    for (int value = -20; value <= 20; value += 2)
    {
        const bool main = value % 10 == 0;
        const float angle = knobAngle ((float) (value + 20) / 40.0f);
        panel.fill (straightLine (centre + pointing (angle, 60.0f), centre + pointing (angle, main ? 68.0f : 64.5f),
                                  main ? 1.8f : 1.3f),
                    cream.withAlpha (main ? 1.0f : 0.7f));

        if (value % 20 == 0)
            panel.fill (letters.scale ((value > 0 ? "+" : "") + juce::String (value),
                                       centre + pointing (angle, value == 0 ? 76.0f : 80.0f) + Point (0.0f, 4.5f)),
                        cream);
    }
}

Picture drawPanel (const Letters& letters)
{
    Picture panel (792, 956, unit);
    drawCase (panel);
    drawNames (panel, letters);
    drawPane (panel, letters);

    for (int i = 0; i < 2; ++i)
    {
        panel.fill (letters.title (i == 0 ? "INPUT" : "OUTPUT", { knobs[i].x, 178.0f }), cream);
        drawKnobPlate (panel, letters, knobs[i]);
    }

    // A groove parts the switches from the knobs.
    panel.fill (straightLine ({ 46.0f, 382.5f }, { 353.0f, 382.5f }, 1.0f), Tone (0, 0, 0, 0.35f));
    panel.fill (straightLine ({ 46.0f, 383.5f }, { 353.0f, 383.5f }, 1.0f), Tone (0.6f, 1.0f, 0.9f, 0.14f));
    const char* const names[] = { "DEEP", "RELAXED", "DUAL MONO", "NEGATIVE" };

    for (int i = 0; i < 4; ++i)
    {
        panel.fill (letters.small (names[i], { keys[i], 410.0f }), cream);
        drawKey (panel, { keys[i], keyLine }, 1.0f, false);
    }

    return panel;
}

//==============================================================================
/** The marker's middle for a position of the meter. */
float toX (double position)
{
    return 35.0f + 325.0f * (float) position + 9.0f;
}

/** The meter has one face for each thing that it can show, so that the marker never stands at a wrong number. */
Picture drawMeter (const Letters& letters, const char* name, double (*toPosition) (double decibels))
{
    Picture face (792, 956, unit);
    face.paint (meter.expanded (2.0f), [] (Point p)
    {
        const float light = std::exp (-juce::square ((p.x - 200.0f) / 190.0f))
                          * (0.75f + 0.25f * ramp (meter.getY(), meter.getBottom(), p.y));
        return mix (Tone (0xffd9a860), Tone (0xfffff4d2), light);
    });

    const Tone print (0xff16110b), legend (0xff9c1c08);

    constexpr float rule = 97.5f;
    face.fill (straightLine ({ toX (toPosition (20)), rule }, { toX (toPosition (0)), rule }, 1.0f), print);

    for (const int decibels : { 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 15, 20 })
    {
        const float x = std::floor (toX (toPosition (decibels))) + 0.5f;
        const bool main = decibels == 15 ? x > toX (toPosition (20)) + 20.0f    // if there is room for its number
                                         : decibels <= 3 || decibels == 7 || decibels % 5 == 0;
        face.fill (straightLine ({ x, rule + 0.5f }, { x, rule - (main ? 7.5f : 4.5f) }, 1.0f), print);

        if (main)
            face.fill (letters.scale (juce::String (decibels), { x, 86.0f }), print);
    }

    // In the middle, clear of the marker's resting places at the ends.
    const float middle = (toX (toPosition (20)) + toX (toPosition (0))) * 0.5f;
    face.fill (Lettering { letters.din, 10.5f, 0.12f } (name, { middle, 111.0f }), legend);
    return face;
}

Picture drawMarker()
{
    Picture marker (38, 130, unit);
    marker.paint (marker.getBounds(), [] (Point p)
    {
        // A pointer that rises from the lower edge and ends below the numbers.
        const auto toPointer = [] (Point q)
        {
            return juce::jmax (std::abs (q.x - 9.5f) - 0.45f - 0.055f * (q.y - 34.0f), 34.0f - q.y);
        };

        return toPointer (p) < 0.0f
                 ? Tone (0xffd81e08) * (p.x < 9.5f ? 1.1f : 0.8f)
                 : Tone (0.2f, 0.1f, 0.02f, 0.3f * shadow (toPointer (p - Point (1.2f, 1.5f)), 1.2f));
    });
    return marker;
}

//==============================================================================
/** A round foot, and on it a blade to hold it by, which ends in a beak that points. */
Surface getKnobSurface (Point p)
{
    const auto toFoot = [] (Point q) { return toCircle (q, {}, 29.0f); };

    const auto toBlade = [] (Point q)
    {
        const float y = juce::jlimit (-50.0f, 29.0f, q.y);
        return toCircle (
            q, { 0.0f, y },
            13.5f
                - (y < 6.0f ? 10.5f * std::pow ((6.0f - y) / 56.0f, 1.5f) : 3.5f * juce::square ((y - 6.0f) / 23.0f)));
    };

    const auto getHeight = [&] (Point q)
    {
        const auto rounded = [] (float inwards, float radius)
        {
            return radius * std::sqrt (1.0f - juce::square (1.0f - juce::jlimit (0.0f, 1.0f, inwards / radius)));
        };
        return toBlade (q) < 0.0f ? rounded (-toBlade (q), 6.0f) - 0.12f * toBlade (q)
                                  : rounded (-toFoot (q), 4.0f) - 0.25f * toFoot (q);
    };

    Surface surface { juce::jmin (toFoot (p), toBlade (p)), cream * 0.97f, {}, 0.2f };

    if (surface.distance <= 0.0f)
        surface.slope = getSlope (getHeight, p) * 0.6f;

    // Little light reaches the foot next to the blade.
    if (toBlade (p) > 0.0f)
        surface.colour = cream * (0.90f - 0.32f * std::exp (-toBlade (p) / 3.5f));

    if (std::abs (p.x) < 1.2f && p.y < -12.0f && p.y > -51.0f)
        surface.colour = black, surface.shine = 0.0f;

    return surface;
}

} // namespace

void drawPictures (const juce::File& folder)
{
    const auto save = [&] (const char* name, const Picture& picture, bool dither = false)
    {
        picture.save (folder.getChildFile (name), dither);
    };
    const Letters letters;

    save ("BG.png", drawPanel (letters), true);
    save ("GRbg.png", drawMeter (letters, "GAIN REDUCTION dB", quoin::toMarkerPositionOfReduction), true);
    save ("VUbg.png",
          drawMeter (letters, "OUTPUT dB", [] (double below) { return quoin::toMarkerPositionOfLevel (-below); }),
          true);
    save ("VUindicator.png", drawMarker());

    Picture key (56, 56, unit);
    drawKey (key, { 14.0f, 14.0f }, 1.0f, true);
    save ("LEDorange.png", key);

    save ("ChickenheadCreme.png",
          makeKnobStrip ({ 306, 372 }, 144, unit, { 76.5f, 85.0f }, 56.0f, 0.9f, getKnobSurface));
}
