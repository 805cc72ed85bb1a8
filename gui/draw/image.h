#pragma once
#include "gui/draw/geometry.h"
#include "gui/draw/pixels.h"

class ZFont;
class ZResourceLibrary;
class ZStream;
class ZTextLayout;

// What a drawer has made of an image and keeps with it: its texture. It is destroyed with the image, on any thread.
class ZImageAttachment {
public:
    virtual ~ZImageAttachment() = default;
};

// What colour and mask images have in common: their size, and the part of them that drawing may touch.
// An image belongs to one thread at a time.
class ZImage {
public:
    // No image has more pixels; a file that claims more is damaged.
    static constexpr int64_t MaxPixels = int64_t(1) << 28;

    ZImage() = default;
    ZImage(const ZImage& source)
        : scalable(source.scalable)
        , scaleDivisor(source.scaleDivisor)
        , m_width(source.m_width)
        , m_height(source.m_height)
        , m_clip(source.m_clip)
        , m_revision(source.m_revision)
    {
    }
    ZImage(ZImage&& source) noexcept
        : ZImage(source)
    {
        source.ChangeSize(0, 0);
    }
    // Assigning counts as a change of this image and raises its revision.
    ZImage& operator=(ZImage source) noexcept;

    int32_t GetWidth() const { return m_width; }
    int32_t GetHeight() const { return m_height; }
    bool IsEmpty() const { return m_width == 0; }
    const ZRect& GetClipRect() const { return m_clip; }
    // The clip is cut to the image.
    void SetClipRect(const ZRect& clip) { m_clip = clip.Intersected(ZRect::OfSize(m_width, m_height)); }
    void ResetClipRect() { m_clip = ZRect::OfSize(m_width, m_height); }

    // Cuts the rectangle to the clip. True when something is left.
    bool Clip(ZRect& rect) const
    {
        rect = rect.Intersected(m_clip);
        return !rect.IsEmpty();
    }
    // Cuts the place of a copy to the clip and to the source, and moves the source's corner with it. True when
    // something is left.
    bool ClipBlit(ZRect& destination, const ZImage& source, ZPoint& sourceOrigin) const;

    // Changes with every change of the content through the image's own operations, so that a derived copy knows when it
    // is stale. Whoever writes pixels himself calls Touch.
    uint32_t GetRevision() const { return m_revision; }
    void Touch() { ++m_revision; }

    // Copies don't share the attachment; it stays when the content changes.
    std::unique_ptr<ZImageAttachment>& GetAttachment() const { return m_attachment; }

    // Drawn larger on displays with a larger scale; images made for a scale of 2 have the divisor 2.
    bool scalable = true;
    int8_t scaleDivisor = 1;

protected:
    // A width or height below 1 makes the image empty. Too many pixels do so too, and throw.
    void ChangeSize(int64_t width, int64_t height);
    // New pixels, all zero unless they are made otherwise. Without the memory for them the image is empty and a
    // ZException is thrown.
    template <class Pixel>
    void Allocate(
        ZPixels<Pixel>& pixels, int64_t width, int64_t height,
        ZPixels<Pixel> (*make)(size_t count) = [](size_t count) { return ZPixels<Pixel>(count); });

private:
    int32_t m_width = 0;
    int32_t m_height = 0;
    ZRect m_clip;
    uint32_t m_revision = 0;
    mutable std::unique_ptr<ZImageAttachment> m_attachment;
};

enum class ZSampling { Nearest, Bilinear, Bicubic };

struct ZColorizeSettings {
    bool enabled = false;
    ZColor color;
    double brightness = 0;
    double contrast = 1;
    double saturation = 0;
    double hue = 0;
    bool byValue = false;
    bool useColorizeMode = false;
    ZColorizeMode colorizeMode = ZColorizeMode::FullBrightness;
};

// A picture in true colour: 32-bit pixels, row after row from the top, without gaps.
//
// It may also be a palette picture: 256 colours, and for each pixel a byte that chooses one. That takes a quarter of
// the memory. Fill and the colour operations then change the colours, and turned, halved or saved it keeps its palette.
// Whatever else writes to it makes it true colour first; whatever else reads or draws it converts a copy each time, so
// convert what is drawn often. Only true colour has GetPixels, GetRow and the GetPixel functions.
class ZBitmap : public ZImage {
public:
    ZBitmap() = default;
    // Opaque white.
    ZBitmap(int32_t width, int32_t height) { SetSize(width, height); }
    ZBitmap(const ZBitmap&) = default;
    ZBitmap(ZBitmap&&) noexcept = default;
    ZBitmap& operator=(ZBitmap source) noexcept;

    // Fills the picture with the colour, unless it has that size already.
    void SetSize(int32_t width, int32_t height, ZColor color = ZColor::Rgb(255, 255, 255));
    // Always makes the picture transparent. Only the pixels that are written later take memory.
    void SetSizeTransparent(int64_t width, int64_t height);
    // As SetSizeTransparent, for a size read from a file. Throws the reader's message for an impossible size.
    void SetClaimedSize(int64_t width, int64_t height, const char* message, bool isPalettised = false);
    void Free() { SetSize(0, 0); }

    // A palette picture whose colours are white, unless it is one of that size already.
    void SetSizePalettised(int64_t width, int64_t height);
    bool IsPalettised() const { return m_indexes.size() > 0; }
    void ConvertToTrueColor()
    {
        if (IsPalettised())
            ExpandPalette();
    }
    ZBitmap InTrueColor() const;
    // Both only of a palette picture.
    ZColor* GetPalette() { return m_pixels.data(); }
    const ZColor* GetPalette() const { return m_pixels.data(); }
    uint8_t* GetIndexRow(int32_t y) { return m_indexes.data() + size_t(y) * GetWidth(); }
    const uint8_t* GetIndexRow(int32_t y) const { return m_indexes.data() + size_t(y) * GetWidth(); }

    ZColor* GetPixels() { return m_pixels.data(); }
    const ZColor* GetPixels() const { return m_pixels.data(); }
    ZColor* GetRow(int32_t y) { return m_pixels.data() + size_t(y) * GetWidth(); }
    const ZColor* GetRow(int32_t y) const { return m_pixels.data() + size_t(y) * GetWidth(); }
    ZColor GetPixel(int32_t x, int32_t y) const { return GetRow(y)[x]; }

    // Fills the whole picture; the other operations stay inside the clip.
    void Fill(ZColor color);
    void FillRect(ZRect rect, ZColor color);
    // Without blending; source and target may be one picture.
    void CopyRect(ZRect destination, const ZBitmap& source, ZPoint sourceOrigin);

    // Colour operations over all pixels; alpha stays.
    void SetAlpha(uint8_t alpha);
    void Invert();
    // Turns the brightness around and keeps the hue.
    void InvertValue();
    // 1 and 0 change nothing.
    void AdjustContrastBrightness(double contrast, double brightness);
    // Parts of a full turn or range that are added; 0 changes nothing.
    void AdjustHsv(double hue, double saturation, double value);
    void AdjustSaturation(int32_t add, float scale);
    void Colorize(const ZColorizeSettings& settings);

    void FlipVertical();
    void RotateClockwise();
    // Gives transparent pixels the colour of their visible neighbours, so that scaling pulls in no foreign colour.
    // Leaves a palette picture as it is.
    void BleedIntoTransparent();
    // Overlay of one column between two rows, in any order.
    void BlendVerticalLine(int32_t x, int32_t y0, int32_t y1, ZColor color);

    // For a format that is known; LoadImageFile finds it out. Each reads from the stream's position, and only the first
    // picture of several. What is left after an exception is of no use. With expand the picture has true colour,
    // whatever the file held; without it, a file with a palette gives a palette picture, and so does a grey PNG file.
    void LoadPng(ZStream& stream, bool expand = true);
    void LoadJpeg(ZStream& stream);
    void LoadGif(ZStream& stream, bool expand = true);
    void LoadTga(ZStream& stream, bool expand = true);
    // The stream must be able to seek.
    void LoadTiff(ZStream& stream, bool expand = true);
    void LoadPngFile(const ZString& path, bool expand = true);
    void LoadTgaFile(const ZString& path, bool expand = true);
    void LoadTiffFile(const ZString& path, bool expand = true);
    void LoadTgaResource(const ZResourceLibrary& library, const ZString& id, bool expand = true);
    // An empty picture throws.
    void SavePng(ZStream& stream) const;
    // The old file stays whole until the new one is complete.
    void SavePngFile(const ZString& path) const;

    // Film strips, many pictures of some rows each from top to bottom, are stored as differences. This one undoes them
    // for pixels that were stored as the difference to the picture above.
    void DecodeBlockDeltas(int32_t rows);
    // Reads the alpha of all pixels, stored as the difference to the first picture. 0 rows: stored as it is.
    void ReadDeltaAlphaPlane(int32_t rows, ZStream& stream);

    // Between pixels: pixel (i, j) lies at (i, j), and a position outside counts as the nearest inside.
    ZColor GetPixelBilinear(float x, float y) const;
    ZColor GetPixelBicubic(float x, float y) const;
    // Exactly half the size uses HalveFrom; enlarging is always smooth. The source may be this picture.
    void ResampleFrom(const ZBitmap& source, int32_t width, int32_t height, ZSampling quality);
    void Resize(int32_t width, int32_t height, ZSampling quality);
    // Each pixel from the four that it stands for; what is transparent has no say in the colour.
    void HalveFrom(const ZBitmap& source);
    // The part of the source, scaled onto the rectangle; alpha is multiplied by the opacity, nothing is blended.
    void StretchFrom(ZRect destination, const ZBitmap& source, const ZRectF& part, uint8_t opacity, ZSampling quality);
    void RotatedCopyFrom(ZRect destination, const ZBitmap& source, const ZRectF& part, float angle, uint8_t opacity);

    // The end of the software drawer's current line strip.
    ZPoint linePosition;
    ZPointF linePositionF;

private:
    // Leaves the other picture empty.
    void TakePixels(ZBitmap& other);
    void ExpandPalette();

    // Of a palette picture, its 256 colours.
    ZPixels<ZColor> m_pixels;
    ZPixels<uint8_t> m_indexes;
};

// Unlike ZBitmap::Resize, skips no pixels of a much larger picture.
void ResizeSmoothly(ZBitmap& picture, int32_t width, int32_t height);

// How much of each pixel is covered, 0 to 255: glyphs, icons, shapes.
class ZAlphaMask : public ZImage {
public:
    ZAlphaMask() = default;
    // Every pixel has the coverage 0.
    ZAlphaMask(int32_t width, int32_t height) { SetSize(width, height); }
    ZAlphaMask(const ZAlphaMask& source)
        : ZImage(source)
        , m_coverage(source.m_coverage)
    {
    }
    ZAlphaMask(ZAlphaMask&&) noexcept = default;
    ZAlphaMask& operator=(ZAlphaMask source) noexcept;

    void SetSize(int32_t width, int32_t height);
    void Free() { SetSize(0, 0); }
    void Fill(uint8_t coverage);
    // With smoothed rims, inside the clip; the shape's pixels replace those that were there.
    void FillCircle(ZPoint center, int32_t radius, uint8_t level = 255);
    void FillRoundRectangle(const ZRect& rect, int32_t radius, uint8_t level = 255);

    uint8_t* GetRow(int32_t y) { return m_coverage.data() + size_t(y) * GetWidth(); }
    const uint8_t* GetRow(int32_t y) const { return m_coverage.data() + size_t(y) * GetWidth(); }

    // Adds another mask, weakened to the level; what is covered twice ends at 255.
    void AddMask(
        ZRect destination, const ZAlphaMask& source, ZPoint sourceOrigin, uint8_t level = 255, bool invert = false);
    // Adds the glyphs in the same way. The flags are those of ZTextFlags.
    void DrawText(const ZRect& rect, const ZString& text, const ZFont& font, uint8_t flags, uint8_t level = 255);
    void DrawLayout(ZTextLayout& layout, uint8_t level = 255);
    void RotateClockwiseInto(ZAlphaMask& target) const { RotateInto(target, true); }
    void RotateCounterClockwiseInto(ZAlphaMask& target) const { RotateInto(target, false); }

    // These work as ZBitmap's do, but the quality is at most bilinear.
    void ResampleFrom(const ZAlphaMask& source, int32_t width, int32_t height, ZSampling quality);
    void Resize(int32_t width, int32_t height, ZSampling quality);
    void StretchFrom(ZRect destination, const ZAlphaMask& source, const ZRectF& part, uint8_t level, ZSampling quality);

    // The mask as a picture in one colour; the last one is kept until mask or colour change.
    const ZBitmap& GetColoredBitmap(ZColor color) const;

    void LoadFromStream(ZStream& stream);
    // Data that is said to be compressed but isn't is read as it is.
    void LoadFromMemory(std::string_view data, bool compressed);

private:
    struct Colored {
        ZBitmap bitmap;
        ZColor color;
        uint32_t revision;
    };

    void RotateInto(ZAlphaMask& target, bool clockwise) const;

    ZPixels<uint8_t> m_coverage;
    mutable std::unique_ptr<Colored> m_colored;
};

// PNG, JPEG, TIFF, GIF and ZIMG, known by their content whatever the file is called; the rest is tried as TGA, which
// has no mark of its own. Throws on whatever can't be read; the bitmap is then empty.
void LoadImageFile(ZBitmap& bitmap, const ZString& path);
// The stream must be able to seek. Throws the reader's own message.
void LoadImage(ZBitmap& bitmap, ZStream& stream);
// The framework's own format: packed pixels, or JPEG with or without packed alpha.
void LoadZimgImage(ZBitmap& bitmap, ZStream& stream);
