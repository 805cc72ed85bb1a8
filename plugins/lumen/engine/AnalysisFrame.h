#pragma once
#include "lumen/engine/Spectrum.h"
#include "qelt/dsp/RealFft.h"

namespace qelt
{

enum class Window { none, hann, blackmanHarris4, blackmanHarris7 };

/** The bins are this far apart at most, if the transform has the size that chooseFftSize gives. */
int chooseFftSize (double sampleRate, double resolutionHz);

/** Turns a run of samples into the bins of its spectrum, through a window. */
class AnalysisFrame
{
public:
    /** Sizes as chooseFftSize gives them, or half of that. */
    void prepare (int size, Window);

    int getSize() const                     { return int (window.size()); }

    void transform (const S_Sample* samples);

    /** Of the last transform, from 0 to half the size. */
    Spectrum::Bin getBin (int index) const;

private:
    FftHandle fft;
    std::vector<double> window;
    FftArray<S_Sample> input, scratch, output;
};

} // namespace qelt
