#pragma once
#include <string>

namespace platform {

// A shared library that is loaded while the program runs, and then stays. Null when there is none; the reason names it.
void* LoadSharedLibrary(const char* name, std::string& reason);
// Null when the library has no such function.
void* FindFunction(void* library, const char* name);

// Under the address sanitizer, keeps all libraries that are loaded now. It would take what an unloaded OpenGL driver
// kept in its globals for our leaks.
void KeepLibrariesForLeakCheck();

}
