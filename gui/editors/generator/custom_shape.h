#pragma once
#include "gui/graph/envelope_editor.h"

class ZSignalGenerator;

// The window in which the user draws a generator's custom shape, over four bars unless it is an oscillator's.
class ZOscillatorCustomShape : public ZEnvelopeEditorWindow {
public:
    ZOscillatorCustomShape(ZControl& owner, ZSignalGenerator& generator);
};
