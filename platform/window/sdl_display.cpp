/*
 * Offers no display to connect to: callers get a null backend.
 */
#include "platform/window/backend.h"

namespace platform::window {

std::unique_ptr<Backend> connectToDisplay()
{
    return nullptr;
}

}
