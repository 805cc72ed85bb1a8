#pragma once
#include "data/tree/xml_item.h"

// Finding and reading the presets of a database (see preset_tree.h for its form).

inline constexpr const char16_t* ExchangeFolderName = u"ONLINE EXCHANGE";

bool IsPreset(const ZXmlItem& item);
bool IsPresetFolder(const ZXmlItem& item);
// "Randomizer" and "Randomizer Multi" directly below the root, which users don't see.
bool IsRandomizerFolder(const ZXmlItem& item);

using ZPresetPointers = std::vector<const ZXmlItem*>;

// The order of "Previous" and "Next": a folder's own presets, then those of its folders, sorted by name.
ZPresetPointers CollectPresets(const ZXmlItem& folder, bool withRandomizer);
// Among the root's own presets. Throws when there are too few.
const ZXmlItem& FindPresetByIndex(const ZXmlItem& root, int32_t index);

// The text by which a preset is remembered: "Bass~Soft~Warm", or for one without a name "~12", its index.
ZString GetPresetReference(const ZXmlItem& preset, const ZPresetPointers& presets);
// -1 when there is none. Of presets with the same reference the one at the likely index counts, else the first.
int32_t FindPresetIndex(const ZPresetPointers& presets, const ZString& reference, int32_t likelyIndex = -1);

// The preset or folder that an element of another version of the database has become, by its names. Presets of equal
// names are told apart by their settings, and then like folders by their order. Null when the element is gone, or when
// one of its namesakes is and so it can't be told from them.
const ZXmlItem* FindAgain(const ZXmlItem& root, const ZXmlItem& element);
// Throws in place of null.
ZXmlItem& GetAgain(ZXmlItem& root, const ZXmlItem& element);
// For deleting and replacing. Also throws when the preset or folder now holds settings that it didn't hold in the
// version that the user has seen.
ZXmlItem& GetAgainToDestroy(ZXmlItem& root, const ZXmlItem& element);

// The complete preset, whether it is stored packed or not. Throws when its packed form is damaged.
ZXmlItem ExpandPreset(const ZXmlItem& preset);
// "SharedAttribute0" to "SharedAttribute99" of the source or else of its folder, up to the first that both lack. A
// packed preset is incomplete without them, so they also go with it to another folder.
void CopySharedAttributes(const ZXmlItem& source, ZXmlItem& target);
// What the owner of a preset is given: expanded, and a packed one with its shared attributes.
ZXmlItem ReadPreset(const ZXmlItem& preset);

// How many presets below the folder name each "Author: " in their information.
ZString MakeAuthorsReport(const ZXmlItem& folder);
