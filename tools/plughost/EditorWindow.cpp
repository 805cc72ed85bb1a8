/*
 * Shows a plug-in's editor on the desktop and uses it from outside, as a person would. Pointer,
 * button and key events are sent to the X server through XTest on a connection of its own, and
 * pictures are read back from the server's windows. The events reach the plug-in on JUCE's
 * connection, so the input methods let messages run after sending. After construction,
 * waitUntilPainted comes first, then giveFocus, then input. Positions are checked against the same
 * area that a picture of the screen covers.
 */
#include "EditorWindow.h"

#include <stdexcept>

#include <X11/XKBlib.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>

/** A virtual screen starts anew when its last program has left, and refuses new ones for that moment. */
static Display* openDisplay()
{
    // Twenty attempts, 100 ms apart, take about two seconds. Without DISPLAY the loop never starts
    // and the answer is immediate.
    for (int attempt = 0; attempt < 20 && getenv ("DISPLAY") != nullptr; ++attempt)
    {
        if (auto* display = XOpenDisplay (nullptr))
            return display;

        juce::Thread::sleep (100);
    }

    return nullptr;
}

bool EditorWindow::isDisplayAvailable()
{
    auto* display = openDisplay();

    if (display != nullptr)
        XCloseDisplay (display);

    return display != nullptr;
}

EditorWindow::EditorWindow (HostedPlugin& plugin)
{
    display = openDisplay();

    if (display == nullptr)
        throw std::runtime_error ("An editor needs a display, and there is none.");

    editor.reset (plugin.getInstance().createEditorIfNeeded());

    if (editor == nullptr)
    {
        // The destructor doesn't run for an object whose constructor throws, so the connection is
        // closed here.
        XCloseDisplay (display);
        throw std::runtime_error ("The plug-in has no editor.");
    }

    // Style 0 asks for no title bar or border. With the window at 0, 0, a pixel of the editor has
    // the same position on the screen.
    editor->addToDesktop (0);
    editor->setTopLeftPosition (0, 0);
    editor->setVisible (true);
}

EditorWindow::~EditorWindow()
{
    // The server would keep held keys down after this connection closes. Letting go needs both the
    // display and the editor's messages, so it comes first.
    hold ({});
    editor.reset();
    XCloseDisplay (display);
}

static bool isBlank (const juce::Image& picture)
{
    // One pixel unlike the top left one is enough to count as drawn.
    for (int y = 0; y < picture.getHeight(); ++y)
        for (int x = 0; x < picture.getWidth(); ++x)
            if (picture.getPixelAt (x, y) != picture.getPixelAt (0, 0))
                return false;

    return true;
}

void EditorWindow::waitUntilPainted()
{
    // 600 rounds of 100 ms allow at least a minute before giving up.
    for (int attempt = 0; attempt < 600; ++attempt)
    {
        runMessages (100);

        XWindowAttributes window {};
        // The window's state is asked first, since reading the pixels of a window that isn't on
        // the screen is an X error. The && below keeps takePicture from being called then.
        XGetWindowAttributes (display, (Window) editor->getPeer()->getNativeHandle(), &window);

        // Controls that poll their parameters need a moment more.
        if (window.map_state == IsViewable && ! isBlank (takePicture()))
            return runMessages (400);
    }

    throw std::runtime_error ("The editor draws nothing.");
}

//==============================================================================
/** The children of a window that are on the screen, with their bounds within it. */
static std::vector<std::pair<Window, juce::Rectangle<int>>> getVisibleChildren (Display* display, Window parent)
{
    std::vector<std::pair<Window, juce::Rectangle<int>>> visible;
    Window root, above, *children = nullptr;
    unsigned count = 0;
    XQueryTree (display, parent, &root, &above, &children, &count);

    // A window can vanish after it was listed, and is skipped if its attributes can't be had.
    // Windows that aren't InputOutput have no pixels.
    for (unsigned i = 0; i < count; ++i)
        if (XWindowAttributes a {}; XGetWindowAttributes (display, children[i], &a) != 0)
            if (a.map_state == IsViewable && a.c_class == InputOutput)
                visible.push_back ({ children[i], { a.x, a.y, a.width, a.height } });

    XFree (children);
    return visible;
}

void EditorWindow::giveFocus()
{
    // The plug-in draws into a window of its own, inside the host's windows. An OpenGL view lies deeper still.
    auto window = (Window) editor->getPeer()->getNativeHandle();

    // Goes down as long as the first visible child is at least as large as the editor. In an
    // editor of 600 x 400, a child of 600 x 400 is entered, but if its own first child is 20 x 20
    // the search stops, and the larger one gets the focus.
    for (;;)
    {
        const auto children = getVisibleChildren (display, window);

        if (children.empty() || children.front().second.getWidth() < editor->getWidth()
            || children.front().second.getHeight() < editor->getHeight())
            break;

        window = children.front().first;
    }

    XSetInputFocus (display, window, RevertToPointerRoot, CurrentTime);
    settle();
}

juce::Rectangle<int> EditorWindow::getAreaInUse() const
{
    // Starts with the editor and grows to include each visible top-level window. With an editor of
    // 600 x 400, a menu of 120 x 200 at 550, 380 makes it 670 x 580. The result is cut to the
    // screen, because pixels beyond it can't be read.
    auto area = editor->getScreenBounds();

    for (const auto& [window, bounds] : getVisibleChildren (display, DefaultRootWindow (display)))
        area = area.getUnion (bounds);

    const int screen = DefaultScreen (display);
    return area.getIntersection ({ DisplayWidth (display, screen), DisplayHeight (display, screen) });
}

void EditorWindow::settle()
{
    // XSync returns once the server has processed the events. The plug-in sees them only when
    // messages run.
    XSync (display, False);
    runMessages (30);
}

//==============================================================================
void EditorWindow::moveMouse (juce::Point<int> position)
{
    XTestFakeMotionEvent (display, -1, position.x, position.y, CurrentTime);
    settle();
}

void EditorWindow::sendClicks (unsigned button, int count)
{
    // Even rounds press and odd ones release, so a count of 2 sends down, up, down, up with no
    // wait in between.
    for (int i = 0; i < 2 * count; ++i)
        XTestFakeButtonEvent (display, button, i % 2 == 0, CurrentTime);

    settle();
}

void EditorWindow::pointAt (juce::Point<int> position)
{
    // The area is measured anew for every call, so a menu that has just opened can be clicked
    // outside the editor's bounds.
    if (const auto area = getAreaInUse(); ! area.contains (position))
        throw std::runtime_error (("The point " + position.toString() + " lies outside the picture, which is "
                                   + juce::String (area.getWidth()) + " x " + juce::String (area.getHeight())
                                   + " pixels.").toStdString());

    // A menu highlights an item only after the pointer has moved within the menu.
    moveMouse (position.translated (0, -3));
    moveMouse (position);
}

void EditorWindow::press (juce::Point<int> position, MouseButton button)
{
    pointAt (position);
    // The values of MouseButton are X's own button numbers, so a cast will do.
    XTestFakeButtonEvent (display, (unsigned) button, True, CurrentTime);
    settle();
}

void EditorWindow::release (MouseButton button)
{
    XTestFakeButtonEvent (display, (unsigned) button, False, CurrentTime);
    settle();

    // Two clicks are two clicks, not a double one.
    runMessages (500);
}

void EditorWindow::click (juce::Point<int> position, MouseButton button)
{
    press (position, button);
    release (button);
}

void EditorWindow::doubleClick (juce::Point<int> position)
{
    pointAt (position);
    // Two calls of click() wouldn't do, as release() waits half a second after each. The wait
    // below keeps a following click from joining these two.
    sendClicks ((unsigned) MouseButton::left, 2);
    runMessages (500);
}

void EditorWindow::drag (juce::Point<int> from, juce::Point<int> to)
{
    constexpr int steps = 10;
    press (from);

    // Multiplying before dividing makes the last step end exactly at the target: over 15 pixels
    // the offsets are 1, 3, 4 and so on up to 15. A single jump would show the plug-in no movement
    // in between.
    for (int i = 1; i <= steps; ++i)
        moveMouse (from + (to - from) * i / steps);

    release();
}

void EditorWindow::turnWheel (juce::Point<int> position, int notches)
{
    pointAt (position);

    // One by one: JUCE's sliders drop wheel events that have the same time.
    for (int i = 0; i < std::abs (notches); ++i)
        sendClicks (notches > 0 ? Button4 : Button5, 1);

    runMessages (200);
}

//==============================================================================
EditorWindow::Keys EditorWindow::parseKeys (const juce::String& names)
{
    // Short names for the modifiers. Other names go to XStringToKeysym, which minds upper and
    // lower case.
    const std::map<juce::String, KeySym> modifiers { { "ctrl", XK_Control_L }, { "shift", XK_Shift_L },
                                                     { "alt", XK_Alt_L } };
    Keys keys;

    for (const auto& name : juce::StringArray::fromTokens (names, "+", {}))
    {
        const auto modifier = modifiers.find (name);
        keys.push_back (modifier != modifiers.end() ? modifier->second : XStringToKeysym (name.toRawUTF8()));

        // One unknown name empties the whole list, so part of a combination is never returned.
        if (keys.back() == NoSymbol)
            return {};
    }

    return keys;
}

void EditorWindow::sendKeys (Keys keys, bool down)
{
    // Keys go up in the opposite order, so for ctrl+z the z is released while ctrl is still down.
    // The list is a copy, and the caller's stays as it was.
    if (! down)
        std::ranges::reverse (keys);

    for (const auto key : keys)
    {
        const auto code = XKeysymToKeycode (display, key);

        // A symbol can be valid and still be on no key of the current keyboard.
        if (code == 0)
            throw std::runtime_error ("The keyboard has no key 0x" + juce::String::toHexString (key).toStdString());

        XTestFakeKeyEvent (display, code, down, CurrentTime);
    }
}

void EditorWindow::hold (const Keys& keys)
{
    // This also makes the destructor's call do nothing when no key is held.
    if (keys == heldKeys)
        return;

    // The old keys leave heldKeys before they are released, and the new ones enter it after they
    // have gone down.
    sendKeys (std::exchange (heldKeys, {}), false);
    sendKeys (keys, true);
    heldKeys = keys;
    settle();
}

void EditorWindow::strike (const Keys& keys)
{
    // No waiting in between: on a busy machine the key would repeat.
    sendKeys (keys, true);
    sendKeys (keys, false);
    settle();
}

void EditorWindow::type (const juce::String& text)
{
    // The key symbols of ASCII characters are their codes.
    for (const auto character : text)
    {
        const auto key = (KeySym) character;
        // Asks which symbol the key gives without Shift. For "a" it is the same, so the key is
        // struck alone. For "A" it is "a", so Shift goes down first.
        const bool plain = XkbKeycodeToKeysym (display, XKeysymToKeycode (display, key), 0, 0) == key;
        strike (plain ? Keys { key } : Keys { XK_Shift_L, key });
    }
}

//==============================================================================
static juce::Image readPixels (Display* display, Window window, juce::Rectangle<int> area)
{
    const int width = area.getWidth(), height = area.getHeight();
    auto* pixels = XGetImage (display, window, area.getX(), area.getY(), (unsigned) width, (unsigned) height,
                              AllPlanes, ZPixmap);

    if (pixels == nullptr)
        throw std::runtime_error ("The display gives no picture of the editor: is it large enough?");

    juce::Image picture (juce::Image::RGB, width, height, false);

    // On a display with 24-bit colour a pixel such as 0x336699 has no alpha, and the OR makes it
    // an opaque 0xff336699.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.setPixelAt (x, y, juce::Colour ((juce::uint32) XGetPixel (pixels, x, y) | 0xff000000));

    XDestroyImage (pixels);
    return picture;
}

juce::Image EditorWindow::takePicture()
{
    return readPixels (display, (Window) editor->getPeer()->getNativeHandle(), editor->getLocalBounds());
}

juce::Image EditorWindow::takePictureOfScreen()
{
    // Menus and tips are windows of their own, so the picture is read from the root window, which
    // shows them all together.
    return readPixels (display, DefaultRootWindow (display), getAreaInUse());
}
