#pragma once

// Include this after JUCE: Xlib's macros take some of its names.
#include <X11/Xlib.h>
#include <initializer_list>

/** Without a window manager these atoms don't exist, and JUCE's first window ends the process with BadAtom. The
    connection stays open, since an X server forgets its atoms when its last client leaves. */
inline void defineWindowManagerAtoms()
{
    XInitThreads();

    if (static auto* const display = XOpenDisplay (nullptr); display != nullptr)
        for (const auto* name : { "WM_PROTOCOLS", "WM_STATE" })
            XInternAtom (display, name, False);
}
