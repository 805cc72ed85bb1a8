/*
 * Collects samples until a frame is full, then transforms the latest frame into bins with their
 * frequencies. push says when a frame is complete, and makeSpectrum has to follow before the next
 * sample, as it reads the frame that ends at writeIndex. With dual resolution it also compares
 * each short frame with the one before, so it is to be called just once for a frame.
 */
#include "lumen/engine/SpectrumAnalysis.h"

namespace qelt
{

AnalysisSettings getAnalysisSettings (double sampleRate, Precision precision, Window window)
{
    switch (precision)
    {
        case Precision::low:    return { sampleRate, 10.0, 4, window, false };
        case Precision::medium: return { sampleRate, 5.0,  4, window, false };
        case Precision::high:   return { sampleRate, 2.5,  8, window, true };
    }

    return {};
}

//==============================================================================
void SpectrumAnalysis::prepare (const AnalysisSettings& newSettings)
{
    settings = newSettings;
    const int size = chooseFftSize (settings.sampleRate, settings.resolutionHz);
    frame.prepare (size, settings.window);

    if (settings.dualResolution)
        shortFrame.prepare (size / 2, settings.window);

    reset();
}

void SpectrumAnalysis::reset()
{
    const int size = frame.getSize();
    history.assign (size_t (2 * size), 0.0);
    writeIndex = 0;
    nextFrameAt = size;
    previousShortBins.assign (size_t (size / 4), { 0.0, 0.0 });
}

bool SpectrumAnalysis::push (S_Sample x)
{
    const int size = frame.getSize();
    history[size_t (writeIndex++)] = x;
    const bool complete = writeIndex == nextFrameAt;

    if (complete)
        nextFrameAt += size / settings.overlap;

    // The newest frame moves to the front, so the next one still finds its start in the buffer.
    // With size 8 and overlap 4, frames end at 8, 10, 12, 14 and 16; there 16 becomes 8, and the
    // next end, 18, becomes 10.
    if (writeIndex == 2 * size)
    {
        std::copy (history.begin() + size, history.end(), history.begin());
        writeIndex -= size;
        nextFrameAt -= size;
    }

    return complete;
}

void SpectrumAnalysis::addBin (Spectrum& spectrum, int frequencyIndex, Spectrum::Bin bin) const
{
    spectrum.frequencies.push_back (frequencyIndex * settings.sampleRate / frame.getSize());
    spectrum.bins.push_back (bin);
}

void SpectrumAnalysis::makeSpectrum (Spectrum& spectrum)
{
    spectrum.frequencies.clear();
    spectrum.bins.clear();
    frame.transform (&history[size_t (writeIndex - frame.getSize())]);

    if (settings.dualResolution)
        mergeFrames (spectrum);
    else
        for (int i = 0; i <= frame.getSize() / 2; ++i)
            addBin (spectrum, i, frame.getBin (i));
}

/** Where a sound has just set in, the short frame has one bin that tells more than two of the long one. */
void SpectrumAnalysis::mergeFrames (Spectrum& spectrum)
{
    static constexpr double suddenRise = 10.0;

    shortFrame.transform (&history[size_t (writeIndex - shortFrame.getSize())]);
    addBin (spectrum, 0, frame.getBin (0));

    // Short bin i can stand in for the long bins 2 * i - 1 and 2 * i, so the number of bins varies
    // between spectra.
    for (int i = 1; i < shortFrame.getSize() / 2; ++i)
    {
        const auto bin = shortFrame.getBin (i);
        const auto power = bin.getPower(), before = std::exchange (previousShortBins[size_t (i)], bin).getPower();
        // After reset everything counts as silent, so the first spectrum is made of short bins,
        // apart from the one at 0 Hz.
        const bool wasSilent = before[0] == 0.0 && before[1] == 0.0;

        if (wasSilent || power[0] > suddenRise * before[0] || power[1] > suddenRise * before[1])
        {
            addBin (spectrum, 2 * i - 1, bin);
        }
        else
        {
            addBin (spectrum, 2 * i - 1, frame.getBin (2 * i - 1));
            addBin (spectrum, 2 * i, frame.getBin (2 * i));
        }
    }
}

} // namespace qelt
