/*
 * Shows a direction as a line from the centre of a circle, and lets the mouse turn it. The
 * description, the window state and the mouse all pass their values to SetVector, which scales
 * them to length 1 and stores them in the binding. Painting and saving read the binding again
 * through GetVector. Of these ways, only the mouse posts OnChange.
 */
#include "gui/editors/vector_editor.h"
#include "foundation/text/scanner.h"
#include "gui/controls/control_help.h"
#include "gui/draw/drawer.h"
#include <cmath>

ZVectorEditor::ZVectorEditor(ZControl* parent, ZString name, ZValueBinding<ZPointF> vector)
    : ZControl(parent, std::move(name), ZControlType::Display)
    , m_vector(vector)
{
}

void ZVectorEditor::ReadDescription(const ZXmlItem& item)
{
    ZControl::ReadDescription(item);
    if (!item.HasAttribute("value"))
        return;
    ZString text = item.GetAttributeText("value");
    // With one separator a single pattern reads both forms: "0;2" becomes "0,2", which SetVector
    // stores as (0, 1).
    text.ReplaceChar(u';', u',');
    ZPointF vector;
    ZTextScanner("{0},{1}", text).GetDouble(vector.x).GetDouble(vector.y);
    SetVector(vector);
}

void ZVectorEditor::SetVector(ZPointF vector)
{
    constexpr double Tolerance = 1e-10;
    const double length = std::hypot(vector.x, vector.y);
    // A NaN or infinite component makes the length not finite, and the old vector stays. The
    // tolerance is applied to the vector as given, so setting the stored value again changes
    // nothing.
    if (!std::isfinite(length)
        || std::max(std::abs(vector.x - GetVector().x), std::abs(vector.y - GetVector().y)) < Tolerance)
        return;
    // (3, 4) has length 5 and becomes (0.6, 0.8). The zero vector has no direction to scale and is
    // stored as it is.
    m_vector.Set(length > 0 ? ZPointF{vector.x / length, vector.y / length} : ZPointF{});
    Invalidate();
}

void ZVectorEditor::WriteHelpInfo(ZXmlItem& item) const
{
    ZControl::WriteHelpInfo(item);
    WriteControlHelp(item, "Vector editor", "Vector editor is a simple control used to specify a 2D vector.",
        {"<control>Click and drag using the left mouse button</control> to set the vector direction."});
}

bool ZVectorEditor::SaveWindowState(ZXmlItem& item)
{
    ZControl::SaveWindowState(item);
    item.SetAttribute("x", GetVector().x);
    item.SetAttribute("y", GetVector().y);
    return true;
}

void ZVectorEditor::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    // A missing attribute stands for the present component, so an item without both leaves the
    // vector alone.
    SetVector({item.GetAttributeDouble("x", GetVector().x), item.GetAttributeDouble("y", GetVector().y)});
}

ZPoint ZVectorEditor::GetCenter() const
{
    const ZRect& rect = GetClientRect();
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

void ZVectorEditor::PaintContent(ZDrawer& drawer)
{
    const ZColor color = drawer.GetStyle()->GetStdColor(ZStdColor::Shape);
    ZColor faint = color;
    // Slightly less than half of the colour's alpha: 255 gives 256 * 120 / 256 = 120.
    faint.alpha = uint8_t((color.alpha + 1) * 120 / 256);
    const ZPoint center = GetCenter();
    // The circle is an odd number of pixels wide, and must not be cut.
    const int32_t radius = (std::min(GetClientRect().Width(), GetClientRect().Height()) - 1) / 2;

    drawer.FillCircle(center, ScaleLength(3), faint, ZBlendMode::AlphaBlend);
    drawer.Circle(center, radius, faint, ZBlendMode::AlphaBlend);
    // The casts cut towards zero, so a vector of length 1 ends on the circle or just inside:
    // radius 31 and (0.6, -0.8) give (18, -24).
    drawer.Line(center, center + ZPoint{int32_t(radius * GetVector().x), int32_t(radius * GetVector().y)}, {color});
}

bool ZVectorEditor::OnMouseMove(const ZMouseInput& input)
{
    if (!IsPressed())
        return false;
    // Only the direction counts, not the distance. A press exactly on the centre gives (0, 0) and
    // so clears the direction.
    const ZPoint offset = input.point - GetCenter();
    SetVector({double(offset.x), double(offset.y)});
    OnChange.Post({this});
    return true;
}
