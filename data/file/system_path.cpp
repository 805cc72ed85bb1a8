#include "data/file/system_path.h"
#include "platform/file.h"
#include <cerrno>

std::string ToSystemPath(const ZString& path)
{
    bool isInPair = false;
    for (char16_t c : path) {
        const bool endsPair = (c & 0xFC00) == 0xDC00;
        if (!c || endsPair != isInPair)
            return {};
        isInPair = (c & 0xFC00) == 0xD800;
    }
    return isInPair ? std::string() : path.ToUtf8();
}

bool IsGone(const ZString& path)
{
    platform::FileStatus status;
    const int error = platform::GetStatus(ToSystemPath(path), status, platform::Links::Stay);
    // The disk may take shorter names than the one that the path comes from.
    return error == ENOENT || error == ENOTDIR || error == ENAMETOOLONG;
}
