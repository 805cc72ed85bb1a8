/*
 * Holds the user's two preferences with their defaults, and a table that ties each one to its
 * attribute name.
 */
#pragma once
#include "sorrelton/common/SharedSettings.h"

namespace corvel
{

/** The user's preferences. */
struct GlobalSettings
{
    // The order counts, as GlobalSettingsComponent::buttonClicked fills them by position.
    bool showEditValues = true, faderSnapsToMousePosition = false;

    static constexpr auto product = "Corvel";
    static constexpr std::tuple attributes {
        sorrelton::SettingsAttribute { "showEditValues", &GlobalSettings::showEditValues },
        sorrelton::SettingsAttribute { "faderSnapsToMousePosition", &GlobalSettings::faderSnapsToMousePosition },
    };
};

} // namespace corvel
