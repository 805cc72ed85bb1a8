#pragma once
#include "foundation/threads/event.h"
#include "gui/core/binding.h"
#include "gui/core/caption.h"
#include "gui/core/control_settings.h"

class ZDocumentationWriter;

// The record of a button's OnDocument.
struct ZDocumentArgs : ZEventArgs {
    ZDocumentationWriter* writer = nullptr;
};

// A small button of a control's caption bar. It is no control: the style makes one that presents it.
//
//     auto& button = panel.AddCaptionButton(std::make_unique<ZCaptionButton>("ScaleUp", ZStdIcon::ZoomIn));
//     button.OnClick.AddHandler(this, &Window::OnScaleUp);
class ZCaptionButton : public ZEventTarget {
public:
    ZCaptionButton(ZString name, ZCaption caption);
    // A switchable button. Its state is saved with its owner's, as an attribute of this name.
    ZCaptionButton(ZString name, ZCaption caption, ZValueBinding<bool> state);

    // What the user's click does: toggles a switchable button, then posts OnClick.
    void Click();

    bool IsSwitchable() const { return m_state.has_value(); }
    bool IsOn() const { return m_state && m_state->Get(); }
    void SetOn(bool isOn);

    bool IsShown() const { return m_isShown; }
    void SetShown(bool isShown);
    bool IsEnabled() const { return m_isEnabled; }
    void SetEnabled(bool isEnabled);

    // Null until a control has added the button.
    ZControl* GetOwner() const { return m_owner; }

    // True when something was written.
    bool SaveState(ZXmlItem& item) const;
    void LoadState(const ZXmlItem& item);

    ZString name;
    ZCaption caption;
    ZString helpText;
    // Design pixels. The bar always has room for a button so wide: a face that changes mustn't make the window wider,
    // which would move the other buttons away from the pointer.
    int32_t reservedWidth = 0;
    // Lower ones stand further left; equal ones in the order in which they were added.
    int8_t order = 0;
    // With alpha 0 the button takes its owner's.
    ZColor colorize = ZColor::Rgb(128, 128, 128, 0);

    ZEvent OnClick;
    // Executed while a manual is written, which clicks nothing: brings the window that a click opens onto the page.
    ZEventOf<ZDocumentArgs> OnDocument;
    // Executed at once whenever the state changes.
    ZEvent OnToggle;

private:
    friend class ZControl;

    ZControl* m_owner = nullptr;
    std::optional<ZValueBinding<bool>> m_state;
    bool m_isShown = true;
    bool m_isEnabled = true;
};

// What the style shows in a control's caption bar: the caption's text or provider, and those of the standard buttons
// that the control can use now.
ZCaption GetBarCaption(const ZControl& control);
ZTitleButtons GetShownTitleButtons(const ZControl& control);

// The caption button "Enable", which enables and disables a control.
class ZEnableSwitch : public ZCaptionButton {
public:
    // With Children the control itself, and so its caption bar with this switch, stays enabled.
    enum class Scope { Control, Children };

    ZEnableSwitch(ZString name, ZValueBinding<bool> state, ZControl* target, Scope scope);

    // After the bound variable was changed from outside.
    void UpdateTarget();

private:
    ZControlPtr<> m_target;
    Scope m_scope;
};
