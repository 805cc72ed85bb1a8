#include "gui/draw/codec.h"
#include "data/atomic_file.h"
#include "foundation/format.h"
#include <algorithm>
#include <new>

ZPictureRows::ZPictureRows(int64_t width, int64_t height, const char* message)
{
    if (width < 0 || height < 0 || (height > 0 && width > ZImage::MaxPixels / height))
        throw ZException(message);
    m_width = int32_t(width);
    m_height = int32_t(height);
    // Not touched before the rows arrive. Larger pictures grow step by step.
    m_pixels.reserve(std::min(size_t(width) * size_t(height), size_t(1) << 24));
    m_blankRow.resize(size_t(width));
}

ZColor* ZPictureRows::GetRow(int32_t y)
{
    const size_t end = size_t(y + 1) * size_t(m_width);
    try {
        // Several times quicker than to resize.
        while (m_pixels.size() < end)
            m_pixels.insert(m_pixels.end(), m_blankRow.begin(), m_blankRow.end());
    } catch (const std::bad_alloc&) {
        throw ZException(ZFormat("There is not enough memory for an image of {0} x {1} pixels.", m_width, m_height));
    }
    return m_pixels.data() + end - m_width;
}

void ZPictureRows::MoveTo(ZBitmap& bitmap)
{
    if (m_height > 0)
        GetRow(m_height - 1);
    bitmap.TakePixels(m_width, m_height, std::move(m_pixels));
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
    };
    bitmap.Free();
    const int64_t start = stream.GetPosition();
    char bytes[4];
    const std::string_view mark(bytes, size_t(stream.Read(bytes, sizeof bytes)));
    stream.Seek(start);
    const auto* format = std::find_if(std::begin(formats), std::end(formats),
        [mark](const auto& candidate) { return mark.starts_with(candidate.mark); });
    try {
        (format == std::end(formats) ? LoadTga : format->load)(bitmap, stream);
    } catch (...) {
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
    file.Commit();
}
