#pragma once
#include "gui/editors/generator/setting_controls.h"

class ZSignalGeneratorEditor;

// The editor's page for the normal mode: the knobs that make the shape, above the wave.
class ZNormalPage : public ZPanel {
public:
    ZNormalPage(ZControl* parent, ZSignalGeneratorEditor& editor);

private:
    void AddShapePanel(ZLayout& row);
    void AddBlendPanels(ZLayout& row);
    void SetShape(ZSignalShape shape);
    // With Ctrl the phase is reset instead.
    void OnShapeMenuRequest(ZClickArgs& click);

    ZSignalGeneratorEditor& m_editor;
    ZSignalGenerator& m_generator;
    const ZSettingControls m_controls;
    ZControl* m_shapeKnob;
};
