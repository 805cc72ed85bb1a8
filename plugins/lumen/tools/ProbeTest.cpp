/*
 * Runs the probe as a separate process on files made for it, and compares its text and exit code
 * with what is expected. The test first writes sounds, slope programs and a text posing as a sound
 * to the home folder. It then goes through a table of command lines, and at the end loads the
 * picture that the first of them has drawn.
 */
#include "testing/Signals.h"
#include <gtest/gtest.h>
#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_graphics/juce_graphics.h>

static juce::File getFile (const juce::String& name)
{
    return juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile (name);
}

// Writes a mono file at 48 kHz. The writer takes over the released stream, and its destruction on
// return completes the file before a probe reads it.
static void writeSound (const juce::String& name, const std::vector<float>& samples)
{
    const auto* channel = samples.data();
    const std::unique_ptr<juce::AudioFormatWriter> writer (
        juce::WavAudioFormat().createWriterFor (getFile (name).createOutputStream().release(), 48000.0, 1, 32, {}, 0));
    writer->writeFromFloatArrays (&channel, 1, int (samples.size()));
}

TEST (Probe, ShowsWhatIsInAFileOrSaysWhyNot)
{
    const auto loud = juce::String::fromUTF8 ("Töne.wav");
    writeSound (loud, makeSine<float> (0.5, 24000, 100.0, 48000.0));
    std::vector<float> samples (48000);
    writeSound ("silence.wav", samples);
    samples[0] = 1.0f;
    writeSound ("impulse.wav", samples);

    // A tone at 5 kHz, and a lower one at 1 kHz with more power in all, since it wavers.
    for (size_t i = 0; i < samples.size(); ++i)
    {
        const double angle = 2.0 * std::numbers::pi * double (i) / 48000.0;
        // The wavering adds two tones of 0.4 * 1.3 / 2 = 0.26, 12 Hz to each side of 1 kHz.
        // Together that is 0.16 + 2 * 0.0676 = 0.295, or -5.3 dB, against 0.45 squared = 0.2025,
        // or -6.9 dB, at 5 kHz.
        samples[i] = float (0.45 * std::sin (5000.0 * angle)
                            + 0.4 * std::sin (1000.0 * angle) * (1.0 + 1.3 * std::sin (12.0 * angle)));
    }

    writeSound ("wavering.wav", samples);
    getFile ("louder.js").replaceWithText ("function main(f) { return 10 }");
    getFile ("text.wav").replaceWithText ("no sound");
    getFile ("endless.js").replaceWithText ("function main(f) { for (;;); }");

    // The sine's amplitude of 0.5 is -6.0 dB. A-weighting takes 19.1 dB off at 100 Hz, which
    // leaves -25.1, and louder.js adds 10, which gives 4.0.
    const struct { juce::StringArray arguments; const char* output; int exitCode; } cases[] = {
        { { loud, "picture.png" },                                  "100.0 Hz     -6.0 dB",     0 },
        { { loud, "fftPrecision=High", "fftWindowTypeParam=Hann" }, "Hz     -6.0 dB",           0 },
        { { loud, "fftWeighting=A-weighting" },                     "Hz    -25.1 dB",           0 },
        { { loud, "louder.js" },                                    "100.0 Hz      4.0 dB",     0 },
        { { loud, "plotVisible_0=Off", "plotVisible_1=Off" },       "100.0 Hz     -6.0 dB",     0 },
        { { "silence.wav" },                                        "peaks\n\nThird octaves",   0 },
        { { loud, "endless.js" },                                   "Execution timed-out",      1 },
        { { loud, "fftPrecision=Best" },                            "sets no parameter",        1 },
        { { "impulse.wav" },                                        " 20 Hz   -80.1 dB",        0 },
        { { "wavering.wav" },                                       "-5.3 dB\n    5000.0 Hz",   0 },
        { { "missing.wav" },                                        "There is no file",         1 },
        { { "text.wav" },                                           "is no WAV or AIFF file",   1 },
        { { loud, "silence.wav" },                                  "lumen-probe SOUND",        1 },
    };

    for (const auto& c : cases)
    {
        // In the home folder, where the files are.
        juce::StringArray command { "sh", "-c", "cd && \"$0\" \"$@\"; echo exit code $?", PROBE };
        // The shell sees PROBE as $0 and these as $@, so each argument stays one word.
        command.addArray (c.arguments);
        juce::ChildProcess probe;
        ASSERT_TRUE (probe.start (command));
        const auto output = probe.readAllProcessOutput();
        EXPECT_TRUE (output.contains (c.output) && output.contains ("exit code " + juce::String (c.exitCode)))
            << c.arguments.joinIntoString (" ") << "\n" << output;
    }

    EXPECT_EQ (juce::ImageFileFormat::loadFrom (getFile ("picture.png")).getWidth(), 1200);
}
