/*
 * Turns drags, clicks, the wheel and keys into steps of a linked value. A press starts a relative
 * drag, whose movements become units and then whole notches, with the remainder kept for the next
 * movement. The positions noted at the start let Escape or Backspace undo the drag while it lasts.
 * A press that starts no drag is decided on release, as a tap, a menu, a list of values or a text
 * entry.
 */
#include "gui/controls/drag_value_control.h"
#include "gui/controls/control_help.h"
#include "gui/core/styles.h"
#include <cmath>

// For a value whose notch is a single unit, one pixel makes 4 notches in a precise drag and 16 in
// a coarse one.
static constexpr int32_t UnitsPerPixel = 4;
// A drag of this many units passes all values of a list.
static constexpr int32_t UnitsPerList = 1000;
// Applies only where a notch is one unit. Lists with bigger notches move at the same pace with or
// without Ctrl.
static constexpr int32_t CoarseDragFactor = 4;
static constexpr int32_t NotchesPerWheelStep = 4;
static constexpr int32_t NotchesPerKey = 10;

// --- Dragging ---

void ZDragValueControl::BeginDrag(Drag drag, ZPoint point)
{
    // A remainder from an earlier drag would shift the first notch of this one, so it is cleared.
    // Ends without a link are skipped here and in RestoreDragStart.
    m_drag = drag;
    m_reference = point;
    m_spareUnits = 0;
    for (const End end : {End::Value, End::Maximum})
        if (const ZValueLink* link = GetLink(end))
            m_startPositions[size_t(end)] = link->GetNormalised();
}

void ZDragValueControl::RestoreDragStart()
{
    // Ends that haven't moved are not written again. The drag itself goes on, so further movement
    // starts from the restored value.
    for (const End end : {End::Value, End::Maximum})
        if (ZValueLink* link = GetLink(end); link && link->GetNormalised() != m_startPositions[size_t(end)])
            link->SetNormalised(m_startPositions[size_t(end)]);
    NotifyChange(true);
}

int32_t ZDragValueControl::GetUnitsPerNotch() const
{
    // A list of 5 steps needs 1000 / 5 = 200 units, or 50 pixels, for each notch. No link, no
    // steps or more than 1000 steps give 1, so the result is never 0 and can be divided by.
    const int32_t count = GetLink() ? GetLink()->GetStepCount() : 0;
    return count >= 1 && count <= UnitsPerList ? UnitsPerList / count : 1;
}

int32_t ZDragValueControl::UnitsToNotches(int32_t units, const ZInputEvent& event)
{
    const int32_t divisor = GetUnitsPerNotch();
    // With 200 units a notch, a move of 230 gives 1 notch and keeps 30, and 170 more give the
    // next. The division rounds towards zero, so the remainder has the sign of the movement and
    // dragging back works the same way.
    const auto [notches, spare] = std::div(units + m_spareUnits, divisor);
    m_spareUnits = spare;
    const bool isCoarse = divisor == 1 && !event.HasCtrl() && !IsPressed(ZMouseButton::Middle);
    return isCoarse ? notches * CoarseDragFactor : notches;
}

bool ZDragValueControl::OnMouseMove(const ZMouseInput& input)
{
    // An absolute drag is not handled here, and neither is movement without a drag.
    if (m_drag != Drag::Relative)
        return false;
    // Takes out the part of the scale that the user didn't choose: at a scale of 3 with a user
    // scale of 1.5, a movement of 10 pixels counts as 5. The limit of 1 keeps a smaller scale from
    // making drags faster.
    const double displayScale = std::max(GetStyle().GetScale() / GetStyle().GetUserScale(), 1.0);
    // Upward movement is positive, since y grows downwards. The distance must be taken before the
    // reference changes below.
    const auto units = int32_t(std::lround(UnitsPerPixel * double(m_reference.y - input.point.y) / displayScale));
    // The pointer is put back, and whatever point MoveCursorTo returns is where the next movement
    // is measured from.
    if (input.point != m_reference)
        m_reference = MoveCursorTo(m_reference, input.point, input.touchPoint != 0);
    Step(UnitsToNotches(units, input), GetMovedEnd(input));
    return true;
}

void ZDragValueControl::OnFocusChanged(bool hasFocus)
{
    if (!hasFocus)
        EndDrag();
}

// --- Buttons, wheel and keys ---

bool ZDragValueControl::AsksForTextEntry(ZPoint point, ZModifiers modifiers) const
{
    // Shift asks for it anywhere on the control, while the gesture depends on the place and is
    // left to derived classes.
    return allowsTextEntry && ((modifiers & ZModifier::Shift) || IsTextEntryGesture(point));
}

bool ZDragValueControl::HasListOfValues() const
{
    // A value with a second end is a range, and one choice from a list couldn't set both ends.
    return GetLink() && !GetLink(End::Maximum) && GetLink()->GetStepCount() > 0;
}

void ZDragValueControl::ShowChoiceOrTextEntry()
{
    // At least 2 units a notch means at most 500 steps. Longer lists are edited as text, as are
    // values without steps.
    if (allowsValueChoice && HasListOfValues() && GetUnitsPerNotch() >= 2)
        ShowValueChoice();
    else
        EnterValueAsText();
}

bool ZDragValueControl::OnMouseDown(const ZMouseInput& input)
{
    // Pressing another button stops a drag that is under way.
    EndDrag();
    switch (input.GetButton()) {
    case ZMouseButton::Left:
        // Starts a time measurement that OnMouseUp ends if Alt is still held.
        if (input.HasAlt())
            TapTempo(true);
        else if (!clickOpensChoice && !AsksForTextEntry(input.point, input.modifiers))
            BeginDrag(Drag::Relative, input.point);
        break;
    case ZMouseButton::Middle: BeginDrag(Drag::Relative, input.point); break;
    case ZMouseButton::Right:
        if (input.HasOnly(ZModifier::Alt))
            TapTempo(true, End::Maximum);
        break;
    }
    return true;
}

bool ZDragValueControl::OnMouseDoubleClick(const ZMouseInput& input)
{
    if (!input.IsLeftButton() || input.HasAlt() || clickOpensChoice || !allowsTextEntry)
        return false;
    // Ends the drag before a menu or text entry takes over the pointer.
    EndDrag();
    ShowChoiceOrTextEntry();
    return true;
}

bool ZDragValueControl::OnMouseUp(const ZMouseInput& input)
{
    const bool isRight = input.kind == ZInput::RightUp;
    // Comes first, so that the release that ends a left drag doesn't also count as a tap or a
    // click. A right release passes on, because its press has already ended any drag.
    if (input.kind == ZInput::MiddleUp || (!isRight && m_drag != Drag::None))
        EndDrag();
    else if (input.HasAlt())
        TapTempo(false, isRight ? End::Maximum : End::Value);
    else if (isRight)
        ResetToDefaultOrMenu(input);
    else if (clickOpensChoice && HasListOfValues())
        ShowValueChoice();
    else if (!clickOpensChoice && AsksForTextEntry(input.point, input.modifiers))
        ShowChoiceOrTextEntry();
    return true;
}

bool ZDragValueControl::OnMouseWheel(const ZMouseInput& input)
{
    // With a modifier held the wheel isn't used here and is left to others.
    if (!input.HasOnly(0))
        return false;
    Step(input.GetWheelSteps() * NotchesPerWheelStep);
    return true;
}

bool ZDragValueControl::OnKeyDown(const ZInputEvent& event)
{
    const End end = GetMovedEnd(event);
    // The condition covers the whole expression before the question mark: 1 notch with Ctrl or for
    // a value that steps by one, otherwise 10.
    const int32_t notches = event.HasCtrl() || (GetLink(end) && GetLink(end)->StepsByOne()) ? 1 : NotchesPerKey;
    switch (event.key) {
    case ZKey::Home: SetNormalizedValue(0, end); return true;
    case ZKey::End: SetNormalizedValue(1, end); return true;
    case ZKey::Left:
    case ZKey::Down: Step(-notches, end); return true;
    case ZKey::Right:
    case ZKey::Up: Step(notches, end); return true;
    case ZKey::Escape:
    case ZKey::Backspace:
        // Without a drag there is nothing to restore, and the key goes to the base class.
        if (m_drag == Drag::None)
            break;
        RestoreDragStart();
        return true;
    default: break;
    }
    return ZValueControl::OnKeyDown(event);
}

bool ZDragValueControl::OnKeyUp(const ZInputEvent& event)
{
    // Claims the release of the keys that OnKeyDown used for restoring or for going to an end, so
    // that the base class doesn't see half a key press.
    const bool restores = m_drag != Drag::None && (event.key == ZKey::Escape || event.key == ZKey::Backspace);
    return restores || event.key == ZKey::Home || event.key == ZKey::End || ZValueControl::OnKeyUp(event);
}

ZCursor ZDragValueControl::GetCursorAt(ZPoint point)
{
    // Asks for the keys held now, so the cursor shows what a click would do as soon as Shift is
    // down.
    if (clickOpensChoice || AsksForTextEntry(point, GetModifierKeys()))
        return ZCursor::Link;
    return m_drag == Drag::None ? ZCursor::SizeVertical : ZCursor::Hollow;
}

// --- Help ---

const char* const ZDragValueControl::TextEntryHelp
    = "<control>Shift + left mouse button</control> or <control>double-click using left mouse button</control> lets "
      "you edit the value as text. You can use the virtual keyboard or type on your computer keyboard. In some cases "
      "this shows a menu with all possible values instead.";
const char* const ZDragValueControl::TapHelp
    = "<control>Alt + press then release</control> measures the time between the press and the release and applies it "
      "as time/frequency tap. Usable only for certain values of course.";
const char* const ZDragValueControl::EscapeHelp
    = "<control>Esc or Backspace keys</control> restore the original value when either one is pressed during dragging.";

void ZDragValueControl::WriteDragHelp(
    ZXmlItem& item, const char* kind, const char* description, const char* textEntryLine, const char* tapLine) const
{
    // The base class writes first, so the name and description set next have the last word.
    ZValueControl::WriteHelpInfo(item);
    WriteControlHelp(item, kind, description,
        {"<control>Click and drag using the left mouse button</control> to change the value.", RightButtonHelp,
            "<control>Mouse wheel</control>, <control>arrow keys</control> and vertical drag using <control>middle "
            "mouse button</control> or using <control>left mouse button while holding Ctrl</control> modifies the "
            "value more precisely.",
            "<control>Home key</control> configures the minimal possible value, conversely <control>end key</control> "
            "setups the maximal one.",
            EscapeHelp, allowsTextEntry ? textEntryLine : nullptr, tapLine});
}

// --- ZValueButton ---

ZValueButton::ZValueButton(ZControl* parent, ZString name, ZLinkHandle link)
    : ZDragValueControl(parent, std::move(name), ZControlType::Value, std::move(link))
{
    // These members belong to base classes, so they are set here, after the base constructors have
    // given them their defaults.
    layoutRatio.y = 0;
    captionAlpha = LabelAlpha;
    valueBar = ZAxis::Horizontal;
    unitAlphaMetric = ZStdMetric::UnitAlphaValueButton;
    unitColorizeMetric = ZStdMetric::UnitColorizeValueButton;
}

void ZValueButton::WriteHelpInfo(ZXmlItem& item) const
{
    // The text entry and tap lines are left at their defaults.
    WriteDragHelp(item, "Value button",
        "Value button is an alternative to the knobs and its main advantage is that it is very small. In some cases "
        "the button simply serves as a clickable item and a menu is shown when clicked. However the mouse wheel and "
        "other controls still do work.");
}
