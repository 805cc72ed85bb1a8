#pragma once
#include <curl/curl.h>

// Loads the library when it is first called. Throws when it is missing, or lacks the function.
void* FindCurlFunction(const char* name);

// libcurl's functions, without the prefix "curl_". The library brings two dozen others along, so it is loaded by the
// first call of Curl, and a program that uses no network starts without them.
struct CurlLibrary {
#define CURL_FUNCTION(name)                                                                                            \
    decltype(&curl_##name) name = reinterpret_cast<decltype(&curl_##name)>(FindCurlFunction("curl_" #name))
    CURL_FUNCTION(easy_cleanup);
    CURL_FUNCTION(easy_getinfo);
    CURL_FUNCTION(easy_init);
    CURL_FUNCTION(easy_reset);
    CURL_FUNCTION(easy_setopt);
    CURL_FUNCTION(easy_strerror);
    CURL_FUNCTION(easy_unescape);
    CURL_FUNCTION(free);
    CURL_FUNCTION(multi_add_handle);
    CURL_FUNCTION(multi_cleanup);
    CURL_FUNCTION(multi_info_read);
    CURL_FUNCTION(multi_init);
    CURL_FUNCTION(multi_perform);
    CURL_FUNCTION(multi_poll);
    CURL_FUNCTION(multi_remove_handle);
    CURL_FUNCTION(slist_append);
    CURL_FUNCTION(slist_free_all);
    CURL_FUNCTION(url);
    CURL_FUNCTION(url_cleanup);
    CURL_FUNCTION(url_get);
    CURL_FUNCTION(url_set);
#undef CURL_FUNCTION
};

// Any thread. Throws when the library is missing.
const CurlLibrary& Curl();
