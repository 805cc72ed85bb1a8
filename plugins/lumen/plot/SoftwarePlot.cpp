/*
 * Paints a PlotScene with juce::Graphics, imitating the shader's fades with gradients and plain
 * opacity. paintInSoftware() is the entry and only reads the scene. It works from back to front:
 * background, grid, curves, a fade over the lower edge, crosshair and DC bars, so the order of the
 * calls decides what covers what. Curves and bars run from the highest index down to 0, which puts
 * curve 0 on top.
 */
#include "lumen/plot/PlotScene.h"
#include "lumen/view/PlotText.h"

namespace qelt::lumen
{

static float rise (float from, float to, float x)
{
    // Without a distance between the bounds this is a hard step at `from`, which avoids a division
    // by zero. Otherwise the ends are eased: a quarter of the way gives 0.0625 * 2.5, about 0.16.
    const float t = to > from ? std::clamp ((x - from) / (to - from), 0.0f, 1.0f) : float (x >= from);
    return t * t * (3.0f - 2.0f * t);
}

static float getStrengthAcross (const PlotScene::Vignette& v, float x)
{
    return rise (v.outer.getX(), v.inner.getX(), x) * (1.0f - rise (v.inner.getRight(), v.outer.getRight(), x));
}

/** The shader mixes colours in linear light and blends the result once more; this opacity looks the same. */
static float getOpacity (float coverage)        { return std::pow (coverage, 1.0f + 1.0f / 2.2f); }

static void paintGrid (juce::Graphics& g, const PlotScene& scene, const std::vector<juce::Line<float>>& lines,
                       juce::Colour colour)
{
    const auto& vignette = scene.grid.lineVignette;
    // The upper fade becomes a plain cut halfway between the outer and the inner edge. At the
    // sides only vertical lines fade, through their alpha.
    const auto shown = vignette.outer.withTop (juce::jmap (0.5f, vignette.outer.getY(), vignette.inner.getY()));

    for (const auto& line : lines)
    {
        const float x = line.getStartX();
        // The rectangle begins at the line's start, so lines must run rightwards or downwards.
        // Rounding down puts each on a single column or row of pixels.
        const auto area = line.isVertical()
            ? juce::Rectangle (std::floor (scene.state.magnifier.apply (x)), line.getStartY(), 1.0f, line.getLength())
            : juce::Rectangle (x, std::floor (line.getStartY()), line.getLength(), 1.0f);

        g.setColour (line.isVertical() ? colour.withMultipliedAlpha (getStrengthAcross (vignette, area.getX()))
                                       : colour);
        g.fillRect (area.getIntersection (shown).toNearestInt());
    }
}

/** The curve's colour along the axis, weakened by the vignette and by masking. */
static juce::ColourGradient makeColourRun (const PlotScene& scene, size_t index, float coverage)
{
    static constexpr int columnsPerStop = 3;
    const auto& state = scene.state;
    const auto& curve = state.curves[index];
    const auto width = float (state.geometry.width);

    juce::ColourGradient run;
    run.point1 = { state.magnifier.apply (0.0f), 0.0f };
    run.point2 = { state.magnifier.apply (width), 0.0f };
    run.isRadial = false;

    // Runs past the last column so that the final stop is exactly 1: with 100 columns the stops
    // are at 0, 3 and so on to 99, then 102, which is clamped. The masking lookup is clamped as
    // well, to stay within the columns.
    for (int column = 0; column < scene.numColumns + columnsPerStop; column += columnsPerStop)
    {
        const float position = std::min (float (column) / float (scene.numColumns), 1.0f);
        float strength = coverage * curve.alpha;

        if (state.masking)
        {
            const float masked = rise (0.0f, 1.0f, scene.getMasking (index, std::min (column, scene.numColumns - 1)));
            // A tenth of the strength always remains, so a fully masked stretch is still faintly
            // visible.
            strength *= 0.1f + 0.9f * (state.maskingInverted ? masked : 1.0f - masked);
        }

        const float vignette = 0.1f + 0.9f * getStrengthAcross (scene.grid.curveVignette, position * width);
        run.addColour (position,
                       getSpectrumColourAt (curve.colour, position).withAlpha (getOpacity (strength) * vignette));
    }

    return run;
}

static void paintCurve (juce::Graphics& g, const PlotScene& scene, size_t index)
{
    const auto& state = scene.state;
    const auto& curve = state.curves[index];
    const auto height = float (state.geometry.height);
    // The base is 4 pixels below the plot, so the outline is out of sight where the curve drops
    // off the lower edge.
    const float columnWidth = float (state.geometry.width) / float (scene.numColumns), below = height + 4.0f;
    juce::Path area;
    area.startNewSubPath (state.magnifier.apply (0.0f), below);

    for (int column = 0; column < scene.numColumns; ++column)
        area.lineTo (state.magnifier.apply (float (column) * columnWidth),
                     std::min (scene.getCurveY (index, column), below));

    area.lineTo (area.getCurrentPosition().x, below);

    // Dims the curves already painted behind this one, so it has to come before this curve's own
    // colours.
    if (state.ridge > 0.0f)
    {
        g.setColour (state.background.withAlpha (state.ridge));
        g.fillPath (area);
    }

    if (curve.style != 0.0f)
    {
        // The sign of the style selects the density: 1 gives 0.55 * 0.35, about 0.19, and -1 gives
        // 0.55 * 0.9, about 0.5.
        g.setGradientFill (makeColourRun (scene, index,
                                          0.55f * std::abs (curve.style) * (curve.style > 0.0f ? 0.35f : 0.9f)));
        g.fillPath (area);
    }

    g.setGradientFill (makeColourRun (scene, index, 0.9f));
    g.strokePath (area, juce::PathStrokeType (1.3f * state.getLineThickness(), juce::PathStrokeType::beveled));
}

static void paintDcBar (juce::Graphics& g, const PlotScene::State& state, const PlotScene::Curve& curve)
{
    const float thickness = state.getLineThickness();
    const float strength = curve.alpha * (curve.dcY < state.getDividerY() ? 1.0f : 0.3f);
    const auto colour = getSpectrumColourAt (curve.colour, 0.0f);
    // With the plot's full height below dcY, the bar reaches the lower edge wherever in the plot
    // it starts.
    const juce::Rectangle bar (0.0f, curve.dcY, 7.0f * thickness, float (state.geometry.height));

    g.setColour (colour.withAlpha (getOpacity (0.3f * strength)));
    g.fillRect (bar);
    g.setColour (colour.withAlpha (getOpacity (strength)));
    g.fillRect (bar.withHeight (2.0f * thickness).translated (0.0f, -thickness));
}

static void paintCrosshair (juce::Graphics& g, const PlotScene::State& state)
{
    const auto pointer = state.pointer.toInt();
    const auto colour = juce::Colours::white.withAlpha (0.6f * state.crosshair);
    g.setColour (colour);
    g.fillRect (pointer.x, 0, 1, state.geometry.height);
    g.fillRect (0, pointer.y, state.geometry.width, 1);
    // Harmonics are fainter than the pointer's lines: 0.6 * 0.4 = 0.24 for a full crosshair.
    // Entries of 0 or less are skipped below.
    g.setColour (colour.withMultipliedAlpha (0.4f));

    for (const float x : state.harmonicX)
        if (x > 0.0f)
            g.fillRect (int (state.magnifier.apply (x)), 0, 1, state.geometry.height);
}

void paintInSoftware (juce::Graphics& g, const PlotScene& scene)
{
    const auto& state = scene.state;
    g.fillAll (state.background);
    paintGrid (g, scene, scene.grid.lines, juce::Colour (PlotScene::lineColour));
    paintGrid (g, scene, scene.grid.audibleLimits, juce::Colour (PlotScene::audibleLimitColour));

    for (auto index = numCurves; index-- > 0;)
        if (const auto& curve = state.curves[index]; curve.alpha > 0.0f && curve.minX < curve.maxX)
            paintCurve (g, scene, index);

    // The curves fade out above the labels of the frequencies.
    const auto& vignette = scene.grid.curveVignette;
    g.setGradientFill (juce::ColourGradient::vertical (state.background.withAlpha (0.0f), vignette.inner.getBottom(),
                                                       state.background.withAlpha (0.9f), vignette.outer.getBottom()));
    g.fillRect (juce::Rectangle (state.geometry.width, state.geometry.height)
                    .withTop (int (vignette.inner.getBottom())));

    if (state.crosshair > 0.0f)
        paintCrosshair (g, state);

    // Painted after the fade, so the bars keep their strength down to the lower edge. A curve with
    // an alpha of 0 gets a fully transparent bar.
    for (auto index = numCurves; index-- > 0;)
        paintDcBar (g, state, state.curves[index]);
}

} // namespace qelt::lumen
