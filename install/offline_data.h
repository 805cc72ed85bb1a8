#pragma once
#include "install/file_download.h"
#include "install/run.h"
#include "install/self_update.h"

// Offline installation data: a folder with everything that a manager without a connection needs. One that has a
// connection fills it, the other one loads it. It holds the catalogue and the packages as the manager keeps them, and
// beside them files of addons and setups of the manager. Each large file has its MD5 list with it.

// Fills the folder: fetches what is missing here, file by file, and copies everything at the end. Other commands may
// come in between. Nothing of it is remembered, so that it can be left at any time.
//
// Belongs to the main thread, like the model.
class ZOfflinePreparation {
public:
    ZOfflinePreparation(ZInstallModel& model, const ZInstallServices& services);

    // Asks, and begins to fill the folder of the options with all packages of the chosen version, and with the named
    // addons.
    bool Start(const ZStringArray& addons);
    // Asks, too.
    void Cancel();
    bool IsRunning() const { return m_isRunning; }

private:
    struct File {
        ZDownload download;
        // Where it goes in the end.
        ZString target;
        ZDownloadItem* addon = nullptr;
    };

    bool PrepareFolder();
    void CollectFiles(const ZStringArray& addons);
    std::optional<ZWorker::Job> NextJob();
    ZWorker::Job DownloadJob(const File& file);
    ZWorker::Job CopyJob();
    void End(const ZString& error);

    ZInstallModel& m_model;
    const ZInstallServices m_services;
    std::vector<File> m_files;
    size_t m_fetched = 0;
    ZRetry m_retry;
    bool m_isRunning = false;
    bool m_isWorking = false;
    bool m_cancelled = false;
};

// Copies what the folder holds to where the manager looks for it. Throws when something is missing or damaged; then the
// catalogue that was there is still in place. Only addons don't stand in the way of the rest: what is wrong with them
// is the result. Any thread.
ZString CopyOfflineData(
    const ZString& folder, const ZString& dataFolder, const ZString& addonFolder, DownloadProgress& progress);

// A setup in the folder for a newer version of this program, or an empty name.
ZManagerSetup FindOfflineSetup(const ZString& folder);

// Copies a file that has its MD5 list beside it, and the list: whole and verified, or not at all.
void CopyVerified(const ZString& source, const ZString& target, DownloadProgress& progress);
