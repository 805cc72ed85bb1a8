#include "install/apply/path_variables.h"
#include "foundation/text/exception.h"

// Values may name other variables, but not for ever.
static constexpr int MaxPasses = 32;
// Nor may they multiply beyond any path.
static constexpr int32_t MaxLength = 4096;

void ZPathVariables::Add(const ZString& name, const ZString& value)
{
    m_variables.emplace_back("{" + name + u'}', value);
}

int32_t ZPathVariables::SubstituteVariables(ZString& text) const
{
    int32_t total = 0;
    for (int pass = 0; pass < MaxPasses; ++pass) {
        int32_t count = 0;
        for (const auto& [name, value] : m_variables) {
            for (int32_t at = 0; (at = text.FindNoCase(name, at)) >= 0; at += value.Length(), ++count) {
                text.Replace(at, name.Length(), value);
                if (text.Length() > MaxLength)
                    throw ZException(
                        "The path variable " + name + " makes a path too long.", ZErrorCode::CorruptContent);
            }
        }
        if (!count)
            break;
        total += count;
    }
    return total;
}
