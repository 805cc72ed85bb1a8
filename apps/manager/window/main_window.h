#pragma once
#include "apps/manager/window/picture_loader.h"
#include "gui/core/control.h"
#include "gui/core/timer.h"

class ZManager;
class ZProgressBar;
class ZStatic;

// ZHarborkeep's window: title, zoom, the three tabs, the status and "Close". It shows the manager ten times a second
// and after each command; while nothing changes, that lays out and paints nothing.
class ZMainWindow : public ZControl {
public:
    explicit ZMainWindow(ZManager& manager);
    ~ZMainWindow() override;

    void Refresh() override;
    bool QueryClose() override;
    // Executed when the user has closed the window, before the boxes above it are ended.
    ZEvent OnClosing;

private:
    void AddTitle();
    void AddTabs();
    void AddBottomRows();
    // With Ctrl, Shift and Alt it opens the window "Styles" instead.
    void OnScaleUp();
    void UpdateScale(double step);

    ZManager& m_manager;
    ZPictureLoader m_pictures;
    std::vector<ZControl*> m_pages;
    ZStatic* m_status;
    ZProgressBar* m_progress;
    ZTimer m_timer;
    std::unique_ptr<ZControl> m_stylesWindow;
};
