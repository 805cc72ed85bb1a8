#pragma once
#include "data/tree/xml_item.h"

// A preset tree for the signal generator: a dozen presets, and a folder for the randomizer.
ZXmlItem MakeStarterGeneratorPresets();
