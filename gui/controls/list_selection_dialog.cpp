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
    // -1 for a check box, which works by itself, and beside the rows.
    const auto getRow = [this](const ZClickArgs& click) {
        const ZPoint point = click.position - list.GetWindowPosition();
        return list.GetClientRect().Contains(point) && list.HitTestCheckBox(point) < 0 ? list.HitTest(point) : -1;
    };
    list.OnClick.AddHandler(this, [this, getRow](const ZClickArgs& click) {
        // A double click ends with one more click, when the dialog may be over.
        if (!std::exchange(m_isDoubleClick, false) && list.itemChecks && IsModal())
            list.ToggleItemCheck(getRow(click), true);
    });
    list.OnDoubleClick.AddHandler(this, [this, getRow](const ZClickArgs& click) {
        const int32_t row = getRow(click);
        if (row < 0)
            return;
        list.SetItemCheck(row, ZCheckState::On, true);
        m_isDoubleClick = true;
        if (endsOnDoubleClick)
            EndModal(ZModal_Ok);
    });
    if (hasCancelButton)
        AddCancelButton(*this);
    else
        AddOkButton(*this);
}
