#include "apps/manager/manager.h"
#include "apps/manager/catalogue_loading.h"
#include "data/file/file.h"
#include "data/file/room.h"
#include "data/tree/tree_file.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "install/commands/offline_data.h"
#include "install/commands/self_update.h"
#include "net/website.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include "runtime/module.h"
#include <cstdlib>
#include <cstring>

static ZString GetServerAddress()
{
    // Before it publishes a program, "catalogue" looks for the name with the address in it.
    static constexpr char BuiltIn[] = "CORVINTA_SERVER=" CORVINTA_SERVER;
    const char* address = std::getenv("ZHARBORKEEP_SERVER");
    return ZString::FromUtf8(address && *address ? address : std::strchr(BuiltIn, '=') + 1);
}

// A folder that the user has put in the server's place, or an empty path.
static ZString GetOverrideFolder(ZDialogs& dialogs, bool isSilent)
{
    const ZString path = GetDataPath_File_User("!DownloaderOverride.xml");
    ZXmlItem root;
    try {
        if (ZFile::Exists(path))
            root = LoadCheckedFromFile(path);
    } catch (const ZException& exception) {
        const ZString problem = path + ": " + exception.GetMessage();
        dialogs.Error(EscapeXmlText(problem));
        if (isSilent)
            ShowFatalError(problem);
    }
    return root.GetValue().ToText();
}

// The folder with offline data that the next start loads.
static constexpr const char* OfflineStart = "OfflineDataStartupPath";
static constexpr const char* BusyMessage = "Please wait until the current addon installation is finished.";

ZString ZManager::GetRecordFolder()
{
    return ZFile::CombinePath(GetSystemPath(ZFolder::Data), "Installed");
}

ZManager::ZManager(const ZArguments& commandLine, const ZString& dataFolder, ZDialogs& dialogs,
    const std::function<bool()>& isEndRequested, const ZString& recordFolder)
    : arguments(commandLine)
    , mode{.silent = arguments.silentMode, .cloud = arguments.cloudMode}
    , model(dataFolder, !arguments.cloudMode, recordFolder)
    , server(GetServerAddress(), GetOverrideFolder(dialogs, mode.silent))
    , services{server, worker, dialogs, progress, mode, isEndRequested}
    , showsAddons(arguments.launchedFromPlugin)
    , addons(model, services)
    , installer(model, services)
    , offlinePreparation(model, services)
{
}

ZManager::~ZManager()
{
    Shutdown();
}

ZManager::Started ZManager::Start()
{
    try {
        TestConnection();
        isReplaced = !mode.offline && !mode.silent && CheckSelfUpdate(model, services);
        if (isReplaced)
            return Started::Replaced;
        LoadCatalogue();
    } catch (const ZCancelled&) {
        return Started::Cancelled;
    }
    installer.LookForPlugins();
    WriteToLog(mode.offline ? "Harborkeep is in OFFLINE mode!" : "Harborkeep is in ONLINE mode");
    if (mode.offline && !mode.silent)
        services.dialogs.Inform(EscapeXmlText(
            ExplainOffline("Could not fully connect to Corvinta servers. You may have no internet connection or be "
                           "behind a firewall. ZHarborkeep is running in OFFLINE mode!\n\nPlease visit "
                + GetWebAddress("downloads") + ", where you can download the offline installation data.")));
    addons.KeepFolders();
    // What an interrupted run had requested.
    model.ClearRequests();
    return !mode.offline || !mode.silent || arguments.uninstallMode ? RunStartupCommands() : Started::Ready;
}

void ZManager::TestConnection()
{
    services.RunBehindWait("Connecting to the server...",
        [&] { mode.offline = !server.TestConnection([&] { return progress.IsAbortRequested(); }); });
}

ZString ZManager::ExplainOffline(const ZString& advice) const
{
    if (GetServerAddress().EndsWith(u".invalid"))
        return "This ZHarborkeep has been built without a download server, so it is running in OFFLINE mode. Name a "
               "server in the environment variable ZHARBORKEEP_SERVER, such as https://download.example.org, or load "
               "offline installation data.";
    return advice;
}

void ZManager::LoadCatalogue()
{
    ZCatalogue fetched;
    if (!mode.offline) {
        try {
            return FetchCatalogue(fetched);
        } catch (const ZException& exception) {
            // A removal works without a connection, too.
            if (!arguments.uninstallMode || progress.IsAbortRequested())
                throw;
            WriteToLog(exception.GetMessage());
            mode.offline = true;
        }
    }
    ZCatalogue catalogue = LoadKeptCatalogue(model.dataFolder, arguments.uninstallMode);
    if (fetched.installerDefinition.GetSubItemCount())
        catalogue.installerDefinition = std::move(fetched.installerDefinition);
    // A removal needs no versions, but the model has no packages without a database.
    if (arguments.uninstallMode && catalogue.installerDefinition.GetSubItemCount())
        catalogue.installerDatabase.GetOrAddSubItem("versions");
    model.SetCatalogue(std::move(catalogue));
}

// After a failure the catalogue holds what has arrived, unless the model has refused it.
void ZManager::FetchCatalogue(ZCatalogue& catalogue)
{
    ZStringArray problems;
    services.RunBehindWait("Downloading the list of plugins and addons...", [&] {
        auto onProblem = [&](const ZString& problem) {
            if (mode.silent || progress.IsAbortRequested())
                throw ZException(problem);
            problems.push_back(problem);
        };
        DownloadCatalogue(server, catalogue, onProblem, [&] { return progress.IsAbortRequested(); });
    });
    for (const ZString& problem : problems)
        ShowError(problem);
    model.SetCatalogue(std::exchange(catalogue, {}));
    // Without the list of addons, it still has the packages that an update fetches now.
    if (problems.empty() || !model.packages.empty())
        KeepCatalogue();
}

// For starts without a connection, so only a catalogue that the model has taken. Gives the reason of a failure.
ZString ZManager::KeepCatalogue()
{
    try {
        model.GetCatalogue().Save(model.dataFolder);
        return {};
    } catch (const ZException& exception) {
        WriteToLog("Could not save INSTALLERDATABASE.zbx, error: " + exception.GetMessage());
        return exception.GetMessage();
    }
}

ZManager::Started ZManager::RunStartupCommands()
{
    const ZString offlineFolder = model.settings.packages.GetAttributeText(OfflineStart);
    // With a window, loading begins an update, which would keep the removal from beginning.
    if (mode.offline && !offlineFolder.IsEmpty() && (mode.silent || !arguments.uninstallMode))
        LoadOfflineData(offlineFolder);
    if (arguments.uninstallMode) {
        // The window stays open, and can install again.
        if (!mode.silent)
            installer.CheckForUpdates(false);
        if (!installer.UninstallNamed(arguments.silentPluginList))
            return Started::NothingRemoved;
    } else if (model.GetCatalogue().HasDatabase()) {
        installer.CheckForUpdates();
        if (model.options.checkAutoClearPkgs)
            installer.ClearOldPackageFiles();
    }
    WriteToLog("\nStarting download thread ...");
    if (!mode.silent)
        worker.AddSource(
            [this]() -> std::optional<ZWorker::Job> { return IsBusy() ? std::nullopt : addons.NextDownload(); });
    WriteToLog("Download thread started.");
    if (mode.silent)
        return Started::Ready;
    showsAddons |= addons.LoadAddonsInstallList();
    worker.Wake();
    return Started::Ready;
}

void ZManager::Shutdown()
{
    // A question that the worker is asking gets its safe answer.
    platform::main_thread::refuseCalls(true);
    progress.SetClosing();
    installer.GetRun().Cancel();
    worker.Stop([&](const std::function<bool()>& isOver) {
        services.dialogs.WaitUntilOver({"Closing...", progress, isOver, {}});
    });
    platform::main_thread::refuseCalls(false);
    // Without a catalogue nothing has changed.
    if (isReplaced || !model.GetRevision())
        return;
    model.Save();
    if (model.options.checkAutoClearPkgs)
        installer.ClearOldPackageFiles();
}

void ZManager::ShowError(const ZString& text)
{
    // A silent run's dialogs write to the log themselves.
    if (!mode.silent)
        WriteToLog(text);
    services.dialogs.Error(EscapeXmlText(text));
}

// --- State ---

bool ZManager::IsBusy() const
{
    return installer.IsBusy() || addons.IsBusy() || offlinePreparation.IsRunning();
}

bool ZManager::IsEnabled(Commands commands) const
{
    const bool isRunning = installer.IsBusy();
    const bool isPreparing = offlinePreparation.IsRunning();
    const bool isFree = !isRunning && !offlinePreparation.IsFetchingPackages();
    switch (commands) {
    case Commands::Plugins: return isFree && CanInstall();
    case Commands::DeletePackages: return isFree;
    case Commands::VersionSwitcher: return isFree && !mode.offline;
    case Commands::PluginSettings: return !isRunning;
    case Commands::Addons:
    case Commands::OfflineFolder: return !isPreparing;
    case Commands::PrepareOffline: return isPreparing || (!isRunning && !mode.offline);
    case Commands::LoadOffline: return !isRunning && mode.offline;
    case Commands::OfflineContent: return !isPreparing && !mode.offline;
    }
    return false;
}

bool ZManager::CanInstall() const
{
    return !mode.offline || ZFile::IsFolder(model.GetPackageCache());
}

ZString ZManager::GetStatusText() const
{
    const ZString text = progress.GetStatus().text;
    return text.IsEmpty() ? "Waiting..." : text;
}

ZString ZManager::GetPluginVersionText() const
{
    return mode.offline && !model.GetCatalogue().HasDatabase() ? "Plugin v17"
                                                               : "Plugin v" + model.options.installedVersion;
}

// --- Commands ---

void ZManager::CheckSettingsAreSaved()
{
    const ZString problem = model.settings.GetProblem();
    if (!std::exchange(m_knowsOfUnsavedSettings, !problem.IsEmpty()) && !problem.IsEmpty())
        ShowError("ZHarborkeep can't save its settings. It tries again with each "
                  "change, and when you close it.\n\n"
            + problem);
}

bool ZManager::ConfirmClose()
{
    if (installer.GetRun().IsWritingFiles() || addons.IsBusy())
        return services.dialogs.AskYesNo(
            "An (un)installation is in progress. Exiting now may result in an inconsistent data state. "
            "Please wait a few seconds until the current process is finished, and then you can close "
            "the application. Are you sure you want to exit now?");
    if (installer.IsBusy())
        return services.dialogs.AskYesNo(
            "Plugin (un)installation is in progress. Do you really want to cancel the whole (un)installation "
            "process? ");
    if (offlinePreparation.IsRunning())
        return services.dialogs.AskYesNo(
            "Download of offline installation data is in progress. Do you really want to cancel this whole process? ");
    return true;
}

void ZManager::SetFormats(const ZPluginFormats& formats)
{
    if (!model.options.SetFormats(formats))
        services.dialogs.Inform(
            "Invalid plugin interface configuration detected. At least one interface must be selected.");
}

void ZManager::SetAddonFolder(const ZString& folder)
{
    model.options.SetAddonFolder(folder);
    if (mode.offline)
        services.dialogs.Inform(
            "You have changed addon download folder in offline mode, which is used as source for all "
            "addons.\nIf you are going to install addons, you need to load offline installation data again.");
}

// --- Offline installation data ---

bool ZManager::CheckCanLoadOfflineData()
{
    if (!IsBusy())
        return true;
    services.dialogs.Inform(BusyMessage);
    return false;
}

bool ZManager::LoadOfflineData(const ZString& folder)
{
    if (!CheckCanLoadOfflineData())
        return false;
    WriteToLog("\nOnLoadOfflineInstallData(), path: " + folder);
    // A new version of the program goes on where the old one has started it.
    ZXmlItem& settings = model.settings.packages;
    const bool isUpdated = !settings.GetAttributeText(OfflineStart).IsEmpty();
    isReplaced = !mode.silent && !arguments.uninstallMode && !isUpdated && StartOfflineSetup(folder);
    settings.SetAttribute(OfflineStart, isReplaced ? folder : ZString());
    model.Save();
    if (isReplaced)
        return false;

    if (!TakeOfflineData(folder))
        return false;
    installer.LookForPlugins();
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
        const ZString source = ZFile::CombinePath(folder, setup.name);
        const ZString path = ZFile::CombinePath(GetSystemPath(ZFolder::OwnTemporary), setup.name);
        services.RunBehindWait(news + "Updating now.", [&] {
            RequireRoom({{path, ZFile::GetSize(source)}}, setup.name);
            CopyOfflineFile(source, path, progress);
            LaunchSelfUpdateSetup(path, progress);
        });
        return true;
    } catch (const ZCancelled&) {
        return false;
    } catch (const ZException& exception) {
        ShowError(exception.GetMessage());
        return false;
    }
}

// After a failure the user knows why, and the catalogue is the former one. Addons don't stand in the way of the rest.
bool ZManager::TakeOfflineData(const ZString& folder)
{
    ZCatalogue catalogue = model.GetCatalogue();
    ZString problem = BusyMessage;
    ZString addonProblem;
    ZString saveProblem;
    auto copy = [&, dataFolder = model.dataFolder, addonFolder = model.options.GetAddonFolder()] {
        CopyOfflinePackages(folder, catalogue, dataFolder, progress);
        try {
            CopyOfflineAddons(folder, addonFolder, progress);
        } catch (const ZException& exception) {
            if (progress.IsAbortRequested())
                throw;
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
            if (const ZString reason = KeepCatalogue(); !reason.IsEmpty())
                saveProblem = ZFormat("Cannot copy file {0} to:  {1} Try to delete the file in target folder.\n{2}",
                    ZCatalogue::DatabaseFile, model.dataFolder, reason);
        } catch (const ZException& exception) {
            problem = exception.GetMessage();
        }
    };
    if (!services.RunBehindWait("Loading offline installation data...", {copy, take}) && !problem.IsEmpty()) {
        progress.Report("Loading of offline installation data was cancelled.", 0);
        return false;
    }
    if (!problem.IsEmpty())
        progress.Report(problem, 0);
    for (const ZString& text : {saveProblem, addonProblem, problem})
        if (!text.IsEmpty())
            ShowError(text);
    if (!problem.IsEmpty())
        return false;
    if (saveProblem.IsEmpty() && addonProblem.IsEmpty()) {
        progress.Report("Offline installation data has been successfully loaded.", 0);
        services.dialogs.InformWithClose("Offline installation data has been successfully loaded.");
        WriteToLog("\nAll mandatory offline installation data successfully loaded.");
    } else
        progress.Report("Offline installation data has been loaded, but with errors.", 0);
    return true;
}
