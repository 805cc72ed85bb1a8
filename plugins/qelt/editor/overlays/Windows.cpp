#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include "qelt/editor/overlays/Windows.h"

namespace qelt
{

/** The window that the window manager knows: for an editor, one of the host's. 0 if there is none. */
static ::Window findManagedWindow (::Display* display, ::Window window)
{
    auto& x = *juce::X11Symbols::getInstance();
    const auto state = x.xInternAtom (display, "WM_STATE", False);

    while (window != 0)
    {
        if (juce::XWindowSystemUtilities::GetXProperty (display, window, state, 0, 2, false, state).success)
            return window;

        ::Window root = 0, parent = 0, * children = nullptr;
        unsigned int numChildren = 0;

        if (x.xQueryTree (display, window, &root, &parent, &children, &numChildren) != 0 && children != nullptr)
            x.xFree (children);

        window = parent;
    }

    return 0;
}

/** Call it before the window is shown. Hosts keep their plug-in windows above ordinary ones, where a modal window would
    block the editor without being seen. */
static void keepAbove (juce::Component& window, juce::Component& owner)
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();

    if (display == nullptr || window.getWindowHandle() == nullptr)
        return;

    const juce::XWindowSystemUtilities::ScopedXLock lock;

    if (const auto managed = findManagedWindow (display, ::Window (owner.getWindowHandle())); managed != 0)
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

bool isWindowHidden (juce::Component& component)
{
    const auto window = ::Window (component.getWindowHandle());

    if (window == 0)
        return false;

    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    XWindowAttributes attributes;

    return juce::X11Symbols::getInstance()->xGetWindowAttributes (display, window, &attributes) != 0
        && attributes.map_state != IsViewable;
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

//==============================================================================
QeltDialog::QeltDialog (std::unique_ptr<WindowOverlay> content, juce::Component& owner, float scale, bool resizable,
                        const juce::String& windowState)
    : DocumentWindow (content->getName(), juce::Colour (0xffeeeeee), closeButton, false),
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
    keepAbove (*this, owner);
    setVisible (true);
    enterModalState();
}

QeltDialog::~QeltDialog()
{
    clearContentComponent();
    removeFromDesktop();
    setLookAndFeel (nullptr);
}

void QeltDialog::setScale (float scale)
{
    lookAndFeel.scale = scale;
    setTitleBarHeight (toPixels (30, scale));

    // A new title bar has squeezed the overlay; a new scale gives it its size again, and the window follows.
    overlay.setScale (scale);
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
    window.reset (juce::LookAndFeel::getDefaultLookAndFeel().createAlertWindow (
        title, message, button, "Cancel", {}, juce::MessageBoxIconType::NoIcon, onYes != nullptr ? 2 : 1, &owner));

    window->setOpaque (! canShowTransparentWindows());
    keepAbove (*window, owner);

    const auto finish = [this, shown = juce::Component::SafePointer (window.get()), onYes] (int result)
    {
        // While the window lives, so does this object.
        if (shown == nullptr)
            return;

        dismiss();

        if (result != 0 && onYes != nullptr)
            onYes();
    };

    window->enterModalState (true, juce::ModalCallbackFunction::create (finish));
}

} // namespace qelt
