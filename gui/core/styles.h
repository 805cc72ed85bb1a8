#pragma once
#include "gui/core/caption.h"
#include "gui/core/input.h"

class ZCaptionButton;

enum class ZCheckState : uint8_t { Off, On, Grayed };

// What the style must know to paint a control, from ZControl::GetStyleState. A control fills in what it has.
struct ZStyleState {
    // Trackers, knobs and progress bars: positions from 0 to 1. An interval has a second value; the accent runs from
    // the reference to the value.
    double value = 0;
    std::optional<double> secondValue;
    double reference = 0;
    ZCaption valueText;
    // Names the value of a knob.
    ZCaption label;

    // Check boxes. An image replaces the style's box.
    ZCheckState checkState = ZCheckState::Off;
    ZCaption stateImage;

    // Buttons. A window's default button and its most important one are painted in the accent colour.
    bool isPrimary = false;
    bool isSwitchedOn = false;
    bool isIconOnly = false;

    // Scroll bars, in the control's coordinates.
    ZRect thumb;
};

// What a control has the style paint inside its content, by ZStyles::PaintPart.
enum class ZStylePart {
    Tab,
    MenuBarItem,
    // The background of a row in a list, tree or menu.
    Row,
    CheckBox,
    // A tree's; selected means open.
    Expander,
    // A tree's connector or a menu's separator: fills the rectangle.
    Line,
    SplitterBar,
    TilePlate,
    // The highlight and focus ring of a button of the type NoBackground.
    ButtonHighlight,
    // An opaque backing for a text that lies over a picture.
    Readout,
};

struct ZPartState {
    // ZDrawFlags of the part, not of its control.
    uint8_t flags = ZDraw_Enabled;
    bool isSelected = false;
    ZCheckState checkState = ZCheckState::Off;
    // Tints a tab. For a button's highlight it is painted as it is, in place of the style's wash.
    std::optional<ZColor> color;
    // A tile's tint changes to this one towards the bottom.
    std::optional<ZColor> secondColor;
};

// What the style puts around a control's content, in pixels.
struct ZControlFrame {
    // Across the top; the insets lie below it.
    int32_t captionBarHeight = 0;
    ZInsets insets;
    // The least that a layout keeps free on each side of the control.
    ZSize border;
    // The whole control's least size.
    ZSize leastSize;
    // Clicks count only inside the insets; otherwise everywhere below the caption bar.
    bool isContentInsideInsets = false;
};

struct ZControlRectangles {
    // Where clicks count.
    ZRect content;
    // Where children and the control's own content lie.
    ZRect client;
};

// How controls look and what room that takes. gui/style has the real one, gui/core/testing a plain one. Where a control
// is a pointer it may be null. The flags are ZDrawFlags.
class ZStyles {
public:
    virtual ~ZStyles() = default;

    // For reports.
    struct Description {
        ZString name, text;
    };
    virtual Description GetDescription() const { return {}; }
    // Another style of the same class, with the same settings and scale. The base throws.
    virtual std::shared_ptr<ZStyles> Clone() const;

    // --- Settings. After a change, ZWindows::UpdateStyle shows it. ---

    // What the tree lacks takes its default.
    virtual void ApplySettings(const ZXmlItem&) { }
    virtual void WriteSettings(ZXmlItem&) const { }

    // The display's scale times the user's.
    double GetScale() const { return m_displayScale * m_userScale; }
    double GetUserScale() const { return m_userScale; }
    // Both call Rebuild when the scale changes.
    void SetDisplayScale(double scale);
    void SetUserScale(double scale);
    // From design pixels to pixels.
    int32_t ScaleLength(int32_t length) const;
    // Renews fonts, icons and metrics. Nobody keeps a font or a picture of the style across it.
    virtual void Rebuild() { }

    // --- Fonts, colours, pictures, numbers ---

    virtual ZFont& GetFont(ZStdFont font, const ZControl* control, uint8_t flags) = 0;
    // Adjusted as by AdjustColor.
    virtual ZColor GetColor(ZStdColor color, const ZControl* control, uint8_t flags) = 0;
    virtual ZColor AdjustColor(ZColor color, const ZControl* control, uint8_t flags) = 0;
    // Behind the value of a value button, a selector's choice and selected text.
    virtual ZColor GetHighlightColor(const ZControl* control, uint8_t flags);
    // Lies over a window with OpenGL while that is inactive or owns a visible window.
    virtual ZColor GetWindowShade() const { return {}; }
    virtual const ZAlphaMask& GetStdIcon(ZStdIcon icon) = 0;
    virtual const ZBitmap& GetStdBitmap(ZStdBitmap bitmap) = 0;
    virtual int32_t GetMetric(ZStdMetric metric) const;
    // The strength of the control's text shadow.
    virtual uint8_t GetTypeValue(const ZControl&) const { return 0; }
    virtual ZCursor GetCursor(ZCursor cursor, const ZControl&) const { return cursor; }
    // For the kinds that the style draws itself.
    virtual ZStyleCursor GetCursorPicture(ZCursor, const ZControl&) const { return nullptr; }

    // --- Measuring ---

    // Before each measuring and each placing of a control: the place to make, fill and position its caption bar, a
    // child with styleOverlay and overlayControl. When it is placed, the control has its new size already.
    virtual void UpdateControl(ZControl&) { }
    // Takes back what UpdateControl gave to the control. Also from the control's destructor.
    virtual void ReleaseControl(ZControl&) { }
    // The control that presents a caption button, if any.
    virtual ZControl* FindCaptionButtonControl(const ZCaptionButton&) const { return nullptr; }

    // Asked often. All the measures below follow from it.
    virtual ZControlFrame GetFrame(const ZControl& control) const = 0;

    // The size of the control around such a client area, at least the frame's least size.
    ZSize GetControlSize(const ZControl& control, ZSize content) const;
    // For the size that the control has now.
    ZControlRectangles GetControlRectangles(const ZControl& control) const;
    int32_t ToContentLength(const ZControl& control, ZAxis axis, int32_t length) const;
    int32_t FromContentLength(const ZControl& control, ZAxis axis, int32_t length) const;

    virtual int32_t GetScrollArrowLength() const { return ScaleLength(16); }
    virtual int32_t GetLeastThumbLength() const { return ScaleLength(24); }
    virtual ZSize GetKnobSize(const ZControl&) const { return {ScaleLength(40), ScaleLength(40)}; }
    // The position, 0 to 1, that a point of a tracker stands for. A vertical tracker has 0 at its bottom.
    virtual double GetTrackerValue(const ZControl& tracker, ZPoint point) const;
    // Where a tracker shows its value text.
    virtual ZRect GetTrackerTextRect(const ZControl&) const { return {}; }

    // --- Painting, in the control's coordinates ---

    // Sets the control's lightBackground.
    virtual void PrepareControl(ZControl&) { }
    // Background, frame and state. True when the control's content is to be painted over them.
    virtual bool PaintControl(ZControl& control, ZDrawer& drawer) = 0;
    virtual void PaintPart(ZStylePart part, ZDrawer& drawer, const ZRect& rect, const ZPartState& state) = 0;

    // --- Input ---

    // The first look at every event on its way to a control. True ends it.
    virtual bool HandleInput(ZControl&, const ZInputEvent&) { return false; }
    // Whether a press there moves the window: on its caption bar.
    virtual bool IsDragArea(const ZControl& window, ZPoint point) const;

private:
    double m_displayScale = 1;
    double m_userScale = 1;
};

// The hot spot is the pixel that points. From the alpha threshold on a pixel is opaque, else transparent.
ZStyleCursor MakeStyleCursor(const ZBitmap& picture, ZPoint hotSpot, uint8_t alphaThreshold = 128);

// A style as one control in one state sees it: what a control's drawer has, and what captions are measured with.
class ZControlStyle final : public ZDrawerStyle {
public:
    explicit ZControlStyle(ZStyles& style, const ZControl* control = nullptr, uint8_t flags = ZDraw_Enabled)
        : m_style(style)
        , m_control(control)
        , m_flags(flags)
    {
    }

    const ZAlphaMask& GetStdIcon(ZStdIcon icon) override { return m_style.GetStdIcon(icon); }
    const ZBitmap& GetStdBitmap(ZStdBitmap bitmap) override { return m_style.GetStdBitmap(bitmap); }
    ZFont& GetStdFont(ZStdFont font) override;
    ZColor GetStdColor(ZStdColor color) override { return m_style.GetColor(color, m_control, m_flags); }
    ZColor AdjustColor(ZColor color) override { return m_style.AdjustColor(color, m_control, m_flags); }
    int32_t GetStdMetric(ZStdMetric metric) override { return m_style.GetMetric(metric); }
    int32_t ScaleX(int32_t length) override { return m_style.ScaleLength(length); }
    int32_t ScaleY(int32_t length) override { return m_style.ScaleLength(length); }
    uint8_t GetDrawFlags() override { return m_flags; }
    void SetDrawFlags(uint8_t flags) override { m_flags = flags; }

private:
    ZStyles& m_style;
    const ZControl* m_control;
    uint8_t m_flags;
};
