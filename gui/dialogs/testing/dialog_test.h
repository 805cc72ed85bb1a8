#pragma once
#include "gui/controls/edit.h"
#include "gui/controls/popup_menu.h"
#include "gui/controls/value_bound_control.h"
#include "gui/core/testing/control_test.h"
#include "gui/core/testing/random_user.h"
#include "gui/dialogs/edit_dialog.h"
#include "gui/dialogs/file_dialog.h"
#include "gui/dialogs/select_path.h"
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

    // Anything may happen to the topmost window, which the test has to show before each step. Most dialogs get a digit
    // and a yes, but those for files are cancelled: they could reach the whole machine. Gives the number of dialogs.
    using RandomStep = std::function<void(RandomUser&)>;
    int32_t UseAtRandom(
        int32_t steps, const RandomStep& showWindow, const RandomStep& duringDialog = [](RandomUser&) { })
    {
        RandomUser user(m_desktop);
        SCOPED_TRACE(user.GetSeed());
        int32_t dialogs = 0;
        ZEventTarget answering;
        ZWindows::Get().OnTick.AddHandler(&answering, [&] {
            ZControl* dialog = TopWindow();
            if (!dialog || !dialog->IsModal())
                return;
            ++dialogs;
            duringDialog(user);
            const bool isForFiles = dynamic_cast<ZFileDialog*>(dialog) || dynamic_cast<ZSelectPathDialog*>(dialog);
            if (isForFiles || user.Below(4) == 0)
                return dialog->EndModal(ZModal_Cancel);
            if (auto* entry = dynamic_cast<ZEditDialog*>(dialog))
                entry->GetEdit().AssignText(ZString::FromInt(user.Below(3)));
            dialog->EndModal(dialog->FindControl("Button1") ? ZModal_Yes : ZModal_Ok);
        });
        for (; steps > 0 && !HasFailure(); --steps) {
            showWindow(user);
            user.Act(*TopWindow());
            Tick();
        }
        return dialogs;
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
