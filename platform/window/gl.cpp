#include "platform/window/gl.h"
#include "platform/window/desktop.h"
#include <cstring>

namespace platform::window {

std::shared_ptr<const Gl> Gl::get()
{
    Desktop& desktop = Desktop::get();
    if (desktop.gl || !desktop.backend || !desktop.backend->glProc("glGetString"))
        return desktop.gl;
    const auto gl = std::make_shared<Gl>();
#define CORVINTA_GL_LOAD(name) gl->name = reinterpret_cast<decltype(gl->name)>(desktop.backend->glProc("gl" #name));
    CORVINTA_GL_FUNCTIONS(CORVINTA_GL_LOAD)
    const auto* extensions = reinterpret_cast<const char*>(gl->GetString(GL_EXTENSIONS));
    gl->hasFramebuffers = extensions && std::strstr(extensions, "GL_ARB_framebuffer_object");
    gl->GetIntegerv(GL_MAX_TEXTURE_SIZE, &gl->maxTextureSize);
    return desktop.gl = gl;
}

}
