#pragma once
#include "data/tree/xml_item.h"

// Changes to a database's tree, for use inside ZPresetDatabase::Change.

void SetFavourite(ZXmlItem& preset, bool isFavourite);

// To the end of the folder, which may be its own.
void MovePresetToFolder(ZXmlItem& preset, ZXmlItem& folder);
// Into the place of another preset of its folder; all that lies between them closes up.
void MovePresetToPlace(ZXmlItem& preset, ZXmlItem& other);

// Header is name, information and the favourite mark; All also has the marks of the online exchange, what the
// randomizer reads, and shared attributes.
enum class ZKeptAttributes { Header, All };
// Whether the preset holds more than these. An owner doesn't store settings at their default.
bool HasSettings(const ZXmlItem& preset);
// The preset takes the new settings. Of its own attributes it keeps nothing but these, where the settings lack them:
// old settings would come back in place of new ones that aren't stored since they are at their default.
void ReplacePresetSettings(ZXmlItem& preset, ZXmlItem settings, ZKeptAttributes kept);

// Reads an exported folder. Throws when the file is damaged, or holds neither presets nor folders.
ZXmlItem LoadExportedFolder(const ZString& path);
// Puts the text before the information of all presets.
void PrependInformation(ZXmlItem& folder, const ZString& text);
// Gives the number of new presets. The randomizer's folders stay unless the source brings them.
int32_t ReplaceFolderContent(ZXmlItem& folder, const ZXmlItem& source);
