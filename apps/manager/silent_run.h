#pragma once
#include "apps/manager/arguments.h"

enum ZExitCode : int32_t {
    // Everything is done, or there was nothing left to do.
    ExitDone = 0,
    // Another instance is running, or the time is up.
    ExitBusy = 1,
    ExitOffline = 2,
    ExitHelp = 3,
    ExitFailed = 5,
    // Never seen outside: a newer ZHarborkeep is installed and goes on in this one's place.
    ExitReplaced = -1,
};

// Does what the command line asks, without a window, and prints what has been installed and removed, and where. What
// went wrong is in the log and on standard error, unless it is thrown.
ZExitCode RunSilently(const ZArguments& arguments, const ZString& dataFolder);
