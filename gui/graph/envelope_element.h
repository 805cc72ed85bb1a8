#pragma once
#include "dsp/envelope.h"
#include "gui/core/preset_object.h"
#include "gui/graph/envelope_menu.h"
#include "gui/graph/graph_element.h"

// Shows an envelope and lets the user edit it. OnChange follows the envelope's, whoever has edited it.
class ZEnvelopeGraphElement : public ZGraphDataElement, public ZPresetObject {
public:
    // With an empty envelope of its own.
    ZEnvelopeGraphElement();

    ZEnvelope& GetEnvelope() const { return *m_envelope; }
    // A borrowed envelope must outlive the element, and is not part of the window's state: its owner stores it.
    void SetEnvelope(ZEnvelope& borrowed);
    void SetEnvelope(std::unique_ptr<ZEnvelope> owned);

    // What the menu's "Reset" brings back. Without points that is a line through the whole range.
    std::vector<ZEnvelopePoint> resetPoints;

    // Changes the envelope and tells everyone. The element may be gone afterwards.
    void Edit(const std::function<void(ZEnvelopeData&)>& change);
    std::optional<size_t> GetSelectedPoint() const { return IfValid(m_selected); }

    // A preset's curve is stretched to the envelope's ranges. One without a curve is refused.
    bool SavePreset(ZXmlItem& preset, const ZPresetRequest& request) override;
    bool ApplyPreset(const ZXmlItem& preset) override;
    bool HoldsSettings(const ZXmlItem& tree) const override;
    std::shared_ptr<const ZCaptionPainter> MakePresetPicture(const ZXmlItem& preset) const override;

    ZGraphDataRange GetDataRange() const override;
    void UpdateMapping(ZGraphEditor& graph) override;
    void Paint(ZGraphEditor& graph, ZDrawer& drawer) override;
    bool ProcessEvent(ZGraphEditor& graph, const ZMouseInput& input) override;
    std::optional<ZCursor> GetCursor(const ZGraphEditor& graph, ZPoint point) const override;
    std::optional<ZPointF> GetReadoutPoint() const override;
    void WriteHelp(ZXmlItem& item) const override;
    void WriteDocumentation(ZGraphEditor& graph, ZDocumentationWriter& writer) override;
    bool SaveState(ZXmlItem& item) override;
    void LoadState(const ZXmlItem& item) override;

private:
    struct Drag {
        enum class Kind { Move, Bend, Draw } kind;
        int32_t touchPoint = 0;
        ZPoint start;
        // The selected point as it was at the start; when drawing, the last that was drawn.
        ZEnvelopePoint point;
    };

    const ZEnvelopeData& GetData() const { return m_envelope->GetData(); }
    std::optional<size_t> IfValid(std::optional<size_t> index) const;
    ZPointF ToPixel(const ZEnvelopePoint& point) const;
    // Within the ranges, and snapped where the envelope asks for that.
    ZEnvelopePoint ToPoint(const ZGraphEditor& graph, ZPointF pixel) const;
    std::optional<size_t> FindPointAt(const ZGraphEditor& graph, ZPoint pixel) const;
    // The point at which the curve under the pixel starts, or the hovered one.
    std::optional<size_t> FindSegmentAt(ZPoint pixel) const;

    bool BeginDrag(const ZGraphEditor& graph, const ZMouseInput& input);
    void MovePoint(const ZGraphEditor& graph, ZPoint pointer);
    void Bend(const ZGraphEditor& graph, ZPoint pointer);
    void DrawTo(const ZGraphEditor& graph, ZPoint pointer);
    void AddOrRemovePoint(const ZGraphEditor& graph, ZPoint pointer);

    std::unique_ptr<ZEnvelope> m_ownEnvelope;
    ZEnvelope* m_envelope = nullptr;
    // Others may change the envelope at any time: read these through IfValid.
    std::optional<size_t> m_selected, m_hovered;
    std::optional<Drag> m_drag;
    ZEnvelopeGraphMenu m_menu{*this};
};
