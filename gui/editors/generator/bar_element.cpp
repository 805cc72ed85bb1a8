/*
 * Paints values as bars and turns pointer strokes into new values, which derived classes store.
 * The calculations are made for upright bars; transposed ones are converted at the borders, by
 * toPlot when painting and by ToShares when reading the pointer. ProcessEvent keeps a stroke for
 * each touch point from press to release, and hands its moves to DrawTo or FineTune. Both write
 * through SetValue and then notify.
 */
#include "gui/editors/generator/bar_element.h"
#include "gui/controls/popup_menu.h"
#include "gui/core/global_settings.h"
#include "gui/graph/graph_editor.h"
#include "gui/style/painter.h"
#include <cmath>

void ZBarGraphElement::Paint(ZGraphEditor& graph, ZDrawer& drawer)
{
    constexpr uint8_t BarAlpha = 220;
    const ZRect plot = ZInsets{1, 1, 1, 1}.Shrink(graph.GetPlotRect());
    // Transposed bars are laid out like upright ones, and then turned into the plot.
    const ZRect inner = isTransposed ? ZRect::OfSize(plot.Height(), plot.Width()) : plot;
    const auto toPlot = [&](const ZRect& upright) {
        if (!isTransposed)
            return upright;
        // A quarter turn: the bottom of an upright bar becomes its left end. In a plot of 200 x
        // 100 at the origin, a bar at 10..19 across and 150..200 down comes to lie at 0..50 across
        // and 10..19 down.
        return ZRect{
            plot.right - upright.bottom, plot.top + upright.left, plot.right - upright.top, plot.top + upright.right};
    };
    ZGraphViewRange view = graph.GetView();
    // The first bar is at the top, while y grows upwards, hence the 1 - y. A view of y = 0.75..1
    // thus shows the first quarter of the bars, 0..0.25.
    if (isTransposed)
        view = {1 - view.maxY, 1 - view.minY, view.minX, view.maxX};
    // The size that the whole graph would have at this zoom: 400 pixels that show x = 0.25..0.5
    // give a width of 1600.
    const double width = inner.Width() / (view.maxX - view.minX), height = inner.Height() / (view.maxY - view.minY);
    const int32_t count = GetCount();
    const ZClipScope clip(drawer, plot);
    // Without bars there is nothing to divide by, and with less than a pixel for each they could
    // not be told apart.
    if (count <= 0 || width < count || clip.IsEmpty())
        return;

    // However far the graph is zoomed, edges stay within reach of the integers.
    const auto toColumn = [&](int32_t index) {
        return inner.left + int32_t(std::clamp(index * width / count - view.minX * width, -1e6, 1e6));
    };
    const auto toRow = [&](double value) {
        // With a range of -1..1, an unzoomed height of 200 and a value of 0, the level is 100.
        // Minimum and maximum have to differ.
        const double level = ((value - minimum) / (maximum - minimum) - view.minY) * height;
        return inner.bottom - int32_t(std::clamp(level, 0.0, inner.Height() - 1.0));
    };
    const ZColor barColor = Faded(GetColor(graph), BarAlpha);
    for (int32_t i = 0; i < count; ++i) {
        const ZRect column{toColumn(i), inner.top, toColumn(i + 1) - 1, inner.bottom};
        if (column.Intersected(inner).IsEmpty())
            continue;
        // A pixel is left free on either side, unless the column is so narrow that nothing would
        // remain of the bar.
        const int32_t gap = column.Width() > 2;
        // A value below the default puts the first row beneath the second, which is why the
        // corners are put in order before painting.
        const ZRect bar{column.left + gap, toRow(GetValue(i)), column.right - gap, toRow(defaultValue)};
        const ZColor shade = hasTwoShades ? Faded(barColor, i % 2 ? 80 : 100) : barColor;
        PaintBar(drawer, i, toPlot(column), toPlot(WithOrderedCorners(bar)), shade);
    }
}

void ZBarGraphElement::PaintBar(ZDrawer& drawer, int32_t, const ZRect&, const ZRect& bar, ZColor color)
{
    drawer.FillRectangle(bar, color, ZBlendMode::AlphaBlend);
}

ZPointF ZBarGraphElement::ToShares(double x, double y) const
{
    const ZPointF shares{GetMapping().x.ToValue(x), GetMapping().y.ToValue(y)};
    // The reverse of the turn in Paint; the two have to be changed together.
    return isTransposed ? ZPointF{1 - shares.y, shares.x} : shares;
}

int32_t ZBarGraphElement::GetIndexAt(ZPoint point) const
{
    const double count = GetCount();
    // Rounding down matters left of the bars: with 8 bars a share of -0.01 gives -0.08 and so -1,
    // where plain truncation would hit bar 0.
    return int32_t(std::clamp(std::floor(count * ToShares(point.x, point.y).x), -1.0, count));
}

double ZBarGraphElement::GetValueAt(double x, double y) const
{
    double share = std::clamp(ToShares(x, y).y, 0.0, 1.0);
    // With 5 levels a share of 0.6 becomes 2.4, then 2, and so 0.5. A single level would divide by
    // zero.
    if (quantization >= 2)
        share = std::round(share * (quantization - 1)) / (quantization - 1);
    return std::lerp(minimum, maximum, share);
}

bool ZBarGraphElement::ProcessEvent(ZGraphEditor& graph, const ZMouseInput& input)
{
    switch (input.kind) {
    // The stroke starts and ends at the same point, so the code below sets just the bar under the
    // pointer.
    case ZInput::LeftDown: m_strokes[input.touchPoint] = {false, input.point}; break;
    case ZInput::RightDown: return OnRightPress(graph, input);
    case ZInput::Move: break;
    case ZInput::LeftUp: return m_strokes.erase(input.touchPoint);
    // Taken in any case: the graph would open its own menu.
    case ZInput::RightUp: m_strokes.erase(input.touchPoint); return true;
    case ZInput::Leave: m_strokes.clear(); return false;
    default: return false;
    }
    const auto found = m_strokes.find(input.touchPoint);
    if (found == m_strokes.end())
        return false;
    // Ctrl is read anew at each event, so a stroke can change between drawing and fine-tuning. A
    // resetting stroke ignores it.
    if (Stroke& stroke = found->second; input.HasCtrl() && !stroke.isResetting)
        FineTune(graph, stroke, input);
    else
        DrawTo(stroke, input.point);
    return true;
}

bool ZBarGraphElement::OnRightPress(ZGraphEditor& graph, const ZMouseInput& input)
{
    // The setting swaps the two actions: when it is off, Ctrl resets at once and a plain click
    // opens the menu; when it is on, it is the other way round.
    if (input.HasOnly(ZModifier::Control) != ZGlobalSettings::Get().rightClickDefault)
        DrawTo(m_strokes[input.touchPoint] = {true, input.point}, input.point);
    else if (const int32_t index = GetIndexAt(input.point); IsBar(index))
        ShowParameterMenu(graph, [this, index] {
            SetValue(index, float(defaultValue));
            NotifyChange();
        });
    return true;
}

// A fast pointer jumps over bars: they take their values from the straight line of its way.
void ZBarGraphElement::DrawTo(Stroke& stroke, ZPoint point)
{
    const ZPoint from = std::exchange(stroke.point, point);
    const int32_t first = GetIndexAt(from), last = GetIndexAt(point);
    const int32_t distance = std::abs(last - first), direction = last < first ? -1 : 1;
    bool hasChanged = false;
    // The bar where the way begins was handled by the event before, so it is skipped unless the
    // pointer is still on it. From bar 2 to bar 5, the steps 1 to 3 set bars 3, 4 and 5.
    for (int32_t step = std::min(distance, 1); step <= distance; ++step) {
        const int32_t index = first + step * direction;
        if (!IsBar(index))
            continue;
        // The comparison also covers a distance of 0, which would otherwise be divided by.
        const double way = step == distance ? 1 : double(step) / distance;
        const double value = GetValueAt(std::lerp(from.x, point.x, way), std::lerp(from.y, point.y, way));
        SetValue(index, float(stroke.isResetting ? defaultValue : value));
        hasChanged = true;
    }
    if (hasChanged)
        NotifyChange();
}

void ZBarGraphElement::FineTune(ZGraphEditor& graph, Stroke& stroke, const ZMouseInput& input)
{
    constexpr double SharePerPixel = 0.001;
    // The bar is chosen once for the stroke, so drifting over a neighbour doesn't change that one.
    if (const int32_t index = GetIndexAt(input.point); !stroke.tunedBar && IsBar(index))
        stroke.tunedBar = index;
    const int32_t rise = isTransposed ? input.point.x - stroke.point.x : stroke.point.y - input.point.y;
    if (!stroke.tunedBar || rise == 0)
        return;
    stroke.point = graph.MoveCursorTo(stroke.point, input.point, input.touchPoint != 0);
    // With a range of -1..1, a rise of 10 pixels adds 10 * 2 * 0.001 = 0.02.
    const double value = GetValue(*stroke.tunedBar) + rise * (maximum - minimum) * SharePerPixel;
    SetValue(*stroke.tunedBar, float(std::clamp(value, minimum, maximum)));
    NotifyChange();
}

std::optional<ZCursor> ZBarGraphElement::GetCursor(const ZGraphEditor& graph, ZPoint) const
{
    if (!m_strokes.contains(0))
        return ZCursor::Arrow;
    return graph.GetModifierKeys() & ZModifier::Control ? ZCursor::Hollow : ZCursor::Pen;
}
