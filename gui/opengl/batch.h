#pragma once
#include "gui/draw/geometry.h"
#include "platform/window/gl.h"

// Collects triangles or lines, and draws all that follow each other with the same state in one call. Coordinates count
// between the pixels: pixel (0, 0) reaches from (0, 0) to (1, 1).
class ZOpenGLBatch {
public:
    struct State {
        ZBlendMode mode = ZBlendMode::AlphaBlend;
        GLuint texture = 0;
        bool repeatsAcross = false;
        bool repeatsDown = false;
        // Transparent texels leave their pixels alone, also in the modes that know no alpha.
        bool isMask = false;
        // Above 0 the vertices are the ends of smoothed lines.
        int32_t lineWidth = 0;

        bool operator==(const State&) const = default;
    };

    struct Vertex {
        Vertex(ZPointF position, ZColor color, ZPointF coordinates = {})
            : x(float(position.x))
            , y(float(position.y))
            , u(float(coordinates.x))
            , v(float(coordinates.y))
            , rgba{color.red, color.green, color.blue, color.alpha}
        {
        }

        float x, y, u, v;
        uint8_t rgba[4];
    };

    explicit ZOpenGLBatch(const platform::window::Gl& gl)
        : m_gl(gl)
    {
    }

    // Sets up the context for a target of that size, with the origin at its top, stretched over so many pixels.
    void SetTarget(ZSize size, ZSize pixels);
    // Holds for what is added from now on. The clip must lie in the target.
    void SetState(const State& state, const ZRect& clip);
    void AddLine(const Vertex& from, const Vertex& to) { m_vertices.insert(m_vertices.end(), {from, to}); }
    void AddTriangle(const Vertex& a, const Vertex& b, const Vertex& c)
    {
        m_vertices.insert(m_vertices.end(), {a, b, c});
    }
    // The corners in their order around it.
    void AddQuad(const Vertex& a, const Vertex& b, const Vertex& c, const Vertex& d)
    {
        m_vertices.insert(m_vertices.end(), {a, b, c, a, c, d});
    }
    // Whole pixels, and the texture coordinates of their outer edges.
    void AddRect(const ZRect& rect, ZColor color, ZPointF topLeft = {}, ZPointF bottomRight = {});
    void Flush();

private:
    const platform::window::Gl& m_gl;
    int32_t m_height = 0;
    // Pixels for each unit of the coordinates.
    ZPointF m_scale{1, 1};
    State m_state;
    ZRect m_clip;
    std::vector<Vertex> m_vertices;
};
