#pragma once
#include "foundation/text/string.h"
#include <chrono>
#include <functional>

class ZMemoryStream;
class ZStream;

// The download server: a tree of files below "/download/". A folder on this machine can stand in for it; what the
// folder lacks then comes from the server. Any thread.
class ZServer {
public:
    // "https://host", or "http://" for this machine only; anything else throws.
    explicit ZServer(const ZString& address, const ZString& overrideFolder = {});

    // A catalogue may name another server for everything that comes later, but none that is less secure. Not while
    // something is being fetched.
    void SetAddress(const ZString& address);

    // Whether the server answers. Takes a few seconds at most. When it doesn't, the problem is filled in for the user.
    bool TestConnection(ZString* problem = nullptr, const std::function<bool()>& isAborted = {});

    // A whole small file, such as "/download/PRODUCTSX.xml", takes the place of what the stream held. Throws when that
    // fails.
    void DownloadToStream(const ZString& path, ZMemoryStream& stream, const std::function<bool()>& isAborted = {});

    // Passes on what a file holds from the offset on, as it arrives. Throws when that fails, soon after isAborted gives
    // true, too.
    void Download(const ZString& path, int64_t offset, ZStream& target, const std::function<bool()>& isAborted);

private:
    void Fetch(const ZString& path, ZMemoryStream& stream, const std::function<bool()>& isAborted,
        std::chrono::seconds timeLimit, ZString* details = nullptr);
    // The file in the override folder, or an empty path.
    ZString FindLocalFile(const ZString& path) const;

    ZString m_address;
    ZString m_overrideFolder;
};
