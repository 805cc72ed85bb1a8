#pragma once
#include "gui/describe/number_link.h"

// Links to doubles with a unit or a mapping of their own.

// The value is kept at a multiple of the step; a step that isn't above 0 doesn't round.
class ZStepDoubleParameter : public ZDoubleParameter {
public:
    explicit ZStepDoubleParameter(ZValueBinding<double> value = {}, double min = 0, double max = 1, double step = 0.01);

    // Also "step".
    void ReadDescription(const ZXmlItem& item) override;

protected:
    double Limit(double value) const override;
    void UpdateIncrements() override;

private:
    double m_step;
};

// A shape of the signal generator, or a mix of two neighbours.
class ZSignalShapeParameter : public ZStepDoubleParameter {
public:
    explicit ZSignalShapeParameter(ZValueBinding<double> shape = 5);

    ZString FormatNormalised(double position) const override;

protected:
    ZString Format(double shape) const override;
    std::optional<double> Parse(const ZString& text) const override;
};

// 1 is 100%.
class ZPercentParameter : public ZDoubleParameter {
public:
    using ZDoubleParameter::ZDoubleParameter;

protected:
    ZString Format(double fraction) const override;
    std::optional<double> Parse(const ZString& text) const override;
};

// 1 is a whole cycle; shown and typed in degrees.
class ZPhaseParameter : public ZDoubleParameter {
public:
    using ZDoubleParameter::ZDoubleParameter;

protected:
    ZString Format(double fraction) const override;
    std::optional<double> Parse(const ZString& text) const override;
};

// A linear gain; shown and typed in decibels.
class ZVolumeParameter : public ZDoubleParameter {
public:
    explicit ZVolumeParameter(ZValueBinding<double> gain = 1, double min = 0, double max = 1);

protected:
    ZString Format(double gain) const override;
    std::optional<double> Parse(const ZString& text) const override;
};

// -1 is left, 1 right.
class ZPanoramaParameter : public ZDoubleParameter {
public:
    explicit ZPanoramaParameter(ZValueBinding<double> position = {});

protected:
    ZString Format(double position) const override;
    std::optional<double> Parse(const ZString& text) const override;
};

class ZPitchParameter : public ZDoubleParameter {
public:
    explicit ZPitchParameter(ZValueBinding<double> semitones = {}, double min = -12, double max = 12);

protected:
    ZString Format(double semitones) const override;
};

// Seconds; shown and typed in milliseconds.
class ZTimeMsParameter : public ZDoubleParameter {
public:
    explicit ZTimeMsParameter(ZValueBinding<double> seconds = 1, double min = 0, double max = 1);

    ZValueEditorRequest GetEditorRequest() const override { return ZValueEditorRequest::TimeSync; }
    bool SetFromPeriod(double seconds) override;

protected:
    ZString Format(double seconds) const override;
    std::optional<double> Parse(const ZString& text) const override;
};

// The value's part of the range is the square of the position: low values get more of the travel.
class ZSquareLawValueLink : public ZDoubleParameter {
public:
    using ZDoubleParameter::ZDoubleParameter;

    bool Nudge(int32_t delta) override { return NudgePosition(delta); }
    void NormalisedToValues(std::span<double> positions) const override { SquareAndScale(positions); }
    void NormalisedToValues(std::span<float> positions) const override { SquareAndScale(positions); }

protected:
    double CurveFromLinear(double fraction) const override;
    double LinearFromCurve(double position) const override { return position * position; }

private:
    template <class Value> void SquareAndScale(std::span<Value> positions) const
    {
        for (Value& position : positions)
            position *= position;
        ZDoubleParameter::NormalisedToValues(positions);
    }
};

class ZFourthPowerValueLink : public ZDoubleParameter {
public:
    using ZDoubleParameter::ZDoubleParameter;

    bool Nudge(int32_t delta) override { return NudgePosition(delta); }
    void NormalisedToValues(std::span<double> positions) const override;
    void NormalisedToValues(std::span<float> positions) const override;

protected:
    double CurveFromLinear(double fraction) const override;
    double LinearFromCurve(double position) const override { return position * position * position * position; }
};

// What the three kinds of frequencies share. All are shown and typed in Hz or kHz.
class ZFrequencyValueLink : public ZDoubleParameter {
public:
    ZCharacterFilter GetCharacterFilter() const override { return ZCharacterFilter::Any; }
    ZValueEditorRequest GetEditorRequest() const override;
    bool Nudge(int32_t delta) override { return NudgePosition(delta); }
    bool SetFromPeriod(double seconds) override;

protected:
    ZFrequencyValueLink(ZValueBinding<double> value, double min, double max)
        : ZDoubleParameter(value, min, max)
    {
    }

    ZString Format(double value) const override;
    std::optional<double> Parse(const ZString& text) const override;
    virtual double ToHertz(double value) const { return value; }
    virtual std::optional<double> FromHertz(double hertz) const { return hertz; }
};

// Hz, on a linear scale.
class ZLinearFrequencyParameter : public ZFrequencyValueLink {
public:
    explicit ZLinearFrequencyParameter(ZValueBinding<double> hertz = 1000, double min = 20, double max = 20000);
};

// Hz, on a logarithmic scale.
class ZFrequencyParameter : public ZFrequencyValueLink {
public:
    explicit ZFrequencyParameter(ZValueBinding<double> hertz = {}, double min = 20, double max = 20000);

    double ValueToNormalised(double hertz) const override;
    double NormalisedToValue(double position) const override;
    void NormalisedToValues(std::span<double> positions) const override { MapEach(positions); }
    void NormalisedToValues(std::span<float> positions) const override { MapEach(positions); }

private:
    template <class Value> void MapEach(std::span<Value> positions) const
    {
        for (Value& position : positions)
            position = Value(NormalisedToValue(position));
    }
};

// Value and range are the decimal logarithm of Hz.
class ZLogFrequencyParameter : public ZFrequencyValueLink {
public:
    // 440 Hz, from 20 Hz to 20 kHz.
    ZLogFrequencyParameter();
    ZLogFrequencyParameter(ZValueBinding<double> logarithm, double min, double max);

protected:
    double ToHertz(double logarithm) const override;
    std::optional<double> FromHertz(double hertz) const override;
};
