#include "gui/draw/size_value.h"
#include "foundation/text/number.h"
#include "gui/draw/style_names.h"
#include <algorithm>

ZSizeValue ParseSizeValue(std::u16string_view text)
{
    using Kind = ZSizeValue::Kind;
    if (text.empty())
        return {};
    if (text[0] < '0' || text[0] > '9')
        return {Kind::StyleMetric, std::max(ZStdMetricNames.Find(text), 0)};
    return {text.find(u'%') != text.npos ? Kind::Percent : Kind::Pixels, int32_t(ParseInt(text))};
}
