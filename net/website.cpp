#include "net/website.h"
#include "net/http.h"
#include <cstdlib>

ZString GetWebAddress(const ZString& page)
{
    const char* variable = std::getenv("ZHARBORKEEP_WEBSITE");
    std::string site = variable && *variable ? variable : CORVINTA_WEBSITE;
    if (!site.ends_with('/'))
        site += '/';
    return ZString::FromUtf8(site + EscapeUrl(page.StartsWith(u"/") ? page.Mid(1) : page));
}
