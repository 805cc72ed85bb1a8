#pragma once
#include "audio/generator/signal_generator.h"
#include "gui/core/control.h"

// Shows one period of a generator's wave, as its settings are now and an oscillator plays it. Dragging and the wheel
// shift the phase, and a double click resets it; each executes OnChange.
class ZSignalGeneratorViewer : public ZControl {
public:
    ZSignalGeneratorViewer(ZControl* parent, ZString name, ZSignalGenerator& generator);

    // What the user shifts, at first that of the generator. Null for a viewer that only shows.
    double* phase;
    ZOscillatorType oscillatorType = ZOscillatorType::Plain;
    double oscillatorParameter = 0;

    ZCursor GetCursorAt(ZPoint point) override;

protected:
    ZSize GetContentMinimalSize() override { return {1, ScaleLength(92)}; }
    void PaintContent(ZDrawer& drawer) override;

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnMouseDoubleClick(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    bool OnMouseWheel(const ZMouseInput& input) override;
    void OnMouseLeave() override { m_dragPoint.reset(); }

private:
    void PaintWave(ZDrawer& drawer, const ZRect& rect, ZColor color);
    void SetPhase(double value);

    ZSignalGenerator& m_generator;
    ZWavetable m_wave;
    // While the user drags: where the next move is measured from.
    std::optional<ZPoint> m_dragPoint;
};
