/*
 * Runs the frames of drawers that take turns with OpenGL. BeginPaint binds the drawer and says
 * whether the last picture is still there, drawing collects in the batch, and EndPaint flushes,
 * copies the offscreen buffer to the window if there is one, and swaps. Whoever needs the context
 * calls InterruptFrame first, and Bind sets everything up again when the interrupted frame goes
 * on.
 */
#include "gui/opengl/drawer_opengl.h"
#include "foundation/text/number.h"
#include "gui/opengl/texture.h"
#include <utility>

using platform::window::Gl;

// Drivers with no larger textures than this can't be trusted with a framebuffer.
constexpr int OldDriverTextureSize = 4096;
// Of a side of the offscreen buffer, where it must be a power of two.
constexpr int32_t LeastBufferSize = 64;

// Whose frame the one context is set up for. A frame may be interrupted: painting can open, paint or close a window.
static ZDrawerOpenGL* g_boundDrawer = nullptr;

// Draws what the frame has collected: its textures may be gone when it goes on.
void ZDrawerOpenGL::InterruptFrame()
{
    // Cleared in any case, so that the next Bind sets up the context anew.
    ZDrawerOpenGL* drawer = std::exchange(g_boundDrawer, nullptr);
    if (drawer && drawer->m_isInFrame && drawer->m_window.makeGlCurrent())
        drawer->m_batch.Flush();
}

std::shared_ptr<const Gl> ZDrawerOpenGL::GetFunctions(platform::window::Window& window)
{
    InterruptFrame();
    auto gl = window.makeGlCurrent() ? Gl::get() : nullptr;
    if (!gl)
        throw ZException("Error creating OpenGL context. " + ZString::FromUtf8(window.openGlError()));
    return gl;
}

ZDrawerOpenGL::ZDrawerOpenGL(platform::window::Window& window, bool useOffscreenBuffer)
    : m_window(window)
    , m_gl(GetFunctions(window))
    , m_batch(*m_gl)
{
    // Creates just the names; PrepareOffscreenBuffer gives the texture its storage once the size
    // is known.
    if (useOffscreenBuffer && m_gl->hasFramebuffers && m_gl->maxTextureSize > OldDriverTextureSize) {
        m_gl->GenFramebuffers(1, &m_framebuffer);
        m_gl->GenTextures(1, &m_offscreenTexture);
    }
}

ZDrawerOpenGL::~ZDrawerOpenGL()
{
    // Also makes sure that g_boundDrawer doesn't keep pointing to this drawer.
    InterruptFrame();
    if (m_window.makeGlCurrent())
        DeleteOffscreenBuffer();
}

void ZDrawerOpenGL::DeleteOffscreenBuffer()
{
    if (!m_framebuffer)
        return;
    m_gl->BindFramebuffer(GL_FRAMEBUFFER, 0);
    m_gl->DeleteFramebuffers(1, &m_framebuffer);
    m_gl->DeleteTextures(1, &m_offscreenTexture);
    // From now on 0 means that frames go straight to the window.
    m_framebuffer = m_offscreenTexture = 0;
}

// True when the buffer still holds its picture.
bool ZDrawerOpenGL::PrepareOffscreenBuffer()
{
    if (!m_framebuffer)
        return false;
    const Gl& gl = *m_gl;
    const ZSize size = ZOpenGLTexture::GetSizeFor(m_size, LeastBufferSize);
    // The same buffer size keeps storage and content. BeginPaint empties m_offscreenSize to force
    // its way past this.
    if (std::exchange(m_offscreenSize, size) == size)
        return true;
    gl.BindTexture(GL_TEXTURE_2D, m_offscreenTexture);
    const GLint filter = m_shownSize == m_size ? GL_NEAREST : GL_LINEAR;
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGB, size.width, size.height, 0, GL_RGB, GL_UNSIGNED_BYTE, nullptr);
    gl.FramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, m_offscreenTexture, 0);
    if (gl.CheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
        DeleteOffscreenBuffer();
        // Bind had set the target for the buffer; the frame now goes on in the window, with its
        // pixel size.
        m_batch.SetTarget(m_size, m_shownSize);
    }
    return false;
}

// False outside a frame.
bool ZDrawerOpenGL::Bind()
{
    if (!m_isInFrame || g_boundDrawer == this)
        return m_isInFrame;
    InterruptFrame();
    // A failure ends the frame, so later calls return at the first check.
    if (!m_window.makeGlCurrent())
        return m_isInFrame = false;
    g_boundDrawer = this;
    // Bound even when m_framebuffer is 0, as another drawer may have left its own buffer bound.
    if (m_gl->hasFramebuffers)
        m_gl->BindFramebuffer(GL_FRAMEBUFFER, m_framebuffer);
    m_batch.SetTarget(m_size, m_framebuffer ? m_size : m_shownSize);
    return true;
}

bool ZDrawerOpenGL::BeginPaint(ZSize size, ZPointF scale)
{
    // Has to come before the sizes change, as waiting vertices belong to the old ones. It also
    // makes Bind below set the target again when this drawer was the bound one.
    InterruptFrame();
    const bool wasScaled = m_shownSize != m_size;
    // The picture stands on the buffer's bottom row, so it is lost with any new size.
    const bool hasSameSize = std::exchange(m_size, size) == size;
    m_shownSize = {RoundToInt(size.width * scale.x), RoundToInt(size.height * scale.y)};
    // The buffer needs another filter.
    if (wasScaled != (m_shownSize != m_size))
        m_offscreenSize = {};
    m_isInFrame = m_shownSize.width > 0 && m_shownSize.height > 0;
    if (!Bind())
        return false;
    ZOpenGLTexture::DeletePendingTextures();
    // PrepareOffscreenBuffer stands first because it must run even when the size has changed.
    const bool keepsPicture = PrepareOffscreenBuffer() && hasSameSize;
    m_clip = ZRect::OfSize(size.width, size.height);
    m_strip.reset();
    if (!keepsPicture) {
        m_gl->ClearColor(0, 0, 0, 1);
        m_gl->Clear(GL_COLOR_BUFFER_BIT);
    }
    return keepsPicture;
}

void ZDrawerOpenGL::EndPaint(ZColor shade)
{
    if (!Bind())
        return;
    m_batch.Flush();
    // The copy and the shade are placed in the window's pixels, no longer in the frame's units.
    if (m_shownSize != m_size)
        m_batch.SetTarget(m_shownSize, m_shownSize);
    m_clip = ZRect::OfSize(m_shownSize.width, m_shownSize.height);
    if (m_framebuffer) {
        m_gl->BindFramebuffer(GL_FRAMEBUFFER, 0);
        // The share of the buffer that the picture fills: 800 of 1024 columns give 0.78125. Below,
        // the top edge gets used.y and the bottom edge 0, since texture rows count from the
        // bottom.
        const ZPointF used{
            double(m_size.width) / m_offscreenSize.width, double(m_size.height) / m_offscreenSize.height};
        GetBatch({ZBlendMode::Copy, m_offscreenTexture})
            .AddRect(m_clip, ZColor::Rgb(255, 255, 255), {0, used.y}, {used.x, 0});
    }
    if (shade.alpha > 0)
        FillRectangle(m_clip, shade, ZBlendMode::AlphaBlend);
    m_batch.Flush();
    m_isInFrame = false;
    m_window.swapGlBuffers();
}

void ZDrawerOpenGL::GetScreenShot(ZBitmap& target)
{
    if (!Bind())
        return;
    Guard("ZDrawerOpenGL::GetScreenShot", [&] {
        // What still waits in the batch would be missing from the picture.
        m_batch.Flush();
        const ZSize size = m_framebuffer ? m_size : m_shownSize;
        target.SetSize(size.width, size.height);
        m_gl->ReadPixels(0, 0, size.width, size.height, GL_BGRA, GL_UNSIGNED_BYTE, target.GetPixels());
        // ReadPixels delivers the bottom row first.
        target.FlipVertical();
        if (size != m_shownSize)
            target.Resize(m_shownSize.width, m_shownSize.height, ZSampling::Bilinear);
        target.SetAlpha(255);
    });
}

ZOpenGLBatch& ZDrawerOpenGL::GetBatch(const ZOpenGLBatch::State& state)
{
    // Passes on the clip of this moment, so a changed clip takes effect with the next call and
    // flushes what was added under the old one.
    m_batch.SetState(state, m_clip);
    return m_batch;
}
