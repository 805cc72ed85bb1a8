/*
 * Flattens a preset tree into one array in the order of the file, where each folder is a range
 * from begin up to but not including end. A search flags the presets and keeps running totals,
 * from which the matches of a folder follow by subtraction.
 */
#include "presets/preset_index.h"
#include "foundation/merge_sort.h"
#include "foundation/text/search.h"
#include "presets/preset_lookup.h"

// AddFolder fills m_presets while m_rootFolder is being initialized, so m_presets must stay
// declared before it. The empty search then builds the totals that Count reads.
ZPresetIndex::ZPresetIndex(ZPresetRef root, bool withRandomizer)
    : m_root(std::move(root))
    , m_rootFolder(AddFolder(*m_root, withRandomizer))
{
    Search({});
}

ZPresetIndex::Folder ZPresetIndex::AddFolder(const ZXmlItem& element, bool withRandomizer)
{
    static const ZXmlKey name = "name", info = "info", favourite = "Favourite";
    Folder folder{&element, int32_t(m_presets.size())};
    for (const ZXmlItem& item : element) {
        if (IsPreset(item))
            m_presets.push_back({&item, item.GetAttributeText(name) + u' ' + item.GetAttributeText(info),
                item.HasAttribute(favourite)});
        else if (IsPresetFolder(item) && (withRandomizer || !IsRandomizerFolder(item)))
            folder.folders.push_back(AddFolder(item, withRandomizer));
    }
    // The recursion has appended the presets of subfolders by now, so the range covers them too.
    // Sorting the folders afterwards doesn't move any index.
    folder.end = int32_t(m_presets.size());
    ZMergeSort(folder.folders, [](const Folder& a, const Folder& b) {
        return CompareNoCaseFolded(a.element->GetAttributeText(name), b.element->GetAttributeText(name));
    });
    return folder;
}

void ZPresetIndex::Search(ZString text)
{
    text.ReplaceChar(u' ', u'&');
    const ZSearchFilter filter(text);
    // Has one entry more than there are presets. Flags 1, 0, 1 give 0, 1, 1, 2, so the range from
    // 1 to 3 holds 2 - 1 = 1 match.
    m_foundBefore = {0};
    for (Preset& preset : m_presets) {
        preset.isFound = filter.Matches(preset.searchText);
        m_foundBefore.push_back(m_foundBefore.back() + preset.isFound);
    }
}

ZPresetIndex::Counts ZPresetIndex::Count(const Folder& folder) const
{
    Counts counts{m_foundBefore[size_t(folder.end)] - m_foundBefore[size_t(folder.begin)], folder.end - folder.begin};
    for (const Folder& sub : folder.folders) {
        // Holds only for folders directly below the root, so Count on the randomizer folder itself
        // still gives its presets.
        if (IsRandomizerFolder(*sub.element)) {
            const Counts hidden = Count(sub);
            counts = {counts.found - hidden.found, counts.total - hidden.total};
        }
    }
    return counts;
}

std::vector<int32_t> ZPresetIndex::List(const Folder& folder, bool withSubfolders, bool favouritesOnly) const
{
    std::vector<int32_t> indexes;
    for (int32_t i = folder.begin; i < folder.end; ++i) {
        const Preset& preset = m_presets[size_t(i)];
        if (preset.isFound && (preset.isFavourite || !favouritesOnly)
            && (withSubfolders || preset.element->GetParent() == folder.element))
            indexes.push_back(i);
    }
    return indexes;
}
