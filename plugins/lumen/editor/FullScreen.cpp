#include "lumen/editor/FullScreen.h"
#include "HostKeys.h"
#include "common/HostWindow.h"

namespace qelt::lumen
{

/** JUCE's VST2 wrapper knows its editor only as its child, and closes it by deleting all children. This one then hands
    the editor in, to be deleted next. */
class FullScreen::Placeholder : public juce::Component
{
public:
    explicit Placeholder (FullScreen& ownerToUse) : owner (ownerToUse) {}

    ~Placeholder() override
    {
        if (std::exchange (owner.placeholder, nullptr) == nullptr)
            return;

        owner.leaveScreen();
        owner.editor.processor.editorBeingDeleted (&owner.editor);
        owner.savedParent->addChildComponent (owner.editor);
    }

private:
    FullScreen& owner;
};

/** The window that fills the screen. The editor in it keeps the scale that the host has asked for. */
class FullScreen::Window : public juce::Component
{
public:
    explicit Window (juce::AudioProcessorEditor& editorToShow) : editor (editorToShow)
    {
        setOpaque (true);
        addChildComponent (editor);
    }

    void resized() override                     { editor.setBounds (editor.getLocalArea (this, getLocalBounds())); }
    void userTriedToCloseWindow() override      { editor.userTriedToCloseWindow(); }

private:
    juce::AudioProcessorEditor& editor;
};

FullScreen::FullScreen (juce::AudioProcessorEditor& editorToShow)
    : editor (editorToShow), savedBounds (editor.getBounds()), savedParent (editor.getParentComponent())
{
    const auto* screen = juce::Desktop::getInstance().getDisplays().getDisplayForRect (editor.getScreenBounds());

    // First, so that OpenGL lets go while it still knows the host's window: JUCE would leave a dead listener there.
    editor.setVisible (false);
    window = std::make_unique<Window> (editor);

    if (savedParent != nullptr)
    {
        // The space bar still plays.
        if (const auto* peer = savedParent->getPeer())
            window->getProperties().set ("hostWindow", juce::int64 (juce::findManagedWindow (*peer)));

        savedParent->addChildComponent (placeholder = new Placeholder (*this));
    }

    window->setBounds (screen->totalArea);

    // JUCE makes a window without a shadow a pop-up, which gets no keys.
    window->addToDesktop (juce::ComponentPeer::windowAppearsOnTaskbar | juce::ComponentPeer::windowHasDropShadow);
    common::markAsFullScreen (*window);
    editor.setVisible (true);
    window->setVisible (true);
    window->toFront (true);
    startTimer (100);
}

FullScreen::~FullScreen()
{
    if (window != nullptr)
        leaveScreen();
}

static bool windowHasFocus (const juce::Component* component)
{
    const auto* peer = component != nullptr ? component->getPeer() : nullptr;
    return peer != nullptr && peer->isFocused();
}

/** Escape needs the keyboard. While the window opens, the host may take it back: the second click of a double click
    still goes there. Later the user may turn to any other window but the empty one that the editor has left. */
void FullScreen::timerCallback()
{
    const bool isOpening = openingTicksLeft > 0;

    if (isOpening)
        --openingTicksLeft;

    if ((isOpening || windowHasFocus (savedParent)) && ! windowHasFocus (&editor)
        && ! editor.isCurrentlyBlockedByAnotherModalComponent())
        window->toFront (true);
}

void FullScreen::leaveScreen()
{
    stopTimer();
    delete std::exchange (placeholder, nullptr);
    editor.setVisible (false);
    window.reset();
}

void FullScreen::returnToHost()
{
    leaveScreen();
    editor.setBounds (savedBounds);

    if (savedParent != nullptr)
        savedParent->addAndMakeVisible (editor);
}

} // namespace qelt::lumen
