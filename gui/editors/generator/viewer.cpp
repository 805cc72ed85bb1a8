/*
 * Draws one cycle of a generator's wave and lets the mouse shift the phase by dragging, wheel or
 * double click. Changes of the wave just invalidate the control; PaintWave renders the shape anew
 * at each paint. The mouse paths meet in SetPhase, which clamps, redraws and reports. Where phase
 * is null, mouse down, wheel and double click are declined and the control only displays.
 */
#include "gui/editors/generator/viewer.h"
#include "audio/generator/oscillator_block.h"
#include "foundation/text/units.h"
#include "gui/graph/graph_element.h"
#include "gui/style/painter.h"
#include <cmath>

// Pixels between the wave and the control's edges.
constexpr int32_t Margin = 5;

ZSignalGeneratorViewer::ZSignalGeneratorViewer(ZControl* parent, ZString name, ZSignalGenerator& generator)
    : ZControl(parent, std::move(name), ZControlType::NoBackground)
    , phase(&generator.settings.phase)
    , m_generator(generator)
{
    focusByClickOnly = true;
    generator.OnWaveChange.AddHandler(this, [this] { Invalidate(); });
}

ZCursor ZSignalGeneratorViewer::GetCursorAt(ZPoint point)
{
    if (!phase)
        return ZControl::GetCursorAt(point);
    return m_dragPoint ? ZCursor::Hollow : ZCursor::SizeHorizontal;
}

void ZSignalGeneratorViewer::PaintContent(ZDrawer& drawer)
{
    const ZRect rect = GetRect();
    ZDrawerStyle& style = *drawer.GetStyle();
    const ZColor color = style.GetStdColor(ZStdColor::Shape);
    const int32_t middle = (rect.top + rect.bottom) / 2;
    drawer.Line({rect.left + Margin, middle}, {rect.right - Margin, middle}, {Faded(color, 80)});
    // These limits leave at least one column and an amplitude of at least 1, so PaintWave never
    // divides by a count of 0.
    if (rect.Width() > 2 * Margin && rect.Height() > 2 * Margin + 1)
        PaintWave(drawer, rect, color);

    if (double position = m_generator.playPosition; ZSignalGenerator::showHighlightPosition && position >= 0) {
        // A position of 2.25 becomes 0.25. Exactly 1 is kept and marks the right end of the wave;
        // negative positions draw nothing.
        if (position > 1)
            position -= std::floor(position);
        const int32_t x = rect.left + Margin + int32_t(std::lround((rect.Width() - 2 * Margin) * position));
        drawer.FillRectangle(
            {x, rect.top + 1, x, rect.bottom - 1}, Faded(Faded(color, 200), 100), ZBlendMode::AlphaBlend);
    }
    if (const double depth = m_generator.settings.sampleDepth; depth > 1e-8 && m_generator.shapeData.hasCustomSample)
        drawer.AlignedTextOut(style.GetStdFont(ZStdFont::Normal), ZInsets{1, 1, 1, 1}.Shrink(rect),
            "Custom sample depth: " + FormatPercent(depth), ZText_Bottom, style.GetStdColor(ZStdColor::Red),
            ZBlendMode::AlphaBlend);
}

void ZSignalGeneratorViewer::PaintWave(ZDrawer& drawer, const ZRect& rect, ZColor color)
{
    m_generator.RenderShape(ZCycle(m_wave.Entries(), ZWavetable::Size));
    // Must come between writing the entries and reading the table, or the guards would still match
    // the previous wave.
    m_wave.UpdateGuards();
    const int32_t count = rect.Width() - 2 * Margin;
    std::vector<float> samples(count);
    // A step of 1/count makes the samples span one cycle: 200 columns advance by 0.005 each.
    RenderOscillatorBlock(m_wave, oscillatorType, samples.data(), 0, 1.0 / count, oscillatorParameter, 0, count, false);

    const int32_t amplitude = (rect.Height() - 2 * Margin) / 2;
    // A height of 41 gives the amplitude 15, as the halving drops a pixel. Measured from the
    // bottom, -1 lands exactly on the lower margin and the spare pixel is left at the top.
    const int32_t zero = rect.bottom - Margin - amplitude;
    ZPointFArray points(count);
    for (int32_t i = 0; i < count; ++i)
        points[i] = {double(rect.left + Margin + i), zero - double(samples[i]) * amplitude};
    PaintFilledCurve(
        drawer, points, (rect.top + rect.bottom) / 2, Faded(color, 100), {Faded(color, 200), ScaleLength(2)});
}

// Needs a phase that is not null, which the callers check. OnChange runs even if clamping left the
// value unchanged.
void ZSignalGeneratorViewer::SetPhase(double value)
{
    *phase = std::clamp(value, -1.0, 1.0);
    Invalidate();
    OnChange.ExecuteImmediately({this});
}

bool ZSignalGeneratorViewer::OnMouseDown(const ZMouseInput& input)
{
    if (!phase || !input.IsLeftButton())
        return false;
    m_dragPoint = input.point;
    return true;
}

// Releasing any button ends the drag; the base class then handles the buttons other than the left.
bool ZSignalGeneratorViewer::OnMouseUp(const ZMouseInput& input)
{
    m_dragPoint.reset();
    return input.IsLeftButton() || ZControl::OnMouseUp(input);
}

bool ZSignalGeneratorViewer::OnMouseDoubleClick(const ZMouseInput& input)
{
    if (!phase || !input.IsLeftButton())
        return false;
    SetPhase(0);
    return true;
}

bool ZSignalGeneratorViewer::OnMouseMove(const ZMouseInput& input)
{
    // A drag can only start with a phase present, so this check also stands in for the one on
    // phase.
    if (!m_dragPoint)
        return false;
    // Putting the pointer back comes as a move, too.
    if (input.point == *m_dragPoint)
        return true;
    // In a control 200 pixels wide, a move of 10 pixels to the right adds 0.05.
    const int32_t distance = input.point.x - m_dragPoint->x;
    // The next distance is counted from the point returned here, so each move adds only its own
    // share.
    m_dragPoint = MoveCursorTo(*m_dragPoint, input.point, input.touchPoint != 0);
    SetPhase(*phase + double(distance) / GetWidth());
    return true;
}

bool ZSignalGeneratorViewer::OnMouseWheel(const ZMouseInput& input)
{
    if (!phase || !input.HasOnly(0))
        return false;
    // Ten wheel steps shift the phase by 0.1; at -1 and 1 it stops instead of wrapping.
    SetPhase(*phase + input.GetWheelSteps() * 0.01);
    return true;
}
