#pragma once
#include "install/apply/addon_record.h"
#include "install/apply/dialogs.h"
#include "install/apply/shared_folders.h"
#include "install/download/progress.h"
#include <map>

// Addons bring content for instruments: packs of drums (".thrumwellpack") and products for the sampler (".zproduct").
// They come from the catalogue, or the user has them as files.

// Whether the path has the extension of an addon.
bool IsAddonFile(const ZString& path);

// Files that an installation has left as they are, by their paths, with the name of the other addon that has put them
// there; without one they are the user's.
using ZKeptFiles = std::map<ZString, ZString>;

struct ZAddonJob {
    ZString path;
    // The addon's name in the catalogue.
    ZString name;
    // Otherwise the name is that of the file, and nobody knows whether the file is an update of another.
    bool isInCatalogue = false;
    // The file has just been checked against its MD5 list.
    bool isVerified = false;
    // The records of the files that an update needs, in their order. When most of what they list is missing, the
    // installation fails: nobody can use the update alone.
    ZStringArray earlierRecords = {};
    // What the addon's earlier files have left.
    ZKeptFiles keptFiles = {};
};

// Any thread, without locks held. Throws when something could not be done.
//
// A file that is on the disk and on no addon's record is the user's: it stays as it is, and is never recorded. Only his
// copies of what the addon alone has put elsewhere are replaced. A file that another addon has put there stays, too,
// and serves both; the user is asked whether a file that isn't in the catalogue is an update of that addon, which
// replaces it. Gives those that differ from the addon's file of that name, together with the job's.
ZKeptFiles InstallAddon(const ZAddonJob& job, ZAddonTarget target, ZDialogs& dialogs, DownloadProgress& progress);

// Addons can only come when the folders for samples and for drums are known and differ; otherwise the user is told so.
bool CheckSamplePaths(ZDialogs& dialogs);
