#include "gui/dialogs/keywords.h"
#include "gui/describe/description.h"
#include "gui/dialogs/directory_tree.h"
#include "gui/dialogs/file_list_box.h"
#include "gui/dialogs/file_selector.h"

void RegisterDialogKeywords()
{
    ZGuiTypeRegistry& registry = ZGuiTypeRegistry::Get();
    registry.Register<ZDirectoryTree>("directorytree");
    registry.Register<ZFileListBox>("filelistbox");
    registry.Register<ZFileSelector>("fileselector");
}
