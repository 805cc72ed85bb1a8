#include "lumen/view/FileAnalysis.h"
#include "qelt/core/AudioBlocks.h"
#include <FLAC/stream_decoder.h>
#include <future>
#include <juce_audio_formats/juce_audio_formats.h>

namespace qelt::lumen
{

static constexpr int blockSize = 8192, overlap = 4;

struct SoundFormats : juce::AudioFormatManager
{
    SoundFormats()      { registerBasicFormats(); }
};

juce::String getSoundFileWildcard()
{
    return SoundFormats().getWildcardForAllFormats();
}

/** JUCE's reader gives silence for what a FLAC file lacks, and reports nothing. */
static bool flacHasSample (const juce::File& file, juce::int64 position)
{
    const std::unique_ptr<FLAC__StreamDecoder, decltype (&FLAC__stream_decoder_delete)>
        decoder (FLAC__stream_decoder_new(), FLAC__stream_decoder_delete);
    const auto dropFrame = [] (auto...) { return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE; };
    const auto dropError = [] (auto...) {};

    return decoder != nullptr
        && FLAC__stream_decoder_init_file (decoder.get(), file.getFullPathName().toRawUTF8(), dropFrame, nullptr,
                                           dropError, nullptr) == FLAC__STREAM_DECODER_INIT_STATUS_OK
        && FLAC__stream_decoder_seek_absolute (decoder.get(), FLAC__uint64 (position));
}

static juce::Result openSoundFile (const juce::File& file, std::unique_ptr<juce::AudioFormatReader>& result)
{
    const auto name = file.getFileName().quoted();
    std::unique_ptr<juce::AudioFormatReader> reader (SoundFormats().createReaderFor (file));

    if (reader == nullptr || reader->numChannels == 0 || reader->bitsPerSample < 8 || reader->lengthInSamples <= 0)
        return juce::Result::fail (name + " could not be read as a sound file.");

    if (! (reader->sampleRate >= lowestSampleRate && reader->sampleRate <= highestSampleRate))
        return juce::Result::fail (name + " has a sample rate that can't be analysed.");

    if (file.hasFileExtension ("flac") && ! flacHasSample (file, reader->lengthInSamples - 1))
        return juce::Result::fail (name + " is damaged: its end is missing.");

    // A recording that was cut off claims more than it holds; hours of silence would sink its mean.
    if (file.hasFileExtension ("wav;bwf;aif;aiff"))
        reader->lengthInSamples = std::min (reader->lengthInSamples,
                                            file.getSize() / (reader->numChannels * (reader->bitsPerSample / 8)));

    result = std::move (reader);
    return juce::Result::ok();
}

//==============================================================================
/** The frames of one stretch of the sound. It shares nothing with another part. */
class FileAnalysis::Part
{
public:
    /** Lanes: left and right; half their sum and half their difference. */
    struct BinTotals
    {
        BinTotals operator+ (const BinTotals& other) const
        {
            const auto max = [] (S_Sample a, S_Sample b) { return S_Sample (a.lanes > b.lanes ? a.lanes : b.lanes); };

            return { channelSum + other.channelSum, mixSum + other.mixSum,
                     max (channelPeak, other.channelPeak), max (mixPeak, other.mixPeak) };
        }

        S_Sample channelSum, mixSum, channelPeak, mixPeak;
    };

    /** The range may go on behind the sound's end, in silence. */
    Part (std::unique_ptr<juce::AudioFormatReader> sound, juce::Range<juce::int64> range, int frameSize, Window window)
        : totals (size_t (frameSize / 2 + 1), { 0.0, 0.0, 0.0, 0.0 }), reader (std::move (sound)), unread (range)
    {
        frame.prepare (frameSize, window);
    }

    double getBinWidth() const      { return reader->sampleRate / frame.getSize(); }

    /** False at the end of the range. */
    bool proceed (const std::stop_token& stop)
    {
        const juce::ScopedNoDenormals noDenormals;
        const auto start = juce::Time::getMillisecondCounter();

        while (! unread.isEmpty() && ! stop.stop_requested() && juce::Time::getMillisecondCounter() - start < 100)
        {
            readBlock();
            auto next = waiting.begin();

            for (; waiting.end() - next >= frame.getSize(); next += frame.getSize() / overlap)
                addFrame (&*next);

            waiting.erase (waiting.begin(), next);
        }

        return ! unread.isEmpty();
    }

    FftArray<BinTotals> totals;
    juce::int64 numFrames = 0;

private:
    void readBlock()
    {
        const auto length = int (std::min<juce::int64> (blockSize, unread.getLength()));
        const auto sounding = int (std::clamp<juce::int64> (reader->lengthInSamples - unread.getStart(), 0, length));
        const bool wasRead = reader->read (&buffer, 0, sounding, unread.getStart(), true, true);
        const int firstSilent = wasRead ? sounding : 0;
        buffer.clear (firstSilent, length - firstSilent);
        unread.setStart (unread.getStart() + length);
        Block<S_Sample> block;

        for (int start = 0; start < length; start += block.count)
        {
            block.count = std::min (block.capacity, length - start);
            loadBlock (block, buffer, start);
            waiting.insert (waiting.end(), block.begin(), block.end());
        }
    }

    void addFrame (const S_Sample* samples)
    {
        const auto mix = [] (S_Sample x) { return S_Sample (x[0] + x[1], x[0] - x[1]) * 0.5; };

        frame.transform (samples);
        ++numFrames;

        for (int i = 0; auto& total : totals)
        {
            const auto [real, imaginary] = frame.getBin (i++);
            const auto channels = real * real + imaginary * imaginary;
            const auto mixes = mix (real) * mix (real) + mix (imaginary) * mix (imaginary);
            total = total + BinTotals { channels, mixes, channels, mixes };
        }
    }

    const std::unique_ptr<juce::AudioFormatReader> reader;
    juce::Range<juce::int64> unread;
    juce::AudioBuffer<float> buffer { 2, blockSize };
    std::vector<S_Sample> waiting;          // from the start of the next frame on
    AnalysisFrame frame;
};

//==============================================================================
FileAnalysis::FileAnalysis (const juce::File& file, Precision precision, Window window) : name (file.getFileName())
{
    std::unique_ptr<juce::AudioFormatReader> readers[2];

    for (auto& reader : readers)
        if (status = openSoundFile (file, reader); status.failed())
            return;

    const double rate = readers[0]->sampleRate;
    const int size = chooseFftSize (rate, getAnalysisSettings (rate, precision, window).resolutionHz);
    const int hop = size / overlap;
    const auto length = readers[0]->lengthInSamples, middle = length / 2 / size * size;

    // Each half has the frames that begin in it. A hop of silence completes the frame with the last samples.
    firstHalf = std::make_unique<Part> (std::move (readers[0]), juce::Range ({}, middle + size - hop), size, window);
    secondHalf = std::make_unique<Part> (std::move (readers[1]), juce::Range (middle, length + hop), size, window);
}

FileAnalysis::~FileAnalysis() = default;

bool FileAnalysis::proceed (std::stop_token stop)
{
    auto second = std::async ([&] { return secondHalf->proceed (stop); });
    const bool firstGoesOn = firstHalf->proceed (stop);
    return second.get() || firstGoesOn;
}

PlotData FileAnalysis::getResult() const
{
    const double perFrame = 1.0 / double (std::max<juce::int64> (firstHalf->numFrames + secondHalf->numFrames, 1));
    PlotData record;
    record.name = name;

    for (size_t bin = 0; bin < firstHalf->totals.size(); ++bin)
    {
        const auto total = firstHalf->totals[bin] + secondHalf->totals[bin];
        const auto channels = total.channelSum * perFrame, mixes = total.mixSum * perFrame;
        const double means[] = { (channels[0] + channels[1]) / 2.0, channels[0], channels[1], mixes[0], mixes[1] };
        const double peaks[] = { std::max (total.channelPeak[0], total.channelPeak[1]),
                                 total.channelPeak[0], total.channelPeak[1], total.mixPeak[0], total.mixPeak[1] };

        record.frequencies.push_back (double (bin) * firstHalf->getBinWidth());

        for (size_t decode = 0; decode < numDecodes; ++decode)
        {
            record.means[decode].push_back (means[decode]);
            record.peaks[decode].push_back (peaks[decode]);
        }
    }

    return record;
}

//==============================================================================
AnalyzerThread::AnalyzerThread (std::unique_ptr<FileAnalysis> opened)
{
    thread = std::jthread ([this, analysis = std::move (opened)] (std::stop_token stop)
    {
        juce::Thread::setCurrentThreadName ("analyzer");

        for (bool goesOn = true; goesOn && ! stop.stop_requested();)
        {
            goesOn = analysis->proceed (stop);
            auto record = std::make_shared<PlotData> (analysis->getResult());
            const std::scoped_lock lock (mutex);
            news = { std::move (record), ! goesOn };
        }
    });
}

AnalyzerThread::News AnalyzerThread::takeNews()
{
    const std::scoped_lock lock (mutex);
    return std::exchange (news, {});
}

} // namespace qelt::lumen
