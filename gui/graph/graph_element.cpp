#include "gui/graph/graph_element.h"
#include "gui/graph/graph_editor.h"
#include <algorithm>
#include <cmath>

ZGraphMapping ZGraphMapping::Between(double low, double high, int32_t lowPixel, int32_t highPixel)
{
    const double scale = (highPixel - lowPixel) / (high - low);
    return {-low, std::isnormal(scale) ? scale : 1, double(lowPixel)};
}

int32_t ZGraphMapping::ToWholePixel(double value) const
{
    // In this order of the operands, a NaN gives the bound.
    return int32_t(std::lround(std::max(-1e6, std::min(1e6, ToPixel(value)))));
}

ZGraphElement::~ZGraphElement()
{
    if (m_graph)
        m_graph->RemoveElement(*this);
}

void ZGraphElement::Invalidate()
{
    if (m_graph)
        m_graph->Invalidate();
}

ZColor ZGraphElement::GetColor(const ZGraphEditor& graph) const
{
    const ZColor styled = graph.GetStyleColor(color);
    ZColor result = fixedColor.alpha ? fixedColor : styled;
    int32_t alpha = int32_t(std::clamp(result.alpha * opacity, 0.f, 255.f));
    if (fixedColor.alpha)
        alpha = (alpha + 1) * styled.alpha >> 8;
    result.alpha = uint8_t(std::max(alpha, 1));
    return result;
}

void ZGraphElement::UpdateMapping(ZGraphEditor& graph)
{
    const ZGraphDataRange data = GetDataRange();
    const ZGraphViewRange whole;
    const ZGraphViewRange& x = followsZoom.x ? graph.GetView() : whole;
    const ZGraphViewRange& y = followsZoom.y ? graph.GetView() : whole;
    const ZRect plot = graph.GetPlotRect();
    m_mapping.x = ZGraphMapping::Between(
        std::lerp(data.minX, data.maxX, x.minX), std::lerp(data.minX, data.maxX, x.maxX), plot.left, plot.right);
    m_mapping.y = ZGraphMapping::Between(
        std::lerp(data.minY, data.maxY, y.minY), std::lerp(data.minY, data.maxY, y.maxY), plot.bottom, plot.top);
}

void ZGraphDataElement::NotifyChange()
{
    Invalidate();
    OnChange.ExecuteImmediately({this});
}

// Not every drawer has lines wider than a pixel. Here the band is the same in all of them.
static void PaintBand(ZDrawer& drawer, const ZPointFArray& points, const ZPen& pen)
{
    const auto fill = [&](double x, int32_t top, int32_t bottom, double coverage) {
        ZColor color = pen.color;
        color.alpha = uint8_t(std::lround(color.alpha * coverage));
        drawer.FillRectangle({int32_t(x), top, int32_t(x), bottom}, color, pen.mode);
    };
    const auto count = int32_t(points.size());
    for (int32_t i = 0; i < count; ++i) {
        // Steep parts keep their thickness when each column reaches as far as its neighbours.
        const auto first = points.begin() + std::max(i - pen.width / 2, 0);
        const auto last = points.begin() + std::min(i + (pen.width - 1) / 2, count - 1);
        const auto [highest, lowest] = std::ranges::minmax(std::ranges::subrange(first, last + 1), {}, &ZPointF::y);
        const double top = highest.y + 0.5 - pen.width / 2.0, bottom = lowest.y + 0.5 + pen.width / 2.0;
        const auto topRow = int32_t(std::floor(top)), bottomRow = int32_t(std::floor(bottom));
        fill(points[i].x, topRow, topRow, topRow + 1 - top);
        if (bottomRow - topRow > 1)
            fill(points[i].x, topRow + 1, bottomRow - 1, 1);
        fill(points[i].x, bottomRow, bottomRow, bottom - bottomRow);
    }
}

void PaintFilledCurve(ZDrawer& drawer, const ZPointFArray& points, int32_t baseline, ZColor fill, const ZPen& pen)
{
    struct UniformColors : ZGraphColors {
        bool IsUniform() const override { return true; }
        ZColor GetFirstColor(double) const override { return color; }
        ZColor GetSecondColor(double) const override { return color; }
        void ScaleAlpha(double factor) override { color.alpha = uint8_t(color.alpha * factor); }

        ZColor color;
    } colors;
    colors.color = fill;
    drawer.PaintHorizontalGraph(points, baseline, colors, ZBlendMode::AlphaBlend);
    if (pen.width > 1)
        PaintBand(drawer, points, pen);
    else
        drawer.PaintHorizontalPolyLine(points, pen);
}
