#pragma once
#include "gui/core/binding.h"
#include "gui/core/control.h"

// Edits a direction: a vector of length 1, or (0, 0), whose y grows downwards. A change by the mouse posts OnChange.
class ZVectorEditor : public ZControl {
public:
    ZVectorEditor(ZControl* parent, ZString name, ZValueBinding<ZPointF> vector = ZPointF{1, 0});

    // "value" is "x,y" or "x;y".
    void ReadDescription(const ZXmlItem& item) override;

    ZPointF GetVector() const { return m_vector.Get(); }
    // Takes the direction of a vector of any length.
    void SetVector(ZPointF vector);

    bool HasOwnHelp() const override { return true; }
    void WriteHelpInfo(ZXmlItem& item) const override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    ZSize GetContentMinimalSize() override { return {ScaleLength(64), ScaleLength(64)}; }
    void PaintContent(ZDrawer& drawer) override;
    bool OnMouseDown(const ZMouseInput& input) override { return OnMouseMove(input); }
    bool OnMouseMove(const ZMouseInput& input) override;

private:
    ZPoint GetCenter() const;

    ZValueBinding<ZPointF> m_vector;
};
