/*
 * Gathers vertices and hands them to OpenGL in as few draw calls as their states allow. SetTarget
 * prepares the projection and the fixed features, SetState flushes when the state or the clip
 * changes, and Flush applies both and draws. Since they reach OpenGL just in Flush, waiting
 * vertices go to whatever context and target are current then, so a caller must flush before it
 * switches either.
 */
#include "gui/opengl/batch.h"
#include "foundation/text/number.h"

// The factors of source and destination. The other modes have none, and blend by alpha.
static std::pair<GLenum, GLenum> GetBlendFactors(ZBlendMode mode)
{
    switch (mode) {
    case ZBlendMode::Modulate: return {GL_ZERO, GL_SRC_COLOR};
    case ZBlendMode::Copy: return {GL_ONE, GL_ZERO};
    case ZBlendMode::Invert: return {GL_ONE_MINUS_DST_COLOR, GL_ZERO};
    case ZBlendMode::Add: return {GL_SRC_ALPHA, GL_ONE};
    case ZBlendMode::Subtract: return {GL_ZERO, GL_ONE_MINUS_SRC_COLOR};
    default: return {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA};
    }
}

void ZOpenGLBatch::SetTarget(ZSize size, ZSize pixels)
{
    m_height = pixels.height;
    m_scale = {double(pixels.width) / size.width, double(pixels.height) / size.height};
    m_gl.Viewport(0, 0, pixels.width, pixels.height);
    m_gl.Scissor(0, 0, pixels.width, pixels.height);
    m_gl.MatrixMode(GL_PROJECTION);
    m_gl.LoadIdentity();
    // Bottom and top are swapped, so that y grows downwards.
    m_gl.Ortho(0, size.width, size.height, 0, -1, 1);
    m_gl.Hint(GL_LINE_SMOOTH_HINT, GL_NICEST);
    m_gl.AlphaFunc(GL_GREATER, 0);
    for (GLenum feature : {GL_SCISSOR_TEST, GL_BLEND, GL_LINE_SMOOTH})
        m_gl.Enable(feature);
    for (GLenum array : {GL_VERTEX_ARRAY, GL_COLOR_ARRAY, GL_TEXTURE_COORD_ARRAY})
        m_gl.EnableClientState(array);
}

void ZOpenGLBatch::SetState(const State& state, const ZRect& clip)
{
    if (state == m_state && clip == m_clip)
        return;
    // The waiting vertices belong to the old state and must be drawn before it is replaced.
    Flush();
    m_state = state;
    m_clip = clip;
}

void ZOpenGLBatch::AddRect(const ZRect& rect, ZColor color, ZPointF topLeft, ZPointF bottomRight)
{
    // A rectangle includes its last pixel: 0 to 9 covers ten pixels and ends at the edge 10.
    const double left = rect.left, top = rect.top, right = rect.right + 1.0, bottom = rect.bottom + 1.0;
    AddQuad({{left, top}, color, topLeft}, {{right, top}, color, {bottomRight.x, topLeft.y}},
        {{right, bottom}, color, bottomRight}, {{left, bottom}, color, {topLeft.x, bottomRight.y}});
}

void ZOpenGLBatch::Flush()
{
    if (m_vertices.empty())
        return;
    // OpenGL counts rows from the bottom.
    const int32_t left = RoundToInt(m_clip.left * m_scale.x), right = RoundToInt((m_clip.right + 1) * m_scale.x);
    const int32_t top = RoundToInt(m_clip.top * m_scale.y), bottom = RoundToInt((m_clip.bottom + 1) * m_scale.y);
    // With 100 units stretched over 150 pixels, a clip of rows 10 to 19 has the edges 15 and 30,
    // so the box starts at 120 and is 15 high.
    m_gl.Scissor(left, m_height - bottom, right - left, bottom - top);
    // Blending with GL_ONE_MINUS_SRC_ALPHA already keeps the pixels under transparent texels; a
    // mask in another mode needs the alpha test for that.
    const auto [source, destination] = GetBlendFactors(m_state.mode);
    m_gl.BlendFunc(source, destination);
    (m_state.isMask && destination != GL_ONE_MINUS_SRC_ALPHA ? m_gl.Enable : m_gl.Disable)(GL_ALPHA_TEST);
    (m_state.texture ? m_gl.Enable : m_gl.Disable)(GL_TEXTURE_2D);
    m_gl.BindTexture(GL_TEXTURE_2D, m_state.texture);
    if (m_state.texture) {
        m_gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, m_state.repeatsAcross ? GL_REPEAT : GL_CLAMP_TO_EDGE);
        m_gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, m_state.repeatsDown ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    }
    if (m_state.lineWidth > 0)
        m_gl.LineWidth(float(m_state.lineWidth));
    // The pointers lead into the vector's memory, which may move as it grows, so they are set for
    // each draw.
    m_gl.VertexPointer(2, GL_FLOAT, sizeof(Vertex), &m_vertices[0].x);
    m_gl.TexCoordPointer(2, GL_FLOAT, sizeof(Vertex), &m_vertices[0].u);
    m_gl.ColorPointer(4, GL_UNSIGNED_BYTE, sizeof(Vertex), m_vertices[0].rgba);
    m_gl.DrawArrays(m_state.lineWidth > 0 ? GL_LINES : GL_TRIANGLES, 0, GLsizei(m_vertices.size()));
    m_vertices.clear();
}
