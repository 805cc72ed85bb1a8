#include "apps/manager/silent_run.h"
#include "apps/manager/manager.h"
#include "install/apply/install_record.h"
#include "platform/end_request.h"
#include "platform/folders.h"
#include "runtime/log.h"
#include "runtime/module.h"
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <set>

using platform::main_thread::Clock;

static constexpr auto TimeLimit = std::chrono::hours(5);

static std::atomic<bool> endRequested = false;

// Waits for the run that a command has started. False when the time is up.
static bool FinishRun(ZInstallRun& run, Clock::time_point deadline)
{
    auto isOver = [&] {
        if (endRequested)
            run.Cancel();
        return run.GetKind() == ZInstallRun::Kind::None;
    };
    return platform::main_thread::serveUntil(isOver, deadline);
}

static void Tell(const ZStringArray& messages)
{
    for (const ZString& message : messages)
        ShowFatalError(message);
}

static void PrintPaths(const char* title, const std::set<ZString>& paths)
{
    if (!paths.empty())
        std::puts(title);
    for (const ZString& path : paths)
        std::printf("    %s\n", path.ToUtf8().c_str());
}

static void PrintPluginFolders(const ZInstallModel& model, bool hasChanged)
{
    const std::set<ZString> folders = ZInstallRecord::FindUsedFolders(model.GetStatePath(model.FindBinaries()));
    if (folders.empty()) {
        std::puts("No plug-in is installed.");
        return;
    }
    if (!hasChanged)
        std::puts("There was nothing left to do.");
    PrintPaths("The installed plug-ins are in", folders);
    std::printf("To remove them: \"%s\" /silent /uninstall\n", platform::ProgramPath().c_str());
}

ZExitCode RunSilently(const ZArguments& arguments, const ZString& dataFolder)
{
    const Clock::time_point deadline = Clock::now() + TimeLimit;
    platform::OnEndRequested([] {
        endRequested = true;
        platform::main_thread::wake();
    });

    ZSilentDialogs dialogs;
    ZManager manager(arguments, dataFolder, dialogs, [] { return endRequested.load(); });
    manager.Start();
    if (manager.mode.offline && !arguments.uninstallMode) {
        const ZString message = manager.ExplainOffline(
            "Error: Could not fully connect to company servers. You either have no internet connection or are behind a "
            "firewall.\nPlease connect to the internet and allow HTTP protocol and port 80 (TCP), if you are using "
            "VPN.");
        WriteToLog(message);
        ShowFatalError(message);
        return ExitOffline;
    }

    // The manager has started the removal, or the update that comes before an installation.
    ZInstallRun& run = manager.installer.GetRun();
    std::set<ZString> removed;
    std::set<ZString> installed;
    bool hasBroughtAnything = false;
    // An update and the installation after it may find the same.
    std::set<ZString> notes;
    const auto finishRun = [&] {
        const bool inTime = FinishRun(run, deadline);
        notes.insert(run.GetNotes().begin(), run.GetNotes().end());
        removed.merge(run.GetFiles(&ZPackageResult::removed));
        installed.merge(run.GetFiles(&ZPackageResult::installed));
        hasBroughtAnything |= run.HasBroughtAnything();
        return inTime;
    };
    bool inTime = finishRun();
    if (inTime && (run.GetFailures().empty() || run.HasDoneAll()) && !arguments.uninstallMode) {
        const ZStringArray unmerged = run.GetFailures();
        manager.installer.InstallNamed(arguments.silentPluginList);
        inTime = finishRun();
        // That command doesn't try all of them again.
        for (const ZString& failure : unmerged)
            run.AddFailure(failure);
    }
    if (!inTime)
        run.AddFailure("The run has taken too long.");
    Tell({notes.begin(), notes.end()});
    Tell(run.GetFailures());
    // Whoever names a plug-in wants that one, not just the others.
    const bool hasAll = arguments.uninstallMode || std::ranges::all_of(arguments.silentPluginList, [&](auto& name) {
        const ZPluginRow* row = manager.model.FindRow(name);
        return row && row->IsInstalled();
    });
    const bool hasDoneAll = inTime && hasAll && run.GetFailures().empty();
    PrintPaths("Removed:", removed);
    PrintPaths("Installed:", installed);
    if (hasDoneAll)
        PrintPluginFolders(manager.model, !removed.empty() || hasBroughtAnything);
    std::fflush(stdout);
    return !inTime ? ExitBusy : hasDoneAll ? ExitDone : ExitFailed;
}
