#pragma once
#include "install/apply/addon_record.h"
#include "install/download/progress.h"
#include <set>

struct ZAddonRemovalJob {
    // The addon's first file, by which it is on record.
    ZString file;
    // Folders whose drive is lost for good, or from which the user has deleted the addon himself.
    std::set<ZString> lostFolders = {};
    // The removal's share of the progress bar.
    double progressStart = 0;
    double progressEnd = 1;
};

struct ZAddonRemovalResult {
    // Folders that are out of reach, or have no list of the addon. Then nothing has been removed.
    std::set<ZString> missingFolders = {};
    // Files that were there before, or have changed since.
    std::set<ZString> keptFiles = {};
    // Other folders that have the addon, too, and those that may have it, since their drives are away.
    std::set<ZString> copies = {};
    std::set<ZString> possibleCopies = {};
    // What to tell of folders where the addon is another user's and stays.
    std::set<ZString> othersAddons = {};
};

// Removes the addon from the folders that are chosen now, or else from the last ones on record, but for the files that
// another addon has too. Throws when something could not be done. Any thread, without locks held.
ZAddonRemovalResult UninstallAddon(const ZAddonRemovalJob& job, const ZAddonTarget& target, DownloadProgress& progress);
