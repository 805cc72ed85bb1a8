#include "EditorWindow.h"
#include "common/SafeFile.h"

#include <iostream>
#include <stdexcept>
#include <unistd.h>

static const char* const usage =
    "plughost list PLUGIN\n"
    "    Parameters with their texts, programs, latency and buses.\n"
    "plughost render PLUGIN IN.wav OUT.wav [--set NAME=VALUE]... [--block N,N,...] [--state FILE]\n"
    "    Processes a sound file, in blocks of these sizes.\n"
    "plughost save PLUGIN FILE [--set NAME=VALUE]... [--state FILE]\n"
    "    Writes the plug-in's state, as --state reads it.\n"
    "plughost picture PLUGIN OUT.png [--set NAME=VALUE]... [--state FILE] [--play IN.wav]\n"
    "                 [--click X,Y]... [--drag X,Y,X,Y]...\n"
    "    Opens the editor, plays, clicks and drags in the order of the options, and takes its picture.\n"
    "\n"
    "PLUGIN is a VST2 or VST3 plug-in. A VALUE is a text as the plug-in shows it, or @0.5 for a normalised one.\n"
    "The exit code is 0 when it is done, 1 when it failed, and 2 for a command line that makes no sense.\n";

struct UsageError : std::runtime_error
{
    explicit UsageError (const juce::String& message) : std::runtime_error (message.toStdString()) {}
};

static juce::File toFile (const juce::String& path)
{
    return juce::File::getCurrentWorkingDirectory().getChildFile (path);
}

struct Option
{
    juce::String name, value;
};

/** Whole numbers between commas, none below `lowest`. */
static std::vector<int> parseNumbers (const juce::String& text, int lowest, size_t expectedCount = 0)
{
    std::vector<int> numbers;

    for (const auto& part : juce::StringArray::fromTokens (text, ",", {}))
    {
        const int number = part.getIntValue();

        if (juce::String (number) != part || number < lowest || number > 10000000)
            throw UsageError ("\"" + text + "\" is no list of numbers that will do.");

        numbers.push_back (number);
    }

    if (expectedCount != 0 && numbers.size() != expectedCount)
        throw UsageError ("\"" + text + "\" should be " + juce::String (expectedCount) + " numbers.");

    return numbers;
}

struct Sound
{
    juce::AudioBuffer<float> samples;
    double sampleRate = 0;
};

static Sound readSound (const juce::File& file)
{
    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    const std::unique_ptr<juce::AudioFormatReader> reader (formats.createReaderFor (file));
    const auto name = "\"" + file.getFullPathName().toStdString() + "\"";

    if (reader == nullptr || reader->numChannels == 0 || reader->sampleRate < 1000 || reader->sampleRate > 2.0e6)
        throw std::runtime_error (name + " is no sound file that can be read.");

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

/** Writes a WAV file in 32-bit floating point, so that nothing is lost. */
static void writeSound (const juce::File& file, const Sound& sound)
{
    juce::MemoryBlock bytes;
    auto stream = std::make_unique<juce::MemoryOutputStream> (bytes, false);
    std::unique_ptr<juce::AudioFormatWriter> writer (juce::WavAudioFormat().createWriterFor (
        stream.get(), sound.sampleRate, (unsigned) sound.samples.getNumChannels(), 32, {}, 0));

    if (writer == nullptr)
        throw std::runtime_error ("A WAV file can't hold this sound.");

    stream.release();    // the writer owns the stream now
    writer->writeFromAudioSampleBuffer (sound.samples, 0, sound.samples.getNumSamples());
    writer.reset();
    writeFile (file, bytes);
}

static void writePicture (const juce::File& file, const juce::Image& picture)
{
    juce::MemoryOutputStream png;
    juce::PNGImageFormat().writeImageToStream (picture, png);
    writeFile (file, png.getMemoryBlock());
}

static void list (HostedPlugin& plugin)
{
    auto& instance = plugin.getInstance();
    const auto description = instance.getPluginDescription();
    std::cout << description.name << " " << description.version << " (" << description.pluginFormatName << ") by "
              << description.manufacturerName << "\n";

    for (const bool isInput : { true, false })
        for (int i = 0; i < instance.getBusCount (isInput); ++i)
            std::cout << (isInput ? "input " : "output ") << instance.getBus (isInput, i)->getName() << ": "
                      << instance.getBus (isInput, i)->getCurrentLayout().getDescription() << "\n";

    plugin.prepare (2, 48000, 512);
    std::cout << "latency: " << instance.getLatencySamples() << " samples\n"
              << "tail: " << instance.getTailLengthSeconds() << " s\n";

    for (int i = 0; i < instance.getNumPrograms(); ++i)
        std::cout << "program " << i << ": " << instance.getProgramName (i) << "\n";

    // All values first: one parameter may move another.
    juce::StringArray values;

    for (auto* parameter : instance.getParameters())
        values.add ((parameter->getCurrentValueAsText() + " " + parameter->getLabel()).trim()
                    + " (@" + juce::String (parameter->getValue()) + ")");

    for (int i = 0; auto* parameter : instance.getParameters())
    {
        const auto texts = plugin.getTexts (*parameter);
        const auto range = texts.size() <= 12 ? texts.joinIntoString (" | ")
                                              : texts[0] + " ... " + texts[texts.size() - 1];
        std::cout << "parameter " << i << ": " << parameter->getName (1000) << " = " << values[i]
                  << "  [" << range << "]\n";
        ++i;
    }
}

/** Plays the sound in real time while the editor is open. */
static void play (HostedPlugin& plugin, const Sound& sound)
{
    constexpr int blockSize = 512;
    plugin.prepare (sound.samples.getNumChannels(), sound.sampleRate, blockSize);
    juce::AudioBuffer<float> block (plugin.getNumBlockChannels(), blockSize);
    const auto start = juce::Time::getMillisecondCounterHiRes();

    for (int position = 0; position + blockSize <= sound.samples.getNumSamples(); position += blockSize)
    {
        plugin.processBlock (block, sound.samples, position);
        const auto due = start + (position + blockSize) * 1000.0 / sound.sampleRate;
        runMessages (juce::jmax (1, juce::roundToInt (due - juce::Time::getMillisecondCounterHiRes())));
    }
}

static void takePicture (HostedPlugin& plugin, const juce::File& file, const std::vector<Option>& options)
{
    EditorWindow window (plugin);
    window.waitUntilPainted();

    for (const auto& option : options)
    {
        if (option.name == "--click")
        {
            const auto n = parseNumbers (option.value, 0, 2);
            window.click ({ n[0], n[1] });
        }
        else if (option.name == "--drag")
        {
            const auto n = parseNumbers (option.value, -10000, 4);      // a drag may end outside the window
            window.drag ({ n[0], n[1] }, { n[2], n[3] });
        }
        else if (option.name == "--play")
        {
            play (plugin, readSound (toFile (option.value)));
        }
    }

    writePicture (file, window.takePicture());
}

static void setParameter (HostedPlugin& plugin, const juce::String& assignment)
{
    const int equals = assignment.indexOfChar ('=');

    if (equals < 0)
        throw UsageError ("\"" + assignment + "\" should be NAME=VALUE.");

    plugin.setParameter (assignment.substring (0, equals), assignment.substring (equals + 1));
}

static void run (const juce::StringArray& arguments)
{
    const std::map<juce::String, std::pair<int, juce::StringArray>> commands {
        { "list",    { 1, {} } },
        { "render",  { 3, { "--set", "--state", "--block" } } },
        { "save",    { 2, { "--set", "--state" } } },
        { "picture", { 2, { "--set", "--state", "--play", "--click", "--drag" } } },
    };

    const auto command = commands.find (arguments[0]);

    if (command == commands.end())
        throw UsageError ("The first word should be a command.");

    const auto& [fileCount, knownOptions] = command->second;
    std::vector<juce::File> files;
    std::vector<Option> options;

    for (int i = 1; i < arguments.size(); ++i)
    {
        if (! arguments[i].startsWith ("--"))
            files.push_back (toFile (arguments[i]));
        else if (const auto name = arguments[i++]; knownOptions.contains (name) && i < arguments.size())
            options.push_back ({ name, arguments[i] });
        else
            throw UsageError ("\"" + name + "\" is no option of \"" + arguments[0] + "\", or lacks its value.");
    }

    if ((int) files.size() != fileCount)
        throw UsageError ("\"" + arguments[0] + "\" takes " + juce::String (fileCount)
                          + (fileCount == 1 ? " file name." : " file names."));

    HostedPlugin plugin (files[0]);
    std::vector<int> blockSizes { 512 };

    for (const auto& option : options)
    {
        if (option.name == "--set")
            setParameter (plugin, option.value);
        else if (option.name == "--state")
            plugin.loadState (toFile (option.value));
        else if (option.name == "--block")
            blockSizes = parseNumbers (option.value, 0);
    }

    if (std::ranges::none_of (blockSizes, [] (int size) { return size > 0; }))
        throw UsageError ("A block size must be above 0.");

    if (command->first == "list")
    {
        list (plugin);
    }
    else if (command->first == "save")
    {
        plugin.saveState (files[1]);
    }
    else if (command->first == "picture")
    {
        takePicture (plugin, files[1], options);
    }
    else
    {
        const auto input = readSound (files[1]);
        writeSound (files[2], { plugin.render (input.samples, input.sampleRate, blockSizes), input.sampleRate });
    }
}

/** Starts this program again on a virtual screen, where no other window is in the way and the user's mouse stays where
    it is. Returns only if there is no xvfb-run. */
static void runOnOwnScreen (char** argv)
{
    setenv ("PLUGHOST_OWN_SCREEN", "1", 1);
    std::vector<const char*> command { "xvfb-run", "-a", "-s", "-screen 0 2560x1600x24 -noreset" };

    for (; *argv != nullptr; ++argv)
        command.push_back (*argv);

    command.push_back (nullptr);
    execvp (command[0], const_cast<char**> (command.data()));
}

int main (int argc, char** argv)
{
    juce::StringArray arguments;

    for (int i = 1; i < argc; ++i)
        arguments.add (juce::String::fromUTF8 (argv[i]));

    if (arguments[0] == "--help")
    {
        std::cout << usage;
        return 0;
    }

    if (arguments[0] == "picture" && getenv ("PLUGHOST_OWN_SCREEN") == nullptr)
    {
        runOnOwnScreen (argv);

        if (! EditorWindow::isDisplayAvailable())
        {
            std::cerr << "A picture needs a display, or xvfb-run (Debian package xvfb) to make one.\n";
            return 1;
        }
    }

    // JUCE tells its log about each plug-in it loads.
    struct : juce::Logger { void logMessage (const juce::String&) override { } } silentLogger;
    juce::Logger::setCurrentLogger (&silentLogger);
    int result = 0;

    {
        const juce::ScopedJuceInitialiser_GUI juce;

        try
        {
            run (arguments);
        }
        catch (const UsageError& error)
        {
            std::cerr << error.what() << "\n" << usage;
            result = 2;
        }
        catch (const std::exception& error)
        {
            std::cerr << error.what() << "\n";
            result = 1;
        }
    }

    juce::Logger::setCurrentLogger (nullptr);
    return result;
}
