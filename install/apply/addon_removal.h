#pragma once
#include "install/apply/addon_record.h"
#include "install/download/progress.h"
#include <compare>

// Where files of an addon should be.
struct ZMissingFolder {
    ZString path;
    // The identity of their drive, if it is known: several may have taken turns there.
    ZString drive = {};

    auto operator<=>(const ZMissingFolder&) const = default;
};

struct ZAddonRemovalJob {
    // The paths of all records of the addon. After a failed update, a file may be on the disk as any of them knows it.
    ZStringArray records;
    // Asked for each folder that can't be reached, or whose files may be on another drive than the one that is mounted
    // there: whether their drive is lost for good, and with it the files that are missing. Without an answer it isn't.
    std::function<bool(const ZMissingFolder& folder)> isLost = {};
    // Called after each file that has been deleted: a removal that fails may have deleted some.
    std::function<void()> onDeleted = {};
    // The removal's share of the progress bar.
    double progressStart = 0;
    double progressEnd = 1;
};

// Deletes the files that the records list, unless another addon has them too, and then, if that succeeds, the records.
// Gives the paths of those that stay because they may be the user's: they were there before, or have changed since; and
// the folder on a drive that is away, when another one has taken its place. Throws when something could not be done.
// Any thread, without locks held.
ZStringArray UninstallAddon(const ZAddonRemovalJob& job, const ZAddonTarget& target, DownloadProgress& progress);
