#include "presets/preset_edits.h"
#include "presets/preset_file.h"
#include "presets/preset_lookup.h"
#include <algorithm>

void SetFavourite(ZXmlItem& preset, bool isFavourite)
{
    if (isFavourite)
        preset.SetAttribute("Favourite", int8_t(1));
    else
        preset.RemoveAttribute("Favourite");
}

void MovePresetToFolder(ZXmlItem& preset, ZXmlItem& folder)
{
    ZXmlItem shared;
    CopySharedAttributes(preset, shared);
    preset.MoveTo(folder, folder.end());
    CopySharedAttributes(shared, preset);
}

void MovePresetToPlace(ZXmlItem& preset, ZXmlItem& other)
{
    ZXmlItem& folder = *preset.GetParent();
    const auto find = [&](const ZXmlItem& item) {
        return std::ranges::find(folder, &item, [](const ZXmlItem& each) { return &each; });
    };
    const auto from = find(preset), to = find(other);
    const bool isBefore = std::distance(folder.begin(), from) < std::distance(folder.begin(), to);
    preset.MoveTo(folder, isBefore ? std::next(to) : to);
}

static bool IsKept(const ZString& key, ZKeptAttributes kept)
{
    const auto isKey = [&](std::u16string_view name) { return EqualNoCaseFolded(key, name); };
    // These have a suffix.
    const auto startsWith
        = [&](std::u16string_view name) { return EqualNoCaseFolded(key.Left(int32_t(name.size())), name); };
    if (isKey(u"name") || isKey(u"info") || isKey(u"Favourite"))
        return true;
    return kept == ZKeptAttributes::All
        && (isKey(u"ExchangeIndex") || isKey(u"EMail") || isKey(u"PresetID") || isKey(u"AllowPostProcessing")
            || isKey(u"Merge") || isKey(u"Iterations") || startsWith(u"Probability") || startsWith(u"SharedAttribute"));
}

bool HasSettings(const ZXmlItem& preset)
{
    return preset.GetSubItemCount() || std::ranges::any_of(preset.GetAttributes(), [](const ZXmlAttribute& attribute) {
        return !IsKept(attribute.key.GetName(), ZKeptAttributes::All);
    });
}

void ReplacePresetSettings(ZXmlItem& preset, ZXmlItem settings, ZKeptAttributes kept)
{
    for (const auto& [key, value] : preset.GetAttributes())
        if (IsKept(key.GetName(), kept) && !settings.HasAttribute(key))
            settings.SetAttribute(key, value);
    preset = std::move(settings);
}

ZXmlItem LoadExportedFolder(const ZString& path)
{
    ZXmlItem folder = LoadPresetFile(path);
    RequirePresets(folder, path);
    return folder;
}

void PrependInformation(ZXmlItem& folder, const ZString& text)
{
    if (text.IsEmpty())
        return;
    for (ZXmlItem* preset : folder.CollectSubItems("preset")) {
        ZString info = text + preset->GetAttributeText("info");
        info.Trim();
        preset->SetAttribute("info", info);
    }
}

int32_t ReplaceFolderContent(ZXmlItem& folder, const ZXmlItem& source)
{
    ZXmlItem content = source;
    for (const ZXmlItem& item : folder)
        if (IsRandomizerFolder(item) && !content.FindSubItemWhere("Directory", "Name", item.GetAttribute("Name")))
            content.AddSubItem(item);
    folder.ClearSubItems();
    for (const ZXmlItem& item : content) {
        ZXmlItem& added = folder.AddSubItem(item);
        if (IsPreset(item))
            CopySharedAttributes(item, added);
    }
    return source.CountSubItems("preset");
}
