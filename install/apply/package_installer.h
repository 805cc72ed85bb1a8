#pragma once
#include "install/apply/dialogs.h"
#include "install/apply/install_target.h"
#include <set>

struct ZPackageJob {
    // The package file; a removal doesn't need it.
    ZString packagePath;
    // The package's version; a removal doesn't need it either.
    ZString version;
    // The record of the installation, which the removal reads.
    ZString statePath;
    // The plug-ins to install or remove, if the package tells its files apart by plug-in.
    ZPluginFiles plugins;
    // Those of them whose files may be in packages of their own.
    std::set<ZString> separatePlugins;
    // The names that the files of all plug-ins have, for a package that doesn't list them.
    ZStringArray pluginNames;
    // An installation writes a file even when its time and size say that it is there already.
    bool repairs = false;
    // Nobody answers questions. Presets that can't be merged then hold up nothing else.
    bool silent = false;
    // A removal takes all that is on record, whatever plug-ins are named.
    bool removesAll = false;
    // The job's share of the progress bar.
    double progressStart = 0;
    double progressEnd = 1;
};

struct ZPackageResult {
    // For the user: the files that aren't ours, and what has become of each.
    ZStringArray notes;
    // The file names of the job's plug-ins that the package has no file for.
    ZStringArray lacking;
    // What the installed package still lacks: files that the user goes on without, presets that a silent run could not
    // merge, or that are on a drive that is away, and the removal of copies that are no longer wanted. The next
    // installation tries it again. Of a removal: what it has left, although it should go.
    ZStringArray failures;
    // The bundles, and the programs outside bundles, that have been written or removed, each once and in full.
    ZStringArray installed;
    ZStringArray removed;
    // An installation has written a file of any kind. Merged presets don't count.
    bool hasWritten = false;
};

// Runs the install script of one package, or takes back what it did. Throws when an installation has failed, and when a
// removal knows nothing to remove. Any thread, without locks held.
ZPackageResult InstallPackage(
    const ZPackageJob& job, const ZInstallTarget& target, ZDialogs& dialogs, DownloadProgress& progress);
ZPackageResult UninstallPackage(const ZPackageJob& job, ZDialogs& dialogs, DownloadProgress& progress);
