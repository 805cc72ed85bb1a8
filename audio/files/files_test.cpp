/*
 * Tests loading and saving of audio files, with sox, flac, lame and libsndfile as the other side.
 * Files that these tools write must load with the same values that libsndfile reads from them.
 * Small files built byte by byte cover odd layouts and errors, and cut or altered ones must either
 * load within limits or throw as corrupt content. The tests work in the folder of the fixture and
 * reuse file names, so a later step often reads what an earlier one left.
 */
#include "audio/sample.h"
#include "data/file/testing/test_folder.h"
#include "data/stream/memory_stream.h"
#include "foundation/random.h"
#include <algorithm>
#include <cmath>
#include <sndfile.h>

using namespace std::string_literals;

namespace {

// Joins the values as they lie in memory, so the type of each argument decides its width: a plain
// 48 gives 4 bytes, uint16_t(1) gives 2.
template <class... Values> std::string Bytes(Values... values)
{
    return (std::string(reinterpret_cast<const char*>(&values), sizeof values) + ...);
}

// The filler after an odd content is not counted in the size: "abc" states 3 bytes and takes 4.
std::string Chunk(const char* tag, const std::string& content)
{
    return tag + Bytes(uint32_t(content.size())) + content + std::string(content.size() % 2, '\0');
}

std::string WavFormat(uint16_t code, uint16_t channels, uint16_t bits, uint32_t rate = 8000)
{
    return Chunk("fmt ", Bytes(code, channels, rate, uint32_t(0), uint16_t(channels * bits / 8), bits));
}

// The size of the file stays 0, so it never matches the real length, and the reader can't take the
// file for whole. The suffix keeps the zeros in the string.
const std::string WavStart = "RIFF\0\0\0\0WAVE"s;

std::vector<float> Values(const ZAudioSample& sample, int32_t channel = 0)
{
    return {sample.GetChannel(channel), sample.GetChannel(channel) + sample.GetFrameCount()};
}

class AudioFiles : public FolderTest {
protected:
    // The assertion only leaves this function; a test goes on after a command that failed.
    void Run(const std::string& command) const
    {
        ASSERT_EQ(std::system(("cd '" + m_folder.ToUtf8() + "' && " + command).c_str()), 0) << command;
    }

    // Another tone in each channel.
    void Sox(const std::string& options, const std::string& name, const std::string& seconds = "1.3") const
    {
        // With -R the dither of sox is the same in every run.
        Run("sox -V1 -R -n " + options + " " + name + " synth " + seconds
            + " sine 440 sine 1234 saw 100 square 300 triangle 77 sine 5000 gain -3");
    }

    void WriteWithSndfile(const char* name, int format, int frameCount = 30001) const
    {
        SF_INFO info{.samplerate = 22050, .channels = 3, .format = format};
        SNDFILE* file = sf_open(Path(name).ToUtf8().c_str(), SFM_WRITE, &info);
        ASSERT_TRUE(file) << sf_strerror(nullptr);
        std::vector<double> values(3 * frameCount);
        // One sine runs across the interleaved values, so the three channels differ and a mix-up
        // of channels shows.
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = 0.99 * std::sin(0.1 * double(i));
        sf_writef_double(file, values.data(), frameCount);
        sf_close(file);
    }

    void ExpectSameAsSndfile(const char* name, float tolerance = 0) const
    {
        SF_INFO info{};
        SNDFILE* file = sf_open(Path(name).ToUtf8().c_str(), SFM_READ, &info);
        ASSERT_TRUE(file) << sf_strerror(nullptr);
        std::vector<float> expected(info.frames * info.channels);
        // The frames that were really read are the measure, not the number that info states.
        const sf_count_t frameCount = sf_readf_float(file, expected.data(), info.frames);
        sf_close(file);

        const ZAudioSample sample = Open(Path(name));
        EXPECT_EQ(sample.GetFilePath(), Path(name));
        EXPECT_EQ(sample.GetRate(), info.samplerate);
        ASSERT_EQ(sample.GetChannelCount(), info.channels);
        ASSERT_EQ(sample.GetFrameCount(), frameCount);
        for (int32_t channel = 0; channel < info.channels; ++channel) {
            const float* values = sample.GetChannel(channel);
            float worst = 0;
            for (int32_t i = 0; i < frameCount; ++i)
                worst = std::max(worst, std::abs(values[i] - expected[i * info.channels + channel]));
            EXPECT_LE(worst, tolerance) << "channel " << channel;
            // The sample must keep silent frames around each channel, at least one before and two
            // after, which may be read without a check.
            for (sf_count_t guard : {sf_count_t(-1), frameCount, frameCount + 1})
                EXPECT_EQ(values[guard], 0);
        }
    }

    static ZAudioSample Open(const ZString& path)
    {
        ZAudioSample sample;
        sample.LoadFile(path);
        return sample;
    }
};

TEST_F(AudioFiles, ReadsWhatSoxWrites)
{
    // The same formats come under different endings, also in capitals, and with plain as well as
    // extended headers.
    const std::pair<const char*, const char*> cases[] = {{"-c 1 -b 8", "a.wav"}, {"-c 2 -b 16 -r 44100", "a.WAV"},
        {"-c 2 -b 24", "a.wav"}, {"-c 1 -b 24 -t wavpcm", "a.wav"}, {"-c 6 -b 32", "a.wav"},
        {"-c 2 -b 32 -e float", "a.wav"}, {"-c 5 -b 64 -e float", "a.wav"}, {"-c 1 -b 8", "a.aif"},
        {"-c 2 -b 16 -r 11025", "a.aiff"}, {"-c 6 -b 24 -r 96000", "a.aiff"}, {"-c 2 -b 32", "a.aiff"},
        {"-c 2 -b 24", "a.aifc"}, {"-c 1 -b 32 -e float", "a.aifc"}, {"-c 2 -b 64 -e float", "a.aifc"}};
    for (const auto& [options, name] : cases) {
        SCOPED_TRACE(options + " "s + name);
        Sox(options, name);
        ExpectSameAsSndfile(name);
    }
}

TEST_F(AudioFiles, ReadsWhatSndfileWrites)
{
    // The second case is an RF64 file under the name of a WAV file, so its content must decide how
    // it is read.
    const std::pair<int, const char*> cases[] = {{SF_FORMAT_RF64 | SF_FORMAT_PCM_24, "a.rf64"},
        {SF_FORMAT_RF64 | SF_FORMAT_FLOAT, "a.wav"}, {SF_FORMAT_WAVEX | SF_FORMAT_DOUBLE, "a.wav"},
        {SF_FORMAT_AIFF | SF_FORMAT_PCM_16 | SF_ENDIAN_LITTLE, "a.aif"},
        {SF_FORMAT_AIFF | SF_FORMAT_PCM_24 | SF_ENDIAN_BIG, "a.aif"}, {SF_FORMAT_AIFF | SF_FORMAT_FLOAT, "a.aif"}};
    for (const auto& [format, name] : cases) {
        SCOPED_TRACE(format);
        WriteWithSndfile(name, format);
        ExpectSameAsSndfile(name);
    }
}

TEST_F(AudioFiles, ReadsWhatFlacWrites)
{
    for (const char* options : {"-c 1 -b 8", "-c 2 -b 16", "-c 6 -b 24 -r 96000", "-c 2 -b 32"}) {
        SCOPED_TRACE(options);
        Sox(options, "a.wav");
        // Here -f is needed because a.flac is still there from the round before.
        Run("flac --totally-silent -f --channel-map=none a.wav");
        // With a tag after the last frame, as some players add it.
        const ZAudioSample flac = Open(Save("a.flac", Load(Path("a.flac")) + "TAG" + std::string(125, ' ')));
        const ZAudioSample wav = Open(Path("a.wav"));
        EXPECT_EQ(flac.GetRate(), wav.GetRate());
        EXPECT_EQ(flac.GetDepth(), wav.GetDepth());
        ASSERT_EQ(flac.GetChannelCount(), wav.GetChannelCount());
        // FLAC loses nothing, so the values must be equal to the last bit.
        for (int32_t channel = 0; channel < wav.GetChannelCount(); ++channel)
            EXPECT_TRUE(Values(flac, channel) == Values(wav, channel));
    }
}

TEST_F(AudioFiles, ReadsWhatWasWrittenIntoAPipe)
{
    // Half a second at the default rate of sox, 48000 Hz, gives the 24000 frames expected below.
    Sox("-c 1 -b 16", "a.raw", "0.5");
    const std::string sox = "sox -V1 -t raw -r 48000 -c 1 -b 16 -e signed - ";
    // The order matters: the last command decodes the a.flac that the one before it has written.
    const std::pair<std::string, const char*> cases[]
        = {{sox + "-b 24 -t wav -", "a.wav"}, {sox + "-b 24 -t aiff -", "a.aiff"}, {sox + "-t aifc -", "a.aifc"},
            {sox + "-t flac -", "a.flac"}, {"flac --totally-silent -dc a.flac", "a.wav"}};
    for (const auto& [command, name] : cases) {
        // The second cat makes the output a pipe, so the writer can't go back to fill in the sizes
        // in its header.
        Run("cat a.raw | " + command + " | cat > " + name);
        EXPECT_EQ(Open(Path(name)).GetFrameCount(), 24000) << command;
    }
    const std::string flac = Load(Path("a.flac"));
    // Even a single missing byte must be noticed in a file whose writer couldn't return to its
    // header.
    for (size_t missing = 1; missing < 200; ++missing)
        EXPECT_THROW(Open(Save("a.flac", flac.substr(0, flac.size() - missing))), ZException) << missing;
}

TEST_F(AudioFiles, ReadsWhatLameWritesWithoutItsPadding)
{
    const std::pair<const char*, const char*> cases[] = {{"-c 2 -r 44100", "-b 192"}, {"-c 1 -r 48000", "-V 2"},
        {"-c 2 -r 22050", "-V 4 --add-id3v2 --tt Title --pad-id3v2-size 5000"}, {"-c 1 -r 16000", "-b 64 -p"}};
    for (const auto& [sound, encoding] : cases) {
        SCOPED_TRACE(encoding);
        Sox(sound + " -b 16"s, "a.wav");
        Run("lame --quiet "s + encoding + " a.wav a.mp3");
        // MP3 decoders round differently, so a small difference is allowed.
        ExpectSameAsSndfile("a.mp3", 2e-4f);
        // The encoder pads the sound at both ends; what is loaded must have the length of the
        // source again.
        EXPECT_EQ(Open(Path("a.mp3")).GetFrameCount(), Open(Path("a.wav")).GetFrameCount());
    }
    const int32_t length = Open(Path("a.mp3")).GetFrameCount();
    // At least twice, not exactly: padding where the two files meet may stay in the sound.
    EXPECT_GE(Open(Save("joined.mp3", Load(Path("a.mp3")) + Load(Path("a.mp3")))).GetFrameCount(), 2 * length);
    // With -t lame leaves out the tag that tells the padding, so the bare file comes out longer
    // than the sound. It is made from the last a.wav, at 16 kHz.
    Run("lame --quiet -t a.wav bare.mp3");
    const int32_t bareLength = Open(Path("bare.mp3")).GetFrameCount();
    EXPECT_GT(bareLength, length);

    // Without a stated length, only a broken last packet tells of a cut, and an end tag speaks against it.
    const std::string bare = Load(Path("bare.mp3"));
    const std::string cut = bare.substr(0, bare.size() - 1);
    EXPECT_THROW(Open(Save("a.mp3", cut)), ZException);
    // The end tag makes the cut acceptable, and only the broken packet is lost: at 16 kHz a packet
    // holds 576 frames.
    EXPECT_EQ(Open(Save("a.mp3", cut + "TAG" + std::string(125, ' '))).GetFrameCount(), bareLength - 576);
    // Zeros before the first packet and a tag of another kind after the last must change nothing.
    EXPECT_EQ(Open(Save("a.mp3", std::string(99, '\0') + bare + "APETAGEX")).GetFrameCount(), bareLength);
}

TEST_F(AudioFiles, ReadsUnusualLayoutsAndLimitsValues)
{
    // As 16-bit values these are 16384 / 32768 = 0.5 and -32768 / 32768 = -1.
    const std::string two = Bytes(int16_t(16384), int16_t(-32768));
    // Each case has one oddity. In "whole but for its size" the sound claims 48 bytes where 4 are
    // left, but the file's own size is right, so the rest is taken. In "sizes.rf64" the length of
    // 4 comes from the ds64 chunk; without it the note would be read as sound. In "offset.aif" the
    // two x are skipped by the offset, and y lies beyond the stated 2 frames. The wild values are
    // limited to 100 either way, and NAN becomes 0.
    const struct {
        const char* name;
        std::string content;
        std::vector<float> expected;
    } cases[] = {
        {"odd chunk.wav", WavStart + Chunk("note", "abc") + WavFormat(1, 1, 16) + Chunk("data", two), {0.5, -1}},
        {"data first.wav", WavStart + Chunk("data", two) + WavFormat(1, 1, 16), {0.5, -1}},
        {"no length.wav", WavStart + WavFormat(1, 1, 16) + Chunk("data", "") + two, {0.5, -1}},
        {"endless.wav", WavStart + WavFormat(1, 1, 16) + "data" + Bytes(UINT32_MAX) + two + "x", {0.5, -1}},
        {"whole but for its size.wav", Chunk("RIFF", "WAVE" + WavFormat(1, 1, 16) + "data" + Bytes(48) + two),
            {0.5, -1}},
        {"cut after the sound.wav", WavStart + WavFormat(1, 1, 16) + Chunk("data", two) + "note" + Bytes(9), {0.5, -1}},
        {"no length.aif",
            "FORM\0\0\0\0AIFFCOMM\0\0\0\x12\0\1\0\0\0\0\0\x08\x40\x0E\xAC\x44\0\0\0\0\0\0"
            "SSND\0\0\0\0\0\0\0\0\0\0\0\0\x40\x80"s,
            {0.5, -1}},
        {"sizes.rf64",
            "RF64\xFF\xFF\xFF\xFFWAVE" + Chunk("ds64", Bytes(uint64_t(0), uint64_t(4), uint64_t(2), 0))
                + WavFormat(1, 1, 16) + "data" + Bytes(UINT32_MAX) + two + Chunk("note", "ab"),
            {0.5, -1}},
        {"wild.wav", WavStart + WavFormat(3, 1, 32) + Chunk("data", Bytes(2.0f, 1e9f, -INFINITY, NAN)),
            {2, 100, -100, 0}},
        {"offset.aif",
            "FORM\0\0\0\0AIFFCOMM\0\0\0\x12\0\1\0\0\0\2\0\x08\x40\x0E\xAC\x44\0\0\0\0\0\0"
            "SSND\0\0\0\x0D\0\0\0\2\0\0\0\0xx\x40\x80y"s,
            {0.5, -1}},
        {"planar.zaf", "ZAF1" + Bytes(2, uint64_t(2), 44100.0, 0.1f, 0.2f, 0.25f, 500.0f), {0.25, 100}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const ZAudioSample sample = Open(Save(c.name, c.content));
        // The last channel shows that the planar file is read channel by channel; in the others it
        // is the only one.
        EXPECT_EQ(Values(sample, sample.GetChannelCount() - 1), c.expected);
    }
}

TEST_F(AudioFiles, SaysWhatIsWrongAndEndsEmpty)
{
    Sox("-c 1 -b 16", "good.flac");
    const std::string flac = Load(Path("good.flac"));
    // The two MP3 files differ in their rate, so that joined they change format midway.
    Run("sox -V1 -R -n -b 16 quiet.wav synth 1 whitenoise gain -84 && lame --quiet quiet.wav high.mp3 && "
        "lame --quiet --resample 32 quiet.wav low.mp3");
    // The FLAC file's header has the number of frames in bytes 22 to 25.
    const auto withLength = [&](const std::string& length) { return std::string(flac).replace(22, 4, length); };
    // A single bit in the middle of the sound leaves the structure intact, so the checksums of
    // FLAC have to find it.
    std::string flipped = flac;
    flipped[flac.size() / 2] ^= 1;
    const std::string data = Chunk("data", "12345678");
    // The messages are part of what is tested. An empty data chunk before a note is truly empty
    // and must not swallow the note as sound, and the ZAF file with 1 << 62 frames must be refused
    // for its missing end.
    const struct {
        const char* name;
        std::string content;
        const char* message;
    } cases[] = {
        {"a.ogg", "OggS", "Unsupported audio file format."},
        {"a.mp3", "", "Empty audio file."},
        {"a.mp3", "This is a text.", "The file is not an MP3 file."},
        {"a.mp3", Load(Path("quiet.wav")), "The file is not an MP3 file."},
        {"a.mp3", Load(Path("low.mp3")) + Load(Path("high.mp3")),
            "MP3 files that change their format midway are not supported."},
        {"a.wav", WavStart + WavFormat(1, 1, 16) + Chunk("data", ""), "Empty audio file."},
        {"a.wav", WavStart + WavFormat(1, 1, 16) + Chunk("data", "") + Chunk("note", "ab"), "Empty audio file."},
        {"a.wav", flac, "The file is not a WAV file."},
        {"a.wav", WavStart + data, "The WAV file is damaged: its format or its data is missing."},
        {"a.wav", WavStart + WavFormat(2, 1, 4) + data, "Compressed WAV files are not supported."},
        {"a.wav", WavStart + WavFormat(1, 0, 16) + data, "Audio files with 0 channels are not supported."},
        {"a.wav", WavStart + WavFormat(1, 1, 0) + data, "The audio file has an unsupported bit depth."},
        {"a.wav", WavStart + WavFormat(1, 1, 16, 0) + data, "The audio file has an invalid sample rate."},
        {"a.zaf", "ZAF1" + Bytes(1, uint64_t(1) << 62, 44100.0, 0.f),
            "The audio file is incomplete: its end is missing."},
        {"a.flac", flac.substr(0, flac.size() - 1), "Could not load FLAC file."},
        {"a.flac", flipped, "Could not load FLAC file."},
        {"a.flac", withLength("\0\0\0\x09"s), "Could not load FLAC file."},
        {"a.flac", withLength("\x7F\0\0\0"s), "The audio is too long to be loaded."},
        {"a.flac", "fLaC", "Could not load FLAC file."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.message);
        // Starts with a good sound, so that the check at the end shows that a failed load has
        // dropped it.
        ZAudioSample sample = Open(Path("good.flac"));
        try {
            sample.LoadFile(Save(c.name, c.content));
            // Reached only when the load didn't throw.
            ADD_FAILURE();
        } catch (const ZException& exception) {
            EXPECT_EQ(exception.GetMessage(), c.message);
            EXPECT_EQ(exception.GetCode(), ZErrorCode::CorruptContent);
        }
        EXPECT_FALSE(sample.HasData());
    }
    EXPECT_THROW(ZAudioSample(2, 1).Extend(ZAudioSample::MaxValues / 2), ZException);
}

TEST_F(AudioFiles, CutFilesGiveAnErrorAndMutatedOnesAtMostLittleSound)
{
    Sox("-c 2 -b 24", "a.wav", "0.005");
    Sox("-c 2 -b 32 -e float", "a.aifc", "0.005");
    Sox("-c 2 -b 16", "a.flac", "0.02");
    Sox("-c 2 -b 16", "source.wav", "0.05");
    Run("lame --quiet --id3v2-only --tt Title source.wav a.mp3");
    WriteWithSndfile("a.rf64", SF_FORMAT_RF64 | SF_FORMAT_DOUBLE, 20);
    // 2 channels of 20 floats take 160 bytes. Four x make a number far above 100, so the unchanged
    // file already needs the limit.
    Save("a.zaf", "ZAF1" + Bytes(2, uint64_t(20), 44100.0) + std::string(160, 'x'));

    // A fixed seed makes a failure come again in the same round.
    ZRandomState random(1);
    for (const char* name : {"a.wav", "a.aifc", "a.flac", "a.mp3", "a.rf64", "a.zaf"}) {
        const std::string good = Load(Path(name));
        int failures = 0;
        for (size_t round = 0; round < 1000; ++round) {
            std::string content = good;
            // The first 150 rounds cut to each length from 0 to 149, the next 150 to a random one.
            // The others keep the length and overwrite 1 to 8 bytes, in odd rounds only among the
            // first 100, where the headers are. Every third round writes 255, which makes sizes
            // and counts huge.
            if (round < 300)
                content.resize(round < 150 ? round : random.Next() % good.size());
            else
                for (uint32_t count = 1 + random.NextBits(3); count-- > 0;)
                    content[random.Next() % (round % 2 ? 100 : good.size())] = char(round % 3 ? random.Next() : 255);
            try {
                const ZAudioSample sample = Open(Save(name, content));
                // The lengths differ only in the cut rounds, and none of those may load.
                ASSERT_EQ(content.size(), good.size()) << name << " is cut, and was loaded";
                // A damaged count must not conjure up sound that the file has no bytes for;
                // compressed files get room for 20 values a byte.
                ASSERT_LE(sample.GetFrameCount() * sample.GetChannelCount(), 20 * good.size()) << name << round;
                for (float value : Values(sample, sample.GetChannelCount() - 1))
                    ASSERT_TRUE(std::abs(value) <= 100) << name << round;
            } catch (const ZException& exception) {
                ASSERT_EQ(exception.GetCode(), ZErrorCode::CorruptContent) << name << round;
                ++failures;
            }
        }
        // The 300 cuts all fail, so more than 20 of the 700 altered files must be refused as well.
        EXPECT_GT(failures, 320) << name;
    }
}

TEST_F(AudioFiles, WritesFlacThatOthersAccept)
{
    // A depth below 24 is stored as 16 bits, one from 24 up as 24.
    for (const auto& [depth, storedDepth] : {std::pair(8, 16), {23, 16}, {24, 24}, {32, 24}}) {
        SCOPED_TRACE(depth);
        std::vector<float> left(10000), right(10000);
        for (size_t i = 0; i < left.size(); ++i) {
            left[i] = std::sin(0.01f * float(i));
            // Three times too loud, so that most of it must be limited to 1 instead of wrapping
            // round.
            right[i] = 3 * std::cos(0.02f * float(i));
        }
        right[0] = NAN;
        ZAudioSample sample;
        sample.AttachChannels(std::array{left.data(), right.data()}, 10000);
        sample.SetDepth(depth);
        // Not a whole number, as FLAC needs: it must be rounded to 44100, not cut to 44099.
        sample.SetRate(44099.6);
        ZMemoryStream stream;
        sample.SaveFlac(stream);
        // Detached before the sample loads again, since left and right are still needed for the
        // comparison.
        sample.DetachChannels();
        Save("a.flac", std::string(stream.GetBytes()));
        Run("flac --totally-silent --warnings-as-errors -t a.flac");
        ExpectSameAsSndfile("a.flac");

        stream.Seek(0);
        // Stops after 9000 of the 10000 frames.
        sample.LoadFlac(stream, 9000);
        EXPECT_EQ(sample.GetRate(), 44100);
        EXPECT_EQ(sample.GetDepth(), storedDepth);
        ASSERT_EQ(sample.GetFrameCount(), 9000);
        // The NAN is stored as 0, and a comparison with NAN itself would fail.
        right[0] = 0;
        for (int32_t i = 0; i < 9000; ++i) {
            // Four steps of the stored depth: with 16 bits a step is 2^-15, so about 0.00012 is
            // allowed.
            ASSERT_NEAR(sample.GetChannel(0)[i], left[i], std::ldexp(4, 1 - storedDepth));
            ASSERT_NEAR(sample.GetChannel(1)[i], std::clamp(right[i], -1.0f, 1.0f), std::ldexp(4, 1 - storedDepth));
        }
    }
    ZMemoryStream stream;
    // FLAC holds at most 8 channels.
    EXPECT_THROW(ZAudioSample(9, 10).SaveFlac(stream), ZException);
}

} // namespace
