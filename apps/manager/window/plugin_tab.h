#pragma once
#include "apps/manager/window/page.h"
#include "apps/manager/window/tile_list.h"

class ZNamedValue;
class ZPictureLoader;
class ZSwitcher;

// The tab "Plugins": a tile for each plug-in, the filters above them, and what selects and installs them.
class ZPluginTab : public ZManagerPage {
public:
    ZPluginTab(ZControl* parent, ZManager& manager, ZPictureLoader& pictures);

    void Refresh() override;

private:
    struct Tile {
        size_t row;
        ZContainer* plate;
    };

    void AddFilterRow();
    void AddBundlesPanel(ZControl& panel);
    void AddVersions(ZControl& panel);
    void AddActionRow();

    void ShowCatalogue();
    void AddTile(ZLayout& grid, size_t row);
    ZTileList::Update FillTile(ZContainer& plate, size_t row);
    void FillBundles();

    ZPictureLoader& m_pictures;
    ZTileList* m_list;
    ZFilterRow* m_filterRow;
    ZControl* m_bundleButtons;
    ZStatic* m_selectedCount;
    ZStatic* m_pluginVersion;
    ZSwitcher* m_versionSwitcher;
    // The switcher's link.
    ZNamedValue* m_versions;
    // By the model's categories.
    std::vector<ZStatic*> m_titles;
    std::vector<Tile> m_tiles;
};
