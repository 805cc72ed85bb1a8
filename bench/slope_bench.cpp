// The weighting program of ISO 226 on the analyser's frequencies, beside duktape running the same text.
// Links: lumen_engine duktape
#include "bench/compare.h"
#include "lumen/engine/SlopeProgram.h"

#include <duktape.h>

#include <cmath>
#include <vector>

namespace {

duk_ret_t DecibelsFromGain(duk_context* context)
{
    // A function called by duktape leaves its result on top of the stack and returns how many
    // there are. An argument that is no number raises an error in the script.
    duk_push_number(context, 20.0 * std::log10(duk_require_number(context, 0)));
    return 1;
}

// A cubic through two points with given slopes. The arguments are x, y and slope of the first
// point, the same of the second, and the place asked for. From (0, 0) to (2, 4) with slopes 0,
// place 1 gives t = 1, cubic = -4 and (-4 + 12) / 4 = 2. The two x must differ, as width is a
// divisor.
duk_ret_t Interpolate(duk_context* context)
{
    const auto number = [context](int i) { return duk_require_number(context, i); };
    const double t = number(6) - number(0);
    const double width = number(3) - number(0);
    const double rise = number(4) - number(1);
    const double cubic = number(2) + number(5) - 2.0 * rise / width;
    duk_push_number(context,
        number(1)
            + t * (number(2) + t / (width * width) * (cubic * t - (2.0 * number(2) + number(5)) * width + 3.0 * rise)));
    return 1;
}

// Heap and compilation are made anew for each call and so are part of the time.
std::vector<double> EvaluateWithDuktape(const std::vector<double>& frequencies, const char* program)
{
    auto* context = duk_create_heap_default();
    // The number is that of the arguments; the null entry ends the list.
    const duk_function_list_entry functions[]
        = {{"lin2db", DecibelsFromGain, 1}, {"interpolate", Interpolate, 7}, {nullptr, nullptr, 0}};
    duk_push_object(context);
    duk_put_function_list(context, -1, functions);
    duk_put_global_string(context, "Lumen");
    // Running the text once defines main, which then stays on the stack for the whole loop.
    duk_eval_string_noresult(context, program);
    duk_get_global_string(context, "main");

    std::vector<double> results;
    for (const double frequency : frequencies) {
        // duk_call replaces the function and its argument by the result, so it gets a copy of
        // main.
        duk_dup_top(context);
        duk_push_number(context, frequency);
        duk_call(context, 1);
        results.push_back(duk_get_number(context, -1));
        duk_pop(context);
    }
    duk_destroy_heap(context);
    return results;
}

// Equal results give equal sums, apart from rounding.
size_t Summarise(const std::vector<double>& results)
{
    // Absolute values, so that errors of opposite sign can't cancel out: -2.5 and 1.25 give 3750.
    double sum = 0.0;
    for (const double result : results)
        sum += std::abs(result);
    return size_t(std::lround(sum * 1000.0));
}

} // namespace

int main()
{
    std::vector<double> frequencies;
    // Evenly spaced by ratio from 4 to 28800, each about 0.9 % above the last; dividing by 999
    // puts the thousandth on the end.
    for (int i = 0; i < 1000; ++i)
        frequencies.push_back(4.0 * std::pow(28800.0 / 4.0, i / 999.0));
    const auto program = qelt::SlopeCalculator::getBuiltInProgram(24);

    CompareSpeed(
        "ISO 226 at 1000 frequencies", "duktape",
        [&] {
            std::vector<double> results;
            juce::String error;
            qelt::SlopeCalculator::evaluate(frequencies, results, 1000.0, 0.0, program, error);
            return Summarise(results);
        },
        [&] { return Summarise(EvaluateWithDuktape(frequencies, program.toRawUTF8())); });
}
