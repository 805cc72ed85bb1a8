#pragma once
#include <memory>

class ZControl;

// A window, not yet shown, with what the signal generator's editor can show but doesn't use: waves as various
// oscillators play them, and bars in two shades, upright and transposed.
std::unique_ptr<ZControl> BuildGeneratorGallery();
