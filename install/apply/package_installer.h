#pragma once
#include "foundation/text/name_map.h"
#include "install/apply/dialogs.h"
#include "install/apply/path_variables.h"
#include "install/download/progress.h"
#include <set>

// The plug-in formats that a run installs. A removal takes every format.
struct ZPluginFormats {
    bool vst = true;
    bool vst3 = true;
    bool operator==(const ZPluginFormats&) const = default;
};

// Plug-ins by the names on their tiles, each with the names that its files have: its own, or those of its parts.
struct ZPluginFiles : ZNameMap<ZStringArray> {
    ZPluginFiles() = default;
    // Plug-ins whose files have their names.
    ZPluginFiles(std::initializer_list<const char*> names);
    ZStringArray GetFileNames() const;
};

// What the record of a package tells about it.
struct ZInstalledPackage {
    // Of the last installation that has succeeded. Empty: the package isn't installed.
    ZString version;
    // The plug-ins that the user has chosen.
    ZPluginFiles plugins;
};

// The folders that carry our name: for data, for plug-ins, and one in each of the folders that everybody shares.
ZStringArray GetOwnFolders();

// Where packages put their files: the user's folders and choices as they are when the work begins.
struct ZInstallTarget {
    ZPathVariables variables;
    ZPluginFormats formats;
    // Empty: no VST plug-ins are installed.
    ZString vstFolder;
    // Empty: where the package says.
    ZString vst3Folder;
    // Every other destination of a package must lie in one of these folders.
    ZStringArray ownFolders = GetOwnFolders();
    // The path is one of them, or lies in one.
    bool Owns(const ZString& path) const;
};

struct ZPackageJob {
    // The package file; a removal doesn't need it.
    ZString packagePath;
    // The package's version; a removal doesn't need it either.
    ZString version;
    // The record of the installation, which the removal reads.
    ZString statePath;
    // The plug-ins to install or remove, if the package tells its files apart by plug-in.
    ZPluginFiles plugins;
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
    // Some of the installed ones weren't there before.
    bool hasNewPrograms = false;
    // An installation has written a file of any kind. Merged presets don't count.
    bool hasWritten = false;
    // The plug-ins of which a removal has removed nothing: another user's, and what is replaced by now or out of reach.
    std::set<ZString, ZNameLess> staying;
};

// Runs the install script of one package, or takes back what it did. Throws when an installation has failed, and when a
// removal knows nothing to remove. Any thread, without locks held.
ZPackageResult InstallPackage(
    const ZPackageJob& job, const ZInstallTarget& target, ZDialogs& dialogs, DownloadProgress& progress);
ZPackageResult UninstallPackage(const ZPackageJob& job, ZDialogs& dialogs, DownloadProgress& progress);
