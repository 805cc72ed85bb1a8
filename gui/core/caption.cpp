/*
 * Holds what a control shows, as a painter, a rich text, or a plain text with an icon, and
 * measures and paints it. Each measuring or painting method looks for these in that order. The
 * plain case goes through a Content made for one call, which fetches text and picture anew, so
 * providers are asked each time. Content works without borders and ZCaption adds them; Paint
 * measures first to place the caption, then takes the borders off and hands on the rest.
 */
#include "gui/core/caption.h"
#include "data/tree/xml_item.h"
#include "gui/richtext/rich_text.h"
#include <algorithm>

namespace {

// Far wider than a text gets, yet small enough to add borders to without overflow.
constexpr int32_t Unlimited = 1 << 28;

uint8_t Fade(uint8_t alpha, uint8_t factor)
{
    // A 255 on either side leaves the other as it is: (127 + 1) * 255 / 256 = 127. Two halves make
    // a quarter: (128 + 1) * 128 / 256 = 64.
    return uint8_t((alpha + 1) * factor / 256);
}

ZColor Fade(ZColor color, uint8_t factor)
{
    color.alpha = Fade(color.alpha, factor);
    return color;
}

class PaintFunction final : public ZCaptionPainter {
public:
    explicit PaintFunction(std::function<void(ZDrawer&, const ZRect&, uint8_t)> paint)
        : m_paint(std::move(paint))
    {
    }

    void Paint(ZDrawer& drawer, const ZRect& rect, uint8_t alpha) const override { m_paint(drawer, rect, alpha); }
    ZSize Measure(ZDrawerStyle&) const override { return {}; }

private:
    std::function<void(ZDrawer&, const ZRect&, uint8_t)> m_paint;
};

// A caption's icon as one style shows it.
struct Picture {
    // At most one of mask and bitmap gets set. Neither is owned, and even a shared bitmap is held
    // by a plain pointer, so a Picture must not outlive the caption it was made from.
    Picture(const ZCaption::Icon& icon, ZDrawerStyle& style)
    {
        if (const auto* standard = std::get_if<ZStdIcon>(&icon))
            mask = &style.GetStdIcon(*standard);
        else if (const auto* standardBitmap = std::get_if<ZStdBitmap>(&icon))
            bitmap = &style.GetStdBitmap(*standardBitmap);
        else if (const auto* givenMask = std::get_if<const ZAlphaMask*>(&icon))
            mask = *givenMask;
        else if (const auto* given = std::get_if<const ZBitmap*>(&icon))
            bitmap = *given;
        else if (const auto* owned = std::get_if<std::shared_ptr<const ZBitmap>>(&icon))
            bitmap = owned->get();
        else if (const auto* provider = std::get_if<std::function<const ZBitmap*()>>(&icon))
            bitmap = (*provider)();

        const ZImage* image = mask ? static_cast<const ZImage*>(mask) : bitmap;
        // A null image, as a provider may return, leaves whole empty, and Exists answers false.
        if (!image)
            return;
        size = {image->GetWidth(), image->GetHeight()};
        whole = ZRect::OfSize(size.width, size.height);
        // The source rectangle stays in the image's own pixels, while size is what shows: 64 wide
        // with a divisor of 4, in a style that doubles, gives 128 / 4 = 32.
        if (const int32_t divisor = std::max<int32_t>(image->scaleDivisor, 1); image->scalable)
            size = {style.ScaleX(size.width) / divisor, style.ScaleY(size.height) / divisor};
    }

    bool Exists() const { return !whole.IsEmpty(); }

    const ZAlphaMask* mask = nullptr;
    const ZBitmap* bitmap = nullptr;
    ZRect whole;
    ZSize size;
};

}

// A text and an icon, ready to be measured and painted. Sizes are without the borders.
class ZCaption::Content {
public:
    // The test for m_isStacked needs Below and Above to come after Left and Right in the enum.
    // m_taken stays zero unless there are both a text and an icon, so one that stands alone gets
    // all the room.
    Content(const ZCaption& caption, ZDrawerStyle& style)
        : m_caption(caption)
        , m_style(style)
        , m_text(caption.GetText())
        , m_font(style.GetStdFont(caption.font))
        , m_icon(caption.m_icon, style)
        , m_isStacked(caption.iconPosition >= IconPosition::Below)
    {
        // "Track # 3" is shown as "Track 3". The no-break spaces from KeepNumberSigns don't match
        // here, and so keep the sign.
        if (m_text.Find(u'#') >= 0)
            m_text.ReplaceAll(u" # ", u" ");
        if (!m_icon.Exists() || m_text.IsEmpty())
            return;
        const ZStdMetric space = m_isStacked ? ZStdMetric::YSpaceInZContent : ZStdMetric::XSpaceInZContent;
        // The caption can widen the style's spacing but not narrow it.
        const int32_t spacing = std::max(style.GetStdMetric(space), caption.spacing);
        m_taken = m_isStacked ? ZSize{0, m_icon.size.height + spacing} : ZSize{m_icon.size.width + spacing, 0};
    }

    ZSize Measure() const
    {
        // A text that is present but empty keeps the height of a line, unlike a caption with no
        // text at all.
        if (m_text.IsEmpty())
            return WithIcon({0, m_caption.m_text && !m_icon.Exists() ? m_font.GetLineHeight() : 0});
        return WithIcon(m_font.MeasureText(m_text));
    }

    ZSize MeasureForWidth(int32_t width, uint8_t flags) const
    {
        ZSize text;
        if (!m_text.IsEmpty())
            text.height = GetSource().MeasureHeight(width - m_taken.width, &text.width, flags);
        return WithIcon(text);
    }

    int32_t MeasureWidth(int32_t height) const
    {
        const uint8_t flags = m_caption.textFlags;
        return WithIcon({m_text.IsEmpty() ? 0 : GetSource().MeasureWidthForHeight(height - m_taken.height, flags)})
            .width;
    }

    int32_t GetMinimalWidth() const
    {
        return WithIcon({m_text.IsEmpty() ? 0 : GetSource().MeasureWidth(m_caption.textFlags)}).width;
    }

    void Paint(ZDrawer& drawer, const ZRect& rect, ZColor textColor, uint8_t alpha) const
    {
        ZRect textRect = rect;
        ZRect iconRect = rect;
        // Edges are inclusive. In a rect from 0 to 99, with a 16 pixel icon and a spacing of 4,
        // Left puts the icon at 0 to 15 and starts the text at 20, while Right ends the text at 79
        // and puts the icon at 84 to 99.
        if (m_taken != ZSize{}) {
            switch (m_caption.iconPosition) {
            case IconPosition::Right:
                textRect.right -= m_taken.width;
                iconRect.left = rect.right - m_icon.size.width + 1;
                break;
            case IconPosition::Left:
                textRect.left += m_taken.width;
                iconRect.right = rect.left + m_icon.size.width - 1;
                break;
            case IconPosition::Below:
                textRect.bottom -= m_taken.height;
                iconRect.top = rect.bottom - m_icon.size.height + 1;
                break;
            case IconPosition::Above:
                textRect.top += m_taken.height;
                iconRect.bottom = rect.top + m_icon.size.height - 1;
                break;
            }
        }
        if (!m_text.IsEmpty())
            drawer.AlignedTextOut(m_font, textRect, m_text, m_caption.textFlags, textColor, ZBlendMode::AlphaBlend);
        // The text's colour arrives faded already. The icon has iconAlpha in place of the
        // caption's alpha, so just the paint alpha is shared.
        if (m_icon.Exists())
            PaintIcon(drawer, iconRect, Fade(alpha, m_caption.iconAlpha));
    }

private:
    ZStringTextSource GetSource() const { return {m_text, m_font}; }

    ZSize WithIcon(ZSize text) const
    {
        // Sizes add up in the direction the icon takes room from, and across it the larger counts:
        // a text of 50 x 14 beside an icon of 16 x 16, with 4 between, gives 70 x 16.
        return {std::max(text.width + m_taken.width, m_icon.size.width),
            std::max(text.height + m_taken.height, m_icon.size.height)};
    }

    void PaintIcon(ZDrawer& drawer, const ZRect& rect, uint8_t alpha) const
    {
        constexpr ZBlendMode mode = ZBlendMode::AlphaBlend;
        // The caller has checked that the icon exists, so without a mask there is a bitmap. A mask
        // takes its colour from iconColor or fixedColor; a bitmap brings its own and takes just
        // the alpha of Shape.
        if (m_icon.mask) {
            const ZColor color = m_caption.iconColor ? m_style.GetStdColor(*m_caption.iconColor) : m_caption.fixedColor;
            drawer.BlitMaskFitted(
                rect, *m_icon.mask, m_icon.whole, m_caption.iconFit, Fade(color, alpha), mode, m_icon.size);
        } else {
            const uint8_t opacity = Fade(m_style.GetStdColor(ZStdColor::Shape).alpha, alpha);
            drawer.BlitFitted(rect, *m_icon.bitmap, m_icon.whole, m_caption.iconFit, opacity, mode, m_icon.size);
        }
    }

    const ZCaption& m_caption;
    ZDrawerStyle& m_style;
    ZString m_text;
    const ZFont& m_font;
    const Picture m_icon;
    const bool m_isStacked;
    // What the icon and its spacing take from the room of the text.
    ZSize m_taken;
};

// --- Making ---

ZCaption::ZCaption(ZString text, uint8_t flags)
    : textFlags(flags)
    , m_text(std::move(text))
{
}

ZCaption::ZCaption(const char* text, uint8_t flags)
    : ZCaption(ZString(text), flags)
{
}

ZCaption::ZCaption(ZStdIcon icon)
    : m_icon(icon)
{
}

ZCaption::ZCaption(ZString text, ZStdIcon icon, IconPosition position)
    : ZCaption(std::move(text))
{
    m_icon = icon;
    iconPosition = position;
}

ZCaption ZCaption::FromMarkup(const ZString& markup, uint8_t flags)
{
    ZCaption caption;
    // This goes before the markup, because SetMarkup reads the single-line flag from it.
    // SetRichText then clears the caption, and textFlags goes back to its default.
    caption.textFlags = flags;
    caption.SetMarkup(markup);
    return caption;
}

void ZCaption::Clear()
{
    // What isn't copied below goes back to its default, the icon, painter and font included.
    ZCaption fresh;
    fresh.fixedColor = fixedColor;
    fresh.border = border;
    fresh.placement = placement;
    *this = std::move(fresh);
}

void ZCaption::SetText(ZString text)
{
    m_text = std::move(text);
    m_textProvider = nullptr;
}

ZString ZCaption::KeepNumberSigns(ZString text)
{
    text.ReplaceAll(u" # ", u"\u00a0#\u00a0");
    return text;
}

void ZCaption::SetTextProvider(std::function<ZString()> provider)
{
    // The empty text stands in for the provided one where code asks just whether there is a text,
    // as IsMultiLine does.
    m_text.emplace();
    m_textProvider = std::move(provider);
}

ZString ZCaption::GetText() const
{
    // Rich text hides a provider, and a provider hides plain text.
    if (m_richText)
        return m_richText->GetPlainText();
    return m_textProvider ? m_textProvider() : m_text.value_or(ZString());
}

void ZCaption::SetMarkup(const ZString& markup)
{
    ZRichText text(markup);
    text.SetOneLine(textFlags & ZText_SingleLine);
    SetRichText(std::move(text));
}

void ZCaption::SetRichText(ZRichText text)
{
    // Clearing after the assignment would drop the new text again.
    Clear();
    m_richText = std::make_shared<const ZRichText>(std::move(text));
}

void ZCaption::SetPaintFunction(std::function<void(ZDrawer&, const ZRect&, uint8_t alpha)> paint)
{
    m_painter = std::make_shared<PaintFunction>(std::move(paint));
}

void ZCaption::ReadDescription(const ZXmlItem& item)
{
    const auto readWord = [&](const char* key, const ZKeywordTable& words) -> std::optional<int32_t> {
        const ZVariant* value = item.FindAttribute(key);
        // A missing attribute gives no value, so the caller keeps what it has, while an unknown
        // word counts as the table's first entry.
        return value ? std::optional(std::max(words.Find(value->ToText()), 0)) : std::nullopt;
    };
    // Markup is read before the font and the placement, because SetRichText resets the font. With
    // markup, the text, icon and bitmap attributes are ignored.
    if (const ZVariant* markup = item.FindAttribute("stml")) {
        SetMarkup(markup->ToText());
    } else {
        if (const ZVariant* text = item.FindAttribute("text"))
            SetText(text->ToText());
        if (const auto icon = readWord("icon", ZStdIconNames))
            m_icon = ZStdIcon(*icon);
        else if (const auto bitmap = readWord("bitmap", ZStdBitmapNames))
            m_icon = ZStdBitmap(*bitmap);
    }
    font = ZStdFont(readWord("font", ZStdFontNames).value_or(int32_t(font)));
    placement = uint8_t(readWord("alignment", ZPlacementNames).value_or(placement));
    if (const ZVariant* x = item.FindAttribute("borderx"))
        border.x = int16_t(x->ToInt());
    if (const ZVariant* y = item.FindAttribute("bordery"))
        border.y = int16_t(y->ToInt());
    spacing = std::min(item.GetAttributeInt("spacebetweentextandbitmap", spacing), int32_t(INT16_MAX));
}

bool ZCaption::IsIconOnly() const
{
    return HasIcon() && !m_painter && !m_richText && GetText().IsEmpty();
}

bool ZCaption::IsEmpty() const
{
    return !HasIcon() && !m_painter && !m_richText && GetText().IsEmpty();
}

bool ZCaption::IsMultiLine() const
{
    if (m_painter)
        return m_painter->IsMultiLine();
    return m_richText ? m_richText->IsMultiLine() : m_text && !(textFlags & ZText_SingleLine);
}

// --- Measuring ---

// Styled text names its fonts itself, and doesn't take the control's.
static ZStdFont GetRichTextFont(const ZCaption& caption)
{
    return caption.font == ZStdFont::OfControl ? ZStdFont::Normal : caption.font;
}

ZSize ZCaption::GetBorder(ZDrawerStyle& style) const
{
    // A border set to 0 counts as set, and just a missing one takes the style's metric.
    return {border.x ? *border.x : style.GetStdMetric(ZStdMetric::XBorderInZContent),
        border.y ? *border.y : style.GetStdMetric(ZStdMetric::YBorderInZContent)};
}

ZSize ZCaption::Measure(ZDrawerStyle& style) const
{
    ZSize size;
    if (m_painter) {
        size = m_painter->Measure(style);
    } else if (m_richText) {
        // The width is the one needed at the natural height, so the height is measured first.
        size.height = m_richText->GetNaturalHeight(style, GetRichTextFont(*this));
        size.width = m_richText->MeasureWidthForHeight(style, GetRichTextFont(*this), size.height);
    } else {
        size = Content(*this, style).Measure();
    }
    const ZSize borders = GetBorder(style);
    return {size.width > 0 ? size.width + 2 * borders.width : 0, size.height + 2 * borders.height};
}

int32_t ZCaption::MeasureHeight(ZDrawerStyle& style, int32_t width, int32_t* widest) const
{
    const ZSize borders = GetBorder(style);
    // Borders come off the width the content may use and are added to the sizes it answers: 100
    // with borders of 3 leaves 94.
    width -= 2 * borders.width;
    ZSize size;
    if (m_painter)
        size = m_painter->MeasureForWidth(style, width);
    else if (m_richText)
        size.height = m_richText->MeasureHeight(style, GetRichTextFont(*this), width, &size.width);
    else
        size = Content(*this, style).MeasureForWidth(width, textFlags);
    if (widest)
        *widest = size.width + 2 * borders.width;
    return size.height + 2 * borders.height;
}

int32_t ZCaption::MeasureWidth(ZDrawerStyle& style, int32_t height) const
{
    const ZSize borders = GetBorder(style);
    height -= 2 * borders.height;
    return 2 * borders.width
        + (m_painter         ? m_painter->MeasureWidth(style, height)
                : m_richText ? m_richText->MeasureWidthForHeight(style, GetRichTextFont(*this), height)
                             : Content(*this, style).MeasureWidth(height));
}

int32_t ZCaption::GetMinimalWidth(ZDrawerStyle& style) const
{
    return 2 * GetBorder(style).width
        + (m_painter         ? m_painter->GetMinimalWidth(style)
                : m_richText ? m_richText->GetMinimalWidth(style, GetRichTextFont(*this))
                             : Content(*this, style).GetMinimalWidth());
}

int32_t ZCaption::GetNaturalHeight(ZDrawerStyle& style) const
{
    // Plain text is measured with no flags and an unlimited width, so that a lack of room doesn't
    // make more lines.
    return 2 * GetBorder(style).height
        + (m_painter         ? m_painter->Measure(style).height
                : m_richText ? m_richText->GetNaturalHeight(style, GetRichTextFont(*this))
                             : Content(*this, style).MeasureForWidth(Unlimited, 0).height);
}

// --- Painting ---

// Only a centred caption moves both of its edges: otherwise the text flags keep their room to align in.
static void Align(int32_t& first, int32_t& last, int32_t length, bool atStart, bool atEnd)
{
    // With edges 0 to 99 and a length of 40, 60 are spare: at the end the room becomes 60 to 99,
    // centred it becomes 30 to 69. When centring, an odd pixel is left behind the caption. A
    // caption that is too long keeps the room as it is.
    const int32_t spare = std::max(last - first + 1 - length, 0);
    if (atStart)
        return;
    first += atEnd ? spare : spare / 2;
    last -= atEnd ? 0 : spare - spare / 2;
}

void ZCaption::Paint(
    ZDrawer& drawer, const ZRect& rect, uint8_t paintAlpha, std::optional<uint8_t> otherPlacement) const
{
    const ZClipScope clip(drawer, rect);
    if (clip.IsEmpty())
        return;
    ZDrawerStyle& style = *drawer.GetStyle();

    ZRect area = rect;
    // At the top left no edge would move, so the measuring is saved.
    if (const uint8_t place = otherPlacement.value_or(placement); place != (ZPlace_Left | ZPlace_Top)) {
        // The height for the given width comes first, then the width needed at that height. A text
        // that wraps is thus placed by the width of its lines, not that of the rect.
        const int32_t height = MeasureHeight(style, rect.Width());
        const int32_t width = MeasureWidth(style, height);
        const ZSize borders = GetBorder(style);
        // A paint function measures nothing but its borders, and gets all the room.
        if (width > 2 * borders.width && height > 2 * borders.height) {
            Align(area.left, area.right, width, place & ZPlace_Left, place & ZPlace_Right);
            Align(area.top, area.bottom, height, place & ZPlace_Top, place & ZPlace_Bottom);
        }
    }
    const ZSize borders = GetBorder(style);
    // The measured sizes include the borders, so these come off after aligning.
    area = ZInsets{borders.width, borders.height, borders.width, borders.height}.Shrink(area);

    const ZColor plainColor = color ? style.GetStdColor(*color) : fixedColor;
    // An opaque colour with an alpha of 128 and a paintAlpha of 128 ends at 64. A painter gets
    // this alpha without the colour; a rich text gets the unfaded colour and both alphas joined
    // into one.
    const ZColor textColor = Fade(Fade(plainColor, alpha), paintAlpha);
    if (m_painter)
        m_painter->Paint(drawer, area, textColor.alpha);
    else if (m_richText)
        m_richText->Paint(drawer, area, GetRichTextFont(*this), plainColor, Fade(alpha, paintAlpha));
    else
        Content(*this, style).Paint(drawer, area, textColor, paintAlpha);
}
