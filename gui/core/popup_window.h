#pragma once
#include "gui/core/control.h"

// A window for a few controls that opens at the pointer and closes with a choice or a click elsewhere. Usually
// ZWindows::SetPopup owns it.
class ZPopupWindow : public ZControl {
public:
    ZPopupWindow(ZControl* owner, ZString name);

    void ShowAtCursor();
    // Closes the popup with a choice, which may be any number.
    void Choose(int64_t value);

    // Posted by Choose with its value.
    ZEvent OnEndModal;
};
