#include "apps/manager/silent_run.h"
#include "foundation/exception.h"
#include "platform/end_request.h"
#include "runtime/log.h"
#include "runtime/module.h"
#include <atomic>

using platform::gui::Clock;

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
    return platform::gui::serveUntil(isOver, deadline);
}

int32_t RunSilently(const ZArguments& arguments, const ZString& dataFolder)
{
    const Clock::time_point deadline = Clock::now() + TimeLimit;
    platform::OnEndRequested([] {
        endRequested = true;
        platform::gui::wake();
    });

    ZSilentDialogs dialogs;
    ZManager manager(arguments, dataFolder, dialogs);
    if (manager.isOffline && !arguments.uninstall) {
        const char* message
            = "Error: Could not fully connect to company servers. You either have no internet connection "
              "or are behind a firewall.\nPlease connect to the internet and allow HTTP protocol and port "
              "80 (TCP), if you are using VPN.";
        WriteToLog(message);
        ShowFatalError(message);
        return 2;
    }

    ZInstaller& installer = manager.installer;
    ZInstallRun& run = installer.GetRun();
    bool inTime = true;
    if (arguments.uninstall) {
        installer.UninstallNamed(arguments.plugins);
        inTime = FinishRun(run, deadline);
    } else {
        installer.CheckForUpdates();
        inTime = FinishRun(run, deadline);
        if (inTime && run.GetFailures().empty()) {
            installer.InstallNamed(arguments.plugins);
            inTime = FinishRun(run, deadline);
        }
    }
    if (!inTime)
        run.AddFailure("The run has taken too long.");
    for (const ZString& failure : run.GetFailures())
        ShowFatalError(failure);
    return !inTime ? 1 : run.GetFailures().empty() ? 0 : 5;
}
