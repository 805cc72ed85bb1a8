/*
 * Gives an image its OpenGL texture, uploading the pixels when they are first asked for. Get finds
 * or makes the texture object through Of, uploads if it has no name yet, and returns null if
 * OpenGL refused. Tiles cut from a bitmap, and parts of one too large for a texture, become
 * cut-outs that the whole bitmap's object owns. Destructors only queue their names under a lock,
 * and DeletePendingTextures later deletes those of the current context.
 */
#include "gui/opengl/texture.h"
#include <bit>
#include <mutex>

using platform::window::Gl;

namespace {

// Scrolling through a huge picture asks for another part each time.
constexpr size_t MaxCutOuts = 64;
// Drivers with no larger textures than this are slow with odd sizes, or wrong.
constexpr int PowerOfTwoTextureSize = 2048;

// The shared pointer keeps a context's Gl alive while its names wait, so no new one can turn up at
// the same address and be taken for it.
struct DeletionQueue {
    std::mutex mutex;
    std::vector<std::pair<std::shared_ptr<const Gl>, GLuint>> names;
};

DeletionQueue& TheDeletionQueue()
{
    // Never destroyed, as an image with static lifetime may still queue its texture's name while
    // the program ends.
    static DeletionQueue& queue = *new DeletionQueue;
    return queue;
}

ZSize PowersOfTwo(ZSize size, int32_t least)
{
    const auto raise = [least](int32_t length) { return int32_t(std::bit_ceil(uint32_t(std::max(length, least)))); };
    return {raise(size.width), raise(size.height)};
}

// The last column and row are repeated, so that filtering at the image's edge finds nothing else.
template <class Image> auto Padded(const Image& image, ZSize size)
{
    std::vector<std::remove_cvref_t<decltype(*image.GetRow(0))>> pixels;
    pixels.reserve(size_t(size.width) * size.height);
    for (int32_t y = 0; y < size.height; ++y) {
        // Needs an image of at least one pixel and a size no smaller than the image. Three pixels
        // a b c padded to a width of 4 become a b c c.
        const auto* row = image.GetRow(std::min(y, image.GetHeight() - 1));
        pixels.insert(pixels.end(), row, row + image.GetWidth());
        pixels.insert(pixels.end(), size_t(size.width - image.GetWidth()), row[image.GetWidth() - 1]);
    }
    return pixels;
}

bool FitsOneTexture(const ZImage& image, const Gl& gl)
{
    return std::max(image.GetWidth(), image.GetHeight()) <= gl.maxTextureSize;
}

}

ZOpenGLTexture::ZOpenGLTexture(uint32_t revision)
    : m_gl(Gl::get())
    , m_revision(revision)
{
}

ZOpenGLTexture::~ZOpenGLTexture()
{
    if (!m_name)
        return;
    DeletionQueue& queue = TheDeletionQueue();
    const std::lock_guard lock(queue.mutex);
    queue.names.emplace_back(m_gl, m_name);
}

void ZOpenGLTexture::DeletePendingTextures()
{
    const auto gl = Gl::get();
    DeletionQueue& queue = TheDeletionQueue();
    const std::lock_guard lock(queue.mutex);
    // The others went with their context.
    for (const auto& [context, name] : queue.names)
        if (context == gl)
            gl->DeleteTextures(1, &name);
    queue.names.clear();
}

ZSize ZOpenGLTexture::GetSizeFor(ZSize size, int32_t least)
{
    return anySizeAllowed && Gl::get()->maxTextureSize > PowerOfTwoTextureSize ? size : PowersOfTwo(size, least);
}

// A changed image gets a new texture: the frame may hold shapes that still wait to be drawn with the old one.
ZOpenGLTexture& ZOpenGLTexture::Of(const ZImage& image)
{
    auto* texture = static_cast<ZOpenGLTexture*>(image.GetAttachment().get());
    // Resetting the attachment destroys the old object, which only queues its name. The context is
    // compared too, since a name means nothing in another one.
    if (!texture || texture->m_revision != image.GetRevision() || texture->m_gl != Gl::get())
        image.GetAttachment().reset(texture = new ZOpenGLTexture(image.GetRevision()));
    return *texture;
}

const ZOpenGLTexture* ZOpenGLTexture::Get(const ZBitmap& bitmap, ZRect& part, bool tiled)
{
    if (bitmap.IsEmpty())
        return nullptr;
    ZOpenGLTexture& whole = Of(bitmap);
    const ZSize size{bitmap.GetWidth(), bitmap.GetHeight()};
    // A padded texture can't be repeated.
    const bool servesAsTile = part == ZRect::OfSize(size.width, size.height) && GetSizeFor(size) == size;
    // OpenGL repeats whole textures, so a tile that is only part of the bitmap needs a texture of
    // its own. When the whole texture serves, the part stays as it is.
    if (FitsOneTexture(bitmap, *whole.m_gl) && (!tiled || servesAsTile)) {
        if (!whole.m_name)
            whole.UploadBitmap(bitmap, false);
        return whole.IfUsable();
    }

    // Taken before the part is moved to the origin, or parts of equal size would share a cut-out.
    const std::tuple key{part.left, part.top, part.right, part.bottom, tiled};
    const ZPoint origin = part.TopLeft();
    part = part - origin;
    if (const auto found = whole.m_cutOuts.find(key); found != whole.m_cutOuts.end())
        return found->second->IfUsable();
    // Pointers from earlier calls for cut-outs of this bitmap end here, though the texture names
    // stay valid until DeletePendingTextures.
    if (whole.m_cutOuts.size() >= MaxCutOuts)
        whole.m_cutOuts.clear();
    ZBitmap copy(part.Width(), part.Height());
    copy.CopyRect(part, bitmap, origin);
    auto& cutOut = whole.m_cutOuts[key] = std::unique_ptr<ZOpenGLTexture>(new ZOpenGLTexture(0));
    cutOut->UploadBitmap(copy, tiled);
    return cutOut->IfUsable();
}

const ZOpenGLTexture* ZOpenGLTexture::Get(const ZAlphaMask& mask)
{
    if (mask.IsEmpty())
        return nullptr;
    ZOpenGLTexture& texture = Of(mask);
    if (!texture.m_name)
        texture.UploadAlphaMask(mask);
    return texture.IfUsable();
}

void ZOpenGLTexture::UploadBitmap(const ZBitmap& bitmap, bool tiled)
{
    if (bitmap.IsPalettised())
        return UploadBitmap(bitmap.InTrueColor(), tiled);
    const ZSize size{bitmap.GetWidth(), bitmap.GetHeight()};
    const ZSize padded = PowersOfTwo(size, 1);
    m_unit = {1.0 / size.width, 1.0 / size.height};
    // The exact size is tried first where it is allowed. If it is refused for a bitmap beyond the
    // size limit, padding can't help, and m_isUsable stays false.
    if (GetSizeFor(size) == size && (Upload(GL_BGRA, size, bitmap.GetPixels()) || !FitsOneTexture(bitmap, *m_gl)))
        return;
    // Padding would show in every repetition, so a tile is stretched over the whole texture.
    // m_unit still counts in bitmap pixels: for 100 pixels stretched to 128, position 100 gives
    // 1.0.
    if (tiled) {
        ZBitmap resampled;
        resampled.ResampleFrom(bitmap, padded.width, padded.height, ZSampling::Bilinear);
        Upload(GL_BGRA, padded, resampled.GetPixels());
    } else {
        m_unit = {1.0 / padded.width, 1.0 / padded.height};
        Upload(GL_BGRA, padded, Padded(bitmap, padded).data());
    }
    // A padded texture that is refused as well says nothing about odd sizes, so the setting then
    // stays.
    if (m_isUsable && padded != size)
        anySizeAllowed = false;
}

void ZOpenGLTexture::UploadAlphaMask(const ZAlphaMask& mask)
{
    // Rows of at least 4 bytes are aligned as OpenGL expects.
    const ZSize padded = PowersOfTwo({mask.GetWidth(), mask.GetHeight()}, 4);
    m_unit = {1.0 / padded.width, 1.0 / padded.height};
    Upload(GL_ALPHA, padded, Padded(mask, padded).data());
}

bool ZOpenGLTexture::Upload(GLenum format, ZSize textureSize, const void* pixels)
{
    const Gl& gl = *m_gl;
    if (!m_name)
        gl.GenTextures(1, &m_name);
    gl.BindTexture(GL_TEXTURE_2D, m_name);
    // The default minifying filter expects mipmaps, and without them the texture would count as
    // incomplete.
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    gl.GetError(); // one from drawing is not this upload's
    // OpenGL copies the pixels during the call, so the callers' temporary buffers may go right
    // after.
    gl.TexImage2D(GL_TEXTURE_2D, 0, format == GL_ALPHA ? GL_ALPHA : GL_RGBA, textureSize.width, textureSize.height, 0,
        format, GL_UNSIGNED_BYTE, pixels);
    return m_isUsable = gl.GetError() == GL_NO_ERROR;
}
