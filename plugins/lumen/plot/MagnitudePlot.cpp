/*
 * Turns curves of levels over frequency into one value for each column, packs these into the
 * texels of a scene, and has the scene drawn by OpenGL or in software. setCurve() and setMasking()
 * only store data and mark it as new. update() then advances the fades, packs what is new and
 * compares the scene's state with the last one, so that a frame is requested only if something
 * visible has changed. setGeometry() sizes the columns and the texels alike and therefore packs
 * everything again at once.
 */
#include "lumen/plot/MagnitudePlot.h"
#include "lumen/engine/MonotoneTangents.h"
#include "lumen/plot/OpenGLPlot.h"
#include "qelt/core/Constants.h"

namespace qelt::lumen
{

// Returns true only if new data was taken over. Lists of unequal length and numbers beyond the
// limits leave the old curve standing, and so does a NaN, as it fails the comparison.
bool PlotLayer::setData (const std::vector<double>& newFrequencies, const std::vector<double>& values)
{
    const auto allBelow = [] (auto& numbers, double limit)
    {
        return std::ranges::all_of (numbers, [=] (double x) { return std::abs (x) < limit; });
    };

    // Decided before the frequencies are overwritten, and spares taking the logarithms again when
    // only the values differ.
    const bool onSameFrequencies = newFrequencies == frequencies;

    if ((onSameFrequencies && values == curve.ys) || values.size() != newFrequencies.size()
         || ! allBelow (values, 200000.0) || ! allBelow (newFrequencies, 10000000.0))
        return false;

    if (! onSameFrequencies)
    {
        frequencies = newFrequencies;
        curve.xs.resize (frequencies.size());
        std::ranges::transform (frequencies, curve.xs.begin(), [] (double f) { return std::log (f); });
    }

    curve.ys = values;

    // The slopes have to match the new values before resample() reads the curve.
    if (tangents == Tangents::monotone)
        computeMonotoneTangents (curve.xs, curve.ys, curve.slopes);
    else
        curve.computeSlopes (curve.ys, curve.slopes);

    resample();
    return true;
}

void PlotLayer::setGeometry (const PlotGeometry& newGeometry)
{
    geometry = newGeometry;
    resample();
}

void PlotLayer::resample()
{
    // Columns that no data reaches keep the floor, which getValueTextAt() shows as -inf.
    columns.assign (size_t (std::min (geometry.width, PlotScene::maxColumns)), float (floorDb));

    if (curve.xs.size() < 2)
        return;

    const double left = std::log (geometry.minFrequency);
    // Columns are evenly spaced in the logarithm of the frequency, with column 0 at the lowest
    // frequency.
    const double step = (std::log (geometry.maxFrequency) - left) / double (columns.size());

    for (size_t column = 0, segment = 0; column < columns.size(); ++column)
    {
        const double x = left + double (column) * step;
        // As x only rises, the search goes on from the last segment instead of starting over.
        segment = curve.findSegment (x, segment);

        if (segment + 1 < curve.xs.size())
            columns[column] = float (curve.maxInRange (x, 0.5 * step, segment));
    }
}

float PlotLayer::getValueAt (float x) const
{
    if (columns.empty())
        return float (floorDb);

    const auto count = int (columns.size());
    // There may be fewer columns than pixels: if 2000 columns shared 4000 pixels, x = 1000 would
    // read column 500. The clamp lets an x beyond the edges read the outermost column. A width of
    // 0 has no columns and has returned above, before the division.
    return columns[size_t (std::clamp (int (x * float (count) / float (geometry.width)), 0, count - 1))];
}

//==============================================================================
/** Insets and fades in the order left, top, right, bottom. */
static PlotScene::Vignette makeVignette (const PlotGeometry& geometry, std::array<float, 4> insets,
                                         std::array<float, 4> fades)
{
    const auto shrink = [&] (juce::Rectangle<int> area, const std::array<float, 4>& by)
    {
        // juce::BorderSize wants top, left, bottom, right, hence the changed order of the indices.
        return juce::BorderSize (geometry.pixels (by[1]), geometry.pixels (by[0]), geometry.pixels (by[3]),
                                 geometry.pixels (by[2]))
                   .subtractedFrom (area);
    };

    const auto outer = shrink ({ geometry.width, geometry.height }, insets);
    // The fades count from the outer rectangle: a left inset of 46 with a fade of 30 puts the
    // inner edge at 76, before scaling.
    return { outer.toFloat(), shrink (outer, fades).toFloat() };
}

static PlotScene::Grid makeGrid (const PlotGeometry& geometry)
{
    const auto width = float (geometry.width), bottom = float (geometry.height - geometry.pixels (20));
    PlotScene::Grid grid;
    grid.lineVignette = makeVignette (geometry, { 46, 10, 18, 30 }, { 30, 30, 18, 20 });
    grid.curveVignette = makeVignette (geometry, { 36, 0, 0, 34 }, { 60, 0, 50, 50 });

    // The step grows tenfold at each decade: 10, 20 to 100, then 200 to 1000, then 2000 to 10000,
    // and from there on by 10000.
    for (int frequency = 10, step = 10; float (frequency) < geometry.maxFrequency; frequency += step)
    {
        const float x = geometry.xOfFrequency (float (frequency));

        if (frequency == 20 || frequency == 20000)
            for (float y = 0.0f; y < bottom; y += 4.0f * geometry.scale)
                grid.audibleLimits.emplace_back (x, y, x, y + 2.0f * geometry.scale);
        else if (x >= 0.0f)
            grid.lines.emplace_back (x, 0.0f, x, bottom);

        if (frequency == 10 * step && step < 10000)
            step *= 10;
    }

    // Rounds inwards to tens, so that the lines stay within the range: -67 to 12 dB gives lines
    // from -60 to 10.
    const int lowest = 10 * int (std::ceil (geometry.minLevel / 10.0f));
    const int highest = 10 * int (std::floor (geometry.maxLevel / 10.0f));

    // A span of exactly 40 dB gets a line every 5 dB, any other every 10.
    for (int level = highest; level >= lowest; level -= highest - lowest == 40 ? 5 : 10)
        grid.lines.emplace_back (0.0f, geometry.yOfLevel (float (level)), width, geometry.yOfLevel (float (level)));

    return grid;
}

MagnitudePlot::MagnitudePlot (bool useOpenGl)
{
    setOpaque (true);
    scene.state.background = getBackgroundColour();

    if (useOpenGl)
        openGl = std::make_unique<OpenGLPlot> (*this);
}

// Defined here, where OpenGLPlot is a complete type that the pointer can delete.
MagnitudePlot::~MagnitudePlot() = default;

void MagnitudePlot::setGeometry (const PlotGeometry& geometry)
{
    if (geometry == getGeometry())
        return;

    scene.state.geometry = geometry;
    scene.grid = makeGrid (geometry);
    scene.numColumns = std::min (geometry.width, PlotScene::maxColumns);
    // Row by row, first the levels of the curves and then their masking, each row numColumns long.
    scene.texels.resize (2 * numCurves * size_t (scene.numColumns));

    for (size_t i = 0; i < numCurves; ++i)
    {
        curves[i].levels.setGeometry (geometry);
        curves[i].masking.setGeometry (geometry);
        // The rows have moved within the texels, so both kinds must be packed again even though
        // the data is the same. The result of packCurve() is not needed, as a frame is requested
        // in any case.
        curves[i].levelsAreNew = curves[i].maskingIsNew = true;
        packCurve (i, scene.state.curves[i]);
    }

    setSize (geometry.width, geometry.height);
    requestFrame();
}

void MagnitudePlot::setCurve (size_t index, const std::vector<double>& frequencies, const std::vector<double>& levels,
                              double dcLevel)
{
    // The mark is only ever added to here, so that a second call with the same data before the
    // next update() does not cancel a pending change.
    curves[index].levelsAreNew |= curves[index].levels.setData (frequencies, levels);
    curves[index].dcLevel = float (dcLevel);
}

void MagnitudePlot::setMasking (size_t index, const std::vector<double>& frequencies, const std::vector<double>& values)
{
    curves[index].maskingIsNew |= curves[index].masking.setData (frequencies, values);
}

juce::Colour MagnitudePlot::getBackgroundColour() const
{
    return juce::Colour (0xff232527).withMultipliedBrightness (options.highContrast ? 0.95f : 1.15f);
}

juce::String MagnitudePlot::getValueTextAt (size_t index, float x) const
{
    const float level = curves[index].levels.getValueAt (x);

    // The offset is added only above the floor, so that silence does not turn into a number.
    return (options.masking && curves[index].masking.getValueAt (x) < -30.0f ? "M " : "")
         + (level > floorDb ? getLevelText (level + options.curves[index].offsetDb) : "-inf dB");
}

//==============================================================================
/** The pixel row in which a curve shows a level. */
float MagnitudePlot::getRow (const CurveOptions& curve, float level) const
{
    float y = -getGeometry().yOfLevel (level + curve.offsetDb);
    y = curve.centred ? float (getGeometry().height) / 2.0f - y : y;
    return curve.inverted ? -y : y;
}

/** Says whether a texel has changed. */
bool MagnitudePlot::packRow (size_t row, const PlotLayer& layer, const CurveOptions& curve)
{
    // The layer has as many columns as a row has texels, since setGeometry() derives both from the
    // same width. Otherwise this would run into the next row.
    auto texel = scene.texels.begin() + std::ptrdiff_t (row) * scene.numColumns;
    bool changed = false;

    for (const float level : layer.getColumns())
    {
        const auto packed = packPlotValue (getRow (curve, level));
        // Each texel is written even after a difference has been found.
        changed |= std::exchange (*texel++, packed) != packed;
    }

    return changed;
}

/** Says whether the part of the curve that lies inside the plot looks different now. */
bool MagnitudePlot::packCurve (size_t index, PlotScene::Curve& shown)
{
    // The lower two curves are a little darker where they are heard.
    static constexpr float maskingOffsetsDb[numCurves] = { 0.0f, 0.0f, -20.0f, -20.0f };

    const auto& geometry = getGeometry();
    const auto& wanted = options.curves[index];
    auto& curve = curves[index];
    bool changed = false;

    // With masking switched off the texels are still kept current, but the change is not reported.
    // Switching it on changes the state and so brings the frame.
    if (std::exchange (curve.maskingIsNew, false))
        changed = packRow (numCurves + index, curve.masking,
                           { .offsetDb = geometry.maxLevel + maskingOffsetsDb[index] })
               && options.masking;

    // An altered option, such as the offset, moves the texels just as new data does.
    if (std::exchange (curve.levelsAreNew, false) || wanted != curve.packed)
    {
        curve.packed = wanted;
        changed |= packRow (index, curve.levels, wanted);
        int first = -1, last = -1;
        auto top = float (geometry.height);

        for (int column = 0; column < scene.numColumns; ++column)
        {
            if (const float y = scene.getCurveY (index, column); y <= float (geometry.height))
            {
                first = first < 0 ? column : first;
                last = column;
                top = std::min (top, y);
            }
        }

        const int margin = geometry.pixels (4);
        // Columns are converted to pixels and widened by a margin for the line. With 1000 columns
        // on 1000 pixels, columns 100 to 199 and a margin of 4 give 96 to 204. Without a visible
        // column both ends are 0, and the return below reports no change.
        shown.minX = first < 0 ? 0 : std::max (0, geometry.width * first / scene.numColumns - margin);
        shown.maxX = first < 0 ? 0 : geometry.width * (last + 1) / scene.numColumns + margin;
        shown.minY = int (top) - margin;
    }

    return changed && shown.minX < shown.maxX;
}

/** The fades take the steps of a screen with 60 frames a second, however fast frames are really drawn. */
void MagnitudePlot::animate (double seconds)
{
    static constexpr double frameSeconds = 1.0 / 60.0, longestPause = 0.25, zoomTolerance = 0.001;
    // Indexed by PlotStyle, so the order has to follow that enum.
    static constexpr double styleValues[] = { 0.0, -0.5, -1.0, 1.0 };

    const auto step = [&] (double length)
    {
        const double curveRate = Smoother::getRate (options.fastAnimations ? 0.1 : 0.0005);
        const double pointerRate = Smoother::getRate (options.fastAnimations ? 0.1 : 0.004);

        for (size_t i = 0; i < numCurves; ++i)
        {
            // Masking needs the flat fill to show on.
            const auto style = options.curves[i].style;
            const auto drawnStyle = options.masking && style == PlotStyle::halfFill ? PlotStyle::fill : style;
            curves[i].alpha.advance (options.getLineAlpha (i), length, curveRate);
            curves[i].style.advance (styleValues[int (drawnStyle)], length, curveRate);
        }

        ridge.advance (options.ridgeLines, length, curveRate);
        crosshair.advance (options.crosshair, length, pointerRate);
        zoom.advance (options.magnify, length, pointerRate, zoomTolerance);
    };

    // The optional is empty only on the first call, which takes one step of no length before time
    // is counted.
    if (! secondsToAnimate)
        step (0.0);

    // A pause counts for at most 0.25 s, or 15 steps. What is left over waits for the next call:
    // 40 ms make two steps and leave about 6.7 ms.
    secondsToAnimate = secondsToAnimate.value_or (0.0) + std::min (seconds, longestPause);

    for (; *secondsToAnimate >= frameSeconds; *secondsToAnimate -= frameSeconds)
        step (frameSeconds);
}

void MagnitudePlot::update (double seconds)
{
    if (openGl != nullptr && openGl->hasFailed())
    {
        // From here on requestFrame() and paint() use the software path. The repaint brings the
        // present scene back even if nothing else changes.
        openGl.reset();
        repaint();
    }

    animate (seconds);
    // Changes go into a copy, so that the old state remains for the comparison at the end. The
    // texels are written in place, and packCurve() reports on them instead.
    auto state = scene.state;
    const auto& geometry = state.geometry;
    bool curvesChanged = false;

    for (size_t i = 0; i < numCurves; ++i)
    {
        auto& shown = state.curves[i];
        curvesChanged |= packCurve (i, shown);
        shown.colour = options.curves[i].colour;
        shown.alpha = curves[i].alpha.getValue();
        shown.style = curves[i].style.getValue();

        const float dcY = getRow (options.curves[i], curves[i].dcLevel);
        // Steps of a sixteenth of a pixel keep tiny movements from requesting frames: 100.04
        // becomes 100.0625. All positions far below the plot become one.
        shown.dcY = std::min (std::round (dcY * 16.0f) / 16.0f, float (geometry.height + geometry.pixels (4)));
    }

    state.background = getBackgroundColour();
    state.masking = options.masking;
    state.maskingInverted = options.maskingInverted;
    state.highQuality = options.highQuality;
    state.darkenScreenCenter = options.darkenScreenCenter;
    state.ridge = ridge.getValue();
    state.crosshair = crosshair.getValue();
    // Without zoom the pointer's x is left out, as it is below without a crosshair, so that moving
    // the pointer alone does not change the state.
    state.magnifier = zoom.getValue() > 0.0f ? Magnifier { zoom.getValue(), float (options.pointer.x) } : Magnifier();
    state.pointer = state.crosshair > 0.0f ? options.pointer.toFloat() : juce::Point<float>();
    state.harmonicX = {};

    // Begins with the second harmonic: a pointer at 100 Hz marks 200, 300 and so on. If they are
    // off, the entries stay at 0.
    for (size_t i = 0; i < state.harmonicX.size() && options.harmonics && state.crosshair > 0.0f; ++i)
        state.harmonicX[i] = geometry.xOfFrequency (float (i + 2) * geometry.getPointAt (state.pointer).frequency);

    // The exchange has to stand first, since the new state must be stored even if curvesChanged
    // alone would decide.
    if (std::exchange (scene.state, state) != state || curvesChanged)
        requestFrame();
}

void MagnitudePlot::requestFrame()
{
    ++numFramesRequested;

    if (openGl != nullptr)
        openGl->show (scene);
    else
        repaint();
}

void MagnitudePlot::paint (juce::Graphics& g)
{
    // Software also fills in until the OpenGL context is attached.
    if (openGl == nullptr || ! openGl->isAttached())
        paintInSoftware (g, scene);
}

} // namespace qelt::lumen
