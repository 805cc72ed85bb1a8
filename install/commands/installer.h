#pragma once
#include "install/commands/run.h"

// The manager's commands for plug-ins. Each looks at the model, asks the user where need be, and starts the run that
// does the work; it does nothing while another run is going on.
class ZInstaller {
public:
    ZInstaller(ZInstallModel& model, const ZInstallServices& services);

    // The commands give whether they have started a run. GetRun() tells its failures and its end.

    // Installs the selected plug-ins and removes the others; the user is asked about those that he doesn't see. A
    // repair installs again what is there; with redownload it uses no file that was fetched before.
    bool InstallChange(bool repair = false, bool redownload = false);
    // Asks whether to fetch the packages again, and then repairs.
    bool Repair();
    // Installs the named plug-ins, also those that are there, and leaves all others alone. No names mean all plug-ins.
    bool InstallNamed(const ZStringArray& names);
    bool UninstallAll();
    // Removes the named plug-ins, or all of them. What they share with others stays. A name that is unknown fails the
    // command before anything is removed.
    bool UninstallNamed(const ZStringArray& names);
    // Chooses the version of every package, and updates what is installed if the user wants that.
    bool CheckForUpdates();
    // Asks the user first. The index is one of the model's version choices.
    bool ChangePluginVersion(int32_t index);
    // Takes the version that was chosen when the offline data was made. A silent run only remembers the choice.
    bool UseOfflineVersion();

    // Deletes the cached package files of all but the target versions.
    void ClearOldPackageFiles();
    // Asks, and deletes the whole package cache.
    void DeletePackages();

    // A click on a plug-in's tile: flips its selection, or tells why the chosen version doesn't include the plug-in. A
    // click on the tile's picture or captions gets the reason in detail.
    void ToggleSelection(ZPluginRow& row, bool inDetail);

    ZInstallRun& GetRun() { return m_run; }
    const ZInstallRun& GetRun() const { return m_run; }
    bool IsBusy() const { return m_run.GetKind() != ZInstallRun::Kind::None; }

private:
    using Rows = std::vector<ZPluginRow*>;
    enum class VstFolder { Ready, NotSet, Failed };

    bool BeginCommand();
    bool StartRun(ZInstallRun::Kind kind, const ZPluginFormats& formats);
    bool HasOfflinePackages();
    ZPluginFormats GetFormats(bool vstAllowed = true) const;
    VstFolder CheckVst64Folder(const ZString& advice = {});

    Rows FindRows(const ZStringArray& names, bool withRetired, ZStringArray& unknown);
    bool ConfirmHiddenRemovals();
    void CheckRequiredPacks(const ZString& plugin);
    void BuildInstallRequests(const Rows& rows, bool repair, bool redownload);
    void RequestUpkeep(bool withBinaries = false);

    void RequestRemoval(const Rows& rows, ZInstallerPackage& package, bool removesAll);
    void RequestBinaryRemoval(const Rows& rows);
    std::vector<ZInstallerPackage*> FindPackagesToRemove();
    bool RequestUninstallAll();
    bool ForgetPlugins();

    bool WantsUpdate(bool hasFixedVersion);
    int32_t FindOfflineVersion() const;
    bool SetVersion(int32_t index);
    VstFolder CheckUpdateFolder(const ZString& advice = {});
    bool StartUpdate(const ZVersionChoice& choice, VstFolder vstFolder);

    ZInstallModel& m_model;
    ZDialogs& m_dialogs;
    const ZInstallMode& m_mode;
    ZInstallRun m_run;
};
