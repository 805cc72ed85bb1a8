#pragma once
#include "gui/draw/image.h"

// A picture that is loaded when it is first asked for.
class ZImageSource {
public:
    // The picture comes from the first of these that is set. What they point to must outlive this object.
    ZImageSource* copyOf = nullptr;
    std::string_view data;
    ZString path;

    // Steps that are applied to the picture after loading.
    bool bleedIntoTransparent = false;
    ZColorizeSettings colorize;

    // Throws when it can't be loaded, but only once: from then on it is an empty picture.
    ZBitmap& GetBitmap();
    bool IsLoaded() const { return m_isLoaded; }

private:
    void Load();

    bool m_isLoaded = false;
    ZBitmap m_bitmap;
};
