/*
 * Turns command-line options into a list of functions and runs them in order on one plug-in. The
 * constructor finds each option's maker in stepMakers and calls it with the option's text, so
 * values are parsed there and stored in the returned step. Later, run() creates a Session and
 * passes it to every step. The Session is what the steps share: the plug-in, a player once
 * something is played, and a window that opens when a step first asks for it. File names and
 * parameter names meet the disk and the plug-in only when their step is taken.
 */
#include "EditorSteps.h"
#include "EditorWindow.h"
#include "Player.h"

#include <iostream>
#include <optional>

// The order of the members matters: they are destroyed from the last to the first, so the window
// and the player go before the plug-in they were made from.
struct EditorSteps::Session
{
    EditorWindow& getWindow()
    {
        if (! window)
        {
            // Painting comes before the focus, because X refuses the focus to a window that isn't
            // on the screen yet.
            window.emplace (plugin).waitUntilPainted();
            window->giveFocus();
        }

        return *window;
    }

    HostedPlugin plugin;
    std::optional<Player> player {};
    std::optional<EditorWindow> window {};
};

namespace
{

using Session = EditorSteps::Session;
using Step = EditorSteps::Step;
using Value = const juce::String&;

juce::Point<int> parsePoint (Value text)
{
    const auto n = parseNumbers (text, 0, 2);
    return { n[0], n[1] };
}

EditorWindow::Keys parseKeys (Value text)
{
    const auto keys = EditorWindow::parseKeys (text);

    // An empty list would press nothing without a word, so it is refused while the steps are still
    // being built.
    if (keys.empty())
        throw UsageError ("\"" + text + "\" names no keys.");

    return keys;
}

/** A step that calls a method of the window. */
template <typename Method, typename... Arguments>
Step onWindow (Method method, Arguments... arguments)
{
    // The arguments are captured by value, since the step runs long after its maker has returned.
    return [=] (Session& session) { (session.getWindow().*method) (arguments...); };
}

Step pause (int milliseconds)
{
    return [=] (Session& session)
    {
        // Called for its effect: the pause starts once the editor is open and painted.
        session.getWindow();
        runMessages (milliseconds);
    };
}

Step set (Value text)
{
    // The text is split while the step is made, so one without a value fails before the plug-in is
    // loaded. Whether the parameter exists shows when the step runs.
    return [parameter = parseAssignment (text)] (Session& s)
    {
        s.plugin.setParameter (parameter.name, parameter.value);
    };
}

Step loadState (Value path)
{
    // The path is a reference, but [=] copies the string it refers to.
    return [=] (Session& session) { session.plugin.loadState (toFile (path)); };
}

Step print (Value name)
{
    return [=] (Session& session)
    {
        // Input reaches the parameters through messages, so these run before the value is read.
        // This also opens the editor.
        pause (100) (session);
        std::cout << name << " = " << session.plugin.getParameter (name).getCurrentValueAsText() << std::endl;
    };
}

Step play (Value path)
{
    return [=] (Session& session)
    {
        session.getWindow();
        // A second --play destroys the player before it and starts a new one.
        session.player.emplace (session.plugin, readSound (toFile (path))).waitFor (1.0);
    };
}

Step stop (Value)
{
    return [] (Session& session)
    {
        // Without an earlier --play there is nothing to mute, and the step does nothing.
        if (session.player)
            session.player->mute();
    };
}

Step drag (Value text)
{
    // Only the start has to lie within the picture: press() checks it, but the moves that follow
    // are not checked.
    const auto n = parseNumbers (text, -10000, 4);    // a drag may end outside the window
    return onWindow (&EditorWindow::drag, juce::Point (n[0], n[1]), juce::Point (n[2], n[3]));
}

Step hover (Value text)
{
    return [position = parsePoint (text)] (Session& session)
    {
        session.getWindow().pointAt (position);
        // A tip appears only after the pointer has rested for a while.
        runMessages (1200);
    };
}

Step turnWheel (Value text)
{
    const auto n = parseNumbers (text, -1000, 3);
    return onWindow (&EditorWindow::turnWheel, juce::Point (n[0], n[1]), n[2]);
}

Step takePicture (Value path)
{
    return [=] (Session& session)
    {
        // Controls that poll their parameters need a moment to show the last step.
        pause (300) (session);
        writePicture (toFile (path), session.getWindow().takePictureOfScreen());
    };
}

using enum EditorWindow::MouseButton;

// The one list of options, from which getOptionNames reads too. A press or a hold lasts beyond its
// step, so a picture can show a button or key that is down. For --hold, "none" becomes an empty
// list, which lets go of all held keys.
const std::map<juce::String, Step (*) (Value)> stepMakers {
    { "--set",          set },
    { "--state",        loadState },
    { "--print",        print },
    { "--play",         play },
    { "--stop",         stop },
    { "--click",        [] (Value v) { return onWindow (&EditorWindow::click, parsePoint (v), left); } },
    { "--right-click",  [] (Value v) { return onWindow (&EditorWindow::click, parsePoint (v), right); } },
    { "--double-click", [] (Value v) { return onWindow (&EditorWindow::doubleClick, parsePoint (v)); } },
    { "--press",        [] (Value v) { return onWindow (&EditorWindow::press, parsePoint (v), left); } },
    { "--release",      [] (Value)   { return onWindow (&EditorWindow::release, left); } },
    { "--drag",         drag },
    { "--hover",        hover },
    { "--wheel",        turnWheel },
    { "--key",          [] (Value v) { return onWindow (&EditorWindow::strike, parseKeys (v)); } },
    { "--hold",         [] (Value v) { return onWindow (&EditorWindow::hold,
                                                        v == "none" ? EditorWindow::Keys() : parseKeys (v)); } },
    { "--type",         [] (Value v) { return onWindow (&EditorWindow::type, v); } },
    { "--wait",         [] (Value v) { return pause (parseNumbers (v, 0, 1)[0]); } },
    { "--picture",      takePicture },
};

} // namespace

juce::StringArray EditorSteps::getOptionNames()
{
    juce::StringArray names;

    for (const auto& [name, maker] : stepMakers)
        names.add (name);

    return names;
}

bool EditorSteps::takesValue (const juce::String& optionName)
{
    // These are the makers that ignore their value. A new one of that kind has to be added here as
    // well.
    return optionName != "--stop" && optionName != "--release";
}

EditorSteps::EditorSteps (const std::vector<Option>& options)
{
    // An unknown name makes at() throw std::out_of_range, so the options must have names from
    // getOptionNames.
    for (const auto& option : options)
        steps.push_back (stepMakers.at (option.name) (option.value));
}

void EditorSteps::run (const juce::File& plugin) const
{
    // Each run gets a new Session. If a step throws, the rest are skipped and the Session is taken
    // down.
    Session session { HostedPlugin (plugin) };

    for (const auto& step : steps)
        step (session);
}
