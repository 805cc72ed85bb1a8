#pragma once
#include "gui/editors/generator/setting_controls.h"

class ZSignalGeneratorEditor;

// The editor's page for the normal mode: the knobs that make the shape, above the wave.
class ZNormalPage : public ZPanel {
public:
    ZNormalPage(ZControl* parent, ZSignalGeneratorEditor& editor);

protected:
    void OnStyleChanged() override;

private:
    // On a narrow screen, or at a large scale, the blend panels go below the shape.
    void ArrangeRows();
    void AddShapePanel(ZLayout& row);
    void AddBlendPanels(ZLayout& row);
    void SetShape(ZSignalShape shape);
    // With Ctrl the phase is reset instead.
    void OnShapeMenuRequest(ZClickArgs& click);

    ZSignalGeneratorEditor& m_editor;
    ZSignalGenerator& m_generator;
    const ZSettingControls m_controls;
    ZControl* m_shapeKnob;
    ZLayout *m_firstRow, *m_secondRow;
    ZPanel* m_blendPanels;
    ZControl* m_viewer;
};
