#pragma once
#include "gui/draw/image.h"
#include "platform/window/gl.h"
#include <map>

// The texture of an image, kept as the image's attachment and uploaded again when the image has changed. All windows
// share one context, so a texture serves them all. Everything but destruction needs that context to be current.
class ZOpenGLTexture : public ZImageAttachment {
public:
    // Null for an empty image and for one that OpenGL refuses; such an image is not tried again until it changes.
    // A tiled texture holds exactly the part, which must lie in the bitmap. The part is changed to where it lies in
    // the texture.
    static const ZOpenGLTexture* Get(const ZBitmap& bitmap, ZRect& part, bool tiled);
    static const ZOpenGLTexture* Get(const ZAlphaMask& mask);

    // Textures die with their images, at any time and on any thread; their names wait for this.
    static void DeletePendingTextures();

    // Some drivers take only textures whose sides are powers of two. The first that is refused turns this off.
    static inline bool anySizeAllowed = true;
    // The size of a texture that holds that many pixels. Powers of two are no smaller than the least one.
    static ZSize GetSizeFor(ZSize size, int32_t least = 1);

    ~ZOpenGLTexture() override;

    GLuint GetName() const { return m_name; }
    // The texture coordinates of a position between the image's pixels.
    ZPointF GetCoordinates(double x, double y) const { return {x * m_unit.x, y * m_unit.y}; }

private:
    explicit ZOpenGLTexture(uint32_t revision);
    // The image's texture, without an upload.
    static ZOpenGLTexture& Of(const ZImage& image);

    const ZOpenGLTexture* IfUsable() const { return m_isUsable ? this : nullptr; }
    void UploadBitmap(const ZBitmap& bitmap, bool tiled);
    void UploadAlphaMask(const ZAlphaMask& mask);
    // The pixels have the texture's size; the image lies in their corner.
    bool Upload(GLenum format, ZSize textureSize, const void* pixels);

    const std::shared_ptr<const platform::window::Gl> m_gl;
    const uint32_t m_revision;
    GLuint m_name = 0; // 0 until the upload
    bool m_isUsable = false;
    ZPointF m_unit;
    // Parts that are repeated, and parts of an image too large for one texture.
    std::map<std::tuple<int32_t, int32_t, int32_t, int32_t, bool>, std::unique_ptr<ZOpenGLTexture>> m_cutOuts;
};
