/*
 * Picks a decoder by the first four bytes of the data, with TGA as the fallback for a stream that
 * shows no known mark. A limit on pixels, held per thread, is lowered for the lifetime of a
 * ZPixelLimit and checked in SetClaimedSize, where the GIF, JPEG and PNG readers bring the size a
 * header claims before they read pixels.
 */
#include "data/file/atomic_file.h"
#include "data/package/resource_library.h"
#include "foundation/text/format.h"
#include "gui/draw/formats/pixel_limit.h"
#include "gui/draw/image.h"
#include <algorithm>
#include <utility>

static thread_local int64_t g_pixelLimit = ZImage::MaxPixels;

// A nested limit can only tighten: with 100 in force, asking for 500 keeps 100. Limits must end in
// reverse order of their making, on the same thread.
ZPixelLimit::ZPixelLimit(int64_t pixels)
    : m_former(std::exchange(g_pixelLimit, std::min(pixels, g_pixelLimit)))
{
}

ZPixelLimit::~ZPixelLimit()
{
    g_pixelLimit = m_former;
}

void ZBitmap::SetClaimedSize(int64_t width, int64_t height, const char* message, bool isPalettised)
{
    // Dividing avoids an overflowing product: with a limit of 100 and a height of 30, a width of 3
    // passes and 4 is refused.
    if (width < 0 || height < 0 || (height > 0 && width > g_pixelLimit / height))
        throw ZException(message);
    Free();
    if (isPalettised)
        SetSizePalettised(width, height);
    else
        SetSizeTransparent(width, height);
}

static void LoadByMark(ZBitmap& bitmap, ZStream& stream)
{
    const int64_t start = stream.GetPosition();
    char bytes[4];
    // The view holds just the bytes that were read, so a shorter stream can't match a longer mark.
    const std::string_view mark(bytes, size_t(stream.Read(bytes, sizeof bytes)));
    stream.Seek(start);

    using namespace std::string_view_literals;
    if (mark == "\x89PNG")
        bitmap.LoadPng(stream);
    else if (mark.starts_with("\xFF\xD8"))
        bitmap.LoadJpeg(stream);
    else if (mark == "ZIMG")
        LoadZimgImage(bitmap, stream);
    else if (mark == "GIF8")
        bitmap.LoadGif(stream);
    else if (mark == "II*\0"sv || mark == "MM\0*"sv || mark == "II+\0"sv || mark == "MM\0+"sv)
        bitmap.LoadTiff(stream);
    else
        bitmap.LoadTga(stream);
}

void LoadImage(ZBitmap& bitmap, ZStream& stream)
{
    try {
        LoadByMark(bitmap, stream);
    } catch (...) {
        bitmap.Free();
        throw;
    }
}

void LoadImageFile(ZBitmap& bitmap, const ZString& path)
{
    try {
        ZFileStream file(path);
        LoadByMark(bitmap, file);
    } catch (const ZException&) {
        // Pixels of a half-read picture are dropped, and the path replaces the decoder's own
        // message.
        bitmap.Free();
        throw ZException(ZFormat("Could not load image \"{0}\".", path));
    }
}

void ZBitmap::LoadPngFile(const ZString& path, bool expand)
{
    ZFileStream file(path);
    LoadPng(file, expand);
}

void ZBitmap::LoadTgaFile(const ZString& path, bool expand)
{
    ZFileStream file(path);
    LoadTga(file, expand);
}

void ZBitmap::LoadTiffFile(const ZString& path, bool expand)
{
    ZFileStream file(path);
    LoadTiff(file, expand);
}

void ZBitmap::LoadTgaResource(const ZResourceLibrary& library, const ZString& id, bool expand)
{
    LoadTga(*library.Open(id), expand);
}

void ZBitmap::SavePngFile(const ZString& path) const
{
    ZAtomicFileStream file(path);
    SavePng(file);
    // Comes last, so an exception from SavePng leaves before anything is committed.
    file.Commit();
}
