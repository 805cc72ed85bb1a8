/*
 * Puts the toolkit together at program start. Constructing a ZGuiModule hands the base class a
 * factory for textured styles and then runs InstallGuiToolkit, which registers the keywords group
 * by group and fills the hooks through which lower folders open dialogs and menus.
 */
#include "gui/editors/gui_module.h"
#include "gui/controls/keywords.h"
#include "gui/controls/popup_menu.h"
#include "gui/core/services.h"
#include "gui/describe/description.h"
#include "gui/dialogs/dialog_services.h"
#include "gui/dialogs/keywords.h"
#include "gui/editors/color_button.h"
#include "gui/editors/color_editor.h"
#include "gui/editors/generator/editor.h"
#include "gui/editors/generator/steps_window.h"
#include "gui/editors/vector_editor.h"
#include "gui/graph/envelope_editor.h"
#include "gui/style/textured_styles.h"

static void RegisterEditorKeywords()
{
    ZGuiTypeRegistry& registry = ZGuiTypeRegistry::Get();
    registry.Register<ZColorEditor>("coloreditor");
    registry.Register<ZColorSelectButton>("colorselectbutton");
    registry.Register<ZSignalGeneratorEditor>("signalgeneratoreditor");
    registry.Register<ZVectorEditor>("vector2deditor");
}

void InstallGuiToolkit()
{
    RegisterControlKeywords();
    RegisterDialogKeywords();
    RegisterGraphKeywords();
    RegisterEditorKeywords();
    InstallDialogServices();
    ZGuiServices::Get().showHelpMenu = ShowHelpMenu;
    // This hook and showHelpMenu are plain assignments, so a program that wants its own function
    // must set it after the module is constructed.
    ZEnvelopeGraphMenu::askForSteps = AskForSteps;
}

ZGuiModule::ZGuiModule()
    : ZWindowsModule([] { return std::make_shared<ZTexturedStyles>(); })
{
    InstallGuiToolkit();
}
