#include "EditorWindow.h"

#include <stdexcept>

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>

static Display* get (void* display)    { return static_cast<Display*> (display); }

/** A virtual screen starts anew when its last program has left, and refuses new ones for that moment. */
static Display* openDisplay()
{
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

    // Xlib ends the program on any error, even on a name that only a window manager would have defined.
    XSetErrorHandler ([] (Display*, XErrorEvent*) { return 0; });

    editor.reset (plugin.getInstance().createEditorIfNeeded());

    if (editor == nullptr)
    {
        XCloseDisplay (get (display));
        throw std::runtime_error ("The plug-in has no editor.");
    }

    editor->addToDesktop (0);
    editor->setTopLeftPosition (0, 0);
    editor->setVisible (true);
}

EditorWindow::~EditorWindow()
{
    editor.reset();
    XCloseDisplay (get (display));
}

static bool isBlank (const juce::Image& picture)
{
    for (int y = 0; y < picture.getHeight(); ++y)
        for (int x = 0; x < picture.getWidth(); ++x)
            if (picture.getPixelAt (x, y) != picture.getPixelAt (0, 0))
                return false;

    return true;
}

void EditorWindow::waitUntilPainted()
{
    for (int attempt = 0; attempt < 600; ++attempt)
    {
        runMessages (100);

        XWindowAttributes window {};
        XGetWindowAttributes (get (display), (Window) editor->getPeer()->getNativeHandle(), &window);

        // Controls that poll their parameters need a moment more.
        if (window.map_state == IsViewable && ! isBlank (takePicture()))
            return runMessages (400);
    }

    throw std::runtime_error ("The editor draws nothing.");
}

void EditorWindow::moveMouse (juce::Point<int> position)
{
    const auto window = (Window) editor->getPeer()->getNativeHandle();
    int x = 0, y = 0;
    Window child;
    const auto root = DefaultRootWindow (get (display));
    XTranslateCoordinates (get (display), window, root, position.x, position.y, &x, &y, &child);
    XTestFakeMotionEvent (get (display), -1, x, y, CurrentTime);
    XSync (get (display), False);
    runMessages (30);
}

void EditorWindow::pressButton (bool down)
{
    XTestFakeButtonEvent (get (display), 1, down, CurrentTime);
    XSync (get (display), False);
    runMessages (30);
}

void EditorWindow::click (juce::Point<int> position)
{
    drag (position, position);
}

void EditorWindow::drag (juce::Point<int> from, juce::Point<int> to)
{
    if (! editor->getLocalBounds().contains (from))
        throw std::runtime_error (("The point " + from.toString() + " lies outside the editor, which is "
                                   + juce::String (editor->getWidth()) + " x " + juce::String (editor->getHeight())
                                   + " pixels.").toStdString());

    constexpr int steps = 10;
    moveMouse (from);
    pressButton (true);

    for (int i = 1; i <= steps && from != to; ++i)
        moveMouse (from + (to - from) * i / steps);

    pressButton (false);

    // Two clicks are two clicks, not a double one.
    runMessages (500);
}

juce::Image EditorWindow::takePicture()
{
    const auto window = (Window) editor->getPeer()->getNativeHandle();
    const int width = editor->getWidth(), height = editor->getHeight();
    auto* pixels = XGetImage (get (display), window, 0, 0, (unsigned) width, (unsigned) height, AllPlanes, ZPixmap);

    if (pixels == nullptr)
        throw std::runtime_error ("The display gives no picture of the editor: is it large enough?");

    juce::Image picture (juce::Image::RGB, width, height, false);

    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.setPixelAt (x, y, juce::Colour ((juce::uint32) XGetPixel (pixels, x, y) | 0xff000000));

    XDestroyImage (pixels);
    return picture;
}
