#include "platform/window/sdl/sdl.h"
#include <X11/extensions/Xrandr.h>
#include <algorithm>

// The screens are asked for each time: SDL's list is that of the program's start, and lacks the monitors that a user
// has defined.
namespace platform::window {

namespace {

// The primary one first; never none.
std::vector<Rect> readScreens(::Display* x)
{
    std::vector<Rect> screens;
    int count = 0, major = 0, minor = 0, ignored;
    if (XRRQueryExtension(x, &ignored, &ignored) && XRRQueryVersion(x, &major, &minor)
        && std::pair(major, minor) >= std::pair(1, 5)) {
        XRRMonitorInfo* monitors = XRRGetMonitors(x, DefaultRootWindow(x), True, &count);
        for (const XRRMonitorInfo* each = monitors; each && each < monitors + count; ++each)
            screens.insert(
                each->primary ? screens.begin() : screens.end(), {each->x, each->y, each->width, each->height});
        XRRFreeMonitors(monitors);
    }
    if (screens.empty())
        screens.push_back({0, 0, DisplayWidth(x, DefaultScreen(x)), DisplayHeight(x, DefaultScreen(x))});
    return screens;
}

int64_t distanceTo(Rect area, Point point)
{
    const auto gap = [](int64_t at, int start, int length) {
        return std::max<int64_t>({start - at, at - (start + length - 1), 0});
    };
    return gap(point.x, area.x, area.width) + gap(point.y, area.y, area.height);
}

// The largest part of the screen that one of the rectangles (four numbers each) covers; empty when none touches it.
Rect largestPart(Rect screen, const std::vector<unsigned long>& numbers)
{
    Rect largest;
    for (size_t i = 0; i + 4 <= numbers.size(); i += 4) {
        const auto at = [&](size_t field) { return int(std::min(numbers[i + field], 0xFFFFul)); };
        const Rect part = intersected(screen, {at(0), at(1), at(2), at(3)});
        if (int64_t(part.width) * part.height > int64_t(largest.width) * largest.height)
            largest = part;
    }
    return largest;
}

}

Rect SdlDisplay::workArea(std::optional<Point> near)
{
    const std::vector<Rect> screens = readScreens(x);
    const Rect screen
        = near ? std::ranges::min(screens, {}, [&](Rect each) { return distanceTo(each, *near); }) : screens.front();
    // The standard has one rectangle for all screens together; some window managers also give one for each.
    for (const char* name : {"_GTK_WORKAREAS_D0", "_NET_WORKAREA"})
        if (const Rect area = largestPart(screen, readProperty(DefaultRootWindow(x), name)); !area.isEmpty())
            return area;
    return screen;
}

}
