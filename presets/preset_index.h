#pragma once
#include "presets/preset_database.h"

// One version of a database, laid out for browsing: listing and searching walk arrays, not the tree.
class ZPresetIndex {
public:
    struct Preset {
        const ZXmlItem* element;
        // Name and information.
        ZString searchText;
        bool isFavourite;
        bool isFound = true;
    };
    struct Folder {
        const ZXmlItem* element;
        // The indexes of the presets in it and below it, in the order of the file.
        int32_t begin = 0, end = 0;
        // By name.
        std::vector<Folder> folders;
    };

    ZPresetIndex(ZPresetRef root, bool withRandomizer);

    const Folder& GetRoot() const { return m_rootFolder; }
    const std::vector<Preset>& GetPresets() const { return m_presets; }
    ZPresetRef Share(const ZXmlItem& element) const { return {m_root, &element}; }
    // The first preset has a name. Otherwise the database is one of colours or the like.
    bool HasNames() const { return !m_presets.empty() && m_presets[0].element->HasAttribute("name"); }

    // Blanks and "&" separate words that must all occur, "|" alternatives. The empty text finds all.
    void Search(ZString text);
    struct Counts {
        int32_t found, total;
    };
    // The presets in the folder and below it. The root doesn't count those of the randomizer.
    Counts Count(const Folder& folder) const;
    // The indexes of the presets that were found.
    std::vector<int32_t> List(const Folder& folder, bool withSubfolders, bool favouritesOnly) const;

private:
    Folder AddFolder(const ZXmlItem& element, bool withRandomizer);

    const ZPresetRef m_root;
    std::vector<Preset> m_presets;
    const Folder m_rootFolder;
    // For each index, and for the end.
    std::vector<int32_t> m_foundBefore;
};
