#pragma once
#include "gui/controls/list_box.h"

// A window with one list to pick from. A double click on a row also ticks it, and ends the window like "Ok".
//
//     ZListSelectionDialog dialog(this, "Addons", "Select addons");
//     dialog.list.itemChecks = true;
//     dialog.list.items.Add<ZListTextItem>("Drums", true);
//     if (dialog.ShowModal() == ZModal_Ok && dialog.list.items[0].IsChecked()) ...
class ZListSelectionDialog : public ZControl {
public:
    ZListSelectionDialog(ZControl* owner, ZString name, const ZString& title, bool hasCancelButton = true);

    ZListBox& list;
    // Otherwise a double click only ticks the row: for lists of what is deleted.
    bool endsOnDoubleClick = true;
};
