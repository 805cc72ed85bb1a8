#pragma once
#include "apps/manager/window/page.h"

class ZContainer;
class ZNamedValue;
class ZPictureLoader;
class ZSwitcher;
class ZTilePicture;

// The tab "Plugins": a tile for each plug-in, the filters above them, and what selects and installs them.
class ZPluginTab : public ZManagerPage {
public:
    ZPluginTab(ZControl* parent, ZManager& manager, ZPictureLoader& pictures);

    void Refresh() override;

private:
    struct Tile {
        size_t row;
        ZContainer* plate;
        ZTilePicture* picture;
        ZStatic* state;
    };

    void AddFilterRow();
    void AddBundlesPanel(ZControl& panel);
    void AddVersions(ZControl& panel);
    void AddActionRow();

    void ShowCatalogue();
    void AddSomeTiles();
    void AddTile(ZLayout& grid, size_t row);
    void FillBundles();

    ZPictureLoader& m_pictures;
    ZControl* m_list;
    ZControl* m_filterBoxes;
    ZControl* m_bundleButtons;
    ZStatic* m_selectedCount;
    ZStatic* m_pluginVersion;
    ZSwitcher* m_versionSwitcher;
    // The switcher's link.
    ZNamedValue* m_versions;
    // By the model's categories.
    std::vector<ZStatic*> m_titles;
    std::vector<ZLayout*> m_grids;
    std::vector<Tile> m_tiles;
    // The first row that has no tile yet.
    size_t m_nextRow = 0;
};
