#pragma once
#include "gui/core/control.h"
#include "gui/core/layout.h"

// Tears a control off into a window of its own, and puts it back. Meanwhile this object owns the control.
class ZControlReparent {
public:
    ZControlReparent() = default;
    // Deletes a control that is still torn off.
    ~ZControlReparent();
    ZControlReparent(const ZControlReparent&) = delete;
    ZControlReparent& operator=(const ZControlReparent&) = delete;

    // Opens the window, where it was the last time. Without a title it has the control's caption text.
    void Detach(ZControl& control, ZControl* owner, const ZString& title = {});
    // Puts the control back at its place in its parent and its layout.
    void Execute();
    // The control that is torn off, or null.
    ZControl* GetControl() const { return m_control; }

private:
    ZControlPtr<> m_control;
    ZControlPtr<> m_parent;
    size_t m_childIndex = 0;
    // Only compared: the parent may have deleted it.
    ZLayout* m_layout = nullptr;
    int32_t m_layoutIndex = 0;
    ZLayout::Member m_member;
    bool m_wasClientControl = false;
    bool m_wasVisible = true;
    bool m_wasTabStop = true;
    bool m_savedSubcontrolState = true;
    bool m_wasHelpGroup = false;
    ZControlType m_controlType = ZControlType::Control;
    ZCaptionType m_captionType = ZCaptionType::None;
    ZString m_captionText;
    std::optional<ZRect> m_windowRect;
};
