/*
 * Turns the edit's text into lines and pixels, and points back into cursor positions. LayoutLines
 * builds m_shownText and m_lines; measuring, hit-testing and painting read these two together with
 * the scroll positions held by the bars. After a change m_needsLayout is set, and UpdateLines does
 * the layout once the edit has a width. Places carry their line because an index at a wrapping
 * point belongs to two.
 */
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/controls/scroll_bar.h"
#include "gui/core/styles.h"

// Offsets are pixels from the start of a line.

static constexpr int32_t CaretBlinkMs = 200;

int32_t ZEdit::GetLineHeight() const
{
    // At least 1, because GetVisibleLineCount and FindPlaceAt divide by it.
    return std::max(GetFont().GetLineHeight(), 1);
}

// Above and below the lines of a multi-line edit, so that the first one lies where a single line does.
int32_t ZEdit::GetTextMargin() const
{
    const ZControlFrame frame = GetStyle().GetFrame(*this);
    // What a control of the least height leaves inside its frame. With a row of 20 pixels and
    // lines of 14, the margin is 3.
    const int32_t row = frame.leastSize.height - frame.captionBarHeight - frame.insets.top - frame.insets.bottom;
    return m_isMultiLine ? std::max((row - GetLineHeight()) / 2, 0) : 0;
}

ZRect ZEdit::GetTextArea() const
{
    return ZInsets{0, GetTextMargin(), 0, GetTextMargin()}.Shrink(GetClientRect());
}

int32_t ZEdit::GetVisibleLineCount() const
{
    return std::max(GetTextArea().Height() / GetLineHeight(), 1);
}

std::optional<int32_t> ZEdit::GetWrapWidth() const
{
    // The last column is the caret's.
    return m_isMultiLine && m_wrapsLines ? std::optional(std::max(GetTextArea().Width() - 1, 0)) : std::nullopt;
}

std::u16string_view ZEdit::GetLineText(int32_t line) const
{
    return m_shownText.View().substr(m_lines[line].start, m_lines[line].length);
}

int32_t ZEdit::GetCursorLine() const
{
    const int32_t line = m_lines.FindLine(m_cursor);
    const bool startsNext = line + 1 < m_lines.GetCount() && m_lines[line + 1].start == m_cursor;
    return startsNext && m_preferredLine == line + 1 ? line + 1 : line;
}

int32_t ZEdit::GetOffsetOf(Place place) const
{
    // An index before the line gives 0 and one beyond it the full width, which PaintLine needs for
    // a selection across several lines.
    return GetFont().GetTextWidth(
        GetLineText(place.line).substr(0, std::max(place.index - m_lines[place.line].start, 0)));
}

// The nearest place between two characters.
ZEdit::Place ZEdit::FindPlace(int32_t line, int32_t offset) const
{
    const int32_t count = GetFont().FitChars(GetLineText(line), std::max(offset, 0));
    const int32_t before = ClampIndex(m_lines[line].start + count);
    // Measured in m_shownText but stepped in m_text, so an index must mean the same in both.
    const int32_t after = std::min(SkipCharacter(m_text, before), m_lines[line].End());
    // Compares with the middle without dividing. Between offsets 10 and 20, 16 gives 32 > 30 and
    // takes the later place; 15 keeps the earlier one.
    const bool isNearerToEnd = 2 * offset > GetOffsetOf({before, line}) + GetOffsetOf({after, line});
    return {isNearerToEnd ? after : before, line};
}

ZEdit::Place ZEdit::FindPlaceAt(ZPoint point) const
{
    if (centerText)
        return {m_cursor, GetCursorLine()};
    const ZPoint origin = GetLineOrigin(0);
    return FindPlace(std::clamp((point.y - origin.y) / GetLineHeight(), 0, m_lines.GetCount() - 1), point.x - origin.x);
}

ZPoint ZEdit::GetLineOrigin(int32_t line) const
{
    const ZRect area = GetTextArea();
    const int32_t indent = centerText ? std::max((area.Width() - m_lines[line].width) / 2, 0) : 0;
    const int32_t top
        = m_isMultiLine ? (line - m_bars.y->GetPosition()) * GetLineHeight() : (area.Height() - GetLineHeight()) / 2;
    return area.TopLeft() + ZPoint{indent - m_bars.x->GetPosition(), top};
}

ZRect ZEdit::GetCaretRect() const
{
    const int32_t line = GetCursorLine();
    ZPoint top = GetLineOrigin(line) + ZPoint{GetOffsetOf({m_cursor, line}), 0};
    // The blank at which a line was wrapped may reach beyond the area.
    if (GetWrapWidth())
        top.x = std::min(top.x, GetTextArea().right);
    return ZRect::OfSize(std::max(ScaleLength(1), 1), GetLineHeight()) + top;
}

void ZEdit::LayoutLines()
{
    m_needsLayout = false;
    m_shownText = GetDisplayText();
    // One character replaces one, so indexes still fit m_text, which keeps its line breaks.
    if (!m_isMultiLine)
        m_shownText.ReplaceChar(u'\n', u' ');
    m_lines.Layout(m_shownText, GetFont(), GetWrapWidth());
    UpdateScrollBars();
    if (!m_isMultiLine)
        ScrollCursorIntoView();
}

// After a change of the text or a setting. Until the edit is placed, its width is unknown.
void ZEdit::UpdateLines()
{
    // Without a width the flag stays set, and OnPlacementChanged tries again.
    if (m_needsLayout && GetWidth() > 0)
        LayoutLines();
}

void ZEdit::UpdateScrollBars()
{
    m_bars.x->SetRange(0, GetWrapWidth() ? 0 : m_lines.GetWidest(), m_bars.x->GetPosition(), GetTextArea().Width());
    m_bars.y->SetRange(0, m_lines.GetCount() - 1, m_bars.y->GetPosition(), GetVisibleLineCount());
}

void ZEdit::ScrollCursorIntoView()
{
    // Until the layout is done, m_lines may not fit the text and the cursor.
    if (m_needsLayout)
        return;
    const int32_t line = GetCursorLine();
    const int32_t offset = GetOffsetOf({m_cursor, line});
    // A single | so that both bars scroll; || would skip the second after the first had moved.
    if (m_bars.y->ScrollIntoView(line, line + 1) | m_bars.x->ScrollIntoView(offset, offset + 1))
        Invalidate();
}

// The caret stays visible for as long as the user goes on typing or moving it.
void ZEdit::ShowCaret()
{
    if (HasFocus() && !m_isReadOnly) {
        m_isCaretVisible = true;
        m_caretTimer.Start(CaretBlinkMs);
    }
    Invalidate();
}

void ZEdit::UpdateBorders()
{
    if (!m_keyboardButton)
        return;
    const int32_t row = GetLineHeight() + 2 * GetTextMargin();
    // In a multi-line edit the button keeps the height of one row. Its minimal size is unscaled: a
    // row of 30 pixels at a scale of 1.5 becomes 20.
    m_keyboardButton->layoutRatio.y = m_isMultiLine ? 0 : 100;
    m_keyboardButton->minimalClientSize.height = m_isMultiLine ? int32_t(row / GetStyle().GetScale()) : 0;
    m_keyboardButton->InvalidateMinimalSize();
}

ZSize ZEdit::GetContentMinimalSize()
{
    return {0, std::clamp(lines, 0, 1000) * GetLineHeight() + 2 * GetTextMargin()};
}

void ZEdit::OnPlacementChanged()
{
    const auto wrapWidth = m_lines.GetWrapWidth();
    ZControl::OnPlacementChanged();
    // A single line is laid out each time, which also scrolls its cursor into view. Many lines
    // depend only on the wrap width; for a new height, updating the bars below is enough.
    m_needsLayout |= !m_isMultiLine || m_lines.GetWrapWidth() != GetWrapWidth();
    UpdateLines();
    UpdateScrollBars();
    if (HasFocus() && m_lines.GetWrapWidth() != wrapWidth)
        ScrollCursorIntoView();
}

void ZEdit::OnStyleChanged()
{
    ZControl::OnStyleChanged();
    m_needsLayout = true;
}

void ZEdit::PaintContent(ZDrawer& drawer)
{
    const ZRect area = GetTextArea();
    const ZClipScope clip(drawer, area);
    if (clip.IsEmpty())
        return;
    ZDrawerStyle& style = *drawer.GetStyle();
    ZColor color = style.GetStdColor(textColor);
    if (m_shownText.IsEmpty() && !HasFocus()) {
        color.alpha = uint8_t(color.alpha * ZValueBoundControl::LabelAlpha / 255);
        return drawer.AlignedTextOut(style.GetStdFont(ZStdFont::Italic), area, hintText,
            ZText_OneLine | (centerText ? ZText_HCenter : 0), color, ZBlendMode::AlphaBlend);
    }
    const int32_t first = m_bars.y->GetPosition();
    // One line more than fits, for the one cut off at the bottom.
    for (int32_t line = first; line < std::min(first + GetVisibleLineCount() + 1, m_lines.GetCount()); ++line)
        PaintLine(drawer, line);
    if (m_isCaretVisible)
        drawer.FillRectangle(GetCaretRect(), color, ZBlendMode::AlphaBlend);
}

void ZEdit::PaintLine(ZDrawer& drawer, int32_t line)
{
    const ZFont& textFont = GetFont();
    const ZPoint origin = GetLineOrigin(line);
    const auto span = [&](int32_t from, int32_t to) { return ZRect{from, 0, to - 1, GetLineHeight() - 1} + origin; };

    // Only the part of a long line that is in view is drawn.
    std::u16string_view text = GetLineText(line);
    int32_t hiddenWidth = 0;
    // Skips what is scrolled out on the left. At position 25 with characters 10 pixels wide, two
    // go and hiddenWidth is 20, so the third starts 5 pixels left of the area, where it belongs.
    text.remove_prefix(textFont.FitChars(text, m_bars.x->GetPosition(), &hiddenWidth));
    const int32_t room = GetTextArea().Width() + 4 * GetLineHeight();
    text = text.substr(0, textFont.FitChars(text, room));
    drawer.AlignedTextOut(textFont, span(hiddenWidth, hiddenWidth + room + 1), text, ZText_SingleLine,
        drawer.GetStyle()->GetStdColor(textColor), ZBlendMode::AlphaBlend);

    const auto [start, end] = GetSelectionRange();
    if (start != end && start < m_lines[line].End() && end > m_lines[line].start) {
        // Inverts what is already painted, so it must follow the text.
        drawer.FillRectangle(
            span(GetOffsetOf({start, line}), GetOffsetOf({end, line})), ZColor::Rgb(255, 255, 255), ZBlendMode::Invert);
    }
}
