#pragma once
#include "gui/editors/generator/setting_controls.h"

class ZSignalGeneratorEditor;

// The editor's page for the normal mode: the knobs that make the shape, above the wave.
class ZNormalPage : public ZPanel {
public:
    ZNormalPage(ZControl* parent, ZSignalGeneratorEditor& editor);

    // Of the shape, the two depths or the smoothness.
    ZControl& GetKnob(ZGeneratorSetting setting) const { return *m_knobs.at(size_t(setting)); }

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
    // By their ZGeneratorSetting, which are the first four.
    std::array<ZControl*, 4> m_knobs;
    ZLayout *m_firstRow, *m_secondRow;
    ZPanel* m_blendPanels;
    ZControl* m_viewer;
};
