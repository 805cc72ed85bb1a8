#pragma once
#include "install/download/server.h"

// A picture of the catalogue, such as "/download/Packs/Strings.jpg". It is fetched once and then kept in the folder;
// without a server, as in offline mode, only a kept one is found. Gives its path in the folder, or an empty one when it
// can't be had, also soon after isAborted gives true. Delete the file when it turns out to be no picture. Any thread.
ZString FetchPicture(
    ZServer* server, const ZString& path, const ZString& folder, const std::function<bool()>& isAborted = {});
