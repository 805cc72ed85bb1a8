#pragma once
#include "qelt/editor/overlays/AbstractOverlay.h"
#include "qelt/editor/overlays/OwnedWindow.h"

/** The windows that an editor opens beside its own. None of them runs a modal loop. */
namespace qelt
{

/** A modal window around an overlay, above its owner's window. The overlay hears of the close button and of Escape. */
class QeltDialog : public juce::DocumentWindow,
                   public OwnedWindow
{
public:
    /** Shows itself where the window state (getWindowStateAsString) says, or else over the middle of the owner. */
    QeltDialog (std::unique_ptr<WindowOverlay>, juce::Component& owner, float scale, bool resizable = false,
                const juce::String& windowState = {}, bool hideFromTaskbar = true);
    ~QeltDialog() override;

    /** Shows the dialog again after it was hidden with the owner, which may have got another window of the host's. */
    void showAbove (juce::Component& owner);

    WindowOverlay& getOverlay() const           { return overlay; }

    /** The scale of the title bar and the overlay. */
    void setScale (float);

    void closeButtonPressed() override          { overlay.userTriedToClose(); }
    bool keyPressed (const juce::KeyPress&) override;
    bool canModalEventBeSentToComponent (const Component* c) override   { return ! isBlocked (*c); }
    void inputAttemptWhenModal() override       { raiseBlockingWindow(); }
    int getDesktopWindowStyleFlags() const override;
    float getDesktopScaleFactor() const override;

private:
    LookAndFeelOverlay lookAndFeel;
    WindowOverlay& overlay;
    const float hostScale;
    const bool hideFromTaskbar;
};

/** Gives the keyboard back when a dialog, a message or a file window has closed: to the window that it interrupted, or
    else to its owner. */
class KeyboardReturn : private juce::Timer
{
public:
    explicit KeyboardReturn (juce::Component& ownerToUse) : owner (ownerToUse) {}

    void start();

private:
    void timerCallback() override;

    juce::Component& owner;
};

/** Shows one message box at a time. The box goes with this object, so that none outlives its editor. */
class AlertBox
{
public:
    explicit AlertBox (juce::Component& ownerToUse);
    ~AlertBox();

    void show (const juce::String& title, const juce::String& message, const juce::String& button = "Ok");

    /** Calls the function if the user agrees; the other button is "Cancel". */
    void ask (const juce::String& title, const juce::String& question, const juce::String& yesButton,
              std::function<void()> onYes);

    void dismiss();

private:
    struct Window;

    void open (const juce::String& title, const juce::String& message, const juce::String& button,
               std::function<void()> onYes);

    juce::Component& owner;
    KeyboardReturn keyboardReturn;
    std::unique_ptr<Window> window;
};

/** Lets the user choose a file, in the desktop's own window where there is one. Shows one window at a time, which goes
    with this object. */
class FileWindow
{
public:
    explicit FileWindow (juce::Component& ownerToUse);
    ~FileWindow();

    /** Begins in the folder, or in the user's home if that isn't there. The flags are juce::FileBrowserComponent's. The
        function isn't called if the user cancels. */
    void show (const juce::String& title, const juce::File& folder, const juce::String& wildcard, int flags,
               std::function<void (const juce::File&)> onChosen);

private:
    struct Browser;

    juce::Component& owner;
    KeyboardReturn keyboardReturn;
    std::unique_ptr<juce::FileChooser> desktopsOwn;
    std::unique_ptr<Browser> browser;
};

/** In the user's browser or mail program. An empty address opens nothing. The address passes through a shell: give only
    constants, and parameters that URL::withParameter has escaped. */
void openLink (const juce::URL&);

/** For a file from a save dialog: without its extension the open dialog wouldn't list it. The user has not agreed to
    replace a file of the longer name, so such a name gets a number. */
juce::File withRequiredExtension (const juce::File&, const juce::String& extension);

} // namespace qelt
