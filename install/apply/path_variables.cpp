#include "install/apply/path_variables.h"
#include "foundation/text/exception.h"
#include <algorithm>

// Patterns may name other patterns, but not for ever.
static constexpr int MaxVariableDepth = 32;
// Nor may they multiply beyond any path.
static constexpr int32_t MaxLength = 4096;

int32_t ZPathVariables::SubstituteVariables(ZString& text) const
{
    int32_t count = 0;
    text = Substitute(text, 0, count);
    return count;
}

ZString ZPathVariables::Substitute(const ZString& text, int depth, int32_t& count) const
{
    ZString result;
    for (int32_t at = 0; at < text.Length();) {
        const auto variable = std::ranges::find_if(m_variables, [&](const Variable& known) {
            return EqualNoCase(text.View().substr(size_t(at), size_t(known.name.Length())), known.name);
        });
        if (variable == m_variables.end() || depth == MaxVariableDepth) {
            result += text[at] == '\\' ? u'/' : text[at];
            ++at;
            continue;
        }
        at += variable->name.Length();
        result += variable->isPattern ? Substitute(variable->value, depth + 1, count) : variable->value;
        if (++count > MaxLength || result.Length() > MaxLength)
            throw ZException(
                "The path variable " + variable->name + " makes a path too long.", ZErrorCode::CorruptContent);
    }
    return result;
}
