#pragma once
#include "gui/controls/statics.h"

class ZColorSwatch;
class ZLayout;

// A row of greys above four rows of strong and pale hues. To the Tab key it is one control, in which the arrows move.
class ZColorPalette : public ZPanel {
public:
    // The callback gets the colour of each swatch that the user presses.
    ZColorPalette(ZControl* parent, ZString name, std::function<void(ZColor)> pick);

protected:
    bool ProcessMouseEvent(ZControl* child, const ZInputEvent& event) override;

private:
    void AddSwatch(ZLayout& layout, ZColor color);
    void FocusSwatch(int32_t row, int32_t column);

    const std::function<void(ZColor)> m_pick;
    std::vector<std::vector<ZColorSwatch*>> m_rows;
    // The place of the one swatch that is a tab stop.
    int32_t m_row = 0, m_column = 0;
};
