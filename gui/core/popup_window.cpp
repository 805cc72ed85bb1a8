/*
 * Opens a popup at the pointer, and posts the chosen value before it ends the modal state.
 */
#include "gui/core/popup_window.h"

ZPopupWindow::ZPopupWindow(ZControl* owner, ZString name)
    : ZControl(nullptr, std::move(name))
{
    MakePopupWindow(owner);
}

void ZPopupWindow::ShowAtCursor()
{
    MoveWindowToCursor();
    ShowWindow();
}

void ZPopupWindow::Choose(int64_t value)
{
    OnEndModal.Post({this, value});
    EndModal(ZModal_Ok);
}
