#include "data/file/system_path.h"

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
