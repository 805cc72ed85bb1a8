#pragma once
#include "apps/manager/window/page.h"

class ZPictureLoader;

// The tab of the addons: a tile for each, with its own button, and the commands for all of them.
class ZAddonTab : public ZManagerPage {
public:
    ZAddonTab(ZControl* parent, ZManager& manager, ZPictureLoader& pictures);

    void Refresh() override;

private:
    struct Tile {
        ZControl* plate;
        ZStatic* status;
        ZButton* button;
    };

    void AddCommandRow();
    void ShowCatalogue();
    void AddTile(ZLayout& grid, size_t index);
    void ChooseFiles();
    void ChooseUninstall();

    ZPictureLoader& m_pictures;
    ZControl* m_list;
    ZControl* m_filterBoxes;
    // By the model's addons.
    std::vector<Tile> m_tiles;
};
