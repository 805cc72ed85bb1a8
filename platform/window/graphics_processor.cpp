#include "platform/window/window.h"
#include <cstdlib>
#include <glob.h>

namespace platform::window {

// Asking OpenGL itself would load the driver, which takes longer than all the rest of a program's start.
bool hasGraphicsProcessor()
{
    if (const char* answer = std::getenv("CORVINTA_GPU"); answer && *answer)
        return *answer != '0';
    glob_t devices{};
    const bool isFound = glob("/dev/{dri/renderD*,nvidiactl,dxg}", GLOB_BRACE | GLOB_NOSORT, nullptr, &devices) == 0;
    globfree(&devices);
    return isFound;
}

}
