#pragma once
#include "foundation/text/string.h"

class ZAudioSample;
class ZControl;

// Lets the user choose an audio file and loads it. False when the user cancels, or after an error box. The chosen path
// is set in both of the other cases. The dialog remembers its folder under the window name.
bool LoadAudioFileDialog(ZControl* owner, ZAudioSample& sample, const ZString& title = {},
    const ZString& windowName = {}, ZString* chosenPath = nullptr, const ZString& rootFolder = {});
