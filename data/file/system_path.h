#pragma once
#include "foundation/text/string.h"

// A path as the platform functions take it; ZString::FromFileName is the way back. A text that would reach the system
// as another one names nothing: with a zero character or half a surrogate pair it gives the empty path, which every
// function refuses.
std::string ToSystemPath(const ZString& path);
