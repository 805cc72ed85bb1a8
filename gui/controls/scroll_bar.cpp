/*
 * Keeps the position of a page within a range of whole units, and converts between units and
 * pixels. Arrows, track, wheel, keys and dragging all end in SetPosition, which limits the
 * position and reports a change through OnChange. ComputeThumb supplies the geometry for the
 * style, for hit testing and for dragging, so these agree about where the thumb is.
 */
#include "gui/controls/scroll_bar.h"
#include "data/tree/xml_item.h"
#include "gui/core/styles.h"
#include <cmath>

ZScrollBar::ZScrollBar(ZControl* parent, ZString name, ZAxis axis)
    : ZControl(parent, std::move(name))
{
    SetAxis(axis);
    tabStop = false;
    useParentHelp = true;
    repaintOnMouseState = true;
}

void ZScrollBar::SetAxis(ZAxis axis)
{
    controlType = axis == ZAxis::Vertical ? ZControlType::VScrollBar : ZControlType::HScrollBar;
    layoutRatio = {0, 0};
    layoutRatio[axis] = 100;
}

void ZScrollBar::ReadDescription(const ZXmlItem& item)
{
    ZControl::ReadDescription(item);
    if (item.HasAttribute("vertical"))
        SetAxis(item.GetAttributeBool("vertical") ? ZAxis::Vertical : ZAxis::Horizontal);
    m_minimum = item.GetAttributeInt("mmin", m_minimum);
    m_maximum = item.GetAttributeInt("mmax", m_maximum);
    m_pageSize = item.GetAttributeInt("pagesize", m_pageSize);
    m_position = item.GetAttributeInt("position", m_position);
}

void ZScrollBar::SetRange(int32_t minimum, int32_t maximum, int32_t position, int32_t pageSize, bool notify)
{
    const auto before = std::tuple(m_minimum, m_maximum, m_position, m_pageSize);
    m_minimum = minimum;
    m_maximum = maximum;
    // The page is limited first, because the last position depends on it: in 0..100 with a page of
    // 10, a position of 95 becomes 100 - 10 + 1 = 91. The minimum is applied last and so wins in
    // an empty range: 0..-1 gives page 1 and position 0.
    m_pageSize = int32_t(std::max<int64_t>(std::min<int64_t>(pageSize, GetUnitCount()), 1));
    m_position = int32_t(std::max<int64_t>(minimum, std::min<int64_t>(position, int64_t(maximum) - m_pageSize + 1)));
    if (before != std::tuple(m_minimum, m_maximum, m_position, m_pageSize))
        Invalidate();
    const bool scrolls = GetUnitCount() > m_pageSize;
    // Enabling, hiding and notifying can run code that destroys the bar, so self is tested before
    // members are used again. With notify, OnChange is executed here even if nothing changed,
    // unlike in SetPosition.
    const ZControlPtr self(this);
    SetEnabled(scrolls);
    if (self && autoHide)
        SetVisible(scrolls);
    if (self && notify)
        OnChange.ExecuteImmediately({this});
}

void ZScrollBar::Reset(bool notify)
{
    // The range 0..100 has 101 units, so a page of 101 covers it and the bar is disabled.
    SetRange(0, 100, 0, 101, notify);
}

bool ZScrollBar::SetPosition(int64_t position, bool notify)
{
    // The 64-bit parameter lets callers add a page or a step near the limits of int32_t without
    // overflow. The minimum is applied last, so it also holds when the range is empty.
    position = std::max<int64_t>(std::min(position, int64_t(m_maximum) - m_pageSize + 1), m_minimum);
    if (position == m_position)
        return false;
    m_position = ZClampCoordinate(position);
    Invalidate();
    // The last use of the object, as a handler may destroy the bar.
    if (notify)
        OnChange.ExecuteImmediately({this});
    return true;
}

bool ZScrollBar::ScrollIntoView(int32_t first, int32_t end, bool notify)
{
    if (first >= m_position && end <= int64_t(m_position) + m_pageSize)
        return false;
    // A short item beyond the page moves in just far enough: with position 0 and page 10, units 12
    // to 14 (end 15) give position 5. An item before the page, or one that fills it, is aligned by
    // its first unit instead.
    const bool comesAtFarEnd = int64_t(end) - first < m_pageSize && first >= m_position;
    return SetPosition(comesAtFarEnd ? int64_t(end) - m_pageSize : first, notify);
}

bool ZScrollBar::ScrollByWheel(int32_t value)
{
    const int64_t notches = ZInputEvent{.value = value}.GetWheelSteps();
    // A positive wheel value scrolls a vertical bar back and a horizontal one forward. With a page
    // of 160 the step is 10, so two notches move 20 units.
    return SetPosition(m_position + (GetAxis() == ZAxis::Vertical ? -notches : notches) * GetStep(), true);
}

// A thumb that is longer than its share of the track travels the rest of the track evenly, so that it stays under the
// pointer and reaches both ends together with the page.
ZScrollBar::Thumb ZScrollBar::ComputeThumb() const
{
    const int32_t arrow = GetStyle().GetScrollArrowLength();
    const int32_t track = std::max(GetLength() - 2 * arrow, 0);
    const int64_t travel = GetUnitCount() - m_pageSize;
    if (travel <= 0 || GetUnitCount() <= 0)
        return {arrow, arrow + track - 1};
    // With 101 units, a page of 10 and a track of 200 pixels, the share is 20. If the style
    // demands at least 30, 170 pixels remain for the 91 possible moves, and position 91 puts the
    // end of the thumb on the last pixel of the track. Limiting to the track comes last, so a very
    // short bar doesn't get a thumb that overlaps its arrows.
    const int32_t share = int32_t(std::lround(std::max(m_pageSize, 0) * double(track) / GetUnitCount()));
    const int32_t length = std::min(std::max(share, GetStyle().GetLeastThumbLength()), track);
    const double fraction = std::clamp((double(m_position) - m_minimum) / travel, 0.0, 1.0);
    const int32_t start = arrow + int32_t(std::lround(fraction * (track - length)));
    return {start, start + length - 1};
}

ZScrollBar::Zone ZScrollBar::GetZoneAt(ZPoint point) const
{
    const int32_t offset = GetOffsetOf(point);
    const int32_t arrow = GetStyle().GetScrollArrowLength();
    if (offset < arrow)
        return Zone::FirstArrow;
    if (offset >= GetLength() - arrow)
        return Zone::SecondArrow;
    const Thumb thumb = ComputeThumb();
    return offset < thumb.start ? Zone::BeforeThumb : offset > thumb.end ? Zone::AfterThumb : Zone::Thumb;
}

ZStyleState ZScrollBar::GetStyleState() const
{
    const auto [start, end] = ComputeThumb();
    ZStyleState state;
    state.thumb
        = GetAxis() == ZAxis::Horizontal ? ZRect{start, 0, end, GetHeight() - 1} : ZRect{0, start, GetWidth() - 1, end};
    return state;
}

ZCursor ZScrollBar::GetCursorAt(ZPoint point)
{
    // During a drag the pointer may leave the thumb, and the cursor must not change with it.
    const Zone zone = m_grab && IsPressed() ? Zone::Thumb : GetZoneAt(point);
    if (zone == Zone::FirstArrow || zone == Zone::SecondArrow)
        return ZCursor::Link;
    return zone == Zone::Thumb ? ZCursor::Move : ZCursor::Arrow;
}

bool ZScrollBar::SaveWindowState(ZXmlItem& item)
{
    ZControl::SaveWindowState(item);
    item.SetAttribute("mmin", m_minimum);
    item.SetAttribute("mmax", m_maximum);
    item.SetAttribute("pos", m_position);
    item.SetAttribute("pagesize", m_pageSize);
    return true;
}

void ZScrollBar::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    // Going through SetRange limits the stored values and updates the enabled state. A missing
    // attribute keeps the present value, and OnChange isn't executed.
    SetRange(item.GetAttributeInt("mmin", m_minimum), item.GetAttributeInt("mmax", m_maximum),
        item.GetAttributeInt("pos", m_position), item.GetAttributeInt("pagesize", m_pageSize));
}

bool ZScrollBar::OnMouseDown(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return ZControl::OnMouseDown(input);
    m_grab.reset();
    switch (GetZoneAt(input.point)) {
    case Zone::FirstArrow: SetPosition(int64_t(m_position) - GetStep(), true); break;
    case Zone::BeforeThumb: PageUp(true); break;
    // Remembering the start of the drag lets OnMouseMove compute each position afresh. Rounding
    // doesn't add up, and a pointer that went past an end and returns finds the thumb under it
    // again.
    case Zone::Thumb: m_grab = {GetOffsetOf(input.point), m_position}; break;
    case Zone::AfterThumb: PageDown(true); break;
    case Zone::SecondArrow: SetPosition(int64_t(m_position) + GetStep(), true); break;
    }
    return true;
}

bool ZScrollBar::OnMouseMove(const ZMouseInput& input)
{
    if (!m_grab || !IsPressed())
        return false;
    const auto [start, end] = ComputeThumb();
    const int32_t freePixels = GetLength() - 2 * GetStyle().GetScrollArrowLength() - (end - start + 1);
    // No pixels are free when the thumb fills the track, and the division would fail. Otherwise,
    // with 170 free pixels and 91 units to travel, moving the pointer by 17 pixels scrolls by 9.
    if (freePixels > 0) {
        const double fraction = (double(GetOffsetOf(input.point)) - m_grab->offset) / freePixels;
        SetPosition(m_grab->position + std::llround(fraction * (GetUnitCount() - m_pageSize)), true);
    }
    return true;
}

bool ZScrollBar::OnMouseUp(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return ZControl::OnMouseUp(input);
    m_grab.reset();
    return true;
}

bool ZScrollBar::OnMouseWheel(const ZMouseInput& input)
{
    ScrollByWheel(input.value);
    return true;
}

bool ZScrollBar::OnKeyDown(const ZInputEvent& event)
{
    switch (event.key) {
    case ZKey::PageUp: PageUp(true); break;
    case ZKey::PageDown: PageDown(true); break;
    case ZKey::Home: Home(true); break;
    // End asks for the maximum, which SetPosition takes back to the last full page.
    case ZKey::End: End(true); break;
    case ZKey::Left:
    case ZKey::Down: SetPosition(int64_t(m_position) + GetStep(), true); break;
    case ZKey::Right:
    case ZKey::Up: SetPosition(int64_t(m_position) - GetStep(), true); break;
    default: return ZControl::OnKeyDown(event);
    }
    return true;
}
