/*
 * Detach records everything about a control that becoming a window changes, then opens it as one;
 * Execute closes the window and writes the record back. m_control is set just while a control is
 * torn off, which makes a second Execute harmless. The window's rectangle outlives Execute and
 * places the next window.
 */
#include "gui/core/reparent.h"
#include "gui/core/window_state.h"
#include <algorithm>
#include <utility>

ZControlReparent::~ZControlReparent()
{
    delete m_control.Get();
}

void ZControlReparent::Detach(ZControl& control, ZControl* owner, const ZString& title)
{
    // Puts back whatever is still torn off. If that is this same control, it would otherwise count
    // as a root below and be turned away.
    Execute();
    if (control.IsRoot())
        return;
    m_control = &control;
    m_parent = control.GetParent();
    m_childIndex = size_t(std::ranges::find(m_parent->m_children, &control) - m_parent->m_children.begin());
    m_layout = control.GetOwnerLayout();
    if (m_layout) {
        m_member = *m_layout->FindMember(control);
        m_layoutIndex = int32_t(m_layout->FindMember(control) - m_layout->GetMembers().data());
    }
    m_wasClientControl = m_parent->GetClientControl() == &control;
    m_wasVisible = control.IsVisible();
    m_wasTabStop = control.tabStop;
    m_wasHelpGroup = std::exchange(control.helpGroup, true);
    m_savedSubcontrolState = std::exchange(control.saveSubcontrolState, false);
    m_controlType = control.controlType;
    m_captionType = control.GetCaptionType();
    m_captionText = control.GetCaptionText();

    const ZLayoutPause pause(*m_parent);
    control.windowFlags.moveToScreenCenter = true;
    control.MakeTopLevelWindow(owner, title.IsEmpty() ? m_captionText : title);
    if (m_windowRect) {
        StateOf(control).isStateLoaded = true;
        control.m_size = SizeOf(*m_windowRect);
        control.SetPosition(m_windowRect->TopLeft());
    }
    control.Open();
}

void ZControlReparent::Execute()
{
    const ZControlPtr control = std::exchange(m_control, nullptr);
    if (!control)
        return;
    m_windowRect = RectAt(control->GetPosition(), control->GetSize());
    control->Close();
    // Closing may have ended the control or its parent. Without a parent there is no place to go
    // back to, so the control is deleted; deleting null does nothing.
    if (!control || !m_parent) {
        delete control.Get();
        return;
    }

    const ZLayoutPause pause(*m_parent);
    control->SetParent(m_parent);
    auto& siblings = m_parent->m_children;
    // Moves the control from the end of the list to its old index: with index 1, A C B becomes A B
    // C. The index is capped in case siblings have gone meanwhile.
    std::rotate(
        siblings.begin() + ptrdiff_t(std::min(m_childIndex, siblings.size() - 1)), siblings.end() - 1, siblings.end());
    control->m_isVisible = m_wasVisible;
    control->tabStop = m_wasTabStop;
    control->helpGroup = m_wasHelpGroup;
    control->saveSubcontrolState = m_savedSubcontrolState;
    control->controlType = m_controlType;
    control->m_captionType = m_captionType;
    control->m_captionText = m_captionText;
    if (std::ranges::count(m_parent->GetLayouts(), m_layout, &std::unique_ptr<ZLayout>::get))
        m_layout->InsertAt(m_layoutIndex, m_member);
    else if (m_wasClientControl)
        m_parent->SetClientControl(control);
}
