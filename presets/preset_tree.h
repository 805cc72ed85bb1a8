#pragma once
#include "data/tree/xml_item.h"

// A preset database is a tree of folders, "Directory" with their "Name", and presets, "preset" with their "name", at
// any depth. These work on such trees; they are found by the tree's own rules, whatever the case of a name.

// Takes the white space around the names of all presets, and all but one character of it inside.
void NormalizePresetNames(ZXmlItem& root);

struct ZPresetMergeOptions {
    // What happens to a preset that the target folder has already. Add doesn't look.
    enum class Mode { Keep, Replace, Add };
    Mode mode = Mode::Keep;
    // Replace brings a preset back as it was. Otherwise it takes new settings, and what the user has added stays: the
    // heart and, with settings that arrive packed, the information.
    bool isRestoring = false;
    // The mark for the merged presets; none when negative.
    int32_t exchangeIndex = -1;
    // Folders that arrive are renamed after the kind of sound that their names tell: "Deep Basses" is "Bass".
    bool categories = false;
};

// Brings the presets and folders of the source into the target and gives the number of presets added or replaced.
// Presets are told apart by their names, and those without one by their content. Presets that arrive with the same name
// are all added, or replace their namesakes in order. A folder without a name and a nameless preset with sub-items
// throw; what was merged before stays.
int32_t MergeFolder(ZXmlItem& target, ZXmlItem& source, const ZPresetMergeOptions& options);

// Brings a preset that has a name and isn't packed yet into the form in which databases are stored.
void PackPreset(ZXmlItem& preset);
// Packs every preset, and leaves the folder "ONLINE EXCHANGE" without folders of its own. Gives the number of changes:
// 0 when there is nothing to save, and when a preset without a name stopped it.
int32_t CompactDatabase(ZXmlItem& root);
