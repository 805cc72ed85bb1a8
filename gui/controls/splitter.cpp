#include "gui/controls/splitter.h"
#include "data/tree/xml_item.h"
#include "foundation/text/format.h"
#include "gui/core/styles.h"
#include <cmath>

using enum ZAxis;

static constexpr int32_t MostLines = 256;

static int32_t CoordinateOf(ZPoint point, ZAxis axis)
{
    return axis == Horizontal ? point.x : point.y;
}

static ZString GetStateName(ZAxis axis, size_t line)
{
    return ZFormat(axis == Horizontal ? "columns{0}" : "row{0}", int32_t(line));
}

ZSplitter::ZSplitter(ZControl* parent, ZString name, bool framed)
    : ZPanel(parent, std::move(name), framed)
{
    if (!framed)
        controlType = ZControlType::NoBackground;
    helpGroup = true;
    minimalSizeCoversChildren = false;
}

void ZSplitter::ReadDescription(const ZXmlItem& item)
{
    ZPanel::ReadDescription(item);
    if (item.HasAttribute("background"))
        controlType = item.GetAttributeBool("background") ? ZControlType::Control : ZControlType::NoBackground;
    SetColumns(item.GetAttributeInt("columns", 1), item.GetAttributeInt("rows", 1));
    const int32_t columns = int32_t(m_lines.x.size());
    int32_t cell = 0;
    for (ZControl* child : GetChildren()) {
        if (!child->styleOverlay && cell < columns * std::ssize(m_cells)) {
            SetCellControl(cell % columns, cell / columns, child);
            ++cell;
        }
    }
}

void ZSplitter::SetColumns(int32_t columns, int32_t rows)
{
    m_dragged = {};
    m_lines.x.resize(std::clamp(columns, 1, MostLines));
    m_lines.y.resize(std::clamp(rows, 1, MostLines));
    m_cells.resize(m_lines.y.size());
    for (auto& row : m_cells)
        row.resize(m_lines.x.size());
    RequestLayout();
}

void ZSplitter::SetCellControl(int32_t column, int32_t row, ZControl* child)
{
    m_cells.at(row).at(column) = child;
    if (!child)
        return;
    // So its position counts from the splitter's corner, as that of a layout's member does.
    child->overlayControl = true;
    for (const auto& [axis, index] : {std::pair{Horizontal, column}, {Vertical, row}})
        if (GetLine(axis, index).size.Get() <= 1e-10)
            GetLine(axis, index).size.Set(child->layoutRatio[axis]);
}

template <class Function> void ZSplitter::ForEachCell(Function&& function) const
{
    for (size_t row = 0; row < m_cells.size(); ++row)
        for (size_t column = 0; column < m_cells[row].size(); ++column)
            if (ZControl* control = m_cells[row][column];
                control && control->GetParent() == this && control->IsVisible())
                function(column, row, *control);
}

int32_t ZSplitter::GetGapSize(ZAxis axis) const
{
    return GetStyle().GetMetric(axis == Horizontal ? ZStdMetric::VSplitterSize : ZStdMetric::HSplitterSize)
        + 2 * ScaleLength(border);
}

int32_t ZSplitter::GetLineStart(ZAxis axis, size_t line) const
{
    double sizes = 0;
    for (size_t i = 0; i < line; ++i)
        sizes += m_lines[axis][i].size.Get();
    return CoordinateOf(GetClientRect().TopLeft(), axis) + int32_t(std::lround(sizes))
        + int32_t(line) * GetGapSize(axis);
}

ZSize ZSplitter::GetContentMinimalSize()
{
    for (ZAxis axis : {Horizontal, Vertical})
        for (Line& line : m_lines[axis])
            line.minimalSize = 1;
    ForEachCell([this](size_t column, size_t row, ZControl& control) {
        const ZSize size = control.GetCellSize();
        m_lines.x[column].minimalSize = std::max(m_lines.x[column].minimalSize, size.width);
        m_lines.y[row].minimalSize = std::max(m_lines.y[row].minimalSize, size.height);
    });
    const auto total = [this](ZAxis axis) {
        int32_t sum = -GetGapSize(axis);
        for (const Line& line : m_lines[axis])
            sum += line.minimalSize + GetGapSize(axis);
        return std::max(sum, 0);
    };
    return {total(Horizontal), total(Vertical)};
}

ZResizability ZSplitter::GetResizability() const
{
    ZResizability result;
    ForEachCell([&](size_t, size_t, ZControl& control) {
        result = {result.x || control.layoutRatio.x > 0, result.y || control.layoutRatio.y > 0};
    });
    return result;
}

void ZSplitter::DistributeSizes(int32_t available, std::vector<Line>& lines) const
{
    if (available < 1)
        return;
    double least = 0;
    for (const Line& line : lines)
        least += line.minimalSize;
    // On a small screen all get less than they need, so that none is cut off.
    if (least > available) {
        for (Line& line : lines)
            line.size.Set(line.minimalSize * available / least);
        return;
    }
    double fixed = 0, weights = 0;
    for (Line& line : lines) {
        double& size = *line.size.GetVariable();
        size = line.stretchable ? std::max<double>(size, line.minimalSize) : line.minimalSize;
        fixed += !line.stretchable || growsEqually ? size : 0;
        weights += !line.stretchable ? 0 : growsEqually ? 1 : size;
    }
    double deficit = 0;
    int32_t rest = available;
    auto count = std::ssize(lines);
    for (Line& line : lines) {
        double& size = *line.size.GetVariable();
        if (weights == 0)
            size = rest / count--;
        else if (line.stretchable && growsEqually)
            size += (available - fixed) / weights;
        else if (line.stretchable)
            size *= (available - fixed) / weights;
        rest -= int32_t(size);
        deficit += std::max(line.minimalSize - size, 0.0);
    }
    for (Line& line : lines) {
        const double given = std::min(deficit, line.size.Get() - line.minimalSize);
        line.size.Set(line.size.Get() - given);
        deficit -= std::max(given, 0.0);
    }
}

void ZSplitter::OnPlacementChanged()
{
    ZPanel::OnPlacementChanged();
    const ZRect& area = GetClientRect();
    for (ZAxis axis : {Horizontal, Vertical}) {
        const int32_t gaps = int32_t(m_lines[axis].size() - 1) * GetGapSize(axis);
        DistributeSizes(LengthOf({area.Width(), area.Height()}, axis) - gaps, m_lines[axis]);
    }
    ForEachCell([&](size_t column, size_t row, ZControl& control) {
        const ZRect cell{GetLineStart(Horizontal, column), GetLineStart(Vertical, row),
            GetLineEnd(Horizontal, column) - 1, GetLineEnd(Vertical, row) - 1};
        control.PlaceInCell(cell);
    });
}

void ZSplitter::PaintContent(ZDrawer& drawer)
{
    const ZRect& area = GetClientRect();
    for (ZAxis axis : {Horizontal, Vertical}) {
        for (size_t gap = 0; gap + 1 < m_lines[axis].size(); ++gap) {
            const int32_t from = GetLineEnd(axis, gap) + ScaleLength(border);
            const int32_t to = GetLineStart(axis, gap + 1) - ScaleLength(border) - 1;
            const uint8_t flags = (GetDrawFlags() & ZDraw_Enabled) | (m_dragged[axis] == gap ? ZDraw_Pressed : 0);
            GetStyle().PaintPart(ZStylePart::SplitterBar, drawer,
                axis == Horizontal ? ZRect{from, area.top, to, area.bottom} : ZRect{area.left, from, area.right, to},
                {.flags = flags});
        }
    }
}

ZSplitter::Gaps ZSplitter::HitTest(ZPoint point) const
{
    Gaps gaps;
    for (ZAxis axis : {Horizontal, Vertical}) {
        const int32_t at = CoordinateOf(point, axis);
        for (size_t gap = 0; GetClientRect().Contains(point) && gap + 1 < m_lines[axis].size(); ++gap)
            if (at >= GetLineEnd(axis, gap) && at < GetLineStart(axis, gap + 1))
                gaps[axis] = gap;
    }
    return gaps;
}

ZCursor ZSplitter::GetCursorAt(ZPoint point)
{
    const Gaps gaps = IsPressed() ? m_dragged : HitTest(point);
    if (gaps.x)
        return gaps.y ? ZCursor::SizeDiagonal : ZCursor::SizeHorizontal;
    return gaps.y ? ZCursor::SizeVertical : ZPanel::GetCursorAt(point);
}

bool ZSplitter::OnMouseDown(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return false;
    m_dragged = HitTest(input.point);
    for (ZAxis axis : {Horizontal, Vertical})
        if (m_dragged[axis])
            m_grabOffset[axis] = CoordinateOf(input.point, axis) - GetLineEnd(axis, *m_dragged[axis]);
    Invalidate();
    return true;
}

bool ZSplitter::OnMouseMove(const ZMouseInput& input)
{
    if (!IsPressed() || m_dragged == Gaps())
        return false;
    for (ZAxis axis : {Horizontal, Vertical}) {
        if (!m_dragged[axis])
            continue;
        Line& before = m_lines[axis][*m_dragged[axis]];
        Line& after = m_lines[axis][*m_dragged[axis] + 1];
        const double both = before.size.Get() + after.size.Get();
        const double wanted
            = CoordinateOf(input.point, axis) - m_grabOffset[axis] - GetLineStart(axis, *m_dragged[axis]);
        before.size.Set(std::max<double>(std::min(wanted, both - after.minimalSize), before.minimalSize));
        after.size.Set(both - before.size.Get());
    }
    RecalculateLayout();
    Invalidate();
    return true;
}

bool ZSplitter::OnMouseUp(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return ZPanel::OnMouseUp(input);
    m_dragged = {};
    for (Line& column : m_lines.x)
        column.committedSize.Set(column.size.Get());
    Invalidate();
    return true;
}

bool ZSplitter::SaveWindowState(ZXmlItem& item)
{
    ZPanel::SaveWindowState(item);
    for (ZAxis axis : {Vertical, Horizontal})
        for (size_t line = 0; line < m_lines[axis].size(); ++line)
            item.SetAttribute(GetStateName(axis, line), m_lines[axis][line].size.Get());
    return true;
}

void ZSplitter::LoadWindowState(const ZXmlItem& item)
{
    ZPanel::LoadWindowState(item);
    for (ZAxis axis : {Vertical, Horizontal})
        for (size_t line = 0; line < m_lines[axis].size(); ++line)
            if (const double size = item.GetAttributeDouble(GetStateName(axis, line), -1); size >= 0 && size < 1e6)
                m_lines[axis][line].size.Set(size);
}
