#include "Parts.h"

// A calm, wide room: graphite blue, ivory letters, satin metal to touch, and one warm light for all that is on.
// Positions are those of the editor's layout.

using namespace art;

namespace
{
    const Tone ivory (0xffece6d6), quiet (0xffa3a69f), metal (0xffcfcdc8), dark (0xff11151a), warm (0xffffb566);

    struct Letters
    {
        juce::Typeface::Ptr light = loadTypeface (INTER "/InterDisplay-Light.otf"), medium = loadTypeface (INTER "/Inter-Medium.otf"),
                            semibold = loadTypeface (INTER "/Inter-SemiBold.otf");
        Lettering title { semibold, 20.0f, 0.14f }, scale { medium, 19.0f, 0.01f };
    };

    void line (Picture& picture, Point from, Point to, float width, Tone tone)
    {
        juce::Path path, outline;
        path.startNewSubPath (from);
        path.lineTo (to);
        juce::PathStrokeType (width).createStrokedPath (outline, path);
        picture.fill (outline, tone);
    }

    /** The panel's metal. */
    Tone panelTone (Point p, float height)
    {
        const float fall = ramp (0.0f, height, p.y);
        const float glow = std::exp (-(juce::square ((p.x - 260.0f) / 420.0f) + juce::square ((p.y - 120.0f) / 520.0f)));
        return mix (Tone (0xff2c3641), Tone (0xff1a2028), fall) + 0.055f * glow;
    }

    //==============================================================================
    // The decay fader's cap covers this height of its picture; below it lies its shadow.
    constexpr float faderTop = 182.0f, faderTravel = 434.8f, faderMiddle = 29.0f, faderX = 193.0f;
    // Likewise the character fader's, from the left.
    constexpr float characterLeft = 147.0f + 51.0f, characterTravel = 268.7f, characterY = 891.0f;

    void drawKnobScale (Picture& picture, const Letters& letters, Point centre, const char* title,
                        const std::vector<std::pair<float, const char*>>& marks, int dotsBetween)
    {
        picture.fill (letters.title (title, centre.translated (0.0f, -131.0f)), ivory);

        picture.paint (Area (260.0f, 300.0f).withCentre (centre.translated (0.0f, 20.0f)), [&] (Point p)
        {
            const float wide = shadow (toCircle (p, centre.translated (7.0f, 24.0f), 58.0f), 26.0f),
                        close = shadow (toCircle (p, centre.translated (1.5f, 5.0f), 64.0f), 7.0f);
            return Tone (0, 0, 0, 1.0f - (1.0f - 0.5f * wide) * (1.0f - 0.6f * close));
        });

        for (size_t i = 0; i < marks.size(); ++i)
        {
            const float angle = knobAngle (marks[i].first);
            line (picture, centre + pointing (angle, 77.0f), centre + pointing (angle, 86.0f), 2.4f, ivory);
            const auto at = centre + pointing (angle, 104.0f);
            picture.fill (letters.scale (marks[i].second, at.translated (0.0f, 7.0f)), quiet);

            if (i + 1 < marks.size())
                for (int dot = 1; dot <= dotsBetween; ++dot)
                {
                    const float between = knobAngle (marks[i].first + (marks[i + 1].first - marks[i].first) * (float) dot / (float) (dotsBetween + 1));
                    line (picture, centre + pointing (between, 78.0f), centre + pointing (between, 83.0f), 1.8f, quiet.withAlpha (0.6f));
                }
        }
    }

    Picture drawPanel (const Letters& letters)
    {
        Picture panel (665, 1022);
        panel.paint (panel.getBounds(), [] (Point p) { return panelTone (p, 1022.0f); });

        // Name, and a room's answer to a clap.
        panel.fill (Lettering { letters.light, 52.0f, 0.02f } ("corvel", { 40.0f, 62.0f }, juce::Justification::left), ivory);

        for (int i = 0; i < 44; ++i)
        {
            const float x = 300.0f + (float) i * 7.6f, strength = std::exp (-(float) i / 13.0f);
            const float height = 23.0f * strength * (0.72f + 0.28f * std::cos ((float) i * 2.4f)) + 1.0f;
            line (panel, { x, 45.0f - height }, { x, 45.0f + height }, 2.2f, ivory.withAlpha (0.15f + 0.7f * strength));
        }

        for (const float y : { 86.0f, 730.0f })
        {
            panel.paint ({ 0.0f, y, 665.0f, 1.5f }, [] (Point) { return Tone (0, 0, 0, 0.45f); });
            panel.paint ({ 0.0f, y + 1.5f, 665.0f, 1.5f }, [] (Point) { return Tone (1, 1, 1, 0.07f); });
        }

        // Decay.
        panel.fill (letters.title ("DECAY", { 76.0f, 161.0f }, juce::Justification::left), ivory);
        panel.fill (letters.title ("MOD", { 258.0f, 161.0f }, juce::Justification::left), ivory);
        drawSlot (panel, { faderX - 5.0f, faderTop + 12.0f, 10.0f, faderTravel + 34.0f }, dark);

        const char* const seconds[] = { "0.5", "1", "2", "5", "10", "15", "20" };

        for (int i = 0; i <= 24; ++i)
        {
            const float y = faderTop + faderMiddle + faderTravel * (1.0f - (float) i / 24.0f);
            const bool main = i % 4 == 0;

            for (const float side : { -1.0f, 1.0f })
                line (panel, { faderX + side * 82.0f, y }, { faderX + side * (main ? 96.0f : 90.0f), y }, main ? 2.4f : 1.8f, main ? ivory : quiet.withAlpha (0.6f));

            if (main)
                panel.fill (letters.scale (seconds[i / 4], { faderX - 106.0f, y + 7.0f }, juce::Justification::right), quiet);
        }

        // Pre-delay moves fast at its end, so its scale does too.
        const auto delay = [] (float ms) { return std::pow (ms / 250.0f, 0.75f); };
        drawKnobScale (panel, letters, { 477.5f, 292.5f }, "PRE-DELAY",
                       { { 0.0f, "0" }, { delay (25), "25" }, { delay (50), "50" }, { delay (100), "100" }, { delay (150), "150" }, { delay (200), "200" }, { 1.0f, "250" } }, 0);
        drawKnobScale (panel, letters, { 477.5f, 594.5f }, "MIX",
                       { { 0.0f, "dry" }, { 0.25f, "25" }, { 0.5f, "50" }, { 0.75f, "75" }, { 1.0f, "wet" } }, 4);

        // The lower row.
        panel.fill (letters.title ("INPUT", { 90.5f, 769.0f }), ivory);
        panel.fill (letters.title ("CHARACTER", { 332.5f, 769.0f }), ivory);
        panel.fill (letters.title ("ON", { 571.5f, 769.0f }), ivory);
        drawSlot (panel, { characterLeft - 12.0f, characterY - 5.0f, characterTravel + 24.0f, 10.0f }, dark);

        for (int i = 0; i <= 20; ++i)
        {
            const float x = characterLeft + characterTravel * (float) i / 20.0f;
            const bool main = i % 10 == 0;
            line (panel, { x, main ? 820.0f : 825.0f }, { x, 833.0f }, main ? 2.4f : 1.8f, main ? ivory : quiet.withAlpha (0.6f));
        }

        panel.fill (letters.scale ("dark", { characterLeft, 810.0f }), quiet);
        panel.fill (letters.scale ("bright", { characterLeft + characterTravel, 810.0f }), quiet);
        return panel;
    }

    //==============================================================================
    /** A fader's cap with a line across it. The light falls along its short side. */
    Picture drawCap (int width, int height, Area cap, bool lineAcross)
    {
        Picture picture (width, height);
        picture.paint (picture.getBounds(), [&] (Point p)
        {
            const float away = toBox (p, cap.translated (2.0f, 11.0f), 6.0f), close = toBox (p, cap.translated (0.0f, 3.0f), 5.0f);
            const float fade = 1.0f - ramp ((float) height - 14.0f, (float) height, p.y);
            const float left = ramp (0.0f, 8.0f, p.x) * (1.0f - ramp ((float) width - 8.0f, (float) width, p.x));
            return Tone (0, 0, 0, fade * left * (1.0f - (1.0f - 0.55f * shadow (away, 9.0f)) * (1.0f - 0.5f * shadow (close, 3.0f))));
        });

        picture.paint (cap.expanded (1.0f), [&] (Point p)
        {
            const float d = toBox (p, cap, 5.0f);

            if (d > 0.0f)
                return Tone();

            // Across the cap: a slope up, a hollow for the finger, a slope down.
            const float u = lineAcross ? (p.y - cap.getY()) / cap.getHeight() : (p.x - cap.getX()) / cap.getWidth();
            const float tilt = u < 0.2f ? -1.0f : u > 0.8f ? 1.0f : -0.55f * std::sin ((u - 0.5f) / 0.3f * juce::MathConstants<float>::halfPi);
            const float light = lineAcross ? facing ({ 0.0f, tilt }) * std::abs (tilt) : facing ({ tilt, 0.0f }) * std::abs (tilt) + 0.12f * (0.5f - (p.y - cap.getY()) / cap.getHeight());
            const float edge = d > -1.5f ? 0.25f * (0.5f - (p.y - cap.getY()) / cap.getHeight()) : 0.0f;
            return metal * (0.78f + 0.24f * light + edge);
        });

        const auto groove = lineAcross ? Area (cap.getX(), cap.getCentreY() - 1.8f, cap.getWidth(), 3.6f)
                                       : Area (cap.getCentreX() - 1.8f, cap.getY(), 3.6f, cap.getHeight());
        picture.paint (groove, [&] (Point) { return Tone (0xff20262d); });
        return picture;
    }

    /** A small switch between two words, of which the one that holds is lit. */
    Picture drawInputSwitch (const Letters& letters, bool stereo)
    {
        Picture picture (79, 208);
        const Area track = Area (40.0f, 92.0f).withCentre ({ 39.5f, 119.0f });
        drawSlot (picture, track, dark);
        const Point thumb (39.5f, stereo ? track.getY() + 20.0f : track.getBottom() - 20.0f);

        picture.paint (track, [&] (Point p)
        {
            const float d = toCircle (p, thumb, 16.0f), light = facing (p - thumb);

            if (d > 0.0f)
                return Tone (0, 0, 0, toBox (p, track, 20.0f) < 0.0f ? 0.6f * shadow (toCircle (p, thumb.translated (1.0f, 5.0f), 16.0f), 5.0f) : 0.0f);

            return metal * (d > -2.5f ? 0.8f + 0.35f * light : 0.82f - 0.12f * light);
        });

        picture.fill (letters.scale ("stereo", { 39.5f, 60.0f }), stereo ? ivory : quiet.withAlpha (0.55f));
        picture.fill (letters.scale ("mono", { 39.5f, 192.0f }), stereo ? quiet.withAlpha (0.55f) : ivory);
        return picture;
    }

    /** A button with a ring of light around it. */
    Picture drawOnSwitch (bool on)
    {
        Picture picture (97, 208);
        const Point centre (48.5f, 119.0f);

        picture.paint (picture.getBounds(), [&] (Point p)
        {
            const float r = p.getDistanceFrom (centre), light = facing (p - centre);

            if (r < 27.0f)
                return metal * (r > 24.5f ? 0.78f + 0.4f * light : 0.80f - 0.12f * light * r / 24.0f);

            if (r < 30.0f)
                return Tone (0xff0c0f13);

            if (r < 36.0f)
                return on ? warm * (1.05f - 0.12f * std::abs (r - 33.0f)) : Tone (0xff333b45) * (0.8f - 0.3f * light);

            if (r < 38.0f)
                return Tone (0xff0c0f13);

            return on ? warm.withAlpha (0.40f * std::exp (-(r - 38.0f) / 7.0f) * (1.0f - ramp (40.0f, 48.0f, r))) : Tone();
        });

        return picture;
    }

    Picture drawLamp (bool on)
    {
        Picture picture (48, 48);
        const Point centre (24.0f, 24.0f);

        picture.paint (picture.getBounds(), [&] (Point p)
        {
            const float r = p.getDistanceFrom (centre), light = facing (p - centre);

            if (r < 8.0f)
                return on ? mix (Tone (0xfffff0d8), warm, ramp (1.0f, 8.0f, r)) : Tone (0xff3a3630) * (0.9f + 0.5f * light * r / 8.0f);

            if (r < 10.5f)
                return Tone (0xff0c0f13);

            if (r < 12.0f)
                return metal * (0.55f + 0.3f * light);

            return on ? warm.withAlpha (0.45f * std::exp (-(r - 12.0f) / 4.0f) * (1.0f - ramp (15.0f, 24.0f, r))) : Tone();
        });

        return picture;
    }
}

void drawPictures (const juce::File& folder)
{
    const auto save = [&] (const char* name, const Picture& picture, bool dither = false) { picture.save (folder.getChildFile (name), dither); };
    const Letters letters;

    save ("BG.png", drawPanel (letters), true);
    save ("FaderVert.png", drawCap (235, 87, { 50.0f, 3.0f, 135.0f, 46.0f }, true));
    save ("FaderHor.png", drawCap (82, 126, { 20.0f, 3.0f, 42.0f, 74.0f }, false));

    save ("Knob_Wendrel_1.png", makeKnobStrip (154, 145, { metal, Tone (0xff59616b), Tone (0xff20262d), 68.0f }));
    save ("Knob_Wendrel_2.png", makeKnobStrip (154, 145, { metal, Tone (0xff59616b), Tone (0xff20262d), 68.0f }));

    for (const bool on : { false, true })
    {
        save (on ? "SwitchIN_1.png" : "SwitchIN_0.png", drawInputSwitch (letters, on));
        save (on ? "SwitchON_1.png" : "SwitchON_0.png", drawOnSwitch (on));
        save (on ? "LEDon_Wendre.png" : "LEDoff_Wendre.png", drawLamp (on));
    }

    Picture settings (665, 933);
    settings.paint (settings.getBounds(), [] (Point p) { return panelTone (p.translated (0.0f, 87.0f), 1022.0f) * 0.62f; });
    save ("GlobalSettingsBG.png", settings, true);

    Picture logo (572, 171);
    drawMaker (logo, logo.getBounds().reduced (8.0f), ivory, letters.semibold);
    save ("SorreltonLogo.png", logo);
}
