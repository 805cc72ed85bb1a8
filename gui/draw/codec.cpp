/*
 * Picks the reader for a picture by its first bytes. LoadImageFile opens a file and hands it to
 * LoadImage, which empties the bitmap, peeks at up to four bytes, goes back and calls the reader.
 */
#include "gui/draw/codec.h"
#include "data/atomic_file.h"
#include "foundation/format.h"
#include <algorithm>

void SetClaimedSize(ZBitmap& bitmap, int64_t width, int64_t height, const char* message)
{
    // Dividing instead of multiplying can't overflow, and a height of 0 never reaches the
    // division.
    if (width < 0 || height < 0 || (height > 0 && width > ZImage::MaxPixels / height))
        throw ZException(message);
    bitmap.SetSizeTransparent(width, height);
}

void LoadImage(ZBitmap& bitmap, ZStream& stream)
{
    static constexpr struct {
        std::string_view mark;
        void (*load)(ZBitmap&, ZStream&);
    } formats[] = {
        {"\x89PNG", LoadPng},
        {"\xFF\xD8", LoadJpeg},
        {"ZIMG", LoadZimg},
        {"GIF8", LoadGif},
        {{"II*\0", 4}, LoadTiff},
        {{"MM\0*", 4}, LoadTiff},
        // For more than 4 GB.
        {{"II+\0", 4}, LoadTiff},
        {{"MM\0+", 4}, LoadTiff},
    };
    bitmap.Free();
    const int64_t start = stream.GetPosition();
    char bytes[4];
    const std::string_view mark(bytes, size_t(stream.Read(bytes, sizeof bytes)));
    stream.Seek(start);
    // TGA has no mark at its start, so whatever matches nothing goes to LoadTga.
    const auto* format = std::find_if(std::begin(formats), std::end(formats),
        [mark](const auto& candidate) { return mark.starts_with(candidate.mark); });
    try {
        (format == std::end(formats) ? LoadTga : format->load)(bitmap, stream);
    } catch (...) {
        // A reader may fail after it has set the size, which would leave half a picture.
        bitmap.Free();
        throw;
    }
}

void LoadImageFile(ZBitmap& bitmap, const ZString& path)
{
    try {
        ZFileStream file(path);
        LoadImage(bitmap, file);
    } catch (const ZException&) {
        throw ZException(ZFormat("Could not load image \"{0}\".", path));
    }
}

void SavePngFile(const ZBitmap& bitmap, const ZString& path)
{
    ZAtomicFileStream file(path);
    SavePng(bitmap, file);
    // Reached only when SavePng has not thrown.
    file.Commit();
}
