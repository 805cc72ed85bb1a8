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
    CopySharedAttributes(preset, folder.AddSubItem(preset));
    preset.Remove();
}

void MovePresetToPlace(ZXmlItem& preset, ZXmlItem& other)
{
    ZXmlItem& folder = *preset.GetParent();
    const auto find = [&](const ZXmlItem& item) {
        return std::ranges::find(folder, &item, [](const ZXmlItem& each) { return &each; });
    };
    const auto from = find(preset), to = find(other);
    if (std::distance(folder.begin(), from) < std::distance(folder.begin(), to))
        std::rotate(from, std::next(from), std::next(to));
    else
        std::rotate(to, from, std::next(from));
}

void ReplacePresetSettings(ZXmlItem& preset, ZXmlItem settings, ZKeptAttributes kept)
{
    preset.RemoveAttribute("compressed");
    for (const auto& [key, value] : preset.GetAttributes()) {
        const bool isHeader = key == "name" || key == "info" || key == "Favourite";
        if ((isHeader || kept == ZKeptAttributes::All) && !settings.HasAttribute(key))
            settings.SetAttribute(key, value);
    }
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
