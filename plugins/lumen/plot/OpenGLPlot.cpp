/*
 * Draws a PlotScene with OpenGL on JUCE's render thread. `show` copies a scene under `plotLock`
 * and asks for a repaint; `renderOpenGL` later draws that copy under the same lock and leaves the
 * outcome in `failed`, which other threads may read. The renderer lives from the creation of the
 * context to its closing, so its GL objects are made and deleted while that context is current.
 * Each frame clears the viewport, draws the grid's lines, and blends one quad over them whose
 * fragment shader works out the curves from a data texture.
 */
#include "lumen/plot/OpenGLPlot.h"
#include <lumen_shaders.h>

namespace qelt::lumen
{

using namespace juce::gl;

// The curve colours are sent with a gamma of 2.2 undone, so that the shader can mix them in linear
// light: channel 128 becomes about 0.22.
static float toLinearLight (juce::uint8 channel)    { return std::pow (channel / 255.0f, 2.2f); }

// `program.use()` must come first: setUniform, the raw glUniform calls and the draw that follow
// all act on the program in use.
static void setSharedUniforms (juce::OpenGLShaderProgram& program, const PlotScene::State& state,
                               const PlotScene::Vignette& vignette)
{
    const auto& [outer, inner] = vignette;
    program.use();
    program.setUniform ("resolution", float (state.geometry.width), float (state.geometry.height));
    program.setUniform ("magnifier", state.magnifier.getFactor(), state.magnifier.centreX);
    // Both masks list the outer pair of edges before the inner pair.
    program.setUniform ("maskH", outer.getX(), outer.getRight(), inner.getX(), inner.getRight());
    program.setUniform ("maskV", outer.getY(), outer.getBottom(), inner.getY(), inner.getBottom());
}

SceneRenderer::SceneRenderer (juce::OpenGLContext& contextToUse)
    : context (contextToUse),
      rulerProgram (buildProgram (lumen_shaders::RulerShader_shader)),
      lineProgram (buildProgram (lumen_shaders::LumenLineShader_shader))
{
    glGenBuffers (1, &vertexBuffer);
    glGenTextures (1, &dataTexture);
}

SceneRenderer::~SceneRenderer()
{
    glDeleteTextures (1, &dataTexture);
    glDeleteBuffers (1, &vertexBuffer);
}

// Both stages come from one source, cut at the marks. GLSL wants `#version` ahead of everything
// else, so the definitions go right after that line, in both stages. The result is null if a stage
// or the link fails.
SceneRenderer::Program SceneRenderer::buildProgram (const juce::String& source, const juce::String& definitions) const
{
    const juce::String vertexMark = "#vertex___\n", fragmentMark = "#fragment___\n", version = "#version 330\n";
    const auto stages = source.fromFirstOccurrenceOf (vertexMark, false, false)
                              .replace (version, version + definitions);
    auto program = std::make_unique<juce::OpenGLShaderProgram> (context);

    if (program->addVertexShader (stages.upToFirstOccurrenceOf (fragmentMark, false, false))
         && program->addFragmentShader (stages.fromFirstOccurrenceOf (fragmentMark, false, false))
         && program->link())
        return program;

    juce::Logger::writeToLog ("QELT Lumen: " + program->getLastError());
    return nullptr;
}

bool SceneRenderer::draw (const PlotScene& scene, double seconds)
{
    const auto& state = scene.state;

    // The new quality is noted before the build, so a program that fails to build isn't tried
    // again in every frame; the old one stays in use. The constructor builds without definitions,
    // which matches the initial `false`.
    if (std::exchange (builtHighQuality, state.highQuality) != state.highQuality)
        if (auto program = buildProgram (lumen_shaders::LumenLineShader_shader,
                                         state.highQuality ? "#define HIGH_QUALITY\n" : ""))
            lineProgram = std::move (program);

    juce::OpenGLHelpers::clear (state.background);

    if (rulerProgram == nullptr || lineProgram == nullptr)
        return false;

    // The window's own alpha stays 1, or a compositor would let the desktop shine through.
    glEnable (GL_BLEND);
    glBlendFuncSeparate (GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
    glDisable (GL_DEPTH_TEST);
    // The grid goes first, so that the curves are blended over it.
    drawGrid (scene);

    if (scene.numColumns > 0)
        drawCurves (scene, seconds);

    return true;
}

// `points` holds two floats for each vertex. The one buffer is filled anew with each call, and the
// program must already be in use.
void SceneRenderer::drawVertices (const juce::OpenGLShaderProgram& program, GLenum mode, const void* points,
                                  size_t count) const
{
    const auto attribute = GLuint (glGetAttribLocation (program.getProgramID(), "aPosition"));
    glBindBuffer (GL_ARRAY_BUFFER, vertexBuffer);
    glBufferData (GL_ARRAY_BUFFER, GLsizeiptr (count * 2 * sizeof (float)), points, GL_STREAM_DRAW);
    glVertexAttribPointer (attribute, 2, GL_FLOAT, GL_FALSE, 0, nullptr);
    glEnableVertexAttribArray (attribute);
    glDrawArrays (mode, 0, GLsizei (count));
    glDisableVertexAttribArray (attribute);
    glBindBuffer (GL_ARRAY_BUFFER, 0);
}

void SceneRenderer::drawGrid (const PlotScene& scene)
{
    // A line is handed over as its four floats, hence two vertices for each line.
    static_assert (sizeof (juce::Line<float>) == 4 * sizeof (float));
    setSharedUniforms (*rulerProgram, scene.state, scene.grid.lineVignette);
    rulerProgram->setUniform ("darkenScreenCenter", GLint (scene.state.darkenScreenCenter));

    for (const auto& [lines, colour] : { std::pair (&scene.grid.lines, juce::Colour (PlotScene::lineColour)),
                                         std::pair (&scene.grid.audibleLimits,
                                                    juce::Colour (PlotScene::audibleLimitColour)) })
    {
        rulerProgram->setUniform ("lineColour", colour.getFloatRed(), colour.getFloatGreen(), colour.getFloatBlue(),
                                  colour.getFloatAlpha());
        drawVertices (*rulerProgram, GL_LINES, lines->data(), 2 * lines->size());
    }
}

void SceneRenderer::drawCurves (const PlotScene& scene, double seconds)
{
    const auto& state = scene.state;
    auto& program = *lineProgram;
    std::vector<float> colours, shapes, boxes;
    GLint count = 0;

    // Runs from the last curve to the first, the order in which they are laid over each other, so
    // curve 0 ends on top. Hidden curves are left out and the arrays close up, so each entry
    // carries its own row: with curve 2 hidden, the rows are 3, 1, 0 and the count is 3.
    for (auto row = numCurves; row-- > 0;)
    {
        if (const auto& c = state.curves[row]; c.alpha > 0.0f)
        {
            colours.insert (colours.end(), { toLinearLight (c.colour.getRed()), toLinearLight (c.colour.getGreen()),
                                             toLinearLight (c.colour.getBlue()), c.colour.getFloatAlpha() });
            shapes.insert (shapes.end(), { float (row), c.alpha, c.style, c.dcY });
            boxes.insert (boxes.end(), { float (c.minX), float (c.maxX), float (c.minY) });
            ++count;
        }
    }

    setSharedUniforms (program, state, scene.grid.curveVignette);
    program.setUniform ("numCurves", count);
    glUniform4fv (program.getUniformIDFromName ("lineColour"), count, colours.data());
    glUniform4fv (program.getUniformIDFromName ("lineShape"), count, shapes.data());
    glUniform3fv (program.getUniformIDFromName ("lineBox"), count, boxes.data());
    glUniform4fv (program.getUniformIDFromName ("mousePosHarmonics"), 1, state.harmonicX.data());
    program.setUniform ("mousePosAndAlpha", state.pointer.x, state.pointer.y, state.crosshair);
    program.setUniform ("backgroundColour", toLinearLight (state.background.getRed()),
                        toLinearLight (state.background.getGreen()), toLinearLight (state.background.getBlue()));
    program.setUniform ("lineThickness", state.getLineThickness());
    program.setUniform ("ridgeLineMode", state.ridge);
    program.setUniform ("dividerY", state.getDividerY());
    program.setUniform ("auditoryMasking", float (state.masking), float (state.maskingInverted));
    // A float loses precision as the seconds grow, so the time wraps after 200 pi, about 628 s. A
    // sine whose rate is a multiple of 0.01 per second runs through that without a jump.
    program.setUniform ("time", float (std::fmod (seconds, 200.0 * juce::MathConstants<double>::pi)));
    program.setUniform ("numColumns", scene.numColumns);
    program.setUniform ("materialTex", 0);

    glActiveTexture (GL_TEXTURE0);
    glBindTexture (GL_TEXTURE_2D, dataTexture);
    // The default filter needs mipmaps, and this texture has none. Blending neighbours would also
    // mix the bytes of packed numbers.
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    // This format reads each texel as 0xAARRGGBB on any byte order, so red holds the highest byte
    // of the value. Row 0 of the plot packs to 200 * 512 = 0x019000: red 0x01, green 0x90, blue 0.
    glTexImage2D (GL_TEXTURE_2D, 0, GL_RGBA8, scene.numColumns, 2 * numCurves, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                  scene.texels.data());

    static constexpr float corners[] = { -1.0f, -1.0f, 1.0f, -1.0f, -1.0f, 1.0f, 1.0f, 1.0f };
    drawVertices (program, GL_TRIANGLE_STRIP, corners, 4);
    glBindTexture (GL_TEXTURE_2D, 0);
}

//==============================================================================
OpenGLPlot::OpenGLPlot (juce::Component& component)
{
    context.setOpenGLVersionRequired (juce::OpenGLContext::openGL3_2);
    context.setPixelFormat (juce::OpenGLPixelFormat (8, 8, 0, 0));
    // Version, format and renderer must be set before the context is attached.
    context.setRenderer (this);
    context.attachTo (component);
}

OpenGLPlot::~OpenGLPlot()
{
    // Detached while all members still exist, since the render thread may be using the scene and
    // the renderer until this returns.
    context.detach();
}

// A caller may wait here for a frame that is being drawn. Scenes that arrive faster than frames
// replace each other, and the newest is drawn.
void OpenGLPlot::show (const PlotScene& newScene)
{
    {
        const juce::ScopedLock lock (plotLock);
        scene = newScene;
    }

    context.triggerRepaint();
}

/** JUCE doesn't hold the message lock here, as it does for a frame: the host goes on while the shaders are compiled. */
void OpenGLPlot::newOpenGLContextCreated()
{
    renderer.emplace (context);

    // JUCE leaves the context current until the first frame. If the editor closes before that frame, the message
    // thread can't take the context over, and the driver keeps it and its buffers for ever.
    juce::OpenGLContext::deactivateCurrentContext();
}

void OpenGLPlot::renderOpenGL()
{
    const juce::ScopedLock lock (plotLock);
    failed = ! renderer->draw (scene, juce::Time::getMillisecondCounterHiRes() / 1000.0);
}

void OpenGLPlot::openGLContextClosing()
{
    // The last moment at which the context is current, which the deletion of the buffer, texture
    // and programs needs.
    renderer.reset();
}

} // namespace qelt::lumen
