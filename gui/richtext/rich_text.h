#pragma once
#include "gui/draw/drawer.h"
#include <map>
#include <memory>
#include <optional>

struct ZRichTextRow;

// Styled text: paragraphs, rules, gaps and table rows, made from markup (docs/markup.md). A document is a plain value
// that is cheap to copy. Text from outside goes through EscapeXmlText before it is put into markup.
//
// The font that measuring and painting take is that of all text for which the markup names no other.
class ZRichText {
public:
    ZRichText() = default;
    explicit ZRichText(const ZString& markup) { SetMarkup(markup); }

    // Replaces the text. Any markup is accepted: what isn't understood is left out.
    void SetMarkup(const ZString& markup);
    // The picture that <img number=N> shows. It outlasts SetMarkup.
    void SetImage(int32_t number, std::shared_ptr<const ZBitmap> image);
    // In one-line mode no paragraph is wrapped.
    void SetOneLine(bool isOneLine);
    bool IsMultiLine() const { return !m_isOneLine; }
    // The characters alone, with a line feed between paragraphs.
    ZString GetPlainText() const;

    int32_t GetMinimalWidth(ZDrawerStyle& style, ZStdFont font) const;
    // The height without a width limit.
    int32_t GetNaturalHeight(ZDrawerStyle& style, ZStdFont font) const;
    // Widest is the width that the text then takes.
    int32_t MeasureHeight(ZDrawerStyle& style, ZStdFont font, int32_t width, int32_t* widest = nullptr) const;
    // The narrowest width at which the text is not taller.
    int32_t MeasureWidthForHeight(ZDrawerStyle& style, ZStdFont font, int32_t maxHeight) const;

    // From the top of the rectangle, and nothing outside it. The drawer must have a style. The colour is that of all
    // text for which the markup names no other: without one, the style's text colour. Alpha fades everything.
    void Paint(
        ZDrawer& drawer, const ZRect& rect, ZStdFont font, std::optional<ZColor> color = {}, uint8_t alpha = 255) const;

private:
    class Layout;
    struct Measures;

    // Null for an empty document. Copies share the rows, which never change.
    std::shared_ptr<const std::vector<ZRichTextRow>> m_rows;
    std::map<int32_t, std::shared_ptr<const ZBitmap>> m_images;
    bool m_isOneLine = false;
    // The sizes found for the last style and font, since layouts ask again and again.
    mutable std::shared_ptr<Measures> m_measures;
};
