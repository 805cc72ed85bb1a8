#include "platform/window/sdl/sdl.h"
#include <algorithm>
#include <string_view>

// The settings that a desktop shares with its programs: one property with a list of names and values.
namespace platform::window {

namespace {

constexpr size_t MaxSettingsBytes = 1 << 20;

class SettingsReader {
public:
    explicit SettingsReader(std::string_view bytes)
        : m_bytes(bytes)
        , m_isBigEndian(!bytes.empty() && bytes[0] != 0)
    {
    }

    std::optional<uint32_t> findNumber(std::string_view wanted)
    {
        enum Type { Number, Text, Color };
        skip(8);
        for (uint32_t count = number(4); count > 0 && !m_bytes.empty(); --count) {
            const uint32_t type = number(1);
            skip(1);
            const uint32_t length = number(2);
            const std::string_view name = m_bytes.substr(0, length);
            skip(padded(length) + 4);
            if (type == Number && name == wanted)
                return number(4);
            skip(type == Number ? 4 : type == Color ? 8 : padded(number(4)));
        }
        return {};
    }

private:
    static size_t padded(size_t length) { return (length + 3) / 4 * 4; }
    void skip(size_t count) { m_bytes.remove_prefix(std::min(count, m_bytes.size())); }

    // 0 beyond the end.
    uint32_t number(size_t size)
    {
        uint32_t value = 0;
        for (size_t i = 0; i < size && size <= m_bytes.size(); ++i)
            value |= uint32_t(uint8_t(m_bytes[i])) << 8 * (m_isBigEndian ? size - 1 - i : i);
        skip(size);
        return value;
    }

    std::string_view m_bytes;
    const bool m_isBigEndian;
};

}

uint32_t SdlDisplay::doubleClickMs()
{
    const std::string manager = "_XSETTINGS_S" + std::to_string(DefaultScreen(x));
    const XWindow owner = XGetSelectionOwner(x, atom(manager.c_str()));
    if (!owner)
        return Backend::doubleClickMs();
    Atom type;
    int format = 0;
    unsigned long count = 0, rest;
    unsigned char* data = nullptr;
    XGetWindowProperty(x, owner, atom("_XSETTINGS_SETTINGS"), 0, MaxSettingsBytes / 4, False, AnyPropertyType, &type,
        &format, &count, &rest, &data);
    const std::string bytes(reinterpret_cast<char*>(data), data && format == 8 ? count : 0);
    XFree(data);
    const auto time = SettingsReader(bytes).findNumber("Net/DoubleClickTime");
    return time && *time > 0 ? *time : Backend::doubleClickMs();
}

}
