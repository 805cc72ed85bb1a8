#pragma once
#include "install/download/progress.h"
#include "install/model/catalogue.h"
#include <functional>

// Offline installation data: a folder with everything that a manager without a connection needs. A manager with a
// connection fills the folder (ZOfflinePreparation). It holds the catalogue and the packages as the manager keeps them,
// and beside them files of addons and setups of the manager. Each large file has its MD5 list with it. Any thread may
// use these functions.

// Replaces each part of the catalogue that the folder has. Gives the folder's packages, as paths relative to it: the
// files that bear the names and versions of that catalogue. All others are the user's. Throws when a part is damaged.
ZStringArray ReadOfflineFolder(const ZString& folder, ZCatalogue& catalogue);
// Reads the folder, and copies its packages to the manager's data folder. Throws when something is missing or damaged.
void CopyOfflinePackages(
    const ZString& folder, ZCatalogue& catalogue, const ZString& dataFolder, DownloadProgress& progress);
// Copies the folder's addon files to the addon folder. Throws when some can't be copied, after it has copied the
// others, but copies none when there is no room for all.
void CopyOfflineAddons(const ZString& folder, const ZString& addonFolder, DownloadProgress& progress);
// Copies a file from the folder: verified if it has an MD5 list with it, which the user's own files lack.
void CopyOfflineFile(const ZString& source, const ZString& target, DownloadProgress& progress);

struct ZOfflineSetup {
    ZString version;
    ZString name;
};
// A setup in the folder for a newer version of this program, or an empty name.
ZOfflineSetup FindOfflineSetup(const ZString& folder);

// Makes all copies, whichever fail, and then throws with the first reasons. Throws at once when it is aborted.
void CopyAll(const std::vector<std::function<void()>>& copies, const DownloadProgress& progress);
// Copies a file that has its MD5 list beside it, and the list: whole and verified, or not at all. Replaces no file of
// another user.
void CopyVerified(const ZString& source, const ZString& target, DownloadProgress& progress);
// Whether the target is what CopyVerified would make of it. Reads it whole; throws when it is aborted.
bool IsCopied(const ZString& source, const ZString& target, const DownloadProgress& progress);
