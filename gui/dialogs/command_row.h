#pragma once
#include "gui/controls/button.h"
#include "gui/core/layout.h"

// Adds a row below a list and its scroll bar, with a button for each command: its name, its text and the list's
// handler. A click on one leaves the focus in the list.
template <class List>
ZControlGroup AddCommandRow(
    List& list, std::initializer_list<std::tuple<const char*, const char*, void (List::*)()>> commands)
{
    ZLayout& row = list.template AddLayout<ZSideLayout>(ZSide::Bottom);
    list.MoveLayoutToFront(row);
    ZControlGroup buttons;
    for (const auto& [name, text, command] : commands) {
        auto& button = row.Add<ZButton>(name, text);
        button.focusByKeysOnly = true;
        button.OnClick.AddHandler(&list, command);
        buttons.push_back(&button);
    }
    return buttons;
}
