#pragma once
#include "apps/manager/window/picture_loader.h"
#include "gui/core/control.h"
#include "gui/draw/image.h"

// Rows of equally wide tiles: as many as fit side by side, up to the number of columns. Hidden tiles leave no gap.
class ZTileGrid : public ZControl {
public:
    ZTileGrid(ZControl* parent, int32_t columns);

    // For adding the tiles.
    ZLayout& GetTiles() const { return *GetLastLayout(); }

protected:
    // The layout does the wrapping.
    int32_t ComputePlasticSize(ZAxis, int32_t) override { return 0; }
};

// The picture of a tile. Loading begins at once, beside the layout and the first paint; until it ends the room stays
// free.
class ZTilePicture : public ZControl {
public:
    // The room is in design pixels. A picture is shown at most that wide, in a narrow tile a little smaller, and may
    // make the room higher.
    ZTilePicture(ZControl* parent, ZSize room, ZPictureLoader& loader, ZString path, ZString folder);

    void SetFaded(bool isFaded);

protected:
    void PaintContent(ZDrawer& drawer) override;

private:
    void SetPicture(ZBitmap picture);

    const int32_t m_maxWidth;
    const std::shared_ptr<ZPictureLoader::Receiver> m_receiver;
    ZBitmap m_picture;
    // In design pixels.
    int32_t m_width = 0;
    // The picture in the pixels of the display.
    ZBitmap m_scaled;
    bool m_isFaded = false;
};
