/*
 * Draws the pictures of a plugin's editor and writes them as PNG files into one folder.
 * drawPictures is the way in: it loads the typefaces once as Letters and hands them to the
 * functions that set words. Pictures are built by painting a tone for each point of an area or by
 * filling paths, and since later layers cover earlier ones, the order of calls within a picture
 * matters. Slots, marks and words of a fader take their places from the same constants, so they
 * move together when one is changed.
 */
#include "Parts.h"

#include <map>

// A calm, wide room: graphite blue, ivory letters, satin metal to touch, and one warm light for all that is on.
// Positions are those of the editor's layout.

using namespace art;

namespace
{
    const Tone ivory (0xffece6d6), quiet (0xffb4b7b2), dark (0xff0f1317), warm (0xffffb566);

    /** The editor shows its pictures at 0.6 of their size. What is still begins and ends on a pixel there. */
    constexpr float pixel = 1.0f / 0.6f;
    // Moves a length to the nearest whole editor pixel and returns it in picture units: 101 is
    // 60.6 pixels, rounds to 61 and comes back as 101.67.
    float toGrid (float v)                              { return std::round (v / pixel) * pixel; }

    // Members are initialised in the order of their declaration, so the typefaces must stay above
    // the two styles that use them.
    struct Letters
    {
        // Capitals are 9 and 8 pixels high.
        static constexpr float capital = 0.7275f;
        juce::Typeface::Ptr light = loadTypeface (INTER "/InterDisplay-Light.otf"),
                            medium = loadTypeface (INTER "/Inter-Medium.otf"),
                            semibold = loadTypeface (INTER "/Inter-SemiBold.otf");
        // The type size is worked back from the height of the capitals: 9 editor pixels are 15
        // units, and 15 / 0.7275 is about 20.6.
        Lettering title { semibold, 9.0f * pixel / capital, 0.13f }, scale { medium, 8.0f * pixel / capital, 0.01f };
    };

    //==============================================================================
    // The ways of the marks on the faders' caps.
    constexpr float decayTop = 182.0f + 24.5f, decayTravel = 434.8f, decayX = 193.0f;
    constexpr float characterLeft = 147.0f + 51.0f, characterTravel = 268.7f, characterY = 891.0f;

    constexpr float titleLine = 97.0f * pixel, lowerTitleLine = 460.0f * pixel;

    /** The panel's metal. */
    Tone panelTone (Point p)
    {
        // A soft light around (240, 90). It has dropped to 1/e, about 37 percent, 420 units to the
        // side or 520 units down.
        const float glow = std::exp (-(juce::square ((p.x - 240.0f) / 420.0f) + juce::square ((p.y - 90.0f) / 520.0f)));
        return mix (Tone (0xff2b3540), Tone (0xff191f27), ramp (0.0f, 1022.0f, p.y)) + 0.06f * glow;
    }

    Tone markTone (bool main)       { return main ? ivory : quiet.withAlpha (0.5f); }

    void drawMark (Picture& picture, Area area, bool main)
    {
        juce::Path path;
        path.addRectangle (area);
        picture.fill (path, markTone (main));
    }

    /** A title, with the unit of its values behind it. */
    void drawTitle (Picture& picture, const Letters& letters, const char* title, const char* unit, Point at)
    {
        // Both parts are laid out at the origin first, because the width of the pair must be known
        // before it can be centred on at.x.
        auto name = letters.title (title, {}, juce::Justification::left);
        auto rest = letters.scale (unit, { name.getBounds().getRight() + 9.0f, 0.0f }, juce::Justification::left);
        const float middle = name.getBounds().getUnion (rest.getBounds()).getCentreX();

        for (auto* path : { &name, &rest })
            path->applyTransform (juce::AffineTransform::translation (at.x - middle, at.y));

        picture.fill (name, ivory);
        picture.fill (rest, quiet);
    }

    /** The knob's shadow, and marks at equal steps of its value. Those that have a word are longer. */
    void drawKnobScale (Picture& picture, const Letters& letters, Point centre, int steps, float skew,
                        const std::map<int, const char*>& words)
    {
        picture.paint (Area (260.0f, 300.0f).withCentre (centre.translated (0.0f, 20.0f)), [&] (Point p)
        {
            const float wide = shadow (toCircle (p, centre.translated (7.0f, 24.0f), 56.0f), 26.0f),
                        close = shadow (toCircle (p, centre.translated (1.5f, 5.0f), 62.0f), 6.0f);
            // The light that each shadow lets through is multiplied, so together they never pass
            // black. Where both are full, 1 - 0.55 * 0.45 gives about 0.75.
            return Tone (0, 0, 0, 1.0f - (1.0f - 0.45f * wide) * (1.0f - 0.55f * close));
        });

        for (int step = 0; step <= steps; ++step)
        {
            // skew bends the scale but leaves its ends in place: with 0.75, step 5 of 25 hands
            // knobAngle 0.2^0.75, about 0.30, where a skew of 1 would give 0.20.
            const float angle = knobAngle (std::pow ((float) step / (float) steps, skew));
            const bool main = words.contains (step);
            const float length = main ? 10.0f : 6.0f;

            juce::Path ray;
            // Built upright above the origin, then turned, then moved, since the turn goes round
            // the origin. The inner end lies 74 units from the centre, the outer one 84 or 80.
            ray.addRectangle (-0.5f * pixel, -74.0f - length, pixel, length);
            ray.applyTransform (juce::AffineTransform::rotation (angle).translated (centre));
            picture.fill (ray, markTone (main));

            // Leaving here also keeps words.at below from being asked for a missing step, which
            // would throw.
            if (! main)
                continue;

            // The words stand around the rays' ends, each as close as its width allows.
            const auto direction = pointing (angle, 1.0f);
            auto word = letters.scale (words.at (step), {});
            const float halfWidth = word.getBounds().getWidth() * 0.5f;
            // Half the word's extent along the ray: half its width when the ray points sideways, 7
            // units when it points straight up. A long word is thus pushed out further at the
            // sides than at the top.
            const float reach = std::abs (direction.x) * halfWidth + std::abs (direction.y) * 7.0f;
            auto at = centre + direction * (90.0f + reach);

            // The words at the ends keep clear of the value box between them.
            if (step == 0 || step == steps)
                at = centre + Point (std::copysign (67.0f + halfWidth, direction.x), 62.0f);

            // 6.7 is about half the capitals' height of 13.33 units, so the digits are centred on
            // the wanted height before their baseline goes to the grid.
            word.applyTransform (juce::AffineTransform::translation (at.x, toGrid (at.y + 6.7f)));
            picture.fill (word, quiet);
        }
    }

    /** The name, a cog where a click opens the settings, and a room's answer to a clap. */
    void drawHeader (Picture& panel, const Letters& letters)
    {
        const Lettering name { letters.light, 52.0f, 0.02f };
        panel.fill (name ("corvel", { 24.0f * pixel, 37.0f * pixel }, juce::Justification::left), ivory);

        const Point cog (130.0f * pixel, 28.0f * pixel);
        panel.paint (Area (30.0f, 30.0f).withCentre (cog), [&] (Point p)
        {
            const auto d = p - cog;
            // Eight cosine waves around the circle make the teeth, and ramp steepens their flanks.
            // The outer edge runs between 8.6 and 11.6 units, well inside the 15 that the painted
            // area reaches.
            const float tooth = ramp (-0.4f, 0.4f, std::cos (8.0f * std::atan2 (d.x, d.y)));
            const float r = d.getDistanceFromOrigin();
            return r > 4.2f && r < 8.6f + 3.0f * tooth ? quiet : Tone();
        });

        for (int i = 0; i < 50; ++i)
        {
            const float n = (float) i, strength = std::exp (-n / 13.0f);
            // Half the height, in whole editor pixels. The first bar gets 14 and is 29 pixels high
            // with its middle row; the last one rounds to 0 and stays as a single pixel.
            const float height = std::round (14.0f * strength * (0.72f + 0.28f * std::cos (n * 2.4f)));
            juce::Path bar;
            bar.addRectangle (Area (177.0f + 4.0f * n, 27.0f - height, 1.0f, 1.0f + 2.0f * height) * pixel);
            panel.fill (bar, mix (ivory, warm, ramp (0.25f, 0.9f, strength)).withAlpha (0.18f + 0.82f * strength));
        }
    }

    void drawDecay (Picture& panel, const Letters& letters)
    {
        drawTitle (panel, letters, "DECAY", "sec", { 112.0f, titleLine });
        drawSlot (panel, { decayX - 5.0f, decayTop - 12.0f, 10.0f, decayTravel + 24.0f }, dark);
        panel.fill (letters.title ("MOD", { 255.0f, titleLine }, juce::Justification::left), ivory);

        const char* const seconds[] = { "0.5", "1", "2", "5", "10", "15", "20" };

        for (int i = 0; i <= 24; ++i)
        {
            // Marks run from the bottom up. Half a pixel is taken off so that the mark's middle,
            // not its upper edge, meets the way: i = 12 gives 423.07, which the grid moves to
            // 423.33.
            const float y = toGrid (decayTop + decayTravel * (1.0f - (float) i / 24.0f) - 0.5f * pixel);
            const bool main = i % 4 == 0;
            const float length = (main ? 9.0f : 5.0f) * pixel, gap = 49.0f * pixel;
            drawMark (panel, { toGrid (decayX) - gap - length, y, length, pixel }, main);
            drawMark (panel, { toGrid (decayX) + gap, y, length, pixel }, main);

            // Every fourth mark has a word, so i / 4 runs from 0 to 6 and must fit the seven
            // entries of seconds. The words stand at equal distances though their values do not:
            // halfway up is 5.
            if (const Point end (decayX - 64.0f * pixel, y + 5.0f * pixel); main)
                panel.fill (letters.scale (seconds[i / 4], end, juce::Justification::right), quiet);
        }
    }

    void drawKnobs (Picture& panel, const Letters& letters)
    {
        drawTitle (panel, letters, "PRE-DELAY", "ms", { 477.5f, titleLine });
        // Each of the 25 steps stands for 10 ms, so key 5 carries the word 50. A key outside 0 to
        // 25 would not be drawn.
        drawKnobScale (panel, letters, { 477.5f, 292.5f }, 25, 0.75f,
                       { { 0, "off" }, { 2, "20" }, { 5, "50" }, { 10, "100" },
                         { 15, "150" }, { 20, "200" }, { 25, "250" } });

        // The title lies as far below the first one as the knobs lie apart. 302 units are 181.2
        // editor pixels, so the sum must be rounded to bring the baseline back onto the grid.
        drawTitle (panel, letters, "MIX", "%", { 477.5f, toGrid (titleLine + 302.0f) });
        drawKnobScale (panel, letters, { 477.5f, 594.5f }, 20, 1.0f,
                       { { 0, "dry" }, { 5, "25" }, { 10, "50" }, { 15, "75" }, { 20, "wet" } });
    }

    void drawLowerRow (Picture& panel, const Letters& letters)
    {
        drawTitle (panel, letters, "INPUT", "", { 90.5f, lowerTitleLine });
        drawTitle (panel, letters, "CHARACTER", "", { 332.5f, lowerTitleLine });
        drawTitle (panel, letters, "ON", "", { 571.5f, lowerTitleLine });
        drawSlot (panel, { characterLeft - 12.0f, characterY - 5.0f, characterTravel + 24.0f, 10.0f }, dark);

        for (int i = 0; i <= 20; ++i)
        {
            const bool main = i % 10 == 0;
            const float x = toGrid (characterLeft + characterTravel * (float) i / 20.0f - 0.5f * pixel);
            // The marks share a foot at pixel 500 and grow upwards. The long ones, i = 0, 10 and
            // 20, belong to the words at 0, 0.5 and 1 of the travel and end 6 pixels below their
            // baseline.
            const float length = (main ? 8.0f : 5.0f) * pixel;
            drawMark (panel, { x, 500.0f * pixel - length, pixel, length }, main);
        }

        for (const auto& [position, word] : { std::pair { 0.0f, "dark" }, { 0.5f, "0" }, { 1.0f, "bright" } })
            panel.fill (letters.scale (word, { characterLeft + characterTravel * position, 486.0f * pixel }), quiet);
    }

    // Works from the ground up: metal, edge, grooves, then scales and words, which the metal would
    // cover if they came earlier.
    Picture drawPanel (const Letters& letters)
    {
        Picture panel (665, 1022);
        panel.paint (panel.getBounds(), panelTone);

        // The panel's edge is broken: the upper side catches the light, the lower one lies in the dark.
        panel.paint (panel.getBounds(), [&] (Point p)
        {
            // toBox is negative inside the box, so this picks the outermost editor pixel. The tint
            // is full at the top and bottom and fades to nothing at 511, where light changes to
            // dark without a step.
            const bool onEdge = -toBox (p, panel.getBounds(), 0.0f) < pixel;
            const float strength = onEdge ? std::abs (p.y - 511.0f) / 511.0f : 0.0f;
            return p.y < 511.0f ? Tone (1, 1, 1, 0.10f * strength) : Tone (0, 0, 0, 0.30f * strength);
        });

        for (const float y : { 51.0f, 438.0f })
        {
            panel.paint ({ 0.0f, y * pixel, 665.0f, pixel }, [] (Point) { return Tone (0, 0, 0, 0.45f); });
            panel.paint ({ 0.0f, (y + 1.0f) * pixel, 665.0f, pixel }, [] (Point) { return Tone (1, 1, 1, 0.07f); });
        }

        drawHeader (panel, letters);
        drawDecay (panel, letters);
        drawKnobs (panel, letters);
        drawLowerRow (panel, letters);
        return panel;
    }

    //==============================================================================
    /** A fader's cap: a bar with a hollow for the finger and a mark at its bottom, and its shadow. */
    Picture drawCap (int width, int height, Area cap, bool isMarkLevel)
    {
        Picture picture (width, height);
        picture.paint (picture.getBounds(), [&] (Point p)
        {
            const float away = shadow (toBox (p, cap.translated (2.5f, 12.0f).reduced (2.0f), 6.0f), 9.0f),
                        close = shadow (toBox (p, cap.translated (0.5f, 3.0f), 5.0f), 2.5f);
            // Brings the shadow down to nothing at the left, right and lower borders, where the
            // picture would otherwise cut it off in a straight line.
            const float end = ramp (0.0f, 8.0f, p.x) * ramp (0.0f, 8.0f, (float) width - p.x)
                            * ramp (0.0f, 14.0f, (float) height - p.y);
            return Tone (0, 0, 0, end * (1.0f - (1.0f - 0.5f * away) * (1.0f - 0.5f * close)));
        });

        picture.paint (cap.expanded (1.0f), [&] (Point p)
        {
            const float d = toBox (p, cap, 4.0f);

            if (d > 0.0f)
                return Tone();

            const float down = (p.y - cap.getY()) / cap.getHeight(), along = (p.x - cap.getX()) / cap.getWidth();
            const float u = (isMarkLevel ? down : along) * 2.0f - 1.0f;    // across the bar, from -1 to 1

            // How far the surface leans: outwards at the edges, inwards in the hollow, level on the crests between.
            const float lean = std::abs (u) > 0.72f ? std::copysign (ramp (0.72f, 0.86f, std::abs (u)), u)
                                                   : -std::sin (u / 0.72f * juce::MathConstants<float>::pi) * 0.75f;
            // The two branches of lean meet at 0 where u is 0.72 either way, so no seam shows.
            // With a level mark, u = 0.36 leans by -0.75 and gains 0.24 of light while u = -0.36
            // loses as much: the hollow's lower wall is bright, its upper one dark.
            const float light = isMarkLevel ? -lean * 0.32f + 0.05f * (0.5f - along)
                                            : -lean * 0.20f + 0.20f * (0.5f - down);
            const float brokenEdge = d > -1.8f ? 0.22f * (1.0f - down * 2.0f) : 0.0f;
            return satin (0.57f + light + brokenEdge);
        });

        const float thickness = isMarkLevel ? 3.0f : 2.4f;
        const auto mark = isMarkLevel ? cap.withSizeKeepingCentre (cap.getWidth(), thickness)
                                      : cap.withSizeKeepingCentre (thickness, cap.getHeight());
        picture.paint (mark, [&] (Point) { return Tone (0xff171b20); });
        return picture;
    }

    /** A small switch between two words, of which the one that holds is lit. */
    Picture drawInputSwitch (const Letters& letters, bool stereo)
    {
        Picture picture (79, 208);
        const Area track = Area (40.0f, 92.0f).withCentre ({ 39.5f, 119.0f });
        drawSlot (picture, track, dark);
        // 20 units is the radius of the track's rounded ends. The thumb stands at y = 93 for
        // stereo and 145 for mono, with 4 units of track left around it.
        const Point thumb (39.5f, stereo ? track.getY() + 20.0f : track.getBottom() - 20.0f);

        picture.paint (track, [&] (Point p)
        {
            const float d = toCircle (p, thumb, 16.0f), light = facing (p - thumb);

            // Tested before the shadow, so that the shadow ends at the track's wall.
            if (toBox (p, track, 20.0f) > 0.0f)
                return Tone();

            if (d > 0.0f)
                return Tone (0, 0, 0, 0.6f * shadow (toCircle (p, thumb.translated (1.0f, 5.0f), 16.0f), 5.0f));

            // Rim and face take the light with opposite signs, which makes the face look slightly
            // dished.
            return satin (d > -2.5f ? 0.6f + 0.4f * light : 0.62f - 0.12f * light);
        });

        picture.fill (letters.scale ("stereo", { 39.5f, 60.0f }), stereo ? warm : quiet);
        picture.fill (letters.scale ("mono", { 39.5f, 192.0f }), stereo ? quiet : warm);
        return picture;
    }

    /** A button with a ring of light around it. */
    Picture drawButton (int width, int height, Point centre, float scale, bool on)
    {
        Picture picture (width, height);

        picture.paint (picture.getBounds(), [&] (Point p)
        {
            // Dividing by scale lets both sizes share the radii below. The rings are tested from
            // the inside out, so each test needs only its outer radius.
            const float r = p.getDistanceFrom (centre) / scale, light = facing (p - centre);

            if (r < 27.0f)
                return satin (r > 24.5f ? 0.58f + 0.42f * light : 0.60f - 0.12f * light * r / 24.0f);

            if (r < 30.0f)
                return Tone (0xff0c0f13);

            if (r < 36.0f)
                return on ? warm * (1.05f - 0.12f * std::abs (r - 33.0f)) : Tone (0xff333b45) * (0.8f - 0.3f * light);

            if (r < 38.0f)
                return Tone (0xff0c0f13);

            // The exponential alone would still be 0.24 at r = 48, so ramp takes it to zero. That
            // is 48 units from the centre at full size and 28.8 at 0.6, just within the borders at
            // 48.5 and 35.
            const float glow = std::exp (-(r - 38.0f) / 7.0f) * (1.0f - ramp (40.0f, 48.0f, r));
            return on ? warm.withAlpha (0.40f * glow) : Tone();
        });

        return picture;
    }
}

void drawPictures (const juce::File& folder)
{
    // Dithering is asked for with the two large backgrounds, whose slow gradients could otherwise
    // show bands.
    const auto save = [&] (const char* name, const Picture& picture, bool dither = false)
    {
        picture.save (folder.getChildFile (name), dither);
    };

    const Letters letters;

    save ("BG.png", drawPanel (letters), true);
    save ("FaderVert.png", drawCap (235, 87, { 50.0f, 2.0f, 135.0f, 40.0f }, true));
    save ("FaderHor.png", drawCap (82, 126, { 20.0f, 3.0f, 42.0f, 74.0f }, false));

    const auto knob = makeKnobStrip (154, 145, 68.0f);
    save ("Knob_Wendrel_1.png", knob);
    save ("Knob_Wendrel_2.png", knob);

    // For the input switch, on means stereo.
    for (const bool on : { false, true })
    {
        save (on ? "SwitchIN_1.png" : "SwitchIN_0.png", drawInputSwitch (letters, on));
        save (on ? "SwitchON_1.png" : "SwitchON_0.png", drawButton (97, 208, { 48.5f, 119.0f }, 1.0f, on));
        save (on ? "LEDon_Wendre.png" : "LEDoff_Wendre.png", drawButton (70, 70, { 35.0f, 35.0f }, 0.6f, on));
    }

    Picture settings (665, 933);
    // Takes the panel's metal from 87 units down and darkens it, so the gradient here runs as it
    // does on the panel between 87 and 1020.
    settings.paint (settings.getBounds(), [] (Point p) { return panelTone (p.translated (0.0f, 87.0f)) * 0.62f; });
    save ("GlobalSettingsBG.png", settings, true);

    Picture logo (572, 171);
    drawMaker (logo, logo.getBounds().reduced (8.0f), ivory, letters.semibold);
    save ("SorreltonLogo.png", logo);
}
