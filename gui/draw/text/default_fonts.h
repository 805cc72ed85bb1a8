#pragma once
#include "gui/draw/drawer.h"

// A style's eight fonts as long as it names no others, from files that are linked into the program: text has the same
// size and look on every machine. The scale is the display's.
void LoadDefaultFont(ZFont& font, ZDrawerStyle::Font kind, double scale = 1);
