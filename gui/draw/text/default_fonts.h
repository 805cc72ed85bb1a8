#pragma once
#include "gui/draw/style_names.h"
#include "gui/draw/text/font.h"

// A style's eight fonts, from files that are linked into the program: text has the same
// size and look on every machine. The scale is the display's.
void LoadDefaultFont(ZFont& font, ZStdFont kind, double scale = 1);
