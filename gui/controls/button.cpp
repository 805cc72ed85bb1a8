/*
 * Implements the push button, its repeating variant and the helpers that put standard buttons at
 * the bottom of a window. Mouse and keyboard handlers record a press in two flags and call
 * OnPressBegin; the release clears the flags through CancelPress and then calls OnPressEnd, which
 * leads to Click. Click flips a switch, reports the click and, for a button with a modal value,
 * ends the dialog. Handlers may delete the button, so the calls that can reach them come last or
 * are followed by a check. Whether the button is switched on comes from its own value or from a
 * variable that several buttons share.
 */
#include "gui/controls/button.h"
#include "data/tree/xml_item.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"
#include "gui/describe/names.h"
#include <cmath>

static constexpr int32_t DialogButtonHeight = 24;

// Indexed by ZStdButton, so the entries must keep the order of that enumeration. The modal value
// decides whether a click ends the window; "Process" has none and leaves it open.
static constexpr struct {
    const char* text;
    ZStdIcon icon;
    ZModalResult modalValue;
} standardButtons[] = {
    {"Ok", ZStdIcon::Ok, ZModal_Ok},
    {"Cancel", ZStdIcon::Cancel, ZModal_Cancel},
    {"Close", ZStdIcon::Close, ZModal_Cancel},
    {"Yes", ZStdIcon::Ok, ZModal_Yes},
    {"No", ZStdIcon::Cancel, ZModal_No},
    {"Process", ZStdIcon::Process, ZModal_None},
};

static ZCaption GetStandardCaption(ZStdButton kind)
{
    return {standardButtons[size_t(kind)].text, standardButtons[size_t(kind)].icon};
}

ZButton::ZButton(ZControl* parent, ZString name, ZCaption caption)
    : ZValueBoundControl(parent, std::move(name), std::move(caption), ZControlType::Button)
{
    repaintOnMouseState = postsOwnClicks = true;
    allowsUpperCase = false;
    ZButton::OnCaptionChanged(GetCaptionMember());
}

ZButton::ZButton(ZControl* parent, ZString name, ZStdButton kind)
    : ZButton(parent, std::move(name), GetStandardCaption(kind))
{
    modalValue = standardButtons[size_t(kind)].modalValue;
    minimalClientSize.height = DialogButtonHeight;
}

void ZButton::ReadDescription(const ZXmlItem& item)
{
    ZValueBoundControl::ReadDescription(item);
    // Reading the description may have changed the caption, so the button's own treatment is
    // applied again unless the description gives an alignment itself.
    if (!item.HasAttribute("alignment"))
        OnCaptionChanged(GetCaptionMember());
    // For these attributes a missing one keeps the current value, so a description can be read
    // over an earlier one.
    switchable = item.GetAttributeBool("switchable", switchable);
    unswitchable = item.GetAttributeBool("unswitchable", unswitchable);
    colored = item.GetAttributeBool("buttoncolored", colored);
    if (item.HasAttribute("switched"))
        SetSwitched(item.GetAttributeBool("switched"));
    m_switchedValue = item.GetAttributeInt("switchedvalue", m_switchedValue);
    m_unswitchedValue = item.GetAttributeInt("unswitchedvalue", m_unswitchedValue);
    // A negative result of the search becomes 0.
    if (item.HasAttribute("modalvalue"))
        modalValue = std::max(ZModalValueNames.Find(item.GetAttributeText("modalvalue")), 0);
    if (item.HasAttribute("showbackground"))
        SetFramed(item.GetAttributeBool("showbackground"));
    // Descriptions have no attribute for it: a large font marks the main command.
    isPrimary = font >= ZStdFont::Large2 && !switchable;
}

void ZButton::Click(ZPoint position, ZModifiers modifiers)
{
    // The switch flips before anything is reported, so that handlers find the new state.
    if (switchable && togglesOnClick)
        SetSwitched(!IsSwitched());
    OnChange.Post({this});
    // The command text is read now, since the caption may be different by the time posted handlers
    // run.
    ZClickArgs args{{this}, position, modifiers, GetCommandText()};
    if (modalValue == ZModal_None) {
        OnClick.Post(args);
        return;
    }
    const ZControlPtr self(this);
    // These handlers run in place and not from the queue, because they may still decide whether
    // the window closes. One of them may also delete the button; self is null then, and no member
    // may be touched.
    OnClick.ExecuteImmediately(args);
    // A handler may keep the window open by taking the modal value away.
    if (self && modalValue != ZModal_None)
        GetWindow().EndModal(modalValue);
}

void ZButton::MakeDefault()
{
    m_isDefault = true;
    font = ZStdFont::Bold;
    // Lets Return reach the button through ProcessUnhandledMouseEvent while another control has
    // the focus.
    AddInputHook();
}

void ZButton::BindSwitchVariable(int32_t* variable)
{
    // The variable is not owned and is read again at each query, so it must outlive its use here.
    // Null goes back to the button's own value.
    m_switchVariable = variable;
    Invalidate();
}

void ZButton::SetSwitchedValue(int32_t value)
{
    m_switchedValue = value;
    Invalidate();
}

bool ZButton::IsSwitched() const
{
    return m_switchVariable ? *m_switchVariable == m_switchedValue : switched.Get();
}

void ZButton::SetSwitched(bool isSwitched)
{
    // With a variable the call flips the state instead of setting it. With a switched value of 1
    // and an unswitched one of -1, a button that is off writes 1; one that is on writes -1 if it
    // is unswitchable and otherwise leaves the 1 alone, like a radio button.
    if (!m_switchVariable) {
        if (switched.Set(isSwitched))
            Invalidate();
    } else if (!IsSwitched() || unswitchable) {
        *m_switchVariable = IsSwitched() ? m_unswitchedValue : m_switchedValue;
        // The button that was switched so far is usually a neighbour.
        (GetParent() ? GetParent() : this)->Invalidate();
    }
}

void ZButton::SetFace(std::optional<ZCaption>& face, ZCaption caption)
{
    // Hands over the caption as stored in the face, so that the additional faces get the same
    // treatment as the main one.
    OnCaptionChanged(face.emplace(std::move(caption)));
    Invalidate();
}

void ZButton::SetWideCaption(ZCaption caption)
{
    SetFace(m_wideCaption, std::move(caption));
}

void ZButton::SetAlternateCaption(ZCaption caption)
{
    SetFace(m_alternateCaption, std::move(caption));
}

void ZButton::SetSwitchedCaption(ZCaption caption)
{
    SetFace(m_switchedCaption, std::move(caption));
}

void ZButton::ClearSwitchedCaption()
{
    m_switchedCaption.reset();
    Invalidate();
}

ZCaption ZButton::GetCaption(ZDrawerStyle* style, ZSize room)
{
    ZCaption caption = GetFace(style, room);
    // Colours the copy that is returned and leaves the stored captions alone. Without a frame the
    // text keeps its own colour.
    if (switchable && colored && controlType != ZControlType::NoBackground)
        caption.color = IsSwitched() ? ZStdColor::Green : ZStdColor::Red;
    return caption;
}

ZCaption ZButton::GetFace(ZDrawerStyle* style, ZSize room)
{
    // The wide caption comes first, but only if it fits in both directions. Without a style it
    // can't be measured and is passed over. After it the alternate caption goes before the
    // switched one.
    if (m_wideCaption && style) {
        const ZSize size = m_wideCaption->Measure(*style);
        if (size.width <= room.width && size.height <= room.height)
            return *m_wideCaption;
    }
    if (m_alternateCaption && alternate.Get())
        return *m_alternateCaption;
    if (m_switchedCaption && switched.Get())
        return *m_switchedCaption;
    return ZValueBoundControl::GetCaption(style, room);
}

void ZButton::Reset()
{
    ZValueBoundControl::Reset();
    OnReset.ExecuteImmediately({this});
}

void ZButton::DocumentExtras(ZDocumentationWriter& writer)
{
    OnDocument.ExecuteImmediately({{this}, &writer});
}

uint8_t ZButton::GetDrawFlags() const
{
    // The base's idea of pressed is replaced by the button's own flags, so a key press shows as
    // well and a cancelled press disappears at once.
    const uint8_t flags = ZValueBoundControl::GetDrawFlags() & ~ZDraw_Pressed;
    return m_isPressedByMouse || m_isPressedByKey ? flags | ZDraw_Pressed : flags;
}

ZStyleState ZButton::GetStyleState() const
{
    const ZControl* focused = GetFocusedControl();
    ZStyleState state;
    // Mirrors who gets Return: a default button is highlighted when nothing has the focus, when it
    // has the focus itself, or when the focused control doesn't take the key.
    state.isPrimary = isPrimary || (m_isDefault && (!focused || focused == this || !focused->TakesReturn()));
    state.isSwitchedOn = IsSwitched();
    state.isIconOnly = GetCaptionMember().IsIconOnly();
    return state;
}

bool ZButton::SaveWindowState(ZXmlItem& item)
{
    const bool isWritten = ZValueBoundControl::SaveWindowState(item);
    if (!m_switchVariable && !switchable)
        return isWritten;
    item.SetAttribute("switched", int8_t(IsSwitched()));
    return true;
}

void ZButton::LoadWindowState(const ZXmlItem& item)
{
    ZValueBoundControl::LoadWindowState(item);
    if (m_switchVariable) {
        // Among buttons that share a variable, just the one saved as switched on writes its value;
        // the others must not overwrite it. As SetSwitched flips here, a button that is already on
        // is left out.
        if (item.GetAttributeBool("switched") && !IsSwitched())
            SetSwitched(true);
    } else if (switchable) {
        SetSwitched(item.GetAttributeBool("switched", IsSwitched()));
    }
}

void ZButton::OnPressEnd(const ZInputEvent& event)
{
    Click(event.position, event.modifiers);
}

void ZButton::CancelPress()
{
    if (m_isPressedByMouse || m_isPressedByKey)
        Invalidate();
    m_isPressedByMouse = m_isPressedByKey = false;
}

void ZButton::OnPlacementChanged()
{
    ZValueBoundControl::OnPlacementChanged();
    // A layout that leaves the button where it is, as for a new status line, must not swallow the user's click.
    const ZRect place = GetRect() + GetWindowPosition();
    // The new place is stored in any case. Another position or size drops the press, as the
    // pointer may be over something else by now.
    if (std::exchange(m_place, place) != place)
        CancelPress();
}

std::optional<ZColor> ZButton::GetHighlight() const
{
    if (!highlightColor)
        return {};
    ZColor color = *highlightColor;
    // A share of 255 leaves any alpha unchanged, and 0 gives 0. An alpha of 255 becomes the share
    // itself: (256 * 30) >> 8 = 30.
    const auto fade = [&color](int32_t share) { color.alpha = uint8_t(((color.alpha + 1) * share) >> 8); };
    const uint8_t flags = GetDrawFlags();
    // Shares multiply up. For a weak highlight under the pointer, 255 becomes 30, and a
    // highlightAlpha of 127 makes that (31 * 127) >> 8 = 15. A strong highlight that is neither
    // pressed nor hot skips the branches and is dimmed by highlightAlpha alone.
    if (IsSwitched() || flags & ZDraw_Pressed) {
        fade(pressedAlpha);
        if (!isHighlightStrong)
            fade(230);
    } else if ((flags & ZDraw_Hot) && (flags & ZDraw_Enabled)) {
        fade(isHighlightStrong ? 100 : 30);
    } else if (!isHighlightStrong) {
        fade(0);
    }
    fade(highlightAlpha);
    return color;
}

bool ZButton::Paint(ZDrawer& drawer)
{
    if (controlType == ZControlType::NoBackground) {
        GetStyle().PaintPart(ZStylePart::ButtonHighlight, drawer, GetRect(),
            {.flags = GetDrawFlags(), .isSelected = IsSwitched(), .color = GetHighlight()});
        return true;
    }
    if (switchable && colored)
        colorize = IsSwitched() ? ZColor::Rgb(0, 255, 0) : ZColor::Rgb(255, 0, 0);
    return ZValueBoundControl::Paint(drawer);
}

bool ZButton::IsInside(ZPoint point) const
{
    // For a round button the circle fits the shorter side. At 40 by 20 the centre is (20, 10):
    // (30, 10) gives 2 * 10 <= 20 and is inside, (31, 10) gives 22 and is not.
    const double diameter = std::min(GetWidth(), GetHeight());
    return GetVisibleRect().Contains(point)
        && (!roundShape || 2 * std::hypot(point.x - GetWidth() / 2.0, point.y - GetHeight() / 2.0) <= diameter);
}

bool ZButton::OnMouseDown(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return ZValueBoundControl::OnMouseDown(input);
    // Swallows a press with Ctrl and Alt without recording it, so the release that follows doesn't
    // click either.
    if (input.HasCtrl() && input.HasAlt() && !input.HasShift())
        return true;
    m_isPressedByMouse = true;
    Invalidate();
    // Comes last, since a ZRepeaterButton clicks right here and a handler may delete the button.
    OnPressBegin(input);
    return true;
}

bool ZButton::OnMouseUp(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return ZValueBoundControl::OnMouseUp(input);
    // Remembered because CancelPress clears the flag. It has to run before OnPressEnd, after which
    // the button may be gone.
    const bool wasPressed = m_isPressedByMouse;
    CancelPress();
    if (wasPressed && IsInside(input.point))
        OnPressEnd(input);
    return true;
}

void ZButton::OnMouseLeave()
{
    // As long as IsPressed() holds, the press outlives the pointer's leaving, so coming back and
    // releasing over the button still clicks.
    if (m_isPressedByMouse && !IsPressed())
        CancelPress();
}

bool ZButton::OnKeyDown(const ZInputEvent& event)
{
    if (!event.IsPressKey())
        return ZValueBoundControl::OnKeyDown(event);
    // The repeats of a held key are consumed but begin no new press. Otherwise each one would
    // click a ZRepeaterButton and start its timer afresh.
    if (!event.isRepeat) {
        m_isPressedByKey = true;
        Invalidate();
        OnPressBegin(event);
    }
    return true;
}

bool ZButton::OnKeyUp(const ZInputEvent& event)
{
    // A blank that was typed before the button got the focus doesn't click it.
    if (event.key != ZKey::Return && !(event.key == ZKey::Space && m_isPressedByKey))
        return ZValueBoundControl::OnKeyUp(event);
    CancelPress();
    OnPressEnd(event);
    return true;
}

void ZButton::OnFocusChanged(bool hasFocus)
{
    // The release may go to another control now, which would leave the button looking pressed.
    if (!hasFocus)
        CancelPress();
}

bool ZButton::ProcessUnhandledMouseEvent(const ZInputEvent& event)
{
    // Despite the method's name, keys arrive here too. They come without the button having the
    // focus, so it checks for itself that it is enabled and shown.
    if (event.IsKey() && event.key == ZKey::Return && IsEnabledUpToRoot() && IsShown()) {
        if (event.kind == ZInput::KeyDown)
            return OnKeyDown(event);
        // Only after its own press: the control that took the key's press may leave its release alone.
        if (event.kind == ZInput::KeyUp && m_isPressedByKey)
            return OnKeyUp(event);
    }
    return ZValueBoundControl::ProcessUnhandledMouseEvent(event);
}

static constexpr int32_t FirstRepeatMs = 500;
static constexpr int32_t FastestRepeatMs = 40;

ZRepeaterButton::ZRepeaterButton(ZControl* parent, ZString name, ZCaption caption)
    : ZButton(parent, std::move(name), std::move(caption))
{
    // The periods run 500, 450, 405, 364 ms and so on, a tenth shorter each time, until they stay
    // at 40.
    m_timer.OnTick.AddHandler(this, &ZRepeaterButton::Repeat);
}

// The timer starts before the click, whose handlers may delete the button.
void ZRepeaterButton::OnPressBegin(const ZInputEvent& event)
{
    m_periodMs = FirstRepeatMs;
    m_timer.Start(m_periodMs);
    Click(event.position, event.modifiers);
}

void ZRepeaterButton::Repeat()
{
    m_periodMs = std::max(int32_t(m_periodMs * 0.9), FastestRepeatMs);
    // Started again before the click, for the same reason as in OnPressBegin. There is no input
    // event here, so Click gets the current pointer position and modifier keys.
    m_timer.Start(m_periodMs);
    Click(GetWindow().GetCursorPosition(), GetModifierKeys());
}

void ZRepeaterButton::CancelPress()
{
    ZButton::CancelPress();
    // Release, loss of focus and a changed place end a press through this method, so stopping the
    // timer here covers them together.
    m_timer.Stop();
}

ZButton& AddLayoutButton(ZControl& window, ZCaption caption, int32_t modalValue, bool isDefault)
{
    // Copied before the caption is moved away in the next statement. The window needs a layout
    // already, as the button goes into its last one.
    const ZString name = caption.GetText();
    auto& button = window.GetLastLayout()->Add<ZButton>(name, std::move(caption));
    button.minimalClientSize.height = DialogButtonHeight;
    button.modalValue = modalValue;
    if (isDefault)
        button.MakeDefault();
    return button;
}

static ZButton& AddStandardButton(
    ZControl& window, ZStdButton kind, ZModalResult result, bool isDefault, const ZCaption& caption)
{
    // The control's name comes from the standard caption and stays, for example "Ok", even if the
    // caption is replaced below.
    ZButton& button = AddLayoutButton(window, GetStandardCaption(kind), result, isDefault);
    if (!caption.IsEmpty())
        button.SetCaption(caption);
    return button;
}

ZOkAndCancel AddCancelButton(
    ZControl& window, ZModalResult defaultButton, const ZCaption& okCaption, const ZCaption& cancelCaption)
{
    ZLayout& bar = window.AddLayout<ZSideLayout>(ZSide::Bottom);
    const auto add = [&](ZStdButton kind, ZModalResult result, const ZCaption& caption) -> ZButton& {
        return AddStandardButton(window, kind, result, result == defaultButton, caption);
    };
    // Braces evaluate from left to right, so Ok is added before Cancel. A defaultButton that is
    // neither result makes no default button.
    const ZOkAndCancel buttons{
        add(ZStdButton::Ok, ZModal_Ok, okCaption), add(ZStdButton::Cancel, ZModal_Cancel, cancelCaption)};
    // Moved after the buttons are in, because AddLayoutButton finds the bar as the window's last
    // layout.
    window.MoveLayoutToFront(bar);
    return buttons;
}

static ZButton& AddSingleButton(ZControl& window, ZStdButton kind, const ZCaption& caption)
{
    ZLayout& bar = window.AddLayout<ZSideLayout>(ZSide::Bottom);
    // A single button ends the window with ZModal_Ok whatever its kind; the value in the table
    // isn't used here.
    ZButton& button = AddStandardButton(window, kind, ZModal_Ok, true, caption);
    window.MoveLayoutToFront(bar);
    return button;
}

ZButton& AddCloseButton(ZControl& window, const ZCaption& caption)
{
    return AddSingleButton(window, ZStdButton::Close, caption);
}

ZButton& AddOkButton(ZControl& window, const ZCaption& caption)
{
    return AddSingleButton(window, ZStdButton::Ok, caption);
}
