#pragma once
#include "apps/manager/arguments.h"
#include "install/commands/addons.h"
#include "install/commands/installer.h"
#include "install/commands/offline_preparation.h"

// Everything the program works with: settings, connection, catalogue, model and commands. The window only shows it and
// calls it; a silent run uses it alone. Belongs to the main thread.
class ZManager {
public:
    // The records of packages lie apart from the data folder: whoever deletes the settings keeps his plug-ins.
    static ZString GetRecordFolder();
    ZManager(const ZArguments& arguments, const ZString& dataFolder, ZDialogs& dialogs,
        const std::function<bool()>& isEndRequested = {}, const ZString& recordFolder = GetRecordFolder());
    // Stops what is going on, behind a wait of the dialogs, and saves the settings.
    ~ZManager();

    enum class Started {
        Ready,
        // See isReplaced.
        Replaced,
        // The user has cancelled a wait, or isEndRequested has given true during one.
        Cancelled,
        // The removal that the command line asks for hasn't begun. The run's messages tell why, if there are any.
        NothingRemoved,
    };
    // To be called once, before anything else. Connects to the server, looks for a newer version of the program, unless
    // the run is a silent one, and loads the catalogue, each behind a wait of the dialogs. Then it starts the removal
    // that the command line asks for, or else the update of what is installed.
    //
    // Throws when the catalogue is damaged; in a silent run also when a part of it can't be had, or when it is
    // cancelled.
    Started Start();

    // --- State ---

    // Groups of controls that are enabled together.
    enum class Commands {
        // INSTALL / CHANGE, "Repair installation" and "Uninstall all".
        Plugins,
        DeletePackages,
        VersionSwitcher,
        // The VST folder, and the boxes for formats and instruments.
        PluginSettings,
        // All buttons of the addons tab.
        Addons,
        // "Download offline installation data", which reads "Stop download" while that runs.
        PrepareOffline,
        LoadOffline,
        OfflineFolder,
        // The two installer boxes and "Addons" of the offline panel.
        OfflineContent,
    };
    bool IsEnabled(Commands commands) const;
    // The advice is for somebody without a connection. A program without a server has another one.
    ZString ExplainOffline(const ZString& advice) const;
    // A run, an addon's installation or removal, or the offline preparation is going on.
    bool IsBusy() const;
    // The progress bar is enabled: the worker has a job, or is between two tries of one.
    bool IsWorking() const { return worker.IsWorking() || IsBusy(); }
    // Offline, packages come from the loaded data alone.
    bool CanInstall() const;
    // Plain texts: the status line, and "Plugin v17.02".
    ZString GetStatusText() const;
    ZString GetPluginVersionText() const;

    // --- Commands that belong to none of the members below ---

    // Tells the user when the settings can't be saved: once, until a save has succeeded again.
    void CheckSettingsAreSaved();
    // Asks when something would be interrupted. After true the window ends its loop; the destructor does the rest.
    bool ConfirmClose();
    // Tells the user when the last format is not switched off.
    void SetFormats(const ZPluginFormats& formats);
    // Offline, tells the user that the addons must be loaded again.
    void SetAddonFolder(const ZString& folder);
    // Whether the user may choose a folder for LoadOfflineData now; if not, he is told so.
    bool CheckCanLoadOfflineData();
    // Takes over what another machine has prepared; asks whether to use a newer version of the program from there
    // first. The model gets a new revision. The user knows what came of it.
    bool LoadOfflineData(const ZString& folder);

    const ZArguments arguments;
    // Start finds out whether the program is offline.
    ZInstallMode mode;
    ZInstallModel model;
    ZServer server;
    DownloadProgress progress;
    // Asks its job sources in the order of their construction: addon files, then packages, then offline data.
    ZWorker worker;
    const ZInstallServices services;
    // A newer version of the program has been installed, and this one has only to give it its place.
    bool isReplaced = false;
    // The window opens with the addons: another program wants some, or the user came for them.
    bool showsAddons;
    ZAddons addons;
    ZInstaller installer;
    ZOfflinePreparation offlinePreparation;

private:
    void TestConnection();
    void LoadCatalogue();
    void FetchCatalogue(ZCatalogue& catalogue);
    ZString KeepCatalogue();
    Started RunStartupCommands();
    void Shutdown();
    void ShowError(const ZString& text);
    bool StartOfflineSetup(const ZString& folder);
    bool TakeOfflineData(const ZString& folder);

    bool m_knowsOfUnsavedSettings = false;
};
