#pragma once
#include "lumen/plot/PlotScene.h"
#include <juce_opengl/juce_opengl.h>

namespace qelt::lumen
{

/** The shader programs, buffer and texture that draw a PlotScene. Made, used and deleted with a context current. */
class SceneRenderer
{
public:
    explicit SceneRenderer (juce::OpenGLContext&);
    ~SceneRenderer();

    /** Into the whole viewport. The time moves the smoke of the masking. False if a program can't be built. */
    bool draw (const PlotScene&, double seconds);

private:
    using Program = std::unique_ptr<juce::OpenGLShaderProgram>;

    Program buildProgram (const juce::String& source, const juce::String& definitions = {}) const;
    void drawGrid (const PlotScene&);
    void drawCurves (const PlotScene&, double seconds);
    void drawVertices (const juce::OpenGLShaderProgram&, GLenum mode, const void* points, size_t count) const;

    juce::OpenGLContext& context;
    Program rulerProgram, lineProgram;
    bool builtHighQuality = false;
    GLuint vertexBuffer = 0, dataTexture = 0;
};

/** Shows scenes in a component, below its children, on JUCE's render thread. Only where openGlUsable(). */
class OpenGLPlot : private juce::OpenGLRenderer
{
public:
    explicit OpenGLPlot (juce::Component&);
    ~OpenGLPlot() override;

    /** Copies the scene and asks for a frame. */
    void show (const PlotScene&);

    /** Not before the component is on the screen. */
    bool isAttached() const     { return context.isAttached(); }

    /** The driver has refused a shader; the plot must be drawn in another way. */
    bool hasFailed() const      { return failed; }

private:
    void newOpenGLContextCreated() override;
    void renderOpenGL() override;
    void openGLContextClosing() override;

    juce::OpenGLContext context;
    std::atomic<bool> failed { false };

    std::optional<SceneRenderer> renderer;      // only JUCE's callbacks use it, which never overlap

    juce::CriticalSection plotLock;             // for the scene; taken after the message lock
    PlotScene scene;
};

} // namespace qelt::lumen
