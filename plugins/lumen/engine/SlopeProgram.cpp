/*
 * Runs a script once to define main, then calls main for each frequency and collects the decibels.
 * Every evaluation builds its own SlopeMachine, so the script's globals last from one frequency to
 * the next but not from one evaluation to another. The machine offers plain C++ functions to
 * scripts through templates that check the arguments, convert them to numbers and wrap the result.
 * A std::exception thrown on the way ends in one place, which turns it into an error text and a
 * flat curve.
 */
#include "lumen/engine/SlopeProgram.h"
#include "lumen/script/Machine.h"
#include "qelt/dsp/AnalogFilter.h"
#include "qelt/dsp/Decibels.h"
#include "qelt/dsp/Hermite.h"
#include <algorithm>
#include <array>
#include <functional>
#include <lumen_slopes.h>

namespace qelt
{

using namespace script;

namespace
{

/** What S_Biquad and its methods give. */
struct Filter : Object
{
    static constexpr auto ownKind = Kind::host;

    Filter (std::pmr::memory_resource& memory, Object* methods, const AnalogBiquad& s)
        : Object (memory, ownKind, methods), section (s) {}

    AnalogBiquad section;
};

/** A machine with the objects Lumen and S_Biquad. */
class SlopeMachine : public Machine
{
public:
    SlopeMachine (double centreHz, double slopeDecibelsPerOctave)
    {
        addLumen (centreHz, slopeDecibelsPerOctave);
        addFilter();
    }

private:
    void addLumen (double centreHz, double slopeDecibelsPerOctave);
    void addFilter();

    // The methods that programs see are made from plain functions by the three templates. With a wrong number or kind
    // of arguments they give undefined.

    template <std::size_t count, auto function>
    static Value ofNumbers (Machine& m, const Value&, Arguments arguments)
    {
        // The array below has exactly count places, so another number of arguments must not get as
        // far as the copy.
        if (arguments.size() != count)
            return {};

        std::array<double, count> numbers;
        std::ranges::transform (arguments, numbers.begin(), [&] (const Value& argument)
        {
            return m.toNumber (argument);
        });
        // The result type of function picks the toValue: a number is passed on as it is, a section
        // becomes a new filter object.
        return toValue (m, std::apply (function, numbers));
    }

    template <auto function>
    static Value ofFilterAndNumber (Machine& m, const Value& self, Arguments arguments)
    {
        auto* filter = self.as<Filter>();

        if (filter == nullptr || arguments.size() != 1)
            return {};

        return toValue (m, std::invoke (function, filter->section, m.toNumber (arguments[0])));
    }

    template <double (*scale) (double)>
    static Value followLines (Machine&, const Value&, Arguments);

    static Value toValue (Machine&, const Value& value)     { return value; }

    static Value toValue (Machine& m, const AnalogBiquad& section)
    {
        return m.make<Filter> (m.getMemory(), static_cast<SlopeMachine&> (m).filterMethods, section);
    }

    // Made before the constructor's body runs, as addFilter needs it there. All filters share this
    // one object, so a method added to it also reaches filters that exist already.
    Object* const filterMethods = makeObject();
};

/** Takes x, xs and ys. The lines between the points are straight on the scale; the first and the last one go on. */
template <double (*scale) (double)>
Value SlopeMachine::followLines (Machine& m, const Value&, Arguments arguments)
{
    if (arguments.size() != 3 || arguments[1].as<Array>() == nullptr || arguments[2].as<Array>() == nullptr)
        return {};

    const auto x = m.toNumber (arguments[0]);
    const auto& xs = arguments[1].as<Array>()->items;
    const auto& ys = arguments[2].as<Array>()->items;

    // Two points are the least that give a line, and they keep begin + 1 from passing end - 1 in
    // the search.
    if (xs.size() != ys.size() || xs.size() < 2)
        return {};

    // By halving: a measured curve may have thousands of points.
    const auto isBelow = [&] (double value, const Value& point) { return value < m.toNumber (point); };
    // Only inner points are searched, so k stays between 0 and size - 2 and the end lines also
    // serve values outside. With xs of 0, 1, 2 and x = 5 the search stops at index 2, k is 1, and
    // ys of 0, 10, 30 give 10 + 4 * 20 = 90.
    const auto k = std::size_t (std::upper_bound (xs.begin() + 1, xs.end() - 1, x, isBelow) - xs.begin()) - 1;

    // The scale bends the x axis only. On the logarithmic one, 10 lies halfway between 1 and 100,
    // so ys of 0 and 2 give 1.
    const auto x0 = scale (m.toNumber (xs[k])), x1 = scale (m.toNumber (xs[k + 1]));
    const auto y0 = m.toNumber (ys[k]), y1 = m.toNumber (ys[k + 1]);
    return y0 + (scale (x) - x0) * (y1 - y0) / (x1 - x0);
}

double linear (double x)            { return x; }
double logarithmic (double x)       { return std::log (x); }

void SlopeMachine::addLumen (double centreHz, double slopeDecibelsPerOctave)
{
    auto& lumen = *makeObject();
    setGlobal ("Lumen", &lumen);
    lumen.set (getName ("slope_center_freq_Hz"), centreHz);
    lumen.set (getName ("slope_dB_Oct"), slopeDecibelsPerOctave);

    addMethod (lumen, "db2lin",         ofNumbers<1, decibelsToGain>);
    addMethod (lumen, "lin2db",         ofNumbers<1, gainToDecibels>);
    addMethod (lumen, "interpolate",    ofNumbers<7, interpolateHermite>);
    addMethod (lumen, "pwl",            followLines<linear>);
    addMethod (lumen, "pwl_logx",       followLines<logarithmic>);
    addMethod (lumen, "debug",          [] (Machine&, const Value&, Arguments) { return Value(); });
}

AnalogBiquad makeSerial (double n1, double n0, double d1, double d0, double m1, double m0, double e1, double e0)
{
    return AnalogFirstOrder { n1, n0, d1, d0 } * AnalogFirstOrder { m1, m0, e1, e0 };
}

// A new filter has its centre at w = 1; after applyf0 (1000) it lies at w = 2 * pi * 1000.
double getMagnitudeAtOmega (const AnalogBiquad& section, double w)
{
    return std::abs (section.getResponse (w));
}

// Changes the script's own filter, not a copy, and gives undefined back, so calls cannot be
// chained after it.
Value applyGain (AnalogBiquad& section, double gain)
{
    section.c0 *= gain;
    section.c1 *= gain;
    section.c2 *= gain;
    return {};
}

void SlopeMachine::addFilter()
{
    auto& methods = *filterMethods;
    // S_Biquad is itself a filter, so the methods added below work on it directly as well as on
    // the filters they return.
    setGlobal ("S_Biquad", toValue (*this, AnalogBiquad()));

    addMethod (methods, "lowpassFlt",   ofNumbers<1, AnalogBiquad::makeLowPass>);
    addMethod (methods, "highpassFlt",  ofNumbers<1, AnalogBiquad::makeHighPass>);
    addMethod (methods, "bandpassFlt",  ofNumbers<1, AnalogBiquad::makeBandPass>);
    addMethod (methods, "peakFlt",      ofNumbers<2, AnalogBiquad::makePeak>);
    addMethod (methods, "lowshelfFlt",  ofNumbers<2, AnalogBiquad::makeLowShelf>);
    addMethod (methods, "highshelfFlt", ofNumbers<2, AnalogBiquad::makeHighShelf>);
    addMethod (methods, "serial",       ofNumbers<8, makeSerial>);
    addMethod (methods, "applyf0",      ofFilterAndNumber<&AnalogBiquad::movedTo>);
    addMethod (methods, "getResponse",  ofFilterAndNumber<getMagnitudeAtOmega>);
    addMethod (methods, "applyGain",    ofFilterAndNumber<applyGain>);
}

} // namespace

// On failure, too, results has the size of frequencies. error is written only on failure, so after
// a success it holds what it held before.
bool SlopeCalculator::evaluate (const std::vector<double>& frequencies, std::vector<double>& results,
                                double centreHz, double slopeDecibelsPerOctave,
                                const juce::String& program, juce::String& error)
{
    results.resize (frequencies.size());

    try
    {
        SlopeMachine machine (centreHz, slopeDecibelsPerOctave);
        machine.run (program.toStdString());
        const auto* main = machine.findGlobal ("main");

        if (main == nullptr || main->isNothing())
            throw Error (0, "main() function not found");

        std::transform (frequencies.begin(), frequencies.end(), results.begin(), [&] (double frequency)
        {
            const Value argument = frequency;
            const auto result = machine.call (*main, { &argument, 1 });
            // The string '3' counts as 3 and 'x' as 0, while a NaN that the program has computed
            // is a number by kind and is passed on.
            const auto number = machine.toNumber (result);

            // What is no number at all, such as undefined, counts as 0 dB.
            return result.isNumber() || ! std::isnan (number) ? number : 0.0;
        });
        return true;
    }
    catch (const std::exception& e)
    {
        error = juce::String::fromUTF8 (e.what());
        std::fill (results.begin(), results.end(), 0.0);
        return false;
    }
}

juce::String SlopeCalculator::getBuiltInProgram (int weighting)
{
    using namespace lumen_slopes;
    // In the order of the parameter from 17 on, not of the numbers in the names: 25 is index 8,
    // _01_K_WEIGHTING_js.
    static const char* const programs[]
    {
        _05_CINEMA_X_js, _06_CINEMA_N_js, _07_A_WEIGHTING_js, _08_B_WEIGHTING_js, _09_C_WEIGHTING_js,
        _10_D_WEIGHTING_js, _11_ITU_R468_js, _02_ISO226_js, _01_K_WEIGHTING_js, _04_RIAA_ENCODER_INTEGRATED_js,
        _03_RIAA_ENCODER_js
    };

    if (weighting == 0)
        return "// Slope programs use Javascript. They expect a 'main(f)' function\n"
               "// Parameter 'f' describes an arbitrary frequency in Herz\n"
               "// 'main(f)' returns the according gain factor in decibel\n"
               "\n"
               "function main(f)\n"
               "{\n"
               "    return 0.0;\n"
               "}\n";

    // The sixteen slopes share one program; what tells them apart is the slopeDecibelsPerOctave
    // given to evaluate.
    if (weighting >= 1 && weighting <= 16)
        return juce::String::fromUTF8 (_00_DB_OCT_js);

    const auto index = weighting - 17;
    return index >= 0 && index < int (std::size (programs)) ? juce::String::fromUTF8 (programs[index]) : juce::String();
}

} // namespace qelt
