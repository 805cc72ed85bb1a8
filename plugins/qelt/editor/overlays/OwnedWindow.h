#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace qelt
{

/** A modal window of an editor. JUCE's modal windows block all others of the process, where other instances have their
    editors. This one blocks its own editor and what that has opened before; see isBlocked. */
class OwnedWindow
{
public:
    /** The owner is the editor, or a component in one of its windows. */
    explicit OwnedWindow (juce::Component* ownerToUse) : owner (ownerToUse) {}
    virtual ~OwnedWindow() = default;

    /** The newest such window of the editor to which the component belongs, or null. */
    static juce::Component* findNewest (const juce::Component&);

protected:
    /** The answer for canModalEventBeSentToComponent. JUCE asks only the newest modal window of all editors. */
    static bool isBlocked (const juce::Component&);

    /** The answer for inputAttemptWhenModal: raises the window that blocks the clicked component, which may belong to
        another editor than the newest one. */
    static void raiseBlockingWindow();

private:
    static const juce::Component* findEditorWindow (const juce::Component&);

    const juce::Component::SafePointer<juce::Component> owner;
};

} // namespace qelt
