#pragma once
#include <juce_gui_basics/juce_gui_basics.h>

namespace qelt
{

struct ColourEntry
{
    int id;
    juce::uint32 argb;
};

/** For a look-and-feel's differences from one of the tables below. */
void setColours (juce::LookAndFeel&, std::initializer_list<ColourEntry>);

/** The table that all others differ from. Context menus use it as it is. */
void setBaseColours (juce::LookAndFeel&);

void setToolbarColours (juce::LookAndFeel&);
void setOverlayColours (juce::LookAndFeel&);
void setOverlayButtonColours (juce::LookAndFeel&);

/** The overlay's table with the changes for text blocks and check boxes. */
void setOverlayTextColours (juce::LookAndFeel&);

} // namespace qelt
