#pragma once
#include "gui/draw/image.h"
#include "gui/draw/mix_rows.h"

// How one axis of a stretched copy maps the target onto the source: its ends onto the source's ends.
struct ZStretchAxis {
    // The part of the target that is left after clipping.
    int32_t first = 0;
    int32_t last = -1;
    // The source position of the first target pixel, and the step from one target pixel to the next.
    float start = 0;
    float step = 0;

    // Cuts the target to its clip and to the part that the source covers. The source's ends are positions of pixels.
    // False when nothing is left.
    bool Set(int32_t targetFirst, int32_t targetLast, float sourceFirst, float sourceLast, int32_t clipFirst,
        int32_t clipLast, int32_t sourceSize);
    float At(int32_t position) const { return float(position - first) * step + start; }
};

// Rows of samples of a picture, for everything that stretches. The picture must not change meanwhile.
class ZStretchedRows {
public:
    // A source one pixel wide or high is sampled without mixing, whatever the quality.
    ZStretchedRows(const ZBitmap& source, const ZStretchAxis& columns, ZSampling quality);

    int32_t GetWidth() const { return m_columns.last - m_columns.first + 1; }
    // The samples at a height in the source, GetWidth() of them. Quickest from top to bottom.
    void Sample(float y, ZColor* row);

private:
    struct Row {
        int32_t y = -1;
        std::vector<ZColor> pixels;
    };

    // Stretches a source row into a cached row other than the given one.
    const ZColor* Stretch(int32_t y, const ZColor* other);

    const ZBitmap& m_source;
    const ZStretchAxis m_columns;
    const ZSampling m_quality;
    // Source and target are equally wide, so rows need no stretching.
    const bool m_isSameWidth;
    // For each column the source pixel, or the left one of two.
    std::vector<int32_t> m_positions;
    std::vector<ZMixRows::Shares> m_shares;
    // Source rows that are stretched already; the next rows mostly need them again.
    Row m_stretched[2];
};

// Rows of samples of a part of a picture that is stretched onto a rectangle and turned about its centre, clockwise for
// negative angles. Each pixel of the rectangle shows what lies there then; beyond the part's edges there is nothing.
class ZRotatedRows {
public:
    // The source must outlive this object.
    ZRotatedRows(const ZRect& destination, const ZBitmap& source, const ZRectF& part, float angle);

    // Samples the row from the first to the last column. Narrows them to what the picture covers, and gives the number.
    int32_t Sample(int32_t y, int32_t& first, int32_t last, ZColor* row) const;

private:
    const ZBitmap& m_source;
    const float m_left, m_top, m_right, m_bottom;
    const float m_sine, m_cosine;
    const int32_t m_firstColumn, m_firstRow;
    const float m_stepX, m_stepY;
};
