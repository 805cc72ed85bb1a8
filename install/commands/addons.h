#pragma once
#include "install/apply/addon_installer.h"
#include "install/apply/addon_removal.h"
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
    // Asks the user, and clears the addon's mark so that it can be installed again.
    void MarkNotInstalled(ZAddon& addon);
    // Queues the addons that another program has named in "AddonsInstall.xml", and deletes that file. False when there
    // is no such file.
    bool LoadAddonsInstallList();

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
    };
    // Of one addon, with the records of all its updates.
    struct Removal {
        ZString name;
        ZStringArray records = {};
        // That of all the records.
        double weight = 0;
        // The removal's share of the progress bar.
        double progressStart = 0;
        double progressEnd = 0;
        // Folders on drives that the user has given up.
        std::set<ZMissingFolder> lostFolders = {};
    };
    struct RemovalResult {
        // What stays because it may be the user's.
        ZStringArray keptFiles = {};
        // Folders that can't be reached or were emptied: their drives may be lost.
        std::set<ZMissingFolder> missingFolders = {};
        // A removal that fails may have deleted a part.
        bool hasDeleted = false;
    };
    struct FailedRemoval {
        Removal removal;
        ZString error;
        std::set<ZMissingFolder> missingFolders;
    };

    bool Request(ZAddon& addon);
    void RequestOrTell(ZAddon& addon);
    void BeginChanges();
    void OnMissingOffline(ZAddon& addon, const ZString& error);
    void TellOfMissing();
    void GiveUp(ZAddon& addon, const ZString& error);
    void Changed();
    std::optional<ZWorker::Job> NextChange();
    ZWorker::Job DownloadJob(ZAddon& addon);
    void OnDownloaded(const File& file, const ZString& error);
    File Identify(const ZString& path);
    ZWorker::Job InstallJob(const File& file);
    void OnEarlierFileMissing();
    void TellOfFailure(const ZAddon* addon, const ZString& error);
    void TellOfFailedUpdates();
    void TellOfKeptSounds(const ZString& addon);
    ZWorker::Job UninstallJob(const Removal& removal);
    void OnUninstalled(const ZString& error, const RemovalResult& result);
    void TellOfRemovals();

    ZInstallModel& m_model;
    const ZInstallServices m_services;
    // What addons have left as it is, by their names. The user is told when no update follows, since that may bring
    // what is there.
    std::map<ZString, ZKeptFiles> m_keptSounds;
    // Addons that the user has asked for and that the offline data lacks, and the message about them. He gets it when
    // no other is queued.
    ZStringArray m_missingOffline;
    ZString m_offlineProblem;
    // Queues; the first entry of each may be under way.
    std::deque<File> m_files;
    std::deque<Removal> m_removals;
    // Why addons could not be installed, each without its name. The user is told a reason once, until he asks for
    // something again: a drive that is away holds up all of them.
    std::set<ZString> m_toldReasons;
    // Failed updates, by the reason. They come by themselves, and the user is told of all together when no download is
    // left.
    struct FailedUpdates {
        ZString error;
        ZStringArray addons = {};
    };
    std::map<ZString, FailedUpdates> m_failedUpdates;
    // Removals that were asked for together: how many records are gone, what they have left to the user, and what has
    // failed.
    int32_t m_removedCount = 0;
    std::set<ZString> m_keptFiles;
    std::vector<FailedRemoval> m_failedRemovals;
};
