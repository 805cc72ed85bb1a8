#pragma once
#include "foundation/text/string.h"

class ZAudioSample;
class ZControl;

// Lets the user choose an audio file and loads it. False when the user cancels, or after an error box. The dialog
// remembers its folder under the window name, and shows only what lies in the root folder, if there is one. The chosen
// path is set before the file is loaded.
bool LoadAudioFileDialog(ZControl* owner, ZAudioSample& sample, const ZString& title = "Load audio file",
    const ZString& windowName = "LoadAudio", ZString* chosenPath = nullptr, const ZString& rootFolder = {});
