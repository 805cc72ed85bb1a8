/*
 * Keeps a range and a position, and shows the position as a percentage and as a value from 0 to 1
 * for the style. The setters lead to SetRangeAndPosition, which drops changes that are too small
 * and asks RequestRepaint for the rest. That limits how often the window is painted and leaves the
 * last state to a timer.
 */
#include "gui/controls/progress_bar.h"
#include "gui/controls/control_help.h"
#include "gui/core/styles.h"
#include <cmath>

// Serves twice: as the least move of the position that counts, and as the width below which a
// range is empty.
static constexpr double LeastChange = 1e-10;
static constexpr int32_t RepaintIntervalMs = 100;

ZProgressBar::ZProgressBar(ZControl* parent, ZString name, double minimum, double maximum)
    : ZControl(parent, std::move(name), ZControlType::ProgressBar)
    , m_minimum(minimum)
    , m_maximum(maximum)
    , m_position(minimum)
{
    layoutRatio.y = 0;
    tabStop = false;
    noStateRepaint = true;
    // Forced, or the tick could itself be put off by the interval.
    m_lateRepaint.OnTick.AddHandler(this, [this] { RequestRepaint(true); });
}

void ZProgressBar::ReadDescription(const ZXmlItem& item)
{
    ZControl::ReadDescription(item);
    m_minimum = item.GetAttributeDouble("min", m_minimum);
    m_maximum = item.GetAttributeDouble("max", m_maximum);
    m_position = item.GetAttributeDouble("value", m_position);
}

void ZProgressBar::SetPosition(double position, bool force)
{
    SetRangeAndPosition(m_minimum, m_maximum, position, force);
}

double ZProgressBar::AddPosition(double increment, bool force)
{
    const double position = m_position + increment;
    SetPosition(position, force);
    return position;
}

void ZProgressBar::SetRangeAndPosition(double minimum, double maximum, double position, bool force)
{
    if (minimum == m_minimum && maximum == m_maximum && std::abs(position - m_position) < LeastChange)
        return;
    m_minimum = minimum;
    m_maximum = maximum;
    m_position = position;
    RequestRepaint(force);
}

double ZProgressBar::GetFraction(double value) const
{
    const double range = m_maximum - m_minimum;
    // An empty range counts as finished. A reversed one works too: from 100 to 0, the value 25
    // gives -75 / -100 = 0.75.
    const double fraction = std::abs(range) < LeastChange ? 1 : (value - m_minimum) / range;
    return std::isfinite(fraction) ? fraction : 0;
}

void ZProgressBar::RequestRepaint(bool force)
{
    // Other threads only mark the control; the timer and m_lastRepaint are left to the main
    // thread.
    if (!platform::main_thread::isMainThread())
        return Invalidate();
    const auto now = platform::main_thread::Clock::now();
    // With changes at 0, 30 and 60 ms, the first is painted, the second starts the timer and the
    // third finds it running. The tick at about 130 ms paints the third.
    if (!force && now - m_lastRepaint < std::chrono::milliseconds(RepaintIntervalMs)) {
        if (!m_lateRepaint.IsRunning())
            m_lateRepaint.Start(RepaintIntervalMs);
        return;
    }
    m_lateRepaint.Stop();
    m_lastRepaint = now;
    Invalidate();
    // Paints now, as a long operation may keep the main thread from handling its messages.
    RepaintWindow();
}

ZStyleState ZProgressBar::GetStyleState() const
{
    return {.value = std::clamp(GetFraction(m_position), 0.0, 1.0)};
}

void ZProgressBar::WriteHelpInfo(ZXmlItem& item) const
{
    ZControl::WriteHelpInfo(item);
    WriteControlHelp(item, "Progress-bar",
        "Progress bar shows the state during a time-consuming operation. The operation is finished when the progress "
        "percentage reaches 100%.");
}

ZSize ZProgressBar::GetContentMinimalSize()
{
    return GetFont().MeasureText("100%");
}

void ZProgressBar::PaintContent(ZDrawer& drawer)
{
    ZDrawerStyle& style = *drawer.GetStyle();
    ZColor color = style.GetStdColor(ZStdColor::Shape);
    // Adding 1 makes a full alpha exact: 256 * 128 >> 8 is 128.
    color.alpha = uint8_t((color.alpha + 1) * style.GetStdMetric(ZStdMetric::UnitAlphaProgressBar) >> 8);
    // Unlike the style's value, the text may pass 100%. The wide limits keep the conversion to
    // int32_t within its range.
    const double percent = std::clamp(std::round(GetFraction(m_position) * 100), -1e9, 1e9);
    drawer.AlignedTextOut(GetFont(), GetClientRect(), ZString::FromInt(int32_t(percent)) + u'%',
        ZText_OneLine | ZText_HCenter, color, ZBlendMode::AlphaBlend);
}
