#pragma once
#include "gui/controls/scroller_container.h"
#include <deque>

class ZContainer;

// A scroller with grids of tiles. Every tile has its plate, but only those near the view have their content: a thousand
// tiles cost little more than a screenful.
class ZTileList : public ZScrollerContainer {
public:
    // Shows the model in a tile's content. Runs no handler.
    using Update = std::function<void()>;
    // Adds the content to an empty plate. The list deletes it again when the tile has long been out of view.
    using Fill = std::function<Update(ZContainer& plate)>;

    // A tile's least size, in design pixels. The list jumps least when most tiles need no more.
    ZTileList(ZControl* parent, ZString name, ZSize leastTile);

    // Deletes all that the content panel holds.
    void Clear();
    // Below what the content panel holds so far.
    ZLayout& AddGrid(int32_t columns);
    ZContainer& AddTile(ZLayout& grid, ZString name, Fill fill);

    // Updates the tiles that have content.
    void Refresh() override;

private:
    class Tile;

    bool IsNearView(const Tile& tile) const;
    void FillIfNearView(Tile& tile);
    void EmptyOldTiles();

    const ZSize m_leastTile;
    std::vector<Tile*> m_tiles;
    // The oldest first.
    std::deque<Tile*> m_filled;
};
