/*
 * Defines the texts for blend modes, fill modes and gradients. Each list follows the order of its
 * enum in geometry.h, so a text's position equals the enumerator's number, and a new entry must
 * take the same place in both.
 */
#include "gui/draw/geometry.h"

static constexpr const char* blendModeNames[] = {
    "None",
    "AlphaBlend",
    "Combine",
    "Modulate",
    "Screen",
    "ModulateScreen",
    "ScreenModulate",
    "Color",
    "ColorWithSaturation",
    "ColorMulSaturation",
    "CopyS",
    "CopyV",
    "Copy",
    "Overlay",
    "Invert",
    "Add",
    "Subtract",
    "Average",
    "Min",
    "Max",
    "Lighten",
    "Darken",
    "Difference",
    "IncContrast",
    "DecContrast",
    "LightenByContrast",
    "DarkenByContrast",
};
constexpr ZKeywordTable ZBlendModeNames(blendModeNames);

static constexpr const char* fillModeNames[] = {"Stretch", "HPattern", "VPattern", "Pattern", "Disabled"};
constexpr ZKeywordTable ZFillModeNames(fillModeNames);

// These texts have spaces, unlike the enumerators: position 3 is "Vertical double inverted" for
// VerticalDoubleInverted.
static constexpr const char* gradientNames[] = {
    "Vertical",
    "Vertical inverted",
    "Vertical double",
    "Vertical double inverted",
    "Horizontal",
    "Horizontal inverted",
    "Horizontal double",
    "Horizontal double inverted",
};
constexpr ZKeywordTable ZGradientNames(gradientNames);
