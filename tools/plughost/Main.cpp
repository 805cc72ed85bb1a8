/*
 * Turns a command line into one run of a plug-in. run checks the words against a table of
 * commands, applies the options to a HostedPlugin in the order given, and then lists, saves or
 * renders. Pictures go another way: main first tries to start the program again on a virtual
 * screen, and run hands the options to EditorSteps. Exceptions travel up to main, which makes exit
 * code 2 of a UsageError and 1 of the others. JUCE lives only in main's inner block, so plug-ins
 * must be used within it.
 */
#include "EditorSteps.h"
#include "EditorWindow.h"
#include "Files.h"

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
    "plughost picture PLUGIN OUT.png [STEP]...\n"
    "    Opens the editor on a screen of its own, takes the steps in their order, and takes a picture of the editor\n"
    "    with its menus, dialogs and tips. X and Y are pixels of that picture. The steps:\n"
    "    --set NAME=VALUE, --state FILE  before the editor opens, if no other step stands before them\n"
    "    --print NAME                    prints the value of a parameter\n"
    "    --play IN.wav                   plays the sound in real time, in a loop; the next step comes a second later\n"
    "    --stop                          ends the sound: the plug-in gets silence\n"
    "    --click X,Y, --double-click X,Y, --right-click X,Y\n"
    "    --drag X,Y,X,Y\n"
    "    --hover X,Y                     moves the pointer there, and rests long enough for a tip\n"
    "    --press X,Y, --release          the left button, for pictures while it is down\n"
    "    --wheel X,Y,NOTCHES             upwards, or downwards if negative\n"
    "    --key ctrl+c                    keys by their X11 names (Return, Escape, Up, F1), and ctrl, shift and alt\n"
    "    --hold ctrl+alt                 keeps these keys down until the next --hold; \"--hold none\" lets go\n"
    "    --type TEXT\n"
    "    --wait MILLISECONDS\n"
    "    --picture FILE.png              a further picture\n"
    "\n"
    "PLUGIN is a VST2 or VST3 plug-in. A VALUE is a text as the plug-in shows it, or @0.5 for a normalised one.\n"
    "The exit code is 0 when it is done, 1 when it failed, and 2 for a command line that makes no sense.\n";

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

    // The latency is known for certain only once the plug-in is prepared, so this comes before it
    // is printed. The buses above are shown as the plug-in has them by itself.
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
        // Up to 12 texts are listed in full; from 13 on only the first and the last are shown.
        // There is at least one, as getTexts always adds the first it meets.
        const auto range = texts.size() <= 12 ? texts.joinIntoString (" | ")
                                              : texts[0] + " ... " + texts[texts.size() - 1];
        std::cout << "parameter " << i << ": " << parameter->getName (1000) << " = " << values[i]
                  << "  [" << range << "]\n";
        ++i;
    }
}

static void run (const juce::StringArray& arguments)
{
    // For each command, the number of file names, the plug-in's own included, and the options it
    // knows.
    const std::map<juce::String, std::pair<int, juce::StringArray>> commands {
        { "list",    { 1, {} } },
        { "render",  { 3, { "--set", "--state", "--block" } } },
        { "save",    { 2, { "--set", "--state" } } },
        { "picture", { 2, EditorSteps::getOptionNames() } },
    };

    // JUCE gives an empty string for an index that is out of range, so a call without arguments
    // ends in the usage error too.
    const auto command = commands.find (arguments[0]);

    if (command == commands.end())
        throw UsageError ("The first word should be a command.");

    const auto& [fileCount, knownOptions] = command->second;
    std::vector<juce::File> files;
    std::vector<Option> options;

    // An option that takes a value swallows the next word, even one that begins with "--". If
    // there is no next word, the increment reaches the size, the condition fails and the last
    // branch reports it. File names may stand before, between or after the options.
    for (int i = 1; i < arguments.size(); ++i)
    {
        if (! arguments[i].startsWith ("--"))
            files.push_back (toFile (arguments[i]));
        else if (const auto name = arguments[i]; knownOptions.contains (name) && ! EditorSteps::takesValue (name))
            options.push_back ({ name, {} });
        else if (knownOptions.contains (name) && ++i < arguments.size())
            options.push_back ({ name, arguments[i] });
        else
            throw UsageError ("\"" + name + "\" is no option of \"" + arguments[0] + "\", or lacks its value.");
    }

    if ((int) files.size() != fileCount)
        throw UsageError ("\"" + arguments[0] + "\" takes " + juce::String (fileCount)
                          + (fileCount == 1 ? " file name." : " file names."));

    if (command->first == "picture")
    {
        // The picture named as a file becomes the last step, taken after those the user gave.
        options.push_back ({ "--picture", files[1].getFullPathName() });
        return EditorSteps (options).run (files[0]);
    }

    HostedPlugin plugin (files[0]);
    std::vector<int> blockSizes { 512 };

    // The order counts: a --set after --state changes the loaded state, while a --state after
    // --set loads over the earlier value.
    for (const auto& option : options)
    {
        if (option.name == "--set")
        {
            const auto [name, value] = parseAssignment (option.value);
            plugin.setParameter (name, value);
        }
        else if (option.name == "--state")
        {
            plugin.loadState (toFile (option.value));
        }
        else
        {
            // Only --block is left here, since the table let no other option through. Sizes of 0
            // are allowed, to try a plug-in with empty blocks.
            blockSizes = parseNumbers (option.value, 0);
        }
    }

    // One size must be above 0, or render would never get past its first position. This also
    // catches an empty list.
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
    else
    {
        const auto input = readSound (files[1]);
        // The output file is written only after the rendering has succeeded, so a failure on the
        // way leaves no new file.
        writeSound (files[2], { plugin.render (input.samples, input.sampleRate, blockSizes), input.sampleRate });
    }
}

/** Starts this program again on a virtual screen, where no other window is in the way and the user's mouse stays where
    it is. Returns only if there is no xvfb-run. */
static void runOnOwnScreen (char** argv)
{
    // The new process inherits this variable. By it, main knows that it is already on its own
    // screen and doesn't start itself once more.
    setenv ("PLUGHOST_OWN_SCREEN", "1", 1);
    // With -a xvfb-run looks for a free display number, so several runs can go on at once. With
    // -noreset the server keeps its state when its last client leaves.
    std::vector<const char*> command { "xvfb-run", "-a", "-s", "-screen 0 2560x1600x24 -noreset" };

    // This copies the program's own name too, which xvfb-run needs as the command to start.
    for (; *argv != nullptr; ++argv)
        command.push_back (*argv);

    // execvp finds the end of the list by this null pointer.
    command.push_back (nullptr);
    // On success this process is replaced, and nothing after this line runs.
    execvp (command[0], const_cast<char**> (command.data()));
}

int main (int argc, char** argv)
{
    // The program's name is left out, so the command is at index 0.
    juce::StringArray arguments;

    for (int i = 1; i < argc; ++i)
        arguments.add (juce::String::fromUTF8 (argv[i]));

    if (arguments[0] == "--help")
    {
        std::cout << usage;
        return 0;
    }

    // This stands before JUCE starts, because a successful restart runs no destructors here.
    if (arguments[0] == "picture" && getenv ("PLUGHOST_OWN_SCREEN") == nullptr)
    {
        runOnOwnScreen (argv);

        // Without xvfb-run the user's own display will do, if there is one.
        if (! EditorWindow::isDisplayAvailable())
        {
            std::cerr << "A picture needs a display, or xvfb-run (Debian package xvfb) to make one.\n";
            return 1;
        }
    }

    // JUCE tells its log about each plug-in it loads.
    struct : juce::Logger { void logMessage (const juce::String&) override { } } silentLogger;
    // JUCE doesn't own the logger but keeps the pointer, so it has to be taken back below before
    // the object goes.
    juce::Logger::setCurrentLogger (&silentLogger);
    int result = 0;

    {
        // The block ends JUCE before the logger is taken away, so what is logged during the
        // shutdown is silenced too.
        const juce::ScopedJuceInitialiser_GUI juce;

        // UsageError is a runtime_error, so its handler must stand before the one for
        // std::exception, or code 2 would never be returned.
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
