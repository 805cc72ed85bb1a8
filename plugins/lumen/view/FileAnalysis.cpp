#include "lumen/view/FileAnalysis.h"
#include "qelt/core/AudioBlocks.h"
#include <FLAC/stream_decoder.h>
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

/** Whether the last whole page is marked as the end of its stream. */
static bool oggHasLastPage (const juce::File& file)
{
    constexpr int tailSize = 1 << 17;       // a page has less than half of that, and a tag may follow it
    juce::FileInputStream input (file);

    if (input.failedToOpen() || ! input.setPosition (std::max<juce::int64> (input.getTotalLength() - tailSize, 0)))
        return false;

    ogg_sync_state pages;
    ogg_sync_init (&pages);
    ogg_sync_wrote (&pages, input.read (ogg_sync_buffer (&pages, tailSize), tailSize));
    bool isLast = false;
    ogg_page page;

    while (const auto found = ogg_sync_pageseek (&pages, &page))
        if (found > 0)
            isLast = ogg_page_eos (&page) != 0;

    ogg_sync_clear (&pages);
    return isLast;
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

/** JUCE's readers give silence for what a file lacks, and report nothing. */
static bool hasItsEnd (const juce::File& file, juce::AudioFormatReader& reader)
{
    const auto last = reader.lengthInSamples - 1;

    if (file.hasFileExtension ("flac"))
        return flacHasSample (file, last);

    if (file.hasFileExtension ("ogg"))
        return oggHasLastPage (file);

    juce::AudioBuffer<float> sample (1, 1);
    reader.read (&sample, 0, 1, last, true, false);
    return reader.input->getPosition() <= file.getSize();
}

/** A WAV or AIFF file that was written into a pipe claims about 2 or 4 GiB, whatever it holds. */
static void correctUnknownLength (juce::AudioFormatReader& reader)
{
    constexpr double twoGiB = 1u << 31, tolerance = 1 << 25;
    const auto frameSize = juce::int64 (reader.numChannels) * (reader.bitsPerSample / 8);
    const double claimed = double (reader.lengthInSamples) * double (frameSize);

    if (std::min (std::abs (claimed - twoGiB), std::abs (claimed - 2.0 * twoGiB)) > tolerance)
        return;

    juce::AudioBuffer<float> sample (1, 1);
    reader.read (&sample, 0, 1, 0, true, false);
    reader.lengthInSamples = std::min (reader.lengthInSamples, 1 + reader.input->getNumBytesRemaining() / frameSize);
}

static juce::Result openSoundFile (const juce::File& file, std::unique_ptr<juce::AudioFormatReader>& result)
{
    const auto name = file.getFileName().quoted();
    std::unique_ptr<juce::AudioFormatReader> reader;
    std::error_code error;

    // A project may name anything, and a pipe or a terminal would hold up the host.
    if (std::filesystem::is_regular_file (file.getFullPathName().toStdString(), error))
        reader.reset (SoundFormats().createReaderFor (file));

    if (reader == nullptr || reader->numChannels == 0 || reader->bitsPerSample < 8 || reader->lengthInSamples <= 0)
        return juce::Result::fail (name + " could not be read as a sound file.");

    if (! (reader->sampleRate >= lowestSampleRate && reader->sampleRate <= highestSampleRate))
        return juce::Result::fail (name + " has a sample rate that can't be analysed.");

    if (file.hasFileExtension ("ogg") && ! oggKeepsItsFormat (file))
        return juce::Result::fail (name + " changes its channels or its sample rate, and can't be analysed.");

    if (file.hasFileExtension ("wav;bwf;aiff;aif"))
        correctUnknownLength (*reader);

    if (! hasItsEnd (file, *reader))
        return juce::Result::fail (name + " is damaged: its end is missing.");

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
    juce::Range<juce::int64> soundingFrames;        // from the first one with sound to the last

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
        bool isSilent = true;

        for (int i = 0; auto& total : totals)
        {
            const auto bin = frame.getBin (i++);
            const Spectrum::Bin mixed { mix (bin.real), mix (bin.imaginary) };
            const auto channels = bin.getPower(), mixes = mixed.getPower();
            total = total + BinTotals { channels, mixes, channels, mixes };
            isSilent = isSilent && bin.isSilent();
        }

        if (! isSilent)
            soundingFrames = { soundingFrames.isEmpty() ? numFrames : soundingFrames.getStart(), numFrames + 1 };

        ++numFrames;
    }

    const std::unique_ptr<juce::AudioFormatReader> reader;
    juce::Range<juce::int64> unread;
    juce::AudioBuffer<float> buffer { 2, blockSize };
    std::vector<S_Sample> waiting;          // from the start of the next frame on
    AnalysisFrame frame;
};

//==============================================================================
/** The size and the time of the last change. Empty for a file that can't be looked at. */
static juce::String readFileVersion (const juce::File& file)
{
    std::error_code error;
    const std::filesystem::path path (file.getFullPathName().toStdString());
    const auto size = std::filesystem::file_size (path, error);
    const auto time = error ? std::filesystem::file_time_type() : std::filesystem::last_write_time (path, error);

    if (error)
        return {};

    const auto sinceEpoch = std::chrono::file_clock::to_sys (time).time_since_epoch();
    return juce::String (juce::int64 (size)) + " "
         + juce::String (juce::int64 (std::chrono::nanoseconds (sinceEpoch).count()));
}

FileAnalysis::FileAnalysis (const juce::File& soundFile, Precision precision, Window window)
    : file (soundFile), versionBefore (readFileVersion (file))
{
    if (file.hasFileExtension (plotFileExtension))
    {
        status = loadPlotData (file, savedPlot.emplace());
        return;
    }

    std::unique_ptr<juce::AudioFormatReader> readers[2];

    for (auto& reader : readers)
        if (status = openSoundFile (file, reader); status.failed())
            return;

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

juce::String FileAnalysis::getFileVersion() const
{
    return ! savedPlot && readFileVersion (file) == versionBefore ? versionBefore : juce::String();
}

/** From the first one with sound to the last: live sound has the same mean, whatever silence is around it. */
juce::int64 FileAnalysis::countSoundingFrames() const
{
    const auto first = firstHalf->soundingFrames, second = secondHalf->soundingFrames + firstHalf->numFrames;
    return first.isEmpty() || second.isEmpty() ? first.getLength() + second.getLength()
                                               : first.getUnionWith (second).getLength();
}

PlotData FileAnalysis::getResult() const
{
    if (savedPlot)
        return *savedPlot;

    const double perFrame = 1.0 / double (std::max<juce::int64> (countSoundingFrames(), 1));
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
void AnalyzerThread::Shared::run (std::unique_ptr<FileAnalysis> analysis, const juce::String& name,
                                  const std::stop_token& stop)
{
    juce::Thread::setCurrentThreadName ("analyzer");

    const auto publish = [this] (News latest)
    {
        const std::scoped_lock lock (mutex);
        news = std::move (latest);
    };

    for (bool goesOn = analysis != nullptr; goesOn && ! stop.stop_requested();)
    {
        goesOn = analysis->proceed (stop);
        auto record = std::make_shared<PlotData> (analysis->getResult());
        record->name = name;

        if (! goesOn)
            return publish ({ std::move (record), true, analysis->getFileVersion() });

        publish ({ std::move (record) });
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
    stop();

    // A drive that doesn't answer would hold up the host. It may answer long after the host has removed the plug-in.
    if (shared->end.get_future().wait_for (std::chrono::milliseconds (50)) == std::future_status::timeout
         && keepLibraryLoaded())
        thread.detach();
}

} // namespace qelt::lumen
