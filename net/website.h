#pragma once
#include "foundation/text/string.h"

// The address of a page of our web site, such as "QELT Lumen" or "/downloads". The site is a setting of
// the build, which the environment variable ZHARBORKEEP_WEBSITE replaces. No page leads to another site.
ZString GetWebAddress(const ZString& page);
