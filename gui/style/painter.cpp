/*
 * Paints the parts of controls by choosing palette colours for one state and passing fills,
 * outlines and icons on to the drawer. Disabling works in two ways: the accent turns grey, and
 * Fill, Outline and Icon fade the colour they get. Calls that go straight to the shapes skip that
 * fading, so their colours must arrive ready. Later calls cover earlier ones, hence the order of
 * background, wash and ring. Rectangles include their right and bottom pixels, which explains the
 * steps of one.
 */
#include "gui/style/painter.h"
#include "foundation/text/number.h"
#include <algorithm>
#include <numbers>

// Radii, in design pixels.
constexpr int32_t CardRadius = 8;
constexpr int32_t SmallRadius = 4;
constexpr int32_t FullyRound = 1000;

constexpr int32_t RingWidth = 2;
constexpr uint8_t WindowOutlineAlpha = 48;

static ZRect Shrunk(const ZRect& rect, int32_t by)
{
    return {rect.left + by, rect.top + by, rect.right - by, rect.bottom - by};
}

// The shift rounds down for negative differences too, so something larger than the rectangle
// overhangs it on both sides: 16 in a width of 10 starts 3 pixels before it.
static ZRect Centered(const ZRect& rect, int32_t width, int32_t height)
{
    return ZRect::OfSize(width, height)
        + ZPoint{rect.left + ((rect.Width() - width) >> 1), rect.top + ((rect.Height() - height) >> 1)};
}

// The middle of a bar, at that thickness.
static ZRect Thinned(const ZRect& bar, bool isVertical, int32_t thickness)
{
    return isVertical ? Centered(bar, thickness, bar.Height()) : Centered(bar, bar.Width(), thickness);
}

// The nearest thickness that leaves the same room on both sides of the bar.
static int32_t CentrableThickness(const ZRect& bar, bool isVertical, int32_t thickness)
{
    const int32_t across = isVertical ? bar.Width() : bar.Height();
    // An odd difference costs or adds one pixel: 6 in a bar of 9 becomes 7, with 1 free on each
    // side. If the bar is thinner than the thickness, the bar's own size is the limit.
    return std::min(thickness + (across - thickness) % 2, across);
}

static double LimitPosition(double position)
{
    // Written so that NaN fails the comparison and counts as 0, which keeps it out of the
    // roundings and angles.
    return position > 0 ? std::min(position, 1.0) : 0;
}

// The drawer and the look are held by reference and must outlive the painter. The other states
// require the enabled one, so colours used only when hot, pressed or focused need no fading.
ZPartPainter::ZPartPainter(ZDrawer& drawer, ZLook& look, uint8_t flags)
    : m_drawer(drawer)
    , m_look(look)
    , m_colors(look.colors)
    , m_isEnabled(flags & ZDraw_Enabled)
    , m_isHot(m_isEnabled && (flags & ZDraw_Hot))
    , m_isPressed(m_isEnabled && (flags & ZDraw_Pressed))
    , m_isFocused(m_isEnabled && (flags & ZDraw_Focused))
{
}

// For a disabled part Fill fades the result once more: an opaque grey gets 112 here and ends at an
// alpha of 44.
ZColor ZPartPainter::GetHighlight() const
{
    // Grey needs more than the accent to stay visible once it is faded.
    return Faded(GetAccent(), m_isEnabled ? HighlightAlpha : 2 * HighlightAlpha);
}

void ZPartPainter::Fill(const ZRect& rect, int32_t designRadius, ZColor color)
{
    m_look.shapes.Fill(m_drawer, rect, m_look.Scale(designRadius), Adjust(color));
}

void ZPartPainter::Outline(const ZRect& rect, int32_t designRadius, ZColor color, int32_t designWidth)
{
    m_look.shapes.Outline(m_drawer, rect, m_look.Scale(designRadius), m_look.ScaleLine(designWidth), Adjust(color));
}

void ZPartPainter::Wash(const ZRect& rect, int32_t designRadius, uint8_t hotAlpha)
{
    // Pressing doubles the alpha, which has to fit into a byte, so hotAlpha may be 127 at most.
    if (m_isHot || m_isPressed)
        Fill(rect, designRadius, Faded(m_colors.text, m_isPressed ? 2 * hotAlpha : hotAlpha));
}

void ZPartPainter::FocusRing(const ZRect& rect, int32_t designRadius)
{
    if (m_isFocused)
        Outline(rect, designRadius, m_colors.accent, RingWidth);
}

// With the focus it becomes the ring, which is wider even where the scale makes both a single pixel.
void ZPartPainter::ChosenOutline(const ZRect& rect, int32_t designRadius)
{
    // At a scale of 0.5 the ring's width comes to 1, like the plain line's; the lower limit of 2
    // keeps the focus visible.
    const int32_t width = m_isFocused ? std::max(m_look.ScaleLine(RingWidth), 2) : m_look.ScaleLine(1);
    m_look.shapes.Outline(m_drawer, rect, m_look.Scale(designRadius), width, Adjust(GetAccent()));
}

// The colour is painted as given, also when disabled, unlike in Line.
void ZPartPainter::Highlight(const ZRect& rect, ZColor color)
{
    m_look.shapes.Fill(m_drawer, rect, m_look.Scale(Radius), color);
}

void ZPartPainter::Line(const ZRect& rect, uint8_t alpha)
{
    Fill(rect, 0, Faded(m_colors.text, alpha));
}

void ZPartPainter::Icon(const ZRect& rect, ZStdIcon icon, ZColor color)
{
    const ZAlphaMask& mask = m_look.GetIcon(icon);
    const ZRect place = Centered(rect, mask.GetWidth(), mask.GetHeight());
    // An icon larger than the rectangle is cut to it. The mask is then read from the offset
    // between the two corners, so that its middle stays visible and not its top left part.
    const ZRect shown = place.Intersected(rect);
    m_drawer.AlphaMask(shown, mask, shown.TopLeft() - place.TopLeft(), Adjust(color), ZBlendMode::AlphaBlend);
}

// Windows stay opaque when they are disabled.
void ZPartPainter::Window(const ZRect& rect)
{
    m_look.shapes.Fill(m_drawer, rect, 0, m_colors.window);
    Outline(rect, 0, Faded(m_colors.text, WindowOutlineAlpha));
}

void ZPartPainter::Menu(const ZRect& rect)
{
    m_look.shapes.Fill(m_drawer, rect, 0, m_colors.panel);
    Outline(rect, 0, Faded(m_colors.text, WindowOutlineAlpha));
}

void ZPartPainter::SizeGrip(const ZRect& window)
{
    const int32_t dot = m_look.ScaleLine(2);
    // Three dots form a corner, with gaps as wide as a dot. At a scale of 1 a dot is 2 pixels, and
    // the first begins 5 pixels before the window's last one, which leaves 4 free at the edge. The
    // others lie 4 further left and 4 further up.
    const ZRect corner = ZRect::OfSize(dot, dot) + window.BottomRight() - ZPoint{3 * dot - 1, 3 * dot - 1};
    for (const ZPoint offset : {ZPoint{}, {2 * dot, 0}, {0, 2 * dot}})
        Fill(corner - offset, 0, m_colors.edge);
}

void ZPartPainter::Card(const ZRect& rect)
{
    Fill(rect, CardRadius, m_colors.panel);
    Outline(rect, CardRadius, Faded(m_colors.text, CardLineAlpha));
}

void ZPartPainter::Well(const ZRect& rect)
{
    Fill(rect, Radius, m_colors.field);
    if (m_isFocused)
        FocusRing(rect);
    else
        Outline(rect, Radius, m_isHot || m_isPressed ? m_colors.shape : m_colors.edge);
}

void ZPartPainter::Tile(const ZRect& rect, bool isSelected, std::optional<ZColor> tint, std::optional<ZColor> second)
{
    // This ground stays under the tints, so a translucent tint shows the selection through it. A
    // second tint without a first has no effect.
    Fill(rect, CardRadius, isSelected ? GetHighlight() : Faded(m_colors.shape, 16));
    if (tint && second) {
        // Each pass fills the whole tile but is clipped to a single row, so the round corners
        // survive the gradient. The half samples the middle of a row: four rows take shares of
        // 0.125, 0.375, 0.625 and 0.875.
        for (int32_t y = rect.top; y <= rect.bottom; ++y)
            if (const ZClipScope row(m_drawer, {rect.left, y, rect.right, y}); !row.IsEmpty())
                Fill(rect, CardRadius, Mixed(*tint, *second, (y - rect.top + 0.5) / rect.Height()));
    } else if (tint) {
        Fill(rect, CardRadius, *tint);
    }
    Wash(rect, CardRadius, 10);
    if (isSelected)
        ChosenOutline(rect, CardRadius);
    else
        FocusRing(rect, CardRadius);
}

void ZPartPainter::Button(const ZRect& rect, ButtonKind kind)
{
    // A disabled primary button falls through to the code below and looks like a plain one.
    if (kind == ButtonKind::Primary && m_isEnabled) {
        Fill(rect, Radius, m_colors.accent);
        Wash(rect, Radius, 44);
        // The accent ring would vanish on the accent, so this one has the contrasting colour and
        // lies inside. Its radius shrinks by the same inset to follow the button's corners: 6
        // becomes 4 at a scale of 1.
        const int32_t ring = m_look.ScaleLine(RingWidth);
        if (m_isFocused)
            m_look.shapes.Outline(m_drawer, Shrunk(rect, ring), m_look.Scale(Radius) - ring, ring, m_colors.onAccent);
        return;
    }
    if (kind == ButtonKind::SwitchedOn)
        Fill(rect, Radius, GetHighlight());
    else if (kind == ButtonKind::Plain || kind == ButtonKind::Primary)
        Fill(rect, Radius, m_colors.control);
    else if (kind == ButtonKind::Close)
        Fill(rect, Radius, m_colors.red);
    // Flat has had no fill up to here, so at rest and without focus it paints nothing.
    Wash(rect, Radius);
    if (kind == ButtonKind::SwitchedOn)
        ChosenOutline(rect, Radius);
    else
        FocusRing(rect);
}

void ZPartPainter::Tab(const ZRect& rect, bool isChosen, std::optional<ZColor> color)
{
    const ZRect plate = Shrunk(rect, m_look.Scale(4));
    // A given colour takes precedence over the plate of the chosen tab; the mark below still tells
    // that tab apart.
    if (color)
        Fill(plate, Radius, Faded(*color, HighlightAlpha));
    else if (isChosen)
        Fill(plate, Radius, m_colors.control);
    if (!isChosen) {
        Wash(plate, Radius);
        return;
    }
    // At most half the plate, so narrow tabs keep a short mark. A plate of 61 at a scale of 1
    // gives 24, made 25 to leave 18 on both sides.
    const int32_t width = CentrableThickness(plate, true, std::min(m_look.Scale(24), plate.Width() / 2));
    ZRect mark = Thinned(plate, true, width);
    mark.top = mark.bottom - m_look.ScaleLine(2) + 1;
    Fill(mark, 0, GetAccent());
    FocusRing(plate);
}

// The mark goes through a second, enabled painter, because Icon would apply this one's fading to
// it.
void ZPartPainter::CheckBox(const ZRect& rect, std::optional<ZStdIcon> mark)
{
    const int32_t size = std::min(rect.Width(), rect.Height());
    const ZRect box = Centered(rect, size, size);
    Fill(box, SmallRadius, mark ? GetAccent() : m_colors.field);
    // The mark doesn't fade with the box: it would be lost in it.
    if (mark)
        ZPartPainter(m_drawer, m_look, ZDraw_Enabled)
            .Icon(box, *mark, m_isEnabled ? m_colors.onAccent : m_colors.field);
    else
        Outline(box, SmallRadius, m_colors.edge);
}

void ZPartPainter::Slider(const ZRect& travel, bool isVertical, double value, double reference, bool isInterval)
{
    // Places lie on corners of pixels, and all sizes are even.
    const auto getPlace = [&](double position) {
        // A horizontal travel from 10 with a width of 100 puts 0.25 at x = 35. Vertical offsets
        // count upwards from the corner below the last pixel, hence the added one.
        const int32_t offset = RoundToInt(LimitPosition(position) * (isVertical ? travel.Height() : travel.Width()));
        return isVertical ? ZPoint{travel.left + travel.Width() / 2, travel.bottom + 1 - offset}
                          : ZPoint{travel.left + offset, travel.top + travel.Height() / 2};
    };
    const auto fillBetween = [&](double from, double to, int32_t designSize, ZColor color) {
        const ZPoint a = getPlace(from), b = getPlace(to);
        const int32_t half = m_look.ScaleEven(designSize) / 2;
        // Equal ends give a square of the full size, and half of that as radius makes it a disc:
        // 14 around x = 35 covers 28 to 41. The minimum and maximum allow the reference to lie
        // beyond the value.
        const ZRect rect = {std::min(a.x, b.x) - half, std::min(a.y, b.y) - half, std::max(a.x, b.x) + half - 1,
            std::max(a.y, b.y) + half - 1};
        m_look.shapes.Fill(m_drawer, rect, half, color);
    };
    const auto paintThumb = [&](double position) {
        if (m_isHot || m_isPressed)
            fillBetween(position, position, 22, Faded(m_colors.accent, m_isPressed ? 96 : HighlightAlpha));
        fillBetween(position, position, 14, m_isEnabled ? m_colors.text : m_colors.edge);
    };
    fillBetween(0, 1, 4, Adjust(m_colors.control));
    fillBetween(reference, value, 4, GetAccent());
    if (isInterval)
        paintThumb(reference);
    // Last, so that the value's thumb is on top where both meet.
    paintThumb(value);
}

void ZPartPainter::Knob(const ZRect& square, double value, std::optional<double> reference)
{
    // Positions span three quarters of a turn, from -135 to 135 degrees, with 0.5 at zero.
    const auto getAngle = [](double position) { return (LimitPosition(position) - 0.5) * 1.5 * std::numbers::pi; };
    // The knob is drawn for a square of 40, and grows with it.
    const double unit = square.Width() / 40.0;
    const auto stroke = [&](double radius, double width, double from, double to, ZColor color) {
        ZRoundShapes::Arc(m_drawer, square, radius * unit, width * unit, getAngle(from), getAngle(to), color);
    };
    // The radius of 18.5 plus half the width of 3 makes 20, so the arc just reaches the edge of
    // the square.
    stroke(18.5, 3, 0, 1, Adjust(m_colors.control));
    if (reference)
        stroke(18.5, 3, *reference, value, GetAccent());
    stroke(0, 26, 0, 0, Adjust(m_colors.control));
    if (m_isHot || m_isPressed)
        stroke(0, 26, 0, 0, Faded(m_colors.text, m_isPressed ? 32 : 16));
    // Both angles are the value's, so this pointer turns with it.
    stroke(8, 5, value, value, Adjust(m_colors.text));
}

void ZPartPainter::ProgressBar(const ZRect& rect, double fraction)
{
    Fill(rect, SmallRadius, m_colors.control);
    ZRect done = rect;
    // A quarter of 200 pixels ends at left + 49. For 0 the right side falls before the left, and
    // the empty clip skips the fill.
    done.right = rect.left + RoundToInt(LimitPosition(fraction) * rect.Width()) - 1;
    // The full bar is filled under a clip, so its round ends stay in place and the progress ends
    // in a straight cut.
    if (const ZClipScope clip(m_drawer, done); !clip.IsEmpty())
        Fill(rect, SmallRadius, GetHighlight());
    done.top = done.bottom - m_look.ScaleLine(2) + 1;
    if (const ZClipScope clip(m_drawer, done); !clip.IsEmpty())
        Fill(rect, SmallRadius, GetAccent());
}

void ZPartPainter::ScrollBar(const ZRect& rect, bool isVertical, int32_t arrowLength, const ZRect& thumb)
{
    ZRect start = rect, end = rect;
    if (isVertical) {
        start.bottom = rect.top + arrowLength - 1;
        end.top = rect.bottom - arrowLength + 1;
    } else {
        start.right = rect.left + arrowLength - 1;
        end.left = rect.right - arrowLength + 1;
    }
    const ZColor color = m_isHot || m_isPressed ? m_colors.shape : m_colors.edge;
    Icon(start, isVertical ? ZStdIcon::UpTriangle : ZStdIcon::LeftTriangle, color);
    Icon(end, isVertical ? ZStdIcon::DownTriangle : ZStdIcon::RightTriangle, color);
    // Without a thumb just the arrows remain.
    if (!thumb.IsEmpty())
        Fill(Thinned(thumb, isVertical, CentrableThickness(thumb, isVertical, m_look.ScaleLine(6))), FullyRound,
            m_isPressed || m_isFocused ? m_colors.accent : color);
}

// Selection replaces the wash, so a selected row looks the same when hot.
void ZPartPainter::Row(const ZRect& rect, bool isSelected)
{
    if (isSelected)
        Fill(rect, SmallRadius, GetHighlight());
    else
        Wash(rect, SmallRadius);
}

void ZPartPainter::SplitterBar(const ZRect& rect, bool isDragged)
{
    // The direction comes from the shape alone; a square counts as horizontal.
    const bool isVertical = rect.Height() > rect.Width();
    Fill(Thinned(rect, isVertical, CentrableThickness(rect, isVertical, m_look.ScaleLine(2))), FullyRound,
        isDragged ? m_colors.accent : m_colors.edge);
}
