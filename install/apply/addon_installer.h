#pragma once
#include "install/apply/dialogs.h"
#include "install/download/progress.h"
#include "runtime/shared_folders.h"
#include <functional>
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
    // What the addon's earlier files have left.
    ZKeptFiles keptFiles = {};
};

struct ZAddonTarget {
    // The user's folder for samples. When it is empty the user is asked for one, which is passed to saveSampleRoot.
    ZString sampleRoot;
    std::function<void(const ZString& folder)> saveSampleRoot;
};

// Any thread, without locks held. Installation and removal throw when something could not be done.

// A file that is on the disk and on no addon's record is the user's: it stays as it is, and is never recorded. Only his
// copies of what the addon alone has put elsewhere are replaced. A file that another addon has put there stays, too,
// and serves both; the user is asked whether a file that isn't in the catalogue is an update of that addon, which
// replaces it. Gives those that differ from the addon's file of that name, together with the job's.
ZKeptFiles InstallAddon(
    const ZAddonJob& job, const ZAddonTarget& target, ZDialogs& dialogs, DownloadProgress& progress);
// Deletes the files that a record lists, unless another addon has them too, and then, if that succeeds, the record.
// Gives the paths of those that stay because they may be the user's: they were there before, or have changed since; and
// the folder on a drive that is away, when another one has taken its place.
ZStringArray UninstallAddon(const ZString& recordPath, const ZAddonTarget& target, DownloadProgress& progress,
    double progressStart = 0, double progressEnd = 1);

struct ZAddonRecord {
    ZString path;
    // The addon's name: there is a record for each of its updates.
    ZString name;
    // How much of the progress bar the removal takes, compared with that of other records.
    int32_t weight;
};
// Has damaged records, too: their removal fails and says why.
std::vector<ZAddonRecord> FindAddonRecords();

// Puts on record what the user has moved to the folder: once another one is chosen, nobody would find it. Gives whether
// the folder has any files of addons.
bool RecordAddonFiles(const ZString& folder, const ZAddonTarget& target);

// The folder with the record of each installed addon: an XML file whose "name" is that of the addon.
ZString GetInstallLogPath();

// Addons can only come when the folders for samples and for drums are known and differ; otherwise the user is told so.
bool CheckSamplePaths(ZDialogs& dialogs);
