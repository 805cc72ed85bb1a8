#pragma once
#include "apps/manager/window/picture_loader.h"
#include "gui/core/control.h"
#include "gui/core/timer.h"

class ZCaptionButton;
class ZManager;
class ZProgressBar;
class ZStatic;
class ZTabSet;

// ZHarborkeep's window: title, zoom, the three tabs, the status and "Close". It shows the manager after each command,
// and ten times a second while that works; what hasn't changed is neither laid out nor painted.
class ZMainWindow : public ZControl {
public:
    explicit ZMainWindow(ZManager& manager);
    ~ZMainWindow() override;

    void Refresh() override;
    bool QueryClose() override;
    // A chapter for each tab.
    void DocumentExtras(ZDocumentationWriter& writer) override;
    // Executed when the user has closed the window, before the boxes above it are ended.
    ZEvent OnClosing;

private:
    void AddTitle();
    void AddTabs();
    void AddBottomRows();
    void ShowStatus(ZString text);
    void OnTick();
    // With Ctrl, Shift and Alt it opens the window "Styles" instead.
    void OnScaleUp(const ZCaptionButton& button);
    void Zoom(const ZCaptionButton& button, double step);
    void UpdateScale(double step);

    ZManager& m_manager;
    ZPictureLoader m_pictures;
    ZTabSet* m_tabs;
    std::vector<ZControl*> m_pages;
    ZStatic* m_status;
    ZString m_statusText;
    ZProgressBar* m_progress;
    ZTimer m_timer;
    // How many jobs the worker had ended at the last Refresh; none when the manager was working.
    std::optional<int64_t> m_shownJobs;
    std::unique_ptr<ZControl> m_stylesWindow;
};
