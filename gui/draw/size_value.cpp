#include "gui/draw/size_value.h"
#include "foundation/text/number.h"
#include "gui/draw/drawer.h"
#include <algorithm>

ZSizeValue ParseSizeValue(std::u16string_view text)
{
    using Kind = ZSizeValue::Kind;
    if (text.empty())
        return {};
    if (text[0] < '0' || text[0] > '9')
        return {Kind::StyleMetric, std::max(ZStyleMetricNames.Find(text), 0)};
    return {text.find(u'%') != text.npos ? Kind::Percent : Kind::Pixels, int32_t(ParseInt(text))};
}
