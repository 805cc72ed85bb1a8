#pragma once
#include "foundation/text/string.h"
#include <utility>

// Folders by name, as the catalogue and the packages write them: "{userdata}/Presets".
class ZPathVariables {
public:
    // The name is given without braces. When a name is added twice, the first value counts.
    void Add(const ZString& name, const ZString& value);

    // Replaces every known variable, whatever its case, and then those that the values brought in. Gives the number of
    // replacements. Throws when the text grows beyond the length of a path.
    int32_t SubstituteVariables(ZString& text) const;

private:
    std::vector<std::pair<ZString, ZString>> m_variables;
};
