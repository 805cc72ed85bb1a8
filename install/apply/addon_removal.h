#pragma once
#include "install/apply/addon_record.h"
#include "install/download/progress.h"

// Deletes the files that a record lists, unless another addon has them too, and then, if that succeeds, the record.
// Gives the paths of those that stay because they may be the user's: they were there before, or have changed since; and
// the folder on a drive that is away, when another one has taken its place. Throws when something could not be done.
// Any thread, without locks held.
ZStringArray UninstallAddon(const ZString& recordPath, const ZAddonTarget& target, DownloadProgress& progress,
    double progressStart = 0, double progressEnd = 1);
