/*
 * Draws the pictures of an editor by calculation and saves them as PNG files in a given folder.
 * drawPictures() at the end loads the typefaces once and hands them to the functions that need
 * lettering. These work in two ways: paint() asks a function for the tone at each point of an
 * area, and fill() lays a path down in one tone. What is drawn later covers what was there, so
 * shadows come before the things that cast them, and engraved light before the paint. Shared
 * positions such as the pivot and the lever's places keep the separate pictures in line with each
 * other.
 */
#include "Parts.h"

#include "bramblet/dsp/MeterLaw.h"

// A levelling amplifier from the days of valves: a cream front, brown bakelite, engraved letters, and a dial lit by two
// warm bulbs. Positions are pixels of the editor.

using namespace art;

namespace
{

const Tone cream (0xffe9dfc6), ink (0xff4b4239), bakelite (0xff4e2f1c), ivory (0xfff3ead2), brass (0xffc39a52),
    oxblood (0xff6a2419);

/** The editor shows its pictures at 0.6 of their size. */
constexpr float pixel = 1.0f / 0.6f;
// Picture pixels for each pixel of the editor. The panel's 721 by 296 become 1201.7 by 493.3,
// hence the 1202 by 494 in drawPanel(), and the dial's 208 by 125 become 347 by 208.
const Point unit (pixel, pixel);
constexpr float width = 721.0f, height = 296.0f, trim = 220.0f;    // between the two colours

const Area dial (256, 50, 208, 125);
// The pivot is 6.5 below the dial's lower edge at 175, so the needle turns about a point outside
// of the window.
const Point pivot (357.5f, 181.5f), leftKnob (144.0f, 127.0f), rightKnob (578.0f, 127.0f), lamp (646.5f, 249.0f);
const float leverPlaces[] = { 321.0f, 361.0f, 401.0f }, leverLine = 238.0f, timingLine = 265.0f;
const char* const timings[] = { "FAST", "SLOW", "AUTO" };

struct Letters
{
    // The typefaces have to be declared before the letterings. Members are initialised in the
    // order of their declaration, and each lettering is made from one of these.
    juce::Typeface::Ptr gothic = loadTypeface (GOTHIC "/routed-gothic.ttf"),
                        wide = loadTypeface (GOTHIC "/routed-gothic-wide.ttf"), script = loadTypeface (SCRIPT),
                        medium = loadTypeface (INTER "/Inter-Medium.otf"),
                        semibold = loadTypeface (INTER "/Inter-SemiBold.otf");
    Lettering title { wide, 13.0f, 0.06f }, scale { gothic, 11.5f, 0.0f }, small { gothic, 10.0f, 0.06f },
        timing { semibold, 9.5f, 0.02f }, name { script, 45.0f, 0.0f }, dial { medium, 11.5f, 0.0f },
        dialSmall { medium, 9.0f, 0.06f };
};

/** Engraved and filled with paint: the lower edge of the cut catches the light. */
void engrave (Picture& picture, const juce::Path& path, Tone tone)
{
    auto edge = path;
    // The pale copy lies 0.8 lower and is filled first, so that the paint covers all of it but a
    // thin rim along the lower edges.
    edge.applyTransform (juce::AffineTransform::translation (0.15f, 0.8f));
    picture.fill (edge, Tone (1, 1, 1, 0.55f));
    picture.fill (path, tone);
}

/** A faceted jewel in a brass ring, lit from behind by so much. */
void drawLamp (Picture& picture, Point centre, float lit)
{
    picture.paint (Area (73.0f, 76.0f).withCentre (centre), [&] (Point p)
    {
        // From outside to inside: shadow and glow beyond 20, a brass ring down to 15.5, a dark gap
        // down to 14.5, and then the glass.
        const auto d = p - centre;
        const float r = d.getDistanceFromOrigin();

        if (r > 20.0f)
        {
            const float shade = 0.5f * shadow (toCircle (p, centre.translated (1.5f, 4.5f), 19.5f), 4.5f);
            // The glow needs the full light, so the lamp on the panel, lit by 0.35, has none. It's
            // faded out between 26 and 36, before the area ends at 36.5 to the sides.
            const float glow
                = lit < 1.0f ? 0.0f : 0.55f * std::exp (-(r - 20.0f) / 6.0f) * (1.0f - ramp (26.0f, 36.0f, r));
            // Glow and shadow go into one tone: the colour is weighted by the glow's part and the
            // opacities are combined. A glow of 0.3 and a shadow of 0.1 give a red of 0.75 and an
            // opacity of 1 - 0.7 * 0.9 = 0.37. Without the test a point with neither would divide
            // zero by zero.
            return glow > 0.0f ? Tone (1.0f * glow / (glow + shade), 0.62f * glow / (glow + shade),
                                       0.22f * glow / (glow + shade), 1.0f - (1.0f - glow) * (1.0f - shade))
                               : Tone (0.16f, 0.10f, 0.04f, shade);
        }

        // 17.75 is the middle of the ring. The slope changes its sign there, which makes the ring
        // look round like a wire.
        if (r > 15.5f)
            return glossy (brass, d / r * ((r - 17.75f) * 0.75f), 0.5f);

        if (r > 14.5f)
            return Tone (0xff1c0d08);

        // Each facet leans its own way.
        constexpr float facets = 12.0f;
        // Counts facets clockwise from the top, and facet is the middle of the one that the point
        // is in. At 40 degrees turn is 1.33 and facet 1.5, which is 45 degrees.
        const float turn = std::atan2 (d.x, -d.y) / juce::MathConstants<float>::twoPi * facets,
                    facet = std::floor (turn) + 0.5f;
        // The cosine gives the distance along the facet's own direction, so the table in the
        // middle gets twelve straight edges instead of a round one.
        const bool isTable = r * std::cos ((turn - facet) / facets * juce::MathConstants<float>::twoPi) < 6.5f;
        const auto lean = isTable ? Point() : pointing (facet / facets * juce::MathConstants<float>::twoPi, 0.75f);
        const auto glass = glossy (Tone (0xff7a3d10), lean, 0.22f);
        const auto light = mix (Tone (0xfffff2c4), Tone (0xffff9a24), ramp (0.0f, 13.0f, r))
                         * (isTable ? 1.0f : 0.88f + 0.12f * std::cos (facet * 2.4f));
        return mix (glass, light, lit);
    });
}

//==============================================================================
void drawKnobScale (Picture& panel, const Letters& letters, Point centre, float lowest, float highest, int step)
{
    // The knob's shadow is laid down first, or it would darken the engraving. It reaches further
    // down than up, so the area's centre is 14 lower than the knob's.
    panel.paint (Area (170.0f, 170.0f).withCentre (centre.translated (0, 14)), [&] (Point p)
    {
        const float wide = shadow (toCircle (p, centre.translated (4.0f, 15.0f), 36.0f), 16.0f),
                    close = shadow (toCircle (p, centre.translated (1.0f, 3.0f), 40.0f), 4.0f);
        return Tone (0.16f, 0.10f, 0.04f, 1.0f - (1.0f - 0.42f * wide) * (1.0f - 0.55f * close));
    });

    // The step has to be a multiple of 4, and a step below 4 would never get on, since the
    // division gives 0. With 12 there's a line every 3, from 0 to 48 on the left knob.
    for (int value = (int) lowest; value <= (int) highest; value += step / 4)
    {
        // Counted from the lowest value and not from 0, so that the long lines begin at the end of
        // the scale wherever it starts. For -12 to 36 they stand at -12, 0, 12, 24 and 36.
        const bool main = (value - (int) lowest) % step == 0, middle = (value - (int) lowest) % (step / 2) == 0;
        const float angle = knobAngle (((float) value - lowest) / (highest - lowest));
        engrave (panel,
                 straightLine (centre + pointing (angle, 44.5f),
                               centre
                                   + pointing (angle, main     ? 52.0f
                                                      : middle ? 50.0f
                                                               : 48.0f),
                               main ? 1.5f : 1.0f),
                 ink);

        if (main)
        {
            // A plus sign is only written on a scale that also has negative values. The hyphen is
            // then exchanged for a real minus sign, which is wider.
            const auto text = (lowest < 0.0f && value > 0 ? "+" : "") + juce::String (value);
            auto path = letters.scale (text.replace ("-", juce::String::charToString (0x2212)), {});
            const auto box = path.getBounds();
            // At the sides half of the text's width is added to the radius, and at the top or
            // bottom 4, so that a wide number keeps clear of the lines wherever it stands.
            const auto at = centre
                          + pointing (angle, 56.0f + std::abs (std::sin (angle)) * box.getWidth() * 0.5f
                                                 + std::abs (std::cos (angle)) * 4.0f);
            path.applyTransform (juce::AffineTransform::translation (at.x, at.y + 4.0f));
            engrave (panel, path, ink);
        }
    }
}

/** A little dark window for the value of a knob. */
void drawValueWindow (Picture& panel, Point centre)
{
    const auto window = Area (50.0f, 18.0f).withCentre (centre);
    panel.paint (window.expanded (3.0f), [&] (Point p)
    {
        const auto getDistance = [&] (Point q) { return toBox (q, window, 3.0f); };
        const float d = getDistance (p);
        // The brass rim is 1.6 wide. Its slope turns round at 0.8, in the middle, and so the rim
        // looks rounded.
        return d < 0.0f ? Tone (0xff1c140f)
             : d < 1.6f ? glossy (brass, getSlope (getDistance, p) * (0.8f - d), 0.3f)
                        : Tone();
    });
}

/** Says that the maker's name is the way to the settings. */
juce::Path makeCogwheel (Point centre)
{
    juce::Path wheel;
    // The outline starts on top of a tooth, at 4.2 + 1.8 = 6, which is why the loop begins with 1.
    wheel.startNewSubPath (centre + pointing (0.0f, 6.0f));

    for (int i = 1; i < 160; ++i)
    {
        const float angle = juce::MathConstants<float>::twoPi * (float) i / 160.0f;
        // The cosine of eight times the angle makes eight teeth, with 20 points for each. The
        // narrow ramp gives them steep flanks and flat tops.
        wheel.lineTo (centre + pointing (angle, 4.2f + 1.8f * ramp (-0.4f, 0.4f, std::cos (angle * 8.0f))));
    }

    wheel.closeSubPath();
    wheel.addEllipse (Area (4.2f, 4.2f).withCentre (centre));
    // With the even-odd rule the circle inside of the outline becomes a hole, whichever way round
    // it was drawn.
    wheel.setUsingNonZeroWinding (false);
    return wheel;
}

void drawCase (Picture& panel)
{
    panel.paint (panel.getBounds(), [] (Point p)
    {
        // The hole is 3 larger than the dial on each side. The frame, which is painted later,
        // covers that margin.
        if (toBox (p, dial.expanded (3.0f), 8.0f) < 0.0f)
            return Tone();    // the meter's window stays open

        // The distance to the edge serves as a height that rises inwards. Its slope is used in the
        // outermost 2 pixels only, as a bevel, and the rest of the front is flat.
        const auto getInset = [] (Point q) { return -toBox (q, { 0, 0, width, height }, 2.0f); };
        const float light
            = std::exp (-(juce::square ((p.x - 300.0f) / 420.0f) + juce::square ((p.y + 20.0f) / 260.0f)));
        const auto paint = p.y < trim ? cream * (0.94f + 0.08f * light)
                                      : mix (oxblood * 1.08f, oxblood * 0.80f, (p.y - trim) / (height - trim));
        return glossy (paint, getInset (p) < 2.0f ? getSlope (getInset, p) * 0.5f : Point(), 0.0f);
    });

    // A brass strip covers the joint.
    panel.paint ({ 0.0f, trim - 2.0f, width, 10.0f }, [] (Point p)
    {
        if (p.y > trim + 2.0f)
            return Tone (0, 0, 0, 0.5f * (1.0f - ramp (trim + 2.0f, trim + 7.0f, p.y)));

        // The strip is 4 high, from 218 to 222: a bright upper edge of 1, a body of 2 and a dark
        // lower edge of 1. The shadow below it reaches to 227.
        return brass
             * (p.y < trim - 1.0f   ? 1.30f
                : p.y < trim + 1.0f ? 0.95f
                                    : 0.55f)
             * (0.9f + 0.25f * std::exp (-juce::square ((p.x - 250.0f) / 160.0f)));
    });

    for (const float x : { 14.0f, width - 14.0f })
        for (const float y : { 14.0f, height - 14.0f })
            drawScrew (panel, { x, y }, 6.0f, x + y * 2.1f, brass);
}

/** The meter's frame, and the glass in it. */
void drawMeterFrame (Picture& panel)
{
    const auto frame = dial.expanded (10.0f, 9.0f);
    panel.paint (frame.expanded (22.0f), [&] (Point p)
    {
        const float d = toBox (p, frame, 9.0f);
        // Only the outside of the frame gets a shadow here; the frame's own body comes with the
        // next call.
        return d > 0.0f
                 ? Tone (0.16f, 0.10f, 0.04f, 0.6f * shadow (toBox (p, frame.translated (2.0f, 6.0f), 9.0f), 7.0f))
                 : Tone();
    });
    panel.paint (frame, [&] (Point p)
    {
        const auto getHeight = [&] (Point q)
        {
            const float out = -toBox (q, frame, 9.0f), in = toBox (q, dial, 5.0f);
            // The root makes a round shoulder over the outer 4 pixels, and the ramp falls by 2.5
            // towards the glass over the last 5. The slope of this height is what the light is
            // worked out from.
            return 3.0f * std::sqrt (juce::jlimit (0.0f, 1.0f, out / 4.0f)) + 2.5f * ramp (0.0f, 5.0f, in);
        };
        return toBox (p, frame, 9.0f) > 0.0f || toBox (p, dial, 5.0f) < 0.0f
                 ? Tone()
                 : glossy (bakelite, getSlope (getHeight, p) * 0.8f, 0.25f);
    });
    // The glass is nearly clear, so a dial behind this picture can be seen through it. The cover
    // of the bearing is a circle of 21 around the pivot, of which the upper 14.5 are inside of the
    // window.
    panel.paint (dial, [] (Point p)
    {
        if (toBox (p, dial, 5.0f) > 0.0f)
            return Tone();

        // The needle's bearing is under a cover.
        if (const float d = toCircle (p, pivot, 21.0f); d < 0.0f)
            return glossy (bakelite, (p - pivot) / 21.0f * (d > -1.5f ? 1.2f : 0.35f), 0.2f);

        // The frame shades the dial, and the pane mirrors a little of the room.
        const float shade = 0.75f * shadow (-toBox (p, dial.translated (1.0f, 4.0f), 5.0f), 5.0f)
                          + 0.35f * shadow (toCircle (p, pivot.translated (1.0f, 2.0f), 21.0f), 4.0f);
        // The reflection ends along a slanted line, from x = 330 at the top of the dial to 255 at
        // its bottom. Left of it the white has an opacity of 0.13, right of it 0.03.
        const float mirrored = 0.10f * (1.0f - ramp (-2.0f, 2.0f, p.x - 330.0f + (p.y - 50.0f) * 0.6f)) + 0.03f;
        // The white veil turns into the brown shadow gradually, up to a shade of 0.15, so that no
        // line shows where one takes over from the other.
        return shade > 0.02f ? mix (Tone (1, 1, 1, mirrored), Tone (0.12f, 0.06f, 0.02f, juce::jmin (0.8f, shade)),
                                    ramp (0.0f, 0.15f, shade))
                             : Tone (1, 1, 1, mirrored);
    });
}

Picture drawPanel (const Letters& letters, bool withValues)
{
    // The case comes first, because it paints the whole front. Frame, scales and letters then go
    // on top of it.
    Picture panel (1202, 494, unit);
    drawCase (panel);
    drawMeterFrame (panel);

    engrave (panel, letters.title ("COMPRESS", { leftKnob.x, 47.0f }), ink);
    engrave (panel, letters.title ("MAKE-UP", { rightKnob.x, 47.0f }), ink);
    drawKnobScale (panel, letters, leftKnob, 0.0f, 48.0f, 12);
    drawKnobScale (panel, letters, rightKnob, -12.0f, 36.0f, 12);

    if (withValues)
        for (const auto& knob : { leftKnob, rightKnob })
            drawValueWindow (panel, { knob.x, 201.0f });

    // Inside of the area that opens the settings, and so low that their page hides it.
    drawMaker (panel, { 303.0f, 17.0f, 90.0f, 17.0f }, ink, letters.semibold);
    engrave (panel, makeCogwheel ({ 405.0f, 26.0f }), oxblood);

    // Reaches 9 beyond the outer places of the lever, from x = 312 to 410.
    drawSlot (panel, { leverPlaces[0] - 9.0f, leverLine - 5.0f, leverPlaces[2] - leverPlaces[0] + 18.0f, 10.0f },
              Tone (0xff1d100b));

    // All three names are printed dimly here. drawLever() writes the chosen one in a bright tone
    // at the same position, so the two have to use the same lettering and places.
    for (int i = 0; i < 3; ++i)
        panel.fill (letters.timing (timings[i], { leverPlaces[i], timingLine }), ivory.withAlpha (0.55f));

    // The dark copy is a little to the right and lower, and comes first, as the shadow of the
    // ivory one.
    panel.fill (letters.name ("Bramblet", { 32.6f, 270.0f }, juce::Justification::left), Tone (0, 0, 0, 0.45f));
    panel.fill (letters.name ("Bramblet", { 32.0f, 268.5f }, juce::Justification::left), ivory);
    drawLamp (panel, lamp, 0.35f);    // shows under the pointer
    panel.fill (letters.small ("POWER", { lamp.x, 284.0f }), ivory.withAlpha (0.8f));
    return panel;
}

//==============================================================================
enum class Scale { output, gainReduction };

/** The meter has one dial for each thing that it can show, so that the needle never points at a wrong number. */
Picture drawDial (const Letters& letters, Scale scale, bool lit)
{
    Picture face (347, 208, unit);
    // The pivot seen from the dial's own corner, which is (101.5, 131.5). Arcs, marks and numbers
    // are all laid out around it.
    const Point centre = pivot - dial.getPosition();

    face.paint (face.getBounds(), [&] (Point p)
    {
        const auto bulb = [&] (float x)
        {
            return std::exp (-(juce::square ((p.x - x) / 95.0f) + juce::square ((p.y - 112.0f) / 90.0f)));
        };
        // The bulbs stand at 42 and 166, at equal distances from the middle at 104. Where their
        // light adds up to more than 1 it's cut off.
        const float light = juce::jmin (1.0f, 0.62f * (bulb (42.0f) + bulb (166.0f)));
        return lit ? mix (Tone (0xffd9953f), Tone (0xfffff0bd), 0.25f + 0.75f * light) * (0.90f + 0.14f * light)
                   : mix (Tone (0xff6d614d), Tone (0xff8b7d64), 1.0f - p.y / 125.0f);
    });

    const Tone print = lit ? Tone (0xff33261b) : Tone (0xff2c251d),
               warning = lit ? Tone (0xffb3281a) : Tone (0xff5f2a20);
    // Position 0 is 1.08 radians, or about 62 degrees, to the left, 0.5 is upright and 1 is as far
    // to the right. A needle has to use the same angles to point at the right marks.
    const auto toAngle = [] (double position) { return (float) (position * 2.16 - 1.08); };

    const auto drawArc = [&] (float radius, double from, double to, float thickness, Tone tone)
    {
        juce::Path arc, outline;
        arc.addCentredArc (centre.x, centre.y, radius, radius, 0.0f, toAngle (from), toAngle (to), true);
        juce::PathStrokeType (thickness).createStrokedPath (outline, arc);
        face.fill (outline, tone);
    };

    const auto drawMark = [&] (double position, float from, float to, float thickness, Tone tone)
    {
        face.fill (straightLine (centre + pointing (toAngle (position), from),
                                 centre + pointing (toAngle (position), to), thickness),
                   tone);
    };

    const auto drawNumber
        = [&] (const Lettering& lettering, const juce::String& text, double position, float radius, Tone tone)
    {
        auto path = lettering (text, {}, juce::Justification::horizontallyCentred);
        // The order matters: the number is centred on the origin in height, turned there about its
        // own middle, and only then moved out to its place on the scale.
        path.applyTransform (juce::AffineTransform::translation (0.0f, -path.getBounds().getCentreY())
                                 .rotated (toAngle (position))
                                 .translated (centre + pointing (toAngle (position), radius)));
        face.fill (path, tone);
    };

    const bool isOutput = scale == Scale::output;

    // Takes decibels without a sign, as they're printed. On the output scale 20 means 20 dB below
    // the 0, hence the minus.
    const auto toPosition = [=] (int decibels)
    {
        return isOutput ? bramblet::toNeedlePositionOfLevel (-decibels)
                        : bramblet::toNeedlePositionOfReduction (decibels);
    };

    // Beyond its 0 the output is too loud, while the needle of gain reduction rests at 0 and never passes it.
    drawArc (88.0f, toPosition (20), toPosition (0), 1.2f, print);
    // Both arcs have their inner edge at 87.4: 88 less half of 1.2, and 89.2 less half of 3.6. For
    // gain reduction the end mirrors the mark of 20, since positions p and 1 - p lie at opposite
    // angles.
    drawArc (89.2f, toPosition (0), isOutput ? 0.97 : 1.0 - toPosition (20), 3.6f,
             isOutput ? warning : print.withAlpha (0.22f));

    for (const int decibels : { 20, 15, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0 })
    {
        // Long marks with numbers are 20, 10, 7, 5, 3, 1 and 0. The 9 is left out of the odd ones,
        // as its number would stand right beside the 10.
        const bool main = decibels % 10 == 0 || (decibels < 9 && decibels % 2 == 1);
        const auto tone = isOutput && decibels == 0 ? warning : print;
        drawMark (toPosition (decibels), 88.0f, main ? 97.0f : 93.0f, main ? 1.4f : 0.9f, tone);

        if (main)
            drawNumber (letters.dial, juce::String (decibels), toPosition (decibels), 105.0f, tone);
    }

    face.fill (letters.dial ("dB", { centre.x, 78.0f }), print);
    face.fill (letters.dialSmall (isOutput ? "OUTPUT" : "REDUCTION", { 10.0f, 106.0f }, juce::Justification::left),
               print);

    // Behind the name of the chosen scale, which the editor writes, two arrows say that there is another one.
    for (const float side : { -1.0f, 1.0f })
    {
        juce::Path arrow;
        arrow.addTriangle (192.5f, 102.5f + side * 1.5f, 198.5f, 102.5f + side * 1.5f, 195.5f, 102.5f + side * 5.0f);
        face.fill (arrow, print);
    }

    return face;
}

Picture drawNeedleShadow()
{
    Picture shade (32, 320);
    // Depends on x alone, so the shadow is a straight band. It's darkest at 11 and has fallen from
    // 0.38 to 0.14 at 6 to either side.
    shade.paint (shade.getBounds(), [] (Point p)
                 { return Tone (0.15f, 0.08f, 0.02f, 0.38f * std::exp (-juce::square ((p.x - 11.0f) / 6.0f))); });
    return shade;
}

//==============================================================================
/** How far the fluted part of the knob reaches. */
float getGrip (float angle)
{
    // Twelve grooves, each 2.2 deep at its middle. The square keeps them narrow: halfway between
    // ridge and groove the radius has shrunk by only 0.55.
    return 28.5f - 2.2f * std::pow (0.5f - 0.5f * std::cos (angle * 12.0f), 2.0f);
}

/** A fluted bakelite knob with a flat skirt and an ivory line. */
Surface getKnobSurface (Point p)
{
    const float r = p.getDistanceFromOrigin(), angle = std::atan2 (p.x, -p.y);
    const float grip = getGrip (angle);

    // Three parts are added up: a skirt that falls gently towards its rim at 40, the fluted body
    // of 9 on it, and a shallow hollow in the middle. The clamp keeps the root from a negative
    // number where the radius is beyond 40.
    const auto getHeight = [] (Point q)
    {
        const float radius = q.getDistanceFromOrigin(), wall = getGrip (std::atan2 (q.x, -q.y));
        const float skirt
            = 3.0f * std::sqrt (juce::jlimit (0.0f, 1.0f, (40.0f - radius) / 3.0f)) + (40.0f - radius) * 0.10f;
        const float body = 9.0f * ramp (0.0f, 5.5f, wall - radius);
        const float hollow = -1.2f * (1.0f - ramp (0.0f, 20.0f, radius));
        return skirt + body + hollow;
    };

    Surface surface { r - 40.0f, bakelite, r < 40.0f ? getSlope (getHeight, p) : Point(), 0.30f };

    // The order of the tests decides what lies on top. The brass cap comes before the ivory line,
    // and the line before the dark ring at the foot of the body, or the ring would cut through the
    // line.
    if (r < 16.0f)
        surface.colour = brass, surface.isSpun = r < 15.0f, surface.slope = p / 10.0f;
    else if (std::abs (p.x) < 1.5f && p.y < 0.0f && r < 38.5f)
        surface.colour = ivory, surface.shine = 0.05f;
    else if (r > grip && r < grip + 1.0f)
        surface.colour = bakelite * 0.5f;

    return surface;
}

/** The timing's slider at one of its places, whose name is lit up. */
void drawLever (Picture& strip, int frame, const Letters& letters)
{
    // The point of the editor that falls on the strip's origin for this frame. In frame 1 it's
    // (265, 131), so the lever's line at 238 is drawn at 107, which is 37 below the top of that
    // frame, just as in frame 0.
    const Point corner (265.0f, 201.0f - 70.0f * (float) frame), knob = Point (leverPlaces[frame], leverLine) - corner;

    const Area frameArea (0.0f, 70.0f * (float) frame, 189.0f, 70.0f);
    // Cut to the frame's own area, so that a shadow can't get into the picture of the neighbouring
    // place.
    strip.paint (Area (50.0f, 40.0f).withCentre (knob).getIntersection (frameArea), [&] (Point p)
    {
        const auto d = p - knob;
        const float r = d.getDistanceFromOrigin();

        if (r > 11.0f)
            return Tone (0.12f, 0.07f, 0.03f, 0.55f * shadow (toCircle (p, knob.translated (1.2f, 4.0f), 10.5f), 4.0f));

        // Almost flat up to a radius of 6 and steeper towards 11, like a button with a rounded
        // edge.
        return glossy (ivory, d / 11.0f * (0.25f + 1.1f * ramp (6.0f, 11.0f, r)), 0.2f);
    });

    strip.fill (letters.timing (timings[frame], Point (leverPlaces[frame], timingLine) - corner), Tone (0xffffc46b));
}

} // namespace

void drawPictures (const juce::File& folder)
{
    const auto save = [&] (const char* name, const Picture& picture, bool dither = false)
    {
        picture.save (folder.getChildFile (name), dither);
    };
    const Letters letters;

    // The two panels differ only in the dark windows for the knobs' values. Of each dial there's a
    // lit and an unlit picture.
    save ("BG_0000.png", drawPanel (letters, true), true);
    save ("BG_0001.png", drawPanel (letters, false), true);
    save ("BGVU_0000.png", drawDial (letters, Scale::output, true), true);
    save ("BGVU_0001.png", drawDial (letters, Scale::output, false), true);
    save ("BGGR_0000.png", drawDial (letters, Scale::gainReduction, true), true);
    save ("BGGR_0001.png", drawDial (letters, Scale::gainReduction, false), true);
    save ("needleShadow.png", drawNeedleShadow());

    for (const bool on : { true, false })
    {
        // The scale makes the picture 73 by 76 in the lamp's own units, just the area that
        // drawLamp() paints, and the centre below is half of that.
        Picture picture (127, 133, { 127.0f / 73.0f, 133.0f / 76.0f });
        drawLamp (picture, { 36.5f, 38.0f }, on ? 1.0f : 0.0f);
        save (on ? "Power_0145.png" : "Power_0146.png", picture);
    }

    // The editor shows a frame at 140 x 135.
    save ("KnobL2_2.png", makeKnobStrip ({ 199, 188 }, 144, { 199.0f / 140.0f, 188.0f / 135.0f }, { 70.0f, 67.0f },
                                         40.0f, 0.0f, getKnobSurface));

    // Three frames below each other, each 146 high for 70 of the editor. Frame n therefore starts
    // at exactly 146 * n, with no row of pixels shared by two frames.
    Picture timing (392, 146 * 3, { 392.0f / 189.0f, 146.0f / 70.0f });
    for (int frame = 0; frame < 3; ++frame)
        drawLever (timing, frame, letters);
    save ("Timing.png", timing);

    Picture logo (360, 88, { 360.0f / 127.0f, 88.0f / 28.0f });    // the settings page's pixels
    drawMaker (logo, logo.getBounds().reduced (2.0f), Tone (0xffcfcfcf), letters.semibold);
    save ("SorreltonLogo.png", logo);
}
