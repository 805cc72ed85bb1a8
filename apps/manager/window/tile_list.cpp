#include "apps/manager/window/tile_list.h"
#include "apps/manager/window/page.h"
#include "apps/manager/window/tiles.h"
#include "gui/controls/container.h"
#include "gui/core/styles.h"

// Beyond so many tiles with content, those out of view lose it, and with it their pictures.
static constexpr size_t MaxFilled = 128;

class ZTileList::Tile : public ZContainer {
public:
    Tile(ZControl* parent, ZString name, ZTileList& list, Fill fill)
        : ZContainer(parent, std::move(name))
        , m_list(list)
        , m_fill(std::move(fill))
    {
        minimalClientSize = list.m_leastTile;
        // Whatever the catalogue puts into it, the tile doesn't widen the page.
        maximalSize = {minimalClientSize.width * 3 / 2, minimalClientSize.height * 4};
    }

    bool IsFilled() const { return bool(m_update); }
    void Refresh() override { m_update(); }

    void MakeContent()
    {
        m_update = m_fill(*this);
        m_update();
    }

    void DeleteContent()
    {
        // The rows below stay where they are.
        minimalClientSize.height = int32_t(GetMinimalSize().height / GetStyle().GetScale());
        m_update = nullptr;
        DeleteChildren();
    }

protected:
    void OnPlacementChanged() override
    {
        const bool wasFilled = IsFilled();
        m_list.FillIfNearView(*this);
        if (!IsFilled())
            return;
        ZContainer::OnPlacementChanged();
        // The running layout has given the plate its size already.
        if (!wasFilled && (GetMinimalSize().width > GetWidth() || GetHeightForWidth(GetWidth()) > GetHeight()))
            platform::main_thread::post([self = ZControlPtr<>(this)] {
                if (self)
                    self->InvalidateMinimalSize();
            });
    }

private:
    ZTileList& m_list;
    const Fill m_fill;
    Update m_update;
};

ZTileList::ZTileList(ZControl* parent, ZString name, ZSize leastTile)
    : ZScrollerContainer(parent, std::move(name), Vertically, ZControlType::Display)
    , m_leastTile(leastTile)
{
    scrollsWithPlainWheel = true;
    minimalClientSize.height = 120;
    // Scrolling moves the tiles without a layout.
    GetScrollBar(ZAxis::Vertical).OnChange.AddHandler(this, [this] {
        for (Tile* tile : m_tiles)
            FillIfNearView(*tile);
        EmptyOldTiles();
    });
}

void ZTileList::Clear()
{
    m_tiles.clear();
    m_filled.clear();
    GetContent().DeleteChildren();
}

ZLayout& ZTileList::AddGrid(int32_t columns)
{
    return AddRow(GetContent()).Add<ZTileGrid>(columns).GetTiles();
}

ZContainer& ZTileList::AddTile(ZLayout& grid, ZString name, Fill fill)
{
    return *m_tiles.emplace_back(&grid.Add<Tile>(std::move(name), *this, std::move(fill)));
}

void ZTileList::Refresh()
{
    EmptyOldTiles();
    for (Tile* tile : m_filled)
        tile->Refresh();
}

void ZTileList::EmptyOldTiles()
{
    for (size_t count = m_filled.size(); count > 0 && m_filled.size() > MaxFilled; --count) {
        Tile* oldest = m_filled.front();
        m_filled.pop_front();
        if (IsNearView(*oldest) || oldest->Contains(GetFocusedControl()))
            m_filled.push_back(oldest);
        else
            oldest->DeleteContent();
    }
}

// Also the rows next to the view, so that the Tab key finds their buttons.
bool ZTileList::IsNearView(const Tile& tile) const
{
    const int32_t top = tile.GetWindowPosition().y - GetWindowPosition().y;
    const int32_t margin = ScaleLength(m_leastTile.height) / 2;
    return tile.IsVisible() && top < GetHeight() + margin && top + tile.GetHeight() > -margin;
}

void ZTileList::FillIfNearView(Tile& tile)
{
    if (tile.IsFilled() || !IsNearView(tile))
        return;
    m_filled.push_back(&tile);
    tile.MakeContent();
}
