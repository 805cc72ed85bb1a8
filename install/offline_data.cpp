/*
 * Fills a folder with packages, addons, catalogue and setups for another machine, and loads such a
 * folder there. Start lists the files and wakes the worker, which asks NextJob for one download
 * after another and finally for the copy job; End closes the run. A job's first function works on
 * captured copies, while its second updates the shared state: m_fetched, m_retry and m_isWorking.
 * Loading is a plain call, CopyOfflineData, which checks the folder's catalogue before it changes
 * the data folder. Both directions copy through CopyVerified and treat the database as the sign of
 * a complete folder.
 */
#include "install/offline_data.h"
#include "data/atomic_file.h"
#include "data/file.h"
#include "data/safe_path.h"
#include "foundation/entities.h"
#include "foundation/exception.h"
#include "foundation/fold.h"
#include "foundation/format.h"
#include "foundation/units.h"
#include "install/chunk_verifier.h"
#include "install/http.h"
#include "runtime/log.h"
#include <algorithm>

using platform::gui::Clock;

// CopyJob deletes this one first and writes it after the packages; CopyOfflineData refuses a
// folder without it.
static constexpr const char* Database = "ZINSTALLERDATABASE.zbx";
static constexpr const char* Definition = "ZInstallerDefinition.zbx";
static constexpr const char* AddonList = "PRODUCTSX.xml";

// What the downloads take of the progress bar; the copies take the rest.
static constexpr double DownloadShare = 0.8;

// Checks the content against the source's ".md5" list while copying, so a source without a list
// fails. The target is replaced only by the Commit at the end.
void CopyVerified(const ZString& source, const ZString& target, DownloadProgress& progress)
{
    // Source and target can be one file, which needs no copy.
    if (ZFile::IsSame(source, target))
        return;
    WriteToLog("Copying file: " + source + " to " + target);
    try {
        ZFileStream listFile(source + ".md5");
        const ZMd5List list = ZMd5List::Read(listFile);
        ZFile::CreatePath(GetDirectory(target));
        ZFileStream content(source);
        ZAtomicFileStream copy(target);
        // An abort takes effect at the next piece of content. The exception skips Commit, so the
        // half-written copy isn't put in place.
        ZChunkVerifier verifier(list, 0, [&](const char* bytes, int64_t count) {
            if (progress.IsAbortRequested())
                throw ZException(AbortedMessage);
            copy.Write(bytes, count);
        });
        content.CopyTo(verifier);
        verifier.Flush();
        // A source that stops early may have passed every check up to there, so the length is
        // compared as well.
        if (copy.GetPosition() != list.size)
            throw ZException("The file is incomplete.");
        copy.Commit(ZDurability::System);
        // The list follows the committed content. CopyOfflineData relies on this order when it
        // takes a target with a list as done.
        ZFile::Copy(source + ".md5", target + ".md5");
    } catch (const ZException& exception) {
        // An abort gets this text too, so it has to be told from other errors by IsAbortRequested,
        // not by the message.
        throw ZException(
            "Error copying file: " + source + " to folder " + GetDirectory(target) + ' ' + exception.GetMessage());
    }
}

// --- Preparation ---

ZOfflinePreparation::ZOfflinePreparation(ZInstallModel& model, const ZInstallServices& services)
    : m_model(model)
    , m_services(services)
{
    // The worker keeps a function that uses this object, so the object must live as long as the
    // worker may call it.
    m_services.worker.AddSource([this] { return NextJob(); });
}

// Returns false if a run is already going, the user declines, or the folder or the file list can't
// be made. Nothing of the run's state but the list has changed by then.
bool ZOfflinePreparation::Start(const ZStringArray& addons)
{
    if (m_isRunning
        || !m_services.dialogs.AskYesNo("This process takes some time. Do you really want to prepare the folder "
                                        "with offline installation data for another machine? Once it's done, you "
                                        "will be notified.")
        || !PrepareFolder())
        return false;
    try {
        CollectFiles(addons);
    } catch (const ZException& exception) {
        m_services.dialogs.Error(EscapeXmlText(exception.GetMessage()));
        return false;
    }
    // End takes this mark back from the same entries.
    for (const File& file : m_files)
        if (file.addon)
            file.addon->onlyDownload = true;
    m_fetched = 0;
    m_retry = {};
    m_cancelled = false;
    m_isRunning = true;
    m_services.progress.Report("Preparing offline folder...", 0);
    // An addon that is being fetched for this machine can wait.
    m_services.progress.SetAbortRequested(true);
    // NextJob reads the state set above, so the worker is woken last.
    m_services.worker.Wake();
    return true;
}

bool ZOfflinePreparation::PrepareFolder()
{
    // A reference: the normalised path goes back into the options, where CollectFiles and CopyJob
    // read it.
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
            + " Please set folder with offline installation data in different "
              "location.\n "
            + exception.GetMessage());
    }
    // The folder's former packages will be deleted.
    if (ZFile::IsSame(folder, m_model.dataFolder) || ZFile::IsSame(folder + "/PKG", m_model.dataFolder + "/PKG"))
        return fail("The folder " + folder
            + " holds the packages of this machine. Please set folder with offline installation "
              "data in different location.");
    return true;
}

// Lists the chosen addons first, then the packages that have a version. The entries point into
// m_model.addons, whose elements must stay in place until End.
void ZOfflinePreparation::CollectFiles(const ZStringArray& addons)
{
    const ZString& folder = m_model.options.offlineFolderPath;
    m_files.clear();
    for (ZDownloadItem& addon : m_model.addons)
        if (std::any_of(
                addons.begin(), addons.end(), [&](auto& name) { return EqualNoCaseFolded(name, addon.GetName()); }))
            for (const ZDownload& download : addon.GetAllDownloads(m_model.options.addonDownloadPath))
                m_files.push_back({download, ZFile::CombinePath(folder, GetFileName(download.localPath)), &addon});
    for (const ZInstallerPackage& package : m_model.packages) {
        if (!package.HasVersion()) {
            WriteToLog("The catalogue has no version of package " + package.GetName() + '.');
            continue;
        }
        // A package keeps its place relative to the data folder: "PKG/a.pkgm" there becomes
        // "PKG/a.pkgm" in the offline folder. Addon files lie directly in the folder.
        // CopyOfflineData looks for both in these places.
        const ZString path = m_model.GetPackagePath(package);
        m_files.push_back({
            {.name = package.GetName(),
                .path = package.GetDownloadPath(),
                .md5Path = package.GetMd5Path(),
                .localPath = path},
            ZFile::CombinePath(folder, ZFile::RelativePath(path, m_model.dataFolder)),
        });
    }
    // Gives each file an equal part of the download share, whatever its size. Of four files, the
    // second runs from 0.2 to 0.4.
    for (size_t i = 0; i < m_files.size(); ++i) {
        m_files[i].download.progressStart = DownloadShare * double(i) / double(m_files.size());
        m_files[i].download.progressEnd = DownloadShare * double(i + 1) / double(m_files.size());
    }
}

void ZOfflinePreparation::Cancel()
{
    // The run can end while the question is open, so m_isRunning is tested again after it.
    if (!m_isRunning
        || !m_services.dialogs.AskYesNo("Do you really want to cancel the download of the offline installation "
                                        "data?")
        || !m_isRunning)
        return;
    m_cancelled = true;
    // A job at work is only asked to stop, and its second function calls End. Between jobs, as in
    // the wait before a retry, nobody else would do so.
    if (m_isWorking) {
        m_services.progress.SetAbortRequested(true);
    } else {
        End({});
        m_services.worker.Wake();
    }
}

// Gives nothing while no run is going or a retry isn't due yet. In the latter case the worker is
// told when to ask again.
std::optional<ZWorker::Job> ZOfflinePreparation::NextJob()
{
    if (!m_isRunning)
        return {};
    if (m_retry.GetNextTry() > Clock::now()) {
        m_services.worker.WakeAt(m_retry.GetNextTry());
        return {};
    }
    // Stays set until the job's second function runs; Cancel decides by it who calls End.
    m_isWorking = true;
    // Takes back the request with which Start stopped other work, or this job would be stopped as
    // well.
    m_services.progress.SetAbortRequested(false);
    // m_fetched moves on only after a success, so a failed file is tried again and the copy job
    // waits for all of them.
    return m_fetched < m_files.size() ? DownloadJob(m_files[m_fetched]) : CopyJob();
}

// The second function holds a reference into m_files. The list can't be rebuilt meanwhile, because
// Start refuses while m_isRunning is set.
ZWorker::Job ZOfflinePreparation::DownloadJob(const File& file)
{
    if (file.addon)
        file.addon->downloading = true;
    return {
        [download = file.download, services = m_services] {
            DownloadFile(services.server, download, services.progress);
        },
        [this, &file](const ZString& error) {
            m_isWorking = false;
            if (file.addon)
                file.addon->downloading = false;
            // A cancelled run ends even if this download still succeeded. An abort by another
            // command changes neither m_fetched nor m_retry, so NextJob offers the same file
            // again.
            if (m_cancelled) {
                End({});
            } else if (error.IsEmpty()) {
                ++m_fetched;
                m_retry = {};
            } else if (!m_services.progress.IsAbortRequested()) {
                // The retry is told how much of the file is there by now.
                m_retry.OnFailed(ZFile::GetSize(file.download.localPath));
                m_services.progress.Report(error);
            }
        },
    };
}

// The manager's own setups, named after their version.
static void UpdateSetups(const ZString& folder, const ZStringArray& endings, const ZInstallServices& services)
{
    ZString version;
    try {
        version = FindNewestSetup(services.server).version;
    } catch (const ZException&) {
        // Without a wanted setup it doesn't matter that the newest version can't be found. The
        // setups in the folder then stay as they are.
        if (endings.empty())
            return;
        throw;
    }
    // File names have an underscore for the dot: "17.02" becomes "17_02".
    if (const int32_t dot = version.Find(u"."); dot >= 0)
        version.Replace(dot, 1, u"_");
    for (const ZString& name : ZFile::GetFileList(folder, folder, {})) {
        const bool isSetup
            = name.Find(u"ZHarborkeep_") >= 0 && (name.Find(u"_setup.exe") > 0 || name.Find(u"_setupmac.") > 0);
        // Setups of another version go, for both systems and even if none is wanted now.
        if (isSetup && name.Find(version) < 0)
            Guard("Delete setup", [&] { ZFile::Delete(ZFile::CombinePath(folder, name)); });
    }
    // Gives names such as "ZHarborkeep_17_02_setup.exe", the form that FindOfflineSetup takes
    // apart.
    for (const ZString& ending : endings)
        DownloadSetup("ZHarborkeep_" + version + ending, folder, services.server, services.progress);
}

ZWorker::Job ZOfflinePreparation::CopyJob()
{
    // A copy, so that the target version is written to the offline folder without changing the
    // model's own database.
    ZXmlItem database = m_model.database;
    database.SetAttribute("TargetVersion", m_model.versions[m_model.selectedVersion]);
    ZStringArray setups;
    if (m_model.options.checkOffInstallerPC)
        setups.push_back("_setup.exe");
    if (m_model.options.checkOffInstallerMac)
        setups.push_back("_setupmac.zip");
    // Everything is captured by value, so the model may change while the copy runs.
    auto work = [files = m_files, folder = m_model.options.offlineFolderPath, dataFolder = m_model.dataFolder,
                    database = std::move(database), setups, services = m_services] {
        // The database comes last: a folder without it is known to be incomplete.
        for (const char* name : {Database, "PKG"})
            if (const ZString path = ZFile::CombinePath(folder, name); ZFile::Exists(path))
                ZFile::DeleteFolder(path);
        // The bar goes on where the downloads ended: the third of five files starts at 0.8 + 0.2 *
        // 2 / 5 = 0.88.
        for (const File& file : files) {
            const double done = double(&file - files.data()) / double(files.size());
            services.progress.Report("Copying packages to " + folder, DownloadShare + (1 - DownloadShare) * done);
            CopyVerified(file.download.localPath, file.target, services.progress);
        }
        for (const char* name : {Definition, AddonList})
            ZFile::CopyToFolder(ZFile::CombinePath(dataFolder, name), folder);
        // Everything so far has to be on the disk before the database declares the folder
        // complete.
        ZFile::SyncToDisk(folder);
        database.SaveToFile(ZFile::CombinePath(folder, Database));
        // The folder can already be loaded at this point, so a failure with the setups gets a
        // message that says so.
        try {
            UpdateSetups(folder, setups, services);
        } catch (const ZException& exception) {
            throw ZException(
                "All packages successfully copied to target offline folder, but not the setup of ZHarborkeep: "
                + exception.GetMessage());
        }
    };
    // If End isn't called, the run stays open and NextJob offers the copy again. It then starts
    // from the beginning, with the deletion of the former packages.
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
            file.addon->onlyDownload = false;
    const ZString& folder = m_model.options.offlineFolderPath;
    // Comes before the error, since a cancelled job usually reports its abort as one.
    if (m_cancelled) {
        m_services.progress.Report("Download of offline installation data was cancelled.", 0);
    } else if (!error.IsEmpty()) {
        m_services.progress.Report(error, 0);
        m_services.dialogs.Error(EscapeXmlText(ZFormat("  Exception when copying to offline folder {0} ", error)));
    } else {
        m_services.progress.Report(
            ZFormat("Folder '{0}' containing offline installation data is successfully created!", folder), 0);
        // The dialog reads markup, so a folder name with "&" or "<" must be escaped.
        m_services.dialogs.Inform(
            ZFormat("Offline installation data successfully created at: <p><p singleline=1><b>{0}</b><p><p>"
                    "Copy this folder i.e. to an external drive, and on the target computer, click the "
                    "<cgreen>Load offline installatin data</cgreen> button ",
                EscapeXmlText(folder)));
    }
}

// --- Loading ---

static ZXmlItem LoadTree(const ZString& path)
{
    // Throws if the file can't be opened or is damaged.
    ZXmlItem tree;
    ZFileStream file(path);
    tree.LoadChecked(file);
    return tree;
}

// Throws if the folder is incomplete or a package or catalogue file fails. A failure with an addon
// file is returned as text instead, because packages and catalogue are in place by then; an empty
// result means that all went well.
ZString CopyOfflineData(
    const ZString& folder, const ZString& dataFolder, const ZString& addonFolder, DownloadProgress& progress)
{
    if (!ZFile::Exists(ZFile::CombinePath(folder, Database)))
        throw ZException(
            ZFormat("The folder with offline installation data is incomplete; the file {0} is missing.\nPlease "
                    "double-check that you have selected the correct folder with the offline installation data for "
                    "loading.\nIf you are sure the folder path is correct, it is incomplete and you need to "
                    "download the offline installation data again.",
                Database));
    if (!ZFile::IsFolder(ZFile::CombinePath(folder, "PKG")))
        throw ZException(
            "Folder with offline installation data is incomplete: missing folder with packages. \nPlease download "
            "the offline installation data again.");
    ZStringArray catalogue;
    for (const char* name : {Definition, AddonList, Database}) {
        const ZString path = ZFile::CombinePath(folder, name);
        // Some folders have the database alone.
        if (!ZFile::Exists(path))
            continue;
        try {
            // Read only as a test, before anything is written to the data folder.
            LoadTree(path);
        } catch (const ZException& exception) {
            throw ZException(
                ZFormat("Cannot load file {0}, please contact our support, or try creating the offline installation "
                        "data again.",
                    name)
                + exception.GetMessage());
        }
        catalogue.push_back(path);
    }

    // A package belongs to the place that the definition gives it.
    const bool hasDefinition = ZFile::Exists(ZFile::CombinePath(folder, Definition));
    // A folder without its own definition is read by the one this machine has.
    const ZXmlItem definition = LoadTree(ZFile::CombinePath(hasDefinition ? folder : dataFolder, Definition));
    ZStringArray packages;
    for (const ZXmlItem& files : definition.SubItems("files")) {
        const ZString path = JoinUntrustedPath(folder, ZInstallModel::GetPackageFolder(files));
        for (const ZString& name : ZFile::GetFileList(path, folder, {}))
            if (name.EndsWith(u".pkgm"))
                packages.push_back(name);
    }
    // The names are relative to the offline folder, so each package lands in the same place under
    // the data folder. The third of four reports 0.5.
    for (const ZString& name : packages) {
        progress.Report(
            "Loading offline installation data...", double(&name - packages.data()) / double(packages.size()));
        CopyVerified(ZFile::CombinePath(folder, name), ZFile::CombinePath(dataFolder, name), progress);
    }
    // The catalogue follows the packages, so that a failed package leaves the former catalogue in
    // force.
    for (const ZString& path : catalogue)
        ZFile::CopyToFolder(path, dataFolder);

    ZFile::CreatePath(addonFolder);
    const ZFileFilterList addonFiles({}, "thrumwellpack;zproduct");
    for (const ZString& name : ZFile::GetFileList(folder, folder, {.filter = &addonFiles})) {
        const ZString source = ZFile::CombinePath(folder, name);
        const ZString target = ZFile::CombinePath(addonFolder, name);
        const bool hasList = ZFile::Exists(source + ".md5");
        // Skips what an earlier run has brought over. Without a list the size alone decides; with
        // one, the target must have its list too, which CopyVerified writes last.
        if (ZFile::GetSize(source) == ZFile::GetSize(target) && (!hasList || ZFile::Exists(target + ".md5")))
            continue;
        try {
            // The user's own files have none.
            if (hasList)
                CopyVerified(source, target, progress);
            else
                ZFile::CopyToFolder(source, addonFolder);
        } catch (const ZException& exception) {
            // The first failure ends the loop, and the addon files after it aren't copied.
            return exception.GetMessage();
        }
    }
    return {};
}

// Looks only at names that end in "_setup.exe" and returns the first that fits, or an empty
// result.
ZManagerSetup FindOfflineSetup(const ZString& folder)
{
    constexpr std::u16string_view prefix = u"ZHarborkeep_";
    for (const ZString& name : ZFile::GetFileList(folder, folder, {})) {
        if (!name.StartsWith(prefix) || !name.EndsWith(u"_setup.exe"))
            continue;
        // Takes the five characters after the prefix: "ZHarborkeep_17_02_setup.exe" gives "17_02"
        // and then "17.02".
        ZString version = name.Mid(int32_t(prefix.size()), 5);
        version.ReplaceChar(u'_', u'.');
        if (CompareVersion(version, ManagerVersion))
            return {version, name};
    }
    return {};
}
