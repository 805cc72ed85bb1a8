#pragma once
#include "data/stream/memory_stream.h"
#include "presets/preset_lookup.h"
#include <algorithm>

// For tests: databases from text and as text.

// With single quotes in place of double ones.
inline std::string Xml(std::string text)
{
    std::ranges::replace(text, '\'', '"');
    return text;
}

inline ZXmlItem ParsePresets(const std::string& xml)
{
    const std::string text = Xml(xml);
    ZMemoryStream stream(text.data(), int64_t(text.size()));
    ZXmlItem tree;
    tree.LoadChecked(stream);
    return tree;
}

// "Pad=1* Bass(Sub=2)": presets with their attribute "v" and a star for a favourite, and folders with their content.
inline ZString DescribePresets(const ZXmlItem& folder)
{
    ZStringArray parts;
    for (const ZXmlItem& item : folder) {
        ZString part = item.GetAttributeText("name");
        if (IsPresetFolder(item))
            part += "(" + DescribePresets(item) + ")";
        else
            part += "=" + ExpandPreset(item).GetAttributeText("v") + (item.HasAttribute("Favourite") ? "*" : "");
        parts.push_back(part);
    }
    return Join(parts, u" ");
}
