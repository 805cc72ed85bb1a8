/*
 * Wraps tiles into rows of equal cells, and loads, scales and paints the picture inside a tile.
 * AddHeightForWidth and Place count columns and row heights with the same helpers, so the tiles
 * take up just the height that was reported. A picture comes through its receiver after Load was
 * called, may raise the control's least height and so ask for a new layout, and is resized to
 * display pixels during painting.
 */
#include "apps/manager/window/tiles.h"
#include "foundation/text/number.h"
#include "gui/core/layout.h"
#include "gui/draw/drawer.h"
#include <algorithm>
#include <span>

namespace {

class ZTileLayout : public ZLayout {
public:
    // At least one column, since ForEachRow steps by this number and CountColumns clamps between 1
    // and it.
    ZTileLayout(ZControl& owner, int32_t columns)
        : ZLayout(owner)
        , m_columns(std::max(columns, 1))
    {
    }

    // One tile wide, and as low as all columns make it.
    ZSize AddMinimalSize(ZSize rest) const override
    {
        int32_t height = rest.height;
        // The full number of columns gives the fewest rows; AddHeightForWidth accounts for a
        // narrower grid. A row is never empty, as std::ranges::max requires.
        ForEachRow(m_columns, [&](Row row) {
            const auto heightOf = [](const ZControl* tile) { return tile->GetCellSize().height; };
            height += heightOf(std::ranges::max(row, {}, heightOf));
        });
        return {std::max(GetLeastTileWidth(), rest.width), height};
    }

    int32_t AddHeightForWidth(int32_t width, int32_t restHeight) const override
    {
        const int32_t columns = CountColumns(width);
        ForEachRow(columns, [&](Row row) { restHeight += GetHeight(row, width / columns); });
        return restHeight;
    }

    void Place(ZRect& area, int32_t) override
    {
        const int32_t columns = CountColumns(area.Width());
        // The division drops the remainder, which stays free at the right: 1000 pixels with tiles
        // of at least 300 and 4 columns allowed make 3 columns of 333.
        const int32_t width = area.Width() / columns;
        ForEachRow(columns, [&](Row row) {
            const int32_t height = GetHeight(row, width);
            for (int32_t column = 0; ZControl * tile : row)
                tile->PlaceInCell(ZRect::OfSize(width, height) + ZPoint{area.left + column++ * width, area.top});
            area.top += height;
        });
    }

    ZResizability GetResizability() const override { return {true, false}; }

private:
    using Row = std::span<ZControl* const>;

    // The last row has what is left: 7 tiles in 3 columns come as 3, 3 and 1. A row points into
    // the local vector, so the visitor must not keep it.
    template <class Visit> void ForEachRow(size_t columns, Visit visit) const
    {
        std::vector<ZControl*> tiles;
        for (const Member& member : m_members)
            if (member.control->IsVisible())
                tiles.push_back(member.control);
        for (size_t first = 0; first < tiles.size(); first += columns)
            visit(Row(tiles).subspan(first, std::min(columns, tiles.size() - first)));
    }

    static int32_t GetHeight(Row row, int32_t tileWidth)
    {
        int32_t height = 0;
        for (ZControl* tile : row)
            height = std::max(height, tile->GetCellHeightForWidth(tileWidth));
        return height;
    }

    int32_t GetLeastTileWidth() const
    {
        // Starts at 1, so that CountColumns can divide even when no tile is visible.
        int32_t width = 1;
        for (const Member& member : m_members)
            if (member.control->IsVisible())
                width = std::max(width, member.control->GetCellSize().width);
        return width;
    }

    int32_t CountColumns(int32_t width) const { return std::clamp(width / GetLeastTileWidth(), 1, m_columns); }

    const int32_t m_columns;
};

}

ZTileGrid::ZTileGrid(ZControl* parent, int32_t columns)
    : ZControl(parent, "Tiles", ZControlType::Empty)
{
    tabStop = false;
    noStateRepaint = plastic = helpGroup = useParentHelp = true;
    // GetTiles returns the last layout, so no other may be added after this one.
    AddLayout<ZTileLayout>(columns);
}

ZTilePicture::ZTilePicture(ZControl* parent, ZSize room, ZPictureLoader& loader, ZString path, ZString folder)
    : ZControl(parent, "Picture", ZControlType::NoBackground)
    , m_maxWidth(room.width)
    , m_receiver(std::make_shared<ZPictureLoader::Receiver>(std::bind_front(&ZTilePicture::SetPicture, this)))
{
    tabStop = false;
    noStateRepaint = mouseTransparent = true;
    minimalClientSize = {room.width * 9 / 10, room.height};
    layoutBorder = {4, 4};
    if (!path.IsEmpty())
        loader.Load({std::move(path), std::move(folder)}, m_receiver);
}

void ZTilePicture::SetFaded(bool isFaded)
{
    if (std::exchange(m_isFaded, isFaded) != isFaded)
        Invalidate();
}

void ZTilePicture::SetPicture(ZBitmap picture)
{
    constexpr double MaxHeight = 216;
    // Never above 1, so small pictures aren't enlarged. With a room 240 wide, a picture of 960 x
    // 720 gets min(1, 0.25, 0.3) and becomes 240 x 180.
    const double factor = std::min({1.0, double(m_maxWidth) / picture.GetWidth(), MaxHeight / picture.GetHeight()});
    m_width = RoundToInt(picture.GetWidth() * factor);
    if (const int32_t height = RoundToInt(picture.GetHeight() * factor); height > minimalClientSize.height) {
        minimalClientSize.height = height;
        InvalidateMinimalSize();
    }
    m_picture = std::move(picture);
    Invalidate();
}

void ZTilePicture::PaintContent(ZDrawer& drawer)
{
    if (m_picture.IsEmpty())
        return;
    const int32_t width = std::min(ScaleLength(m_width), GetWidth());
    const int32_t height = RoundToInt(double(width) * m_picture.GetHeight() / m_picture.GetWidth());
    // A very flat picture can round to no height: 1000 x 1 at a width of 200 gives 0.
    if (width < 1 || height < 1)
        return;
    // Resized from the full picture, not from the last copy, so that repeated zooming doesn't blur
    // it. Further paints at the same size reuse the copy.
    if (m_scaled.GetWidth() != width || m_scaled.GetHeight() != height) {
        m_scaled = m_picture;
        ResizeSmoothly(m_scaled, width, height);
    }
    const ZPoint corner{(GetWidth() - width) / 2, (GetHeight() - height) / 2};
    const uint8_t opacity = m_isFaded || !IsEnabledUpToRoot() ? 100 : 255;
    drawer.BitBlt(ZRect::OfSize(width, height) + corner, m_scaled, {}, opacity, ZBlendMode::AlphaBlend);
}
