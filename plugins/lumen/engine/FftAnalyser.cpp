#include "lumen/engine/FftAnalyser.h"

namespace qelt
{

/** Stands between the samples of two sounds. */
static constexpr double endMark = std::numeric_limits<double>::infinity();

FftAnalyser::FftAnalyser()
{
    analysis.prepare (settings);
    worker = std::thread ([this] { run(); });
}

FftAnalyser::~FftAnalyser()
{
    finished = true;
    wake();
    worker.join();
}

double FftAnalyser::getBinWidth() const
{
    const auto wanted = getWantedSettings();
    return wanted.sampleRate / chooseFftSize (wanted.sampleRate, wanted.resolutionHz);
}

void FftAnalyser::prepare (double newSampleRate)
{
    const juce::ScopedLock scopedLock (analysisLock);
    sampleRate = newSampleRate;
    settings = getWantedSettings();
    analysis.prepare (settings);
    fifo.reset();
    forgetSound();
}

void FftAnalyser::forgetSound()
{
    analysis.reset();
    const juce::ScopedLock scopedSpectrumLock (spectrumLock);
    newest = nullptr;
}

//==============================================================================
void FftAnalyser::wake()
{
    // Unlike an event, it takes no lock.
    ++wakeCount;
    wakeCount.notify_one();
}

void FftAnalyser::endSound()
{
    Block<double> block;
    block.count = 1;
    *block.begin() = endMark;
    push (block);
    wake();
}

void FftAnalyser::run()
{
    juce::Thread::setCurrentThreadName ("FasterFFTAnalyzer");

    for (;;)
    {
        const int seen = wakeCount;

        if (finished)
            return;

        catchUp();
        wakeCount.wait (seen);
    }
}

void FftAnalyser::catchUp()
{
    const juce::ScopedNoDenormals noDenormals;

    while (analyseSome())
    {
    }
}

/** Says whether there was anything. */
bool FftAnalyser::analyseSome()
{
    // Little enough that prepare() needn't wait for long.
    static constexpr int mostSamples = 4096;
    const juce::ScopedLock scopedLock (analysisLock);

    // The samples first: those that were pushed after a change of the settings then never meet the old ones.
    const auto read = fifo.read (juce::jmin (fifo.getNumReady(), mostSamples));

    if (const auto wanted = getWantedSettings(); wanted != settings)
    {
        settings = wanted;
        analysis.prepare (settings);
    }

    read.forEach ([this] (int index)
    {
        if (const auto x = samples[size_t (index)]; x[0] == endMark)
            forgetSound();
        else if (analysis.push (x) && spectrumWanted.exchange (false))
            publish();
    });

    return read.blockSize1 > 0;
}

void FftAnalyser::publish()
{
    // Somebody may still be looking at the one before the last.
    if (spare == nullptr || spare->getReferenceCount() > 1)
        spare = new Spectrum;

    analysis.makeSpectrum (*spare);
    spare->serial = ++serial;
    const juce::ScopedLock scopedLock (spectrumLock);
    std::swap (newest, spare);
}

Spectrum::Ptr FftAnalyser::getSpectrum()
{
    // Under the lock, or the spectrum that this call returns could use up its wish for the next one.
    const juce::ScopedLock scopedLock (spectrumLock);
    spectrumWanted = true;
    return newest;
}

} // namespace qelt
