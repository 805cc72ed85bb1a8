#include "gui/editors/gui_module.h"
#include "gui/controls/keywords.h"
#include "gui/controls/popup_menu.h"
#include "gui/core/services.h"
#include "gui/dialogs/dialog_services.h"
#include "gui/style/textured_styles.h"

void InstallGuiToolkit()
{
    RegisterControlKeywords();
    InstallDialogServices();
    ZGuiServices::Get().showHelpMenu = ShowHelpMenu;
}

ZGuiModule::ZGuiModule()
    : ZWindowsModule([] { return std::make_shared<ZTexturedStyles>(); })
{
    InstallGuiToolkit();
}
