/*
 * Gives number links their units and their mappings between value and position. The bound value
 * stays in one internal unit, such as a gain factor, seconds or a fraction, while Format and Parse
 * convert to and from what the user sees. Frequency links add ToHertz and FromHertz, so the same
 * text, period and editor code serves values kept in hertz and values kept as logarithms. Storing
 * and limiting remain with ZNumberLink.
 */
#include "gui/describe/unit_links.h"
#include "data/tree/xml_item.h"
#include "dsp/kernels/kernels.h"
#include "foundation/text/number.h"
#include "foundation/text/units.h"
#include <algorithm>

// What counts as 0.
constexpr double Tiny = 1e-10;
constexpr int32_t LastShape = 15;
constexpr double LowestAudibleFrequency = 20;
constexpr double HighestAudibleFrequency = 20000;

ZStepDoubleParameter::ZStepDoubleParameter(ZValueBinding<double> value, double min, double max, double step)
    : ZDoubleParameter(value, min, max)
    , m_step(step)
{
    // The base constructor has already set the range, but without this class's Limit and
    // UpdateIncrements. The second call rounds the value to the step and fits the increments to
    // it.
    SetRange(min, max);
}

void ZStepDoubleParameter::ReadDescription(const ZXmlItem& item)
{
    // Must precede the base call, which ends in SetRange and there needs the new step.
    m_step = item.GetAttributeDouble("step", m_step);
    ZDoubleParameter::ReadDescription(item);
}

double ZStepDoubleParameter::Limit(double value) const
{
    // The multiples count from 0, not from the minimum: with a step of 0.25, 0.4 becomes 0.5. The
    // range is applied last, because rounding can pass an end: with a step of 0.4 and a maximum of
    // 1, 1 rounds to 1.2 and is brought back to 1. A step of 0 or less turns the rounding off.
    return ZDoubleParameter::Limit(m_step > 0 ? std::floor(value * (1 / m_step) + 0.5) * m_step : value);
}

void ZStepDoubleParameter::UpdateIncrements()
{
    ZDoubleParameter::UpdateIncrements();
    // A smaller increment would be rounded away, and the wheel would do nothing.
    increment = std::max(increment, m_step);
    // Derived again, since the base took it from the smaller increment. A range of 0 to 1 with a
    // step of 0.1 gets 0.1 and 1.
    maxIncrement = 10 * increment;
}

ZSignalShapeParameter::ZSignalShapeParameter(ZValueBinding<double> shape)
    : ZStepDoubleParameter(shape, 0, LastShape)
{
    // Replaces the default that the base took from the bound value; the value itself isn't
    // touched.
    defaultValue = 5;
}

ZString ZSignalShapeParameter::FormatNormalised(double position) const
{
    return FormatSignalShape(position * LastShape);
}

ZString ZSignalShapeParameter::Format(double shape) const
{
    return FormatSignalShape(shape);
}

std::optional<double> ZSignalShapeParameter::Parse(const ZString& text) const
{
    // Finds a shape by its text, by formatting every hundredth from 0 to 15 until one matches. If
    // several shapes share a text, the lowest is returned. Counting in integers keeps rounding
    // errors from adding up. Other text is read as a number.
    for (int32_t hundredths = 0; hundredths <= 100 * LastShape; ++hundredths)
        if (EqualNoCase(text, FormatSignalShape(hundredths / 100.0)))
            return hundredths / 100.0;
    return ZStepDoubleParameter::Parse(text);
}

ZString ZPercentParameter::Format(double fraction) const
{
    return FormatPercent(fraction);
}

std::optional<double> ZPercentParameter::Parse(const ZString& text) const
{
    // Typed percents become a fraction: 50 gives 0.5.
    return ParseDouble(text) * 0.01;
}

ZString ZPhaseParameter::Format(double fraction) const
{
    return FormatPhase(fraction);
}

std::optional<double> ZPhaseParameter::Parse(const ZString& text) const
{
    // Degrees become a part of a turn: 90 gives 0.25.
    return ParseDouble(text) / 360;
}

ZVolumeParameter::ZVolumeParameter(ZValueBinding<double> gain, double min, double max)
    : ZDoubleParameter(gain, min, max)
{
}

ZString ZVolumeParameter::Format(double gain) const
{
    return FormatGain(gain);
}

std::optional<double> ZVolumeParameter::Parse(const ZString& text) const
{
    // The text for no gain is compared first, because no finite number of decibels gives a factor
    // of 0. Otherwise 20 dB are a factor of 10, so -6 gives about 0.5.
    return EqualNoCase(text, FormatGain(0)) ? 0 : std::pow(10, ParseDouble(text) / 20);
}

ZPanoramaParameter::ZPanoramaParameter(ZValueBinding<double> position)
    : ZDoubleParameter(position, -1, 1)
{
    // The middle of -1 to 1, so the reference lies at the centre position.
    referencePosition = 0.5;
}

ZString ZPanoramaParameter::Format(double position) const
{
    return FormatPan(position);
}

std::optional<double> ZPanoramaParameter::Parse(const ZString& text) const
{
    const double position = ParseDouble(text) * 0.01;
    // The word decides the sign, whatever sign was typed: both "30 left" and "-30 left" give -0.3.
    // Without the word the number keeps its own.
    return text.ContainsNoCase(u"left") ? -std::abs(position) : position;
}

ZPitchParameter::ZPitchParameter(ZValueBinding<double> semitones, double min, double max)
    : ZDoubleParameter(semitones, min, max)
{
    referencePosition = 0.5;
    format = "{0;+.02}";
}

ZString ZPitchParameter::Format(double semitones) const
{
    // A remainder of rounding, such as 1e-12, is shown as a plain 0 and doesn't go through the
    // pattern.
    return std::abs(semitones) < Tiny ? "0" : ZDoubleParameter::Format(semitones);
}

ZTimeMsParameter::ZTimeMsParameter(ZValueBinding<double> seconds, double min, double max)
    : ZDoubleParameter(seconds, min, max)
{
}

bool ZTimeMsParameter::SetFromPeriod(double seconds)
{
    // The value is itself a time in seconds, so the period needs no conversion, unlike that of a
    // frequency link.
    return SetValue(seconds);
}

ZString ZTimeMsParameter::Format(double seconds) const
{
    return FormatMilliseconds(seconds);
}

std::optional<double> ZTimeMsParameter::Parse(const ZString& text) const
{
    // Milliseconds are typed and seconds stored: 250 gives 0.25.
    return ParseDouble(text) * 0.001;
}

double ZSquareLawValueLink::CurveFromLinear(double fraction) const
{
    // Spreads the low end of the range: a quarter of the range stands at half of the travel. The
    // test keeps a negative fraction away from the root.
    return fraction > 0 ? std::sqrt(fraction) : 0;
}

double ZFourthPowerValueLink::CurveFromLinear(double fraction) const
{
    // Stronger still: a sixteenth of the range already stands at half of the travel.
    return fraction > 0 ? std::sqrt(std::sqrt(fraction)) : 0;
}

void ZFourthPowerValueLink::NormalisedToValues(std::span<double> positions) const
{
    // The power has to come before the scaling, or it would also act on the minimum and the width
    // of the range. For 0 to 2, position 0.5 becomes 0.0625 and then 0.125.
    FourthPowerDouble(positions.data(), positions.data(), int32_t(positions.size()));
    ZDoubleParameter::NormalisedToValues(positions);
}

void ZFourthPowerValueLink::NormalisedToValues(std::span<float> positions) const
{
    FourthPower(positions.data(), positions.data(), int32_t(positions.size()));
    ZDoubleParameter::NormalisedToValues(positions);
}

ZValueEditorRequest ZFrequencyValueLink::GetEditorRequest() const
{
    // The range must overlap 20 to 20000 Hz by more than a shared end. The ends are compared in
    // hertz, since a link may keep logarithms.
    const bool isAudible = ToHertz(GetMax()) > LowestAudibleFrequency && ToHertz(GetMin()) < HighestAudibleFrequency;
    return isAudible ? ZValueEditorRequest::Note : ZValueEditorRequest::None;
}

bool ZFrequencyValueLink::SetFromPeriod(double seconds)
{
    // A period of 0.002 s gives 500 Hz. One near zero or negative has no usable frequency and
    // changes nothing.
    const std::optional<double> value = seconds > Tiny ? FromHertz(1 / seconds) : std::nullopt;
    return value && SetValue(*value);
}

ZString ZFrequencyValueLink::Format(double value) const
{
    return FormatFrequency(ToHertz(value));
}

std::optional<double> ZFrequencyValueLink::Parse(const ZString& text) const
{
    return FromHertz(ParseFrequency(text));
}

ZLinearFrequencyParameter::ZLinearFrequencyParameter(ZValueBinding<double> hertz, double min, double max)
    : ZFrequencyValueLink(hertz, min, max)
{
}

ZFrequencyParameter::ZFrequencyParameter(ZValueBinding<double> hertz, double min, double max)
    : ZFrequencyValueLink(hertz, min, max)
{
}

static double SafeLog(double hertz)
{
    // The floor keeps the logarithm finite, so a range may begin at 0 Hz.
    return std::log(hertz > Tiny ? hertz : Tiny);
}

double ZFrequencyParameter::ValueToNormalised(double hertz) const
{
    const double range = SafeLog(GetMax()) - SafeLog(GetMin());
    // Equal ratios take equal travel: in 20 to 20000 Hz, 200 Hz stands at a third. An empty range
    // gives 0 instead of dividing by zero.
    return range > 0 ? std::clamp((SafeLog(hertz) - SafeLog(GetMin())) / range, 0.0, 1.0) : 0;
}

double ZFrequencyParameter::NormalisedToValue(double position) const
{
    // The ends exactly, whatever the logarithms round to.
    if (!(position > 0 && position < 1))
        return position >= 1 ? GetMax() : GetMin();
    // Interpolates between the logarithms, the reverse of ValueToNormalised: the middle of 20 to
    // 20000 Hz is about 632 Hz.
    return std::exp(std::lerp(SafeLog(GetMin()), SafeLog(GetMax()), position));
}

ZLogFrequencyParameter::ZLogFrequencyParameter()
    : ZFrequencyValueLink(std::log10(440), std::log10(LowestAudibleFrequency), std::log10(HighestAudibleFrequency))
{
}

ZLogFrequencyParameter::ZLogFrequencyParameter(ZValueBinding<double> logarithm, double min, double max)
    : ZFrequencyValueLink(logarithm, min, max)
{
}

double ZLogFrequencyParameter::ToHertz(double logarithm) const
{
    return std::pow(10, logarithm);
}

std::optional<double> ZLogFrequencyParameter::FromHertz(double hertz) const
{
    // Zero and negative frequencies have no logarithm; the empty result makes Parse and
    // SetFromPeriod leave the value alone.
    return hertz > 0 ? std::optional(std::log10(hertz)) : std::nullopt;
}
