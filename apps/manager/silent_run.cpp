#include "apps/manager/silent_run.h"
#include "apps/manager/manager.h"
#include "platform/end_request.h"
#include "runtime/log.h"
#include "runtime/module.h"
#include <atomic>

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

ZExitCode RunSilently(const ZArguments& arguments, const ZString& dataFolder)
{
    const Clock::time_point deadline = Clock::now() + TimeLimit;
    platform::OnEndRequested([] {
        endRequested = true;
        platform::main_thread::wake();
    });

    ZSilentDialogs dialogs;
    ZManager manager(arguments, dataFolder, dialogs, [] { return endRequested.load(); });
    if (manager.offlineMode && !arguments.uninstallMode) {
        const ZString message = "Error: Could not fully connect to company servers. You either have no internet "
                                "connection or are behind a firewall.\nPlease connect to the internet and allow HTTP "
                                "protocol and port 80 (TCP), if you are using VPN.\n"
            + manager.connectionProblem;
        WriteToLog(message);
        ShowFatalError(message);
        return ExitOffline;
    }

    // The manager has started the removal, or the update that comes before an installation.
    ZInstallRun& run = manager.installer.GetRun();
    bool inTime = FinishRun(run, deadline);
    if (inTime && run.GetFailures().empty() && !arguments.uninstallMode) {
        manager.installer.InstallNamed(arguments.silentPluginList);
        inTime = FinishRun(run, deadline);
    }
    if (!inTime)
        run.AddFailure("The run has taken too long.");
    for (const ZString& note : run.GetNotes())
        ShowFatalError(note);
    for (const ZString& failure : run.GetFailures())
        ShowFatalError(failure);
    return !inTime ? ExitBusy : run.GetFailures().empty() ? ExitDone : ExitFailed;
}
