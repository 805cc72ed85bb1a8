/*
 * Defines the keyword tables of the control enumerations; a word's index is the number it stands
 * for.
 */
#include "gui/core/control_types.h"

static constexpr const char* controlTypeNames[] = {"empty", "nobackground", "window", "panel", "control", "display",
    "editor", "static", "button", "captionbutton", "checkbox", "tracker", "vtracker", "rotator", "knob", "hscrollbar",
    "vscrollbar", "edit", "switcher", "value", "selector", "progressbar", "tabset", "menu", "menubar"};
// Catches a word that is missing or too many, but not two in the wrong order.
static_assert(std::size(controlTypeNames) == size_t(ZControlType::MenuBar) + 1);
constinit const ZKeywordTable ZControlTypeNames(controlTypeNames);

static constexpr const char* captionTypeNames[] = {"none", "small", "normal", "large"};
constinit const ZKeywordTable ZCaptionTypeNames(captionTypeNames);

// Left and right together is no place; its two words only keep the others at their numbers.
static constexpr const char* placementNames[] = {"center,center", "left,center", "right,center", "yyy", "center,top",
    "left,top", "right,top", "xxx", "center,bottom", "left,bottom", "right,bottom"};
// The index is the sum of the flags: "right,top" stands at 2 + 4 = 6.
constinit const ZKeywordTable ZPlacementNames(placementNames);
