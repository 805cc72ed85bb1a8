#pragma once
#include "data/stream.h"
#include "gui/draw/image.h"

// The readers behind LoadImage. Each starts at the stream's position and fills an empty bitmap or throws.
void LoadPng(ZBitmap& bitmap, ZStream& stream);
void LoadJpeg(ZBitmap& bitmap, ZStream& stream);
void LoadTga(ZBitmap& bitmap, ZStream& stream);
void LoadTiff(ZBitmap& bitmap, ZStream& stream);
void LoadGif(ZBitmap& bitmap, ZStream& stream);
void LoadZimg(ZBitmap& bitmap, ZStream& stream);

// The pixels of a picture that is being read. A file may claim any size: memory is used only for rows that arrive.
class ZPictureRows {
public:
    // Throws the reader's message for what can't be the size of a picture.
    ZPictureRows(int64_t width, int64_t height, const char* message);

    int32_t GetWidth() const { return m_width; }
    int32_t GetHeight() const { return m_height; }
    // Rows may come in any order, best from the top. What was not written is transparent. Valid until a further row is
    // asked for.
    ZColor* GetRow(int32_t y);
    void MoveTo(ZBitmap& bitmap);

private:
    int32_t m_width;
    int32_t m_height;
    std::vector<ZColor> m_pixels;
    std::vector<ZColor> m_blankRow;
};
