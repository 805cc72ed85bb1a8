/*
 * Opens libcurl on first use and looks up its functions by name. Curl builds the one CurlLibrary,
 * whose members call FindCurlFunction, and that loads the library.
 */
#include "net/curl_library.h"
#include "foundation/text/exception.h"
#include "platform/shared_library.h"

static void* LoadCurl()
{
    std::string reason;
    void* library = platform::LoadSharedLibrary("libcurl.so.4", reason);
    // Debian's name for the same library with GnuTLS, which may be the only one there.
    if (std::string ignored; !library)
        library = platform::LoadSharedLibrary("libcurl-gnutls.so.4", ignored);
    if (!library)
        throw ZException("Cannot contact the server. " + ZString::FromUtf8(reason), ZErrorCode::Transfer);
    return library;
}

void* FindCurlFunction(const char* name)
{
    // When LoadCurl throws, the static stays uninitialized, so the next call tries again.
    static void* const library = LoadCurl();
    void* function = platform::FindFunction(library, name);
    if (!function)
        throw ZException(ZString("Cannot contact the server. libcurl has no function ") + name, ZErrorCode::Transfer);
    return function;
}

const CurlLibrary& Curl()
{
    // Never deleted, so it can still be used while the program's statics are destroyed.
    static const CurlLibrary& library = *new CurlLibrary;
    return library;
}
