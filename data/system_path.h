#pragma once
#include "foundation/string.h"

// A path as the platform functions take it. A text with a zero character names nothing: it gives the empty path, which
// every function refuses.
std::string ToSystemPath(const ZString& path);

// A path or a file name that the system gave. Names that are no valid UTF-8 come back unchanged from ToSystemPath.
ZString FromSystemPath(const std::string& path);
