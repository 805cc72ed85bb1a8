#include "lumen/view/FileAnalysis.h"
#include "qelt/core/AudioBlocks.h"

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

juce::Result openSoundFile (const juce::File& file, std::unique_ptr<juce::AudioFormatReader>& result)
{
    const auto name = file.getFileName().quoted();
    std::unique_ptr<juce::AudioFormatReader> reader (SoundFormats().createReaderFor (file));

    if (reader == nullptr || reader->numChannels == 0 || reader->bitsPerSample < 8 || reader->lengthInSamples <= 0)
        return juce::Result::fail (name + " could not be read as a sound file.");

    if (! (reader->sampleRate >= lowestSampleRate && reader->sampleRate <= highestSampleRate))
        return juce::Result::fail (name + " has a sample rate that can't be analysed.");

    // A recording that was cut off claims more than it holds; hours of silence would sink its mean.
    if (file.hasFileExtension ("wav;bwf;aif;aiff"))
        reader->lengthInSamples = std::min (reader->lengthInSamples,
                                            file.getSize() / (reader->numChannels * (reader->bitsPerSample / 8)));

    result = std::move (reader);
    return juce::Result::ok();
}

//==============================================================================
FileAnalysis::FileAnalysis (std::unique_ptr<juce::AudioFormatReader> sound, Precision precision, Window window)
    : reader (std::move (sound)), buffer (2, blockSize)
{
    const double resolution = getAnalysisSettings (reader->sampleRate, precision, window).resolutionHz;
    frame.prepare (chooseFftSize (reader->sampleRate, resolution), window);
    totals.assign (size_t (frame.getSize() / 2 + 1), { 0.0, 0.0, 0.0, 0.0 });
}

bool FileAnalysis::processBlock()
{
    const auto hop = size_t (frame.getSize() / overlap);
    const auto length = std::min<juce::int64> (blockSize, reader->lengthInSamples - position);

    // Silence after the end completes the frame with the last samples.
    if (length > 0)
        read (int (length));
    else
        waiting.resize (waiting.size() + hop, 0.0);

    size_t start = 0;

    for (; start + size_t (frame.getSize()) <= waiting.size(); start += hop)
        addFrame (&waiting[start]);

    waiting.erase (waiting.begin(), waiting.begin() + std::ptrdiff_t (start));
    return length > 0;
}

void FileAnalysis::read (int numSamples)
{
    if (! reader->read (&buffer, 0, numSamples, position, true, true))
        buffer.clear();

    position += numSamples;
    Block<S_Sample> block;

    for (int start = 0; start < numSamples; start += block.count)
    {
        block.count = std::min (block.capacity, numSamples - start);
        loadBlock (block, buffer, start);
        waiting.insert (waiting.end(), block.begin(), block.end());
    }
}

void FileAnalysis::addFrame (const S_Sample* samples)
{
    const auto mix = [] (S_Sample x) { return S_Sample (x[0] + x[1], x[0] - x[1]) * 0.5; };
    const auto max = [] (S_Sample a, S_Sample b) { return S_Sample (a.lanes > b.lanes ? a.lanes : b.lanes); };

    frame.transform (samples);
    ++numFrames;

    for (int i = 0; auto& total : totals)
    {
        const auto [real, imaginary] = frame.getBin (i++);
        const auto channels = real * real + imaginary * imaginary;
        const auto mixes = mix (real) * mix (real) + mix (imaginary) * mix (imaginary);

        total = { total.channelSum + channels, total.mixSum + mixes,
                  max (total.channelPeak, channels), max (total.mixPeak, mixes) };
    }
}

PlotData FileAnalysis::getResult() const
{
    const double perFrame = 1.0 / double (std::max<juce::int64> (numFrames, 1));
    PlotData record;

    for (const auto& total : totals)
    {
        const auto channels = total.channelSum * perFrame, mixes = total.mixSum * perFrame;
        const double means[] = { (channels[0] + channels[1]) / 2.0, channels[0], channels[1], mixes[0], mixes[1] };
        const double peaks[] = { std::max (total.channelPeak[0], total.channelPeak[1]),
                                 total.channelPeak[0], total.channelPeak[1], total.mixPeak[0], total.mixPeak[1] };

        record.frequencies.push_back (double (record.frequencies.size()) * reader->sampleRate / frame.getSize());

        for (size_t decode = 0; decode < numDecodes; ++decode)
        {
            record.means[decode].push_back (means[decode]);
            record.peaks[decode].push_back (peaks[decode]);
        }
    }

    return record;
}

//==============================================================================
AnalyzerThread::AnalyzerThread (std::unique_ptr<juce::AudioFormatReader> reader, const juce::String& recordName,
                                Precision precision, Window window)
{
    thread = std::jthread ([=, this, reader = std::move (reader)] (std::stop_token stop) mutable
    {
        static constexpr juce::uint32 millisecondsBetweenNews = 100;
        juce::Thread::setCurrentThreadName ("analyzer");
        const juce::ScopedNoDenormals noDenormals;
        FileAnalysis analysis (std::move (reader), precision, window);

        const auto publish = [&] (bool isFinal)
        {
            auto record = std::make_shared<PlotData> (analysis.getResult());
            record->name = recordName;
            const std::scoped_lock lock (mutex);
            news = { std::move (record), isFinal };
        };

        for (auto lastNews = juce::Time::getMillisecondCounter(); ! stop.stop_requested();)
        {
            if (! analysis.processBlock())
                return publish (true);

            if (const auto now = juce::Time::getMillisecondCounter(); now - lastNews > millisecondsBetweenNews)
            {
                lastNews = now;
                publish (false);
            }
        }
    });
}

AnalyzerThread::News AnalyzerThread::takeNews()
{
    const std::scoped_lock lock (mutex);
    return std::exchange (news, {});
}

} // namespace qelt::lumen
