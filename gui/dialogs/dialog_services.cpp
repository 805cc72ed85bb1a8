#include "gui/dialogs/dialog_services.h"
#include "gui/core/services.h"
#include "gui/dialogs/edit_dialog.h"
#include "gui/dialogs/message_box.h"

void InstallDialogServices()
{
    ZGuiServices& services = ZGuiServices::Get();
    services.askYesNo = [](ZControl* owner, const ZString& question) { return AskYesNo(owner, question); };
    services.showError = [](ZControl* owner, const ZString& message) { ShowErrorMessage(owner, message); };
    services.editTextWithInfo = [](ZControl* owner, const ZString& title, ZString& text, const ZString& label,
                                    ZString& info) { return EditTextWithInfo(owner, title, text, label, info); };
}
