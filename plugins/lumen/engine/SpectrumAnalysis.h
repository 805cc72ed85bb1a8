#pragma once
#include "lumen/engine/AnalysisFrame.h"

namespace qelt
{

/** Arrays are sized by the sample rate, so a host's or a file's must lie between these. */
inline constexpr double lowestSampleRate = 1000.0, highestSampleRate = 1536000.0;

struct AnalysisSettings
{
    double sampleRate = 44100.0;
    double resolutionHz = 5.0;
    int overlap = 4;                        // frames that begin within one frame's length, up to 32
    Window window = Window::hann;
    bool dualResolution = false;            // follows sudden sounds with a frame of half the length

    bool operator== (const AnalysisSettings&) const = default;
};

enum class Precision { low, medium, high };

AnalysisSettings getAnalysisSettings (double sampleRate, Precision, Window);

/** Cuts a stream of sound into overlapping frames and makes spectra of them. For one thread; live sound goes through
    FftAnalyser. */
class SpectrumAnalysis
{
public:
    void prepare (const AnalysisSettings&);

    /** Begins a new frame. */
    void reset();

    /** Says whether the sample completes a frame: makeSpectrum can now be called for it. */
    bool push (S_Sample);

    /** Fills in the frequencies and the bins. */
    void makeSpectrum (Spectrum&);

private:
    void addBin (Spectrum&, int frequencyIndex, Spectrum::Bin) const;
    void mergeFrames (Spectrum&);

    AnalysisSettings settings;
    AnalysisFrame frame, shortFrame;
    std::vector<Spectrum::Bin> previousShortBins;

    // Twice as long as a frame, so that every frame is contiguous.
    std::vector<S_Sample> history;
    int writeIndex = 0, nextFrameAt = 0;
};

} // namespace qelt
