/*
 * Shows a row of piano keys that can be marked, lit, scrolled and zoomed. Painting and the search
 * for the key under the pointer both use GetKeyShape, which gets its horizontal places from GetX,
 * so what is seen and what is hit agree. The scroll position counts pixels at zoom 1 and is
 * multiplied by the zoom where it is used. Changes of zoom, size or position go through
 * SetScrollPosition, which keeps the position in range.
 */
#include "gui/controls/piano.h"
#include "gui/controls/button.h"
#include "gui/controls/control_help.h"
#include "gui/controls/zoomer.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"
#include "gui/draw/brightness.h"
#include <cmath>

static constexpr int32_t KeysPerOctave = 12;
static constexpr int32_t OctaveWidth = 112;
static constexpr int32_t LabelHeight = 14;
static constexpr int32_t ScrollStep = 20;
static constexpr int32_t HighestZoom = 16;

// Where the upper and the lower part of each key end, from the left edge of the octave.
static constexpr struct {
    // Each key starts one unit after the end of the key before it. A black key has no lower part
    // and repeats the lowerEnd of the white key before it: the second entry has 15 like the first,
    // so the lower part of the third starts at 16.
    int32_t upperEnd, lowerEnd;
    bool isBlack;
} octaveLayout[KeysPerOctave]
    = {{9, 15, false}, {19, 15, true}, {27, 31, false}, {37, 31, true}, {46, 46, false}, {55, 62, false},
        {65, 62, true}, {73, 78, false}, {83, 78, true}, {91, 94, false}, {101, 94, true}, {110, 110, false}};

static constexpr ZColor Gray(uint8_t level, uint8_t alpha)
{
    return ZColor::Rgb(level, level, level, alpha);
}
static constexpr uint8_t WhiteLevel = 0xF0, FirstKeyLevel = 0xB4, BlackLevel = 0x14;

ZPiano::ZPiano(ZControl* parent, ZString name, Scrolling scrolling)
    : ZControl(parent, std::move(name), ZControlType::NoBackground)
    , m_fits(scrolling == Scrolling::Fit)
{
    if (scrolling == Scrolling::BorderButtons) {
        AddBorderButton(ZSide::Left, "Left", ZStdIcon::LeftTriangle, -ScrollStep);
        AddBorderButton(ZSide::Right, "Right", ZStdIcon::RightTriangle, ScrollStep);
    } else if (!m_fits) {
        const uint8_t buttons = scrolling == Scrolling::ZoomerWithButtons ? ZZoomer::In | ZZoomer::Out : 0;
        m_zoomer
            = &AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZZoomer>("Zoomer", ZAxis::Horizontal, 0, 1, buttons, 1e-8);
        m_zoomer->target = this;
        // The zoomer only asks for a zoom, and SetZoom answers, which keeps it to whole steps from
        // 1 to HighestZoom.
        m_zoomer->hasExternalZoom = true;
        m_zoomer->OnZoomInRequest.AddHandler(this, [this] { SetZoom(GetZoom() + 1); });
        m_zoomer->OnZoomOutRequest.AddHandler(this, [this] { SetZoom(GetZoom() - 1); });
        // The zoomer holds the true position; this copies it to the bound value when the user
        // drags the view.
        m_zoomer->OnChange.AddHandler(this, [this] { m_scrollPosition.Set(GetScrollPosition()); });
    }
}

void ZPiano::AddBorderButton(ZSide side, ZString name, ZStdIcon icon, int32_t step)
{
    auto& button = AddLayout<ZSideLayout>(side).Add<ZRepeaterButton>(std::move(name), icon);
    button.useParentHelp = true;
    button.OnClick.AddHandler(this, [this, step] { SetScrollPosition(GetScrollPosition() + step); });
}

void ZPiano::WriteHelpInfo(ZXmlItem& item) const
{
    ZControl::WriteHelpInfo(item);
    WriteControlHelp(item, "Piano", "Piano provides an easy way to mark a set of keys for some purpose.",
        {"<control>Left mouse button</control> marks or unmarks a particular key.",
            "<control>Mouse-wheel</control> or <control>border buttons</control> scroll the piano if the display does "
            "not fit in the available space."});
}

// --- Marking ---

void ZPiano::SetCurrentKey(const ZValueBinding<int32_t>& key, bool scrollsToIt)
{
    if (!m_currentKey.Assign(key))
        return;
    Invalidate();
    if (scrollsToIt)
        ScrollToKey(GetCurrentKey());
}

// With marks, a click toggles the key's mark, and keys beyond the end of marks change nothing.
// Without marks, it moves the current key. OnChange is posted only for a real change, and before
// OnKeyClick, which follows each click and carries -1 when no key was hit.
void ZPiano::ClickAt(ZPoint point)
{
    const std::optional<int32_t> key = FindKeyAt(point);
    const bool togglesMark = key && *key < std::ssize(marks);
    if (togglesMark)
        marks[*key] = !marks[*key];
    if (togglesMark || (key && marks.empty() && m_currentKey.Set(*key))) {
        Invalidate();
        OnChange.Post({this});
    }
    OnKeyClick.Post({this, key.value_or(-1)});
}

// --- Scrolling ---

int32_t ZPiano::GetKeyboardWidth() const
{
    // The width at zoom 1. Multiplying first keeps the precision: 88 keys at scale 1 give 112 * 88
    // / 12 = 821.
    return ScaleLength(OctaveWidth) * keyCount / KeysPerOctave;
}

int32_t ZPiano::GetScrollPosition() const
{
    return m_zoomer ? int32_t(std::lround(m_zoomer->GetStart())) : m_scrollPosition.Get();
}

void ZPiano::SetScrollPosition(const ZValueBinding<int32_t>& position)
{
    Invalidate();
    if (m_fits)
        return;
    const int32_t wanted = position.Get(), visibleWidth = GetClientRect().Width();
    // The zoomer works in pixels at zoom 1, so 800 visible pixels at zoom 2 are a view of 400.
    if (m_zoomer)
        m_zoomer->SetView(0, GetKeyboardWidth(), wanted, visibleWidth / GetZoom());
    // Takes over the binding first, then writes the corrected position back through it. The wanted
    // value was read before that.
    m_scrollPosition.Assign(position);
    // A keyboard of 821 in a view of 1000 has the limit -179; the outer max turns that into 0.
    // std::clamp would not allow an upper limit below the lower one.
    m_scrollPosition.Set(
        m_zoomer ? GetScrollPosition() : std::max(std::min(wanted, GetKeyboardWidth() - visibleWidth), 0));
}

// Scrolls only if the key's left edge is out of view, and then puts it in the middle. Here x and
// offset are zoomed pixels, with all keys taken as equally wide. Key 60 at zoom 2 and scale 1 lies
// at 60 * 224 / 12 = 1120; a view of 400 then starts at (1120 - 200) / 2 = 460.
void ZPiano::ScrollToKey(int32_t key)
{
    const int32_t visibleWidth = GetClientRect().Width();
    const int32_t x = std::clamp(key, 0, keyCount) * ScaleLength(GetZoom() * OctaveWidth) / KeysPerOctave;
    const int32_t offset = GetScrollPosition() * GetZoom();
    if (visibleWidth > 0 && (x < offset || x >= offset + visibleWidth))
        SetScrollPosition((x - visibleWidth / 2) / GetZoom());
}

int32_t ZPiano::GetZoom() const
{
    return std::clamp(m_zoom.Get(), 1, HighestZoom);
}

void ZPiano::SetZoom(const ZValueBinding<int32_t>& zoom)
{
    m_zoom.Assign(zoom);
    m_zoom.Set(GetZoom());
    // Another zoom changes how much is visible, so the old position may now be out of range.
    SetScrollPosition(GetScrollPosition());
}

ZSize ZPiano::GetContentMinimalSize()
{
    return {m_zoomer ? 1 : GetKeyboardWidth(), ScaleLength(56 + keyboardHeight)};
}

void ZPiano::OnPlacementChanged()
{
    ZControl::OnPlacementChanged();
    // Comes before ScrollToKey, which compares the key with the position as corrected for the new
    // size.
    SetScrollPosition(GetScrollPosition());
    if (keepsCurrentKeyVisible && marks.empty())
        ScrollToKey(GetCurrentKey());
}

// --- Keys ---

int32_t ZPiano::GetX(int32_t octave, int32_t units) const
{
    const ZRect& area = GetClientRect();
    // To fit, the whole keyboard is stretched over the client area and neither zoom nor scrolling
    // counts. Otherwise, at scale 1, zoom 2 and position 10, unit 15 of octave 1 lies at 224 + (15
    // - 10) * 2 = 234 from the left edge.
    if (m_fits) {
        const double stretch = double(area.Width()) / (keyCount * OctaveWidth / KeysPerOctave);
        return area.left + int32_t(std::lround((octave * OctaveWidth + units) * stretch));
    }
    return area.left + octave * ScaleLength(GetZoom() * OctaveWidth)
        + (ScaleLength(units) - GetScrollPosition()) * GetZoom();
}

int32_t ZPiano::GetKeysBottom() const
{
    return GetClientRect().bottom - (showsOctaveLabels ? ScaleLength(LabelHeight) : 0);
}

ZPiano::KeyShape ZPiano::GetKeyShape(int32_t key) const
{
    const int32_t top = keyboardHeight > 0 ? GetClientRect().bottom - ScaleLength(keyboardHeight) : GetClientRect().top;
    const int32_t bottom = GetKeysBottom();
    // Black keys and the upper parts of white keys take two thirds of the height: 60 of 90.
    const int32_t blackBottom = top + 2 * (bottom - top) / 3;

    const int32_t octave = key / KeysPerOctave, semitone = key % KeysPerOctave;
    const auto& layout = octaveLayout[semitone];
    const int32_t upperLeft = semitone ? GetX(octave, octaveLayout[semitone - 1].upperEnd) + 1 : GetX(octave, 0);
    const int32_t lowerLeft = semitone ? GetX(octave, octaveLayout[semitone - 1].lowerEnd) + 1 : GetX(octave, 0);
    // E and B have a white neighbour, and a gap towards it.
    const int32_t gap = layout.upperEnd == layout.lowerEnd;
    return {{upperLeft, top, GetX(octave, layout.upperEnd) - gap, blackBottom},
        layout.isBlack ? ZRect() : ZRect{lowerLeft, blackBottom + 1, GetX(octave, layout.lowerEnd) - 1, bottom}};
}

// Gives nothing for the gaps and the labels. The test against the client area is needed because
// scrolled keys also have shapes outside it.
std::optional<int32_t> ZPiano::FindKeyAt(ZPoint point) const
{
    for (int32_t key = 0; key < keyCount && GetClientRect().Contains(point); ++key)
        if (const KeyShape shape = GetKeyShape(key); shape.upper.Contains(point) || shape.lower.Contains(point))
            return key;
    return {};
}

// --- Painting ---

ZColor ZPiano::GetKeyColor(int32_t key, uint8_t alpha) const
{
    // The current key counts as marked only while marks is empty. Keys beyond the end of marks or
    // litKeys are neither marked nor lit.
    const bool isMarked = marks.empty() ? key == GetCurrentKey() : key < std::ssize(marks) && marks[key];
    const bool isLit = key < std::ssize(litKeys) && litKeys[key];
    const bool isBlack = octaveLayout[key % KeysPerOctave].isBlack;
    const bool beginsOctave = key % KeysPerOctave == 0 && keyCount > KeysPerOctave;

    ZColor color = Gray(isBlack ? BlackLevel : beginsOctave ? FirstKeyLevel : WhiteLevel, alpha);
    if (isMarked || isLit) {
        const KeyColor& source = isMarked && isLit ? markedAndLitColor : isMarked ? markedColor : litColor;
        color = source.customColor.value_or(GetStyleColor(source.styleColor));
        if (isBlack)
            color = ZColor::Rgb(color.red * 3 / 5, color.green * 3 / 5, color.blue * 3 / 5, color.alpha);
    }
    if (key == m_hoveredKey) {
        color = Brightened(color, 20);
        color.alpha = uint8_t(std::min(color.alpha + 20, 255));
    }
    // Adding 1 lets a full alpha of 255 pass the control's alpha unchanged: 256 * alpha / 256.
    color.alpha = uint8_t((color.alpha + 1) * alpha / 256);
    return color;
}

// The label ends at lastKey, so it is shorter under an incomplete last octave. Octaves without a
// name of their own show a number: octave 2 with firstOctave 1 gives C3.
void ZPiano::PaintOctaveLabel(ZDrawer& drawer, int32_t lastKey, uint8_t alpha) const
{
    const int32_t octave = lastKey / KeysPerOctave;
    ZRect rect = {GetX(octave, 0), GetKeysBottom() + 1,
        GetX(octave, octaveLayout[lastKey % KeysPerOctave].lowerEnd) - 1, GetClientRect().bottom};
    const bool hasName = octave < std::ssize(octaveNames);
    drawer.FillRectangle(rect, Gray(BlackLevel, alpha), ZBlendMode::AlphaBlend);
    if (!hasName)
        rect.left += ScaleLength(2);
    drawer.AlignedTextOut(GetFont(), rect, hasName ? octaveNames[octave] : "C" + ZString::FromInt(octave + firstOctave),
        ZText_VCenter | (hasName ? ZText_HCenter : 0), Gray(WhiteLevel, alpha), ZBlendMode::AlphaBlend);
}

void ZPiano::PaintContent(ZDrawer& drawer)
{
    const ZClipScope clip(drawer, GetClientRect());
    if (clip.IsEmpty())
        return;
    const auto fill = [&](const ZRect& rect, ZColor top, ZColor bottom) {
        if (!rect.IsEmpty())
            drawer.FillRectangleGradient(rect, top, bottom, ZDrawer::Direction::TopToBottom, ZBlendMode::AlphaBlend);
    };
    const uint8_t alpha = GetStyleColor(ZStdColor::Shape).alpha;
    // Without keys this stays 0, so that the table below is not read at a negative index.
    const int32_t lastKey = std::max(keyCount - 1, 0);
    const ZRect keys = {GetX(0, 0), GetKeyShape(0).upper.top,
        GetX(lastKey / KeysPerOctave, octaveLayout[lastKey % KeysPerOctave].lowerEnd) - 1, GetKeysBottom()};
    // The gaps between white keys would be lost on a light background.
    if (lightBackground)
        drawer.FillRectangle(keys, Gray(FirstKeyLevel / 2, alpha), ZBlendMode::AlphaBlend);
    for (int32_t key = 0; key < keyCount; ++key) {
        const KeyShape shape = GetKeyShape(key);
        const ZColor color = GetKeyColor(key, alpha);
        // The upper part ends in the colour in which the lower part begins, so a white key shows
        // no seam.
        fill(shape.upper, Brightened(color, 20), color);
        fill(shape.lower, color, Brightened(color, -40));
        // The last key also ends a label: with 88 keys, key 87 is only the fourth of its octave.
        if (showsOctaveLabels && (key % KeysPerOctave == KeysPerOctave - 1 || key == lastKey))
            PaintOctaveLabel(drawer, key, alpha);
    }
    if (GetDrawFlags() & ZDraw_Focused)
        GetStyle().PaintPart(ZStylePart::ButtonHighlight, drawer, keys.Intersected(GetClientRect()),
            {.flags = ZDraw_Enabled | ZDraw_Focused, .color = {}});
}

// --- Input ---

void ZPiano::SetHoveredKey(std::optional<int32_t> key)
{
    // Compares the old key with the new one, so moving the pointer within a key does not repaint.
    if (std::exchange(m_hoveredKey, key) != key)
        Invalidate();
}

bool ZPiano::OnMouseDown(const ZMouseInput& input)
{
    if (input.IsLeftButton())
        ClickAt(input.point);
    return input.IsLeftButton();
}

bool ZPiano::OnMouseMove(const ZMouseInput& input)
{
    SetHoveredKey(FindKeyAt(input.point));
    return true;
}

// Alt leaves the event to others. Ctrl zooms if there is a zoomer and scrolls like the plain wheel
// if not. The keys may then have moved under a resting pointer, so the hovered key is looked up
// again.
bool ZPiano::OnMouseWheel(const ZMouseInput& input)
{
    if (input.HasAlt())
        return false;
    if (input.HasCtrl() && m_zoomer)
        input.value > 0 ? m_zoomer->ZoomIn() : m_zoomer->ZoomOut();
    else
        SetScrollPosition(GetScrollPosition() + ScrollStep * input.GetWheelSteps());
    return OnMouseMove(input);
}
