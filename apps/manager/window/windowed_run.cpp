/*
 * Runs the manager behind a window and turns how it ended into an exit code. The manager is given
 * the dialogs and a way to ask whether the end was requested. The main window appears only when
 * the start reports Ready, and ShowModal then holds the function until it closes.
 */
#include "apps/manager/window/windowed_run.h"
#include "apps/manager/manager.h"
#include "apps/manager/window/main_window.h"
#include "apps/manager/window/window_dialogs.h"
#include "gui/core/windows.h"

ZExitCode RunWithWindow(const ZArguments& arguments, const ZString& dataFolder, ZEvent& onEndRequested)
{
    ZWindowDialogs dialogs;
    ZEventTarget run;
    bool isEndRequested = false;
    // Added before the manager exists, so that an end requested while it is being built is noted
    // too; the handler that needs the manager can only follow later.
    onEndRequested.AddHandler(&run, [&] {
        isEndRequested = true;
        dialogs.BeginClosing();
        ZWindows::Get().CancelAll();
    });

    ZManager manager(arguments, dataFolder, dialogs, [&] { return isEndRequested; });
    // Not only when the manager ends: the answer that closing gives to an open question must not pass for the user's.
    const auto beginClosing = [&] {
        dialogs.BeginClosing();
        manager.progress.SetClosing();
    };
    onEndRequested.AddHandler(&run, beginClosing);
    const ZManager::Started started = manager.Start();
    if (started == ZManager::Started::Ready && !isEndRequested) {
        ZMainWindow window(manager);
        window.OnClosing.AddHandler(&run, beginClosing);
        window.ShowModal();
    }
    ZExitCode exitCode = manager.isReplaced && !isEndRequested ? ExitReplaced : ExitDone;
    if (started == ZManager::Started::NothingRemoved) {
        manager.installer.GetRun().ShowMessages();
        if (!manager.installer.GetRun().GetFailures().empty())
            exitCode = ExitFailed;
    }
    dialogs.BeginClosing();
    return exitCode;
}
