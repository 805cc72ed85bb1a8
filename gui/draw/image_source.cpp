/*
 * Loads a picture once, at the first request, from another source, from memory or from a file,
 * then applies bleeding and colorizing.
 */
#include "gui/draw/image_source.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"

ZBitmap& ZImageSource::GetBitmap()
{
    if (m_isLoaded)
        return m_bitmap;
    // Set before Load, so that after an exception the next call returns the bitmap instead of
    // trying again.
    m_isLoaded = true;
    try {
        Load();
    } catch (const ZException&) {
        throw ZException(copyOf ? ZString("Error loading image from a copy.")
                : data.data()   ? ZString("Error loading image from a data storage.")
                                : ZString(ZFormat("Error loading image {0}.", path)));
    }
    return m_bitmap;
}

void ZImageSource::Load()
{
    if (copyOf) {
        // This copy already carries the other source's own steps.
        m_bitmap = copyOf->GetBitmap();
    } else if (data.data()) {
        ZMemoryStream stream(data.data(), int64_t(data.size()));
        LoadImage(m_bitmap, stream);
    } else {
        LoadImageFile(m_bitmap, path);
    }
    if (bleedIntoTransparent)
        m_bitmap.BleedIntoTransparent();
    m_bitmap.Colorize(colorize);
}
