#pragma once
#include <cstdint>

// The user's switches for the whole interface, kept in "GPU.xml". ZWindows::Start loads them. Main thread only.
struct ZGlobalSettings {
    static ZGlobalSettings& Get();

    // Without a file the settings stay as they are; of a damaged one counts what stands before the damage.
    void Load();
    // Writes what differs from its default, and keeps the file's other attributes. Throws when that fails.
    void Save() const;

    // For windows made from now on. 0: draw in software, 1: try OpenGL, 2: OpenGL without an off-screen buffer.
    int32_t gpu = 1;
    // Follow the display's scale.
    bool hdpi = true;
    // Ticks of the window manager in a second.
    int32_t fps = 40;
    // For windows that are put into another program's from now on: a press gives them the keys.
    bool enablePluginKeyboardInput = true;
    bool enableScrollingWithoutCtrl = false;
    bool disableZbx = false;
    // The program never moves the pointer.
    bool tabletMode = false;
    // Pools whose threads are pinned keep to the processor's fast cores.
    bool usePerformanceCores = true;
    bool colorize = true;
    bool colorizePanels = true;
    // A plain right click resets a value.
    bool rightClickDefault = false;

    // For developers; read, but never written.
    int32_t doc = 0;
    int32_t secretFeatures = 0;
    int32_t testFeatures = 0;
};
