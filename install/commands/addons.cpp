#include "install/commands/addons.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/tree/tree_file.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/download/file_download.h"
#include "runtime/log.h"
#include <algorithm>
#include <memory>

using platform::main_thread::Clock;
using Activity = ZAddon::Activity;

static constexpr const char* RemovalInProgress
    = "Addon(s) uninstallation already in progress, please wait until it's finished and try again.";

static bool Contains(const ZStringArray& names, const ZString& name)
{
    return std::any_of(names.begin(), names.end(), [&](const ZString& n) { return EqualNoCaseFolded(n, name); });
}

ZAddons::ZAddons(ZInstallModel& model, const ZInstallServices& services)
    : m_model(model)
    , m_services(services)
{
    m_services.worker.AddSource([this] { return NextChange(); });
}

void ZAddons::Changed()
{
    m_model.settings.Save();
    m_services.worker.Wake();
}

// --- What the user wants ---

bool ZAddons::Request(ZAddon& addon)
{
    if (!addon.IsForVersion(m_model.GetKernelVersion()))
        return false;
    m_toldReasons.clear();
    addon.SetQueued(true);
    return true;
}

void ZAddons::RequestOrTell(ZAddon& addon)
{
    if (!addon.IsForVersion(m_model.GetKernelVersion()))
        m_services.dialogs.InformWithClose(
            ZFormat("To download and install this addon, you need to install at least version {0} of Corvinta plugins.",
                EscapeXmlText(addon.GetMinVersionText())));
    else if (CheckSamplePaths(m_services.dialogs))
        Request(addon);
    Changed();
}

void ZAddons::Switch(ZAddon& addon)
{
    if (!addon.IsQueued())
        return RequestOrTell(addon);
    addon.SetQueued(false);
    if (addon.GetActivity() == Activity::Downloading)
        m_services.progress.SetAbortRequested(true);
    Changed();
}

void ZAddons::InstallAll()
{
    if (!m_services.dialogs.AskYesNo("Do you really want to download and install all available addons?"))
        return;
    for (ZAddon& addon : m_model.addons)
        if (!addon.IsInstalled() && m_model.PassesAddonFilter(addon))
            Request(addon);
    Changed();
}

void ZAddons::MarkNotInstalled(ZAddon& addon)
{
    if (!CheckSamplePaths(m_services.dialogs) || !addon.IsInstalled()
        || !m_services.dialogs.AskYesNo(
            "Do you want to mark this addon \"not installed\", so the engine can redownload and reinstall it?"))
        return;
    addon.MarkNotInstalled();
    Changed();
}

bool ZAddons::LoadAddonsInstallList()
{
    const ZString path = ZFile::CombinePath(m_model.dataFolder, "AddonsInstall.xml");
    if (!ZFile::Exists(path))
        return false;
    WriteToLog("\nAddonsInstall.xml exists.");
    ZXmlItem list;
    auto tryTo = [&](const char* what, auto&& body) {
        try {
            body();
        } catch (const ZException& exception) {
            WriteToLog(what + exception.GetMessage());
            m_services.dialogs.Error(EscapeXmlText(what + exception.GetMessage()));
        }
    };
    tryTo("Cannot load file AddonsInstall.xml ", [&] { list = LoadCheckedFromFile(path); });
    tryTo("Cannot delete file AddonsInstall.xml ", [&] { ZFile::Delete(path); });

    const ZString requirements = list.GetAttributeText("Requirements");
    WriteToLog("List of addons to install: " + requirements);
    ZStringArray names;
    Split(requirements, u';', names);
    for (ZAddon& addon : m_model.addons) {
        if (Contains(names, addon.GetName()) && Request(addon)) {
            addon.MarkNotInstalled();
            WriteToLog("Requesting install for: " + addon.GetName());
        }
    }
    Changed();
    return true;
}

// Throws when the folder isn't known; the job then fails.
static ZAddonTarget GetTarget()
{
    return {GetSampleRoot(), SetSampleRoot};
}

void ZAddons::ChangeFolder(ZString (*get)(), void (*set)(const ZString& folder), const ZString& folder)
{
    ZString former;
    // Of settings that can't be read the folder is unknown, and can be chosen anew.
    Attempt("Get folder", [&] { former = get(); });
    std::set<ZString> sounds;
    const auto isMissingIn = [](const ZString& folder) {
        return [folder](const ZString& path) { return IsGone(JoinUntrustedPath(folder, path)); };
    };
    bool isAway = false;
    if (former.StartsWith(u"/"))
        Attempt("Find sounds", [&] {
            sounds = RecordAddonFiles(former, GetTarget());
            // Another drive may be mounted in the place.
            isAway
                = !FindSharedFolder(former).GetProblem().IsEmpty() || std::ranges::all_of(sounds, isMissingIn(former));
        });
    set(folder);
    const ZString present = get();
    if (former != present && std::ranges::any_of(sounds, isMissingIn(present)))
        m_services.dialogs.Inform(EscapeXmlText(ZFormat(
            "The sounds of your addons are still in \"{0}\"{1}, and instruments now look for them in \"{2}\". Move "
            "them there, or install the addons again: double-click \"Installed version\" on their tiles first.",
            former, isAway ? ", whose drive is away" : "", present)));
}

void ZAddons::InstallFiles(const ZStringArray& paths)
{
    m_toldReasons.clear();
    for (const ZString& path : paths)
        if (IsAddonFile(path))
            m_files.push_back(Identify(path));
    BeginChanges();
}

// The download of an addon, which may take hours, gives way and later goes on.
void ZAddons::BeginChanges()
{
    const auto isDownloading = [](const ZAddon& addon) { return addon.GetActivity() == Activity::Downloading; };
    if (IsBusy() && std::ranges::any_of(m_model.addons, isDownloading))
        m_services.progress.SetAbortRequested(true);
    m_services.worker.Wake();
}

// --- Downloads ---

std::optional<ZWorker::Job> ZAddons::NextDownload()
{
    for (ZAddon& addon : m_model.addons) {
        if (!addon.NeedsDownload())
            continue;
        if (addon.GetNextTry() > Clock::now()) {
            m_services.worker.WakeAt(addon.GetNextTry());
            continue;
        }
        try {
            return DownloadJob(addon);
        } catch (const ZException& exception) {
            GiveUp(addon, exception.GetMessage());
        }
    }
    if (!m_failedUpdates.empty())
        return ZWorker::Job{[] {}, [this](const ZString&) { TellOfFailedUpdates(); }};
    return {};
}

ZWorker::Job ZAddons::DownloadJob(ZAddon& addon)
{
    const ZDownload download = addon.GetNextDownload(m_model.options.GetAddonFolder());
    // The catalogue names the file, and the folder may hold others of the user's.
    if (!IsAddonFile(download.localPath))
        throw ZException("Unknown addon type " + download.path);
    addon.SetActivity(Activity::Downloading);
    m_services.progress.SetAbortRequested(false);
    return {
        [download, services = m_services] {
            if (services.mode.offline && !ZFile::Exists(download.localPath + ".md5"))
                throw ZException("Addon is not present in offline installation data.");
            DownloadFile(services.server, download, services.progress);
        },
        [this, file = File{download.localPath, &addon, addon.GetNextVersion(), true}](
            const ZString& error) { OnDownloaded(file, error); },
    };
}

void ZAddons::OnDownloaded(const File& file, const ZString& error)
{
    ZAddon& addon = *file.addon;
    addon.SetActivity(Activity::None);
    if (!addon.NeedsDownload())
        m_services.progress.Report("Download has been stopped.", 0);
    else if (error.IsEmpty())
        m_files.push_front(file);
    else if (m_services.mode.offline && !m_services.progress.IsAbortRequested())
        OnMissingOffline(addon, error);
    // Something else goes first.
    else if (!m_services.progress.IsAbortRequested()) {
        addon.OnDownloadFailed(ZFile::GetSize(file.path));
        m_services.progress.Report(ZRetry::Describe(addon.GetName(), error), 0);
    }
}

void ZAddons::OnMissingOffline(ZAddon& addon, const ZString& error)
{
    const auto describe = [&](const ZString& names) {
        return ZFormat(
            "Cannot download {0} addon in offline mode. {1} You have to i.e. install this addon manually by clicking "
            "button 'Install manually/3rd party addons', or include it in offline installation data.",
            names, error);
    };
    // Nobody has asked for an update.
    if (addon.IsQueued()) {
        m_missingOffline.push_back(addon.GetName());
        m_offlineProblem = describe(Join(m_missingOffline, u", "));
    }
    GiveUp(addon, describe(addon.GetName()));
    m_services.worker.Wake();
    TellOfKeptSounds(addon.GetName());
    TellOfMissing();
}

// One box for all that were asked for together.
void ZAddons::TellOfMissing()
{
    if (m_missingOffline.empty() || std::ranges::any_of(m_model.addons, &ZAddon::IsQueued))
        return;
    m_missingOffline.clear();
    m_services.dialogs.Error(EscapeXmlText(m_offlineProblem));
}

// Trying again would give the same, until the user has done something about it.
void ZAddons::GiveUp(ZAddon& addon, const ZString& error)
{
    addon.GiveUp();
    m_services.progress.Report(error, 0);
}

// --- Installations and removals ---

std::optional<ZWorker::Job> ZAddons::NextChange()
{
    if (!m_files.empty()) {
        // Those of one addon go in the order of its versions, however they were chosen.
        const ZAddon* addon = m_files.front().addon;
        const auto getOrder = [&](const File& file) { return file.addon == addon ? file.version : INT32_MAX; };
        std::swap(m_files.front(), *std::ranges::min_element(m_files, {}, getOrder));
        return InstallJob(m_files.front());
    }
    if (!m_removals.empty())
        return UninstallJob(m_removals.front());
    return {};
}

// Browsers number a file that is there already: "Brass (1).zproduct", "Brass(1).zproduct".
static ZString WithoutNumber(const ZString& fileName)
{
    ZString title = GetFileTitle(fileName);
    const int32_t start = title.ReverseFind(u'(');
    if (start <= 0 || !title.EndsWith(u")")
        || title.View().find_first_not_of(u"0123456789", size_t(start) + 1) != size_t(title.Length()) - 1)
        return fileName;
    title.Resize(start);
    title.TrimRight();
    return title + u'.' + GetExtension(fileName);
}

// The catalogue may know a file of the user's.
ZAddons::File ZAddons::Identify(const ZString& path)
{
    const ZString fileName = GetFileName(path);
    for (const ZString& name : {fileName, WithoutNumber(fileName)})
        for (ZAddon& addon : m_model.addons)
            if (const int32_t version = addon.FindVersion(name))
                return {path, &addon, version, false};
    return {path, nullptr, 0, false};
}

// Markup.
static ZString DescribeKeptFiles(const ZString& reason, ZStringArray files)
{
    constexpr size_t MaxShown = 10;
    const size_t more = files.size() - std::min(files.size(), MaxShown);
    files.resize(files.size() - more);
    return EscapeXmlText(reason + "\n\n" + Join(files, u"\n") + (more ? ZFormat("\nand {0} more", more) : ZString()));
}

void ZAddons::TellOfKeptSounds(const ZString& addon)
{
    ZStringArray files;
    for (const auto& [path, otherAddon] : std::exchange(m_keptSounds[addon], {}))
        files.push_back(otherAddon.IsEmpty() ? path : ZFormat("{0} (from {1})", path, otherAddon));
    if (!files.empty())
        m_services.dialogs.Inform(DescribeKeptFiles(
            ZFormat(
                "{0} has left these files as they are, since they were there before or have been changed. Its own "
                "files of that name are missing, so some of its sounds may differ. If you want them, remove these, or "
                "the addon that is named beside them, and install {1} again.",
                addon, addon),
            files));
}

// The user's download may have been cut, or have given a web page in place of the addon.
static void CheckIsPackage(const ZString& path)
{
    ZFileStream(path).Close();
    if (!Attempt("Open package", [&] { ZPackage().Open(path); }))
        throw ZException(ZFormat("\"{0}\" is damaged or incomplete, download it again.", path));
}

ZWorker::Job ZAddons::InstallJob(const File& file)
{
    ZAddon* addon = file.addon;
    if (addon && file.version > addon->GetNextVersion())
        return {[] {}, [this](const ZString&) { OnEarlierFileMissing(); }};
    if (addon)
        addon->SetActivity(Activity::Installing);
    const ZString name = addon ? addon->GetName() : GetFileTitle(file.path);
    const auto getVersion = [&](const ZString& record) {
        // Named like its file.
        const File earlier = Identify(GetFileTitle(record));
        return earlier.addon == addon ? earlier.version : INT32_MAX;
    };
    ZStringArray earlierRecords;
    if (file.version > 1)
        for (const ZAddonSummary& record : FindAddonRecords())
            if (getVersion(record.path) < file.version)
                earlierRecords.push_back(record.path);
    std::ranges::sort(earlierRecords, {}, getVersion);
    const ZAddonJob job = {
        .path = file.path,
        .name = name,
        .isInCatalogue = addon != nullptr,
        .isVerified = file.isDownloaded,
        .earlierRecords = earlierRecords,
        .keptFiles = m_keptSounds[name],
    };
    const auto keptFiles = std::make_shared<ZKeptFiles>(job.keptFiles);
    return {
        [job, keptFiles, services = m_services] {
            try {
                *keptFiles = InstallAddon(job, GetTarget(), services.dialogs, services.progress);
            } catch (const ZException&) {
                if (!job.isVerified)
                    CheckIsPackage(job.path);
                throw;
            }
        },
        [this, addon, version = file.version, isDownloaded = file.isDownloaded, keptFiles, name](const ZString& error) {
            m_files.pop_front();
            if (addon) {
                addon->SetActivity(Activity::None);
                if (error.IsEmpty())
                    addon->MarkInstalled(version);
                // After the program's end it goes on at the next start.
                else if (!m_services.progress.IsClosing())
                    GiveUp(*addon, error);
                m_model.settings.Save();
            }
            if (m_services.progress.IsClosing())
                return;
            m_keptSounds[name] = *keptFiles;
            const bool isUpdatedNext = error.IsEmpty() && addon && addon->NeedsDownload();
            // Nobody may be there to answer a box while the other addons come.
            m_services.worker.Wake();
            if (!error.IsEmpty())
                TellOfFailure(addon, error);
            if (!isDownloaded)
                TellOfFailedUpdates();
            if (!isUpdatedNext)
                TellOfKeptSounds(name);
            TellOfMissing();
        },
    };
}

void ZAddons::TellOfFailure(const ZAddon* addon, const ZString& error)
{
    // The first paragraph names the file.
    const ZString reason = error.Mid(std::max(error.Find(u"\n\n"), 0));
    if (addon && addon->NeedsDownload())
        m_failedUpdates.try_emplace(reason, FailedUpdates{error}).first->second.addons.push_back(addon->GetName());
    else if (m_toldReasons.insert(reason).second)
        m_services.dialogs.Error(EscapeXmlText(error));
}

void ZAddons::TellOfFailedUpdates()
{
    const auto failedUpdates = std::exchange(m_failedUpdates, {});
    m_services.worker.Wake();
    // The first error stands for all.
    for (const auto& [reason, failed] : failedUpdates)
        if (m_toldReasons.insert(reason).second)
            m_services.dialogs.Error(
                EscapeXmlText(ZFormat("{0}\n\nZHarborkeep tries to update {1} again at its next start.", failed.error,
                    Join(failed.addons, u", "))));
}

// The addon's button brings all of its files.
void ZAddons::OnEarlierFileMissing()
{
    const File file = m_files.front();
    m_files.pop_front();
    if (m_services.progress.IsClosing())
        return;
    if (!m_services.mode.offline)
        return RequestOrTell(*file.addon);
    const ZString missing = GetFileName(file.addon->GetNextDownload(m_model.options.GetAddonFolder()).path);
    m_services.worker.Wake();
    m_services.dialogs.Error(EscapeXmlText(ZFormat("{0} is an update of {1} and needs {2}, which isn't installed yet. "
                                                   "Install that file first, or choose both together.",
        GetFileName(file.path), file.addon->GetName(), missing)));
}

ZStringArray ZAddons::FindInstalled()
{
    ZStringArray names;
    if (!m_removals.empty()) {
        m_services.dialogs.Inform(RemovalInProgress);
        return names;
    }
    for (const ZAddonSummary& record : FindAddonRecords())
        if (!Contains(names, record.name))
            names.push_back(record.name);
    if (names.empty())
        m_services.dialogs.Inform("<b>There are no addons, that could be uninstalled.</b><p><p>Note that addon "
                                  "installed prior to version 14.09 could not be uninstalled. Please remove these "
                                  "manually or install them again to enable this option.");
    return names;
}

void ZAddons::Uninstall(const ZStringArray& names)
{
    // A second removal of the same record would fail.
    if (!m_removals.empty())
        return m_services.dialogs.Inform(RemovalInProgress);
    m_removedCount = 0;
    double total = 0;
    for (const ZAddonSummary& record : FindAddonRecords()) {
        if (!Contains(names, record.name))
            continue;
        auto removal = std::ranges::find_if(
            m_removals, [&](const Removal& r) { return EqualNoCaseFolded(r.name, record.name); });
        if (removal == m_removals.end())
            removal = m_removals.insert(removal, {record.name});
        removal->records.push_back(record.path);
        removal->weight += record.weight;
        total += record.weight;
    }
    double position = 0;
    for (Removal& removal : m_removals) {
        removal.progressStart = position;
        removal.progressEnd = position += removal.weight / total;
    }
    BeginChanges();
}

ZWorker::Job ZAddons::UninstallJob(const Removal& removal)
{
    const auto result = std::make_shared<RemovalResult>();
    return {
        [removal, result, services = m_services] {
            const auto isLost = [&](const ZMissingFolder& folder) {
                const bool isGivenUp = removal.lostFolders.contains(folder);
                if (!isGivenUp)
                    result->missingFolders.insert(folder);
                return isGivenUp;
            };
            const ZAddonRemovalJob job = {
                .records = removal.records,
                .isLost = isLost,
                .onDeleted = [&] { result->hasDeleted = true; },
                .progressStart = removal.progressStart,
                .progressEnd = removal.progressEnd,
            };
            result->keptFiles = UninstallAddon(job, GetTarget(), services.progress);
        },
        [this, result](const ZString& error) { OnUninstalled(error, *result); },
    };
}

static ZString DescribeFailure(const auto& failedRemovals)
{
    ZStringArray names;
    for (const auto& failed : failedRemovals)
        names.push_back(failed.removal.name);
    return ZFormat("Uninstallation of {0} failed.", Join(names, u", "));
}

void ZAddons::OnUninstalled(const ZString& error, const RemovalResult& result)
{
    const Removal removal = m_removals.front();
    m_removals.pop_front();
    m_keptFiles.insert(result.keptFiles.begin(), result.keptFiles.end());
    // A failed removal may have deleted a part: the addon can be installed again, and removed as long as it has a
    // record. On a drive that is away it is as it was.
    const bool isUntouched = !result.missingFolders.empty() && !result.hasDeleted;
    for (ZAddon& addon : m_model.addons) {
        if (EqualNoCaseFolded(addon.GetName(), removal.name) && !(addon.IsInstalled() && isUntouched)) {
            addon.SetQueued(false);
            addon.MarkNotInstalled();
        }
    }
    m_model.settings.Save();
    if (error.IsEmpty())
        m_removedCount += int32_t(removal.records.size());
    else
        m_failedRemovals.push_back({removal, error, result.missingFolders});
    if (m_removals.empty()) {
        if (!m_failedRemovals.empty())
            m_services.progress.Report(DescribeFailure(m_failedRemovals), 0);
        else if (m_removedCount > 1)
            m_services.progress.Report("Uninstallation of all items completed successfully.", 0);
    }
    if (m_services.progress.IsClosing())
        return;
    m_services.worker.Wake();
    if (m_removals.empty())
        TellOfRemovals();
}

void ZAddons::TellOfRemovals()
{
    // During a box the next removals may begin.
    const std::vector<FailedRemoval> failedRemovals = std::exchange(m_failedRemovals, {});
    const std::set<ZString> files = std::exchange(m_keptFiles, {});
    std::set<ZMissingFolder> missingFolders;
    // Addons often fail alike.
    std::set<ZString> errors;
    for (const FailedRemoval& failed : failedRemovals) {
        missingFolders.insert(failed.missingFolders.begin(), failed.missingFolders.end());
        errors.insert(failed.error);
    }
    const ZString failure = DescribeFailure(failedRemovals);
    const auto askWhetherLost = [&] {
        std::map<ZString, int> driveCounts;
        for (const ZMissingFolder& folder : missingFolders)
            driveCounts[folder.path] += !folder.drive.IsEmpty();
        ZStringArray folders;
        for (const auto& [path, count] : driveCounts)
            folders.push_back(count > 1 ? ZFormat("{0} ({1} drives)", path, count) : path);
        return m_services.dialogs.AskYesNo(
            DescribeKeptFiles(failure
                    + " These folders can't be reached, or files of the addons may be on another drive that was "
                      "mounted there:",
                folders)
            + EscapeXmlText(
                "\n\nIs that drive lost for good?\n\n\"Yes\" removes what is there and forgets the rest, which is also "
                "right when you have deleted it yourself. With \"No\", mount the drive there and try again."));
    };
    if (!missingFolders.empty() && askWhetherLost()) {
        // The others are told of when these are done.
        m_keptFiles.insert(files.begin(), files.end());
        for (const FailedRemoval& failed : failedRemovals) {
            if (failed.missingFolders.empty()) {
                m_failedRemovals.push_back(failed);
                continue;
            }
            m_removals.push_back(failed.removal);
            m_removals.back().lostFolders.insert(failed.missingFolders.begin(), failed.missingFolders.end());
        }
        return BeginChanges();
    }
    if (!errors.empty())
        m_services.dialogs.Error("Some errors occurred\n"
            + EscapeXmlText(failure + u'\n' + Join({errors.begin(), errors.end()}, u"\n").Left(262144)));
    if (!files.empty())
        m_services.dialogs.Inform(DescribeKeptFiles(
            "These files stay. They were there before or have changed since they were installed, so they may be yours, "
            "or their drive is away.",
            {files.begin(), files.end()}));
}
