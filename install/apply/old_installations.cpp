#include "install/apply/old_installations.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "data/tree/xml_item.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "runtime/folders.h"
#include "runtime/installed_software.h"
#include "runtime/log.h"

static void DeleteProductFolder(const ZString& folder)
{
    // Anything else may hold more than the product.
    if (folder.FindNoCase(u"Audio Plugins") < 0)
        return;
    WriteToLog("Trying to delete folder " + folder + " ... ");
    ZFile::DeleteFolder(folder);
    WriteToLog(folder + " folder deleted successfully.");
}

static void RunUninstaller(const ZString& folder)
{
    const ZStringArray parameters = {"/uninstall"};
    ZFile::Execute(ZFile::CombinePath(folder, "setup.exe"), &parameters, {}, true);
}

ZOldInstallations RemoveOldInstallations(const ZXmlItem& definition, ZDialogs& dialogs, bool silent)
{
    ZStringArray names;
    ZStringArray folders;
    for (const ZXmlItem& item : definition.SubItems("uninstall")) {
        const ZString name = item.GetValue().ToText();
        // Without such a product this throws, and for a name that leads out of our folder for programs.
        Attempt("RemoveOldInstallations", [&] {
            JoinUntrustedPath("/", name);
            const ZString programs = ZFile::CombinePath(GetSystemPath(ZFolder::Programs), "Corvinta") + u'/';
            const ZString folder = GetSoftwareInstallationPath(name);
            if (!folder.StartsWith(programs))
                return;
            folders.push_back(JoinUntrustedPath(programs, folder.Mid(programs.Length())));
            names.push_back(name);
        });
    }
    if (names.empty()) {
        WriteToLog("\nNo previous version <v17 of installation found.\n");
        return ZOldInstallations::None;
    }
    WriteToLog("\nPrevious <v17 installation have been found, uninstalling ...\n");
    if (!silent
        && !dialogs.AskYesNo("Plugin manager needs to uninstall the following software from your computer.\n\n"
                + EscapeXmlText(Join(names, u"\n")) + "\n\nDo you want to proceed?",
            true))
        return ZOldInstallations::KeptByUser;
    for (const ZString& folder : folders) {
        try {
            silent ? DeleteProductFolder(folder) : RunUninstaller(folder);
        } catch (const ZException& exception) {
            WriteToLog(exception.GetMessage());
        }
    }
    return ZOldInstallations::Removed;
}
