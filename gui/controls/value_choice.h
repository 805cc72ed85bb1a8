#pragma once
#include "foundation/text/string.h"
#include <functional>

class ZControl;
class ZValueLink;

// Lists the link's values at the pointer, as a menu or as a panel of groups, and returns at once. The choice comes
// later, while the owner lives. Showing the list runs handlers, which may delete the owner.
void OpenValueChoice(
    ZControl& owner, const ZValueLink& link, bool allowsGroups, std::function<void(int32_t index)> choose);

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
