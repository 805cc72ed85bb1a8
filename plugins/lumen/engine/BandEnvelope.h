#pragma once
#include "qelt/dsp/Biquad.h"
#include <vector>

namespace qelt
{

/** Follows the mean power of a signal (half the square of a sine's amplitude) in four bands, slowly in the low and
    quickly in the high ones, and gives their sum. All bands come equally late, by about 16 ms. */
template <typename T>
class BandEnvelopeFollower
{
public:
    /** Allocates. */
    void prepare (double sampleRate);
    void reset();

    void process (const Block<T>& input, Block<T>& power);

private:
    /** y[n] = a (x[n] + y[n-2]) - x[n-2] */
    struct AllPass
    {
        T process (T x, double a)
        {
            const auto y = a * (x + y2) - x2;
            x2 = x1;  x1 = x;
            y2 = y1;  y1 = y;
            return y;
        }

        T x1 = 0.0, x2 = 0.0, y1 = 0.0, y2 = 0.0;
    };

    /** Gives a signal's power at every moment, by two chains of all-passes that are 90 degrees apart. */
    struct HilbertPair
    {
        T getPower (T x);

        std::array<AllPass, 4> direct, delayed;
        T lastInput = 0.0;
    };

    struct Band
    {
        Biquad<T> highPass, lowPass;    // separate this band from the lower bands
        HilbertPair hilbert;
        Biquad<T> smoother;
        std::vector<T> delay;
        std::size_t delayPosition = 0;
    };

    Biquad<T> highPass;
    std::array<Band, 4> bands;          // the highest first
};

} // namespace qelt
