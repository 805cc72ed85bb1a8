#include "gui/draw/geometry.h"

static constexpr const char* blendModeNames[] = {
    "None", "AlphaBlend", "Combine", "Modulate", "Screen", "ModulateScreen", "ScreenModulate", "Color", "ColorWithSaturation",
    "ColorMulSaturation", "CopyS", "CopyV", "Copy", "Overlay", "Invert", "Add", "Subtract", "Average", "Min", "Max", "Lighten",
    "Darken", "Difference", "IncContrast", "DecContrast", "LightenByContrast", "DarkenByContrast",
};
constexpr ZKeywordTable ZBlendModeNames(blendModeNames);

static constexpr const char* fillModeNames[] = {"Stretch", "HPattern", "VPattern", "Pattern", "Disabled"};
constexpr ZKeywordTable ZFillModeNames(fillModeNames);

ZBlendMode FindBlendMode(std::u16string_view name)
{
    const int32_t found = ZBlendModeNames.Find(name);
    return found < 0 ? ZBlendMode::AlphaBlend : ZBlendMode(found);
}
