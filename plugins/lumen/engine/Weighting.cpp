/*
 * Computes how many decibels a weighting adds at a frequency. Weighting::fromParameter turns the
 * number of a parameter into a kind with its slope, and getDecibels picks the function for that
 * kind. The functions work with gains or directly in decibels, and most of the standard curves are
 * set to 0 dB at 1 kHz by a reference. Filters, references and the table of knots are built on the
 * first call and kept as static constants. Frequencies have to be above 0, since their logarithm
 * is taken.
 */
#include "lumen/engine/Weighting.h"
#include "qelt/dsp/AnalogFilter.h"
#include "qelt/dsp/Decibels.h"
#include "qelt/dsp/Hermite.h"
#include <algorithm>
#include <array>
#include <numbers>

namespace qelt
{

using std::numbers::ln2;

namespace
{

constexpr double square (double x)      { return x * x; }

// Negative below the second frequency: 500 Hz lies -1 octave from 1000 Hz.
double getOctaves (double f, double from)       { return (std::log (f) - std::log (from)) / ln2; }

// The section expects an angular frequency, hence the factor 2 pi. The result is a gain, not
// decibels.
double getMagnitude (const AnalogBiquad& section, double f)
{
    return std::abs (section.getResponse (2.0 * std::numbers::pi * f));
}

//================================================================================================== measuring standards

// IEC 61672-1 and IEC 537, as gains. All but D are to be normalised to 1 kHz.
double getAGain (double f)
{
    const auto f2 = f * f;
    // The outer corner frequencies count twice and the two under the root once. Far below them the
    // gain goes with the fourth power of f, a fall of 24 dB per octave.
    return square (12194.0 * f2)
         / ((f2 + square (20.6)) * std::sqrt ((f2 + square (107.7)) * (f2 + square (737.9))) * (f2 + square (12194.0)));
}

double getBGain (double f)
{
    const auto f2 = f * f;
    // One power of f less than in the A-weighting, so the low end falls by 18 dB per octave
    // instead of 24.
    return square (12194.0) * f2 * f
         / ((f2 + square (20.6)) * std::sqrt (f2 + square (158.5)) * (f2 + square (12194.0)));
}

double getCGain (double f)
{
    const auto f2 = f * f;
    return square (12194.0) * f2 / ((f2 + square (20.6)) * (f2 + square (12194.0)));
}

double getDGain (double f)
{
    const auto f2 = f * f;
    const auto h = (square (1037918.48 - f2) + 1080768.16 * f2) / (square (9837328.0 - f2) + 11723776.0 * f2);
    // The constant divisor already brings the gain to 1 at 1 kHz, so getDecibels uses this curve
    // without normalise.
    return f / 6.8966888496476e-5 * std::sqrt (h / ((f2 + 79919.29) * (f2 + 1345600.0)));
}

/** In decibels, with 0 at 1 kHz. */
template <double (*getGain) (double)>
double normalise (double f)
{
    // The template makes one function for each curve, and so each has a reference of its own.
    static const auto reference = gainToDecibels (getGain (1000.0));
    return gainToDecibels (getGain (f)) - reference;
}

double getCWeighting (double f)     { return normalise<getCGain> (f); }

double getItu468 (double f)
{
    const auto f2 = f * f;
    // The even powers of f are gathered in h1 and the odd ones in h2, the two parts of a complex
    // denominator. At 1 kHz they are 0.866 and 0.535, which gives a gain of 0.1225 or -18.24 dB,
    // and the added 18.2 brings this to about 0.
    const auto h1 = ((-4.737338981378384e-24 * f2 + 2.043828333606125e-15) * f2 - 1.363894795463638e-7) * f2 + 1.0;
    const auto h2 = ((1.306612257412824e-19 * f2 - 2.118150887518656e-11) * f2 + 5.559488023498642e-4) * f;
    return 18.2 + gainToDecibels (1.246332637532143e-4 * f / std::sqrt (h1 * h1 + h2 * h2));
}

//=========================================================================================================== loudness

// ITU-R BS.1770
double getKWeighting (double f)
{
    static const auto highPass = AnalogBiquad::makeHighPass (0.5).movedTo (38.031366);
    static const auto shelf
        = AnalogBiquad::makeHighShelf (decibelsToGain (4.0), std::numbers::sqrt2 / 2.0).movedTo (1503.92407);
    // The gains of filters in series multiply, so one conversion to decibels is enough.
    return gainToDecibels (getMagnitude (highPass, f) * getMagnitude (shelf, f));
}

struct Iso226Point { double hertz, decibels; };

// The inverted contour of ISO 226:2023 for 80 phon.
constexpr Iso226Point iso226[]
{
    { 20, -38.99 },    { 25, -34.23 },    { 31.5, -29.65 },  { 40, -25.34 },    { 50, -21.72 },    { 63, -18.36 },
    { 80, -15.17 },    { 100, -12.48 },   { 125, -10.09 },   { 160, -7.817 },   { 200, -5.918 },   { 250, -4.309 },
    { 315, -2.895 },   { 400, -1.68 },    { 500, -0.8651 },  { 630, -0.1753 },  { 800, 0.3292 },   { 1000, -0.01381 },
    { 1250, -2.485 },  { 1600, -3.743 },  { 2000, -0.5885 }, { 2500, 2.114 },   { 3150, 2.923 },   { 4000, 1.686 },
    { 5000, -1.62 },   { 6300, -6.81 },   { 8000, -11.41 },  { 10000, -11.74 }, { 12500, -5.408 }
};

// Smooth over the logarithm of the frequency; between 10 and 20 kHz it runs into the C-weighting.
double getIso226 (double f)
{
    struct Knot { double x, y, slope; };

    static const auto knots = []
    {
        // The last point, at 12.5 kHz, gets no knot of its own. It only shapes the slope at 10
        // kHz, and its place in the array goes to the knot at 20 kHz.
        constexpr auto last = std::size (iso226) - 1;
        std::array<Knot, last + 1> made {};
        const auto getSlope = [] (const Iso226Point& a, const Iso226Point& b)
        {
            return (b.decibels - a.decibels) / (std::log (b.hertz) - std::log (a.hertz));
        };

        // The slope at a knot is that of the line between its neighbours. The first one has no
        // neighbour below, so it takes the line from 20 to 25 Hz: 4.76 dB over ln (1.25), or 21.3.
        for (std::size_t i = 0; i < last; ++i)
            made[i] = { std::log (iso226[i].hertz), iso226[i].decibels,
                        getSlope (iso226[i > 0 ? i - 1 : 0], iso226[i + 1]) };

        // The slope of the C-weighting at 20 kHz, measured over a tiny step of the logarithm. With
        // it the curves meet without a kink.
        constexpr auto step = 1.0e-6;
        const auto x = std::log (20000.0), y = getCWeighting (20000.0);
        made[last] = { x, y, (getCWeighting (std::exp (x + step)) - y) / step };
        return made;
    }();

    if (f >= 20000.0)
        return getCWeighting (f);

    const auto x = std::log (f);

    // Goes on in a straight line below 20 Hz: 10 Hz gets -38.99 - 0.693 * 21.3 = -53.8 dB.
    if (f < iso226[0].hertz)
        return knots[0].y + (x - knots[0].x) * knots[0].slope;

    // The search leaves out the first and the last knot, so that next[-1] exists and next is a
    // knot even at the ends.
    const auto* next = std::upper_bound (knots.data() + 1, knots.data() + knots.size() - 1, x,
                                         [] (double value, const Knot& k) { return value < k.x; });
    const auto& [x0, y0, slope0] = next[-1];
    return interpolateHermite (x0, y0, slope0, next->x, next->y, next->slope, x);
}

//============================================================================================== cinemas and records

double getXCurve (double f)
{
    // Rises by 3 dB per octave, by 6 above 2 kHz and by 9 above 10 kHz. Below 63 Hz the last term
    // cancels the rise, and the curve stays at -12 dB. At 4 kHz it gives 3 * (2 + 1) = 9 dB.
    return 3.0
         * (getOctaves (f, 1000.0) + std::max (0.0, getOctaves (f, 2000.0)) + std::max (0.0, getOctaves (f, 10000.0))
                  - std::min (0.0, getOctaves (f, 63.0)));
}

// ISO 2969:1987, curve N, which is straight between its points and beyond them.
double getNCurve (double f)
{
    static constexpr double hertz[] { 40, 50, 63, 80, 100, 2000, 2500, 3150, 4000, 5000, 6300, 8000, 10000, 12500 };
    static constexpr double decibels[] { -8, -6, -3, -1, 0, 0, -1, -2, -3, -5, -8, -11, -14, -18 };
    // Kept between 1 and the last index, so that a frequency outside the table uses the outermost
    // pair. Its share is then below 0 or above 1, which prolongs the line.
    const auto i = std::upper_bound (hertz + 1, std::end (hertz) - 1, f) - hertz;
    const auto share = getOctaves (f, hertz[i - 1]) / getOctaves (hertz[i], hertz[i - 1]);
    // The curve is subtracted from a rise of 3 dB per octave. At 8 kHz this gives 9 + 11 = 20 dB.
    return 3.0 * getOctaves (f, 1000.0) - (decibels[i - 1] + share * (decibels[i] - decibels[i - 1]));
}

// The RIAA recording curve: the stylus' velocity, or its integral.
double getRiaa (double f, bool integrated)
{
    static constexpr double t1 = 75.0e-6, t2 = 318.0e-6, t3 = 3180.0e-6;
    // The time constants stand for corners at about 2122, 500 and 50 Hz. The two products differ
    // in the last pair, where 1, 0 divides by s and so integrates.
    static const auto velocity = AnalogFirstOrder { t1, 1.0, t2, 1.0 } * AnalogFirstOrder { t3, 1.0, 0.0, 1.0 };
    static const auto placement = AnalogFirstOrder { t1, 1.0, t2, 1.0 } * AnalogFirstOrder { t3, 1.0, 1.0, 0.0 };
    static const auto velocityReference = getMagnitude (velocity, 1000.0),
                      placementReference = getMagnitude (placement, 1000.0);
    return integrated ? gainToDecibels (getMagnitude (placement, f) / placementReference)
                      : gainToDecibels (getMagnitude (velocity, f) / velocityReference);
}

} // namespace

Weighting Weighting::fromParameter (int fftWeighting)
{
    using enum Kind;
    // In the order of the parameter's choices, not of the enum. Moving an entry changes what a
    // stored number means.
    static constexpr Kind curves[] { xCurve, nCurve, a, b, c, d, itu468, iso226, kWeighting, placement, velocity };
    constexpr int firstCurve = 17, firstUser = firstCurve + int (std::size (curves));

    // Choice 0 is no weighting, 1 gives 1.5 dB per octave, 2 gives 2 and 16 gives 9.
    if (fftWeighting < firstCurve)
        return { slope, fftWeighting > 0 ? fftWeighting * 0.5 + 1.0 : 0.0 };

    if (fftWeighting < firstUser)
        return { curves[fftWeighting - firstCurve] };

    // The curves take up 17 to 27, so 28 becomes user1 and 37 becomes user10.
    return { Kind (int (user1) + fftWeighting - firstUser) };
}

double Weighting::getDecibels (double f) const
{
    switch (kind)
    {
        case Kind::slope:           return decibelsPerOctave * getOctaves (f, centreHz);
        case Kind::kWeighting:      return getKWeighting (f);
        case Kind::iso226:          return getIso226 (f);
        case Kind::velocity:        return getRiaa (f, false);
        case Kind::placement:       return getRiaa (f, true);
        case Kind::xCurve:          return getXCurve (f);
        case Kind::nCurve:          return getNCurve (f);
        case Kind::a:               return normalise<getAGain> (f);
        case Kind::b:               return normalise<getBGain> (f);
        case Kind::c:               return getCWeighting (f);
        case Kind::d:               return gainToDecibels (getDGain (f));
        case Kind::itu468:          return getItu468 (f);
        // The user kinds end here and stay flat.
        default:                    return 0.0;
    }
}

} // namespace qelt
