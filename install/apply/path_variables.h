#pragma once
#include "foundation/text/string.h"

// Folders by name, as the catalogue and the packages write them: "{userdata}/Presets".
class ZPathVariables {
public:
    // The name is given without braces. When a name is added twice, the first value counts.
    void Add(const ZString& name, const ZString& folder) { m_variables.push_back({"{" + name + u'}', folder, false}); }
    // The pattern may name other variables, later ones too.
    void AddPattern(const ZString& name, const ZString& pattern)
    {
        m_variables.push_back({"{" + name + u'}', pattern, true});
    }

    // Replaces every known variable, whatever its case, and "\" outside of folders by "/". Gives the number of
    // replacements, those in patterns included. Throws when the text grows beyond the length of a path.
    int32_t SubstituteVariables(ZString& text) const;

private:
    struct Variable {
        ZString name;
        ZString value;
        bool isPattern;
    };

    ZString Substitute(const ZString& text, int depth, int32_t& count) const;

    std::vector<Variable> m_variables;
};
