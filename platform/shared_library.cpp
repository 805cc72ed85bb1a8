#include "platform/shared_library.h"
#include <dlfcn.h>

#ifdef __SANITIZE_ADDRESS__
// The address sanitizer asks for it. In Debian 13, Mesa never frees what it has learnt about a display, and libcurl
// loses the name of a server that it looks up in vain.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libGLX_mesa.so\n"
           "leak:libcurl.so\n";
}
#endif

namespace platform {

void* LoadSharedLibrary(const char* name, std::string& reason)
{
    void* library = dlopen(name, RTLD_LAZY);
    if (!library)
        reason = dlerror();
    return library;
}

void* FindFunction(void* library, const char* name)
{
    return dlsym(library, name);
}

}
