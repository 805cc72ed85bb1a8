#pragma once
#include "data/tree/xml_item.h"

// Such as "Amber river": a line each of "WORDLIST1.txt" and "WORDLIST2.txt", whose first lines are titles. Files in the
// user's data folder replace the built-in lists. When a list has no words, the date and time.
ZString MakeRandomPresetName(ZRandomState& random);

// Equal for names that count as one: neither case nor accents matter.
ZString FoldPresetName(ZString name);

// Among the folder's own presets.
bool HasRepeatedNames(const ZXmlItem& folder);
// The second and third "Pad" become "Pad A" and "Pad B".
void MakeNamesUnique(ZXmlItem& folder);
// Gives the preset a new name, counted on in the same way when another preset of its folder has it.
void RenamePreset(ZXmlItem& preset, const ZString& name);

// The line breaks and fixed blanks of HTML, which old names hold, as plain text.
ZString ReplaceHtmlBreaks(ZString text);
