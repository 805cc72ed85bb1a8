#include <X11/Xlibint.h>

namespace juce
{
static Bool takeError (Display*, xReply* reply, char*, int, XPointer)
{
    return reply->generic.type == X_Error;
}

/** Errors on this connection go neither to the host's handler nor to Xlib's, which ends the process. */
void ignoreErrorsOf (Display* display)
{
    static _XAsyncHandler handler;

    handler.handler = takeError;
    handler.next = display->async_handlers;
    display->async_handlers = &handler;
}
}
