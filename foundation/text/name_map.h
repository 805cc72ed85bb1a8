#pragma once
#include "foundation/text/fold.h"
#include <map>

// Values by name, whatever the name's case and accents, in the order of the names. An insertion leaves an equal name
// and its value as they are.
struct ZNameLess {
    using is_transparent = void;
    bool operator()(std::u16string_view a, std::u16string_view b) const { return CompareNoCaseFolded(a, b) < 0; }
};
template <class Value> using ZNameMap = std::map<ZString, Value, ZNameLess>;
