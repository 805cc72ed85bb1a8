/*
 * Takes samples from the audio thread through a queue without locks and turns them into spectra on
 * a worker thread. Each chunk goes to all feeds in use, whose finished spectra gather in "coming"
 * and reach the readers in "newest" once the queue is empty. Readers keep a feed going by asking
 * for it. The analysis runs under analysisLock, while readers take only feedLock and so don't wait
 * for a transform.
 */
#include "lumen/engine/FftAnalyser.h"

namespace qelt
{

// Stand between the samples, after the end of a sound and before a playback.
static constexpr double endMark = std::numeric_limits<double>::infinity(), playbackMark = -endMark;

FftAnalyser::FftAnalyser()
{
    // Before the thread starts, so that it finds everything set up.
    prepare (sampleRate);
    worker = std::thread ([this] { run(); });
}

FftAnalyser::~FftAnalyser()
{
    // Set before the wake, or the worker could go back to sleep without seeing it.
    finished = true;
    wake();
    worker.join();
}

double FftAnalyser::getBinWidth() const
{
    return sampleRate / chooseFftSize (sampleRate, getSettings (precision, window).resolutionHz);
}

void FftAnalyser::prepare (double newSampleRate, bool enableMeter)
{
    const juce::ScopedLock scopedLock (analysisLock), scopedFeedLock (feedLock);
    sampleRate = newSampleRate;
    meterEnabled = enableMeter;
    // These point into feeds and must go first.
    feedsInUse.clear();
    feeds.clear();
    fifo.reset();
    forgetSound();
}

void FftAnalyser::forgetSound()
{
    // The meter's mean spans one second, 48000 samples at 48 kHz.
    mean.reset (meterEnabled ? juce::roundToInt (sampleRate.load()) : 1);
    const juce::ScopedLock scopedLock (feedLock);

    for (auto& feed : feeds)
    {
        feed->analysis.reset();
        feed->coming.clear();
        feed->newest.clear();
    }
}

//==============================================================================
void FftAnalyser::wake()
{
    // Unlike an event, it takes no lock.
    ++wakeCount;
    wakeCount.notify_one();
}

// A mark travels in the queue like a sample, so it takes effect exactly between the sounds around
// it.
void FftAnalyser::pushMark (double mark)
{
    Block<double> block;
    block.count = 1;
    *block.begin() = mark;
    push (block);
}

void FftAnalyser::endSound()
{
    pushMark (endMark);
    wake();
}

void FftAnalyser::startPlayback()
{
    pushMark (playbackMark);
}

void FftAnalyser::run()
{
    juce::Thread::setCurrentThreadName ("FasterFFTAnalyzer");

    for (;;)
    {
        // Read before the work: a wake during catchUp() changes the count, and the wait below then
        // returns at once.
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
    const int numSamples = read.blockSize1 + read.blockSize2;

    if (numSamples == 0)
    {
        // The queue is empty, so the readers get all spectra of the burst together.
        for (auto* feed : feedsInUse)
            publish (*feed);

        return false;
    }

    updateFeeds();

    read.forEach ([this] (int index)
    {
        const auto x = samples[size_t (index)];

        // Leaves the lambda for this sample only. Marks must not reach the mean or the analyses,
        // which an infinity would spoil.
        if (x[0] == endMark)
            return forgetSound();

        if (x[0] == playbackMark)
        {
            ++playback;
            return;
        }

        if (meterEnabled)
            mean.push (x);

        // The push comes first, so that an analysis without a request still keeps up with the
        // sound and can deliver at its next frame.
        for (auto* feed : feedsInUse)
            if (feed->analysis.push (x) && feed->samplesWanted > 0)
                addSpectrum (*feed);
    });

    // May fall below 0, for instance from 1000 to -3096; the checks allow for that.
    for (auto* feed : feedsInUse)
        if (feed->samplesWanted > 0)
            feed->samplesWanted -= numSamples;

    return true;
}

/** Keeps the feeds that somebody wants, and that of this instance: its editor may open at any time. */
void FftAnalyser::updateFeeds()
{
    const juce::ScopedLock scopedLock (feedLock);
    // The reference outlasts the erasing, which moves only the pointers to the feeds.
    const auto& own = getFeed (getSettings (precision, window));

    std::erase_if (feeds, [&] (auto& feed)
    {
        if (feed->samplesWanted <= 0)
            feed->newest.clear();

        return feed->samplesWanted <= 0 && feed.get() != &own;
    });

    feedsInUse.clear();

    for (auto& feed : feeds)
        feedsInUse.push_back (feed.get());
}

/** Call it under feedLock. */
FftAnalyser::Feed& FftAnalyser::getFeed (const AnalysisSettings& settings)
{
    const auto found = std::ranges::find (feeds, settings, &Feed::settings);
    return found != feeds.end() ? **found : *feeds.emplace_back (std::make_unique<Feed> (settings));
}

void FftAnalyser::addSpectrum (Feed& feed)
{
    // Shared by all analysers, so no two spectra have the same serial.
    static std::atomic<juce::int64> lastSerial { 0 };

    // Somebody may still be looking at the spare one.
    if (feed.spare == nullptr || feed.spare->getReferenceCount() > 1)
        feed.spare = new Spectrum;

    feed.analysis.makeSpectrum (*feed.spare);
    feed.spare->mean = mean.getMean();
    feed.spare->serial = ++lastSerial;
    feed.spare->playback = playback;
    feed.coming.push_back (std::exchange (feed.spare, nullptr));

    if (feed.coming.size() == mostSpectra)
        publish (feed);
}

void FftAnalyser::publish (Feed& feed)
{
    const juce::ScopedLock scopedLock (feedLock);
    feed.newest.insert (feed.newest.end(), feed.coming.begin(), feed.coming.end());
    feed.coming.clear();

    // Of several that drop out, the last becomes the spare one.
    for (; feed.newest.size() > mostSpectra; feed.newest.erase (feed.newest.begin()))
        feed.spare = feed.newest.front();
}

SpectrumList FftAnalyser::getSpectra (Precision wantedPrecision, Window wantedWindow)
{
    const juce::ScopedLock scopedLock (feedLock);
    auto& feed = getFeed (getSettings (wantedPrecision, wantedWindow));
    // Renews the request for another second. A new feed has nothing to return yet.
    feed.samplesWanted = juce::roundToInt (sampleRate.load());
    return feed.newest;
}

} // namespace qelt
