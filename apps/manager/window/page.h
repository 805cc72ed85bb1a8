#pragma once
#include "apps/manager/manager.h"
#include "gui/controls/button.h"
#include "gui/controls/statics.h"
#include "gui/core/layout.h"
#include <deque>

class ZCheckBox;
class ZEdit;
class ZFilterRow;
class ZPathSelector;
class ZScrollerContainer;

// A part of the main window. It keeps no state of its own: its handlers call the manager, and its Refresh reads the
// manager and sets what differs, without running a handler.
//
// Every box is a loop in which the model may change, even get a new catalogue: controls hold indices, never rows.
class ZManagerPage : public ZPanel {
public:
    // Saves a folder that is still being typed.
    ~ZManagerPage() override;

    // Overrides call it.
    void Refresh() override;

protected:
    using Command = std::function<void()>;
    using Commands = ZManager::Commands;

    ZManagerPage(ZControl* parent, ZString name, ZManager& manager);

    // Runs the command, shows what it throws, and refreshes the window.
    void Run(const Command& command);
    void Connect(ZButton& button, const ZString& help, Command command);
    ZButton& AddButton(ZLayout& layout, ZString name, ZCaption caption, const ZString& help, Command command);
    // Refresh keeps the box as the getter says; the setter gets the user's wish.
    ZCheckBox& AddCheckBox(ZLayout& layout, ZString name, ZCaption caption, const ZString& help,
        std::function<bool()> get, std::function<void(bool isOn)> set);
    ZCheckBox& AddCheckBox(ZLayout& layout, ZString name, ZCaption caption, const ZString& help, bool& option);
    // A label and a folder with "Browse", in the last layout of the panel.
    ZPathSelector& AddFolder(ZControl& panel, ZString name, const ZString& label, const ZString& help,
        std::function<ZString()> get, std::function<void(const ZString& folder)> set);
    // Replaces the row's boxes by one for each filter.
    void FillFilterBoxes(ZFilterRow& row, const std::vector<ZInstallModel::Filter>& filters,
        void (ZInstallModel::*switchFilter)(const ZString& name, bool isOn));
    // Refresh enables the control whenever the manager allows those commands.
    void EnableWith(Commands commands, ZControl& control);
    // Lets the user tick some of the names. None when he cancels.
    std::optional<ZStringArray> ChooseNames(
        const ZString& windowName, const ZString& title, const ZStringArray& names, bool endsOnDoubleClick = true);

    // True at the first call, and then once for each new catalogue.
    bool TakeNewCatalogue();

    // Escape in a folder that is being typed only puts the old one back.
    bool ProcessMouseEvent(ZControl* child, const ZInputEvent& event) override;

    ZManager& m_manager;
    ZInstallModel& m_model;

private:
    struct Folder {
        ZEdit& edit;
        // What the edit showed before the user typed.
        ZString known;
        std::function<void(const ZString& folder)> set;

        bool IsTyped() const;
        void Save();
    };

    // What Refresh does. Only for controls that live as long as the page.
    std::vector<Command> m_updates;
    std::deque<Folder> m_folders;
    std::optional<int32_t> m_revision;
};

// Design pixels. Longer names from the catalogue are cut, so that they don't widen the page.
constexpr int32_t MaxCatalogueButtonWidth = 240;
// Design pixels. What the web button takes at the right of a tile; as much at the left keeps the state below the title.
constexpr int32_t WebButtonWidth = 40;

// A new row below the former ones.
ZLayout& AddRow(ZControl& panel);
// Free room below the rows so far, in design pixels.
void AddGap(ZControl& panel, int32_t height);
// Makes a scroller the parent's client control.
ZScrollerContainer& AddScroller(ZControl& parent, ZString name, ZControlType type, int32_t leastHeight = 0);
// A bold text above a group of controls.
void AddHeading(ZControl& panel, const ZString& text);
// Changes the text alone, and does nothing when it is the same.
void UpdateText(ZValueBoundControl& control, const ZString& text);
// Ctrl, Shift and Alt together, which give two buttons a second meaning.
bool IsSecretChord(ZModifiers modifiers);
