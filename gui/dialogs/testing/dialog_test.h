#pragma once
#include "gui/controls/popup_menu.h"
#include "gui/controls/value_bound_control.h"
#include "gui/core/testing/control_test.h"
#include "gui/dialogs/testing/scratch_home.h"

// What the user does in the dialogs that a command opens. Like WhenModal, each is queued before the command.
class DialogTest : public ControlTest, protected ScratchHome {
protected:
    using ControlTest::ControlTest;

    void WillEnter(std::u32string text)
    {
        WhenModal([=, this](ZControl&) {
            Type(text);
            PressKey(ZKey::Return);
        });
    }

    // In a message box whose text holds this one; the first button is "Yes" or "Close".
    void WillAnswer(ZString text, bool withFirstButton = true)
    {
        WhenModal([=, this](ZControl& box) {
            const ZString shown = static_cast<ZValueBoundControl*>(box.FindControl("Info"))->GetCaption().GetText();
            EXPECT_GE(shown.Find(text), 0) << shown.ToUtf8();
            Click(*box.FindControl(withFirstButton ? "Button0" : "Button1"));
        });
    }

    void ClickRow(ZListView& list, int32_t row)
    {
        list.ScrollIntoView(row);
        Click(list, GetRowPoint(list, row));
    }
    static ZPoint GetRowPoint(const ZListView& list, int32_t row)
    {
        const ZRect rect = list.GetItemRect(row);
        return {rect.right - 2, rect.top + 2};
    }

    // A negative index counts from the end.
    void ChooseFromMenu(const ZControl& button, int32_t index)
    {
        Click(button);
        auto& menu = dynamic_cast<ZPopupMenu&>(*TopWindow());
        ClickRow(menu, index < 0 ? menu.GetCount() + index : index);
    }
};
