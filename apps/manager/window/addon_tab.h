#pragma once
#include "apps/manager/window/page.h"
#include "apps/manager/window/tile_list.h"

class ZPictureLoader;

// The tab of the addons: a tile for each, with its own button, and the commands for all of them.
class ZAddonTab : public ZManagerPage {
public:
    ZAddonTab(ZControl* parent, ZManager& manager, ZPictureLoader& pictures);

    void Refresh() override;

protected:
    void OnPlacementChanged() override;

private:
    void AddFilterRow();
    void ShowCatalogue();
    void AddTiles();
    ZTileList::Update FillTile(ZContainer& plate, size_t index);
    void ChooseFiles();
    void ChooseUninstall();

    ZPictureLoader& m_pictures;
    bool m_lacksTiles = false;
    ZTileList* m_list;
    ZFilterRow* m_filterRow;
};
