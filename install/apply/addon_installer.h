#pragma once
#include "install/apply/dialogs.h"
#include "install/download/progress.h"
#include "runtime/shared_folders.h"
#include <functional>

class ZXmlItem;

// Addons bring content for instruments: packs of drums (".thrumwellpack") and products for the sampler (".zproduct").
// They come from the catalogue, or the user has them as files.

// Whether the path has the extension of an addon.
bool IsAddonFile(const ZString& path);

struct ZAddonTarget {
    // The user's folder for samples. When it is empty the user is asked for one, which is passed to saveSampleRoot.
    ZString sampleRoot;
    std::function<void(const ZString& folder)> saveSampleRoot;
};

// Any thread, without locks held. Installation and removal throw when something could not be done. The name is the
// addon's name in the catalogue.
void InstallAddon(const ZString& path, const ZString& name, const ZAddonTarget& target, ZDialogs& dialogs,
    DownloadProgress& progress);
// Deletes the files that a record lists, unless another addon has them too, and then, if that succeeds, the record.
void UninstallAddon(const ZString& recordPath, const ZAddonTarget& target, DownloadProgress& progress,
    double progressStart = 0, double progressEnd = 1);
// How much of the progress bar the removal takes, compared with that of other records.
int32_t GetRemovalWeight(const ZXmlItem& record);

// The folder with the record of each installed addon: an XML file whose "name" is that of the addon.
ZString GetInstallLogPath();

// Addons can only come when the folders for samples and for drums are known and differ; otherwise the user is told so.
bool CheckSamplePaths(ZDialogs& dialogs);
