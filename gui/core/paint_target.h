#pragma once
#include "gui/draw/drawer.h"
#include "platform/window/window.h"

// Where a native window's controls are painted, and how that gets onto the screen. A frame paints the tree from its
// root down inside each invalid rectangle, straight into the target's drawer.
class ZPaintTarget {
public:
    struct Frame {
        // In the window's coordinates. Null when nothing can be painted now; EndFrame doesn't follow then.
        ZDrawer* drawer = nullptr;
        // The drawer still holds the last frame. Otherwise the whole window is painted.
        bool isIntact = false;
    };

    virtual ~ZPaintTarget() = default;

    virtual Frame BeginFrame(ZSize windowSize) = 0;
    // Shows at least this area. With a picture, also copies the whole frame into it. The shade lies over the
    // whole window on the screen; only a target with OpenGL can show one.
    virtual void EndFrame(const ZRect& area, ZColor shade, ZBitmap* picture) = 0;
};

// Whether new windows should ask for OpenGL.
bool WantsOpenGl();
// The target that suits the window, which must outlive it.
std::unique_ptr<ZPaintTarget> CreatePaintTarget(platform::window::Window& window);
