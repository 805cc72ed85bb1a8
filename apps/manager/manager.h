#pragma once
#include "apps/manager/arguments.h"
#include "install/commands/addons.h"
#include "install/commands/installer.h"
#include "install/commands/offline_preparation.h"

// Everything the program works with, made in the order in which the parts need each other: settings, connection,
// catalogue, model, commands. The window shows it; a silent run uses it alone.
class ZManager {
public:
    // Looks for a newer version of the program, unless the run is a silent one, and loads the catalogue. Then it starts
    // the removal that the command line asks for, or else the update of what is installed. Throws when the catalogue is
    // damaged; a silent run also when a part of it can't be had, or when isAborted gives true meanwhile.
    ZManager(const ZArguments& arguments, const ZString& dataFolder, ZDialogs& dialogs,
        const std::function<bool()>& isAborted = {});
    // Stops what is going on and saves the settings.
    ~ZManager();

    // Takes over what another machine has prepared; asks whether to use a newer version of the program from there
    // first. Rows and packages are made anew. The user knows what came of it.
    bool LoadOfflineData(const ZString& folder);
    // Offline, packages come from that data alone.
    bool CanInstall() const;

    const ZArguments arguments;
    ZInstallModel model;
    ZServer server;
    // Why the server could not be reached when the program started; empty when it could.
    ZString connectionProblem;
    const bool offlineMode;
    // A newer version of the program has been started and takes this one's place, which has only to end.
    bool isReplaced = false;
    // Another program wants addons, or the user came for them.
    bool showsAddons;
    DownloadProgress progress;
    // Serves first whoever is made first of those below.
    ZWorker worker;
    const ZInstallServices services;
    ZAddons addons;
    ZInstaller installer;
    ZOfflinePreparation offlinePreparation;

private:
    void LoadCatalogue(const std::function<bool()>& isAborted);
    void KeepCatalogue();
    void RunStartupCommands();
    void Shutdown();
    void ShowError(const ZString& text);
    bool IsBusy() const;
    bool StartOfflineSetup(const ZString& folder);
    ZString TakeOfflineData(const ZString& folder);
};
