#pragma once
#include "install/apply/addon_list.h"
#include "install/apply/addon_record.h"

class ZPackage;

// What becomes of one path in an addon's folder. That is decided for all paths before anything changes.
struct ZAddonStep {
    enum class Kind {
        // Both come before anything is written.
        Delete,
        // If it is empty by then.
        RemoveFolder,
        CreateFolder,
        Write,
        // The addon's presets go into the user's file.
        Merge,
        // What is there serves this addon, or another one.
        Keep,
        // What is there is the user's, or another one's.
        Leave,
    };

    Kind kind;
    // Seen from the folder.
    ZString path;
    // That of the addon's file which is there.
    ZFileMark mark = {};
    // What is created, written or merged.
    const ZXmlItem* item = nullptr;
    // The file, folder or link that is in the way, and that the user has to know about.
    ZString obstacle = {};
};
using ZAddonPlan = std::vector<ZAddonStep>;

// For the items of that part of the package, to which the steps point. The list is the addon's.
ZAddonPlan PlanInstallation(
    const ZPackage& package, const ZXmlItem& items, ZAddonPart part, ZAddonFolder& folder, const ZAddonList& list);
ZAddonPlan PlanRemoval(ZAddonFolder& folder, const ZAddonList& list);

// Carries out a step of the first two kinds, and none of another. Tells whether a file has gone.
bool Delete(const ZAddonStep& step, const ZAddonFolder& folder);
