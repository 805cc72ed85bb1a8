/*
 * Merges trees of presets and brings them into their stored form. MergeFolder goes down source and
 * target together: MergePresets does the presets of one level, then folders with a partner are
 * merged in the same way and the others are copied whole. Partners finds what belongs together by
 * folded names. CompactDatabase dissolves the folders inside the exchange folder first and then
 * walks the tree, handing presets that aren't packed to PackPreset.
 */
#include "presets/preset_tree.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "presets/preset_edits.h"
#include "presets/preset_lookup.h"
#include "presets/preset_names.h"
#include <unordered_map>

using Mode = ZPresetMergeOptions::Mode;

namespace {

// The items of a target folder that arriving ones are merged with.
class Partners {
public:
    // The pointers are used while new items are appended to the same target, so this relies on
    // items staying where they are.
    void Add(const ZString& name, ZXmlItem& item) { m_namesakes[FoldPresetName(name)].items.push_back(&item); }

    // Null without one. In replacing, each item is a partner once, so that namesakes don't overwrite each other.
    ZXmlItem* Take(const ZString& name, Mode mode)
    {
        // Replace hands out namesakes in the order they were added: with two in the target and
        // three arriving, the third gets null and is added as new. The other modes give the first
        // one each time.
        const auto found = m_namesakes.find(FoldPresetName(name));
        if (found == m_namesakes.end())
            return nullptr;
        auto& [items, taken] = found->second;
        return mode != Mode::Replace ? items[0] : taken < items.size() ? items[taken++] : nullptr;
    }

private:
    struct Namesakes {
        std::vector<ZXmlItem*> items;
        size_t taken = 0;
    };
    std::unordered_map<ZString, Namesakes> m_namesakes;
};

}

// --- Names ---

static ZString GetContentKey(const ZXmlItem& preset)
{
    // Sub-items aren't part of the key below, so presets that differ only in them would pass for
    // the same.
    if (preset.GetSubItemCount())
        throw ZException("Cannot merge presets without names.");
    if (!preset.GetValue().IsEmpty() && preset.GetAttributeBool("compressed"))
        return preset.GetValue().ToText();
    // The exchange index is a mark and not content: "content=1" with the index 7 and without one
    // both give "content=1;".
    ZString key;
    for (const ZXmlAttribute& attribute : preset.GetAttributes())
        if (!EqualNoCaseFolded(attribute.key.GetName(), u"ExchangeIndex"))
            key += attribute.key.GetName() + u'=' + attribute.value.ToText() + u';';
    return key;
}

static ZString GetNameKey(const ZXmlItem& preset)
{
    static const ZXmlKey key = "name";
    // A name that is there but empty still counts as a name; only a missing attribute leads to the
    // content.
    const ZVariant* name = preset.FindAttribute(key);
    return name ? name->ToText() : GetContentKey(preset);
}

static ZString NormalizePresetName(const ZString& name)
{
    ZString result;
    // Of a run of white space only the character right before a visible one stays, so a run at the
    // end goes completely. In "a", blank, tab, blank, "b" the last blank is kept. A run at the
    // start leaves one character, which TrimLeft takes.
    for (int32_t i = 0; i < name.Length(); ++i)
        if (name[i] > ' ' || (i + 1 < name.Length() && name[i + 1] > ' '))
            result += name[i];
    result.TrimLeft();
    return result;
}

void NormalizePresetNames(ZXmlItem& root)
{
    const ZXmlKey nameKey = "name";
    for (ZXmlItem& item : root.Tree())
        if (IsPreset(item))
            if (const ZVariant* name = item.FindAttribute(nameKey))
                item.SetAttribute(nameKey, NormalizePresetName(name->ToText()));
}

// --- Merging ---

static ZString GetCategory(const ZString& name)
{
    // The first one that fits counts.
    constexpr const char16_t* categories[][2] = {
        {u"drum", u"Drums"},
        {u"arp", u"Arp"},
        {u"bass", u"Bass"},
        {u"fx", u"FX"},
        {u"effect", u"FX"},
        {u"pad", u"Pad"},
        {u"lead", u"Lead"},
        {u"key", u"Keyboards"},
        {u"organ", u"Organ"},
        {u"bell", u"Bells"},
        {u"perc", u"Percussive"},
        {u"pluck", u"Pluck"},
        {u"syn", u"Synth"},
        {u"brass", u"Brass"},
        {u"gato", u"Gator"},
        {u"seq", u"Sequences"},
        {u"dron", u"Drones"},
        {u"string", u"Strings"},
    };
    // The order of the table decides: "Bassdrum" is "Drums", because "drum" stands before "bass".
    // The keywords fit inside words, too, so "HarpPads" is "Arp". A name without any keyword stays
    // as it is.
    for (const auto& [keyword, category] : categories)
        if (name.ContainsNoCase(keyword))
            return category;
    return name;
}

static void ReplacePreset(ZXmlItem& preset, const ZXmlItem& source, bool isRestoring)
{
    static const ZXmlKey compressed = "compressed";
    if (isRestoring || !source.HasAttribute(compressed)) {
        // Has to be read before the assignment, which overwrites the attributes along with
        // everything else.
        const bool keepsHeart = !isRestoring && preset.HasAttribute("Favourite");
        preset = source;
        if (keepsHeart)
            SetFavourite(preset, true);
        return;
    }
    // A packed source brings its settings in the value, so the old sub-items must go. The
    // attributes that the preset has already stay, among them its own spelling of the name.
    preset.ClearSubItems();
    preset.SetAttribute(compressed, int8_t(1));
    preset.SetValue(source.GetValue());
}

static int32_t MergePresets(ZXmlItem& target, const ZXmlItem& source, const ZPresetMergeOptions& options)
{
    // As they are now: what arrives is not compared with each other.
    Partners presets;
    // Adding needs no partners, so neither names nor content are looked at.
    if (options.mode != Mode::Add)
        for (ZXmlItem& preset : target.SubItems("preset"))
            presets.Add(GetNameKey(preset), preset);

    int32_t count = 0;
    for (const ZXmlItem& preset : source.SubItems("preset")) {
        ZXmlItem* merged = options.mode == Mode::Add ? nullptr : presets.Take(GetNameKey(preset), options.mode);
        if (!merged)
            merged = &target.AddSubItem(preset);
        else if (options.mode == Mode::Replace)
            ReplacePreset(*merged, preset, options.isRestoring);
        else
            continue;
        // Reached by added and replaced presets. One that is kept has left the loop's body before,
        // so it is neither marked nor counted.
        CopySharedAttributes(preset, *merged);
        if (options.exchangeIndex >= 0)
            merged->SetAttribute("ExchangeIndex", options.exchangeIndex);
        ++count;
    }
    return count;
}

// Marks the presets of the folder, at any depth, and gives their number.
static int32_t SetExchangeIndex(ZXmlItem& folder, const ZString& index)
{
    int32_t count = 0;
    for (ZXmlItem& preset : folder.SubItems("preset")) {
        preset.SetAttribute("ExchangeIndex", index);
        ++count;
    }
    for (ZXmlItem& subfolder : folder.SubItems("Directory"))
        count += SetExchangeIndex(subfolder, index);
    return count;
}

int32_t MergeFolder(ZXmlItem& target, ZXmlItem& source, const ZPresetMergeOptions& options)
{
    int32_t count = MergePresets(target, source, options);
    Partners folders;
    // Collected before any folder arrives. Two new folders that both become "Drums" are therefore
    // added side by side, unless the target had a "Drums" before.
    for (ZXmlItem& folder : target.SubItems("Directory"))
        folders.Add(folder.GetAttribute("Name").ToText(), folder);
    for (ZXmlItem& folder : source.SubItems("Directory")) {
        ZString name = folder.GetAttribute("Name").ToText();
        if (options.categories) {
            // Changes the source itself, so that a folder copied below carries its new name, and
            // the partner is looked up under it.
            name = GetCategory(name);
            folder.SetAttribute("Name", name);
        }
        if (ZXmlItem* partner = folders.Take(name, options.mode)) {
            count += MergeFolder(*partner, folder, options);
            continue;
        }
        // A copied folder doesn't pass through MergePresets, so its presets are counted and marked
        // here.
        ZXmlItem& added = target.AddSubItem(folder);
        count += options.exchangeIndex < 0 ? added.CountSubItems("preset")
                                           : SetExchangeIndex(added, ZString::FromInt(options.exchangeIndex));
    }
    return count;
}

// --- The stored form ---

// Gives whether there was any folder.
static bool DissolveFolders(ZXmlItem& folder)
{
    bool found = false;
    // What is appended is reached, too.
    for (ZXmlItem* item = folder.GetSubItemCount() ? &*folder.begin() : nullptr; item;) {
        // The contents move to the end of the list, where the loop meets them later. "A[a]
        // B[C[d]]" turns into "B[C[d]] a", then "a C[d]", then "a d".
        ZXmlItem* dissolved = IsPresetFolder(*item) ? item : nullptr;
        if (dissolved)
            for (ZXmlItem& sub : *dissolved)
                folder.AddSubItem(ZString()) = std::move(sub);
        // Must stand between appending and removing. Earlier, a folder at the end would have no
        // next item yet; later, the item that leads on would be gone.
        item = item->GetNext();
        if (dissolved)
            dissolved->Remove();
        found |= dissolved != nullptr;
    }
    return found;
}

void PackPreset(ZXmlItem& preset)
{
    const ZString name = preset.GetAttribute("name").ToText();
    const ZString info = preset.GetAttributeText("info");
    const bool isFavourite = preset.HasAttribute("Favourite");
    const bool hasExchangeIndex = preset.HasAttribute("ExchangeIndex");
    ZMemoryStream content;
    // The whole preset is saved, with its attributes, before Clear empties it. What is set again
    // afterwards can be read without unpacking.
    preset.SaveZbx(content, false);

    preset.Clear();
    preset.SetAttribute("name", name);
    if (!info.IsEmpty())
        preset.SetAttribute("info", info);
    preset.SetAttribute("compressed", int8_t(1));
    if (isFavourite)
        preset.SetAttribute("Favourite", int8_t(1));
    // Outside, the index only tells that there is one; its number remains in the packed content.
    if (hasExchangeIndex)
        preset.SetAttribute("ExchangeIndex", int32_t(0));
    preset.SetValueBuffer(content.GetData(), content.GetSize(), true);
}

int32_t CompactDatabase(ZXmlItem& root)
{
    ZXmlItem* exchange = root.FindSubItemWhere("Directory", "Name", ExchangeFolderName);
    // Dissolving counts as one change, however many folders there were.
    int32_t count = exchange && DissolveFolders(*exchange) ? 1 : 0;
    const auto tree = root.Tree();
    for (auto item = tree.begin(); item != tree.end();) {
        ZXmlItem& preset = *item;
        if (&preset != &root && IsPreset(preset)) {
            // A nameless preset that holds something ends the work with 0, though presets before
            // it are packed by then. An empty one is removed and not counted.
            if (!preset.HasAttribute("name")) {
                if (!preset.GetAttributes().empty() || preset.GetSubItemCount())
                    return 0;
                // The iterator has to leave the item before it is removed.
                ++item;
                preset.Remove();
                continue;
            }
            if (!preset.HasAttribute("compressed")) {
                // Packing comes before the step to the next item, so the walk finds no sub-items
                // left to enter. Presets inside a preset are packed with it and not counted.
                PackPreset(preset);
                ++count;
            }
        }
        ++item;
    }
    return count;
}
