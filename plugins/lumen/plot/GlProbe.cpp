/*
 * Finds out whether the X display can give an OpenGL 3.2 core context by really making one on a
 * connection of its own and destroying it again. The answer is kept for the life of the process.
 */
#include "lumen/plot/GlProbe.h"
#include <GL/glx.h>

namespace qelt::lumen
{

static bool canMakeContext (Display* display)
{
    static constexpr int format[] = { GLX_RENDER_TYPE, GLX_RGBA_BIT, GLX_DOUBLEBUFFER, True, GLX_RED_SIZE, 8,
                                      GLX_GREEN_SIZE, 8, GLX_BLUE_SIZE, 8, GLX_ALPHA_SIZE, 8, None };
    static constexpr int version[] = { GLX_CONTEXT_MAJOR_VERSION_ARB, 3, GLX_CONTEXT_MINOR_VERSION_ARB, 2,
                                       GLX_CONTEXT_PROFILE_MASK_ARB, GLX_CONTEXT_CORE_PROFILE_BIT_ARB, None };

    const auto createContext = reinterpret_cast<PFNGLXCREATECONTEXTATTRIBSARBPROC> (
        glXGetProcAddress (reinterpret_cast<const GLubyte*> ("glXCreateContextAttribsARB")));

    // The extension has to be there before any other GLX request is made on this display.
    if (! glXQueryExtension (display, nullptr, nullptr) || createContext == nullptr)
        return false;

    int numConfigs = 0;
    auto* configs = glXChooseFBConfig (display, DefaultScreen (display), format, &numConfigs);

    if (configs == nullptr)
        return false;

    const auto context = numConfigs > 0 ? createContext (display, configs[0], nullptr, True, version) : nullptr;

    if (context != nullptr)
        glXDestroyContext (display, context);

    // The list belongs to the caller and is freed whether or not a context came out.
    XFree (configs);
    return context != nullptr;
}

static bool probe()
{
    auto* display = XOpenDisplay (nullptr);

    if (display == nullptr)
        return false;

    // A refused context is an X error, and Xlib's own handler ends the process.
    const auto hostHandler = XSetErrorHandler ([] (Display*, XErrorEvent*) { return 0; });
    const bool usable = canMakeContext (display);
    // The handler is process-wide. It is put back only after closing, so that late errors of this
    // connection still meet the quiet one.
    XCloseDisplay (display);
    XSetErrorHandler (hostHandler);
    return usable;
}

bool openGlUsable()
{
    static const bool usable = probe();
    return usable;
}

} // namespace qelt::lumen
