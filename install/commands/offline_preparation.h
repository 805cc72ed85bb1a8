#pragma once
#include "install/commands/run.h"
#include "install/download/file_download.h"

// Fills a folder with offline installation data (see offline_data.h): fetches what is missing here, file by file, and
// copies everything at the end. Other commands may come in between. The settings hold nothing of a preparation, so the
// program may end at any time.
//
// Belongs to the main thread, like the model.
class ZOfflinePreparation {
public:
    ZOfflinePreparation(ZInstallModel& model, const ZInstallServices& services);

    // Asks, and begins to fill the folder of the options with all packages of the chosen version, and with the named
    // addons.
    bool Start(const ZStringArray& addons);
    // Asks the user, and stops the preparation.
    void Cancel();
    bool IsRunning() const { return m_isRunning; }
    // The chosen addons are there, and the packages follow.
    bool IsFetchingPackages() const
    {
        return m_isRunning && (m_fetched == m_files.size() || !m_files[m_fetched].addon);
    }

private:
    struct File {
        ZDownload download;
        // The file's path in the offline folder.
        ZString target;
        ZAddon* addon = nullptr;
    };

    bool PrepareOfflineTargetFolder();
    void CollectAddons(const ZStringArray& names);
    void CollectPackages();
    void BeginPackages();
    static bool HasRoomBesideFormer(
        const std::vector<File>& missing, const ZString& folder, const ZStringArray& former);
    static void CopyAddons(const std::vector<File>& files, const ZString& folder, DownloadProgress& progress);
    static void CopyPackages(const std::vector<File>& files, const ZString& folder, DownloadProgress& progress);
    std::optional<ZWorker::Job> NextJob();
    ZWorker::Job DownloadJob(File& file);
    ZWorker::Job CreateOfflineInstallData();
    void End(const ZString& error, const ZString& note = {});

    ZInstallModel& m_model;
    const ZInstallServices m_services;
    // The offline folder as it was when the preparation began.
    ZString m_folder;
    // A copy of the catalogue, with the chosen version as its "TargetVersion".
    ZCatalogue m_catalogue;
    std::vector<File> m_files;
    size_t m_fetched = 0;
    // What the packages' downloads take of the progress bar.
    double m_packageShare = 0;
    ZRetry m_retry;
    bool m_isRunning = false;
    bool m_isWorking = false;
    bool m_cancelled = false;
};
