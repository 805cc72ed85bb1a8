#pragma once
#include "foundation/text/string.h"
#include "foundation/threads/event.h"

class ZControl;
class ZValueLink;

// Opens the list of a link's values at the pointer, as a menu or as a panel of groups. Gives the event that the popup
// posts with the chosen index.
ZEvent& OpenValueChoice(ZControl& owner, const ZValueLink& link, bool allowsGroups);

// A column of the panel.
struct ZValueGroup {
    struct Item {
        int32_t index;
        ZString text;
    };

    ZString header;
    std::vector<Item> items;
};

// Groups the texts by what stands before " # ". Without that marker, a long list in which five neighbours begin with
// the same word is grouped by first words. Any other list gives no groups. Empty texts are left out.
std::vector<ZValueGroup> GroupValues(const ZStringArray& texts);
