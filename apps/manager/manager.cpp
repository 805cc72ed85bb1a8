#include "apps/manager/manager.h"
#include "apps/manager/catalogue_loading.h"
#include "data/file/file.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "install/commands/offline_data.h"
#include "install/commands/self_update.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <cstdlib>
#include "data/tree/tree_file.h"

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
            root = LoadCheckedFromFile(path);
    } catch (const ZException& exception) {
        dialogs.Error(EscapeXmlText(exception.GetMessage()));
    }
    return root.GetValue().ToText();
}

// The folder with offline data that the next start loads.
static constexpr const char* OfflineStart = "OfflineDataStartupPath";
static constexpr const char* BusyMessage = "Please wait until the current addon installation is finished.";

ZManager::ZManager(
    const ZArguments& commandLine, const ZString& dataFolder, ZDialogs& dialogs, const std::function<bool()>& isAborted)
    : arguments(commandLine)
    , model(dataFolder, !arguments.cloudMode)
    , server(GetServerAddress(), GetOverrideFolder(dialogs))
    , offlineMode(!server.TestConnection(&connectionProblem))
    , showsAddons(arguments.launchedFromPlugin)
    , services{server, worker, dialogs, progress}
    , addons(model, services, offlineMode)
    , installer(model, services, {.silent = arguments.silentMode, .cloud = arguments.cloudMode, .offline = offlineMode})
    , offlinePreparation(model, services)
{
    isReplaced = !offlineMode && !arguments.silentMode && CheckSelfUpdate(model, services);
    if (isReplaced)
        return;
    LoadCatalogue(isAborted);
    WriteToLog(offlineMode ? "Harborkeep is in OFFLINE mode!" : "Harborkeep is in ONLINE mode");
    if (offlineMode && !arguments.silentMode)
        dialogs.Inform("Could not fully connect to Corvinta servers. You may have no internet connection or be behind "
                       "a firewall. ZHarborkeep is running in OFFLINE mode!\n\nPlease visit " CORVINTA_WEBSITE
                       "/downloads, where you can download the offline installation data.\n\n"
            + EscapeXmlText(connectionProblem));
    EnsureThrumwellConfig();
    // What an interrupted run had requested.
    model.ClearRequests();
    if (offlineMode && arguments.silentMode && !arguments.uninstallMode)
        return;
    try {
        RunStartupCommands();
    } catch (...) {
        // No destructor will, and the worker may be using the members.
        Shutdown();
        throw;
    }
}

ZManager::~ZManager()
{
    Shutdown();
}

void ZManager::LoadCatalogue(const std::function<bool()>& isAborted)
{
    if (offlineMode)
        return model.SetCatalogue(LoadKeptCatalogue(model.dataFolder));
    bool isComplete = true;
    auto onProblem = [&](const ZString& problem) {
        if (arguments.silentMode)
            throw ZException(problem);
        isComplete = false;
        ShowError(problem);
    };
    model.SetCatalogue(DownloadCatalogue(server, onProblem, isAborted));
    if (isComplete)
        KeepCatalogue();
}

// For starts without a connection, so only a catalogue that the model has taken.
void ZManager::KeepCatalogue()
{
    try {
        model.GetCatalogue().Save(model.dataFolder);
    } catch (const ZException& exception) {
        WriteToLog("Could not save INSTALLERDATABASE.zbx, error: " + exception.GetMessage());
    }
}

void ZManager::RunStartupCommands()
{
    const ZString offlineFolder = model.settings.packages.GetAttributeText(OfflineStart);
    if (offlineMode && !offlineFolder.IsEmpty())
        LoadOfflineData(offlineFolder);
    if (arguments.uninstallMode) {
        installer.UninstallNamed(arguments.silentPluginList);
    } else if (model.GetCatalogue().HasDatabase()) {
        installer.CheckForUpdates();
        if (model.options.checkAutoClearPkgs)
            installer.ClearOldPackageFiles();
    }
    if (arguments.silentMode)
        return;
    showsAddons |= addons.LoadAddonsInstallList();
    worker.AddSource(
        [this]() -> std::optional<ZWorker::Job> { return IsBusy() ? std::nullopt : addons.NextDownload(); });
    worker.Wake();
}

void ZManager::Shutdown()
{
    // A question that the worker is asking gets its safe answer.
    platform::main_thread::refuseCalls(true);
    installer.GetRun().Cancel();
    progress.SetAbortRequested(true);
    worker.Stop();
    platform::main_thread::refuseCalls(false);
    if (isReplaced)
        return;
    model.Save();
    if (model.options.checkAutoClearPkgs)
        installer.ClearOldPackageFiles();
}

void ZManager::ShowError(const ZString& text)
{
    // A silent run's dialogs write to the log themselves.
    if (!arguments.silentMode)
        WriteToLog(text);
    services.dialogs.Error(EscapeXmlText(text));
}

// Then nothing may begin that takes long or changes the model.
bool ZManager::IsBusy() const
{
    return installer.IsBusy() || addons.IsBusy() || offlinePreparation.IsRunning();
}

// --- Offline installation data ---

bool ZManager::CanInstall() const
{
    return !offlineMode || ZFile::IsFolder(ZFile::CombinePath(model.dataFolder, "PKG"));
}

bool ZManager::LoadOfflineData(const ZString& folder)
{
    if (IsBusy()) {
        services.dialogs.Inform(BusyMessage);
        return false;
    }
    WriteToLog("\nOnLoadOfflineInstallData(), path: " + folder);
    // A new version of the program goes on where the old one has started it.
    ZXmlItem& settings = model.settings.packages;
    const bool isUpdated = !settings.GetAttributeText(OfflineStart).IsEmpty();
    isReplaced = !arguments.silentMode && !isUpdated && StartOfflineSetup(folder);
    settings.SetAttribute(OfflineStart, isReplaced ? folder : ZString());
    model.Save();
    if (isReplaced)
        return false;

    if (const ZString problem = TakeOfflineData(folder); !problem.IsEmpty()) {
        ShowError(problem);
        return false;
    }
    progress.Report("Offline installation data has been successfully loaded.");
    services.dialogs.Inform("Offline installation data has been successfully loaded.");
    WriteToLog("\nAll mandatory offline installation data successfully loaded.");
    installer.UseOfflineVersion();
    return true;
}

bool ZManager::StartOfflineSetup(const ZString& folder)
{
    const ZOfflineSetup setup = FindOfflineSetup(folder);
    if (setup.name.IsEmpty())
        return false;
    const ZString news = ZFormat("A new version {0} of Harborkeep is available. ", EscapeXmlText(setup.version));
    if (model.options.checkAutoSelfUpdate)
        services.dialogs.Inform(news + "Updating now.");
    else if (!services.dialogs.AskYesNo(news + "Would you like to update now?", true))
        return false;
    try {
        // Nothing can be started on many external drives.
        const ZString path = ZFile::CombinePath(GetSystemPath(ZFolder::OwnTemporary), setup.name);
        CopyVerified(ZFile::CombinePath(folder, setup.name), path, progress);
        LaunchSelfUpdateSetup(path);
        return true;
    } catch (const ZException& exception) {
        ShowError(exception.GetMessage());
        return false;
    }
}

// Gives what is wrong with the data; the catalogue is then the former one. Addons don't stand in the way of the rest.
ZString ZManager::TakeOfflineData(const ZString& folder)
{
    ZCatalogue catalogue = model.GetCatalogue();
    ZString problem = BusyMessage;
    ZString addonProblem;
    auto copy = [&, dataFolder = model.dataFolder, addonFolder = model.options.addonDownloadPath] {
        progress.SetAbortRequested(false);
        CopyOfflinePackages(folder, catalogue, dataFolder, progress);
        try {
            CopyOfflineAddons(folder, addonFolder, progress);
        } catch (const ZException& exception) {
            addonProblem = exception.GetMessage();
        }
    };
    // Before the worker begins anything else, which would hold on to the model.
    auto take = [&](const ZString& error) {
        problem = error.IsEmpty() && IsBusy() ? ZString(BusyMessage) : error;
        if (!problem.IsEmpty())
            return;
        try {
            model.SetCatalogue(std::move(catalogue));
            KeepCatalogue();
        } catch (const ZException& exception) {
            problem = exception.GetMessage();
        }
    };
    worker.Run({copy, take});
    if (!addonProblem.IsEmpty())
        ShowError(addonProblem);
    return problem;
}
