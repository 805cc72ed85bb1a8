#include "gui/draw/text/default_fonts.h"
#include "DefaultFontFiles.h"
#include "data/package/resource_library.h"
#include <algorithm>
#include <iterator>

void LoadDefaultFont(ZFont& font, ZStdFont kind, double scale)
{
    static const ZResourceLibrary& files = *[] {
        auto* library = new ZResourceLibrary;
        library->LoadFromMemory(DefaultFontFiles());
        return library;
    }();
    // In the order of the kinds; sizes in pixels at a scale of 1. At exactly 13 some hinted letters reach into
    // the space behind them, and words run together.
    constexpr struct {
        const char* file;
        double size;
    } faces[] = {{"regular", 13.1}, {"bold", 13.1}, {"italic", 13.1}, {"regular", 11}, {"medium", 15}, {"medium", 18},
        {"medium", 20}, {"medium", 28}};
    const auto& face = faces[size_t(std::clamp(kind, ZStdFont::Normal, ZStdFont::Large4))];
    font.LoadFromMemory(files.GetBytes(face.file), kind == ZStdFont::Bold, kind == ZStdFont::Italic, face.size * scale);
}
