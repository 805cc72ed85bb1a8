#pragma once
#include "install/download/server.h"

// A picture of the catalogue, such as "/download/Packs/Strings.jpg". It is fetched once and then kept in the folder.
// Gives its path there, or an empty one when it can't be had. Delete it when it turns out to be no picture. Any thread.
ZString FetchPicture(ZServer& server, const ZString& path, const ZString& folder);
