#pragma once
#include "install/package_installer.h"

// One thing that a package's script does to the disk.
struct ZInstallStep {
    enum class Kind {
        CreateFolder,
        // Between these two lies the content of a bundle, a folder that hosts take for one plug-in.
        BeginBundle,
        EndBundle,
        WriteFile,
        DeleteFile,
        // Only when it is empty.
        RemoveFolder,
    };

    Kind kind;
    ZString path;
    // The file's entry in the package.
    const ZXmlItem* item = nullptr;
    // Whether the file may replace one that exists.
    bool rewritable = true;
};
using ZInstallPlan = std::vector<ZInstallStep>;

// A package may come from anywhere: whatever its script asks for, no step leaves the folders that belong to us. These
// are the user's plug-in folders, and every folder in or below one whose name begins with "Corvinta". Where an
// installation throws, a removal leaves out what is wrong and logs it.

// Writes into the script where its main tree and its copies go ("currentpath"), and whether they do ("enabled").
void ResolveDestinations(ZXmlItem& script, const ZInstallTarget& target, bool isRemoval);

// What the script does to the disk, for these plug-ins if it tells its files apart. The steps point into the script.
ZInstallPlan PlanPackage(const ZXmlItem& script, const ZStringArray& plugins, bool isRemoval);
