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
    onEndRequested.AddHandler(&run, [&] {
        isEndRequested = true;
        dialogs.BeginClosing();
        ZWindows::Get().CancelAll();
    });

    ZManager manager(arguments, dataFolder, dialogs, [&] { return isEndRequested; });
    if (manager.Start() == ZManager::Started::Ready && !isEndRequested) {
        ZMainWindow window(manager);
        window.OnClosing.AddHandler(&run, [&] { dialogs.BeginClosing(); });
        window.ShowModal();
    }
    dialogs.BeginClosing();
    return manager.isReplaced && !isEndRequested ? ExitReplaced : ExitDone;
}
