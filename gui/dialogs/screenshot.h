#pragma once

class ZControl;

// Saves a picture of the window as SCREENSHOTS/Name/Name00.png in the user's data folder, with the program's name and
// the first free number up to 99. A failure is shown in an error box.
void SaveWindowScreenshot(ZControl& window);
