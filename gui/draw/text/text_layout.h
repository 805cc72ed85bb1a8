#pragma once
#include "gui/draw/text/font.h"

enum ZTextFlags : uint8_t {
    ZText_HCenter = 0x01,
    ZText_Right = 0x02,
    ZText_Justify = ZText_HCenter | ZText_Right,
    ZText_Bottom = 0x04,
    ZText_VCenter = 0x08,
    // No wrapping; the text ends at its first line feed.
    ZText_SingleLine = 0x10,
};

// What a layout places: characters with their fonts, and objects such as icons between them.
class ZTextSource {
public:
    virtual ~ZTextSource() = default;

    virtual bool IsEnd() const = 0;
    virtual bool IsCharacter() const = 0;
    // Both functions advance to the next item.
    virtual const ZFont& GetCharacter(char16_t& character) = 0;
    virtual ZSize GetObjectSize() = 0;
    virtual void Seek(int32_t index) = 0;

    // These functions change the source's position.
    int32_t MeasureHeight(int32_t width, int32_t* widest = nullptr, uint8_t flags = 0);
    // The least width of the text: that of its one line, or of its widest word when it may be wrapped.
    int32_t MeasureWidth(uint8_t flags);
    int32_t MeasureWidestWord();
    // The narrowest width at which the wrapped text is not taller.
    int32_t MeasureWidthForHeight(int32_t maxHeight, uint8_t flags);
};

class ZStringTextSource : public ZTextSource {
public:
    ZStringTextSource(ZString text, const ZFont& font)
        : m_text(std::move(text))
        , m_font(font)
    {
    }

    bool IsEnd() const override { return m_position >= m_text.Length(); }
    bool IsCharacter() const override { return true; }
    const ZFont& GetCharacter(char16_t& character) override
    {
        character = m_text[m_position++];
        return m_font;
    }
    ZSize GetObjectSize() override { return {}; }
    void Seek(int32_t index) override { m_position = index; }

private:
    ZString m_text;
    const ZFont& m_font;
    int32_t m_position = 0;
};

struct ZLayoutItem {
    ZRect GetMaskRect() const { return ZRect::OfSize(mask->GetWidth(), mask->GetHeight()) + maskPosition; }

    bool isObject = false;
    // Null for objects and for what has no pixels, such as a space.
    const ZAlphaMask* mask = nullptr;
    // Where the mask's top left pixel goes.
    ZPoint maskPosition;
    // The room that the item takes, as high as its line.
    ZRect cell;
    // The height of the line's characters; an object may make the line higher.
    int32_t fontHeight = 0;
};

// Breaks a text into lines that fit the rectangle, aligns them, and hands out one placed item after the other:
//
//     ZTextLayout layout(rect, source, ZText_VCenter);
//     for (ZLayoutItem item; layout.NextGlyph(item);)
//         ...
class ZTextLayout {
public:
    // The source must outlive the layout. The flags are those of ZTextFlags.
    ZTextLayout(const ZRect& rect, ZTextSource& source, uint8_t flags);

    bool NextGlyph(ZLayoutItem& item);

    int32_t GetTotalHeight() const { return ZClampCoordinate(m_totalHeight); }
    int32_t GetWidestLine() const { return ZClampCoordinate(m_widestLine); }
    int32_t GetLineCount() const { return int32_t(m_lines.size()); }

private:
    // Places and sums have 64 bits: the rectangle may lie anywhere, and a style may ask for any spacing.
    struct Line {
        int32_t ascent = 0;
        int64_t width = 0;
        int32_t height = 0;
        // The distance to the top of the next line.
        int64_t advance = 0;
        // The height of the characters, without objects.
        int32_t fontHeight = 0;
        int32_t itemsToDraw = 0;
        // Includes the character at which the line was broken.
        int32_t itemsConsumed = 0;
        int32_t spaces = 0;
        bool endsParagraph = false;
    };

    Line MeasureLine(int64_t maxWidth);
    void StartLine();
    bool NextItem(ZLayoutItem& item);

    ZTextSource& m_source;
    const ZRect m_rect;
    const int64_t m_width;
    const uint8_t m_flags;
    std::vector<Line> m_lines;
    int64_t m_totalHeight = 0;
    int64_t m_widestLine = 0;

    // The line that is handed out, and what is left of it.
    size_t m_currentLine = 0;
    int32_t m_itemsToDraw = 0;
    int64_t m_penX = 0;
    int64_t m_penY = 0;
    int64_t m_nextLineTop = 0;
    int32_t m_position = 0;
    // Justified lines: pixels after every item, and those still to be shared out over the spaces.
    int64_t m_justifyExtra = 0;
    int64_t m_justifyRemainder = 0;
    int32_t m_justifySpaces = 0;
};
