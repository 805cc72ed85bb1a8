// The program as its user runs it. Each product is tested with it too (ProductTest.cpp).
#include "tools/plughost/HostedPlugin.h"

#include <gtest/gtest.h>

// For literals such as "säved": juce::String takes a plain char pointer to be ASCII.
static juce::String operator""_utf8 (const char* text, size_t)    { return juce::String::fromUTF8 (text); }

// Every test runs once for each plug-in, whose path below PLUGINS is the parameter. The
// constructor writes in.wav anew each time, run() starts the program in the home folder, and the
// tests then look at the exit code, at printed and at the files left there.
class CommandLine : public testing::TestWithParam<const char*>
{
protected:
    CommandLine()
    {
        // A fixed seed gives the same noise in every run. The samples lie from -0.5 up to, but not
        // including, 0.5.
        juce::Random random (1);

        for (int i = 0; i < input.getNumSamples(); ++i)
            input.setSample (0, i, random.nextFloat() - 0.5f);

        writeSound ("in.wav", input);
    }

    /** In the tests' own home folder. */
    static juce::File getFile (const juce::String& name)    { return juce::File ("~").getChildFile (name); }

    static void writeSound (const juce::String& name, const juce::AudioBuffer<float>& sound)
    {
        // JUCE's file streams append to a file that exists, so an old one has to go first.
        getFile (name).deleteFile();
        // The writer takes over the stream, hence the release(). With 32 bits JUCE writes floats,
        // so samples can be compared exactly after a round trip.
        const std::unique_ptr<juce::AudioFormatWriter> writer (juce::WavAudioFormat().createWriterFor (
            getFile (name).createOutputStream().release(), 44100, (unsigned) sound.getNumChannels(), 32, {}, 0));
        writer->writeFromAudioSampleBuffer (sound, 0, sound.getNumSamples());
    }

    static std::vector<float> readSound (const juce::String& name)
    {
        const std::unique_ptr<juce::AudioFormatReader> reader (
            juce::WavAudioFormat().createReaderFor (getFile (name).createInputStream().release(), true));
        // Without a reader the result is empty, so a comparison fails instead of the test
        // crashing.
        std::vector<float> samples (reader != nullptr ? (size_t) reader->lengthInSamples : 0);

        // Just the first channel is read, whatever the file holds.
        if (float* channel = samples.data(); reader != nullptr)
            reader->read (&channel, 1, 0, (int) samples.size());

        return samples;
    }

    /** A shell's command line, in which $P is the plug-in. Returns the exit code and keeps what was printed. */
    int run (const juce::String& arguments)
    {
        // A cd without a folder goes home, so relative names in the arguments mean the files that
        // getFile finds.
        const auto line = juce::String ("cd && P='" PLUGINS) + GetParam() + "' && '" PLUGHOST "' " + arguments;
        const int status = std::system ((line + " >printed 2>&1").toRawUTF8());
        printed = getFile ("printed").loadFileAsString();
        // A shell that didn't exit normally gives -1, which matches no code that the tests expect.
        return WIFEXITED (status) ? WEXITSTATUS (status) : -1;
    }

    juce::AudioBuffer<float> input { 1, 5000 };
    juce::String printed;
};

// The names end in the format, as in ListsWhatCanBeSet/VST3.
INSTANTIATE_TEST_SUITE_P (, CommandLine, testing::Values ("/VST3/Corvel.vst3", "/VST/Corvel.so"),
                          [] (const auto& info) { return info.index == 0 ? "VST3" : "VST2"; });

TEST_P (CommandLine, ListsWhatCanBeSet)
{
    ASSERT_EQ (run (R"(list "$P")"), 0) << printed;

    // The number after @ is the normalised value, and it isn't linear: the render test below gets
    // the same sound from a decay time of 5 and of @0.5, though the middle of 0.5 to 20 is 10.25.
    for (const auto* part : { "by Sorrelton", "latency: 0 samples", "decay time = 2.0 (@0.33)  [0.5 ... 20.0]",
                              "input = mono (@0)  [mono | stereo]" })
        EXPECT_TRUE (printed.contains (part)) << part << "\n" << printed;
}

TEST_P (CommandLine, RendersWithTextsNumbersAndStates)
{
    ASSERT_EQ (run (R"(render "$P" in.wav dry.wav --set mix=0)"), 0) << printed;
    // Fully dry, the output must equal the input sample for sample and have its length of 5000,
    // with no tail.
    EXPECT_EQ (readSound ("dry.wav"), std::vector<float> (input.getReadPointer (0), input.getReadPointer (0) + 5000));

    ASSERT_EQ (run (R"(render "$P" in.wav text.wav --set "decay time=5" --set Mix=WET)"), 0) << printed;
    const auto hall = readSound ("text.wav");
    // More than 176400 samples, or four seconds, from an input of about 0.11 seconds.
    EXPECT_GT (hall.size(), 4u * 44100) << "the tail is kept";

    ASSERT_EQ (run (R"(save "$P" säved --set "decay time=@0.5")"_utf8), 0) << printed;
    EXPECT_TRUE (getFile ("säved"_utf8).existsAsFile());
    // The uneven blocks, an empty one among them, must not change a single sample compared with
    // the render above.
    ASSERT_EQ (run (R"(render "$P" in.wav state.wav --state säved --block 1,0,77,4000)"_utf8), 0) << printed;
    EXPECT_TRUE (readSound ("state.wav") == hall);
}

TEST_P (CommandLine, TakesTheStepsOfAPictureInTheirOrder)
{
    ASSERT_EQ (run (R"(picture "$P" last.png --set mix=30 --print mix --play in.wav --picture first.png )"
                    R"(--wheel 286,356,-3 --print mix --stop --set mix=70 --print mix)"), 0) << printed;

    const auto lines = juce::StringArray::fromLines (printed.trim());
    // An assertion, because the lines are indexed below.
    ASSERT_EQ (lines.size(), 3) << printed;
    // Takes the number after "= " and ignores any unit that follows it.
    const auto getMix = [&] (int line) { return lines[line].fromFirstOccurrenceOf ("= ", false, false).getIntValue(); };
    EXPECT_EQ (getMix (0), 30);
    // Three notches down must lower the value. By how much is left to the control.
    EXPECT_LT (getMix (1), 30);
    EXPECT_EQ (getMix (2), 70);
    EXPECT_TRUE (getFile ("first.png").existsAsFile());
    EXPECT_FALSE (getFile ("first.png").hasIdenticalContentTo (getFile ("last.png")));
}

TEST_P (CommandLine, SaysWhatIsWrongAndWritesNothing)
{
    juce::AudioBuffer<float> surround (6, 100);
    // A new AudioBuffer holds undefined samples until it is cleared.
    surround.clear();
    writeSound ("six.wav", surround);

    // Code 2 stands for a command line that makes no sense, 1 for a sensible one that fails when
    // carried out. The file "printed" exists by the time the program looks for it, because the
    // shell creates it for the output first. The value nan has a case of its own, since it
    // compares false with both ends of a range.
    struct { const char* arguments; int exitCode; const char* message; } cases[] = {
        { "", 2, "should be a command" },
        { R"(render "$P" in.wav)", 2, "takes 3 file names" },
        { R"(render "$P" in.wav out --click 1,1)", 2, "is no option" },
        { R"(render "$P" in.wav out --set mix)", 2, "NAME=VALUE" },
        { R"(render "$P" in.wav out --block "")", 2, "above 0" },
        { R"(render "$P" in.wav out --block 64,-1)", 2, "no list of numbers" },
        { R"(picture "$P" last --picture out --key ctrl+nothing)", 2, "names no keys" },
        { R"(render in.wav in.wav out)", 1, "is no plug-in" },
        { R"(render "$P" missing.wav out)", 1, "There is no file" },
        { R"(render "$P" printed out)", 1, "is no sound file" },
        { R"(render "$P" six.wav out)", 1, "doesn't take 6 channels" },
        { R"(render "$P" in.wav missing/out)", 1, "could not be written" },
        { R"(render "$P" in.wav out --state in.wav)", 1, "is no saved state" },
        { R"(save "$P" out --set size=1)", 1, "has no parameter" },
        { R"(save "$P" out --set input=quad)", 1, "has no value" },
        { R"(save "$P" out --set mix=@50)", 1, "no normalised value" },
        { R"(save "$P" out --set mix=@nan)", 1, "no normalised value" },
    };

    for (const auto& c : cases)
    {
        EXPECT_EQ (run (c.arguments), c.exitCode) << c.arguments;
        EXPECT_TRUE (printed.contains (c.message)) << c.arguments << "\n" << printed;
        // All cases share the name "out", so a file left by one would fail the later ones too.
        EXPECT_FALSE (getFile ("out").exists()) << c.arguments;
    }
}
