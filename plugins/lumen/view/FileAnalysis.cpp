#include "lumen/view/FileAnalysis.h"
#include "qelt/core/AudioBlocks.h"
#include <dlfcn.h>
#include <filesystem>
#include <juce_audio_formats/juce_audio_formats.h>
#include <link.h>
#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

namespace qelt::lumen
{

static constexpr int blockSize = 8192, overlap = 4;

struct SoundFormats : juce::AudioFormatManager
{
    SoundFormats()      { registerBasicFormats(); }
};

juce::String getSoundFileWildcard()
{
    const auto wildcard = SoundFormats().getWildcardForAllFormats();

    // Recorders name their files in capitals, and the desktop's own dialogs tell them apart.
    return wildcard + ";" + wildcard.toUpperCase();
}

/** An Ogg file may be a chain of sounds. JUCE's reader takes the first one's format for all, and crashes on one with
    fewer channels. */
static bool oggKeepsItsFormat (const juce::File& file)
{
    OggVorbis_File chain;

    if (ov_fopen (file.getFullPathName().toRawUTF8(), &chain) != 0)
        return false;

    const auto getFormat = [&] (int link)
    {
        return std::pair (ov_info (&chain, link)->channels, ov_info (&chain, link)->rate);
    };

    bool isKept = true;

    for (int link = 1; link < ov_streams (&chain); ++link)
        isKept &= getFormat (link) == getFormat (0);

    ov_clear (&chain);
    return isKept;
}

/** The length that the sound should have. A WAV or AIFF file may break off before, and then the reader's length becomes
    that of what is there. One that was written into a pipe claims about 2 or 4 GiB, whatever it holds. */
static juce::int64 limitToData (juce::AudioFormatReader& reader)
{
    constexpr double twoGiB = 1u << 31, tolerance = 1 << 25;
    const auto frameSize = juce::int64 (reader.numChannels) * (reader.bitsPerSample / 8);
    const auto claimed = reader.lengthInSamples;
    const double claimedBytes = double (claimed) * double (frameSize);

    juce::AudioBuffer<float> sample (1, 1);
    reader.read (&sample, 0, 1, 0, true, false);
    reader.lengthInSamples = std::min (claimed, 1 + reader.input->getNumBytesRemaining() / frameSize);

    const bool isFromPipe = std::min (std::abs (claimedBytes - twoGiB), std::abs (claimedBytes - 2.0 * twoGiB))
                         <= tolerance;
    return isFromPipe ? reader.lengthInSamples : claimed;
}

/** Null for what can't be analysed. */
static std::unique_ptr<juce::AudioFormatReader> openSoundFile (const juce::File& file)
{
    std::error_code error;

    // A project may name anything, and a pipe or a terminal would hold up the host.
    if (! std::filesystem::is_regular_file (file.getFullPathName().toStdString(), error))
        return nullptr;

    std::unique_ptr<juce::AudioFormatReader> reader (SoundFormats().createReaderFor (file));

    const bool isSound = reader != nullptr && reader->numChannels > 0 && reader->bitsPerSample >= 8
                      && reader->lengthInSamples > 0
                      && reader->sampleRate >= lowestSampleRate && reader->sampleRate <= highestSampleRate
                      && (! file.hasFileExtension ("ogg") || oggKeepsItsFormat (file));
    return isSound ? std::move (reader) : nullptr;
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

    /** The range may begin before the sound and go on behind its end, in silence. */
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

        for (int i = 0; auto& total : totals)
        {
            const auto bin = frame.getBin (i++);
            const Spectrum::Bin mixed { mix (bin.real), mix (bin.imaginary) };
            const auto channels = bin.getPower(), mixes = mixed.getPower();
            total = total + BinTotals { channels, mixes, channels, mixes };
        }

        ++numFrames;
    }

    const std::unique_ptr<juce::AudioFormatReader> reader;
    juce::Range<juce::int64> unread;
    juce::AudioBuffer<float> buffer { 2, blockSize };
    std::vector<S_Sample> waiting;          // from the start of the next frame on
    AnalysisFrame frame;
};

//==============================================================================
FileAnalysis::FileAnalysis (const juce::File& file, Precision precision, Window window)
{
    // Not in capitals.
    if (file.getFileExtension() == plotFileExtension)
    {
        savedPlot = loadPlotData (file);
        return;
    }

    std::unique_ptr<juce::AudioFormatReader> readers[] = { openSoundFile (file), openSoundFile (file) };

    if (readers[0] == nullptr || readers[1] == nullptr)
        return;

    auto claimed = readers[0]->lengthInSamples;

    // By the format, since the sound of a WAV file may be an Ogg stream.
    for (auto& reader : readers)
        if (const auto format = reader->getFormatName(); format == "WAV file" || format == "AIFF file")
            claimed = limitToData (*reader);

    const double rate = readers[0]->sampleRate;
    const int size = chooseFftSize (rate, getAnalysisSettings (rate, precision, window).resolutionHz);
    const int hop = size / overlap, silence = size - hop;
    const auto length = readers[0]->lengthInSamples, middle = length / 2 / size * size;
    const auto end = (length + hop - 1) / hop * hop;

    // Each half has the frames that begin in it. The window hides what stands at a frame's edges, and a drum is at its
    // loudest when it begins. So silence stands around the sound, and its first sample is in as many frames as others.
    firstHalf = std::make_unique<Part> (std::move (readers[0]), juce::Range (juce::int64 (-silence), middle + silence),
                                        size, window);
    secondHalf = std::make_unique<Part> (std::move (readers[1]), juce::Range (middle, end + silence), size, window);

    // For the means, what the sound lacks counts as silence, but not what stands around it.
    secondHalf->numFrames = (claimed - length) / hop - silence / hop;
}

FileAnalysis::~FileAnalysis() = default;

bool FileAnalysis::proceed (std::stop_token stop)
{
    if (savedPlot)
        return false;

    auto second = std::async ([&] { return secondHalf->proceed (stop); });
    const bool firstGoesOn = firstHalf->proceed (stop);
    return second.get() || firstGoesOn;
}

PlotData FileAnalysis::getResult() const
{
    if (savedPlot)
        return *savedPlot;

    const double perFrame = 1.0 / double (std::max<juce::int64> (firstHalf->numFrames + secondHalf->numFrames, 1));
    PlotData record;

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
void AnalyzerThread::Shared::run (FileAnalysis& analysis, const std::stop_token& stop)
{
    juce::Thread::setCurrentThreadName ("analyzer");

    const auto publish = [this] (News latest)
    {
        const std::scoped_lock lock (mutex);
        news = std::move (latest);
    };

    for (bool goesOn = analysis.isOpen(); goesOn && ! stop.stop_requested();)
    {
        goesOn = analysis.proceed (stop);
        publish ({ std::make_shared<PlotData> (analysis.getResult()), ! goesOn });

        if (! goesOn)
            return;
    }

    publish ({ .isFinal = true });
}

AnalyzerThread::News AnalyzerThread::takeNews()
{
    const std::scoped_lock lock (shared->mutex);
    return std::exchange (shared->news, {});
}

/** Keeps the library that this code is in from being unloaded until the process ends. */
static bool keepLibraryLoaded()
{
    Dl_info info;
    void* library = nullptr;
    return dladdr1 (reinterpret_cast<void*> (keepLibraryLoaded), &info, &library, RTLD_DL_LINKMAP) != 0
        && dlopen (static_cast<link_map*> (library)->l_name, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE) != nullptr;
}

AnalyzerThread::~AnalyzerThread()
{
    thread.request_stop();

    // A drive that doesn't answer would hold up the host. It may answer long after the host has removed the plug-in.
    if (shared->end.get_future().wait_for (std::chrono::milliseconds (50)) == std::future_status::timeout
         && keepLibraryLoaded())
        thread.detach();
}

} // namespace qelt::lumen
