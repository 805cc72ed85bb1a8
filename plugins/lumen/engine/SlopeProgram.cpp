#include "lumen/engine/SlopeProgram.h"
#include "lumen/script/Machine.h"
#include "qelt/dsp/AnalogFilter.h"
#include "qelt/dsp/Decibels.h"
#include "qelt/dsp/Hermite.h"
#include <array>
#include <lumen_slopes.h>

namespace qelt
{

using namespace script;

namespace
{

/** What S_Biquad and its methods give. */
struct Filter : Object
{
    Filter (std::pmr::memory_resource& memory, Object* methods, const AnalogBiquad& s)
        : Object (memory, Kind::host, methods), section (s) {}

    AnalogBiquad section;
};

struct SlopeMachine : Machine
{
    SlopeMachine (double centreHz, double slopeDecibelsPerOctave);

    Value makeFilter (const AnalogBiquad& section)      { return make<Filter> (memory, filterMethods, section); }

    Object* filterMethods = makeObject();
};

template <std::size_t count>
using Numbers = std::array<double, count>;

Filter* asFilter (const Value& value)
{
    return value.isObject() && value.object->kind == Object::Kind::host ? static_cast<Filter*> (value.object) : nullptr;
}

/** Adds a function of so many numbers. With any other count of arguments it gives undefined. */
template <std::size_t count, typename Function>
void addFunction (Machine& machine, Object& object, const char* name, Function)
{
    machine.addMethod (object, name, [] (Machine& m, const Value& self, std::span<const Value> arguments) -> Value
    {
        if (arguments.size() != count)
            return {};

        Numbers<count> numbers;
        std::transform (arguments.begin(), arguments.end(), numbers.begin(), [&] (const Value& a) { return m.toNumber (a); });

        if constexpr (std::is_invocable_v<Function, Numbers<count>>)
        {
            const auto result = Function() (numbers);

            if constexpr (std::is_same_v<decltype (result), const AnalogBiquad>)
                return static_cast<SlopeMachine&> (m).makeFilter (result);
            else
                return result;
        }
        else
        {
            auto* filter = asFilter (self);
            return filter != nullptr ? Function() (static_cast<SlopeMachine&> (m), filter->section, numbers[0]) : Value();
        }
    });
}

/** Adds a function that follows the lines between points: x, xs, ys. The first and the last line go on. */
template <typename Scale>
void addLines (Machine& machine, Object& object, const char* name, Scale)
{
    machine.addMethod (object, name, [] (Machine& m, const Value&, std::span<const Value> arguments) -> Value
    {
        const auto isArray = [] (const Value& v) { return v.isObject() && v.object->kind == Object::Kind::array; };

        if (arguments.size() != 3 || ! isArray (arguments[1]) || ! isArray (arguments[2]))
            return {};

        const auto x = m.toNumber (arguments[0]);
        const auto& xs = static_cast<const Array*> (arguments[1].object)->items;
        const auto& ys = static_cast<const Array*> (arguments[2].object)->items;

        if (xs.size() != ys.size() || xs.size() < 2)
            return {};

        m.spend (xs.size());
        auto k = xs.size() - 2;

        while (k > 0 && ! (x >= m.toNumber (xs[k])))
            --k;

        const Scale scale;
        const auto x0 = scale (m.toNumber (xs[k])), y0 = m.toNumber (ys[k]);
        return y0 + (scale (x) - x0) * (m.toNumber (ys[k + 1]) - y0) / (scale (m.toNumber (xs[k + 1])) - x0);
    });
}

SlopeMachine::SlopeMachine (double centreHz, double slopeDecibelsPerOctave)
{
    auto& lumen = *makeObject();
    setGlobal ("Lumen", &lumen);
    lumen.set (getName ("slope_center_freq_Hz"), centreHz);
    lumen.set (getName ("slope_dB_Oct"), slopeDecibelsPerOctave);

    addFunction<1> (*this, lumen, "db2lin", [] (Numbers<1> n) { return decibelsToGain (n[0]); });
    addFunction<1> (*this, lumen, "lin2db", [] (Numbers<1> n) { return gainToDecibels (n[0]); });
    addFunction<7> (*this, lumen, "interpolate",
                    [] (Numbers<7> n) { return interpolateHermite (n[0], n[1], n[2], n[3], n[4], n[5], n[6]); });
    addLines (*this, lumen, "pwl", [] (double x) { return x; });
    addLines (*this, lumen, "pwl_logx", [] (double x) { return std::log (x); });
    addMethod (lumen, "debug", [] (Machine&, const Value&, std::span<const Value>) { return Value(); });

    auto& filter = *filterMethods;
    setGlobal ("S_Biquad", makeFilter ({}));

    addFunction<1> (*this, filter, "lowpassFlt",    [] (Numbers<1> n) { return AnalogBiquad::makeLowPass (n[0]); });
    addFunction<1> (*this, filter, "highpassFlt",   [] (Numbers<1> n) { return AnalogBiquad::makeHighPass (n[0]); });
    addFunction<1> (*this, filter, "bandpassFlt",   [] (Numbers<1> n) { return AnalogBiquad::makeBandPass (n[0]); });
    addFunction<2> (*this, filter, "peakFlt",       [] (Numbers<2> n) { return AnalogBiquad::makePeak (n[0], n[1]); });
    addFunction<2> (*this, filter, "lowshelfFlt",   [] (Numbers<2> n) { return AnalogBiquad::makeLowShelf (n[0], n[1]); });
    addFunction<2> (*this, filter, "highshelfFlt",  [] (Numbers<2> n) { return AnalogBiquad::makeHighShelf (n[0], n[1]); });
    addFunction<8> (*this, filter, "serial", [] (Numbers<8> n)
    {
        return AnalogFirstOrder { n[0], n[1], n[2], n[3] } * AnalogFirstOrder { n[4], n[5], n[6], n[7] };
    });
    addFunction<1> (*this, filter, "applyf0", [] (SlopeMachine& m, const AnalogBiquad& section, double hertz)
    {
        return m.makeFilter (section.movedTo (hertz));
    });
    addFunction<1> (*this, filter, "getResponse", [] (SlopeMachine&, const AnalogBiquad& section, double w)
    {
        return Value (std::abs (section.getResponse (w)));
    });
    addFunction<1> (*this, filter, "applyGain", [] (SlopeMachine&, AnalogBiquad& section, double gain)
    {
        section.c0 *= gain;
        section.c1 *= gain;
        section.c2 *= gain;
        return Value();
    });
}

} // namespace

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
            throw Error ("main() function not found");

        std::transform (frequencies.begin(), frequencies.end(), results.begin(), [&] (double frequency)
        {
            const Value argument = frequency;
            const auto result = machine.call (*main, { &argument, 1 });
            const auto number = machine.toNumber (result);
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
    static const char* const programs[]
    {
        _05_CINEMA_X_js, _06_CINEMA_N_js, _07_A_WEIGHTING_js, _08_B_WEIGHTING_js, _09_C_WEIGHTING_js, _10_D_WEIGHTING_js,
        _11_ITU_R468_js, _02_ISO226_js, _01_K_WEIGHTING_js, _04_RIAA_ENCODER_INTEGRATED_js, _03_RIAA_ENCODER_js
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

    if (weighting >= 1 && weighting <= 16)
        return juce::String::fromUTF8 (_00_DB_OCT_js);

    const auto index = weighting - 17;
    return index >= 0 && index < int (std::size (programs)) ? juce::String::fromUTF8 (programs[index]) : juce::String();
}

} // namespace qelt
