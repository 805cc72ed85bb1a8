#pragma once
#include "lumen/engine/SpectrumAnalysis.h"
#include "lumen/view/PlotData.h"
#include <juce_audio_formats/juce_audio_formats.h>
#include <mutex>
#include <thread>

namespace qelt::lumen
{

/** What to offer in a file dialog: "*.wav;*.flac" and so on. */
juce::String getSoundFileWildcard();

/** A failure's message is for the user. */
juce::Result openSoundFile (const juce::File&, std::unique_ptr<juce::AudioFormatReader>& reader);

/** Collects the peak and the mean power of each bin over the first two channels of a sound. */
class FileAnalysis
{
public:
    FileAnalysis (std::unique_ptr<juce::AudioFormatReader>, Precision, Window);

    /** Analyses some thousand samples more. False once the sound is at its end. */
    bool processBlock();

    /** Of what has been analysed so far, without a name. */
    PlotData getResult() const;

private:
    /** Lanes: left and right; half their sum and half their difference. */
    struct BinTotals
    {
        S_Sample channelSum, mixSum, channelPeak, mixPeak;
    };

    void read (int numSamples);
    void addFrame (const S_Sample* samples);

    const std::unique_ptr<juce::AudioFormatReader> reader;
    juce::int64 position = 0;
    juce::AudioBuffer<float> buffer;
    std::vector<S_Sample> waiting;          // from the start of the next frame on
    AnalysisFrame frame;
    FftArray<BinTotals> totals;
    juce::int64 numFrames = 0;
};

/** Runs a FileAnalysis in the background. It never waits for its owner, who looks for news now and then. Deleting it
    gives the analysis up, within a block. */
class AnalyzerThread
{
public:
    struct News
    {
        PlotData::Ptr record;               // null if there is nothing new
        bool isFinal = false;
    };

    AnalyzerThread (std::unique_ptr<juce::AudioFormatReader>, const juce::String& recordName, Precision, Window);

    /** The record grows about ten times a second. */
    News takeNews();

private:
    std::mutex mutex;
    News news;
    std::jthread thread;
};

} // namespace qelt::lumen
