/*
 * Builds a modal window around one list box, whose double clicks tick the row under the pointer
 * and, if wanted, end the window with ZModal_Ok.
 */
#include "gui/controls/list_selection_dialog.h"
#include "gui/controls/button.h"

ZListSelectionDialog::ZListSelectionDialog(ZControl* owner, ZString name, const ZString& title, bool hasCancelButton)
    : ZControl(nullptr, std::move(name))
    , list(*new ZListBox(this, "List"))
{
    MakeTopLevelWindow(owner, title, {.size = {440, 420}});
    SetClientControl(&list);
    list.itemHeight = 16;
    // The checks are the caller's, not those of the last time.
    list.enableSaveState = false;
    list.OnDoubleClick.AddHandler(this, [this](const ZClickArgs& click) {
        const ZPoint point = click.position - list.GetWindowPosition();
        // HitTest also answers for cells scrolled out of view, so a point outside the client area
        // is ruled out first.
        const int32_t row = list.GetClientRect().Contains(point) ? list.HitTest(point) : -1;
        // A check box works by itself.
        if (row < 0 || list.HitTestCheckBox(point) >= 0)
            return;
        list.SetItemCheck(row, ZCheckState::On, true);
        if (endsOnDoubleClick)
            EndModal(ZModal_Ok);
    });
    if (hasCancelButton)
        AddCancelButton(*this);
    else
        AddOkButton(*this);
}
