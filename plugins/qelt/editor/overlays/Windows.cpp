#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include "qelt/editor/overlays/Windows.h"
#include "HostKeys.h"
#include "common/HiddenWindow.h"

namespace qelt
{

/** Call it before the window is shown. Hosts keep their plug-in windows above ordinary ones, where a modal window would
    block the editor without being seen. The same goes for a message that interrupts a dialog. */
static void keepAbove (juce::Component& window, juce::Component& owner)
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();

    if (display == nullptr || window.getWindowHandle() == nullptr || owner.getPeer() == nullptr)
        return;

    const auto* interrupted = OwnedWindow::findNewest (owner);
    const auto managed = interrupted != nullptr ? ::Window (interrupted->getWindowHandle())
                                                : juce::findManagedWindow (*owner.getPeer());
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    juce::X11Symbols::getInstance()->xChangeProperty (display, ::Window (window.getWindowHandle()),
                                                      XA_WM_TRANSIENT_FOR, XA_WINDOW, 32, PropModeReplace,
                                                      reinterpret_cast<const unsigned char*> (&managed), 1);
}

bool canShowTransparentWindows()
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();

    if (display == nullptr)
        return false;

    const juce::XWindowSystemUtilities::ScopedXLock lock;
    auto& x = *juce::X11Symbols::getInstance();
    const auto compositor = "_NET_WM_CM_S" + juce::String (x.xDefaultScreen (display));
    return x.xGetSelectionOwner (display, x.xInternAtom (display, compositor.toRawUTF8(), False)) != 0;
}

void deliverWaitingEvents (juce::Component& component)
{
    const auto window = ::Window (component.getWindowHandle());

    if (window == 0)
        return;

    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    auto& x = *juce::X11Symbols::getInstance();
    const juce::XWindowSystemUtilities::ScopedXLock lock;

    if (x.xEventsQueued (display, QueuedAlready) == 0)
        return;

    XEvent meaningless {};
    meaningless.xclient = { .type = ClientMessage, .window = window, .message_type = XA_INTEGER, .format = 32 };
    x.xSendEvent (display, window, False, NoEventMask, &meaningless);
    x.xFlush (display);
}

juce::File withRequiredExtension (const juce::File& file, const juce::String& extension)
{
    return file.hasFileExtension (extension)
             ? file : file.getSiblingFile (file.getFileName() + extension).getNonexistentSibling();
}

void openLink (const juce::URL& url)
{
    if (! url.isEmpty())
        url.launchInDefaultBrowser();
}

/** JUCE's own request bears the time of the window's last event, and counts for nothing once another window has had the
    keyboard since. */
static void focusWindow (juce::Component& component)
{
    const auto* peer = component.getPeer();

    if (peer == nullptr || peer->isFocused() || common::isWindowHidden (*peer))
        return;

    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    juce::X11Symbols::getInstance()->xSetInputFocus (display, ::Window (peer->getNativeHandle()), RevertToParent,
                                                     CurrentTime);
}

void giveKeyboardTo (juce::Component& owner)
{
    const auto give = [component = juce::Component::SafePointer (&owner)]
    {
        if (component == nullptr)
            return;

        auto* newest = OwnedWindow::findNewest (*component);
        auto& receiver = newest != nullptr ? *newest : *component;

        if (! receiver.hasKeyboardFocus (true))
            receiver.grabKeyboardFocus();

        focusWindow (receiver);
    };

    give();

    // When the closed window has gone, the window manager gives the keyboard to the host's window.
    juce::Timer::callAfterDelay (200, give);
}

//==============================================================================
QeltDialog::QeltDialog (std::unique_ptr<WindowOverlay> content, juce::Component& owner, float scale, bool resizable,
                        const juce::String& windowState)
    : DocumentWindow (content->getName(), juce::Colour (0xffeeeeee), closeButton, false),
      OwnedWindow (&owner),
      overlay (*content),
      hostScale (getApproximateScaleFactorForComponent (&owner))
{
    setLookAndFeel (&lookAndFeel);
    setTitleBarTextCentred (false);

    // The focus then goes on to the overlay's first control, so that a name can be typed at once.
    setWantsKeyboardFocus (false);
    setResizable (resizable, false);
    setScale (scale);
    setContentOwned (content.release(), true);

    if (const auto* display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay(); resizable && display)
        setResizeLimits (toPixels (400, scale), toPixels (260, scale),
                         juce::jmax (getWidth(), display->totalArea.getWidth()),
                         juce::jmax (getHeight(), display->totalArea.getHeight()));

    if (! restoreWindowStateFromString (windowState))
        centreAroundComponent (&owner, getWidth(), getHeight());

    addToDesktop();
    showAbove (owner);
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

QeltDialog::~QeltDialog()
{
    juce::Desktop::getInstance().removeFocusChangeListener (this);
    clearContentComponent();
    removeFromDesktop();
    setLookAndFeel (nullptr);
}

void QeltDialog::showAbove (juce::Component& owner)
{
    keepAbove (*this, owner);
    setVisible (true);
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
    if (key == juce::KeyPress::escapeKey)
        overlay.userTriedToClose();
    else if (key.isKeyCode (juce::KeyPress::tabKey))
        usesTab = true;

    // JUCE then moves the focus.
    return key == juce::KeyPress::escapeKey;
}

void QeltDialog::globalFocusChanged (Component* focused)
{
    focusOutline->setOwner (usesTab && isParentOf (focused) ? focused : nullptr);
}

int QeltDialog::getDesktopWindowStyleFlags() const
{
    return DocumentWindow::getDesktopWindowStyleFlags() & ~juce::ComponentPeer::windowAppearsOnTaskbar;
}

float QeltDialog::getDesktopScaleFactor() const
{
    return hostScale * juce::Desktop::getInstance().getGlobalScaleFactor();
}

//==============================================================================
/** Made as JUCE makes its own, but blocks nothing but its editor. */
struct AlertBox::Window : juce::AlertWindow, OwnedWindow
{
    Window (const juce::String& title, const juce::String& message, juce::Component& owner)
        : AlertWindow (title, message, juce::MessageBoxIconType::NoIcon, &owner), OwnedWindow (&owner) {}

    bool canModalEventBeSentToComponent (const Component* c) override   { return ! isBlocked (*c); }
    void inputAttemptWhenModal() override                               { raiseBlockingWindow(); }
};

AlertBox::AlertBox (juce::Component& ownerToUse) : owner (ownerToUse) {}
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
    window = std::make_unique<Window> (title, message, owner);

    // Return presses the button that has the keyboard. A question comes before something is lost, so that isn't "yes".
    if (onYes != nullptr)
    {
        window->addButton (button, 1);

        for (auto* part : window->getChildren())
            part->setExplicitFocusOrder (2);
    }

    window->addButton (onYes != nullptr ? "Cancel" : button, 0, juce::KeyPress (juce::KeyPress::escapeKey));
    window->setOpaque (! canShowTransparentWindows());
    keepAbove (*window, owner);

    const auto finish = [this, shown = juce::Component::SafePointer (window.get()), onYes] (int result)
    {
        // While the window lives, so does this object.
        if (shown == nullptr)
            return;

        dismiss();
        giveKeyboardTo (owner);

        if (result != 0 && onYes != nullptr)
            onYes();
    };

    window->enterModalState (true, juce::ModalCallbackFunction::create (finish));
}

} // namespace qelt
