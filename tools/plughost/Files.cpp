/*
 * Reads sound files into float buffers, and writes sounds as WAV and pictures as PNG. Both writers
 * build the whole file in memory and pass it to writeFile in one piece, so an encoder doesn't
 * touch the target itself. A failed replacement comes back as a juce::Result, which writeFile
 * turns into the exception that callers expect.
 */
#include "Files.h"
#include "common/SafeFile.h"

#include <stdexcept>

Sound readSound (const juce::File& file)
{
    const auto name = "\"" + file.getFullPathName().toStdString() + "\"";

    if (! file.existsAsFile())
        throw std::runtime_error ("There is no file " + name + ".");

    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    const std::unique_ptr<juce::AudioFormatReader> reader (formats.createReaderFor (file));

    if (reader == nullptr || reader->numChannels == 0 || reader->sampleRate < 1000 || reader->sampleRate > 2.0e6)
        throw std::runtime_error (name + " is no sound file that can be read.");

    // The limit of 1073741824 samples, over six hours at 48000 Hz, keeps the length within the int
    // that the buffer takes below.
    if (reader->lengthInSamples > 1 << 30)
        throw std::runtime_error (name + " is too long.");

    Sound sound { { (int) reader->numChannels, (int) reader->lengthInSamples }, reader->sampleRate };
    reader->read (&sound.samples, 0, sound.samples.getNumSamples(), 0, true, true);
    return sound;
}

static void writeFile (const juce::File& file, const juce::MemoryBlock& bytes)
{
    if (const auto result = common::replaceFile (file, bytes.getData(), bytes.getSize()); result.failed())
        throw std::runtime_error (result.getErrorMessage().toStdString());
}

void writeSound (const juce::File& file, const Sound& sound)
{
    juce::MemoryBlock bytes;
    // With false the stream starts at the beginning of the block instead of appending to it.
    auto stream = std::make_unique<juce::MemoryOutputStream> (bytes, false);
    std::unique_ptr<juce::AudioFormatWriter> writer (juce::WavAudioFormat().createWriterFor (
        stream.get(), sound.sampleRate, (unsigned) sound.samples.getNumChannels(), 32, {}, 0));

    if (writer == nullptr)
        throw std::runtime_error ("A WAV file can't hold this sound.");

    stream.release();    // the writer owns the stream now
    writer->writeFromAudioSampleBuffer (sound.samples, 0, sound.samples.getNumSamples());
    // The writer's destructor completes the header and deletes the stream, which trims the block
    // to what was written. Before that, bytes isn't a finished file.
    writer.reset();
    writeFile (file, bytes);
}

void writePicture (const juce::File& file, const juce::Image& picture)
{
    juce::MemoryOutputStream png;
    juce::PNGImageFormat().writeImageToStream (picture, png);
    writeFile (file, png.getMemoryBlock());
}
