#pragma once
#include "foundation/text/character_filter.h"
#include "foundation/text/string.h"
#include <functional>
#include <memory>

class ZControl;
class ZEdit;
class ZXmlItem;

// A window in which the user types one line, with Ok and Cancel.
struct ZTextEntry {
    // Names the window's state file.
    ZString windowName;
    ZString title;
    ZString text;
    ZCharacterFilter filter = ZCharacterFilter::Any;
    // If set, called before the window is measured, with an empty panel below the edit.
    std::function<void(ZControl& panel, ZEdit& edit)> addControls;
    // Called after Ok. It may delete the window.
    std::function<void(const ZString& text)> confirm;
};

// What gui/core needs of the folders above it. Each folder fills in its own at the start of the program:
//
//     ZGuiServices::Get().showHelp = ShowControlHelp;
//
// A service that nobody has set does nothing, unless its comment says otherwise. An owner may be null.
struct ZGuiServices {
    static ZGuiServices& Get();

    // --- gui/describe ---

    // The body of ZControl::ReadDescription: the common attributes and the child elements. Unset, that throws.
    std::function<void(ZControl& control, const ZXmlItem& item)> readDescription;
    // Writes the description of a control and all below it.
    std::function<void(const ZControl& control, ZXmlItem& item)> writeControlStructure;

    // --- gui/controls ---

    // The menu with the one item "Help", for a right click on a control with a help text.
    std::function<void(ZControl& control)> showHelpMenu;

    // --- gui/dialogs ---

    // Explicit: the user pressed a help button, and is told when there is no help.
    std::function<void(ZControl& control, bool isExplicit)> showHelp;
    // Unset, the answer is yes.
    std::function<bool(ZControl* owner, const ZString& question)> askYesNo;
    // Also shows fatal errors. Unset, the message goes to standard error.
    std::function<void(ZControl* owner, const ZString& message)> showError;
    // Lets the user edit a line and a longer text under a label. False when cancelled, and when unset.
    std::function<bool(ZControl* owner, const ZString& title, ZString& text, const ZString& label, ZString& info)>
        editTextWithInfo;
    // Shows the window beside the control and returns at once. Unset, the user can't type values.
    std::function<std::unique_ptr<ZControl>(ZControl& owner, const ZTextEntry& entry)> openTextEntry;
    std::function<void(ZControl& window)> saveScreenshot;
    std::function<void(ZControl& control)> generateDocumentation;
};

// Through the service showError, or on standard error.
void ShowGuiError(ZControl* owner, const ZString& message);
