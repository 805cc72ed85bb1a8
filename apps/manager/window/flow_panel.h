#pragma once
#include "gui/core/control.h"

// Its children side by side, each of its least width, in as many lines as they need.
class ZFlowPanel : public ZControl {
public:
    ZFlowPanel(ZControl* parent, ZString name);

    // Deletes the children, and gives the layout for adding new ones.
    ZLayout& Clear();

protected:
    // The layout does the wrapping.
    int32_t ComputePlasticSize(ZAxis, int32_t) override { return 0; }
};
