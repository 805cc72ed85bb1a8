/*
 * Tests the plot from the columns of its curves to the finished pixels. The fixture feeds a
 * display with made-up curves and moves its time on by hand, and the tests then read the scene,
 * the texts or a snapshot. The shader is checked against a second version of its formulas in C++,
 * pixel by pixel, in a buffer off the screen. Tests that need OpenGL skip that part where the
 * display has none.
 */
#include "lumen/plot/Display.h"
#include "lumen/plot/GlProbe.h"
#include "lumen/plot/OpenGLPlot.h"
#include "qelt/core/Fonts.h"
#include "testing/Messages.h"
#include <gtest/gtest.h>
#include <fstream>

namespace qelt::lumen
{
namespace
{

/** 600 x 400 pixels: 200 for each decade from 10 Hz on, 4 for each dB from 0 down. */
struct Plot : testing::Test
{
    Plot()
    {
        // The curve starts before the plot's left edge and ends beyond its right one, so every
        // column has data. A factor of 1.002 is 0.17 columns, about six values for each column.
        for (double frequency = 5.0; frequency < 20000.0; frequency *= 1.002)
            frequencies.push_back (frequency);

        display.setRange (-100.0f, 0.0f, 10.0f, 10000.0f, 24000.0f);
        display.setSize (600, 400);
        plot.options.curves[0] = { true, juce::Colour (0xffcde399), PlotStyle::fill, 0.0f };
    }

    template <typename Function>
    std::vector<double> sample (Function&& function) const
    {
        std::vector<double> values;
        std::ranges::transform (frequencies, std::back_inserter (values), function);
        return values;
    }

    // The default DC level lies far below the plot's lowest level of -100 dB, so its bar stays out
    // of sight.
    void setFlatCurve (size_t index, double level, double dc = -210.0)
    {
        plot.setCurve (index, frequencies, std::vector (frequencies.size(), level), dc);
    }

    // Five seconds in small steps, for the fades to reach their ends.
    void settle()
    {
        for (int i = 0; i < 500; ++i)
            display.update (0.01);
    }

    // Declared before the display, so the cache is there first and outlives it.
    const juce::SharedResourcePointer<FontCache> fonts;
    std::vector<double> frequencies;
    FrequencyMagnitudeDisplay display { false };
    // Refers into `display` and must be declared after it.
    MagnitudePlot& plot = display.plot;
};

TEST_F (Plot, KeepsAPeakThatIsNarrowerThanAColumn)
{
    // The frequencies lie 2 Hz apart here, and just one of them, about 1000.4 Hz, falls within the
    // peak. It belongs to column 200 * log10 (1000 / 10) = 400.
    plot.setCurve (0, frequencies, sample ([] (double f) { return std::abs (f - 1000.0) < 1.0 ? -10.0 : -80.0; }),
                   -210.0);
    plot.options.curves[0].offsetDb = -5.0f;
    display.update (0.01);

    // The offset counts: -10 - 5 = -15 dB lies at row 60, and -80 - 5 = -85 dB at row 340, two
    // columns further.
    EXPECT_NEAR (plot.getScene().getCurveY (0, 400), 60.0f, 0.01f);
    EXPECT_NEAR (plot.getScene().getCurveY (0, 402), 340.0f, 0.01f);
    EXPECT_EQ (plot.getValueTextAt (0, 400.0f), "-15.0 dB");

    // Refused as a whole, with its frequencies.
    plot.setCurve (0, { 10.0, 20.0 }, { 0.0, NAN }, -210.0);
    // The new width makes the columns be worked out again from the stored data, which would reveal
    // refused frequencies that had been kept. Column 1000 of 3000 is 100 Hz, away from the peak.
    // Curve 1 has had no data at all.
    display.setSize (3000, 400);
    EXPECT_EQ (plot.getValueTextAt (0, 1000.0f), "-85.0 dB");
    EXPECT_EQ (plot.getValueTextAt (1, 2000.0f), "-inf dB");
}

TEST_F (Plot, KeepsANarrowPeakWhereverItLies)
{
    // In steps of a sixth of a column.
    for (double peak = 1000.0; peak < 1030.0; peak *= 1.002)
    {
        // The peak moves by the same factor as the frequencies, so each round catches exactly one
        // of them, the next in the list.
        const auto isPeak = [=] (double f) { return std::abs (f / peak - 1.0) < 0.001; };
        plot.setCurve (0, frequencies, sample ([=] (double f) { return isPeak (f) ? -10.0 : -80.0; }), -210.0);
        display.update (0.01);
        float top = 400.0f;

        // The peak may fall between two columns, so the highest of those around it counts. It
        // moves from column 400 to less than 403.
        for (int column = 390; column < 410; ++column)
            top = std::min (top, plot.getScene().getCurveY (0, column));

        EXPECT_NEAR (top, 40.0f, 0.01f) << peak;
    }
}

TEST_F (Plot, ACurveCanRunDownwardsOrAboutTheMiddle)
{
    setFlatCurve (0, -10.0, -20.0);
    // At 4 pixels for each dB, a curve that isn't inverted runs down from the top: 4 * (-10 + 100)
    // = 360. A centred one has 0 dB at row 200 and higher levels above: 200 - 4 * (-10 + 25) =
    // 140. The DC level of -20 dB follows the same rule, which gives 320 and 180.
    const struct { bool centred, inverted; float offsetDb, y, dcY; } cases[] = {
        { false, true, 0.0f, 40.0f, 80.0f }, { false, false, 100.0f, 360.0f, 320.0f },
        { true, false, 0.0f, 240.0f, 280.0f }, { true, false, 25.0f, 140.0f, 180.0f },
    };

    for (const auto& c : cases)
    {
        auto& options = plot.options.curves[0];
        options.centred = c.centred;
        options.inverted = c.inverted;
        options.offsetDb = c.offsetDb;
        display.update (0.01);
        EXPECT_NEAR (plot.getScene().getCurveY (0, 300), c.y, 0.01f) << &c - cases;
        EXPECT_NEAR (plot.getScene().state.curves[0].dcY, c.dcY, 0.01f) << &c - cases;
    }
}

TEST (PlotLayer, RunsThroughItsValuesAsChosen)
{
    using Tangents = PlotLayer::Tangents;
    // The value at 100 Hz is the highest, after a rise of 20 dB and before a fall of 5. With the
    // mean of both as its slope, 7.5 dB per decade, and -10 at 1000 Hz, a cubic goes on rising to
    // 0.76 about a fifth of a decade later. A monotone curve must be level at such a point.
    const std::vector<double> frequencies { 10.0, 100.0, 1000.0, 10000.0 };

    // Only the monotone curve turns at its highest value.
    for (const auto& [tangents, highest] : { std::pair (Tangents::damped, 0.76f), { Tangents::monotone, 0.0f } })
    {
        PlotLayer layer (tangents);
        PlotGeometry geometry;
        geometry.width = 600;
        geometry.minFrequency = 10.0f;
        geometry.maxFrequency = 10000.0f;
        layer.setGeometry (geometry);
        layer.setData (frequencies, { -20.0, 0.0, -5.0, -20.0 });
        EXPECT_NEAR (*std::ranges::max_element (layer.getColumns()), highest, 0.01f);
    }
}

TEST (Smoother, TurnsAnAngleTheShortWay)
{
    Smoother angle;
    angle.circular = true;
    // The first call takes its target as the start, although no time passes.
    angle.advance (3.1, 0.0, 0.0);
    angle.advance (-3.1, 0.04, Smoother::getRate (0.9));
    // The short way from 3.1 to -3.1 leads over pi and is 2 pi - 6.2 = 0.0832 long; this step
    // covers 0.919 of it. The value may pass pi on the way and isn't wrapped at once.
    EXPECT_NEAR (angle.getValue(), 3.1 + 0.0832 * 0.919, 0.0001);

    while (angle.isMoving (-3.1))
        angle.advance (-3.1, 0.04, Smoother::getRate (0.9));

    // Once it no longer counts as moving, one more step lands exactly on the target, with the
    // target's own sign.
    angle.advance (-3.1, 0.04, Smoother::getRate (0.9));
    EXPECT_EQ (angle.getValue(), -3.1f);
    // The flag works for one question: the first `isMoving` answers yes and uses it up.
    angle.force = true;
    EXPECT_TRUE (angle.isMoving (-3.1));
    EXPECT_FALSE (angle.isMoving (-3.1));
}

TEST_F (Plot, AsksForAFrameOnlyWhenSomethingVisibleHasChanged)
{
    // Settles first, so that no fade left over from the case before can ask for a frame. The cases
    // build on each other: each starts from the state that the previous one left.
    const auto drawsAfter = [&] (auto&& change)
    {
        settle();
        const int before = plot.getNumFramesRequested();
        change();
        display.update (0.02);
        return plot.getNumFramesRequested() > before;
    };

    EXPECT_TRUE  (drawsAfter ([&] { setFlatCurve (0, -50.0); }));
    // This moves the curve by 0.00004 pixels, far less than the 1/512 that a texel can tell apart.
    EXPECT_FALSE (drawsAfter ([&] { setFlatCurve (0, -50.00001); }));
    // The pointer's position alone shows nothing until it inspects.
    EXPECT_FALSE (drawsAfter ([&] { display.pointer.position = { 100, 100 }; }));
    EXPECT_TRUE  (drawsAfter ([&] { display.pointer.inspecting = true; }));
    EXPECT_FALSE (drawsAfter ([] {}));
    // The curve leaves the plot, which is a visible change. From row 600 to 640 it then moves
    // unseen, until a DC level of -50 dB brings a bar into view.
    EXPECT_TRUE  (drawsAfter ([&] { setFlatCurve (0, -150.0); }));
    EXPECT_FALSE (drawsAfter ([&] { setFlatCurve (0, -160.0, -150.0); }));
    EXPECT_TRUE  (drawsAfter ([&] { setFlatCurve (0, -160.0, -50.0); }));
}

TEST_F (Plot, DrawsInSoftware)
{
    // The step at 300 Hz lies near column 295. Column 210 therefore has its line at row 100, and
    // column 410 at row 260; the pixels are taken above, on and below them.
    plot.setCurve (0, frequencies, sample ([] (double f) { return f < 300.0 ? -25.0 : -65.0; }), -210.0);
    settle();
    const auto picture = display.createComponentSnapshot (display.getLocalBounds());

    EXPECT_EQ (picture.getPixelAt (210, 90), plot.getBackgroundColour());
    EXPECT_GT (picture.getPixelAt (210, 100).getGreen(), 130);
    EXPECT_NEAR (picture.getPixelAt (210, 130).getGreen(), 110, 10);
    EXPECT_EQ (picture.getPixelAt (410, 250), plot.getBackgroundColour());
    EXPECT_NEAR (picture.getPixelAt (410, 270).getGreen(), 110, 10);

    // The part below 300 Hz is heard and must keep its colour; the rest is masked and must fade.
    plot.setMasking (0, frequencies, sample ([] (double f) { return f < 300.0 ? 0.0 : -1000.0; }));
    plot.options.masking = true;
    settle();
    const auto masked = display.createComponentSnapshot (display.getLocalBounds());
    EXPECT_EQ (masked.getPixelAt (210, 130), picture.getPixelAt (210, 130));
    EXPECT_LT (masked.getPixelAt (410, 270).getGreen(), 55);

    // Returns instead of skipping, because the checks above have already counted.
    if (! openGlUsable())
        return;

    // The driver refuses the shaders.
    setenv ("MESA_GLSL_VERSION_OVERRIDE", "150", 1);
    MagnitudePlot refused (true);
    refused.setGeometry (plot.getGeometry());
    refused.setVisible (true);
    refused.addToDesktop (0);
    // A snapshot goes through `paint`, so its corner has the background colour only once the plot
    // draws itself in software.
    const auto isDrawn = [&]
    {
        return refused.createComponentSnapshot ({ 1, 1 }).getPixelAt (0, 0) == refused.getBackgroundColour();
    };
    EXPECT_FALSE (isDrawn()) << "it tries OpenGL first";
    // The render thread finds the failure at a time of its own, so `update` is called again and
    // again until the plot has taken notice.
    EXPECT_TRUE (runMessagesUntil ([&] { return refused.update (0.01), isDrawn(); }));
    unsetenv ("MESA_GLSL_VERSION_OVERRIDE");
}

TEST_F (Plot, ReadsOutThePointerAndTheReferenceLine)
{
    setFlatCurve (0, -30.0);
    display.a4Frequency = 440.0;
    // Column 200 is 100 Hz and row 80 is -20 dB. With A4 at 440 Hz, G2 is 98.0 Hz; the pointer is
    // just under 35 cents above it, and whole cents are shown.
    display.pointer = { { 200, 80 }, true, false };
    settle();
    ASSERT_TRUE (display.valuesTooltip.isVisible());
    EXPECT_EQ (display.valuesTooltip.getContent(),
               (LocalTooltip::Content { "G2 34", "100.0 Hz", "-20.0 dB",
                                        { { "-30.0 dB", juce::Colour (0xffcde399) } } }));

    // From 100 to 400 Hz are two octaves, so -12 dB make -6 dB per octave. The press at column 260
    // is about a pixel below the line, which passes it near row 104. The line's tooltip then takes
    // the place of the pointer's.
    display.referenceLine.setPoints ({ 100.0f, -20.0f }, { 400.0f, -32.0f });
    display.referenceLine.setPressed (display.referenceLine.findParts ({ 260.0f, 105.0f }));
    settle();
    juce::StringArray texts;

    for (const auto& row : display.lineTooltip.getRows())
        texts.add (row.text);

    EXPECT_EQ (texts.joinIntoString ("|"),
               "Freq Interval|2.00 Octaves|300.0 Hz|Ratio 4.000|2 Octaves|Gain Diff|-12.0 dB|-6.0 dB/Oct");
    EXPECT_TRUE (display.lineTooltip.isVisible());
    EXPECT_FALSE (display.valuesTooltip.isVisible());
}

TEST_F (Plot, DrawsItsReadOutsInTheirColours)
{
    display.setRange (-100.0f, 0.0f, 10.0f, 10000.0f, 5000.0f);
    display.a4Frequency = 440.0;

    // The edges of letters are smoothed into the dark background, so the brightest pixel of an
    // area has the full colour of its text.
    const auto expectBrightest = [] (juce::Component& part, juce::Rectangle<int> area, juce::uint32 expected)
    {
        const auto picture = part.createComponentSnapshot (area);
        juce::Colour found;

        for (int y = 0; y < area.getHeight(); ++y)
            for (int x = 0; x < area.getWidth(); ++x)
                if (picture.getPixelAt (x, y).getBrightness() > found.getBrightness())
                    found = picture.getPixelAt (x, y);

        EXPECT_EQ (found, juce::Colour (expected)) << area.toString();
    };

    const auto pointAt = [&] (int x) { display.pointer = { { x, 80 }, true, false }, settle(); };

    pointAt (200);
    expectBrightest (display.valuesTooltip, { 10, 8, 60, 16 }, 0xffffffff);
    expectBrightest (display.valuesTooltip, { 10, 28, 60, 16 }, 0xffbfc0c1);
    expectBrightest (display.valuesTooltip, { 10, 64, 60, 16 }, 0xffcde399);

    // The marker on the ruler is darker above the highest frequency that there is.
    expectBrightest (display, { 180, 372, 40, 16 }, 0xffffffff);
    // Column 570 is about 7079 Hz, above the 5000 Hz given as the end of the range.
    pointAt (570);
    expectBrightest (display, { 550, 372, 40, 16 }, 0xff737373);

    display.referenceLine.setPoints ({ 100.0f, -20.0f }, { 400.0f, -32.0f });
    display.referenceLine.setPressed ({ .line = true });
    settle();
    expectBrightest (display.lineTooltip, { 10, 4, 80, 18 }, 0xff808080);
    expectBrightest (display.lineTooltip, { 10, 22, 80, 18 }, 0xffffffff);
}

TEST (ReferenceLine, SnapsToWholeSlopes)
{
    // All slopes start at 100 Hz and 0 dB. One octave up, 4.4 dB goes to 6 although 3 is nearer in
    // dB. Two octaves down, -22 dB is a slope of 11 and becomes 12, hence -24. A very steep line
    // turns vertical: its frequency snaps and its level stays. Points at the start's own frequency
    // have no slope and are left alone.
    const struct { PlotPoint point, snapped; } cases[] =
    {
        { { 200.0f, 4.4f }, { 200.0f, 6.0f } },         { { 200.0f, 2.9f }, { 200.0f, 3.0f } },
        { { 25.0f, -22.0f }, { 25.0f, -24.0f } },       { { 200.0f, 200.0f }, { 100.0f, 200.0f } },
        { { 100.0f, 0.0f }, { 100.0f, 0.0f } },         { { 100.0f, 7.0f }, { 100.0f, 7.0f } },
    };

    for (const auto& c : cases)
        EXPECT_EQ (RefLineComponent::snapPoint (c.point, { 100.0f, 0.0f }), c.snapped) << &c - cases;
}

//==============================================================================
/** The formulas of the line shader once more, for curves that are straight around the pixel. */
juce::Colour getExpectedPixel (const PlotScene& scene, int column, int row)
{
    const auto smoothstep = [] (double from, double to, double x)
    {
        const double t = std::clamp ((x - from) / (to - from), 0.0, 1.0);
        return t * t * (3.0 - 2.0 * t);
    };

    const auto channelsOf
        = [] (juce::Colour c) { return std::array { c.getRed() / 255.0, c.getGreen() / 255.0, c.getBlue() / 255.0 }; };
    const auto& state = scene.state;
    const double factor = state.magnifier.getFactor(), y = row + 0.5;
    // The reverse of `Magnifier::apply`, for the middle of the pixel. With a factor of 4 about
    // column 250, pixel 430 shows what lies at 250 + 180.5 / 4 = 295.1.
    const double x = state.magnifier.centreX + (column + 0.5 - state.magnifier.centreX) / factor;
    const auto background = channelsOf (state.background);
    double colour[4] = { std::pow (background[0], 2.2), std::pow (background[1], 2.2),
                         std::pow (background[2], 2.2), 0.0 };

    // Curve 0 comes last and covers the others, in the order in which `drawCurves` sends them.
    for (size_t k = numCurves; k-- > 0;)
    {
        const auto& curve = state.curves[k];

        if (curve.alpha == 0.0f || x <= curve.minX || x >= curve.maxX || y <= curve.minY)
            continue;

        // `depth` is how far the pixel lies below the curve, negative above it. Reading columns by
        // `x` needs one column for each pixel of the width.
        const double slope = scene.getCurveY (k, int (x) + 1) - scene.getCurveY (k, int (x));
        const double depth = y - scene.getCurveY (k, int (x)) - slope * (x - int (x));
        // Dividing by the hypotenuse turns the vertical distance into the one at right angles to
        // the line, so steep parts look no thicker. The magnifier stretches x and so flattens the
        // slope.
        const double line = 1.0 - smoothstep (0.0, 1.35, std::abs (depth) / std::hypot (1.0, slope / factor));
        const double gradient = curve.style > 0.0f ? 0.18 + juce::square (0.12 / (0.1 + depth / 200.0)) : 0.9;
        // The stronger of fill and line counts, not their sum. A full fill covers 0.55 * 0.9 =
        // 0.495, a half fill half of that, and a plain line has none.
        double cover = curve.alpha * std::max (depth >= 0.0 ? 0.55 * gradient * std::abs (curve.style) : 0.0, line);

        // Above 1 a part is masked; the comparison with `maskingInverted` swaps which parts fade
        // to a tenth.
        if (state.masking && (scene.getMasking (k, int (x)) > 1.0f) != state.maskingInverted)
            cover *= 0.1;

        const auto own = channelsOf (curve.colour);

        // With ridge lines, a curve first wipes out what earlier curves left below it, their alpha
        // included. The fourth channel gathers the cover of all curves.
        for (size_t i = 0; i < 4; ++i)
            colour[i] = std::lerp (depth >= 0.0 ? colour[i] * (1.0 - state.ridge) : colour[i],
                                   i < 3 ? std::pow (own[i], 2.2) : 1.0, cover);
    }

    // Towards the left, right and lower edges the curves fade to a tenth; the upper edge has no
    // fade.
    const double alpha = colour[3] * (0.1 + 0.9 * smoothstep (36, 96, x) * (1.0 - smoothstep (550, 600, x))
                                      * (1.0 - smoothstep (316, 366, y)));
    // The sum returns to display gamma before it is mixed with the background, because the
    // blending in the framebuffer works on such values too.
    const auto blend = [&] (size_t i)
    {
        return float (std::lerp (background[i], std::min (std::pow (colour[i], 1.0 / 2.2), 1.0),
                                 std::min (alpha, 1.0)));
    };
    return juce::Colour::fromFloatRGBA (blend (0), blend (1), blend (2), 1.0f);
}

TEST (OpenGLPlot, ClosedBeforeItsFirstFrameItLeavesNoBuffers)
{
    if (! openGlUsable())
        GTEST_SKIP() << "This display has no OpenGL";

    // Mesa's software renderer keeps a window's buffer in shared memory.
    const auto countSharedBuffers = []
    {
        std::ifstream maps ("/proc/self/maps");
        int count = 0;

        // System V shared memory appears under this name in the process's memory map.
        for (std::string line; std::getline (maps, line);)
            count += line.find ("/SYSV") != line.npos;

        return count;
    };

    const int before = countSharedBuffers();

    // Each plot is destroyed at the end of its round, before a frame could be drawn. One leftover
    // buffer is tolerated below; a leak in each round would add six.
    for (int i = 0; i < 6; ++i)
    {
        const int closed = countSharedBuffers();
        MagnitudePlot plot (true);
        plot.setSize (100, 100);
        plot.setVisible (true);
        plot.addToDesktop (0);

        // The render thread makes its context, but gets no frame: this thread keeps the message lock.
        // Other drivers show no buffer, and need no more than a moment.
        for (int wait = 0; wait < 100 && countSharedBuffers() == closed; ++wait)
            juce::Thread::sleep (1);
    }

    EXPECT_LE (countSharedBuffers(), before + 1);
}

TEST_F (Plot, TheShaderFollowsItsFormulas)
{
    if (! openGlUsable())
        GTEST_SKIP() << "This display has no OpenGL";

    juce::Component window;
    juce::OpenGLContext context;
    context.setOpenGLVersionRequired (juce::OpenGLContext::openGL3_2);
    context.attachTo (window);
    window.setSize (50, 50);
    window.setVisible (true);
    window.addToDesktop (0);

    std::vector<juce::PixelARGB> pixels (600 * 400);

    const auto draw = [&] (const PlotScene& scene)
    {
        std::atomic<bool> done { false };

        // Doesn't block: this thread must go on handling messages while the render thread works.
        // The captured references hold because `draw` waits for `done`.
        context.executeOnGLThread ([&] (juce::OpenGLContext&)
        {
            juce::OpenGLFrameBuffer buffer;
            buffer.initialise (context, 600, 400);
            buffer.makeCurrentRenderingTarget();
            juce::gl::glViewport (0, 0, 600, 400);
            // Made and deleted within this one job, while the context is current.
            EXPECT_TRUE (SceneRenderer (context).draw (scene, 0.0));
            buffer.readPixels (pixels.data(), { 600, 400 });
            done = true;
        }, false);

        ASSERT_TRUE (runMessagesUntil ([&] { return done.load(); }));
    };

    const auto expectPicture = [&] (const char* name)
    {
        settle();
        auto scene = plot.getScene();
        // The formulas cover curves alone, so the grid's lines are taken out.
        scene.grid.lines = scene.grid.audibleLimits = {};
        draw (scene);

        // Columns 50 and 580 lie in the fades at the sides; 170 and 430 lie on either side of 300
        // Hz, where the masking changes.
        for (const int column : { 50, 170, 430, 580 })
        {
            for (int row = 0; row < 400; ++row)
            {
                // The pixels come with the lowest row first.
                const juce::Colour found (pixels[size_t ((399 - row) * 600 + column)]),
                    expected = getExpectedPixel (scene, column, row);
                ASSERT_LE (std::max ({ std::abs (found.getRed() - expected.getRed()),
                                       std::abs (found.getGreen() - expected.getGreen()),
                                       std::abs (found.getBlue() - expected.getBlue()) }), 2)
                    << name << " at " << column << ", " << row << ": " << found.toString() << " for "
                    << expected.toString();
            }
        }
    };

    auto& options = plot.options;
    options.curves[1] = { true, juce::Colour (0xffff7c8e), PlotStyle::halfFill, 0.0f };
    // Hidden, but higher than the others at most columns: it would show at once if it were drawn,
    // or if the rows of the remaining curves were mixed up.
    options.curves[2] = { false, juce::Colours::white, PlotStyle::fill, 0.0f };
    options.curves[3] = { true, juce::Colours::white, PlotStyle::fill, 0.0f };
    // Straight on the logarithmic axis, as the formulas require: 20 dB per decade fall 80 rows in
    // 200 columns.
    plot.setCurve (0, frequencies, sample ([] (double f) { return -20.0 * std::log10 (f) + 10.0; }), -210.0);
    setFlatCurve (1, -40.1);
    setFlatCurve (2, -5.0);
    setFlatCurve (3, -120.0);
    // The two maskings are opposite, so on each side of 300 Hz one curve is masked and the other
    // is heard.
    plot.setMasking (0, frequencies, sample ([] (double f) { return f < 300.0 ? 0.0 : -1000.0; }));
    plot.setMasking (1, frequencies, sample ([] (double f) { return f < 300.0 ? -1000.0 : 0.0; }));

    expectPicture ("fills");
    options.curves[0].style = PlotStyle::xRay;
    options.curves[1].style = PlotStyle::line;
    expectPicture ("x-ray and line");
    options.masking = true;
    expectPicture ("masking");
    options.maskingInverted = options.ridgeLines = true;
    expectPicture ("inverted masking, ridge lines");
    options.masking = false;
    options.highQuality = true;
    display.pointer = { { 250, 10 }, false, true };
    expectPicture ("high quality, magnified");
    EXPECT_EQ (options.setDimmed (true), 0.3f);
    expectPicture ("dimmed");
    EXPECT_EQ (options.setDimmed (false), 1.0f);

    // A line of the grid from top to bottom.
    auto scene = plot.getScene();
    scene.grid.lines = { { 300.0f, 0.0f, 300.0f, 400.0f } };
    // Without magnifier and curves, the line stays at column 300 and nothing covers it.
    scene.state.magnifier = {};
    scene.state.curves = {};

    // Green at rows 60 and 200. With the dark middle the line loses a little near the top and much
    // more halfway down; without it, both rows are alike.
    const struct { bool isDark; int above, middle; } grids[] = { { false, 60, 60 }, { true, 57, 42 } };

    for (const auto& [isDark, above, middle] : grids)
    {
        scene.state.darkenScreenCenter = isDark;
        draw (scene);
        EXPECT_NEAR (pixels[(399 - 60) * 600 + 300].getGreen(), above, 1) << isDark;
        EXPECT_NEAR (pixels[(399 - 200) * 600 + 300].getGreen(), middle, 1) << isDark;
    }
}

} // namespace
} // namespace qelt::lumen
