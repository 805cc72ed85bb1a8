#pragma once
#include "gui/controls/value_bound_control.h"
#include "gui/core/binding.h"
#include "gui/core/caption_button.h"
#include "gui/core/timer.h"

enum class ZStdButton { Ok, Cancel, Close, Yes, No, Process };

// A push button, clicked with the left mouse button, Enter or Space. It may also end its window, or be a switch.
class ZButton : public ZValueBoundControl {
public:
    ZButton(ZControl* parent, ZString name, ZCaption caption = {});
    // With text, icon and modal value. Close ends a window as Cancel does; Process doesn't end it.
    ZButton(ZControl* parent, ZString name, ZStdButton kind);

    void ReadDescription(const ZXmlItem& item) override;

    // What the user's click does; the point is in the coordinates of the window. OnClick and OnChange are posted; with
    // a modal value OnClick is executed at once, before the window ends.
    void Click(ZPoint position = {}, ZModifiers modifiers = 0);
    // Executed after Reset, and with the ZDocumentationWriter by DocumentExtras.
    ZEvent OnReset;
    ZEventOf<ZDocumentArgs> OnDocument;

    // A click ends the window with this result, unless it is ZModal_None.
    int32_t modalValue = ZModal_None;
    // The button gets each Enter that no other control of its window takes.
    void MakeDefault();
    bool IsDefault() const { return m_isDefault; }
    // The one command that matters most in its window looks like a default button.
    bool isPrimary = false;
    void SetFramed(bool framed) { controlType = framed ? ZControlType::Button : ZControlType::NoBackground; }
    // The highlight of a button without a frame, in place of the style's: faint under the pointer, and almost whole
    // while the button is down.
    std::optional<ZColor> highlightColor;
    // It is whole also while nothing happens, and weaker under the pointer.
    bool isHighlightStrong = false;
    // What is left of it while the button is down, and in all states; 255 is all.
    uint8_t pressedAlpha = 255;
    uint8_t highlightAlpha = 255;

    // --- As a switch ---

    bool switchable = false;
    // Otherwise only the program switches the button.
    bool togglesOnClick = true;
    // Green while it is switched, else red.
    bool colored = false;
    ZValueBinding<bool> switched;

    // For one of several choices, in place of the flag above: the button is switched while the variable holds
    // switchedValue. A click on a switched button then does nothing, or writes unswitchedValue if it is unswitchable.
    void BindSwitchVariable(int32_t* variable);
    void SetSwitchedValue(int32_t value);
    void SetUnswitchedValue(int32_t value) { m_unswitchedValue = value; }
    bool unswitchable = false;

    bool IsSwitched() const;
    // With a switch variable this acts like a click, whatever the argument.
    void SetSwitched(bool isSwitched);

    // --- Further faces; the first that applies is shown ---

    // Whenever there is room for it.
    void SetWideCaption(ZCaption caption);
    // While the flag "alternate" is set.
    void SetAlternateCaption(ZCaption caption);
    ZValueBinding<bool> alternate;
    // While the flag "switched" is set.
    void SetSwitchedCaption(ZCaption caption);
    void ClearSwitchedCaption();

    ZCaption GetCaption(ZDrawerStyle* style = nullptr, ZSize room = {}) override;
    void Reset() override;
    void DocumentExtras(ZDocumentationWriter& writer) override;
    uint8_t GetDrawFlags() const override;
    ZStyleState GetStyleState() const override;
    ZCursor GetCursorAt(ZPoint) override { return ZCursor::Link; }
    bool TakesReturn() const override { return true; }
    ZString GetCommandText() const override { return GetCaptionMember().GetText(); }
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    // The mouse button or a key went down.
    virtual void OnPressBegin(const ZInputEvent&) { }
    // The mouse button went up over the button, or the key went up. The base clicks.
    virtual void OnPressEnd(const ZInputEvent& event);
    // Ends a press without a click.
    virtual void CancelPress();

    void OnCaptionChanged(ZCaption& caption) override { caption.placement = ZPlace_Center; }
    void OnPlacementChanged() override;
    bool Paint(ZDrawer& drawer) override;
    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    void OnMouseLeave() override;
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;
    void OnFocusChanged(bool hasFocus) override;
    void OnHidden() override { CancelPress(); }
    void OnEnabledChanged() override { CancelPress(); }
    bool ProcessUnhandledMouseEvent(const ZInputEvent& event) override;

private:
    std::optional<ZColor> GetHighlight() const;
    void SetFace(std::optional<ZCaption>& face, ZCaption caption);
    ZCaption GetFace(ZDrawerStyle* style, ZSize room);
    bool IsInside(ZPoint point) const;

    std::optional<ZCaption> m_wideCaption, m_alternateCaption, m_switchedCaption;
    int32_t* m_switchVariable = nullptr;
    int32_t m_switchedValue = 0;
    int32_t m_unswitchedValue = -1;
    bool m_isDefault = false;
    bool m_isPressedByMouse = false;
    bool m_isPressedByKey = false;
    // In the window, at the last layout.
    ZRect m_place;
};

// Clicks when it goes down, and again and again, faster and faster, while it is held.
class ZRepeaterButton : public ZButton {
public:
    ZRepeaterButton(ZControl* parent, ZString name, ZCaption caption = {});

protected:
    void OnPressBegin(const ZInputEvent& event) override;
    void OnPressEnd(const ZInputEvent&) override { }
    void CancelPress() override;
    void OnMouseLeave() override { CancelPress(); }

private:
    void Repeat();

    ZTimer m_timer;
    int32_t m_periodMs = 0;
};

// --- The button bar at the bottom of a window. A bar added later lies below those before it. ---

// Adds a button to the window's last layout.
ZButton& AddLayoutButton(ZControl& window, ZCaption caption, int32_t modalValue, bool isDefault = false);

struct ZOkAndCancel {
    ZButton& ok;
    ZButton& cancel;
};
// A bar with "Ok" and "Cancel", or with the captions in their place. The default button is the one with that result, if
// any.
ZOkAndCancel AddCancelButton(ZControl& window, ZModalResult defaultButton = ZModal_Ok, const ZCaption& okCaption = {},
    const ZCaption& cancelCaption = {});
// A bar with one default button, which ends the window with ZModal_Ok. A caption replaces "Close" or "Ok".
ZButton& AddCloseButton(ZControl& window, const ZCaption& caption = {});
ZButton& AddOkButton(ZControl& window, const ZCaption& caption = {});
