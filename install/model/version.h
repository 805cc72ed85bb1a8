#pragma once
#include "foundation/text/string.h"

// One part of a package version: a number of up to two digits and perhaps a letter. -1, 0 or 1: "17" is lower than
// "17b", that lower than "17c", and "9" lower than "10". What follows the third character doesn't count.
int32_t CompareVersionPart(const ZString& a, const ZString& b);

// Part by part as far as both go. For whole numbers see CompareVersion in foundation/text/units.h.
bool IsNewerPackageVersion(const ZString& offered, const ZString& current);
