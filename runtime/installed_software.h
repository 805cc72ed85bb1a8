#pragma once
#include "foundation/text/string.h"

// The folder of an older program of the house, to remove it by its own setup program. It is found by the list of
// installed software in the registry, or else among the programs. Throws when there is none.
ZString GetSoftwareInstallationPath(const ZString& product);
