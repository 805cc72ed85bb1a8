#include "install/commands/offline_preparation.h"
#include "data/file/file.h"
#include "data/file/room.h"
#include "data/file/safe_path.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/apply/addon_installer.h"
#include "install/commands/offline_data.h"
#include "install/commands/self_update.h"
#include "runtime/log.h"
#include <algorithm>
#include <numeric>

using platform::main_thread::Clock;

// Where the progress bar stands when the packages are fetched and the addons copied, when the packages are copied, and
// when the setups are there.
static constexpr double AddonsCopied = 0.8;
static constexpr double PackagesCopied = 0.9;
static constexpr double SetupsFetched = 0.95;

ZOfflinePreparation::ZOfflinePreparation(ZInstallModel& model, const ZInstallServices& services)
    : m_model(model)
    , m_services(services)
{
    m_services.worker.AddSource([this] { return NextJob(); });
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
    m_folder = m_model.options.GetOfflineFolder();
    m_catalogue = m_model.GetCatalogue();
    m_files.clear();
    const bool copiesAddons = !addons.empty() && m_folder != m_model.options.GetAddonFolder();
    m_packageShare = copiesAddons ? AddonsCopied / (double(addons.size()) + 0.5) : AddonsCopied;
    try {
        CollectAddons(addons);
        CollectPackages();
    } catch (const ZException& exception) {
        m_services.dialogs.Error(EscapeXmlText(exception.GetMessage()));
        return false;
    }
    for (const File& file : m_files)
        if (file.addon)
            file.addon->SetOnlyDownload(true);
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
    const ZString folder = m_model.options.GetOfflineFolder();
    auto fail = [&](const ZString& text) {
        m_services.dialogs.Error(EscapeXmlText(text));
        return false;
    };
    if (folder.IsEmpty())
        return fail("No target folder for offline installation data is set. Please set correct folder first!");
    try {
        ZFile::CreatePath(folder);
    } catch (const ZException& exception) {
        return fail("Cannot create target folder: " + folder
            + " Please set folder with offline installation data in different location.\n " + exception.GetMessage());
    }
    // The packages of an earlier preparation will be deleted.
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
        for (const ZDownload& download : addon.GetAllDownloads(m_model.options.GetAddonFolder())) {
            // The catalogue names the file, and the folder may hold others of the user's.
            if (!IsAddonFile(download.localPath))
                throw ZException("Unknown addon type " + download.path);
            m_files.push_back({download, ZFile::CombinePath(m_folder, GetFileName(download.localPath)), &addon});
        }
    }
}

// The packages that the other machine will choose for the selected version, whatever is installed on this one.
void ZOfflinePreparation::CollectPackages()
{
    m_catalogue.installerDatabase.SetAttribute("TargetVersion", m_model.GetVersionChoice().name);
    std::erase_if(m_files, [](const File& file) { return !file.addon; });
    const size_t first = m_files.size();
    std::vector<double> sizes;
    std::vector<ZDownload> downloads;
    for (const ZInstallerPackage& package : m_model.packages) {
        const ZString version = package.FindVersion(m_model.GetVersionChoice());
        if (version.IsEmpty()) {
            WriteToLog("The catalogue has no version of package " + package.GetName() + '.');
            continue;
        }
        const ZDownload download = m_model.GetDownload(package, version);
        m_files.push_back(
            {download, ZFile::CombinePath(m_folder, ZFile::RelativePath(download.localPath, m_model.dataFolder))});
        sizes.push_back(double(std::max<int64_t>(package.GetSize(version), 1)));
        downloads.push_back(download);
    }
    if (downloads.empty())
        throw ZException(ZInstallRun::NoPackage);
    RequireRoomForAll(downloads, "the installation packages");
    const double total = std::accumulate(sizes.begin(), sizes.end(), 0.0);
    double position = 0;
    for (size_t i = 0; i < sizes.size(); ++i) {
        ZDownload& download = m_files[first + i].download;
        download.progressStart = position;
        download.progressEnd = position += m_packageShare * sizes[i] / total;
    }
}

void ZOfflinePreparation::Cancel()
{
    if (!m_isRunning
        || !m_services.dialogs.AskYesNo("Do you really want to cancel the download of the offline installation data?")
        || !m_isRunning)
        return;
    m_cancelled = true;
    if (m_isWorking)
        m_services.progress.SetAbortRequested(true);
    else
        End({});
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

ZWorker::Job ZOfflinePreparation::DownloadJob(File& file)
{
    if (file.addon)
        file.addon->SetActivity(ZAddon::Activity::Downloading);
    return {
        [services = m_services, &file] { DownloadFile(services.server, file.download, services.progress); },
        [this, &file](const ZWorker::Error& error) {
            m_isWorking = false;
            if (file.addon)
                file.addon->SetActivity(ZAddon::Activity::None);
            if (m_cancelled) {
                End({});
            } else if (error.IsEmpty()) {
                ++m_fetched;
                m_retry = {};
                if (file.addon && IsFetchingPackages())
                    BeginPackages();
            } else if (!ZRetry::CanHelp(error.code)) {
                End(error);
            } else if (!m_services.progress.IsAbortRequested()) {
                m_retry.OnFailed(ZFile::GetSize(file.download.localPath));
                m_services.progress.Report(ZRetry::Describe(file.download.name, error));
            }
        },
    };
}

// While addons were fetched, the user could choose another version.
void ZOfflinePreparation::BeginPackages()
{
    try {
        CollectPackages();
    } catch (const ZException& exception) {
        End(exception.GetMessage());
    }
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
    DeleteOtherSetups(folder, version);
    double position = PackagesCopied;
    std::vector<std::function<void()>> downloads;
    for (const char* ending : endings) {
        const double end = position + (SetupsFetched - PackagesCopied) / double(endings.size());
        downloads.push_back([&, ending, position, end] {
            const ZString name = GetManagerSetupName(version, ending);
            services.progress.Report("Downloading setup: " + name + " ...", position);
            DownloadManagerSetup(name, folder, services.server, services.progress, position, end);
            services.progress.Report("Setup: " + name + " downloaded successfully.");
        });
        position = end;
    }
    CopyAll(downloads, services.progress);
}

static void DeleteFormer(const ZString& folder, const ZString& name)
{
    const ZString path = JoinUntrustedPath(folder, name);
    if (!ZFile::Exists(path))
        return;
    WriteToLog("Target file: " + path + " exists, deleting it.");
    try {
        DeleteDownloaded(path, folder);
    } catch (const ZException& exception) {
        throw ZException("Error deleting target file: " + path + u' ' + exception.GetMessage());
    }
}

// Whether the former packages can stay until the new ones are there. Throws when there is no room even without them.
bool ZOfflinePreparation::HasRoomBesideFormer(
    const std::vector<File>& missing, const ZString& folder, const ZStringArray& former)
{
    std::vector<ZNewFile> files;
    for (const File& file : missing)
        files.push_back({file.target, ZFile::GetSize(file.download.localPath), true});
    const auto requireRoom = [&] { RequireRoom(files, "the offline installation data"); };
    if (Attempt("Check room", requireRoom))
        return true;
    // A deletion frees as much as an empty file that takes the former's place.
    for (const ZString& name : former)
        files.insert(files.begin(), {JoinUntrustedPath(folder, name), 0});
    requireRoom();
    return false;
}

void ZOfflinePreparation::CopyAddons(const std::vector<File>& files, const ZString& folder, DownloadProgress& progress)
{
    const auto getSize = [](const File& file) { return double(ZFile::GetSize(file.download.localPath)); };
    double total = 0;
    for (const File& file : files)
        total += file.addon ? std::max(getSize(file), 0.0) : 0;
    const double start = progress.GetStatus().value;
    double copied = 0;
    const auto copy = [&](const File& file) {
        const double size = getSize(file);
        if (size < 0)
            throw ZException("Cannot obtain size of file: " + file.download.localPath
                + "\nNo downloaded addon available, user deleted? Please download offline installation data again.");
        CopyVerified(file.download.localPath, file.target, progress);
        copied += size;
        progress.Report("Copying file : " + file.download.localPath + " to " + folder,
            std::min(start + copied / total * (1 - start) * AddonsCopied, AddonsCopied));
    };
    std::vector<std::function<void()>> copies;
    for (const File& file : files)
        if (file.addon)
            copies.push_back([&] { copy(file); });
    CopyAll(copies, progress);
}

void ZOfflinePreparation::CopyPackages(
    const std::vector<File>& files, const ZString& folder, DownloadProgress& progress)
{
    progress.Report("Copying packages to " + folder, AddonsCopied);
    for (const File& file : files)
        if (!file.addon)
            CopyVerified(file.download.localPath, file.target, progress);
    ZFile::SyncToDisk(folder);
    progress.Report("All packages successfully copied to target offline folder", PackagesCopied);
}

static void LogSeparator()
{
    WriteToLog(ZString(std::string(289, '=')));
}

ZWorker::Job ZOfflinePreparation::CreateOfflineInstallData()
{
    std::vector<const char*> setups;
    if (m_model.options.checkOffInstallerPC)
        setups.push_back(SetupEnding);
    if (m_model.options.checkOffInstallerMac)
        setups.push_back(MacSetupEnding);
    const auto note = std::make_shared<ZString>();
    auto work = [files = m_files, folder = m_folder, catalogue = m_catalogue, version = m_model.newestManagerVersion,
                    setups, services = m_services, note] {
        LogSeparator();
        WriteToLog("\nCopying packages to destination offline folder...");
        // The folder's own database tells what an earlier preparation has put there.
        const ZString database = ZFile::CombinePath(folder, ZCatalogue::DatabaseFile);
        ZStringArray former;
        if (ZFile::Exists(database))
            Attempt("Find former packages", [&] {
                ZCatalogue formerCatalogue = catalogue;
                former = ReadOfflineFolder(folder, formerCatalogue);
            });
        const auto eraseTargets = [&](const std::vector<File>& targets) {
            for (const File& file : targets)
                std::erase_if(former, [&](const ZString& name) {
                    return EqualNoCaseFolded(JoinUntrustedPath(folder, name), file.target);
                });
        };
        services.progress.Report("Checking the files in " + folder);
        std::vector<File> present, missing;
        for (const File& file : files)
            (IsCopied(file.download.localPath, file.target, services.progress) ? present : missing).push_back(file);
        eraseTargets(present);
        // Until the new data is complete, the former serves the other machine. Where there is no room for both, the
        // folder has no database meanwhile, and is known to be incomplete.
        const bool hasRoom = HasRoomBesideFormer(missing, folder, former);
        if (!hasRoom) {
            DeleteFormer(folder, ZCatalogue::DatabaseFile);
            for (const ZString& name : former)
                DeleteFormer(folder, name);
        }
        // What the drive refuses, such as a file of more than 4 GB, leaves the other machine the rest.
        const auto tryTo = [&](const char* what, auto&& copy) {
            try {
                copy();
                return ZString();
            } catch (const ZException& exception) {
                if (services.progress.IsAbortRequested())
                    throw;
                return what + exception.GetMessage();
            }
        };
        const ZString problem
            = tryTo("All packages successfully copied to target offline folder, but not all addons:\n",
                [&] { CopyAddons(missing, folder, services.progress); });
        CopyPackages(missing, folder, services.progress);
        catalogue.Save(folder);
        eraseTargets(missing);
        for (const ZString& name : former)
            DeleteFormer(folder, name);
        WriteToLog("\nFile INSTALLERDATABASE.zbx successfully copied.");
        *note = tryTo(
            "The setup of ZHarborkeep could not be copied: ", [&] { UpdateSetups(folder, version, setups, services); });
        if (!problem.IsEmpty())
            throw ZException(note->IsEmpty() ? problem : problem + "\n\n" + *note);
    };
    return {std::move(work), [this, note](const ZString& error) {
                m_isWorking = false;
                // Another command may have stopped it.
                if (m_cancelled || error.IsEmpty() || !m_services.progress.IsAbortRequested())
                    End(error, *note);
            }};
}

// The note stands behind the report.
void ZOfflinePreparation::End(const ZString& error, const ZString& note)
{
    m_isRunning = false;
    for (const File& file : m_files)
        if (file.addon)
            file.addon->SetOnlyDownload(false);
    // Nobody may be there to answer a box while the addons come that have waited.
    m_services.worker.Wake();
    if (m_cancelled) {
        m_services.progress.Report("Download of offline installation data was cancelled.", 0);
    } else if (!error.IsEmpty()) {
        m_services.progress.Report(error, 0);
        const bool isCopying = m_fetched == m_files.size();
        m_services.dialogs.Error(
            EscapeXmlText((isCopying ? "Exception when copying to offline folder:\n" : "") + error));
    } else {
        m_services.progress.Report(
            ZFormat("Folder '{0}' containing offline installation data is successfully created!", m_folder), 0);
        m_services.dialogs.Inform(
            ZFormat("Offline installation data successfully created at: <p><p singleline=1><b>{0}</b><p><p>Copy this "
                    "folder i.e. to an external drive, and on the target computer, click the <cgreen>Load offline "
                    "installation data</cgreen> button ",
                EscapeXmlText(m_folder))
            + (note.IsEmpty() ? ZString() : "<p><p>" + EscapeXmlText(note)));
        WriteToLog("Offline folder successfully created!");
        LogSeparator();
    }
}
