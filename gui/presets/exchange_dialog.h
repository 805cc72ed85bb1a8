#pragma once
#include "presets/preset_database.h"

class ZControl;
class ZPresetManager;

// A run of the online exchange with its question, progress window and report. With a preset, that is submitted. Throws
// when the run fails.
void OnlinePresetExchange(const ZPresetManager& manager, ZControl* window, ZPresetRef preset);
