/*
 * Ties an element's data to pixels and colours. UpdateMapping takes the part of the data range
 * that the graph's view shows and stretches it over the plot; painting and input then go through
 * that mapping. An element knows its graph only by a pointer that may be null, so it can be
 * invalidated and destroyed without a graph too.
 */
#include "gui/graph/graph_element.h"
#include "gui/graph/graph_editor.h"
#include <algorithm>
#include <cmath>

ZGraphMapping ZGraphMapping::Between(double low, double high, int32_t lowPixel, int32_t highPixel)
{
    // Equal bounds or a plot without extent give an infinite, NaN or zero scale; 1 replaces it, so
    // that ToValue can divide by it. With 0.25..0.75 on the pixels 0..200 the scale is 400, and
    // 0.5 lands on pixel 100.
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
    // The style's alpha dims a fixed colour too. The added 1 makes 255 neutral: 256 * 100 >> 8 is
    // 100.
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
    // The low value belongs to the bottom pixel, which makes the y scale negative.
    m_mapping.y = ZGraphMapping::Between(
        std::lerp(data.minY, data.maxY, y.minY), std::lerp(data.minY, data.maxY, y.maxY), plot.bottom, plot.top);
}

void ZGraphDataElement::NotifyChange()
{
    Invalidate();
    // This comes last, because a handler may delete the element.
    OnChange.ExecuteImmediately({this});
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
    drawer.PaintHorizontalPolyLine(points, pen);
}
