#pragma once
#include <memory>
#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>

namespace platform::window {

// clang-format off
#define CORVINTA_GL_FUNCTIONS(F) \
    F(AlphaFunc) F(BindFramebuffer) F(BindTexture) F(BlendFunc) F(CheckFramebufferStatus) F(Clear) F(ClearColor) \
    F(ColorPointer) F(DeleteFramebuffers) F(DeleteTextures) F(Disable) F(DrawArrays) F(Enable) F(EnableClientState) \
    F(FramebufferTexture2D) F(GenFramebuffers) F(GenTextures) F(GetError) F(GetIntegerv) F(GetString) F(Hint) \
    F(IsTexture) F(LineWidth) F(LoadIdentity) F(MatrixMode) F(Ortho) F(ReadPixels) F(Scissor) \
    F(TexCoordPointer) F(TexImage2D) F(TexParameteri) F(VertexPointer) F(Viewport)
// clang-format on

// The functions of the windows' OpenGL context, without their prefix: gl.Clear(...). They are looked up at run time,
// so that a program starts without the OpenGL library.
struct Gl {
    // Null before the first window with OpenGL. Call it while the context is current. After closeDisplay the next
    // context has another object, so whoever keeps names of textures can tell whether they still mean anything.
    static std::shared_ptr<const Gl> get();

#define CORVINTA_GL_MEMBER(name) decltype(&::gl##name) name = nullptr;
    CORVINTA_GL_FUNCTIONS(CORVINTA_GL_MEMBER)
#undef CORVINTA_GL_MEMBER

    // Without them the functions with "Framebuffer" in their name must not be called.
    bool hasFramebuffers = false;
    int maxTextureSize = 0;
};

}
