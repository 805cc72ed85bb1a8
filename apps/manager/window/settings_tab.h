#pragma once
#include "apps/manager/window/page.h"

// The tab "Settings": folders, formats and updates, and below them the offline panel.
class ZSettingsTab : public ZManagerPage {
public:
    ZSettingsTab(ZControl* parent, ZManager& manager);

    void Refresh() override;

private:
    void AddPluginSettings(ZControl& panel);
    void AddAddonSettings(ZControl& panel);

    ZCheckBox* m_vst;
    ZCheckBox* m_vst3;
    ZManagerPage* m_offline;
};
