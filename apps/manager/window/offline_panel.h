#pragma once
#include "apps/manager/window/page.h"

// "Offline installation settings": prepares the data for a machine without a connection, and loads it there.
class ZOfflinePanel : public ZManagerPage {
public:
    ZOfflinePanel(ZControl* parent, ZManager& manager);

    void Refresh() override;

private:
    void StartOrStop();
    void Load();
    void ChooseAddons();

    ZButton* m_prepare;
    // The names of the addons that go into the data.
    ZStringArray m_addons;
};
