#pragma once
#include "foundation/text/string.h"
#include <chrono>
#include <functional>

class ZMemoryStream;
class ZStream;

// The server's path for the file of this name below "/download/".
ZString GetServerPath(const ZString& file);

// The download server: a tree of files below "/download/". A folder on this machine can stand in for it; only packages
// that the folder lacks then come from the server. Any thread.
class ZServer {
public:
    // The address is "https://host", or "http://" for this machine only; any other throws.
    explicit ZServer(const ZString& address, const ZString& overrideFolder = {});

    // Switches to the server that a catalogue names; throws for a change from https to http. Must not be called during
    // a transfer.
    void SetAddress(const ZString& address);
    const ZString& GetAddress() const { return m_address; }

    // Whether the server answers. Takes a minute at most. The log has the reason when it doesn't.
    bool TestConnection(const std::function<bool()>& isAborted = {});

    // Replaces the stream's content by a small file, such as "/download/PRODUCTSX.xml". Throws when that fails, and
    // when it takes minutes.
    void DownloadToStream(const ZString& path, ZMemoryStream& stream, const std::function<bool()>& isAborted = {});
    // The same for a file that may be missing: then it gives false.
    bool DownloadIfThere(const ZString& path, ZMemoryStream& stream, const std::function<bool()>& isAborted = {});

    // Writes a file's bytes from the offset on to the target, as they arrive. Throws on a failure, and soon after
    // isAborted gives true. onProgress gets how much of them has come from the server, from 0 to 1.
    void Download(const ZString& path, int64_t offset, ZStream& target, const std::function<bool()>& isAborted,
        const std::function<void(double progress)>& onProgress = {});

private:
    bool Fetch(const ZString& path, ZMemoryStream& stream, const std::function<bool()>& isAborted,
        std::chrono::seconds timeLimit, bool canBeMissing = false);
    // The file in the override folder, there or not; or an empty path for what comes from the server.
    ZString FindLocalFile(const ZString& path) const;

    ZString m_address;
    ZString m_overrideFolder;
};
