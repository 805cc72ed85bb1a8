/*
 * Turns mouse gestures on a slider into changes of one value or, with a maximum link, of both ends
 * of an interval. The press chooses between a relative drag, an absolute drag, a tap for the tempo
 * and text entry; moves and the release then act on the drag mode that the press left behind. An
 * absolute drag sets the value from the pointer's position, while other movement goes to the base
 * class. m_draggedEnd carries the end being dragged from one move to the next. The vertical slider
 * leaves its mouse handling to the base class.
 */
#include "gui/controls/tracker.h"
#include "gui/controls/control_help.h"
#include "gui/core/styles.h"

using End = ZValueControl::End;

static End GetEndOfButton(const ZInputEvent& event)
{
    // The links aren't looked at here: a right press gives Maximum even on a tracker without one,
    // and the middle button counts as Value.
    return event.GetButton() == ZMouseButton::Right ? End::Maximum : End::Value;
}

static bool IsTap(const ZInputEvent& event)
{
    // The left button taps with Alt whatever else is held, the other buttons only with Alt alone.
    return event.IsLeftButton() ? event.HasAlt() : event.HasOnly(ZModifier::Alt);
}

ZTracker::ZTracker(ZControl* parent, ZString name, ZLinkHandle value, ZLinkHandle maximum)
    : ZDragValueControl(parent, std::move(name), ZControlType::Tracker, std::move(value), std::move(maximum))
{
    layoutRatio.y = 0;
    unitAlphaMetric = ZStdMetric::UnitAlphaTracker;
    unitColorizeMetric = ZStdMetric::UnitColorizeTracker;
}

bool ZTracker::IsTextEntryGesture(ZPoint point) const
{
    return GetStyle().GetTrackerTextRect(*this).Contains(point);
}

End ZTracker::GetMovedEnd(const ZInputEvent& event) const
{
    // Without a maximum link Alt has no effect, so keys always find an end to move.
    return event.HasAlt() && GetLink(End::Maximum) ? End::Maximum : End::Value;
}

bool ZTracker::OnMouseDown(const ZMouseInput& input)
{
    // A second button may go down during a drag. The tap and text entry branches start no drag,
    // and OnMouseUp must not find the former one.
    EndDrag();
    const End end = GetEndOfButton(input);
    // Ctrl with Alt is left out here, so that it reaches the tap below.
    if (input.kind == ZInput::MiddleDown || (input.IsLeftButton() && input.HasCtrl() && !input.HasAlt())) {
        BeginDrag(Drag::Relative, input.point);
    } else if (IsTap(input)) {
        TapTempo(true, end);
    } else if (end == End::Maximum && !GetLink(end)) {
        // The right button has no end to drag here.
        ResetToDefaultOrMenu(input);
    } else if (!AsksForTextEntry(input.point, input.modifiers)) {
        // The end has to be set before OnMouseMove, which moves it to the pressed point at once,
        // so a plain click is enough to set the value. A press that asks for text entry does
        // nothing yet; OnMouseUp opens the entry.
        m_draggedEnd = end;
        BeginDrag(Drag::Absolute, input.point);
        OnMouseMove(input);
    }
    return true;
}

bool ZTracker::OnMouseDoubleClick(const ZMouseInput& input)
{
    const End end = GetEndOfButton(input);
    if (input.GetButton() == ZMouseButton::Middle || IsTap(input) || !allowsTextEntry || !GetLink(end))
        return false;
    // The first press of the double click may have begun a drag, which must not go on beside the
    // text entry.
    EndDrag();
    EnterValueAsText(end);
    return true;
}

bool ZTracker::OnMouseUp(const ZMouseInput& input)
{
    // Read before EndDrag, as the choice below depends on how the press was understood.
    const Drag drag = GetDrag();
    EndDrag();
    if (drag == Drag::Absolute || input.kind == ZInput::MiddleUp)
        return true;
    // Text entry requires that no drag took place, so a drag with Ctrl that ends over the text
    // doesn't open it.
    if (IsTap(input))
        TapTempo(false, GetEndOfButton(input));
    else if (drag == Drag::None && AsksForTextEntry(input.point, input.modifiers))
        EnterValueAsText(GetEndOfButton(input));
    return true;
}

bool ZTracker::OnMouseMove(const ZMouseInput& input)
{
    if (GetDrag() != Drag::Absolute)
        return ZDragValueControl::OnMouseMove(input);
    const double position = GetStyle().GetTrackerValue(*this, input.point);
    const bool isMaximum = m_draggedEnd == End::Maximum;
    const End otherEnd = isMaximum ? End::Value : End::Maximum;
    // Without a second link this equals the position, so neither comparison below is true and the
    // dragged end stays.
    const double other = GetLink(otherEnd) ? GetLink(otherEnd)->GetNormalised() : position;
    // Beyond the other end the two are exchanged, and the pointer goes on with that one instead of pushing it along.
    const bool areExchanged = !allowsCrossedEnds && (isMaximum ? position < other : position > other);
    // This call still gets the former end; the exchanged one applies from the next move on. With a
    // value of 0.3 and a maximum of 0.6, dragging the value to 0.7 passes End::Value and leaves
    // End::Maximum in m_draggedEnd.
    SetNormalizedValue(position, std::exchange(m_draggedEnd, areExchanged ? otherEnd : m_draggedEnd));
    return true;
}

ZCursor ZTracker::GetCursorAt(ZPoint point)
{
    // A running drag goes first, so the cursor doesn't change when the pointer crosses the text.
    if (GetDrag() != Drag::None)
        return GetDrag() == Drag::Relative ? ZCursor::Hollow : ZCursor::Arrow;
    return AsksForTextEntry(point, GetModifierKeys()) ? ZCursor::Link : ZValueControl::GetCursorAt(point);
}

void ZTracker::WriteHelpInfo(ZXmlItem& item) const
{
    const char* description
        = "Slider is an alternative to knob control, which is used by dragging the handle horizontally. This way it is "
          "quicker to set the value roughly, but fine tuning is needed to get higher accuracy.";
    if (!GetLink(End::Maximum)) {
        return WriteDragHelp(item, "Tracker", description,
            "<control>Shift + left mouse button or double-click</control> lets you edit the value as text. You can use "
            "the virtual keyboard or type on your computer keyboard.",
            "<control>Alt + press then release</control> measures the time between the press and the release and "
            "applies it as a time/frequency tap. Usable only for certain values of course.");
    }
    // Gives null for a text entry line when such entry is off; the line keeps its place in the
    // list.
    const auto withTextEntry = [&](const char* line) { return allowsTextEntry ? line : nullptr; };
    ZValueControl::WriteHelpInfo(item);
    WriteControlHelp(item, "Interval tracker", description,
        {"<control>Click and drag using the left mouse button</control> to change the bottom limit.",
            withTextEntry("<control>Shift + left mouse button or double-click</control> lets you edit the bottom value "
                          "as text. You can use the virtual keyboard or type on your computer keyboard."),
            "<control>Click and drag using the right mouse button</control> to change the top limit.",
            withTextEntry("<control>Shift + right mouse button or double-click</control> lets you edit the top value "
                          "as text. You can use the virtual keyboard or type on your computer keyboard."),
            "<control>Mouse wheel</control>, <control>arrow keys</control> and vertical drag using <control>middle "
            "mouse button</control> or using <control>left mouse button while holding Ctrl</control> modifies the "
            "bottom limit more precisely.",
            EscapeHelp,
            "<control>Home key</control> configures the minimal possible value, conversely <control>End key</control> "
            "sets the maximal one to the bottom limit. Hold <control>Alt key</control> to apply remarked tasks to the "
            "top limit.",
            TapHelp});
}

ZVerticalTracker::ZVerticalTracker(ZControl* parent, ZString name, ZLinkHandle link)
    : ZDragValueControl(parent, std::move(name), ZControlType::VTracker, std::move(link))
{
    layoutRatio.x = 0;
    minimalClientSize.height = 80;
    // The style shows the text only where there is room to spare.
    measuresCaption = {false, false};
}

bool ZVerticalTracker::IsTextEntryGesture(ZPoint point) const
{
    return GetStyle().GetTrackerTextRect(*this).Contains(point);
}

void ZVerticalTracker::WriteHelpInfo(ZXmlItem& item) const
{
    WriteDragHelp(item, "Value button",
        "Vertical slider is used in special cases, where the value has vertical meaning. It's operated the same way as "
        "knobs and value buttons, mainly using vertical dragging.");
}
