#pragma once
#include "lumen/engine/Spectrum.h"
#include "qelt/dsp/RealFft.h"

namespace qelt
{

enum class Window { none, hann, blackmanHarris4, blackmanHarris7, sinc };

/** A transform size whose bins are at most resolutionHz apart. */
int chooseFftSize (double sampleRate, double resolutionHz);

/** Turns a run of samples into the bins of its spectrum, through a window. */
class AnalysisFrame
{
public:
    /** The size is one that chooseFftSize gives, or half of one. */
    void prepare (int size, Window);

    int getSize() const                     { return int (window.size()); }

    void transform (const S_Sample* samples);

    /** A bin of the last transform. The index goes from 0 to half the size. */
    Spectrum::Bin getBin (int index) const
    {
        if (index == 0 || index == getSize() / 2)
            return { output[index == 0 ? 0 : 1], 0.0 };

        return { output[size_t (2 * index)], output[size_t (2 * index + 1)] };
    }

private:
    FftHandle fft;
    std::vector<double> window;
    FftArray<S_Sample> input, scratch, output;
};

} // namespace qelt
