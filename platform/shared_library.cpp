#include "platform/shared_library.h"
#include <dlfcn.h>

#ifdef __SANITIZE_ADDRESS__
#include <link.h>

// The address sanitizer asks for it. It must stand beside the functions through which a program gets at such libraries:
// the linker leaves out a source that isn't called. In Debian 13, Mesa never frees what it has learnt about a display,
// and libcurl loses the name of a server that it looks up in vain.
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

void KeepLibrariesForLeakCheck()
{
#ifdef __SANITIZE_ADDRESS__
    for (const link_map* library = _r_debug.r_map; library; library = library->l_next)
        dlopen(library->l_name, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
#endif
}

}
