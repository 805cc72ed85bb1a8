#pragma once
#include "data/file/file_stream.h"
#include "gui/draw/text/font.h"

// Fonts that the tests can rely on.
inline const ZString RobotoFolder = "/usr/share/fonts/truetype/roboto/unhinted/RobotoTTF/";
// Every character is as wide as any other.
inline const ZString MonospacedFont = "/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf";

inline void LoadFont(ZFont& font, const ZString& path, double size, bool bold = false, bool italic = false)
{
    ZFileStream file(path);
    font.LoadFromStream(file, bold, italic, size);
}
