#pragma once
#include <memory>

class ZControl;

// A window, not yet shown, with a button for each dialog of the toolkit.
std::unique_ptr<ZControl> BuildDialogGallery();
