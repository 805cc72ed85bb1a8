#pragma once
#include "install/commands/run.h"

// The manager's commands for plug-ins. Each looks at the model, asks the user where need be, and starts the run that
// does the work; it does nothing while another run is going on.
class ZInstaller {
public:
    ZInstaller(ZInstallModel& model, const ZInstallServices& services);

    // Looks, beside everything else, whether somebody has deleted plug-ins that are on record. To be called after each
    // SetCatalogue; the commands wait for the answer.
    void LookForPlugins();

    // The commands give whether they have started a run. GetRun() tells its failures and its end.

    // Installs the selected plug-ins, and removes the others. A repair installs again what is there; with redownload it
    // uses no file that was fetched before.
    bool InstallChange(bool repair = false, bool redownload = false);
    // Asks whether to fetch the packages again, and then repairs.
    bool Repair();
    // Installs the named plug-ins, also those that are there, and leaves all others alone. No names mean all plug-ins.
    bool InstallNamed(const ZStringArray& names);
    bool UninstallAll();
    // Removes the named plug-ins, or all of them. What they share with others stays. A name that is unknown fails the
    // command before anything is removed.
    bool UninstallNamed(const ZStringArray& names);
    // Chooses the version of every package, and updates what is installed if it may and the user wants that.
    bool CheckForUpdates(bool mayUpdate = true);
    // Asks the user first. The index is one of the model's version choices.
    bool ChangePluginVersion(int32_t index);
    // Takes the version that was chosen when the offline data was made. A silent run updates nothing.
    bool UseOfflineVersion();

    // Deletes the cached package files of all versions but those to install next and those that are installed.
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
    bool FinishLook();
    std::optional<ZString> LookAtDisk(std::function<void()> work);
    bool StartRun(ZInstallRun::Kind kind, const ZPluginFormats& formats);
    bool HasFile(const ZInstallerPackage& package, const ZString& version) const;
    bool HasOfflinePackages();
    ZPluginFormats GetFormats(bool vstAllowed = true) const;
    VstFolder CheckVst64Folder(const ZString& advice = {}, bool mayBeAway = false);

    template <class Matches> Rows CollectRows(Matches&& matches);
    Rows FindRows(const ZStringArray& names, bool withRetired, ZStringArray& unknown);
    ZString DescribeUnknown(const ZStringArray& names, bool withRetired);
    void CheckRequiredPacks(const ZString& plugin);
    bool RequestPackages(Rows rows, bool anew, ZInstallerPackage::Repair repair = {});

    void RequestRemoval(const Rows& rows, bool removesAll);
    void TellWhatStays(const Rows& rows);
    ZStringArray FindPackagesToRemove() const;
    bool RequestUninstallAll();

    bool WantsUpdate();
    int32_t FindOfflineVersion() const;
    bool SetVersion(int32_t index);
    VstFolder CheckUpdateFolder(const ZString& advice = {});
    bool StartUpdate(const ZVersionChoice& choice, VstFolder vstFolder);

    ZInstallModel& m_model;
    const ZInstallServices m_services;
    ZDialogs& m_dialogs;
    const ZInstallMode& m_mode;
    ZInstallRun m_run;
    bool m_isLooking = false;
};
