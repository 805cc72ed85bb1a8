#include "apps/manager/manager.h"
#include "apps/manager/catalogue.h"
#include "data/file.h"
#include "foundation/entities.h"
#include "foundation/exception.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <cstdlib>

static ZString GetServerAddress()
{
    const char* address = std::getenv("ZHARBORKEEP_SERVER");
    return ZString::FromUtf8(address && *address ? address : CORVINTA_SERVER);
}

// A folder that the user has put in the server's place, or an empty path.
static ZString GetOverrideFolder(ZDialogs& dialogs)
{
    const ZString path = GetDataPath_File_User("!DownloaderOverride.xml");
    ZXmlItem root;
    try {
        if (ZFile::Exists(path))
            root.LoadFromFile(path);
    } catch (const ZException& exception) {
        dialogs.Error(EscapeXmlText(exception.GetMessage()));
    }
    return root.GetValue().ToText();
}

ZManager::ZManager(const ZArguments& commandLine, const ZString& dataFolder, ZDialogs& dialogs)
    : arguments(commandLine)
    , model(dataFolder, !arguments.cloud)
    , server(GetServerAddress(), GetOverrideFolder(dialogs))
    , isOffline(!server.TestConnection())
    , installer(model, { server, worker, dialogs, progress, &presets },
                { .silent = arguments.silent, .cloud = arguments.cloud, .offline = isOffline })
{
    WriteToLog(isOffline ? "Harborkeep is in OFFLINE mode!" : "Harborkeep is in ONLINE mode");
    LoadCatalogue(model, server, isOffline, [&](const ZString& problem) {
        if (arguments.silent)
            throw ZException(problem);
        dialogs.Error(EscapeXmlText(problem));
    });
    model.BuildPathVariables();
    model.BuildRows();
    model.BuildPackages();
    model.BuildVersionList();
    model.BuildAddons();
    // What an interrupted run had requested.
    model.ClearRequests();
    model.Save();
}

ZManager::~ZManager()
{
    // A question that the worker is asking gets its safe answer.
    platform::gui::refuseCalls(true);
    installer.GetRun().Cancel();
    worker.Stop();
    platform::gui::refuseCalls(false);
    model.Save();
    if (model.options.checkAutoClearPkgs)
        installer.ClearOldPackageFiles();
}
