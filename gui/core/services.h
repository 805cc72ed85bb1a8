#pragma once
#include "foundation/text/string.h"
#include <functional>

class ZControl;
class ZXmlItem;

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
    std::function<void(ZControl& window)> saveScreenshot;
    std::function<void(ZControl& control)> generateDocumentation;
};

// Through the service showError, or on standard error.
void ShowGuiError(ZControl* owner, const ZString& message);
