#include "data/system_path.h"

namespace {

// The length of the valid sequence that the bytes begin with, and its code point; 0 when they begin with none.
int DecodeCharacter(std::string_view bytes, char32_t& codePoint)
{
    const uint8_t lead = uint8_t(bytes[0]);
    codePoint = lead;
    if (lead < 0x80)
        return 1;
    const int length = lead >= 0xC2 && lead < 0xE0 ? 2 : lead >= 0xE0 && lead < 0xF0 ? 3 : lead >= 0xF0 && lead < 0xF5 ? 4 : 0;
    if (!length || size_t(length) > bytes.size())
        return 0;
    codePoint = lead & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        const uint8_t byte = uint8_t(bytes[i]);
        if ((byte & 0xC0) != 0x80)
            return 0;
        codePoint = codePoint << 6 | (byte & 0x3F);
    }
    const char32_t smallest[] = {0x80, 0x800, 0x10000};
    const bool isValid = codePoint >= smallest[length - 2] && codePoint <= 0x10FFFF && (codePoint & ~0x7FF) != 0xD800;
    return isValid ? length : 0;
}

}

std::string ToSystemPath(const ZString& path)
{
    return path.Find(u'\0') < 0 ? path.ToUtf8() : std::string();
}

ZString FromSystemPath(const std::string& path)
{
    // ToUtf8 writes the code points from here on as the single byte of their low 8 bits.
    constexpr char32_t rawBytes = 0x10FE00;
    ZString result;
    for (size_t i = 0; i < path.size();) {
        char32_t codePoint;
        int length = DecodeCharacter(std::string_view(path).substr(i), codePoint);
        if (!length || (codePoint & ~0xFF) == rawBytes) {
            length = 1;
            codePoint = rawBytes + uint8_t(path[i]);
        }
        if (codePoint >= 0x10000) {
            result.Append(char16_t(0xD7C0 + (codePoint >> 10)));
            codePoint = 0xDC00 | (codePoint & 0x3FF);
        }
        result.Append(char16_t(codePoint));
        i += size_t(length);
    }
    return result;
}
