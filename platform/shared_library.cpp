#include "platform/shared_library.h"
#include <dlfcn.h>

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
