/*
 * Lets the user pick one step of a value from a popup. The texts of all steps are collected and,
 * if allowed, grouped by a marker in them or by their first words. Groups become the columns of a
 * panel; without groups, or when the panel doesn't fit the screen, a plain menu is shown. On
 * either path each item carries its original step index, and that is what the caller's function
 * receives.
 */
#include "gui/controls/value_choice.h"
#include "foundation/text/fold.h"
#include "gui/controls/button.h"
#include "gui/controls/popup_menu.h"
#include "gui/controls/statics.h"
#include "gui/core/layout.h"
#include "gui/core/popup_window.h"
#include "gui/core/windows.h"
#include "gui/describe/value_link.h"

using Items = std::vector<ZValueGroup::Item>;

static constexpr std::u16string_view GroupMarker = u" # ";
static constexpr size_t FewestItemsForWordGroups = 20;
static constexpr int32_t ShortestRunForWordGroups = 5;
static constexpr int32_t RowsPerMenuColumn = 32;

static Items CollectItems(const ZStringArray& texts)
{
    Items items;
    // Steps without a text are left out, but the others keep their index: "A", "", "B" gives the
    // indexes 0 and 2.
    for (int32_t i = 0; i < std::ssize(texts); ++i)
        if (!texts[i].IsEmpty())
            items.push_back({i, texts[i]});
    return items;
}

static std::vector<ZValueGroup> GroupByMarker(Items items)
{
    std::vector<ZValueGroup> groups;
    for (ZValueGroup::Item& item : items) {
        ZString header;
        // In "Drums # Kick" the marker is at 5, so the header is "Drums", and erasing 8 characters
        // leaves "Kick".
        if (const int32_t marker = item.text.Find(GroupMarker); marker >= 0) {
            header = item.text.Left(marker);
            header.Trim();
            item.text.Erase(0, marker + int32_t(GroupMarker.size()));
            item.text.Trim();
        }
        // Only the last group is compared, so the order of the steps is kept, and a header that
        // returns later starts a new group. Texts without a marker have an empty header.
        if (groups.empty() || !EqualNoCaseFolded(groups.back().header, header))
            groups.push_back({header, {}});
        groups.back().items.push_back(item);
    }
    return groups;
}

static ZString GetFirstWord(const ZValueGroup::Item& item)
{
    const int32_t blank = item.text.Find(u' ');
    return blank > 0 ? item.text.Left(blank) : item.text;
}

static bool ContinuesGroup(const Items& items, size_t i)
{
    // False at both ends, so a caller may ask for the index after the last item.
    return i > 0 && i < items.size() && EqualNoCaseFolded(GetFirstWord(items[i - 1]), GetFirstWord(items[i]));
}

static bool HasWordGroups(const Items& items)
{
    if (items.size() < FewestItemsForWordGroups)
        return false;
    int32_t run = 0;
    // Counts neighbours with the same first word and stops at the fifth: "Hall 1" to "Hall 5" in a
    // row are enough, if there are 20 items.
    for (size_t i = 0; i < items.size() && run < ShortestRunForWordGroups; ++i)
        run = ContinuesGroup(items, i) ? run + 1 : 1;
    return run == ShortestRunForWordGroups;
}

// "Reverb Hall" is "Hall" under its header; "Reverb hall" stays whole.
static ZString WithoutFirstWord(const ZValueGroup::Item& item)
{
    const ZString rest = item.text.Mid(GetFirstWord(item).Length() + 1);
    // "Hall 2" becomes "2". Only A to Z and digits count, so a rest that begins with another
    // letter leaves the text whole.
    return (rest[0] >= 'A' && rest[0] <= 'Z') || (rest[0] >= '0' && rest[0] <= '9') ? rest : item.text;
}

// "Hall 1", "Hall 2", "Plate", "Spring", "Room 1", "Room 2" gives three groups: Hall with "1" and
// "2", one without a header for "Plate" and "Spring", and Room. A third lone item after "Spring"
// would start another group, as that one already has two. A lone item that starts the last group
// gets its first word as the header.
static std::vector<ZValueGroup> GroupByFirstWord(const Items& items)
{
    std::vector<ZValueGroup> groups;
    for (size_t i = 0; i < items.size(); ++i) {
        const bool hasFollower = ContinuesGroup(items, i + 1);
        // A lone item shares the column of a lone item before it.
        if (groups.empty() || (!ContinuesGroup(items, i) && (groups.back().items.size() > 1 || hasFollower)))
            groups.push_back({hasFollower || i + 1 == items.size() ? GetFirstWord(items[i]) : ZString(), {}});
        ZValueGroup& group = groups.back();
        group.items.push_back({items[i].index, group.header.IsEmpty() ? items[i].text : WithoutFirstWord(items[i])});
    }
    return groups;
}

std::vector<ZValueGroup> GroupValues(const ZStringArray& texts)
{
    const Items items = CollectItems(texts);
    // One marker in any text decides for all of them, however few they are. An empty result leads
    // to the plain menu.
    if (std::ranges::any_of(texts, [](const ZString& text) { return text.Find(GroupMarker) >= 0; }))
        return GroupByMarker(items);
    return HasWordGroups(items) ? GroupByFirstWord(items) : std::vector<ZValueGroup>();
}

static ZCaption MakeCaption(const ZValueGroup::Item& item, int32_t currentIndex)
{
    ZCaption caption(item.text);
    if (item.index == currentIndex) {
        caption.font = ZStdFont::Bold;
        caption.color = ZStdColor::Red;
    }
    return caption;
}

static void AddColumn(ZPopupWindow& panel, const ZValueGroup& group, int32_t currentIndex)
{
    constexpr int32_t Gap = 8;
    // The first column finds no layout before it and gets no gap.
    if (panel.GetLastLayout())
        panel.AddLayout<ZOccupyBorderLayout>(ZInsets{.left = Gap});
    ZLayout& column = panel.AddLayout<ZSideLayout>(ZSide::Left);
    // A blank is as high as a text, so that the rows of all columns are in line.
    auto& header = column.Add<ZStatic>("Header", group.header.IsEmpty() ? " " : group.header);
    header.font = ZStdFont::Large2;
    header.layoutPlacement = ZPlace_Center;
    header.layoutBorder.x = 10;
    header.layoutRatio = {0, 0};
    for (const ZValueGroup::Item& item : group.items) {
        auto& button = column.Add<ZButton>(ZString::FromInt(item.index), MakeCaption(item, currentIndex));
        button.SetFramed(false);
        button.minimalClientSize.height = 20;
        button.layoutRatio.y = 0;
        button.OnClick.AddHandler(&panel, [&panel, index = item.index] { panel.Choose(index); });
        if (item.index == currentIndex)
            button.SetFocus();
    }
    // Member 0 is the header and 1 the first button. It exists because both ways of grouping put
    // an item into each group they start.
    column.SetSpace(*column.GetMembers()[1].control, Gap);
}

// Null when the screen has no room for the panel.
static ZPopupWindow* MakePanel(ZControl& owner, const std::vector<ZValueGroup>& groups, int32_t currentIndex)
{
    auto panel = std::make_unique<ZPopupWindow>(&owner, "");
    for (const ZValueGroup& group : groups)
        AddColumn(*panel, group, currentIndex);
    // Has to come after the last column, as the size is read next.
    panel->UpdateMinimalSizes();
    const ZSize size = panel->GetMinimalSize(), room = owner.GetWorkAreaSizeScaled();
    const bool fits = size.width <= owner.ScaleLength(room.width) && size.height <= owner.ScaleLength(room.height);
    // A panel that doesn't fit is deleted here; otherwise the caller takes it over.
    return fits ? panel.release() : nullptr;
}

void OpenValueChoice(
    ZControl& owner, const ZValueLink& link, bool allowsGroups, std::function<void(int32_t index)> choose)
{
    // Takes over the caller's function, so the handler doesn't depend on this call's arguments.
    const auto onChoice = [choose = std::move(choose)](const ZEventArgs& choice) { choose(int32_t(choice.value)); };
    ZStringArray texts;
    for (int32_t i = 0; i < link.GetStepCount(); ++i)
        texts.push_back(link.GetIndexText(i));
    const int32_t currentIndex = link.GetIndex();

    const auto groups = allowsGroups ? GroupValues(texts) : std::vector<ZValueGroup>();
    if (ZPopupWindow* panel = groups.empty() ? nullptr : MakePanel(owner, groups, currentIndex)) {
        ZWindows::Get().SetPopup(panel);
        panel->OnEndModal.AddHandler(&owner, onChoice);
        return panel->ShowAtCursor();
    }
    auto& menu = ZPopupMenu::Create(owner);
    // Collected anew from the texts, so a menu that replaces a panel shows them whole, with their
    // markers.
    const Items items = CollectItems(texts);
    for (const ZValueGroup::Item& item : items) {
        // The index serves as the result, since rows and steps differ once an empty text is left
        // out.
        menu.AddItem(MakeCaption(item, currentIndex), item.index);
        if (item.index == currentIndex)
            menu.SelectItem(menu.GetCount() - 1);
    }
    // Rounded down: 63 items stay in one column, 64 make two.
    menu.columnCount = std::max(int32_t(items.size()) / RowsPerMenuColumn, 1);
    menu.OnResult.AddHandler(&owner, onChoice);
    menu.ShowAtCursor();
}
