#pragma once
#include "foundation/text/string.h"

// One part of a package version: a number of up to two digits and perhaps a letter. -1, 0 or 1: "17" is lower than
// "17b", that lower than "17c", and "9" lower than "10". What follows the letter doesn't count.
int32_t CompareVersionPart(const ZString& a, const ZString& b);

// Compares two versions part by part, as far as both have parts. For whole numbers see CompareVersion in
// foundation/text/units.h.
bool IsNewerPackageVersion(const ZString& offered, const ZString& current);

// Which version of the plug-ins the user wants: one entry of the version switcher.
struct ZVersionChoice {
    enum class Mode { Fixed, Latest, LatestWithBeta };

    static ZVersionChoice Fixed(const ZString& version) { return {Mode::Fixed, version}; }
    static ZVersionChoice Latest() { return {Mode::Latest, "Latest"}; }
    static ZVersionChoice LatestWithBeta() { return {Mode::LatestWithBeta, "Latest + beta"}; }

    bool IsFixed() const { return mode == Mode::Fixed; }
    bool HasBeta() const { return mode == Mode::LatestWithBeta; }

    Mode mode;
    // As the switcher shows it and the settings store it; of a fixed choice, the version.
    ZString name;
};
