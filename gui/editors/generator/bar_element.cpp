#include "gui/editors/generator/bar_element.h"
#include "gui/controls/popup_menu.h"
#include "gui/core/global_settings.h"
#include "gui/graph/graph_editor.h"
#include "gui/style/painter.h"
#include <cmath>

void ZBarGraphElement::Paint(ZGraphEditor& graph, ZDrawer& drawer)
{
    constexpr uint8_t BarAlpha = 220;
    const ZRect inner = ZInsets{1, 1, 1, 1}.Shrink(graph.GetPlotRect());
    const ZGraphViewRange& view = graph.GetView();
    const double width = inner.Width() / (view.maxX - view.minX), height = inner.Height() / (view.maxY - view.minY);
    const int32_t count = GetCount();
    const ZClipScope clip(drawer, inner);
    if (count <= 0 || width < count || clip.IsEmpty())
        return;

    // However far the graph is zoomed, edges stay within reach of the integers.
    const auto toColumn = [&](int32_t index) {
        return inner.left + int32_t(std::clamp(index * width / count - view.minX * width, -1e6, 1e6));
    };
    const auto toRow = [&](double value) {
        const double level = ((value - minimum) / (maximum - minimum) - view.minY) * height;
        return inner.bottom - int32_t(std::clamp(level, 0.0, inner.Height() - 1.0));
    };
    const ZColor barColor = Faded(GetColor(graph), BarAlpha);
    for (int32_t i = 0; i < count; ++i) {
        const ZRect column{toColumn(i), inner.top, toColumn(i + 1) - 1, inner.bottom};
        if (column.Intersected(inner).IsEmpty())
            continue;
        const int32_t gap = column.Width() > 2;
        const ZRect bar{column.left + gap, toRow(GetValue(i)), column.right - gap, toRow(0)};
        PaintBar(drawer, i, column, WithOrderedCorners(bar), barColor);
    }
}

void ZBarGraphElement::PaintBar(ZDrawer& drawer, int32_t, const ZRect&, const ZRect& bar, ZColor color)
{
    drawer.FillRectangle(bar, color, ZBlendMode::AlphaBlend);
}

int32_t ZBarGraphElement::GetIndexAt(int32_t x) const
{
    const double count = GetCount();
    return int32_t(std::clamp(std::floor(count * GetMapping().x.ToValue(x)), -1.0, count));
}

double ZBarGraphElement::GetValueAt(double y) const
{
    double share = std::clamp(GetMapping().y.ToValue(y), 0.0, 1.0);
    if (quantization >= 2)
        share = std::round(share * (quantization - 1)) / (quantization - 1);
    return std::lerp(minimum, maximum, share);
}

bool ZBarGraphElement::ProcessEvent(ZGraphEditor& graph, const ZMouseInput& input)
{
    switch (input.kind) {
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
    if (Stroke& stroke = found->second; input.HasCtrl() && !stroke.isResetting)
        FineTune(graph, stroke, input);
    else
        DrawTo(stroke, input.point);
    return true;
}

bool ZBarGraphElement::OnRightPress(ZGraphEditor& graph, const ZMouseInput& input)
{
    if (input.HasOnly(ZModifier::Control) != ZGlobalSettings::Get().rightClickDefault)
        DrawTo(m_strokes[input.touchPoint] = {true, input.point}, input.point);
    else if (const int32_t index = GetIndexAt(input.point.x); IsBar(index))
        ShowParameterMenu(graph, [this, index] {
            SetValue(index, 0);
            NotifyChange();
        });
    return true;
}

// A fast pointer jumps over bars: they take their values from the straight line of its way.
void ZBarGraphElement::DrawTo(Stroke& stroke, ZPoint point)
{
    const ZPoint from = std::exchange(stroke.point, point);
    const int32_t first = GetIndexAt(from.x), last = GetIndexAt(point.x);
    const int32_t distance = std::abs(last - first), direction = last < first ? -1 : 1;
    bool hasChanged = false;
    for (int32_t step = std::min(distance, 1); step <= distance; ++step) {
        const int32_t index = first + step * direction;
        if (!IsBar(index))
            continue;
        const double y = step == distance ? point.y : std::lerp(from.y, point.y, double(step) / distance);
        SetValue(index, stroke.isResetting ? 0 : float(GetValueAt(y)));
        hasChanged = true;
    }
    if (hasChanged)
        NotifyChange();
}

void ZBarGraphElement::FineTune(ZGraphEditor& graph, Stroke& stroke, const ZMouseInput& input)
{
    constexpr double SharePerPixel = 0.001;
    if (const int32_t index = GetIndexAt(input.point.x); !stroke.tunedBar && IsBar(index))
        stroke.tunedBar = index;
    const int32_t rise = stroke.point.y - input.point.y;
    if (!stroke.tunedBar || rise == 0)
        return;
    stroke.point = graph.MoveCursorTo(stroke.point, input.point, input.touchPoint != 0);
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
