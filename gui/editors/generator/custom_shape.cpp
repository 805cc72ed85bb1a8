/*
 * Sets up an envelope editor that works directly on the generator's own envelope, and labels its X
 * axis in bars unless the generator is an oscillator.
 */
#include "gui/editors/generator/custom_shape.h"
#include "audio/generator/signal_generator.h"
#include "foundation/text/format.h"

ZOscillatorCustomShape::ZOscillatorCustomShape(ZControl& owner, ZSignalGenerator& generator)
    : ZEnvelopeEditorWindow(
          &owner, "SignalGenerator_EnvelopeEditor", "Edit the signal shape", generator.shapeData.envelope)
{
    SetHelpText("<name>Signal generator custom shape editor</name> controls the custom shape. You can edit virtually "
                "any shape that you can imagine and then blend it with the standard shapes, the step sequencer etc.");
    ZEnvelopeEditorGraph& graph = GetGraph();
    graph.GetPresets().SetOwner(&graph.GetElement(), "ZOscillatorCustomShape", &graph);
    // A temporary envelope supplies the points that a reset of the graph returns to.
    ZEnvelope standard;
    standard.ResetToDefaultCycle();
    graph.GetElement().resetPoints = standard.GetData().points;
    if (generator.isOscillator)
        return;
    graph.xAxis.SetBarBeatTicks();
    // Counts from 1: x = 0.5 is shown as 3, the start of the third bar.
    graph.formatX = [](double x) { return ZFormat("{0.2}", 1 + 4 * x); };
}
