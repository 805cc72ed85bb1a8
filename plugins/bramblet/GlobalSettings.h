#pragma once

#include "sorrelton/common/SharedSettings.h"

namespace bramblet
{

/** The user's preferences. */
struct GlobalSettings
{
    double knobSensitivity = 1.0;   // 500 pixels for a full turn, times this
    int knobMode = 0;               // vertical, horizontal, both
    bool tooltipsEnabled = false;
    bool grMeterToVu = true;        // the needle shows the gain reduction with the inertia of a VU meter
    bool showKnobValues = true;

    static constexpr auto product = "Bramblet";
    static constexpr std::tuple attributes {
        sorrelton::SettingsAttribute { "setKnobSensitivity", &GlobalSettings::knobSensitivity, 0.3, 1.8 },
        sorrelton::SettingsAttribute { "setKnobMode", &GlobalSettings::knobMode },
        sorrelton::SettingsAttribute { "setTooltips", &GlobalSettings::tooltipsEnabled },
        sorrelton::SettingsAttribute { "setGRmeterToVU", &GlobalSettings::grMeterToVu },
        sorrelton::SettingsAttribute { "setKnobValues", &GlobalSettings::showKnobValues },
    };
};

} // namespace bramblet
