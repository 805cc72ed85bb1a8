#pragma once
#include "gui/controls/statics.h"

// The row above a list of tiles: a title, the filter's check boxes, and commands at the right. The boxes wrap; when two
// lines between title and commands are too few, they get the whole width below.
class ZFilterRow : public ZPanel {
public:
    ZFilterRow(ZControl* parent, ZString name, const ZString& title);

    // Deletes the boxes, and gives the layout for adding new ones.
    ZLayout& ClearBoxes();
    // For adding the commands.
    ZLayout& GetCommands() const { return *m_commands->GetLastLayout(); }

private:
    ZControl* m_boxes;
    ZControl* m_commands;
};
