#pragma once
#include "apps/manager/silent_run.h"
#include "foundation/threads/event.h"

// Shows the window until the user closes it. The event ends the run as well, without a question. The GUI must be
// initialized, on a display. Throws when the program can't start, as with a damaged catalogue.
ZExitCode RunWithWindow(const ZArguments& arguments, const ZString& dataFolder, ZEvent& onEndRequested);
