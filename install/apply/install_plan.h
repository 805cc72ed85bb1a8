#pragma once
#include "data/tree/xml_item.h"
#include "install/apply/package_installer.h"

// One thing that a package's script does to the disk.
struct ZInstallStep {
    enum class Kind {
        CreateFolder,
        WriteFile,
        DeleteFile,
        // Only when it is empty.
        RemoveFolder,
    };

    Kind kind;
    ZString path;
    // Its entry in the script; null for the folder of a whole tree.
    const ZXmlItem* item = nullptr;
    // The folder that hosts take for one plug-in, if the path is one or lies in one.
    ZString bundle;
    // Whether the file may replace one that exists, and whether a preset file is merged into it instead.
    bool rewritable = true;
    bool mergesPresets = true;
};
using ZInstallPlan = std::vector<ZInstallStep>;

// A package may come from anywhere: whatever its script asks for, no step leaves the target's folders. Where an
// installation throws, a removal leaves out what is wrong and logs it.

// Writes into the script where its main tree and its copies go ("currentpath"), and whether they do ("enabled").
void UpdateSelectedComponentsAndPaths(ZXmlItem& script, const ZInstallTarget& target, bool isRemoval);

// What the script does to the disk, for these plug-ins if it tells its files apart. The steps point into the script.
// The plug-ins for which it writes no file are added to those that are lacking.
ZInstallPlan PlanPackage(
    const ZXmlItem& script, const ZStringArray& plugins, bool isRemoval, ZStringArray* lacking = nullptr);
