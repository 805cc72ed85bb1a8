#pragma once
#include "gui/graph/envelope_element.h"
#include "gui/graph/graph_editor.h"
#include "gui/presets/preset_manager.h"

// A graph that edits one envelope, with percent axes and presets. OnChange is executed at once after each edit.
class ZEnvelopeEditorGraph : public ZGraphEditor {
public:
    // The envelope is borrowed; with null the graph has its own, the line from 0 to 1. A caption gives the graph a
    // caption bar with the preset row. The minimal size is in design pixels, for both directions.
    ZEnvelopeEditorGraph(ZControl* parent, ZString name, ZEnvelope* envelope = nullptr, const ZString& caption = {},
        int32_t minimalSize = 0, bool showPresetName = false);

    ZEnvelope& GetEnvelope() const { return m_element.GetEnvelope(); }
    ZEnvelopeGraphElement& GetElement() { return m_element; }
    ZPresetManager& GetPresets() { return m_presets; }

    bool HasOwnHelp() const override { return true; }

private:
    ZEnvelopeGraphElement m_element;
    ZPresetManager m_presets;
};

// A window that edits a borrowed envelope in place. OnChange is executed at once after each edit.
class ZEnvelopeEditorWindow : public ZControl {
public:
    ZEnvelopeEditorWindow(ZControl* owner, ZString name, const ZString& caption, ZEnvelope& envelope);

    ZEnvelopeEditorGraph& GetGraph() const { return *m_graph; }

private:
    ZEnvelopeEditorGraph* m_graph;
};

// Lets descriptions name the controls of this folder.
void RegisterGraphKeywords();
