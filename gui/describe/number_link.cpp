/*
 * Implements the number link for integers and floating values alike. Text, wheel steps and slider
 * positions are first turned into a Number, which is wider than an integer T, and then pass
 * through SetValue and the virtual Limit into the binding. Positions run from 0 to 1 and are
 * related to the range by a curve that derived kinds may replace. A new range limits the value
 * again and derives the increments anew, so SetRange comes last in construction and in reading a
 * description.
 */
#include "gui/describe/number_link.h"
#include "data/tree/xml_item.h"
#include "dsp/kernels/kernels.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include "foundation/text/scanner.h"
#include <algorithm>
#include <limits>

// One increment, as a part of the range.
constexpr double IncrementFraction = 0.00025;

// What is no number becomes 0.
static double LimitPosition(double position)
{
    return position > 0 ? std::min(position, 1.0) : 0;
}

template <class T> static typename ZNumberLink<T>::Number ParsePlain(const ZString& text)
{
    if constexpr (std::integral<T>)
        return ParseInt(text);
    else
        return ParseDouble(text);
}

// A number outside T ends at the nearest limit of T, so 70000 for an int16_t becomes 32767. A
// floating attribute that is no number counts as missing.
template <class T> static T ReadAttribute(const ZXmlItem& item, const char* name, T otherwise)
{
    using Limits = std::numeric_limits<T>;
    if constexpr (std::integral<T>)
        return T(std::clamp<int64_t>(item.GetAttributeInt64(name, otherwise), Limits::min(), Limits::max()));
    else if (const double value = item.GetAttributeDouble(name, otherwise); !std::isnan(value))
        return T(std::clamp<double>(value, Limits::lowest(), Limits::max()));
    return otherwise;
}

template <class T>
ZNumberLink<T>::ZNumberLink(ZValueBinding<T> value, T min, T max)
    : defaultValue(value.Get())
    , m_value(value)
{
    // Virtual calls made during construction reach only this class's versions. A derived class
    // that overrides Limit or UpdateIncrements has to call SetRange again in its own constructor.
    SetRange(min, max);
}

template <class T> bool ZNumberLink<T>::SetValue(Number value)
{
    return m_value.Set(Limit(value));
}

template <class T> void ZNumberLink<T>::SetRange(T min, T max)
{
    m_min = min;
    m_max = max;
    Clamp();
    UpdateIncrements();
}

template <class T> void ZNumberLink<T>::UpdateIncrements()
{
    increment = (Number(m_max) - m_min) * IncrementFraction;
    // An integer range of 0 to 10000 gives 2.5, cut to 2, and one of 0 to 100 gives 0.025, cut to
    // 0 and then raised to 1. Without that the wheel would do nothing on small or empty ranges.
    if (std::integral<T>)
        increment = std::trunc(increment);
    if (!(increment > 0))
        increment = 1;
    maxIncrement = 10 * increment;
}

template <class T> T ZNumberLink<T>::Limit(Number value) const
{
    return LimitToRange(value);
}

template <class T> T ZNumberLink<T>::LimitToRange(Number value) const
{
    // The order of the comparisons matters: a value that is no number fails the second one and
    // becomes the minimum. The minimum also wins if the range is reversed, a case that std::clamp
    // doesn't allow.
    value = std::min<Number>(value, m_max);
    return value >= m_min ? T(value) : m_min;
}

template <class T> bool ZNumberLink<T>::Clamp()
{
    // Writes only when the limited value differs, so a valid value causes no change.
    return Limit(GetValue()) != GetValue() && SetValue(GetValue());
}

template <class T> void ZNumberLink<T>::ReadDescription(const ZXmlItem& item)
{
    ZValueLink::ReadDescription(item);
    const ZString newFormat = item.GetAttributeText("format", format);
    // Throws here rather than in every painting of the control.
    if (!newFormat.IsEmpty())
        ZFormat(newFormat, GetValue()).GetText();
    // Stored only after the trial above, so a damaged pattern leaves the old one in place.
    format = newFormat;

    if (item.HasAttribute("default") || item.HasAttribute("value")) {
        defaultValue = ReadAttribute(item, "default", ReadAttribute(item, "value", defaultValue));
        // Goes past Limit on purpose, because the old range still holds here. With a range of 0 to
        // 1 and an element saying value="5" max="10", SetValue would cut the 5 to 1. SetRange
        // below applies the new limits.
        m_value.Set(ReadAttribute(item, "value", defaultValue));
    }
    SetRange(ReadAttribute(item, "min", m_min), ReadAttribute(item, "max", m_max));
}

template <class T> ZString ZNumberLink<T>::GetText() const
{
    if constexpr (std::integral<T>)
        return ZString::FromInt(GetValue());
    else
        return ZString::FromDouble(GetValue(), std::same_as<T, float> ? 8 : 10);
}

template <class T> bool ZNumberLink<T>::SetText(const ZString& text)
{
    return SetValue(ParsePlain<T>(text));
}

template <class T> bool ZNumberLink<T>::IsDefault() const
{
    // The tolerance absorbs the rounding of floating values. The subtraction is made in Number,
    // since two distant integers could overflow T.
    return std::abs(Number(GetValue()) - defaultValue) < 1e-10;
}

template <class T> ZString ZNumberLink<T>::Format(T value) const
{
    return ZFormat(format.IsEmpty() ? ZString("{0}") : format, value);
}

template <class T> auto ZNumberLink<T>::Parse(const ZString& text) const -> std::optional<Number>
{
    if (format.IsEmpty())
        return ParsePlain<T>(text);
    ZTextScanner scanner(format, text);
    std::conditional_t<std::integral<T>, int64_t, double> value = 0;
    if constexpr (std::integral<T>)
        scanner.GetInt(value);
    else
        scanner.GetDouble(value);
    // The pattern must have yielded its one field; otherwise the text counts as unreadable, not as
    // 0.
    return scanner.GetFieldCount() == 1 ? std::optional<Number>(value) : std::nullopt;
}

template <class T> bool ZNumberLink<T>::ParseValue(const ZString& text)
{
    const std::optional<Number> value = Parse(text);
    // Without a digit the text names a value, such as "silence", or it can't be read: an emptied volume isn't 0 dB.
    const bool hasDigit = std::ranges::any_of(text.View(), [](char16_t c) { return c >= u'0' && c <= u'9'; });
    return value && (hasDigit || EqualNoCase(text, Format(T(*value)))) && SetValue(*value);
}

template <class T> ZCharacterFilter ZNumberLink<T>::GetCharacterFilter() const
{
    return std::integral<T> ? ZCharacterFilter::Integer : ZCharacterFilter::Float;
}

template <class T> bool ZNumberLink<T>::Step(int32_t count, int32_t shift)
{
    // The shift doubles the increment once per unit, up to the maximum. For a range of 0 to 1 the
    // increment is 0.00025: a shift of 2 gives 0.001, and a shift of 4 would give 0.004 but is
    // held at 0.0025.
    return SetValue(GetValue() + count * std::min(std::ldexp(increment, shift), maxIncrement));
}

template <class T> bool ZNumberLink<T>::Nudge(int32_t delta)
{
    // Integers move by whole steps, because a part of a step would be cut off when the value is
    // stored.
    return SetValue(GetValue() + (std::integral<T> ? NotchesToWholeSteps(delta) : delta) * increment);
}

template <class T> bool ZNumberLink<T>::NudgePosition(int32_t delta)
{
    return SetNormalised(GetNormalised() + delta * IncrementFraction);
}

template <class T> double ZNumberLink<T>::ValueToNormalised(Number value) const
{
    // An empty range would divide by zero.
    if (m_max == m_min)
        return 0;
    return CurveFromLinear(LimitPosition(double((value - m_min) / (Number(m_max) - m_min))));
}

template <class T> auto ZNumberLink<T>::NormalisedToValue(double position) const -> Number
{
    const Number offset = (Number(m_max) - m_min) * LinearFromCurve(LimitPosition(position));
    // The offset from the minimum isn't negative in an ordered range, so adding 0.5 and truncating
    // rounds halves up even where the values are negative. For -10 to 10, position 0.26 gives 5.2,
    // then 5, and the value -5.
    return m_min + (std::integral<T> ? std::trunc(offset + 0.5) : offset);
}

template <class T> void ZNumberLink<T>::NormalisedToValues(std::span<double> positions) const
{
    // Only the straight mapping: LinearFromCurve isn't applied, so a curved kind must bend the
    // positions first, as ZFourthPowerValueLink does.
    ScaleThenOffsetDouble(
        positions.data(), positions.data(), int32_t(positions.size()), double(Number(m_max) - m_min), double(m_min));
}

template <class T> void ZNumberLink<T>::NormalisedToValues(std::span<float> positions) const
{
    ScaleThenOffset(
        positions.data(), positions.data(), int32_t(positions.size()), float(Number(m_max) - m_min), float(m_min));
}

template <class T> double ZNumberLink<T>::GetNormalisedQuantised() const
{
    if (std::integral<T> || quantisationSteps < 2)
        return GetNormalised();
    // With 3 steps the allowed positions are 0, 0.5 and 1, and 0.3 is drawn at 0.5. A single step
    // would divide by zero, hence the test above.
    return std::round(GetNormalised() * (quantisationSteps - 1)) / (quantisationSteps - 1);
}

template <class T> ZString ZNumberLink<T>::FormatNormalised(double position) const
{
    // Uses the plain range and not the virtual Limit, so a rounding that a derived kind adds there
    // doesn't show in this text.
    return Format(LimitToRange(NormalisedToValue(position)));
}

template <class T> double ZNumberLink<T>::ParseToNormalised(const ZString& text) const
{
    const std::optional<Number> value = Parse(text);
    return value ? ValueToNormalised(*value) : 0;
}

template <class T> int32_t ZNumberLink<T>::GetStepCount() const
{
    // Both ends count, so -5 to 5 has 11 steps. Floating links report 0, and a range too wide for
    // the result reports INT32_MAX.
    return std::integral<T> ? int32_t(std::clamp<Number>(Number(m_max) - m_min + 1, 1, INT32_MAX)) : 0;
}

// The header declares these as extern, so the member bodies are compiled here alone. A link to
// another number type needs a line in both places.
template class ZNumberLink<int16_t>;
template class ZNumberLink<int32_t>;
template class ZNumberLink<int64_t>;
template class ZNumberLink<float>;
template class ZNumberLink<double>;
