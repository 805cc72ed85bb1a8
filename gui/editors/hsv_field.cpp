/*
 * Draws the field from two cached bitmaps and turns mouse positions back into components. GetAxes
 * says which component each direction stands for, and both painting and picking go by it, so that
 * they agree. SetHsv and SetBarComponent render the bitmaps before they invalidate, because
 * PaintContent only stretches them. A mouse move passes through SetHsv and then posts OnChange,
 * while SetHsv alone posts nothing.
 */
#include "gui/editors/hsv_field.h"
#include "foundation/hsv.h"
#include "gui/draw/drawer.h"
#include "gui/style/painter.h"
#include <cstring>

namespace {

// Design pixels. The bar's markers stand at both of its sides.
constexpr int32_t Steps = 256;
constexpr int32_t BarLeft = Steps + 16;
constexpr int32_t BarWidth = 24;
constexpr int32_t MarkerLength = 8;
constexpr int32_t Width = 312;

struct Axes {
    uint8_t ZHsv::*bar, ZHsv::*across, ZHsv::*up;
};

// The component is the index, so the rows must keep the order of the enum. The switch in
// RenderPlane has to name the same axes: with saturation on the bar, hue runs across and value
// upwards.
Axes GetAxes(ZHsvColorField::Component bar)
{
    constexpr Axes axes[] = {
        {&ZHsv::hue, &ZHsv::saturation, &ZHsv::value},
        {&ZHsv::saturation, &ZHsv::hue, &ZHsv::value},
        {&ZHsv::value, &ZHsv::hue, &ZHsv::saturation},
    };
    return axes[size_t(bar)];
}

// One component of eight neighbouring pixels. No product of the conversion needs more than 16 bits.
using Lanes = uint16_t __attribute__((vector_size(16)));
constexpr int32_t LaneCount = sizeof(Lanes) / sizeof(uint16_t);

[[gnu::always_inline]] inline void StorePixels(ZColor* pixels, Lanes hue, Lanes saturation, Lanes value)
{
    Lanes red, green, blue;
    ConvertFromHsv(hue, saturation, value, red, green, blue);
    // Each lane holds half a pixel, and the shuffles interleave the halves. Red 0x12, green 0x34
    // and blue 0x56 give low 0x3456 and high 0xFF12, together the opaque pixel 0xFF123456.
    const Lanes low = blue | green << 8, high = red | 0xFF00;
    const Lanes packed[] = {__builtin_shufflevector(low, high, 0, 8, 1, 9, 2, 10, 3, 11),
        __builtin_shufflevector(low, high, 4, 12, 5, 13, 6, 14, 7, 15)};
    std::memcpy(static_cast<void*>(pixels), packed, sizeof packed);
}

}

ZHsvColorField::ZHsvColorField(ZControl* parent, ZString name)
    : ZControl(parent, std::move(name), ZControlType::NoBackground)
    , m_plane(Steps, Steps)
    , m_bar(BarWidth, Steps)
{
    focusByClickOnly = true;
    // Needed here, since SetHsv renders only when the colour changes.
    RenderPlane();
    RenderBar();
}

void ZHsvColorField::SetHsv(ZHsv hsv)
{
    const ZHsv old = std::exchange(m_hsv, hsv);
    if (hsv == old)
        return;
    // The plane depends on the bar's component alone, and the other two only move the circle. A
    // drag within the plane therefore renders just the small bar.
    if (const auto bar = GetAxes(m_barComponent).bar; hsv.*bar != old.*bar)
        RenderPlane();
    RenderBar();
    Invalidate();
}

void ZHsvColorField::SetBarComponent(Component component)
{
    m_barComponent = component;
    RenderPlane();
    RenderBar();
    Invalidate();
}

void ZHsvColorField::RenderPlane()
{
    // Adding a number to a zero vector puts it into all eight lanes.
    const Lanes bar = Lanes{} + m_hsv.*GetAxes(m_barComponent).bar;
    for (int32_t y = 0; y < Steps; ++y) {
        const Lanes up = Lanes{} + uint16_t(255 - y);
        ZColor* row = m_plane.GetRow(y);
        // LaneCount divides Steps, so the last store ends exactly at the end of the row.
        for (uint16_t x = 0; x < Steps; x += LaneCount) {
            const Lanes across = Lanes{0, 1, 2, 3, 4, 5, 6, 7} + x;
            switch (m_barComponent) {
            case Component::Hue: StorePixels(row + x, bar, across, up); break;
            case Component::Saturation: StorePixels(row + x, across, bar, up); break;
            case Component::Value: StorePixels(row + x, across, up, bar); break;
            }
        }
    }
    m_plane.Touch();
}

void ZHsvColorField::RenderBar()
{
    // Hues are shown pure, or a dark colour would hide them.
    ZHsv hsv = m_barComponent == Component::Hue ? ZHsv{0, 255, 255} : m_hsv;
    for (int32_t y = 0; y < Steps; ++y) {
        hsv.*GetAxes(m_barComponent).bar = uint8_t(255 - y);
        std::fill_n(m_bar.GetRow(y), BarWidth, ZColor::FromHsv(hsv));
    }
    m_bar.Touch();
}

ZSize ZHsvColorField::GetContentMinimalSize()
{
    return {ScaleLength(Width), ScaleLength(Steps)};
}

void ZHsvColorField::PaintContent(ZDrawer& drawer)
{
    const Axes axes = GetAxes(m_barComponent);
    const int32_t side = ScaleLength(Steps);
    // Maps step 0 to the first pixel and step 255 to the last: with a side of 512, step 128 gives
    // 128 * 511 / 255 = 256.
    const auto toPixel = [&](int32_t step) { return step * (side - 1) / 255; };

    drawer.StretchBlt(ZRect::OfSize(side, side), m_plane, ZRect::OfSize(Steps, Steps), 255, ZBlendMode::Copy);
    // Kept in steps, because it also finds the bitmap's pixel from which the circle gets its
    // contrast.
    const ZPoint point = {m_hsv.*axes.across, 255 - m_hsv.*axes.up};
    drawer.Circle({toPixel(point.x), toPixel(point.y)}, ScaleLength(4),
        GetContrastingColor(m_plane.GetPixel(point.x, point.y)), ZBlendMode::AlphaBlend);

    const ZRect bar = ZRect::OfSize(ScaleLength(BarWidth), side) + ZPoint{ScaleLength(BarLeft), 0};
    drawer.StretchBlt(bar, m_bar, ZRect::OfSize(BarWidth, Steps), 255, ZBlendMode::Copy);
    const int32_t y = toPixel(255 - m_hsv.*axes.bar);
    const int32_t length = ScaleLength(MarkerLength);
    for (const int32_t left : {bar.left - length, bar.right + 1})
        drawer.FillRectangle({left, y, left + length - 1, y}, GetStyleColor(ZStdColor::Shape), ZBlendMode::AlphaBlend);
}

bool ZHsvColorField::OnMouseMove(const ZMouseInput& input)
{
    if (!IsPressed())
        return false;
    const int32_t last = ScaleLength(Steps) - 1;
    // The clamp lets a drag that has left the field go on along the nearest edge. With 512 pixels,
    // pixel 600 counts as 511 and gives step 255.
    const auto toStep = [&](int32_t pixel) { return uint8_t(std::clamp(pixel, 0, last) * 255 / last); };
    const Axes axes = GetAxes(m_barComponent);
    const auto height = uint8_t(255 - toStep(input.point.y));

    ZHsv hsv = m_hsv;
    // The markers left of the bar belong to it, so the border is at 272 - 8 = 264 design pixels.
    // The gap between 256 and 264 belongs to the plane, where toStep holds it at 255.
    if (input.point.x >= ScaleLength(BarLeft - MarkerLength)) {
        hsv.*axes.bar = height;
    } else {
        hsv.*axes.across = toStep(input.point.x);
        hsv.*axes.up = height;
    }
    SetHsv(hsv);
    OnChange.Post({this});
    return true;
}
