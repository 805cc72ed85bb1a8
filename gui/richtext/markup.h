#pragma once
#include "gui/draw/size_value.h"
#include "gui/draw/style_names.h"
#include <optional>

// What markup is read into. Callers use ZRichText.

// Without a font or colour, those that the document is painted with count.
struct ZRichTextFormat {
    std::optional<ZStdFont> font;
    std::optional<ZStdColor> color;
    uint8_t alpha = 255;
};

struct ZRichTextItem {
    enum class Kind : uint8_t { Character, Icon, Bitmap, Image, Spacer };

    Kind kind = Kind::Character;
    // The character, the ZStdIcon, the ZStdBitmap or the number of the image.
    int32_t value = 0;
    ZRichTextFormat format;
};

struct ZRichTextBlock {
    enum class Kind : uint8_t { Paragraph, Rule, Gap };
    enum class Alignment : uint8_t { Left, Center, Right };

    bool IsEmptyParagraph() const { return kind == Kind::Paragraph && items.empty(); }

    Kind kind = Kind::Paragraph;
    Alignment alignment = Alignment::Left;
    bool isSingleLine = false;
    // A heading on a band of the full width.
    bool isBand = false;
    bool isIndented = false;
    bool hasBullet = false;
    // The format of the bullet, the rule or the empty line.
    ZRichTextFormat format;
    std::vector<ZRichTextItem> items;
};

struct ZRichTextCell {
    enum class Alignment : uint8_t { Top, Center, Bottom };

    // With the padding.
    std::optional<ZSizeValue> width;
    ZSizeValue padding;
    Alignment alignment = Alignment::Top;
    // At least as wide as its text without wrapping.
    bool isAutoSized = false;
    std::vector<ZRichTextBlock> blocks;
};

// A block outside any table is a row of one cell.
struct ZRichTextRow {
    std::optional<ZSizeValue> height;
    ZSizeValue padding;
    ZSizeValue cellSpace = {ZSizeValue::Kind::Pixels, 8};
    std::vector<ZRichTextCell> cells;
};

// Never fails, and takes linear time.
std::vector<ZRichTextRow> ReadMarkup(std::u16string_view markup);
