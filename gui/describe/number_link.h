#pragma once
#include "gui/core/binding.h"
#include "gui/describe/value_link.h"
#include <optional>
#include <span>

// A link to a number between a minimum and a maximum. The value found at construction becomes the default. A kind with
// texts or a mapping of its own overrides Format and Parse, or ValueToNormalised and NormalisedToValue(s).
template <class T> class ZNumberLink : public ZValueLink {
public:
    // Holds every T exactly, and sums of them without overflow.
    using Number = std::conditional_t<std::integral<T>, long double, double>;

    explicit ZNumberLink(ZValueBinding<T> value = {}, T min = 0, T max = 1);

    T GetValue() const { return m_value.Get(); }
    bool SetValue(Number value);
    ZValueBinding<T>& GetBinding() { return m_value; }

    T GetMin() const { return m_min; }
    T GetMax() const { return m_max; }
    // Also derives the increments anew: 1/4000 of the range, and ten times that.
    void SetRange(T min, T max);

    // "min", "max", "default", "value" and "format". A damaged format throws.
    void ReadDescription(const ZXmlItem& item) override;
    ZString GetText() const override;
    bool SetText(const ZString& text) override;
    bool ResetToDefault() override { return SetValue(defaultValue); }
    bool IsDefault() const override;
    bool Clamp() override;

    ZString GetDisplayText() const override { return Format(GetValue()); }
    bool ParseValue(const ZString& text) override;
    ZCharacterFilter GetCharacterFilter() const override;

    bool Step(int32_t count, int32_t shift = 0) override;
    bool StepsByOne() const override { return std::integral<T> && increment == 1; }
    bool Nudge(int32_t delta) override;

    double GetNormalised() const override { return ValueToNormalised(GetValue()); }
    double GetNormalisedQuantised() const override;
    double GetReferenceNormalised() const override { return CurveFromLinear(referencePosition); }
    bool SetNormalised(double position) override { return SetValue(NormalisedToValue(position)); }
    ZString FormatNormalised(double position) const override;
    double ParseToNormalised(const ZString& text) const override;

    // 0 for an empty range.
    virtual double ValueToNormalised(Number value) const;
    virtual Number NormalisedToValue(double position) const;
    // In place, for positions within 0..1. The values of an integer link aren't rounded.
    virtual void NormalisedToValues(std::span<double> positions) const;
    virtual void NormalisedToValues(std::span<float> positions) const;

    int32_t GetStepCount() const override;

    T defaultValue;
    Number increment = 1;
    Number maxIncrement = 10;
    // From 2 on, a floating value is drawn at the nearest of that many positions.
    int32_t quantisationSteps = 0;
    // A fraction of the range; 0.5 for a value that goes both ways.
    double referencePosition = 0;
    // A ZFormat pattern by which the value is shown and parsed, or empty.
    ZString format;

protected:
    virtual ZString Format(T value) const;
    virtual std::optional<Number> Parse(const ZString& text) const;
    // Between the fraction of the range and the position.
    virtual double CurveFromLinear(double fraction) const { return fraction; }
    virtual double LinearFromCurve(double position) const { return position; }
    // The value that is stored for the number.
    virtual T Limit(Number value) const;
    virtual void UpdateIncrements();

    // For kinds that aren't linear: a notch is 1/4000 of the travel, wherever the value stands.
    bool NudgePosition(int32_t delta);

private:
    T LimitToRange(Number value) const;

    ZValueBinding<T> m_value;
    T m_min;
    T m_max;
};

extern template class ZNumberLink<int16_t>;
extern template class ZNumberLink<int32_t>;
extern template class ZNumberLink<int64_t>;
extern template class ZNumberLink<float>;
extern template class ZNumberLink<double>;

using ZInt16Parameter = ZNumberLink<int16_t>;
using ZIntegerParameter = ZNumberLink<int32_t>;
using ZInt64Parameter = ZNumberLink<int64_t>;
using ZFloatParameter = ZNumberLink<float>;
using ZDoubleParameter = ZNumberLink<double>;
