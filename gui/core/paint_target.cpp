/*
 * Paints a window either through OpenGL or in software, behind one interface. The software target
 * keeps its own bitmap and copies the changed area to the window; the OpenGL target leaves that to
 * its drawer. CreatePaintTarget chooses by what the window really got, not by what WantsOpenGl
 * asked for.
 */
#include "gui/core/paint_target.h"
#include "gui/core/global_settings.h"
#include "gui/core/window_state.h"
#include "gui/opengl/drawer_opengl.h"
#include "gui/raster/drawer_to_bitmap.h"

namespace {

// Paints into a back buffer of the window's size and copies from there.
class SoftwareTarget final : public ZPaintTarget {
public:
    explicit SoftwareTarget(platform::window::Window& window)
        : m_window(window)
    {
    }

    Frame BeginFrame(ZSize size) override
    {
        // Compared before SetSize, after which the sizes would always agree.
        const bool isIntact = size == ZSize{m_buffer.GetWidth(), m_buffer.GetHeight()};
        m_buffer.SetSize(size.width, size.height, {});
        return {&m_drawer, isIntact};
    }

    void EndFrame(const ZRect& area, ZColor, ZBitmap* picture) override
    {
        m_buffer.ResetClipRect();
        const auto* pixels = reinterpret_cast<const uint32_t*>(m_buffer.GetPixels());
        // Only the area goes to the window, while a picture gets the whole buffer.
        m_window.present({pixels, m_buffer.GetWidth(), m_buffer.GetHeight()}, ToNative(area));
        if (picture)
            *picture = m_buffer;
    }

private:
    platform::window::Window& m_window;
    ZBitmap m_buffer;
    // Takes the address of m_buffer, so it must be declared after it.
    ZDrawerToZBitmap m_drawer{&m_buffer};
};

class OpenGlTarget final : public ZPaintTarget {
public:
    OpenGlTarget(platform::window::Window& window, bool useOffscreenBuffer)
        : m_drawer(window, useOffscreenBuffer)
    {
    }

    Frame BeginFrame(ZSize size) override { return {&m_drawer, m_drawer.BeginPaint(size)}; }

    void EndFrame(const ZRect&, ZColor shade, ZBitmap* picture) override
    {
        // Taken before EndPaint gets the shade, so the picture is free of it.
        if (picture)
            m_drawer.GetScreenShot(*picture);
        m_drawer.EndPaint(shade);
    }

private:
    ZDrawerOpenGL m_drawer;
};

}

bool WantsOpenGl()
{
    // Emulated OpenGL is slower than our own software drawing, and needs three times the memory.
    return ZGlobalSettings::Get().gpu != 0 && platform::window::hasGraphicsProcessor();
}

std::unique_ptr<ZPaintTarget> CreatePaintTarget(platform::window::Window& window)
{
    // With gpu at 2 the drawer works without an offscreen buffer.
    if (window.hasOpenGl())
        return std::make_unique<OpenGlTarget>(window, ZGlobalSettings::Get().gpu != 2);
    return std::make_unique<SoftwareTarget>(window);
}
