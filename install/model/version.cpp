/*
 * Orders package versions such as "17.02b" part by part, where the first part that differs
 * decides.
 */
#include "install/model/version.h"
#include "foundation/text/number.h"
#include <algorithm>

int32_t CompareVersionPart(const ZString& a, const ZString& b)
{
    auto sign = [](int64_t difference) { return int32_t(difference > 0) - int32_t(difference < 0); };
    auto letter = [](const ZString& part) {
        // The letter follows the digits: in "9b" it is at 1, in "17b" at 2. Without a letter the
        // zero sorts first.
        const int32_t at = part.Length() > 1 && part[1] > u'9' ? 1 : 2;
        return at < part.Length() ? part[at] : u'\0';
    };
    if (int32_t result = sign(ParseInt(a.Left(2)) - ParseInt(b.Left(2))))
        return result;
    return sign(letter(a) - letter(b));
}

bool IsNewerPackageVersion(const ZString& offered, const ZString& current)
{
    ZStringArray offeredParts;
    ZStringArray currentParts;
    Split(offered, u'.', offeredParts);
    Split(current, u'.', currentParts);
    for (size_t i = 0; i < std::min(offeredParts.size(), currentParts.size()); ++i)
        if (int32_t result = CompareVersionPart(offeredParts[i], currentParts[i]))
            return result > 0;
    // Equal as far as both have parts: "17.02" isn't newer than "17".
    return false;
}
