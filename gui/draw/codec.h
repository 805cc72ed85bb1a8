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

// A size that a file claims. Throws the reader's message for what can't be the size of a picture.
void SetClaimedSize(ZBitmap& bitmap, int64_t width, int64_t height, const char* message);
