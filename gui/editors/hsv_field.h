#pragma once
#include "gui/core/control.h"
#include "gui/draw/image.h"

// For picking a colour with the mouse: a plane of two of hue, saturation and value, and beside it a bar of the third.
// A pick posts OnChange.
class ZHsvColorField : public ZControl {
public:
    enum class Component { Hue, Saturation, Value };

    ZHsvColorField(ZControl* parent, ZString name);

    ZHsv GetHsv() const { return m_hsv; }
    void SetHsv(ZHsv hsv);
    Component GetBarComponent() const { return m_barComponent; }
    void SetBarComponent(Component component);

protected:
    ZSize GetContentMinimalSize() override;
    void PaintContent(ZDrawer& drawer) override;
    bool OnMouseDown(const ZMouseInput& input) override { return OnMouseMove(input); }
    bool OnMouseMove(const ZMouseInput& input) override;

private:
    void RenderPlane();
    void RenderBar();

    ZHsv m_hsv{0, 128, 128};
    Component m_barComponent = Component::Hue;
    // One pixel for each step of a component, which grows upwards and to the right.
    ZBitmap m_plane, m_bar;
};
