/*
 * Fills the function slots of ZGuiServices, through which other code opens dialogs without
 * including their headers. InstallDialogServices has to run before such code can reach the dialogs
 * of this folder.
 */
#include "gui/dialogs/dialog_services.h"
#include "gui/controls/statics.h"
#include "gui/core/layout.h"
#include "gui/core/services.h"
#include "gui/dialogs/documentation.h"
#include "gui/dialogs/edit_dialog.h"
#include "gui/dialogs/help_window.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/screenshot.h"

static std::unique_ptr<ZControl> OpenTextEntry(ZControl& owner, const ZTextEntry& entry)
{
    // The dialog goes to the caller, who owns it from then on.
    auto dialog = std::make_unique<ZEditDialog>(
        &owner, ZEditDialog::Mode::Line, entry.title, entry.text, ZEditOptions{.filter = entry.filter});
    dialog->name = entry.windowName;
    // The panel for extra controls is made only if the entry has some to add; they also get the
    // edit, so that they can work on its text.
    if (entry.addControls)
        entry.addControls(dialog->AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZPanel>("Panel", false), dialog->GetEdit());
    // The handler can run after the entry is gone, so it keeps its own copy of the function.
    dialog->OnConfirm.AddHandler(
        dialog.get(), [confirm = entry.confirm](const ZEditDialog::ConfirmArgs& args) { confirm(args.text); });
    dialog->ShowAsPopupFor(owner);
    dialog->ShowWindow();
    return dialog;
}

void InstallDialogServices()
{
    ZGuiServices& services = ZGuiServices::Get();
    services.askYesNo = [](ZControl* owner, const ZString& question) { return AskYesNo(owner, question); };
    services.showError = [](ZControl* owner, const ZString& message) { ShowErrorMessage(owner, message); };
    services.showHelp = ShowControlHelp;
    services.saveScreenshot = SaveWindowScreenshot;
    services.generateDocumentation = GenerateDocumentation;
    services.openTextEntry = OpenTextEntry;
    services.editTextWithInfo = [](ZControl* owner, const ZString& title, ZString& text, const ZString& label,
                                    ZString& info) { return EditTextWithInfo(owner, title, text, label, info); };
}
