#include "install/commands/offline_preparation.h"
#include "data/file/file.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/apply/addon_installer.h"
#include "install/commands/offline_data.h"
#include "install/commands/self_update.h"
#include "runtime/log.h"
#include <algorithm>

using platform::main_thread::Clock;

// What the downloads take of the progress bar; the copies take the rest.
static constexpr double DownloadShare = 0.8;

ZOfflinePreparation::ZOfflinePreparation(ZInstallModel& model, const ZInstallServices& services)
    : m_model(model)
    , m_services(services)
{
    m_services.worker.AddSource([this] { return NextJob(); });
}

void ZOfflinePreparation::SetFolder(const ZString& folder)
{
    m_model.options.offlineFolderPath = ZFile::NormalizePath(folder);
    m_model.settings.packages.SetAttribute("OfflineFolderPath", m_model.options.offlineFolderPath);
    m_model.Save();
}

bool ZOfflinePreparation::Start(const ZStringArray& addons)
{
    if (m_isRunning
        || !m_services.dialogs.AskYesNo(
            "This process takes some time. Do you really want to prepare the folder with offline installation data for "
            "another machine? Once it's done, you will be notified.")
        || !PrepareOfflineTargetFolder())
        return false;
    WriteToLog("\nOnDownloadOfflineInstallData()");
    m_folder = m_model.options.offlineFolderPath;
    m_files.clear();
    try {
        CollectAddons(addons);
        CollectPackages();
    } catch (const ZException& exception) {
        m_services.dialogs.Error(EscapeXmlText(exception.GetMessage()));
        return false;
    }
    for (size_t i = 0; i < m_files.size(); ++i) {
        File& file = m_files[i];
        file.download.progressStart = DownloadShare * double(i) / double(m_files.size());
        file.download.progressEnd = DownloadShare * double(i + 1) / double(m_files.size());
        if (file.addon)
            file.addon->SetOnlyDownload(true);
    }
    m_catalogue = m_model.GetCatalogue();
    m_catalogue.installerDatabase.SetAttribute("TargetVersion", m_model.GetVersionChoice().name);
    m_fetched = 0;
    m_retry = {};
    m_cancelled = false;
    m_isRunning = true;
    m_services.progress.Report("Preparing offline folder...", 0);
    // An addon that is being fetched for this machine can wait.
    m_services.progress.SetAbortRequested(true);
    m_services.worker.Wake();
    return true;
}

bool ZOfflinePreparation::PrepareOfflineTargetFolder()
{
    ZString& folder = m_model.options.offlineFolderPath;
    auto fail = [&](const ZString& text) {
        m_services.dialogs.Error(EscapeXmlText(text));
        return false;
    };
    if (folder.IsEmpty())
        return fail("No target folder for offline installation data is set. Please set correct folder first!");
    try {
        folder = ZFile::NormalizePath(folder);
        ZFile::CreatePath(folder);
    } catch (const ZException& exception) {
        return fail("Cannot create target folder: " + folder
            + " Please set folder with offline installation data in different location.\n " + exception.GetMessage());
    }
    // The folder's former packages will be deleted.
    if (ZFile::IsSame(folder, m_model.dataFolder) || ZFile::IsSame(folder + "/PKG", m_model.dataFolder + "/PKG"))
        return fail("The folder " + folder
            + " holds the packages of this machine. Please set folder with offline installation data in different "
              "location.");
    return true;
}

void ZOfflinePreparation::CollectAddons(const ZStringArray& names)
{
    for (ZAddon& addon : m_model.addons) {
        if (std::none_of(
                names.begin(), names.end(), [&](auto& name) { return EqualNoCaseFolded(name, addon.GetName()); }))
            continue;
        for (const ZDownload& download : addon.GetAllDownloads(m_model.options.addonDownloadPath)) {
            // The catalogue names the file, and the folder may hold others of the user's.
            if (!IsAddonFile(download.localPath))
                throw ZException("Unknown addon type " + download.path);
            m_files.push_back({download, ZFile::CombinePath(m_folder, GetFileName(download.localPath)), &addon});
        }
    }
}

// Those that the other machine will choose for the selected version, whatever is installed on this one.
void ZOfflinePreparation::CollectPackages()
{
    for (const ZInstallerPackage& package : m_model.packages) {
        const ZString version = package.FindVersion(m_model.GetVersionChoice());
        if (version.IsEmpty()) {
            WriteToLog("The catalogue has no version of package " + package.GetName() + '.');
            continue;
        }
        const ZDownload download = m_model.GetDownload(package, version);
        m_files.push_back(
            {download, ZFile::CombinePath(m_folder, ZFile::RelativePath(download.localPath, m_model.dataFolder))});
    }
}

void ZOfflinePreparation::Cancel()
{
    if (!m_isRunning
        || !m_services.dialogs.AskYesNo("Do you really want to cancel the download of the offline installation data?")
        || !m_isRunning)
        return;
    m_cancelled = true;
    if (m_isWorking) {
        m_services.progress.SetAbortRequested(true);
    } else {
        End({});
        m_services.worker.Wake();
    }
}

std::optional<ZWorker::Job> ZOfflinePreparation::NextJob()
{
    if (!m_isRunning)
        return {};
    if (m_retry.GetNextTry() > Clock::now()) {
        m_services.worker.WakeAt(m_retry.GetNextTry());
        return {};
    }
    m_isWorking = true;
    m_services.progress.SetAbortRequested(false);
    return m_fetched < m_files.size() ? DownloadJob(m_files[m_fetched]) : CreateOfflineInstallData();
}

ZWorker::Job ZOfflinePreparation::DownloadJob(const File& file)
{
    if (file.addon)
        file.addon->SetActivity(ZAddon::Activity::Downloading);
    return {
        [download = file.download, services = m_services] {
            DownloadFile(services.server, download, services.progress);
        },
        [this, &file](const ZString& error) {
            m_isWorking = false;
            if (file.addon)
                file.addon->SetActivity(ZAddon::Activity::None);
            if (m_cancelled) {
                End({});
            } else if (error.IsEmpty()) {
                ++m_fetched;
                m_retry = {};
            } else if (!m_services.progress.IsAbortRequested()) {
                m_retry.OnFailed(ZFile::GetSize(file.download.localPath));
                m_services.progress.Report(error);
            }
        },
    };
}

// The manager's own setups of that version take the place of all others. When it is unknown, they stay.
static void UpdateSetups(const ZString& folder, const ZString& version, const std::vector<const char*>& endings,
    const ZInstallServices& services)
{
    if (version.IsEmpty()) {
        if (endings.empty())
            return;
        throw ZException("The server offers none.");
    }
    const ZString current = GetManagerSetupName(version, "_setup");
    for (const ZString& name : ZFile::GetFileList(folder, folder, {})) {
        const bool isSetup = name.Find(u"ZHarborkeep_") >= 0
            && (name.Find(u"_setup.exe") > 0 || name.Find(u"_setupmac.zip") > 0 || name.Find(u"_setupmac.pkg") > 0);
        if (isSetup && name.Find(current) < 0)
            Attempt("Delete setup", [&] { ZFile::Delete(ZFile::CombinePath(folder, name)); });
    }
    for (const char* ending : endings) {
        const ZString name = GetManagerSetupName(version, ending);
        services.progress.Report("Downloading setup: " + name + " ...");
        DownloadManagerSetup(name, folder, services.server, services.progress);
        services.progress.Report("Setup: " + name + " downloaded succesfully.");
    }
}

ZWorker::Job ZOfflinePreparation::CreateOfflineInstallData()
{
    std::vector<const char*> setups;
    if (m_model.options.checkOffInstallerPC)
        setups.push_back(SetupEnding);
    if (m_model.options.checkOffInstallerMac)
        setups.push_back(MacSetupEnding);
    auto work = [files = m_files, folder = m_folder, catalogue = m_catalogue, version = m_model.newestManagerVersion,
                    setups, services = m_services] {
        WriteToLog("\nCopying packages to destination offline folder...");
        // Until the database is back, the folder is known to be incomplete.
        for (const char* name : {ZCatalogue::DatabaseFile, "PKG"})
            if (const ZString path = ZFile::CombinePath(folder, name); ZFile::Exists(path))
                ZFile::DeleteFolder(path);
        for (const File& file : files) {
            const double done = double(&file - files.data()) / double(files.size());
            services.progress.Show("Copying packages to " + folder, DownloadShare + (1 - DownloadShare) * done);
            CopyVerified(file.download.localPath, file.target, services.progress);
        }
        ZFile::SyncToDisk(folder);
        services.progress.Report("All packages successfully copied to target offline folder");
        catalogue.Save(folder);
        try {
            UpdateSetups(folder, version, setups, services);
        } catch (const ZException& exception) {
            throw ZException(
                "All packages successfully copied to target offline folder, but not the setup of ZHarborkeep: "
                + exception.GetMessage());
        }
    };
    return {std::move(work), [this](const ZString& error) {
                m_isWorking = false;
                // Another command may have stopped it.
                if (m_cancelled || error.IsEmpty() || !m_services.progress.IsAbortRequested())
                    End(error);
            }};
}

void ZOfflinePreparation::End(const ZString& error)
{
    m_isRunning = false;
    for (const File& file : m_files)
        if (file.addon)
            file.addon->SetOnlyDownload(false);
    if (m_cancelled) {
        m_services.progress.Report("Download of offline installation data was cancelled.", 0);
    } else if (!error.IsEmpty()) {
        m_services.progress.Report(error, 0);
        m_services.dialogs.Error(EscapeXmlText(ZFormat("  Exception when copying to offline folder {0} ", error)));
    } else {
        m_services.progress.Report(
            ZFormat("Folder '{0}' containing offline installation data is successfully created!", m_folder), 0);
        m_services.dialogs.Inform(
            ZFormat("Offline installation data successfully created at: <p><p singleline=1><b>{0}</b><p><p>Copy this "
                    "folder i.e. to an external drive, and on the target computer, click the <cgreen>Load offline "
                    "installatin data</cgreen> button ",
                EscapeXmlText(m_folder)));
        WriteToLog("Offline folder successfully created!");
    }
}
