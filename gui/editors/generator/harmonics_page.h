#pragma once
#include "gui/editors/generator/harmonics_graph.h"
#include "gui/editors/generator/setting_controls.h"

class ZSignalGeneratorEditor;

// The editor's page for the harmonics mode: their number, and a graph each for their levels and phases.
class ZHarmonicsPage : public ZPanel {
public:
    ZHarmonicsPage(ZControl* parent, ZSignalGeneratorEditor& editor);

    void Refresh() override;

private:
    void AddButtons();
    ZGraphEditor& AddGraph(ZLayout& layout, const char* name, const char* label, ZHarmonicsGraph& bars,
        ZGeneratorSetting setting, const char* help);
    void RebuildHarmonicAxis();

    ZSignalGeneratorEditor& m_editor;
    ZSignalGenerator& m_generator;
    ZHarmonicsGraph m_levels, m_phases;
};
