#pragma once
#include "gui/draw/style_names.h"
#include "gui/draw/text/text_layout.h"

// Colours of a graph's area: one, or two that it blends between.
class ZGraphColors {
public:
    virtual ~ZGraphColors() = default;

    virtual bool IsUniform() const = 0;
    virtual ZColor GetFirstColor(double position) const = 0;
    virtual ZColor GetSecondColor(double position) const = 0;
    virtual void ScaleAlpha(double factor) = 0;
};

// The state of the control that is painted; the style adjusts colours by it.
enum ZDrawFlags : uint8_t {
    ZDraw_Enabled = 1,
    ZDraw_Focused = 2,
    ZDraw_Hot = 4,
    ZDraw_Pressed = 8,
};

// What a style gives to whoever paints: its fonts, colours, pictures and measures.
class ZDrawerStyle {
public:
    virtual ~ZDrawerStyle() = default;

    virtual const ZAlphaMask& GetStdIcon(ZStdIcon icon) = 0;
    virtual const ZBitmap& GetStdBitmap(ZStdBitmap bitmap) = 0;
    virtual ZFont& GetStdFont(ZStdFont font) = 0;
    // Both colours are adjusted for the control and its state.
    virtual ZColor GetStdColor(ZStdColor color) = 0;
    virtual ZColor AdjustColor(ZColor color) = 0;
    virtual int32_t GetStdMetric(ZStdMetric metric) = 0;
    virtual int32_t ScaleX(int32_t length) = 0;
    virtual int32_t ScaleY(int32_t length) = 0;
    virtual uint8_t GetDrawFlags() = 0;
    virtual void SetDrawFlags(uint8_t flags) = 0;
};

// A rectangle with a frame, filled or not; either colour may be transparent.
struct ZBoxStyle {
    // Style files refer to these shapes by name.
    enum class Shape : int32_t {
        Normal,
        Round,
        RoundExterior,
        LeftLine,
        RightLine,
        LeftAndRightLine,
        TopLine,
        BottomLine,
        TopAndBottomLine,
        Triangle,
        TriangleExterior,
    };

    ZRect box;
    ZBlendMode frameMode = ZBlendMode::AlphaBlend;
    ZBlendMode fillMode = ZBlendMode::AlphaBlend;
    int32_t frameWidth = 1;
    // The radius of round corners, or what is cut from them.
    int32_t cornerSize = 0;
    ZColor frameColor;
    ZColor fillColor;
    // When this differs from fillColor, the box is filled with a gradient.
    ZColor secondFillColor;
    ZGradient gradient = ZGradient::Vertical;
    Shape shape = Shape::Normal;
};
extern const ZKeywordTable ZBoxShapeNames;

// Where a picture lies in a larger area; in the middle without a flag. Filling goes before the sides.
enum ZFitFlags : uint8_t {
    ZFit_Left = 0x01,
    ZFit_Right = 0x02,
    ZFit_FillWidth = 0x04,
    ZFit_Top = 0x08,
    ZFit_Bottom = 0x10,
    ZFit_FillHeight = 0x20,
};

// The one drawing interface. Controls, captions and graphs paint through it, whatever the target.
//
// Coordinates are pixels of the target, y downwards; nothing is drawn outside the clip rectangle, and any coordinate is
// allowed. Drawing never throws: what fails is left out. A drawer without a target draws nothing and has the size 0.
class ZDrawer {
public:
    virtual ~ZDrawer() = default;

    virtual int32_t GetWidth() const = 0;
    virtual int32_t GetHeight() const = 0;
    virtual ZRect GetClipRect() const = 0;
    virtual void SetClipRect(const ZRect& rect) = 0;
    // Null unless the drawer was made to paint or measure a control.
    virtual ZDrawerStyle* GetStyle() { return nullptr; }

    // Repeats the part over the destination.
    virtual void PatBlt(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
        = 0;
    virtual void BitBlt(
        const ZRect& destination, const ZBitmap& source, ZPoint origin, uint8_t opacity, ZBlendMode mode)
        = 0;
    virtual void AlphaMask(
        const ZRect& destination, const ZAlphaMask& mask, ZPoint origin, ZColor color, ZBlendMode mode)
        = 0;
    virtual void StretchBlt(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
        = 0;
    // Rounded to whole pixels unless the drawer can do better.
    virtual void StretchBltF(
        const ZRectF& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode);
    // Scaled in one direction, repeated in the other.
    virtual void StretchBltH(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
        = 0;
    virtual void StretchBltV(
        const ZRect& destination, const ZBitmap& source, const ZRect& part, uint8_t opacity, ZBlendMode mode)
        = 0;
    virtual void RotatedBlt(const ZRect& destination, const ZBitmap& source, const ZRect& part, float angle,
        uint8_t opacity, ZBlendMode mode)
        = 0;
    // Only the sector between the two angles, clockwise from straight down.
    virtual void StretchBltArc(const ZRect& destination, const ZBitmap& source, const ZRect& part, double firstAngle,
        double lastAngle, uint8_t opacity, ZBlendMode mode)
        = 0;

    // With the text shadow, if there is one. The flags are those of ZTextFlags.
    void AlignedTextOut(
        const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZBlendMode mode);

    // A strip: the first point after EndLine only sets the start.
    virtual void LineTo(ZPoint point, const ZPen& pen) = 0;
    virtual void LineToF(ZPointF point, const ZPen& pen) = 0;
    virtual void EndLine() = 0;
    virtual void Line(ZPoint from, ZPoint to, const ZPen& pen) = 0;
    virtual void LineF(ZPointF from, ZPointF to, const ZPen& pen) = 0;
    virtual void PolyLine(const ZPointArray& points, const ZPen& pen, ZPoint origin = {}) = 0;
    virtual void PolyLineF(const ZPointFArray& points, const ZPen& pen, ZPoint origin = {}) = 0;

    // Corners may come in any order.
    virtual void Rectangle(const ZRect& rect, ZColor color, ZBlendMode mode) = 0;
    virtual void FillRectangle(const ZRect& rect, ZColor color, ZBlendMode mode) = 0;
    enum class Direction { LeftToRight = 1, TopToBottom = 2 };
    virtual void FillRectangleGradient(
        const ZRect& rect, ZColor first, ZColor second, Direction direction, ZBlendMode mode)
        = 0;
    virtual void RoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode) = 0;
    virtual void FillRoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode) = 0;
    virtual void Circle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode) = 0;
    virtual void FillCircle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode) = 0;

    virtual void FillTriangle(ZPoint a, ZPoint b, ZPoint c, ZColor color, ZBlendMode mode) = 0;
    virtual void FillPolygon(const ZPointArray& points, ZColor color, ZBlendMode mode, ZPoint origin = {}) = 0;
    virtual void FillPolygonF(const ZPointFArray& points, ZColor color, ZBlendMode mode, ZPoint origin = {}) = 0;
    // Graphs: x grows from point to point.
    virtual void PaintHorizontalPolyLine(const ZPointFArray& points, const ZPen& pen, ZPoint origin = {}) = 0;
    virtual void PaintHorizontalGraph(
        const ZPointFArray& points, int32_t baseline, const ZGraphColors& colors, ZBlendMode mode, ZPoint origin = {})
        = 0;
    virtual void PaintHorizontalIntervalGraph(
        const ZPointFArray& lower, const ZPointFArray& upper, ZColor color, ZBlendMode mode, ZPoint origin = {})
        = 0;

    // Stores the colour, without blending.
    virtual void SetPixel(ZPoint point, ZColor color) = 0;

    // --- Built from the operations above; these pass on what goes wrong ---

    // Throws for an unknown fill mode.
    void BlitByFillMode(const ZRect& destination, const ZBitmap& source, const ZRect& part, ZFillMode fillMode,
        uint8_t opacity, ZBlendMode mode);
    struct SliceModes {
        ZFillMode center = ZFillMode::Stretch;
        ZFillMode topAndBottom = ZFillMode::Stretch;
        ZFillMode leftAndRight = ZFillMode::Stretch;
    };
    // Keeps the corners as they are, but for the scale, and fills what is between them. Corners that don't fit become
    // smaller. Gives the scale they were drawn in.
    double BlitNineSlice(const ZRect& destination, const ZBitmap& source, const ZRect& part, ZSize corner,
        const SliceModes& fillModes, uint8_t opacity, ZBlendMode mode, double scale = 1);
    // Fit the part into the area in its own proportions, made smaller if need be and never larger, and give where it
    // was drawn. The part may stand for a picture of another size.
    ZRect BlitFitted(const ZRect& area, const ZBitmap& source, const ZRect& part, uint8_t fitFlags, uint8_t opacity,
        ZBlendMode mode, ZSize size = {-1, -1});
    ZRect BlitMaskFitted(const ZRect& area, const ZAlphaMask& mask, const ZRect& part, uint8_t fitFlags, ZColor color,
        ZBlendMode mode, ZSize size = {-1, -1});
    void FillGradient(const ZRect& rect, ZColor first, ZColor second, ZGradient gradient, ZBlendMode mode);
    void FillMirroredGradient(const ZRect& rect, ZColor edge, ZColor center, Direction direction, ZBlendMode mode);
    // Sides of the box's frame. The inset is what they leave free at both ends.
    void FillFrameLeftRight(const ZBoxStyle& style, int32_t inset, bool left = true, bool right = true);
    void FillFrameTopBottom(const ZBoxStyle& style, int32_t inset, bool top = true, bool bottom = true);
    void PaintBox(const ZBoxStyle& style);

    // 0 draws no shadow.
    uint8_t textShadowStrength = 0;

protected:
    virtual void TextOut(
        const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZBlendMode mode)
        = 0;

private:
    friend class ZDrawerProxy;
};

// Limits drawing to a rectangle until the end of the scope.
class ZClipScope {
public:
    ZClipScope(ZDrawer& drawer, const ZRect& rect, bool intersect = true)
        : m_drawer(drawer)
        , m_saved(drawer.GetClipRect())
    {
        Set(rect, intersect);
    }
    ~ZClipScope() { Restore(); }
    ZClipScope(const ZClipScope&) = delete;
    ZClipScope& operator=(const ZClipScope&) = delete;

    // Clips to another rectangle, within the clip from before the scope. An empty one changes nothing: see IsEmpty.
    void Set(const ZRect& rect, bool intersect = true);
    void Restore();
    bool IsEmpty() const { return m_isEmpty; }

private:
    ZDrawer& m_drawer;
    const ZRect m_saved;
    bool m_isEmpty = false;
    bool m_isChanged = false;
};
