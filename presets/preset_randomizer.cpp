/*
 * Builds one random preset: it settles on a folder, draws a first preset from it and merges
 * further ones into that. What is drawn leaves the list of candidates, so no entry is used twice.
 * All draws come from the same random state, so their number and order decide the result.
 */
#include "presets/preset_randomizer.h"
#include "foundation/random.h"
#include "presets/preset_lookup.h"
#include <algorithm>
#include <cmath>

static const ZXmlItem* FindFolder(const ZXmlItem& root, std::u16string_view name)
{
    for (const ZXmlItem& folder : root.SubItems("Directory"))
        if (EqualNoCaseFolded(folder.GetAttributeText("Name"), name))
            return &folder;
    return nullptr;
}

// Walks along the items until the drawn number is used up; a missing weight counts as 100. With
// the weights 100, 50, 50 and the number 120, the first item leaves 20 and the second uses that
// up, so the index is 1. The items must not be empty, because the caller uses the result as an
// index.
static size_t DrawByWeight(const ZPresetPointers& items, const ZXmlKey& weight, ZRandomState& random)
{
    int64_t sum = 0;
    for (const ZXmlItem* item : items)
        sum += item->GetAttributeInt(weight, 100);
    int64_t rest = sum > 0 ? random.Next() % sum : sum;
    size_t index = 0;
    while (index + 1 < items.size() && (rest -= items[index]->GetAttributeInt(weight, 100)) > 0)
        ++index;
    return index;
}

static int32_t CountMerges(const ZXmlItem& folder, bool isMulti, int32_t available)
{
    if (!folder.GetAttributeInt("Merge", 1))
        return 0;
    // For 10 available presets this gives 5 in a multi folder and 2 in another, as 10 to the power
    // of 0.4 is about 2.5.
    const int32_t usual = isMulti ? std::max(std::min(available / 2, 8), std::min(available, 3))
                                  : std::clamp(int32_t(std::pow(available, 0.4)), 1, 7);
    // Each merge uses up a candidate, so more of them than there are would draw from an empty
    // list.
    return std::min(folder.GetAttributeInt("Iterations", usual), available);
}

ZRandomSettings MakeRandomSettings(const ZXmlItem& root, const ZString& weightSuffix, ZRandomState& random)
{
    const ZXmlKey weight("Probability" + weightSuffix);
    ZRandomSettings result;

    const ZXmlItem* folder = FindFolder(root, u"Randomizer");
    const ZXmlItem* multi = !folder || random.NextBits(1) ? FindFolder(root, u"Randomizer Multi") : nullptr;
    folder = multi ? multi : folder;
    if (!folder) {
        folder = &root;
    } else if (folder->HasSubItem("Directory")) {
        ZPresetPointers folders;
        for (const ZXmlItem& sub : folder->SubItems("Directory"))
            folders.push_back(&sub);
        folder = folders[DrawByWeight(folders, weight, random)];
        result.allowsPostProcessing = folder->GetAttributeInt("AllowPostProcessing", 1) != 0;
    }

    ZPresetPointers candidates = CollectPresets(*folder, true);
    if (candidates.size() < 2)
        return result;
    const auto take = [&](size_t index) -> const ZXmlItem& {
        const ZXmlItem& preset = *candidates[index];
        candidates.erase(candidates.begin() + ptrdiff_t(index));
        return preset;
    };
    const auto drawEvenly = [&] { return random.Next() % candidates.size(); };

    // Weights count for the first preset only, and only if the first candidate has one. The merged
    // ones are drawn evenly.
    ZXmlItem& settings = result.preset.emplace(ExpandPreset(
        take(candidates[0]->HasAttribute(weight) ? DrawByWeight(candidates, weight, random) : drawEvenly())));
    for (int32_t merges = CountMerges(*folder, multi, int32_t(candidates.size())); merges > 0; --merges) {
        const ZXmlItem& preset = take(drawEvenly());
        ZXmlItem other = ExpandPreset(preset);
        settings.RandomMerge(other, true, random);
        CopySharedAttributes(preset, settings);
    }
    CopySharedAttributes(*folder, settings);
    settings.AddSubItem("ActivePreset").SetAttribute("Edit", int8_t(1));
    return result;
}
