#pragma once
#include "install/apply/addon_record.h"
#include "install/apply/dialogs.h"
#include "install/download/progress.h"
#include <set>

// Addons bring content for instruments: packs of drums (".thrumwellpack") and products for the sampler (".zproduct").
// They come from the catalogue, or the user has them as files.

struct ZAddonJob {
    ZString path;
    // The addon's name.
    ZString name;
    // That of the addon's first file, by which it is on record.
    ZString firstFile;
    // Each of an addon's files brings a version, and needs the ones before it.
    int32_t version = 1;
    // The version that must be there already: with an older one the file would be of no use, and nothing is done. The
    // drive may have been exchanged since the job was made.
    int32_t neededVersion = 0;
    // The file has just been checked against its MD5 list.
    bool isVerified = false;
    // What the addon's earlier files have left.
    std::set<ZString> keptFiles = {};
};

struct ZAddonResult {
    // Which version is installed now.
    int32_t version;
    // Files of the user's that have the names of the addon's, and another content. They stay as they are.
    std::set<ZString> keptFiles;
};

// Any thread, without locks held. Throws when something could not be done; with ZErrorCode::NoRoom when it doesn't fit.
// Whatever can be refused is refused before anything has changed.
ZAddonResult InstallAddon(const ZAddonJob& job, ZAddonTarget target, ZDialogs& dialogs, DownloadProgress& progress);

// Why the addon's version can't be installed, as far as the folders for samples and drums tell before its file is
// there; empty when nothing is wrong. Of an addon that isn't on record, the type tells which of the folders it needs.
// Looks at their drives.
ZString FindAddonRefusal(const ZAddonJob& job, const ZString& type, const ZAddonTarget& target);

// Addons can only come when the folders for samples and for drums are known and differ. Otherwise gives what to tell
// the user, as markup. Looks at their drives, and throws when the settings can't be read.
ZString FindSamplePathProblem();
