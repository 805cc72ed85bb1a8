#include "apps/manager/manager.h"
#include "apps/manager/catalogue.h"
#include "data/file.h"
#include "foundation/entities.h"
#include "foundation/exception.h"
#include "foundation/format.h"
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

// The folder with offline data that the next start loads.
static constexpr const char* OfflineStart = "OfflineDataStartupPath";

ZManager::ZManager(const ZArguments& commandLine, const ZString& dataFolder, ZDialogs& dialogs)
    : arguments(commandLine)
    , model(dataFolder, !arguments.cloud)
    , server(GetServerAddress(), GetOverrideFolder(dialogs))
    , isOffline(!server.TestConnection())
    , showsAddons(arguments.launchedFromPlugin)
    , services{server, worker, dialogs, progress, &presets}
    , addons(model, services, isOffline)
    , installer(model, services, {.silent = arguments.silent, .cloud = arguments.cloud, .offline = isOffline})
    , offlinePreparation(model, services)
{
    WriteToLog(isOffline ? "Harborkeep is in OFFLINE mode!" : "Harborkeep is in ONLINE mode");
    if (isOffline && !arguments.silent)
        dialogs.Inform(
            "Could not fully connect to Corvinta servers. You may have no internet connection or be behind a "
            "firewall. ZHarborkeep is running in OFFLINE mode!\n\nPlease visit " CORVINTA_WEBSITE "/downloads, where "
            "you can download the offline installation data.");
    if (!isOffline && !arguments.silent) {
        ZXmlItem& settings = model.settings.packages;
        ZString startedVersion = settings.GetAttributeText("StartedSelfUpdate");
        isReplaced = UpdateSelf(services, model.options.checkAutoSelfUpdate, startedVersion);
        if (isReplaced) {
            settings.SetAttribute("StartedSelfUpdate", startedVersion);
            model.settings.Save();
            return;
        }
    }
    BuildModel();
    // What an interrupted run had requested.
    model.ClearRequests();
    model.Save();

    const ZString offlineFolder = model.settings.packages.GetAttributeText(OfflineStart);
    if (isOffline && (!arguments.silent || arguments.uninstall) && !offlineFolder.IsEmpty())
        LoadOfflineData(offlineFolder);
    if (arguments.silent)
        return;
    showsAddons |= addons.InstallListed();
    worker.AddSource(
        [this]() -> std::optional<ZWorker::Job> { return IsBusy() ? std::nullopt : addons.NextDownload(); });
    worker.Wake();
}

void ZManager::BuildModel()
{
    LoadCatalogue(model, server, isOffline, [&](const ZString& problem) {
        if (arguments.silent)
            throw ZException(problem);
        services.dialogs.Error(EscapeXmlText(problem));
    });
    model.BuildPathVariables();
    model.BuildRows();
    model.BuildPackages();
    model.BuildVersionList();
    model.BuildAddons();
}

ZManager::~ZManager()
{
    // A question that the worker is asking gets its safe answer.
    platform::gui::refuseCalls(true);
    installer.GetRun().Cancel();
    progress.SetAbortRequested(true);
    worker.Stop();
    platform::gui::refuseCalls(false);
    if (isReplaced)
        return;
    model.Save();
    if (model.options.checkAutoClearPkgs)
        installer.ClearOldPackageFiles();
}

// Then nothing may begin that takes long or changes the model.
bool ZManager::IsBusy()
{
    return installer.GetRun().GetKind() != ZInstallRun::Kind::None || addons.IsBusy() || offlinePreparation.IsRunning();
}

// --- Offline installation data ---

bool ZManager::CanInstall() const
{
    return !isOffline || ZFile::IsFolder(ZFile::CombinePath(model.dataFolder, "PKG"));
}

bool ZManager::StartOfflineSetup(const ZString& folder)
{
    const ZManagerSetup setup = FindOfflineSetup(folder);
    if (setup.name.IsEmpty())
        return false;
    if (model.options.checkAutoSelfUpdate)
        services.dialogs.Inform(ZFormat("A new version {0} of Harborkeep is available. Updating now.", setup.version));
    else if (!services.dialogs.AskYesNo(
                 ZFormat("A new version {0} of Harborkeep is available. Would you like to update now?", setup.version),
                 true))
        return false;
    try {
        // Nothing can be started on many external drives.
        const ZString path = ZFile::CombinePath(GetSystemPath(ZFolder::OwnTemporary), setup.name);
        CopyVerified(ZFile::CombinePath(folder, setup.name), path, progress);
        StartSetup(path);
        return true;
    } catch (const ZException& exception) {
        WriteToLog(exception.GetMessage());
        services.dialogs.Error(EscapeXmlText(exception.GetMessage()));
        return false;
    }
}

bool ZManager::LoadOfflineData(const ZString& folder)
{
    const char* busy = "Please wait until the current addon installation is finished.";
    if (IsBusy()) {
        services.dialogs.Inform(busy);
        return false;
    }
    WriteToLog("\nOnLoadOfflineInstallData(), path: " + folder);
    // A new version of the program goes on where the old one has started it.
    ZXmlItem& settings = model.settings.packages;
    const bool isUpdated = !settings.GetAttributeText(OfflineStart).IsEmpty();
    isReplaced = !arguments.silent && !isUpdated && StartOfflineSetup(folder);
    settings.SetAttribute(OfflineStart, isReplaced ? folder : ZString());
    model.Save();
    if (isReplaced)
        return false;

    ZString problem;
    ZString addonProblem;
    worker.Run({
        [&, dataFolder = model.dataFolder, addonFolder = model.options.addonDownloadPath] {
            progress.SetAbortRequested(false);
            addonProblem = CopyOfflineData(folder, dataFolder, addonFolder, progress);
        },
        // Before the worker begins anything else.
        [&](const ZString& error) {
            problem = error.IsEmpty() && IsBusy() ? ZString(busy) : error;
            try {
                if (problem.IsEmpty())
                    BuildModel();
            } catch (const ZException& exception) {
                problem = exception.GetMessage();
            }
        },
    });
    for (const ZString& text : {problem, addonProblem}) {
        if (!text.IsEmpty()) {
            WriteToLog(text);
            services.dialogs.Error(EscapeXmlText(text));
        }
    }
    if (!problem.IsEmpty())
        return false;
    progress.Report("Offline installation data has been successfully loaded.");
    services.dialogs.Inform("Offline installation data has been successfully loaded.");
    if (!arguments.silent)
        installer.UseOfflineVersion();
    return true;
}
