/*
 * Tests the elementary functions of one instruction set, which share the signature (out, x, y,
 * count). Accuracy is measured over noise against the long double functions of the C library.
 * Checksums then fix the exact bits, and single cases fix the results for zeros, infinities, NaN
 * and arguments near or beyond the limits. Checksums and limits are tested only with fused
 * multiply-add, since separate rounding changes the bits.
 */
#include "dsp/kernels/testing/functions.h"
#include "dsp/kernels/testing/variants.h"

#include <bit>
#include <cmath>
#include <numbers>

namespace {

// In units of the last place of the exact result, or of `least` when that is larger.
template <class Value>
double MeasureError(ZFunctionTable::Function<Value> function, long double (*exact)(long double), double low,
    double high, double least = 0)
{
    const auto x = MakeNoise<Value>(20000, 1, low, high);
    auto out = x;
    // x serves as both inputs, so pow is measured as x to the power x.
    function(out.data(), x.data(), x.data(), int32_t(x.size()));
    long double worst = 0;
    for (size_t i = 0; i < x.size(); ++i) {
        // The error is relative and later divided by epsilon: 1.2e-7 on a float result of 1 counts
        // as 1. With least = 1 an exact sine of 1e-5 is divided by 1 instead, so errors near its
        // zeros count absolutely.
        const long double error = std::abs(out[i] - exact(x[i])) / std::max<long double>(std::abs(exact(x[i])), least);
        // std::max would drop a NaN, as comparisons with it are false. As Infinity it lasts to the
        // end and fails the limit.
        worst = std::isnan(error) ? Infinity : std::max(worst, error);
    }
    return double(worst / std::numeric_limits<Value>::epsilon());
}

// In a vector whose other lanes hold 1 and must not be disturbed.
template <class Value> Value InLane(ZFunctionTable::Function<Value> function, double x, double y = 1)
{
    Value xs[4] = {1, Value(x), 1, 1}, ys[4] = {1, Value(y), 1, 1}, out[4], plain[4];
    // Lane 0 shares a vector with lane 1 even where a vector holds just two doubles, which makes
    // it the neighbour to compare.
    function(out, xs, ys, 4);
    xs[1] = ys[1] = 1;
    function(plain, xs, ys, 4);
    EXPECT_EQ(out[0], plain[0]);
    return out[1];
}

} // namespace

Z_VARIANT_SUITE(KernelFunctions);

TEST_P(KernelFunctions, AreGoodToTheLastPlaces)
{
    const ZFunctionTable& f = functions;
    // The range ends short of the limit, since exp gives Infinity from as early as 87.3.
    EXPECT_LT(MeasureError(f.exp, expl, -87, 87), 1.5);
    EXPECT_LT(MeasureError(f.log, logl, 0, 3), 1.5);
    EXPECT_LT(MeasureError(f.log, logl, 0, 1e38), 1.5);
    EXPECT_LT(MeasureError(f.sin, sinl, -1e4, 1e4, 1), 1);
    EXPECT_LT(MeasureError(f.cos, cosl, -1e4, 1e4, 1), 1);
    EXPECT_LT(MeasureError(f.pow, [](long double x) { return powl(x, x); }, 0, 2), 3);
    EXPECT_LT(MeasureError(f.expDouble, expl, -708, 708), 1.5);
    EXPECT_LT(MeasureError(f.logDouble, logl, 0, 3), 1.5);
    EXPECT_LT(MeasureError(f.logDouble, logl, 0, 1e-300), 1.5);
    EXPECT_LT(MeasureError(f.sinDouble, sinl, -1e6, 1e6, 1), 1);
}

// Recorded from a plain model of the formulas, one number at a time. A quicker form must give the same bits.
TEST_P(KernelFunctions, ApproximationsKeepTheirBits)
{
    if (!Fuses())
        return;
    const auto checksum = [](auto function, auto x) {
        function(x.data(), x.data(), x.data(), int32_t(x.size()));
        return GetChecksum(x);
    };
    const auto floats = [](double low, double high) { return MakeNoise<float>(4096, 1, low, high); };
    const auto doubles = [](double low, double high) { return MakeNoise<double>(4096, 1, low, high); };
    EXPECT_EQ(checksum(functions.exp, floats(-87, 87)), 0x4396E7E3);
    EXPECT_EQ(checksum(functions.log, floats(0, 9)), 0xA403F85A);
    EXPECT_EQ(checksum(functions.pow, floats(0, 9)), 0x854D72BB);
    EXPECT_EQ(checksum(functions.sin, floats(-99, 99)), 0x2DBD6A6F);
    EXPECT_EQ(checksum(functions.sin, floats(-1e7, 1e7)), 0xAF04A742);
    EXPECT_EQ(checksum(functions.cos, floats(-99, 99)), 0x43D01574);
    EXPECT_EQ(checksum(functions.cos, floats(-1e7, 1e7)), 0x91FCB837);
    EXPECT_EQ(checksum(functions.expDouble, doubles(-708, 708)), 0x553A0E9F);
    EXPECT_EQ(checksum(functions.logDouble, doubles(0, 9)), 0x88B3151B);
    EXPECT_EQ(checksum(functions.powDouble, doubles(0, 9)), 0xCE351404);
    EXPECT_EQ(checksum(functions.sinDouble, doubles(-99, 99)), 0x130F8F76);

    // Around odd multiples of pi/4 the one series takes over from the other.
    Floats borders;
    // These are 256 borders with four neighbouring floats each. Adding 1 to the bits of a positive
    // float gives the next larger float, whatever its size.
    for (int octants = 1; octants < 512; octants += 2)
        for (const int ulps : {-2, -1, 0, 1})
            borders.push_back(std::bit_cast<float>(std::bit_cast<int>(float(octants * std::numbers::pi / 4)) + ulps));
    EXPECT_EQ(checksum(functions.sin, borders), 0x77315AD2);
}

TEST_P(KernelFunctions, ApproximationsAtTheirLimits)
{
    if (!Fuses())
        return;
    const ZFunctionTable& f = functions;
    const auto check = [](const auto& cases) {
        for (const auto& c : cases) {
            const double result = InLane(c.function, c.x, c.y);
            // Bits are compared because -0.0 == 0.0 would hide a lost sign. NaN has many bit
            // patterns, so there any of them will do.
            EXPECT_TRUE(std::isnan(c.expected) ? std::isnan(result)
                                               : std::bit_cast<uint64_t>(result) == std::bit_cast<uint64_t>(c.expected))
                << "case " << &c - cases << " gives " << result;
        }
    };
    // A row without y gets 0. The limits lie inside the range of float: e^87.3 is about 8e37 and
    // would fit, yet gives Infinity. Denormals count as zero in a logarithm, so -1e-40 gives
    // -Infinity and not NaN. The results of pow are those of exp(y log x): for 0 to the power 0
    // that is 0 * -Infinity, hence NaN. Huge angles act as zero with the sign kept, so sin gives 0
    // or -0.0 and cos gives 1.
    const struct {
        ZFunctionTable::Function<float> function;
        double x, expected, y;
    } floats[] = {
        {f.exp, 0, 1},
        {f.exp, 2.0794415f, 8},
        {f.exp, -87.3, 0},
        {f.exp, 87.3, Infinity},
        {f.exp, -Infinity, 0},
        {f.exp, NaN, NaN},
        {f.log, 1, 0},
        {f.log, 20, 2.9957323f},
        {f.log, 0, -Infinity},
        {f.log, -0.0, -Infinity},
        {f.log, -1e-40, -Infinity},
        {f.log, -1, NaN},
        {f.log, Infinity, Infinity},
        {f.log, -Infinity, NaN},
        {f.log, NaN, NaN},
        {f.pow, 0, 0, 0.1},
        {f.pow, 1, 1, 1e30},
        {f.pow, 0.5, 0.00390625, 8},
        {f.pow, -1, NaN, 1},
        {f.pow, 0, NaN, 0},
        {f.sin, -0.0, -0.0},
        {f.sin, 1.5707964, 1},
        {f.sin, 3.1415927, -8.742278e-8f},
        {f.sin, 1.7e9, 0},
        {f.sin, Infinity, NaN},
        {f.sin, 0, 0},
        {f.sin, -1.5707964, -1},
        {f.sin, -1.7e9, -0.0},
        {f.sin, NaN, NaN},
        {f.cos, 0, 1},
        {f.cos, -0.0, 1},
        {f.cos, 6.2831855, 1},
        {f.cos, 1.5707964, -4.371139e-8f},
        {f.cos, 3.1415927, -1},
        {f.cos, 12.566371, 1},
        {f.cos, -3e38, 1},
        {f.cos, NaN, NaN},
    };
    check(floats);
    const struct {
        ZFunctionTable::Function<double> function;
        double x, expected, y;
    } doubles[] = {
        {f.expDouble, 0, 1},
        {f.expDouble, -708.39, 0},
        {f.expDouble, 708.39, Infinity},
        {f.expDouble, NaN, NaN},
        {f.logDouble, 1, 0},
        {f.logDouble, 1e-310, -Infinity},
        {f.logDouble, -1, NaN},
        {f.logDouble, Infinity, Infinity},
        {f.sinDouble, -0.0, -0.0},
        {f.sinDouble, 1.7e9, 0},
        {f.sinDouble, -Infinity, NaN},
    };
    check(doubles);
    // Just inside the cut at -87.3 the result must still be a normal number, neither zero nor
    // denormal.
    EXPECT_TRUE(std::isnormal(InLane(f.exp, -87.29)));
    // Fixes the very bits of this NaN, which the isnan check above leaves open.
    EXPECT_EQ(std::bit_cast<uint32_t>(InLane(f.log, -1)), 0x7FC00101u);
}
