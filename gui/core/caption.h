#pragma once
#include "gui/core/control_types.h"
#include "gui/draw/drawer.h"
#include <functional>
#include <optional>
#include <variant>

class ZRichText;
class ZXmlItem;

// Content of a caption that paints itself. All sizes are without the caption's borders.
class ZCaptionPainter {
public:
    virtual ~ZCaptionPainter() = default;

    virtual void Paint(ZDrawer& drawer, const ZRect& rect, uint8_t alpha) const = 0;
    virtual ZSize Measure(ZDrawerStyle& style) const = 0;

    // For content that wraps. Without them it always has the size of Measure.
    virtual bool IsMultiLine() const { return false; }
    virtual ZSize MeasureForWidth(ZDrawerStyle& style, int32_t) const { return Measure(style); }
    virtual int32_t MeasureWidth(ZDrawerStyle& style, int32_t) const { return Measure(style).width; }
    virtual int32_t GetMinimalWidth(ZDrawerStyle& style) const { return Measure(style).width; }
};

// The usual text flags of captions.
constexpr uint8_t ZText_OneLine = ZText_VCenter | ZText_SingleLine;
constexpr uint8_t ZText_Wrapped = ZText_VCenter;

// Where a caption is moved, g++ 12 takes the icon's other alternatives for uninitialized.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"

// What a button, a label, a row of a list or a caption bar shows: a text, an icon, both, styled text, or what a painter
// paints. A plain value whose copies share their text, pictures and painter: pass and keep it by value.
//
//     ZCaption ok("Ok", ZStdIcon::Ok);
//     auto style = GetDrawerStyle();        // in a control
//     const ZSize size = ok.Measure(style);
//     ok.Paint(drawer, GetClientRect());
class ZCaption {
public:
    enum class IconPosition : uint8_t { Right, Left, Below, Above };

    ZCaption() = default;
    // Plain text: markup in it is shown letter for letter.
    ZCaption(ZString text, uint8_t flags = ZText_OneLine);
    ZCaption(const char* text, uint8_t flags = ZText_OneLine);
    ZCaption(ZStdIcon icon);
    ZCaption(ZString text, ZStdIcon icon, IconPosition position = IconPosition::Left);
    static ZCaption FromMarkup(const ZString& markup, uint8_t flags = ZText_Wrapped);

    // Everything but the fixed colour, the borders and the placement goes back to its default.
    void Clear();
    // The attributes "stml", "text", "icon", "bitmap", "font", "alignment", "borderx", "bordery" and
    // "spacebetweentextandbitmap". Those that are absent change nothing.
    void ReadDescription(const ZXmlItem& item);

    // --- Content. A painter goes before styled text, and that before text and icon. ---

    // " # " in a text is shown as one blank.
    void SetText(ZString text);
    // The same text for a caption that is to show it letter for letter, such as a name that the user has chosen.
    static ZString KeepNumberSigns(ZString text);
    // Asked whenever the text is needed, until the next SetText.
    void SetTextProvider(std::function<ZString()> provider);
    // The text; of styled text the characters alone.
    ZString GetText() const;

    // A standard icon and a mask are painted in the icon colour. A pointer doesn't own its picture.
    using Icon = std::variant<std::monostate, ZStdIcon, ZStdBitmap, const ZAlphaMask*, const ZBitmap*,
        std::shared_ptr<const ZBitmap>, std::function<const ZBitmap*()>>;
    void SetIcon(Icon icon) { m_icon = std::move(icon); }
    void SetStdIcon(ZStdIcon icon) { m_icon = icon; }
    void SetStdBitmap(ZStdBitmap bitmap) { m_icon = bitmap; }
    const Icon& GetIcon() const { return m_icon; }

    // Both begin with Clear. The markup is one line when the text flags said so before.
    void SetMarkup(const ZString& markup);
    void SetRichText(ZRichText text);

    void SetPainter(std::shared_ptr<const ZCaptionPainter> painter) { m_painter = std::move(painter); }
    // A painter that needs no room of its own.
    void SetPaintFunction(std::function<void(ZDrawer&, const ZRect&, uint8_t alpha)> paint);

    bool HasIcon() const { return m_icon.index() != 0; }
    bool IsIconOnly() const;
    // Nothing would be painted.
    bool IsEmpty() const;
    bool IsMultiLine() const;

    // --- Measuring, with the borders ---

    // Without wrapping.
    ZSize Measure(ZDrawerStyle& style) const;
    // Widest is the width that the caption then takes.
    int32_t MeasureHeight(ZDrawerStyle& style, int32_t width, int32_t* widest = nullptr) const;
    // The narrowest width at which the caption is not taller.
    int32_t MeasureWidth(ZDrawerStyle& style, int32_t height) const;
    int32_t GetMinimalWidth(ZDrawerStyle& style) const;
    int32_t GetNaturalHeight(ZDrawerStyle& style) const;
    ZSize GetBorder(ZDrawerStyle& style) const;

    // Paints nothing outside the rectangle. The drawer must have a style.
    void Paint(
        ZDrawer& drawer, const ZRect& rect, uint8_t alpha = 255, std::optional<uint8_t> otherPlacement = {}) const;

    // --- Look ---

    ZStdFont font = ZStdFont::OfControl;
    // ZTextFlags.
    uint8_t textFlags = ZText_Wrapped;
    // ZPlacement. Left and top leaves the whole rectangle to the text flags.
    uint8_t placement = ZPlace_Left | ZPlace_Top;
    // Without one, the fixed colour.
    std::optional<ZStdColor> color = ZStdColor::Text;
    std::optional<ZStdColor> iconColor = ZStdColor::Shape;
    ZColor fixedColor = ZColor::Rgb(255, 255, 255);
    uint8_t alpha = 255;
    uint8_t iconAlpha = 255;
    IconPosition iconPosition = IconPosition::Left;
    // ZFitFlags.
    uint8_t iconFit = 0;
    // Pixels. The least between text and icon; the style may want more.
    int32_t spacing = 0;
    // Pixels, in place of the style's.
    ZAxes<std::optional<int16_t>> border;

private:
    class Content;

    std::optional<ZString> m_text;
    std::function<ZString()> m_textProvider;
    Icon m_icon;
    std::shared_ptr<const ZRichText> m_richText;
    std::shared_ptr<const ZCaptionPainter> m_painter;
};

#pragma GCC diagnostic pop
