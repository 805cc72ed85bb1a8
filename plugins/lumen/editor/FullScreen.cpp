#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include "lumen/editor/FullScreen.h"
#include "HostKeys.h"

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

/** Before the window is shown. Otherwise the window manager keeps its panels above it. */
static void markAsFullScreen (juce::Component& window)
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    auto& x = *juce::X11Symbols::getInstance();
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    const auto state = x.xInternAtom (display, "_NET_WM_STATE_FULLSCREEN", False);

    x.xChangeProperty (display, ::Window (window.getWindowHandle()), x.xInternAtom (display, "_NET_WM_STATE", False),
                       XA_ATOM, 32, PropModeReplace, reinterpret_cast<const unsigned char*> (&state), 1);
}

FullScreen::FullScreen (juce::AudioProcessorEditor& editorToShow)
    : editor (editorToShow), savedBounds (editor.getBounds()), savedScale (editor.getTransform().mat00),
      savedParent (editor.getParentComponent())
{
    const auto* screen = juce::Desktop::getInstance().getDisplays().getDisplayForRect (editor.getScreenBounds());

    // First, so that OpenGL lets go while it still knows the host's window: JUCE would leave a dead listener there.
    editor.setVisible (false);

    if (savedParent != nullptr)
    {
        // The space bar still plays.
        if (const auto* peer = savedParent->getPeer())
            editor.getProperties().set ("hostWindow", juce::int64 (juce::findManagedWindow (*peer)));

        savedParent->removeChildComponent (&editor);
        savedParent->addChildComponent (placeholder = new Placeholder (*this));
    }

    // A window of its own has the scale of its screen, not the one that the host has asked for.
    editor.setScaleFactor (1.0f);
    editor.setBounds (screen->totalArea);

    // JUCE makes a window without a shadow a pop-up, which gets no keys.
    editor.addToDesktop (juce::ComponentPeer::windowAppearsOnTaskbar | juce::ComponentPeer::windowHasDropShadow);
    markAsFullScreen (editor);
    editor.setVisible (true);
    editor.toFront (true);
    startTimer (100);
}

FullScreen::~FullScreen()
{
    if (placeholder != nullptr)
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
        editor.toFront (true);
}

void FullScreen::leaveScreen()
{
    stopTimer();
    delete std::exchange (placeholder, nullptr);
    editor.setVisible (false);
    editor.removeFromDesktop();
    editor.getProperties().remove ("hostWindow");
}

void FullScreen::returnToHost()
{
    leaveScreen();
    editor.setScaleFactor (savedScale);
    editor.setBounds (savedBounds);

    if (savedParent != nullptr)
        savedParent->addAndMakeVisible (editor);
}

} // namespace qelt::lumen
