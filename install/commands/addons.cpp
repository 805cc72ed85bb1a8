#include "install/commands/addons.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/package/package.h"
#include "data/tree/tree_file.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/apply/addon_list.h"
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
    else if (m_services.CheckSamplePaths())
        Request(addon);
    Changed();
}

void ZAddons::Dequeue(ZAddon& addon)
{
    if (!addon.IsQueued())
        return;
    addon.SetQueued(false);
    // It may be installed.
    LookAgain();
}

void ZAddons::Switch(ZAddon& addon)
{
    if (!addon.IsQueued())
        return RequestOrTell(addon);
    Dequeue(addon);
    if (addon.GetActivity() == Activity::Downloading)
        m_services.progress.SetAbortRequested(true);
    Changed();
}

void ZAddons::InstallAll()
{
    if (!m_services.dialogs.AskYesNo("Do you really want to download and install all available addons?"))
        return;
    // The others come when their folders have been looked at.
    m_installsAll = !IsLookedUp();
    for (ZAddon& addon : m_model.addons)
        if ((!addon.IsInstalled() || WillBeRemoved(addon)) && m_model.PassesAddonFilter(addon))
            Request(addon);
    Changed();
}

bool ZAddons::WillBeRemoved(const ZAddon& addon) const
{
    return std::ranges::any_of(
        m_removals, [&](const Removal& removal) { return removal.job.file == addon.GetFirstFile(); });
}

void ZAddons::InstallAgain(ZAddon& addon)
{
    // Until the user has answered, it may be removed.
    const auto isFree = [&] { return addon.GetActivity() == Activity::None; };
    if (addon.IsInstalled() && isFree() && m_services.CheckSamplePaths()
        && m_services.dialogs.AskYesNo(
            "Do you want to mark this addon \"not installed\", so the engine can redownload and reinstall it?")
        && isFree())
        RequestOrTell(addon);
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
        if (Contains(names, addon.GetName()) && Request(addon))
            WriteToLog("Requesting install for: " + addon.GetName());
    }
    Changed();
    return true;
}

// Throws when the folder isn't known; the job then fails.
static ZAddonTarget GetTarget()
{
    return {GetSampleRoot(), SetSampleRoot};
}

// --- The folders ---

void ZAddons::KeepFolders()
{
    if (m_services.mode.silent)
        return KeepSharedFolders();
    KeepSharedFolders([self = std::weak_ptr(m_self)] {
        if (const auto addons = self.lock()) {
            (*addons)->m_drivesAnswer = true;
            (*addons)->m_services.worker.Wake();
        }
    });
}

void ZAddons::ChangeFolder(ZString (*get)(), void (*set)(const ZString& folder), const ZString& folder)
{
    set(folder);
    m_newFolder = get();
    LookAgain();
    BeginChanges();
}

void ZAddons::LookAgain()
{
    m_lookedUpRevision = -1;
    m_services.worker.WakeAt(Clock::now());
}

ZWorker::Job ZAddons::LookUpJob()
{
    const auto versions = std::make_shared<std::map<ZString, int32_t>>();
    const auto missing = std::make_shared<ZStringArray>();
    const ZString newFolder = std::exchange(m_newFolder, {});
    m_lookedUpRevision = m_model.GetRevision();
    return {
        [=] {
            const ZAddonTarget target = GetTarget();
            RecordChosenFolders(target);
            for (const ZAddonRecord& record : FindAddonRecords()) {
                const int32_t version = FindInstalledVersion(record, target);
                (*versions)[record.GetFile()] = version;
                const ZAddonPart sounds = IsDrumPack(record.GetFile()) ? ZAddonPart::Drums : ZAddonPart::Samples;
                if (!version && record.GetVersion() && target.HasFolder(sounds)
                    && target.GetFolder(sounds).GetPath() == newFolder)
                    missing->push_back(record.GetName());
            }
        },
        [=, this](const ZString& error) {
            const bool installsAll = std::exchange(m_installsAll, false);
            for (ZAddon& addon : m_model.addons) {
                if (!error.IsEmpty() || addon.IsQueued())
                    continue;
                const bool wasInstalled = addon.IsInstalled();
                addon.SetInstalledVersion((*versions)[addon.GetFirstFile()]);
                if (installsAll && wasInstalled && !addon.IsInstalled() && m_model.PassesAddonFilter(addon))
                    Request(addon);
            }
            if (installsAll)
                Changed();
            m_services.worker.Wake();
            if (!missing->empty())
                m_services.dialogs.Inform(EscapeXmlText(
                    ZFormat("The list of your addons isn't in \"{0}\", so these now count as not installed: {1}.\n\n"
                            "Choose the folder that has \"InstalledAddons\" beside their sounds. Or move both to the "
                            "new one, and start ZHarborkeep again.",
                        newFolder, Join(*missing, u", "))));
        },
    };
}

void ZAddons::InstallFiles(const ZStringArray& paths)
{
    m_toldReasons.clear();
    for (const ZString& path : paths)
        if (IsAddonFile(path))
            (m_removals.empty() ? m_files : m_laterFiles).push_back(Identify(path));
    BeginChanges();
}

// The download of an addon, which may take hours, gives way and later goes on.
void ZAddons::BeginChanges()
{
    const auto isDownloading = [](const ZAddon& addon) { return addon.GetActivity() == Activity::Downloading; };
    if ((IsBusy() || !IsLookedUp()) && std::ranges::any_of(m_model.addons, isDownloading))
        m_services.progress.SetAbortRequested(true);
    m_services.worker.Wake();
}

// --- Downloads ---

std::optional<ZWorker::Job> ZAddons::NextDownload()
{
    if (!IsLookedUp())
        return {};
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
    if (!m_laterTold.empty() || !m_lackingRoom.empty())
        return ZWorker::Job{[] {}, [this](const ZString&) { TellOfFailures(); }};
    return {};
}

ZWorker::Job ZAddons::DownloadJob(ZAddon& addon)
{
    ZDownload download = addon.GetNextDownload(m_model.options.GetAddonFolder());
    // The catalogue names the file, and the folder may hold others of the user's.
    if (!IsAddonFile(download.localPath))
        throw ZException("Unknown addon type " + download.path);
    addon.SetActivity(Activity::Downloading);
    m_services.progress.SetAbortRequested(false);
    const File file = {download.localPath, &addon, addon.GetNextVersion(), true};
    const ZAddonJob job = {.firstFile = addon.GetFirstFile(), .version = file.version};
    return {
        [=, type = addon.GetType(), services = m_services]() mutable {
            if (services.mode.offline && !ZFile::Exists(download.localPath + ".md5"))
                throw ZException("Addon is not present in offline installation data.");
            ZString refusal;
            Attempt("Look at the folders of an addon", [&] {
                const ZAddonTarget target = GetTarget();
                refusal = FindAddonRefusal(job, type, target);
                // Otherwise most of the sounds are there, and are only replaced.
                const ZAddonPart part = IsDrumPack(file.path) ? ZAddonPart::Drums : ZAddonPart::Samples;
                const ZString sounds = target.GetFolder(part).GetPath();
                if (!ZAddonList(sounds, job.firstFile).GetInstalledVersion())
                    download.contentFolder = sounds;
            });
            if (!refusal.IsEmpty())
                throw ZException(refusal, ZErrorCode::Refused);
            DownloadFile(services.server, download, services.progress);
        },
        [=, this](const ZWorker::Error& error) { OnDownloaded(file, error); },
    };
}

void ZAddons::OnDownloaded(const File& file, const ZWorker::Error& error)
{
    ZAddon& addon = *file.addon;
    addon.SetActivity(Activity::None);
    if (!addon.NeedsDownload())
        m_services.progress.Report("Download has been stopped.", 0);
    else if (error.IsEmpty())
        m_files.push_front(file);
    // Something else goes first.
    else if (m_services.progress.IsAbortRequested())
        return;
    else if (!ZRetry::CanHelp(error.code))
        OnFailed(file, {ZFormat("Error installing {0}.\n\n{1}", addon.GetName(), error), error.code});
    else if (m_services.mode.offline)
        OnMissingOffline(file, error);
    else {
        addon.OnDownloadFailed(ZFile::GetSize(file.path));
        m_services.progress.Report(ZRetry::Describe(addon.GetName(), error), 0);
    }
}

// --- Failures ---

// No further try follows before the next start, which tries updates again.
void ZAddons::GiveUp(ZAddon& addon, const ZString& status)
{
    Dequeue(addon);
    addon.GiveUp();
    m_services.progress.Report(status, 0);
}

// The first paragraph names the addon or its file.
static ZString GetReason(const ZString& error)
{
    ZString reason = error.Mid(std::max(error.Find(u"\n\n"), 0));
    reason.Trim();
    return reason;
}

// An update comes by itself, so it is no news that one has to wait for something. The user learns why nothing comes of
// what he has asked for, and of updates that fail all the same.
void ZAddons::OnFailed(const File& file, const ZWorker::Error& error)
{
    const ZString name = file.GetName();
    const ZString reason = GetReason(error);
    const bool isUpdate = file.IsUpdate();
    const bool lacksRoom = !isUpdate && error.code == ZErrorCode::NoRoom;
    ZString text = error;
    if (isUpdate && !ZRetry::CanHelp(error.code))
        text = ZFormat("The update of {0} has to wait until the next start. {1}", name, reason);
    else if (isUpdate)
        TellLater("{0}\n\nZHarborkeep tries to update {1} again at its next start.", error, *file.addon);
    else if (lacksRoom)
        m_lackingRoom[name] = reason;
    if (file.addon)
        GiveUp(*file.addon, text);
    // Who closes the program before the box comes gets it after the next start.
    if (lacksRoom && file.isDownloaded)
        file.addon->KeepRequest(true);
    Changed();
    if (!isUpdate && !lacksRoom && m_toldReasons.insert(reason).second)
        m_services.dialogs.Error(EscapeXmlText(text));
    TellOfKeptSounds(file);
}

void ZAddons::OnMissingOffline(const File& file, const ZString& error)
{
    constexpr const char* Text
        = "Cannot download {1} addon in offline mode. {0} You have to i.e. install this addon manually by clicking "
          "button 'Install manually/3rd party addons', or include it in offline installation data.";
    if (!file.IsUpdate())
        TellLater(Text, error, *file.addon);
    GiveUp(*file.addon, ZFormat(Text, error, file.GetName()));
    Changed();
    TellOfKeptSounds(file);
}

void ZAddons::TellLater(const char* text, const ZString& error, const ZAddon& addon)
{
    m_laterTold.try_emplace(GetReason(error), Failure{text, error}).first->second.addons.push_back(addon.GetName());
}

void ZAddons::TellOfFailures()
{
    for (ZAddon& addon : m_model.addons)
        if (m_lackingRoom.contains(addon.GetName()))
            addon.KeepRequest(addon.IsQueued());
    m_model.settings.Save();
    const auto failures = std::exchange(m_laterTold, {});
    ZStringArray lackingRoom;
    for (const auto& [name, reason] : std::exchange(m_lackingRoom, {}))
        lackingRoom.push_back(reason);
    m_services.worker.Wake();
    if (!lackingRoom.empty())
        m_services.dialogs.Error(
            EscapeXmlText(JoinForBox(lackingRoom) + "\n\nMake room, and then install what is still missing."));
    for (const auto& [reason, failure] : failures)
        if (m_toldReasons.insert(reason).second)
            m_services.dialogs.Error(EscapeXmlText(ZFormat(failure.text, failure.error, Join(failure.addons, u", "))));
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
    if (m_drivesAnswer && !IsLookedUp())
        return LookUpJob();
    return {};
}

// The catalogue may know a file of the user's.
ZAddons::File ZAddons::Identify(const ZString& path)
{
    for (ZAddon& addon : m_model.addons)
        if (const int32_t version = addon.FindVersion(GetFileName(path)))
            return {path, &addon, version, false};
    return {path, nullptr, 0, false};
}

void ZAddons::TellOfKeptSounds(const File& file)
{
    const std::set<ZString> files = std::exchange(m_keptSounds[file.GetName()], {});
    if (!files.empty())
        m_services.dialogs.Inform(EscapeXmlText(ZFormat(
            "These files have been changed, or were there before, so {0} has left them as they are:\n\n{1}\n\nTo get "
            "its own sounds, move these elsewhere and {2}.",
            file.GetName(), JoinForBox({files.begin(), files.end()}),
            file.addon ? "double-click \"Installed version\" on its tile" : "install it again")));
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
    const ZString name = file.GetName();
    const ZAddonJob job = {
        .path = file.path,
        .name = name,
        .firstFile = addon ? addon->GetFirstFile() : GetFileName(file.path),
        .version = std::max(file.version, 1),
        .neededVersion = addon ? std::min(addon->GetInstalledVersion(), file.version - 1) : 0,
        .isVerified = file.isDownloaded,
        .keptFiles = m_keptSounds[name],
    };
    const auto result = std::make_shared<ZAddonResult>();
    return {
        [=, services = m_services] {
            try {
                KeepSampleRoot();
                *result = InstallAddon(job, GetTarget(), services.dialogs, services.progress);
            } catch (const ZException&) {
                if (!job.isVerified)
                    CheckIsPackage(job.path);
                throw;
            }
        },
        [=, this](const ZWorker::Error& error) { OnInstalled(file, *result, error); },
    };
}

void ZAddons::OnInstalled(const File& file, const ZAddonResult& result, const ZWorker::Error& error)
{
    ZAddon* addon = file.addon;
    const bool isOutdated = addon && error.IsEmpty() && result.version < file.version;
    // The user is told what his own file needs.
    if (!isOutdated || file.isDownloaded)
        m_files.pop_front();
    if (addon) {
        addon->SetActivity(Activity::None);
        if (isOutdated)
            addon->SetInstalledVersion(result.version);
        else if (error.IsEmpty() && !WillBeRemoved(*addon))
            addon->MarkInstalled(result.version);
        m_model.settings.Save();
    }
    // What the program's end has interrupted goes on at the next start.
    if (m_services.progress.IsClosing())
        return;
    if (!error.IsEmpty())
        return OnFailed(file, error);
    m_keptSounds[file.GetName()] = result.keptFiles;
    // Nobody may be there to answer a box while the other addons come.
    m_services.worker.Wake();
    if (!addon || !addon->NeedsDownload())
        TellOfKeptSounds(file);
}

// The addon's button brings all of its files.
void ZAddons::OnEarlierFileMissing()
{
    const File file = m_files.front();
    m_files.pop_front();
    if (m_services.progress.IsClosing())
        return;
    if (WillBeRemoved(*file.addon))
        return m_services.worker.Wake();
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
    for (const ZAddonRecord& record : FindAddonRecords())
        if (!Contains(names, record.GetName()))
            names.push_back(record.GetName());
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
    m_removed = {};
    // Otherwise the look at the folders would bring these again.
    m_installsAll = false;
    for (const ZAddonRecord& record : FindAddonRecords()) {
        if (!Contains(names, record.GetName()))
            continue;
        m_removals.push_back({record.GetName(), {record.GetFile()}});
        // Now, since the user may ask for it again before it is removed.
        for (ZAddon& addon : m_model.addons)
            if (addon.GetFirstFile() == record.GetFile())
                Dequeue(addon);
    }
    BeginRemovals();
}

void ZAddons::BeginRemovals()
{
    double position = 0;
    for (Removal& removal : m_removals) {
        removal.job.progressStart = position;
        removal.job.progressEnd = position += 1 / double(m_removals.size());
    }
    BeginChanges();
}

ZWorker::Job ZAddons::UninstallJob(const Removal& removal)
{
    const auto result = std::make_shared<ZAddonRemovalResult>();
    return {
        [job = removal.job, result, services = m_services] {
            *result = UninstallAddon(job, GetTarget(), services.progress);
        },
        [this, result](const ZString& error) { OnUninstalled(error, *result); },
    };
}

static ZString DescribeFailure(const ZStringArray& names)
{
    return ZFormat("Uninstallation of {0} failed.", Join(names, u", "));
}

void ZAddons::OnUninstalled(const ZString& error, const ZAddonRemovalResult& result)
{
    const Removal removal = m_removals.front();
    m_removals.pop_front();
    m_removed.keptFiles.insert(result.keptFiles.begin(), result.keptFiles.end());
    m_removed.copies.insert(result.copies.begin(), result.copies.end());
    m_removed.possibleCopies.insert(result.possibleCopies.begin(), result.possibleCopies.end());
    m_removed.othersAddons.insert(result.othersAddons.begin(), result.othersAddons.end());
    m_removed.missingFolders.insert(result.missingFolders.begin(), result.missingFolders.end());
    const bool isUntouched = !result.missingFolders.empty();
    if (isUntouched) {
        m_removed.untouched.push_back(removal);
    } else {
        // One that has failed may have deleted a part: the addon can be installed again, and removed as long as it has
        // a record.
        for (ZAddon& addon : m_model.addons)
            if (addon.GetFirstFile() == removal.job.file)
                addon.SetInstalledVersion(0);
        m_model.settings.Save();
    }
    if (!error.IsEmpty()) {
        m_removed.errors.insert(error);
        // It may have deleted nothing.
        LookAgain();
    }
    if (isUntouched || !error.IsEmpty())
        m_removed.failures.push_back(removal.name);
    else
        ++m_removed.count;
    if (m_removals.empty())
        EndRemovals();
}

void ZAddons::EndRemovals()
{
    m_files.swap(m_laterFiles);
    if (!m_removed.failures.empty())
        m_services.progress.Report(DescribeFailure(m_removed.failures), 0);
    else if (m_removed.count > 1)
        m_services.progress.Report("Uninstallation of all items completed successfully.", 0);
    if (m_services.progress.IsClosing())
        return;
    m_services.worker.Wake();
    TellOfRemovals();
}

void ZAddons::TellOfRemovals()
{
    // During a box the next removals may begin.
    const Removed removed = std::exchange(m_removed, {});
    const ZString failure = DescribeFailure(removed.failures);
    if (!removed.errors.empty())
        m_services.dialogs.Error("Some errors occurred\n"
            + EscapeXmlText(
                failure + u'\n' + Join({removed.errors.begin(), removed.errors.end()}, u"\n").Left(262144)));
    ZStringArray kept;
    const auto tellWhy = [&](const char* text, const std::set<ZString>& paths) {
        if (!paths.empty())
            kept.push_back(ZFormat(text, JoinForBox({paths.begin(), paths.end()})));
    };
    tellWhy("These files have been changed, or were there before, so they stay:\n\n{0}\n\nDelete those that you don't "
            "need.",
        removed.keptFiles);
    tellWhy("These folders have copies of the addons, and stay:\n\n{0}\n\nTo remove a copy, too, choose its folder in "
            "\"Settings\" and press \"Uninstall addons\".",
        removed.copies);
    tellWhy("The drives of these folders are away, so copies of the addons may stay there:\n\n{0}\n\nTo remove a copy, "
            "too, connect its drive, choose the folder in \"Settings\" and press \"Uninstall addons\".",
        removed.possibleCopies);
    if (!kept.empty())
        m_services.dialogs.Inform(EscapeXmlText(Join(kept, u"\n\n")));
    if (!removed.othersAddons.empty())
        m_services.dialogs.Inform(EscapeXmlText(
            "These addons stay.\n\n" + JoinForBox({removed.othersAddons.begin(), removed.othersAddons.end()})));
    if (removed.untouched.empty()
        || !m_services.dialogs.AskYesNo(EscapeXmlText(failure
            + " These folders can't be reached, or don't have the list of what was installed there. Another drive may "
              "be mounted there:\n\n"
            + JoinForBox({removed.missingFolders.begin(), removed.missingFolders.end()})
            + "\n\nIs that drive lost for good?\n\n\"Yes\" forgets these folders and removes the rest, which is also "
              "right when you have deleted the sounds yourself. With \"No\", mount the drive there and try again. If "
              "the sounds are there all the same, install the addons again and then remove them.")))
        return;
    for (Removal removal : removed.untouched) {
        removal.job.lostFolders = removed.missingFolders;
        m_removals.push_back(removal);
    }
    BeginRemovals();
}
