#include "install/commands/run.h"
#include "data/file/file.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "install/download/file_download.h"
#include "runtime/log.h"
#include <algorithm>

using platform::main_thread::Clock;
using Repair = ZInstallerPackage::Repair;

// What the downloads take of the progress bar; the installations take the rest.
static constexpr double DownloadShare = 0.7;

ZInstallRun::ZInstallRun(ZInstallModel& model, const ZInstallServices& services)
    : m_model(model)
    , m_services(services)
    , m_mode(services.mode)
{
    m_services.worker.AddSource([this] { return NextJob(); });
}

void ZInstallRun::AddFailure(const ZString& message)
{
    if (std::find(m_failures.begin(), m_failures.end(), message) != m_failures.end())
        return;
    WriteToLog("Error: " + message);
    m_failures.push_back(message);
}

void ZInstallRun::AddMissingPackage(const ZInstallerPackage& package)
{
    AddFailure(ZFormat(
        "Package {0} is not present in offline installation data.", package.GetFileName(package.GetTargetVersion())));
}

void ZInstallRun::AddNote(const ZString& message)
{
    if (std::ranges::find(m_notes, message) != m_notes.end())
        return;
    WriteToLog(message);
    m_notes.push_back(message);
}

void ZInstallRun::ClearMessages()
{
    m_failures.clear();
    m_notes.clear();
}

void ZInstallRun::Remove(const ZString& package, const ZPluginFiles& plugins, bool removesAll)
{
    m_removals.push_back({.name = package,
        .plugins = plugins,
        .remove = true,
        .removesAll = removesAll,
        .state = Member::State::OnDisk});
}

bool ZInstallRun::Start(Kind kind, const ZPluginFormats& formats)
{
    m_members.clear();
    CollectInstallations();
    std::move(m_removals.begin(), m_removals.end(), std::back_inserter(m_members));
    m_removals.clear();
    if (m_members.empty()) {
        m_model.ClearRequests();
        // The user may have asked for addons, too.
        m_services.worker.Wake();
        ShowMessages();
        return false;
    }
    m_kind = kind;
    m_formats = formats;
    m_cancelled = false;
    if (!m_members.front().remove)
        m_services.progress.Report("Beginning installation...", 0);
    m_model.Save();
    // Whatever else is being fetched can wait.
    m_services.progress.SetAbortRequested(true);
    m_services.worker.Wake();
    return true;
}

void ZInstallRun::CollectInstallations()
{
    double totalSize = 0;
    for (ZInstallerPackage& package : m_model.packages) {
        if (!package.IsRequested())
            continue;
        m_members.push_back({.name = package.GetName(),
            .package = &package,
            .plugins = package.GetRequestedPlugins(),
            .changesVersion = !package.HasTargetVersion()});
        totalSize += double(package.GetSize(package.GetTargetVersion()));
        if (m_mode.silent)
            WriteToLog("Request install for package " + package.GetName());
    }
    // The plug-ins come last, so that a host never sees one without what it needs.
    std::stable_partition(
        m_members.begin(), m_members.end(), [](const Member& member) { return !member.package->IsBinaryPackage(); });

    // Each download has the part of the progress bar that its size is of all sizes.
    double position = 0;
    std::vector<ZDownload> downloads;
    try {
        for (Member& member : m_members) {
            const ZInstallerPackage& package = *member.package;
            member.download = m_model.GetDownload(package, package.GetTargetVersion());
            member.download.fetchesListAnew = package.GetRepair() >= Repair::Recheck;
            member.download.onlyChecks = m_mode.offline;
            member.download.progressStart = position * DownloadShare;
            position += totalSize > 0 ? double(member.download.size) / totalSize : 1.0 / double(m_members.size());
            member.download.progressEnd = position * DownloadShare;
            member.download.beginsAnew = package.GetRepair() == Repair::Redownload;
            downloads.push_back(member.download);
        }
        if (!m_mode.offline)
            RequireRoomForAll(downloads, "the installation packages");
    } catch (const ZException& exception) {
        AddFailure(exception.GetMessage());
        GiveUpInstallations();
    }
}

bool ZInstallRun::HasDoneAll() const
{
    return !m_members.empty()
        && std::ranges::all_of(m_members, [](const Member& member) { return member.state == Member::State::Done; });
}

std::set<ZString> ZInstallRun::GetFiles(ZStringArray ZPackageResult::* list) const
{
    std::set<ZString> files;
    for (const Member& member : m_members)
        if (member.state == Member::State::Done)
            files.insert((member.result.*list).begin(), (member.result.*list).end());
    return files;
}

bool ZInstallRun::HasBroughtAnything() const
{
    return std::ranges::any_of(m_members, [](const Member& member) {
        return member.state == Member::State::Done && (member.changesVersion || member.result.hasWritten);
    });
}

bool ZInstallRun::IsWritingFiles() const
{
    return m_kind != Kind::None
        && std::ranges::none_of(m_members, [](const Member& member) { return member.state == Member::State::Waiting; });
}

void ZInstallRun::Cancel()
{
    if (m_kind == Kind::None)
        return;
    m_cancelled = true;
    if (m_isWorking) {
        m_services.progress.SetAbortRequested(true);
    } else {
        End();
        m_services.worker.Wake();
    }
}

std::optional<ZWorker::Job> ZInstallRun::NextJob()
{
    if (m_kind == Kind::None)
        return {};
    Clock::time_point nextTry = platform::main_thread::Forever;
    for (Member& member : m_members) {
        if (member.state != Member::State::Waiting)
            continue;
        if (member.retry.GetNextTry() <= Clock::now())
            return DownloadJob(member);
        nextTry = std::min(nextTry, member.retry.GetNextTry());
    }
    if (nextTry != platform::main_thread::Forever) {
        m_services.worker.WakeAt(nextTry);
        return {};
    }
    for (Member& member : m_members)
        if (member.state == Member::State::OnDisk)
            return PackageJob(member);
    End();
    return {};
}

// --- One package ---

ZWorker::Job ZInstallRun::MakeJob(
    std::function<void()> work, Member& member, void (ZInstallRun::*done)(Member&, const ZWorker::Error&))
{
    m_isWorking = true;
    m_services.progress.SetAbortRequested(false);
    return {
        std::move(work),
        [this, &member, done](const ZWorker::Error& error) {
            m_isWorking = false;
            (this->*done)(member, error);
            if (m_cancelled)
                End();
        },
    };
}

ZWorker::Job ZInstallRun::DownloadJob(Member& member)
{
    auto work = [download = member.download, services = m_services] {
        DownloadFile(services.server, download, services.progress);
    };
    return MakeJob(work, member, &ZInstallRun::OnDownloaded);
}

void ZInstallRun::OnDownloaded(Member& member, const ZWorker::Error& error)
{
    // The next try goes on with what this one has brought.
    member.download.beginsAnew = false;
    if (error.IsEmpty()) {
        member.state = Member::State::OnDisk;
        return;
    }
    if (m_mode.offline && !m_services.progress.IsAbortRequested()) {
        AddMissingPackage(*member.package);
        return GiveUpInstallations();
    }
    if (!ZRetry::CanHelp(error.code)) {
        AddFailure(error);
        return GiveUpInstallations();
    }
    // The user sees why nothing goes on.
    m_services.progress.Report(ZRetry::Describe(member.name, error), 0);
    member.retry.OnFailed(ZFile::GetSize(member.download.localPath));
    if (m_mode.silent && member.retry.IsHopeless()) {
        AddFailure(ZFormat("Package {0} could not be downloaded: {1}", member.name, error));
        GiveUpInstallations();
    }
}

ZWorker::Job ZInstallRun::PackageJob(Member& member)
{
    const double start = m_members.front().remove ? 0 : DownloadShare;
    const double share = (1 - start) / double(m_members.size());
    const double position = start + share * double(&member - m_members.data());
    ZPackageJob job = {
        .packagePath = member.download.localPath,
        .statePath = m_model.GetStatePath(member.name),
        .plugins = member.plugins,
        .silent = m_mode.silent,
        .removesAll = member.removesAll,
        .progressStart = position,
        .progressEnd = position + share,
    };
    if (const ZInstallerPackage* package = member.package) {
        job.version = package->GetTargetVersion();
        job.repairs = package->GetRepair() != Repair::None;
        for (const ZPluginRow& row : m_model.rows) {
            const ZStringArray& names = row.GetPackageNames();
            job.pluginNames.insert(job.pluginNames.end(), names.begin(), names.end());
            if (package->IsBinaryPackage() && !m_model.FindOwnPackages(row).empty())
                job.separatePlugins.insert(row.name);
        }
    }
    auto work = [job, target = m_model.GetTarget(m_formats), services = m_services, &member] {
        const auto findInstalled = [&] { member.installed = ZInstallRecord::FindInstalled(job.statePath); };
        try {
            member.result = member.remove ? UninstallPackage(job, services.dialogs, services.progress)
                                          : InstallPackage(job, target, services.dialogs, services.progress);
        } catch (...) {
            // Files may have changed all the same.
            findInstalled();
            throw;
        }
        findInstalled();
    };
    return MakeJob(work, member, &ZInstallRun::OnPackageDone);
}

void ZInstallRun::OnPackageDone(Member& member, const ZWorker::Error& error)
{
    // After a failure there may be no record that can be read.
    if (error.IsEmpty() || !member.installed.version.IsEmpty())
        m_model.SetInstalled(member.name, member.installed);
    if (!error.IsEmpty()) {
        member.state = Member::State::Failed;
        AddFailure(ZFormat(
            "Package {0} could not be {1}: {2}", member.name, member.remove ? "uninstalled" : "installed", error));
        if (!member.remove)
            GiveUpInstallations();
        return;
    }
    member.state = Member::State::Done;
    for (const ZString& note : member.result.notes)
        AddNote(note);
    for (const ZString& failure : member.result.failures)
        AddFailure(failure);
    if (member.remove)
        return;
    m_services.progress.Report(ZFormat("Package {0} installed.", member.download.localPath));
    if (ZInstallerPackage::IsBinaryPackageName(member.name))
        TellOfLackingPlugins(member);
}

// The catalogue may list a plug-in that this version lacks. Like an unknown one it is left out, and fails an
// installation only when nothing else was wanted.
void ZInstallRun::TellOfLackingPlugins(const Member& binaries)
{
    const std::set<ZString> lacking(binaries.result.lacking.begin(), binaries.result.lacking.end());
    ZStringArray complaints;
    for (const auto& [name, files] : binaries.plugins)
        if (std::ranges::all_of(files, [&](const ZString& file) { return lacking.contains(file); })
            && m_model.FindOwnPackages(*m_model.FindRow(name)).empty())
            complaints.push_back(
                ZFormat("Version {0} has no plugin \"{1}\".", binaries.package->GetTargetVersion(), name));
    for (const ZString& complaint : complaints) {
        if (m_kind == Kind::Update || complaints.size() < binaries.plugins.size())
            AddNote(complaint);
        else
            AddFailure(complaint);
    }
}

// What is installed works with what was fetched for it, or stays as it was.
void ZInstallRun::GiveUpInstallations()
{
    for (Member& member : m_members)
        if (!member.remove && member.state != Member::State::Done)
            member.state = Member::State::Failed;
}

// --- The end ---

// The kernel names the version. It is installed before the plug-ins, so after a failure they may still be of the former
// one, and so are those that the user adds without updating them. A removal can leave the kernel.
ZString ZInstallRun::FindVersionLine(Kind kind) const
{
    if (!m_model.IsAnyRowInstalled())
        return ZInstallOptions::NoPlugins;
    const auto hasNewVersion = [&](const Member& member) {
        return kind == Kind::Update
            || (member.changesVersion && (member.package->IsKernel() || member.package->IsBinaryPackage()));
    };
    const auto hasFailed = [](const Member& member) { return !member.remove && member.state != Member::State::Done; };
    if (std::ranges::any_of(m_members, hasNewVersion) && std::ranges::none_of(m_members, hasFailed))
        return m_model.GetInstalledVersion();
    return m_model.options.installedVersion;
}

void ZInstallRun::End()
{
    const Kind kind = m_kind;
    m_kind = Kind::None;
    // What is there after a removal that wasn't done is selected again. What one could not delete is still unwanted.
    m_model.ClearRequests(std::ranges::any_of(m_members, [](const Member& member) {
        return member.remove && member.state != Member::State::Done
            && ZInstallerPackage::IsBinaryPackageName(member.name);
    }));
    // Offline, the versions that are there still serve.
    if (m_mode.offline)
        for (ZInstallerPackage& package : m_model.packages)
            package.KeepInstalledVersion();
    m_model.options.installedVersion = FindVersionLine(kind);
    m_model.Save();

    const char* what = kind == Kind::InstallChange ? "Install/change of selected plugins"
        : kind == Kind::Update                     ? "Update of selected plugins"
        : m_members.front().removesAll             ? "Uninstallation of all plugins"
                                                   : "Uninstallation of selected plugins";
    // A cancellation that came too late is none.
    m_cancelled &= !HasDoneAll();
    if (m_cancelled)
        AddFailure(ZFormat("{0} has been cancelled.", what));
    const bool succeeded = m_failures.empty();
    if (!succeeded && !m_cancelled && kind == Kind::Update && !HasDoneAll() && !m_model.GetVersionChoice().IsFixed())
        AddFailure(UpdateAdvice);
    m_services.progress.Report(ZFormat(succeeded ? "{0} finished successfully." : "{0} failed.", what), 0);
    if (m_services.progress.IsClosing() || m_cancelled)
        return;
    // Nobody may be there to answer a box while the addons come that have waited for the plug-ins.
    m_services.worker.Wake();
    ShowMessages(
        succeeded && kind == Kind::InstallChange ? "Install/change of selected plugins finished successfully." : "");
}

void ZInstallRun::ShowMessages(const ZString& success)
{
    if (m_mode.silent)
        return;
    ZStringArray messages = m_failures;
    if (!success.IsEmpty())
        messages.push_back(success);
    if (!m_notes.empty())
        messages.push_back(JoinForBox(m_notes));
    const ZString text = EscapeXmlText(Join(messages, u"\n"));
    if (!m_failures.empty())
        m_services.dialogs.Error(text);
    else if (!text.IsEmpty())
        m_services.dialogs.Inform(text);
}
