/*
 * Works out sizes, hit areas and default colours from the few things that a concrete style
 * supplies. The measuring methods all start from GetFrame, and GetAllInsets counts the caption bar
 * as part of the top inset, so a style that changes its frame changes them together. ZControlStyle
 * passes requests on with its control and flags filled in.
 */
#include "gui/core/styles.h"
#include "foundation/text/exception.h"
#include "foundation/text/number.h"
#include "gui/core/window_state.h"
#include <algorithm>
#include <span>

std::shared_ptr<ZStyles> ZStyles::Clone() const
{
    throw ZException("Service \"Clone style\" is not implemented.", ZErrorCode::NotImplemented);
}

void ZStyles::SetDisplayScale(double scale)
{
    // The new scale is stored before the comparison, so Rebuild already works with it.
    if (std::exchange(m_displayScale, scale) != scale)
        Rebuild();
}

void ZStyles::SetUserScale(double scale)
{
    if (std::exchange(m_userScale, scale) != scale)
        Rebuild();
}

int32_t ZStyles::ScaleLength(int32_t length) const
{
    // A scale within one percent of 1 leaves lengths as they are; at 1.25, 16 becomes 20.
    return std::abs(GetScale() - 1) < 0.01 ? length : RoundToInt(length * GetScale());
}

ZColor ZStyles::GetHighlightColor(const ZControl* control, uint8_t flags)
{
    constexpr uint8_t Alpha = 56;
    ZColor color = control ? control->GetColorization() : ZColor{};
    if (color.alpha == 0)
        color = GetColor(ZStdColor::Green, control, ZDraw_Enabled);
    color.alpha = Alpha;
    return AdjustColor(color, control, flags);
}

int32_t ZStyles::GetMetric(ZStdMetric metric) const
{
    return IsMetricScaled(metric) ? ScaleLength(GetDefaultMetric(metric)) : GetDefaultMetric(metric);
}

// --- What follows from the frame ---

static ZInsets GetAllInsets(const ZControlFrame& frame)
{
    ZInsets insets = frame.insets;
    insets.top += frame.captionBarHeight;
    return insets;
}

ZSize ZStyles::GetControlSize(const ZControl& control, ZSize content) const
{
    const ZControlFrame frame = GetFrame(control);
    const ZSize around = GetAllInsets(frame).GetSize();
    // With insets of 10 and a caption bar of 20, content of 100 by 20 needs 120 by 60, unless the
    // least size is larger.
    return MaxSize({content.width + around.width, content.height + around.height}, frame.leastSize);
}

ZControlRectangles ZStyles::GetControlRectangles(const ZControl& control) const
{
    const ZControlFrame frame = GetFrame(control);
    const ZRect client = GetAllInsets(frame).Shrink(control.GetRect());
    return {
        frame.isContentInsideInsets ? client : ZInsets{0, frame.captionBarHeight}.Shrink(control.GetRect()), client};
}

int32_t ZStyles::ToContentLength(const ZControl& control, ZAxis axis, int32_t length) const
{
    // The exact reverse of FromContentLength. Neither looks at the least size, and a length
    // shorter than the frame gives a negative result.
    return length - LengthOf(GetAllInsets(GetFrame(control)).GetSize(), axis);
}

int32_t ZStyles::FromContentLength(const ZControl& control, ZAxis axis, int32_t length) const
{
    return length + LengthOf(GetAllInsets(GetFrame(control)).GetSize(), axis);
}

double ZStyles::GetTrackerValue(const ZControl& tracker, ZPoint point) const
{
    const ZRect track = GetControlRectangles(tracker).client;
    const bool isVertical = tracker.controlType == ZControlType::VTracker;
    const double along = isVertical ? track.bottom - point.y : point.x - track.left;
    // Less one, so that the last pixel of a horizontal track gives 1: 50 pixels into a width of
    // 101 is 0.5. The lower bound of 1 prevents a division by zero on an empty track.
    return std::clamp(along / std::max((isVertical ? track.Height() : track.Width()) - 1, 1), 0.0, 1.0);
}

bool ZStyles::IsDragArea(const ZControl& window, ZPoint point) const
{
    return point.y < GetFrame(window).captionBarHeight;
}

ZStyleCursor MakeStyleCursor(const ZBitmap& picture, ZPoint hotSpot, uint8_t alphaThreshold)
{
    // The loop below reads 32 bits per pixel, so a palettised picture is converted first.
    if (picture.IsPalettised())
        return MakeStyleCursor(picture.InTrueColor(), hotSpot, alphaThreshold);
    auto cursor = std::make_shared<platform::window::CursorPicture>(
        platform::window::CursorPicture{{}, {picture.GetWidth(), picture.GetHeight()}, {hotSpot.x, hotSpot.y}});
    const auto* pixels = reinterpret_cast<const uint32_t*>(picture.GetPixels());
    // Alpha is the top byte and ends up as all or nothing: at threshold 128, 0x80112233 becomes
    // 0xFF112233 and 0x7F112233 becomes 0.
    for (const uint32_t pixel : std::span(pixels, size_t(picture.GetWidth()) * picture.GetHeight()))
        cursor->pixels.push_back(pixel >> 24 < alphaThreshold ? 0 : pixel | 0xFF000000);
    return cursor;
}

ZFont& ZControlStyle::GetStdFont(ZStdFont font)
{
    if (font == ZStdFont::OfControl && m_control)
        font = m_control->font;
    // Whatever still ranks below Normal, even after taking the control's own font, is raised to
    // Normal.
    return m_style.GetFont(std::max(font, ZStdFont::Normal), m_control, m_flags);
}
