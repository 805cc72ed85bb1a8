#pragma once
#include "apps/manager/manager.h"

// Does what the command line asks, with nobody looking, and gives the program's exit code. What went wrong is in the
// log and on standard error.
int32_t RunSilently(const ZArguments& arguments, const ZString& dataFolder);
