#include "gui/editors/gui_module.h"
#include "gui/controls/keywords.h"
#include "gui/style/textured_styles.h"

void InstallGuiToolkit()
{
    RegisterControlKeywords();
}

ZGuiModule::ZGuiModule()
    : ZWindowsModule([] { return std::make_shared<ZTexturedStyles>(); })
{
    InstallGuiToolkit();
}
