/*
 * Opens the dialogs, message boxes and file windows of an editor as windows of their own. Each one
 * JUCE draws is put above the window it interrupts and then enters a modal state without a loop,
 * so its answer comes later through a callback. The callbacks of AlertBox and FileWindow first
 * check through a SafePointer that their window still exists. They then destroy it, start the
 * return of the keyboard and only after that call the function they were given, so that this
 * function can open the next window.
 */
#include "qelt/editor/overlays/Windows.h"
#include "common/HostWindow.h"

namespace qelt
{

/** Call it before the window is shown. A message that interrupts a dialog belongs above that. */
static void keepAboveWhatItBlocks (juce::Component& window, juce::Component& owner)
{
    const auto* interrupted = OwnedWindow::findNewest (owner);
    common::keepAbove (window, interrupted != nullptr ? *interrupted : owner);
}

juce::File withRequiredExtension (const juce::File& file, const juce::String& extension)
{
    // The extension includes its dot and must match in case. It is appended and not exchanged,
    // since a dot may belong to the name: with ".abc", "Bass 1.5" becomes "Bass 1.5.abc", or "Bass
    // 1.5 (2).abc" if that exists.
    return file.getFileExtension() == extension
             ? file : file.getSiblingFile (file.getFileName() + extension).getNonexistentSibling();
}

void openLink (const juce::URL& url)
{
    if (! url.isEmpty())
        url.launchInDefaultBrowser();
}

void KeyboardReturn::start()
{
    // One attempt at once, one after 200 ms. The direct call must come before startTimer, because
    // the callback stops the timer and would cancel the second attempt.
    timerCallback();

    // When the closed window has gone, the window manager gives the keyboard to the host's window.
    startTimer (200);
}

void KeyboardReturn::timerCallback()
{
    stopTimer();
    // Looked up anew at each attempt: if a further window has opened within the 200 ms, that one
    // gets the keyboard and not the owner.
    auto* newest = OwnedWindow::findNewest (owner);
    auto& receiver = newest != nullptr ? *newest : owner;

    // True also if a child has the focus, so that a text field in use doesn't lose it to its
    // window.
    if (! receiver.hasKeyboardFocus (true))
        receiver.grabKeyboardFocus();

    common::focusWindow (receiver);
}

//==============================================================================
QeltDialog::QeltDialog (std::unique_ptr<WindowOverlay> content, juce::Component& owner, float scale, bool resizable,
                        const juce::String& windowState, bool shouldHideFromTaskbar)
    : DocumentWindow (content->getName(), juce::Colour (0xffeeeeee), closeButton, false),
      OwnedWindow (&owner),
      overlay (*content),
      hostScale (getApproximateScaleFactorForComponent (&owner)),
      hideFromTaskbar (shouldHideFromTaskbar)
{
    setLookAndFeel (&lookAndFeel);
    setTitleBarTextCentred (false);

    // The focus then goes on to the overlay's first control, so that a name can be typed at once.
    setWantsKeyboardFocus (false);
    setResizable (resizable, false);
    setScale (scale);
    // The window owns the overlay from here on, and takes its size from it. The scale is therefore
    // set first, while the pointer still holds the overlay.
    setContentOwned (content.release(), true);

    // The upper limit is never below the present size: a dialog 1500 wide on a display of 1366 may
    // stay at 1500. The limits come before the restoring below, so that a stored size has to
    // respect them.
    if (const auto* display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay(); resizable && display)
        setResizeLimits (toPixels (400, scale), toPixels (260, scale),
                         juce::jmax (getWidth(), display->totalArea.getWidth()),
                         juce::jmax (getHeight(), display->totalArea.getHeight()));

    if (! restoreWindowStateFromString (windowState))
        centreAroundComponent (&owner, getWidth(), getHeight());

    // The base class was told not to do this in its constructor, where the overrides for style
    // flags and scale factor could not be reached and their fields were not yet set.
    addToDesktop();
    showAbove (owner);
}

QeltDialog::~QeltDialog()
{
    // Deletes the overlay while the window and its look-and-feel still exist. The reference to it
    // must not be used after this.
    clearContentComponent();
    removeFromDesktop();
    // The look-and-feel is a member and so is destroyed before the DocumentWindow base, which must
    // have let go of it by then.
    setLookAndFeel (nullptr);
}

void QeltDialog::showAbove (juce::Component& owner)
{
    keepAboveWhatItBlocks (*this, owner);
    setVisible (true);
    // JUCE ends the modal state of a component that is hidden, so it has to be entered again at
    // each showing, after the window has become visible.
    enterModalState();
}

void QeltDialog::setScale (float scale)
{
    lookAndFeel.scale = scale;
    setTitleBarHeight (toPixels (30, scale));

    // A new title bar has squeezed the overlay; a new scale gives it its size again, and the window follows.
    overlay.setScale (scale);
}

bool QeltDialog::keyPressed (const juce::KeyPress& key)
{
    if (key != juce::KeyPress::escapeKey)
        return false;

    overlay.userTriedToClose();
    return true;
}

int QeltDialog::getDesktopWindowStyleFlags() const
{
    const int flags = DocumentWindow::getDesktopWindowStyleFlags();
    return hideFromTaskbar ? flags & ~juce::ComponentPeer::windowAppearsOnTaskbar : flags;
}

float QeltDialog::getDesktopScaleFactor() const
{
    // The host's scale was measured without the global one, which is multiplied in again: an owner
    // drawn at 3 under a global scale of 2 gives 1.5 and then 3. It is measured once, when the
    // dialog is made.
    return hostScale * juce::Desktop::getInstance().getGlobalScaleFactor();
}

//==============================================================================
/** Made as JUCE makes its own, but blocks nothing but its editor. */
struct AlertBox::Window : juce::AlertWindow, OwnedWindow
{
    Window (const juce::String& title, const juce::String& message, juce::Component& owner)
        : AlertWindow (title, message, juce::MessageBoxIconType::NoIcon, &owner), OwnedWindow (&owner) {}

    // By default a modal component holds back the input of all other components that share this
    // copy of JUCE, which would include the editors of other instances.
    bool canModalEventBeSentToComponent (const Component* c) override   { return ! isBlocked (*c); }
    void inputAttemptWhenModal() override                               { raiseBlockingWindow(); }
};

AlertBox::AlertBox (juce::Component& ownerToUse) : owner (ownerToUse), keyboardReturn (ownerToUse) {}
AlertBox::~AlertBox() = default;
void AlertBox::dismiss()    { window.reset(); }

void AlertBox::show (const juce::String& title, const juce::String& message, const juce::String& button)
{
    open (title, message, button, nullptr);
}

void AlertBox::ask (const juce::String& title, const juce::String& question, const juce::String& yesButton,
                    std::function<void()> onYes)
{
    open (title, question, yesButton, std::move (onYes));
}

void AlertBox::open (const juce::String& title, const juce::String& message, const juce::String& button,
                     std::function<void()> onYes)
{
    // Replaces a box that is still open. The callback of the old one then finds its window gone,
    // so its question counts as unanswered.
    window = std::make_unique<Window> (title, message, owner);

    // Return presses the button that has the keyboard. A question comes before something is lost, so that isn't "yes".
    if (onYes != nullptr)
    {
        window->addButton (button, 1);

        // AlertWindow gives each button the focus order 1. Moving what exists so far to 2, before
        // "Cancel" is added, leaves "Cancel" first in line for the keyboard.
        for (auto* part : window->getChildren())
            part->setExplicitFocusOrder (2);
    }

    window->addButton (onYes != nullptr ? "Cancel" : button, 0, juce::KeyPress (juce::KeyPress::escapeKey));
    // May create the native window anew if it exists already, so it comes before the window is
    // placed above another.
    window->setOpaque (! common::canShowTransparentWindows());
    keepAboveWhatItBlocks (*window, owner);

    const auto finish = [this, shown = juce::Component::SafePointer (window.get()), onYes] (int result)
    {
        // While the window lives, so does this object.
        if (shown == nullptr)
            return;

        // Must precede onYes: a box that onYes opens through this object would otherwise be
        // destroyed here at once.
        dismiss();
        keyboardReturn.start();

        if (result != 0 && onYes != nullptr)
            onYes();
    };

    // JUCE is not asked to delete the window when it is dismissed, because the unique_ptr does
    // that.
    window->enterModalState (true, juce::ModalCallbackFunction::create (finish));
}

//==============================================================================
/** JUCE's file window, for desktops that have none. It blocks nothing but its editor. */
struct FileWindow::Browser
{
    struct Box : juce::FileChooserDialogBox, OwnedWindow
    {
        Box (const juce::String& title, juce::FileBrowserComponent& browser, bool warnsAboutOverwriting,
             juce::Component& owner)
            : FileChooserDialogBox (title, {}, browser, warnsAboutOverwriting,
                                    browser.findColour (juce::AlertWindow::backgroundColourId)),
              OwnedWindow (&owner) {}

        bool canModalEventBeSentToComponent (const Component* c) override   { return ! isBlocked (*c); }
        void inputAttemptWhenModal() override                               { raiseBlockingWindow(); }
    };

    Browser (const juce::String& title, const juce::File& folder, const juce::String& wildcard, int flags,
             juce::Component& owner)
        : filter (wildcard, {}, {}), files (flags, folder, &filter, nullptr),
          box (title, files, (flags & juce::FileBrowserComponent::warnAboutOverwriting) != 0, owner) {}

    // The order of these three matters: the file list uses the filter and the box uses the list,
    // so each is made after, and destroyed before, what it refers to.
    juce::WildcardFileFilter filter;
    juce::FileBrowserComponent files;
    Box box;
};

FileWindow::FileWindow (juce::Component& ownerToUse) : owner (ownerToUse), keyboardReturn (ownerToUse) {}
FileWindow::~FileWindow() = default;

void FileWindow::show (const juce::String& title, const juce::File& wantedFolder, const juce::String& wildcard,
                       int flags, std::function<void (const juce::File&)> onChosen)
{
    const auto folder = wantedFolder.isDirectory()
                          ? wantedFolder : juce::File::getSpecialLocation (juce::File::userHomeDirectory);
    flags |= juce::FileBrowserComponent::canSelectFiles;

    const auto finish = [this, onChosen] (const juce::File& chosen)
    {
        keyboardReturn.start();

        // An empty File means that the user cancelled, on both paths below.
        if (chosen != juce::File())
            onChosen (chosen);
    };

    if (juce::FileChooser::isPlatformDialogAvailable())
    {
        // A member, because the chooser has to live on after this function returns. It isn't
        // destroyed in its own callback, but by the next call or with this object.
        desktopsOwn = std::make_unique<juce::FileChooser> (title, folder, wildcard);
        desktopsOwn->launchAsync (flags, [finish] (const auto& chooser) { finish (chooser.getResult()); });
        return;
    }

    browser = std::make_unique<Browser> (title, folder, wildcard, flags, owner);
    browser->box.centreWithDefaultSize();
    keepAboveWhatItBlocks (browser->box, owner);

    const auto close = [this, shown = juce::Component::SafePointer (&browser->box), finish] (int result)
    {
        // While the window lives, so does this object.
        if (shown == nullptr)
            return;

        // Copied before the reset, which destroys the list that holds the selection.
        const auto chosen = result != 0 ? browser->files.getSelectedFile (0) : juce::File();
        browser.reset();
        finish (chosen);
    };

    browser->box.enterModalState (true, juce::ModalCallbackFunction::create (close));
}

} // namespace qelt
