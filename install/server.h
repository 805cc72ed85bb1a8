#pragma once
#include "foundation/string.h"

class DownloadProgress;
class ZStream;

// The download server: a tree of files below "/download/". A folder on this machine can stand in for it; what the folder
// lacks then comes from the server. Any thread.
class ZServer {
public:
    // "https://host", or "http://" for this machine only; anything else throws. Without a "/" at the end.
    explicit ZServer(const ZString& address, const ZString& overrideFolder = {});

    // A catalogue may name another server for everything that comes later. Not while something is being fetched.
    void SetAddress(const ZString& address);

    // Whether the server answers. Takes a few seconds at most.
    bool TestConnection();

    // Fetches a whole small file, such as "/download/PRODUCTSX.xml". Throws when that fails.
    void DownloadToStream(const ZString& path, ZStream& stream);

private:
    ZString m_address;
    ZString m_overrideFolder;
};
