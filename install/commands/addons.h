#pragma once
#include "install/apply/addon_installer.h"
#include "install/apply/addon_removal.h"
#include "install/apply/shared_folders.h"
#include "install/commands/run.h"
#include <set>

// The manager's commands for addons, and the work behind them. Addons are fetched one after the other and installed at
// once; those that are installed follow their updates. What is queued goes on after a restart.
//
// Belongs to the main thread, like the model.
class ZAddons {
public:
    // Offline, addons come from the files in the download folder alone.
    ZAddons(ZInstallModel& model, const ZInstallServices& services);

    // Fetches and installs an addon, or stops that: what was fetched stays for the next time. The user is told when the
    // addon can't be installed here.
    void Switch(ZAddon& addon);
    void InstallAll();
    // Asks the user, and fetches and installs an installed addon again.
    void InstallAgain(ZAddon& addon);
    // Queues the addons that another program has named in "AddonsInstall.xml", and deletes that file. False when there
    // is no such file.
    bool LoadAddonsInstallList();

    // For the start: sees to the folders for samples and drums, and then finds out which addons they have. Until that
    // is known, an installed addon shows what is on record, and gets no updates. A silent run doesn't need it.
    void KeepFolders();
    // Chooses another folder for samples or drums, by those functions of "shared_folders.h". Sounds that are installed
    // don't move along, and the user is told so.
    void ChangeFolder(ZString (*get)(), void (*set)(const ZString& folder), const ZString& folder);

    // Installs addon files that the user has chosen or dropped; other files are ignored. One that needs an earlier file
    // of its addon, which is missing, isn't installed: the whole addon is fetched, or the user told what is missing.
    void InstallFiles(const ZStringArray& paths);

    // The names of all installed addons, also those that are not in the catalogue. When there is none, or others are
    // still being removed, the user is told so.
    ZStringArray FindInstalled();
    void Uninstall(const ZStringArray& names);

    // Something is being installed or removed, or will be next.
    bool IsBusy() const { return !m_files.empty() || !m_removals.empty(); }

    // The next download of an addon. Installations and removals are a job source of their own, with the highest rank;
    // the owner adds this function as a later source, so that long downloads hold nothing up.
    std::optional<ZWorker::Job> NextDownload();

private:
    struct File {
        ZString path;
        // Null for a file that isn't in the catalogue.
        ZAddon* addon;
        // The version of the addon that the file brings.
        int32_t version;
        // The user's own files were not checked against an MD5 list.
        bool isDownloaded;

        ZString GetName() const { return addon ? addon->GetName() : GetFileTitle(path); }
        // It comes by itself: nobody has asked for it.
        bool IsUpdate() const { return addon && isDownloaded && !addon->IsAskedFor(); }
    };
    struct Removal {
        ZString name;
        ZAddonRemovalJob job;
    };

    // It is known which addons the folders have, or will be when the worker's job ends.
    bool IsLookedUp() const { return m_lookedUpRevision == m_model.GetRevision(); }
    bool Request(ZAddon& addon);
    bool WillBeRemoved(const ZAddon& addon) const;
    void RequestOrTell(ZAddon& addon);
    void Dequeue(ZAddon& addon);
    void BeginChanges();
    void Changed();
    std::optional<ZWorker::Job> NextChange();
    ZWorker::Job DownloadJob(ZAddon& addon);
    void OnDownloaded(const File& file, const ZWorker::Error& error);
    File Identify(const ZString& path);
    ZWorker::Job InstallJob(const File& file);
    void OnInstalled(const File& file, const ZAddonResult& result, const ZWorker::Error& error);
    void OnEarlierFileMissing();
    void GiveUp(ZAddon& addon, const ZString& status);
    void OnFailed(const File& file, const ZWorker::Error& error);
    void OnMissingOffline(const File& file, const ZString& error);
    void TellLater(const char* text, const ZString& error, const ZAddon& addon);
    void TellOfFailures();
    void TellOfKeptSounds(const File& file);
    ZWorker::Job UninstallJob(const Removal& removal);
    void BeginRemovals();
    void OnUninstalled(const ZString& error, const ZAddonRemovalResult& result);
    void EndRemovals();
    void TellOfRemovals();
    void LookAgain();
    ZWorker::Job LookUpJob();

    ZInstallModel& m_model;
    const ZInstallServices m_services;
    // What addons have left as it is, by their names. The user is told when no update follows, since that may bring
    // what is there.
    std::map<ZString, std::set<ZString>> m_keptSounds;
    // Queues; the first entry of each may be under way.
    std::deque<File> m_files;
    std::deque<Removal> m_removals;
    // Chosen while addons were waiting to be removed, and installed after that: what the user asks for last holds.
    std::deque<File> m_laterFiles;
    // Why addons could not be installed, each without its name. The user is told a reason once, until he asks for
    // something again: a drive that is away holds up all of them.
    std::set<ZString> m_toldReasons;
    // Failures that can wait until no download is left, by their reasons: one box names all addons that failed alike.
    struct Failure {
        // {0} is the first error, and {1} the addons' names.
        const char* text;
        ZString error;
        ZStringArray addons = {};
    };
    std::map<ZString, Failure> m_laterTold;
    // Why addons that the user has asked for don't fit, by their names. One box tells of all of them, at the same time.
    std::map<ZString, ZString> m_lackingRoom;
    // What has come of the removals that were asked for together.
    struct Removed : ZAddonRemovalResult {
        int32_t count = 0;
        // The addons' names, and why. Addons often fail alike.
        ZStringArray failures = {};
        std::set<ZString> errors = {};
        // These have touched nothing, since they miss the folders.
        std::vector<Removal> untouched = {};
    };
    Removed m_removed;

    // The drives of the folders for samples and drums have answered, so that they won't hold up the worker.
    bool m_drivesAnswer = false;
    // The model's revision whose addons have got the versions that the folders have.
    int32_t m_lookedUpRevision = -1;
    // The user wants all addons, also those that turn out to be missing.
    bool m_installsAll = false;
    // A folder that the user has just chosen.
    ZString m_newFolder;
    // For the thread that waits for the drives: it may outlast this object.
    const std::shared_ptr<ZAddons*> m_self = std::make_shared<ZAddons*>(this);
};
