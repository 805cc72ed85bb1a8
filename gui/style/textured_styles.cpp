/*
 * Turns the type and state of a control into its frame, its colours and the parts that are painted
 * for it. GetDesignFrame gives lengths in design pixels and GetFrame scales them; PaintControl and
 * PaintPart choose the parts and leave the drawing to a ZPartPainter made for that one call.
 * Colours, fonts and icons come from m_look, which is made from m_settings and the scale, so the
 * settings must be stored before Rebuild runs. GetColor and PaintControl use the same tests for
 * primary and lit close buttons, which keeps the text and icon readable on the plate beneath them.
 */
#include "gui/style/textured_styles.h"
#include "gui/core/caption_button.h"
#include "gui/style/caption_bar.h"
#include "gui/style/painter.h"
#include <algorithm>
#include <cmath>

using enum ZControlType;
using ButtonKind = ZPartPainter::ButtonKind;

// Design pixels.
constexpr int32_t CheckBoxLeft = 8;
constexpr int32_t CheckBoxSize = 16;
// The room that a tracker's thumb and its halo take across the track.
constexpr int32_t TrackBand = 24;

constexpr int32_t KnobTextGap = 4;
constexpr uint8_t KnobLabelAlpha = 180;

// A value text needs this many times its width.
constexpr double ValueTextRoom = 1.3;

// A disabled or switched on primary button counts as an ordinary one. GetColor, PrepareControl and
// PaintControl all ask here, so the plate and what stands on it change together.
static bool IsPrimaryButton(const ZControl& control, uint8_t flags)
{
    if (control.controlType != Button || !(flags & ZDraw_Enabled))
        return false;
    const ZStyleState state = control.GetStyleState();
    return state.isPrimary && !state.isSwitchedOn;
}

// A display is a card, but a card in a card would be a frame too many.
static bool IsUnframedDisplay(const ZControl& control)
{
    if (control.controlType != Display)
        return false;
    const ZControlType background = control.GetParentBackgroundType();
    return background == Panel || background == Display;
}

// The style's colour that is nearest to a tint; grey and no tint leave an icon as it is.
static ZStdColor GetIconColor(ZColor tint)
{
    if (!tint.alpha || (tint.red == tint.green && tint.green == tint.blue))
        return ZStdColor::Shape;
    // The largest channel decides, and on a tie red goes before green and green before blue: a
    // yellow of 200, 200, 0 gives red.
    const uint8_t largest = std::max({tint.red, tint.green, tint.blue});
    return largest == tint.red ? ZStdColor::Red : largest == tint.green ? ZStdColor::Green : ZStdColor::Blue;
}

// Off has no mark, and a state that is neither Off nor On shows a minus.
static std::optional<ZStdIcon> GetCheckMark(ZCheckState state)
{
    if (state == ZCheckState::Off)
        return {};
    return state == ZCheckState::On ? ZStdIcon::Ok : ZStdIcon::Minus;
}

// In design pixels, and without a caption bar.
static ZControlFrame GetDesignFrame(const ZControl& control)
{
    const auto frame = [](ZSize inset, ZSize border, ZSize least = {}) {
        return ZControlFrame{
            .insets = {inset.width, inset.height, inset.width, inset.height}, .border = border, .leastSize = least};
    };
    // A caption bar already keeps the content away from the top edge, so a window with a bar has
    // no top inset.
    const bool hasBar = control.GetCaptionType() != ZCaptionType::None;
    switch (control.controlType) {
    case Empty:
    case NoBackground: break;
    case Window: return {.insets = {8, hasBar ? 0 : 8, 8, 8}};
    case Menu: return frame({4, 4}, {});
    case Panel:
    case Display: return IsUnframedDisplay(control) ? ZControlFrame{} : frame({8, 8}, {8, 8});
    case Control:
    case Editor: return frame({4, 4}, {4, 4});
    case Value:
    case Selector:
        return {.insets = {4, 4, 4, 4}, .border = {4, 4}, .leastSize = {0, 32}, .isContentInsideInsets = true};
    case Edit:
    case Switcher: return frame({8, 2}, {4, 4}, {0, 32});
    case Button: return frame({control.GetStyleState().isIconOnly ? 4 : 8, 2}, {4, 4}, {0, 32});
    case CaptionButton: return frame({4, 0}, {}, {20, 20});
    case Static: return frame({}, {4, 0});
    // The left inset holds the box: CheckBoxLeft 8 and CheckBoxSize 16 leave a gap of 4 before the
    // content. Change the three together.
    case CheckBox: return {.insets = {28, 0, 4, 0}, .leastSize = {0, 28}};
    case Tracker: return frame({12, 0}, {4, 4}, {48, 40});
    case VTracker: return frame({0, 12}, {4, 4}, {40, 48});
    case Knob:
    case Rotator: return frame({4, 4}, {4, 4}, {48, 48});
    case HScrollBar: return frame({}, {}, {0, 12});
    case VScrollBar: return frame({}, {}, {12, 0});
    case ProgressBar: return frame({}, {4, 4}, {0, 20});
    case TabSet: return frame({}, {8, 4}, {0, 40});
    case MenuBar: return frame({}, {}, {0, 28});
    }
    // Types that leave the switch by a break have no insets, no border and no least size.
    return {};
}

// Where the value text of a tracker or knob goes: in the middle of the room, or nowhere when that is too narrow.
static ZRect PlaceValueText(const ZControl& control, const ZCaption& text, const ZRect& room)
{
    if (text.IsEmpty())
        return {};
    ZControlStyle style = control.GetDrawerStyle();
    const int32_t width = text.Measure(style).width;
    // The factor applies to the text without its borders. A measured width of 60 with borders of 4
    // needs 52 * 1.3 = 67.6, so a room of 68 will do and one of 67 won't. The second test matters
    // when the borders are wide.
    if (room.Width() < ValueTextRoom * (width - 2 * text.GetBorder(style).width) || room.Width() < width)
        return {};
    const int32_t left = room.left + (room.Width() - width) / 2;
    return {left, room.top, left + width - 1, room.bottom};
}

// The caption is taken by value, so the change of its border stays in here.
static void PaintValueText(ZDrawer& drawer, ZCaption text, const ZRect& rect)
{
    // The line alone fills the room above a track.
    text.border.y = 0;
    text.Paint(drawer, rect, 255, ZPlace_Center);
}

ZTexturedStyles::ZTexturedStyles(const ZStyleSettings& settings)
    : m_settings(settings)
{
    Rebuild();
}

ZTexturedStyles::ZTexturedStyles(const ZTexturedStyles& source)
    : ZStyles(source)
    , m_settings(source.m_settings)
{
    // The look can't be shared, as each style owns its own. The base is copied before this runs,
    // so the new look gets the scale of the source.
    Rebuild();
}

// Defined here and not in the header, where ZLook is only declared and a unique_ptr could not
// delete it.
ZTexturedStyles::~ZTexturedStyles() = default;

void ZTexturedStyles::SetSettings(const ZStyleSettings& settings)
{
    m_settings = settings;
    // The look stays and takes new colours, since the scale is the same. The upper case setting
    // needs no step here, because GetFont reads it from m_settings on each call.
    m_look->SetColors(settings);
}

void ZTexturedStyles::Rebuild()
{
    m_look = std::make_unique<ZLook>(m_settings, GetScale());
}

ZFont& ZTexturedStyles::GetFont(ZStdFont font, const ZControl* control, uint8_t)
{
    return m_look->GetFont(font, m_settings.upperCase && control && control->allowsUpperCase);
}

ZColor ZTexturedStyles::GetColor(ZStdColor color, const ZControl* control, uint8_t flags)
{
    // These two cases come first and ignore the colour that was asked for: text and tinted icons
    // alike get the one colour that suits the plate. A primary button is enabled by definition, so
    // it needs no fading.
    if (control && IsPrimaryButton(*control, flags))
        return m_look->colors.onAccent;
    if (control && ZCaptionBar::IsLitCloseButton(*control, flags))
        return m_look->colors.field;
    // A tint changes only the icon colour of buttons, never their text.
    if (color == ZStdColor::Shape && control
        && (control->controlType == Button || control->controlType == CaptionButton))
        color = GetIconColor(control->GetColorization());
    return AdjustColor(m_look->GetColor(color), control, flags);
}

ZColor ZTexturedStyles::GetWindowShade() const
{
    ZColor shade = m_look->colors.window;
    // Rounds up, so an opaque window colour gives 128. The sum is an int and can't overflow at
    // 255.
    shade.alpha = uint8_t((shade.alpha + 1) / 2);
    return shade;
}

ZColor ZTexturedStyles::AdjustColor(ZColor color, const ZControl*, uint8_t flags)
{
    return flags & ZDraw_Enabled ? color : Faded(color, ZPartPainter::DisabledAlpha);
}

const ZAlphaMask& ZTexturedStyles::GetStdIcon(ZStdIcon icon)
{
    return m_look->GetIcon(icon);
}

const ZBitmap& ZTexturedStyles::GetStdBitmap(ZStdBitmap bitmap)
{
    return m_look->GetBitmap(bitmap);
}

void ZTexturedStyles::UpdateControl(ZControl& control)
{
    ZCaptionBar::Update(control);
}

void ZTexturedStyles::ReleaseControl(ZControl& control)
{
    ZCaptionBar::Remove(control);
}

ZControl* ZTexturedStyles::FindCaptionButtonControl(const ZCaptionButton& button) const
{
    // A button without an owner, or whose owner has no caption bar, gives null.
    const ZCaptionBar* bar = button.GetOwner() ? ZCaptionBar::Find(*button.GetOwner()) : nullptr;
    return bar ? bar->FindButton(button) : nullptr;
}

ZControlFrame ZTexturedStyles::GetFrame(const ZControl& control) const
{
    ZControlFrame frame = GetDesignFrame(control);
    for (int32_t* length : {&frame.insets.left, &frame.insets.top, &frame.insets.right, &frame.insets.bottom,
             &frame.border.width, &frame.border.height, &frame.leastSize.width, &frame.leastSize.height})
        *length = ScaleLength(*length);
    // The bar height is scaled on its own, so it is added after the loop and not scaled twice. It
    // also raises the least height, or the bar would take room from the body.
    if (control.GetCaptionType() != ZCaptionType::None) {
        frame.captionBarHeight = ScaleLength(ZCaptionBar::GetDesignHeight(control.GetCaptionType()));
        frame.leastSize.height += frame.captionBarHeight;
    }
    return frame;
}

// A knob with a label asks for the room beside it.
ZSize ZTexturedStyles::GetKnobSize(const ZControl& knob) const
{
    ZSize size = ZStyles::GetKnobSize(knob);
    if (const ZStyleState state = knob.GetStyleState(); !state.label.IsEmpty()) {
        ZControlStyle style = knob.GetDrawerStyle();
        const ZSize label = state.label.Measure(style), value = state.valueText.Measure(style);
        size.height = std::max(size.height, label.height + value.height);
        // At scale 1, a height of 48 with texts up to 60 wide gives 48 + 4 + 72 = 124. The share
        // of one and a half heights takes the width past twice the height, from where PaintKnob
        // shows the texts.
        size.width = size.height + ScaleLength(KnobTextGap) + std::max({label.width, value.width, size.height * 3 / 2});
    }
    return size;
}

// Above the track of a tracker, and to the right of that of a vertical one.
ZRect ZTexturedStyles::GetTrackerTextRect(const ZControl& tracker) const
{
    ZRect room = GetControlRectangles(tracker).content;
    const int32_t band = m_look->ScaleEven(TrackBand);
    const int32_t line = tracker.GetFont().GetLineHeight();
    if (tracker.controlType == VTracker) {
        // Starts right after a band in the middle of the room: with a width of 100 and a band of
        // 24, the band covers 38 to 61 and the text room starts at 62.
        room.left += (room.Width() + band) / 2;
        room.top += (room.Height() - line) / 2;
    } else {
        // Half of the height that band and line leave over goes above the text. PaintTracker
        // divides its height by the same rule, so a change here needs one there.
        room.top += std::max((room.Height() - band - line) / 2, 0) + m_look->ScaleLine(2);
    }
    room.bottom = room.top + line - 1;
    return PlaceValueText(tracker, tracker.GetStyleState().valueText, room);
}

void ZTexturedStyles::PrepareControl(ZControl& control)
{
    const bool isOnAccent = IsPrimaryButton(control, control.GetDrawFlags());
    // Black on the accent, known by a red of 0, means that the accent is bright. Other controls
    // follow the scheme, whose inverted form is the light one.
    control.lightBackground = isOnAccent ? m_look->colors.onAccent.red == 0 : m_settings.invert;
}

bool ZTexturedStyles::PaintControl(ZControl& control, ZDrawer& drawer)
{
    const uint8_t flags = control.GetDrawFlags();
    const ZRect rect = control.GetRect();
    ZPartPainter painter(drawer, *m_look, flags);
    // Nothing lies behind a window, whatever its type.
    if (control.controlType == Window || (control.IsRoot() && control.controlType != Menu))
        painter.Window(rect);

    switch (control.controlType) {
    case Empty:
    case NoBackground:
    case Static:
    case MenuBar: break;
    case Window:
        if (control.IsRoot() && control.windowFlags.sizeGrip && control.IsResizable() && !control.IsWindowMaximized())
            painter.SizeGrip(rect);
        break;
    case Menu: painter.Menu(rect); break;
    case Panel:
    case Display:
    case TabSet:
        // A display without a frame leaves out the line under its caption bar, too.
        if (IsUnframedDisplay(control))
            break;
        painter.Card(rect);
        // The line lies on the lowest rows of the bar and stops short of the card's edges at both
        // sides. A collapsed panel has nothing below to divide from.
        if (const ZCaptionBar* bar = ZCaptionBar::Find(control); bar && !control.IsCollapsed()) {
            const int32_t line = m_look->ScaleLine(1);
            painter.Line(
                {line, bar->GetHeight() - line, rect.right - line, bar->GetHeight() - 1}, ZPartPainter::CardLineAlpha);
        }
        break;
    case Control:
    case Editor:
    case Edit:
    case Value:
    case Selector: painter.Well(rect); break;
    case Switcher: painter.Button(rect, ButtonKind::Plain); break;
    case Button:
    case CaptionButton:
        // The order of the tests matters and matches GetColor. A primary button that is switched
        // on fails the first one and gets the switched on plate.
        if (IsPrimaryButton(control, flags))
            painter.Button(rect, ButtonKind::Primary);
        else if (ZCaptionBar::IsLitCloseButton(control, flags))
            painter.Button(rect, ButtonKind::Close);
        else if (control.GetStyleState().isSwitchedOn)
            painter.Button(rect, ButtonKind::SwitchedOn);
        else
            painter.Button(rect, control.controlType == Button ? ButtonKind::Plain : ButtonKind::Flat);
        break;
    case CheckBox:
        // The flat plate covers the whole control and must come first, since the box is painted
        // onto it.
        painter.Button(rect, ButtonKind::Flat);
        PaintCheckBox(control, drawer);
        break;
    case Tracker:
    case VTracker:
        PaintTracker(control, drawer);
        // Comes after the track, so that the track can't cover the ring.
        painter.FocusRing(rect);
        break;
    case Knob:
    case Rotator:
        PaintKnob(control, drawer);
        painter.FocusRing(rect);
        break;
    case HScrollBar:
    case VScrollBar:
        painter.ScrollBar(
            rect, control.controlType == VScrollBar, GetScrollArrowLength(), control.GetStyleState().thumb);
        break;
    case ProgressBar: painter.ProgressBar(rect, control.GetStyleState().value); break;
    }
    return true;
}

void ZTexturedStyles::PaintCheckBox(ZControl& checkBox, ZDrawer& drawer)
{
    ZStyleState state = checkBox.GetStyleState();
    const ZRect content = GetControlRectangles(checkBox).content;
    const int32_t size = ScaleLength(CheckBoxSize);
    // The box stands in the left inset that GetDesignFrame keeps free, counted from the control's
    // edge, and is centred on the height of the content.
    const ZRect box
        = ZRect::OfSize(size, size) + ZPoint{ScaleLength(CheckBoxLeft), content.top + (content.Height() - size) / 2};
    if (state.stateImage.IsEmpty()) {
        ZPartPainter(drawer, *m_look, checkBox.GetDrawFlags()).CheckBox(box, GetCheckMark(state.checkState));
    } else {
        // An image given by the control replaces both box and mark; without a border it gets the
        // whole box.
        state.stateImage.border = {0, 0};
        state.stateImage.Paint(drawer, box);
    }
}

void ZTexturedStyles::PaintTracker(ZControl& tracker, ZDrawer& drawer)
{
    const ZStyleState state = tracker.GetStyleState();
    const bool isVertical = tracker.controlType == VTracker;
    ZRect travel = GetControlRectangles(tracker).client;
    // The track leaves room for a text that doesn't fit, too, or it would jump while the value changes.
    if (!isVertical && !state.valueText.IsEmpty()) {
        const int32_t band = m_look->ScaleEven(TrackBand);
        // With a client height of 60, a band of 24 and a line of 16, 20 rows are left over. The
        // bottom rises by 10, and the band takes rows 26 to 49. When the height is too small for
        // both, the band stays at the bottom.
        travel.bottom -= std::max((travel.Height() - band - tracker.GetFont().GetLineHeight()) / 2, 0);
        travel.top = travel.bottom - band + 1;
    }
    ZPartPainter(drawer, *m_look, tracker.GetDrawFlags())
        .Slider(travel, isVertical, state.value, state.secondValue.value_or(state.reference),
            state.secondValue.has_value());
    PaintValueText(drawer, state.valueText, GetTrackerTextRect(tracker));
}

// A knob that is much wider than high stands at the left, with its label and value text beside it.
void ZTexturedStyles::PaintKnob(ZControl& knob, ZDrawer& drawer)
{
    ZStyleState state = knob.GetStyleState();
    const ZRect client = GetControlRectangles(knob).client;
    const int32_t size = std::min(client.Width(), client.Height());
    // The value text decides: a label without one is not shown. When there is no text the knob is
    // centred across the client, too.
    const bool hasText = !state.valueText.IsEmpty() && client.Width() >= 2 * size;
    const ZPoint offset = {hasText ? 0 : (client.Width() - size) / 2, (client.Height() - size) / 2};
    const ZRect square = ZRect::OfSize(size, size) + client.TopLeft() + offset;
    // A rotator has no reference to pass on.
    ZPartPainter(drawer, *m_look, knob.GetDrawFlags())
        .Knob(square, state.value, knob.controlType == Knob ? std::optional(state.reference) : std::nullopt);
    if (!hasText)
        return;
    ZRect text = {square.right + 1 + ScaleLength(KnobTextGap), client.top, client.right, client.bottom};
    if (!state.label.IsEmpty()) {
        // The label takes the upper half and the value the lower, which gets the extra row of an
        // odd height: 51 rows are split into 25 and 26. Without a label the value is centred on
        // the full height.
        const int32_t middle = client.top + client.Height() / 2;
        state.label.Paint(drawer, {text.left, text.top, text.right, middle - 1}, KnobLabelAlpha, ZPlace_Left);
        text.top = middle;
    }
    state.valueText.textFlags = ZText_OneLine;
    state.valueText.Paint(drawer, text, 255, ZPlace_Left);
}

void ZTexturedStyles::PaintPart(ZStylePart part, ZDrawer& drawer, const ZRect& rect, const ZPartState& state)
{
    // The item of an open menu looks pressed for as long as it is selected, whatever the mouse
    // does.
    const bool isOpenMenu = part == ZStylePart::MenuBarItem && state.isSelected;
    ZPartPainter painter(drawer, *m_look, state.flags | (isOpenMenu ? ZDraw_Pressed : 0));
    switch (part) {
    case ZStylePart::Tab: return painter.Tab(rect, state.isSelected, state.color);
    case ZStylePart::MenuBarItem: return painter.Button(rect, ButtonKind::Flat);
    case ZStylePart::Row: return painter.Row(rect, state.isSelected);
    case ZStylePart::CheckBox: return painter.CheckBox(rect, GetCheckMark(state.checkState));
    case ZStylePart::Expander:
        return painter.Icon(rect, state.isSelected ? ZStdIcon::DownThin : ZStdIcon::RightThin, m_look->colors.shape);
    case ZStylePart::Line: return painter.Line(rect, ZPartPainter::RuleAlpha);
    case ZStylePart::SplitterBar: return painter.SplitterBar(rect, state.isSelected || (state.flags & ZDraw_Pressed));
    case ZStylePart::TilePlate: return painter.Tile(rect, state.isSelected, state.color, state.secondColor);
    case ZStylePart::Readout: return painter.Card(rect);
    case ZStylePart::ButtonHighlight:
        // Without a colour this is a button like others. A highlight in a colour of its own gets
        // the focus ring separately.
        if (!state.color)
            return painter.Button(rect, state.isSelected ? ButtonKind::SwitchedOn : ButtonKind::Flat);
        painter.Highlight(rect, *state.color);
        return painter.FocusRing(rect);
    }
}

ZBitmap MakeProgramIcon(int32_t size)
{
    constexpr char16_t Anchor = 0xF1CD;
    // Default settings, so the icon doesn't follow the colours that a user has chosen.
    const ZPalette colors{ZStyleSettings()};
    // A size of 48 gives margins of 8 and an anchor of 32.
    const int32_t margin = size / 6;
    ZAlphaMask anchor(size, size);
    anchor.AddMask({margin, margin, size - 1, size - 1}, ZIconSet(size - 2 * margin).Render(Anchor), {});

    ZBitmap icon(size, size);
    const double radius = size / 4.0;
    // How far a pixel's middle lies beyond the centre of the corner circle along one axis, and 0
    // between the centres. It relies on the radius being a quarter of the size: at 48 the centres
    // are 24 - 12 = 12 from the middle, which equals the radius. Another radius needs another
    // formula here.
    const auto pastCorner = [&](int32_t place) { return std::max(std::abs(place + 0.5 - size / 2.0) - radius, 0.0); };
    for (int32_t y = 0; y < size; ++y)
        for (int32_t x = 0; x < size; ++x) {
            const double coverage = std::clamp(radius - std::hypot(pastCorner(x), pastCorner(y)) + 0.5, 0.0, 1.0);
            ZColor& pixel = icon.GetRow(y)[x];
            pixel = Mixed(colors.accent, colors.field, anchor.GetRow(y)[x] / 255.0);
            // Set after the mixing, which replaces the whole pixel with its alpha.
            pixel.alpha = uint8_t(255 * coverage);
        }
    icon.Touch();
    return icon;
}
