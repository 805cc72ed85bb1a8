#include "gui/draw/text/default_fonts.h"
#include "DefaultFontFiles.h"
#include "data/package/resource_library.h"
#include <algorithm>
#include <iterator>

void LoadDefaultFont(ZFont& font, ZDrawerStyle::Font kind, double scale)
{
    static const ZResourceLibrary& files = *[] {
        auto* library = new ZResourceLibrary;
        library->LoadFromMemory(DefaultFontFiles());
        return library;
    }();
    // In the order of the kinds; sizes in pixels at a scale of 1. At exactly 13 some hinted letters reach into
    // the space behind them, and words run together.
    constexpr double sizes[] = {13.1, 13.1, 13.1, 11, 15, 18, 22, 28};
    const bool isBold = kind == ZDrawerStyle::Bold;
    const bool isItalic = kind == ZDrawerStyle::Italic;
    const auto file = files.Open(isBold ? "bold" : isItalic ? "italic" : "regular");
    font.LoadFromStream(
        *file, isBold, isItalic, sizes[std::clamp<size_t>(size_t(kind), 0, std::size(sizes) - 1)] * scale);
}
