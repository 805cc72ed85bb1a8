#pragma once
#include "gui/core/binding.h"
#include "gui/core/control.h"
#include <span>

class ZZoomer;
enum class ZSide : uint8_t;

// A piano keyboard on which the user marks keys: any number of them, or the one current key. Key 0 is a C. A click that
// changes the marks posts OnChange.
class ZPiano : public ZControl {
public:
    // What happens when the keyboard is wider than the control.
    enum class Scrolling { Fit, BorderButtons, Zoomer, ZoomerWithButtons };

    ZPiano(ZControl* parent, ZString name, Scrolling scrolling);

    // Posted for every press of the left button. The value is the key, or -1 beside the keys.
    ZEvent OnKeyClick;

    int32_t GetCurrentKey() const { return m_currentKey.Get(); }
    // Writes a key, or binds a variable. Posts nothing.
    void SetCurrentKey(const ZValueBinding<int32_t>& key, bool scrollsToIt = false);
    // Points are in the piano's coordinates.
    std::optional<int32_t> FindKeyAt(ZPoint point) const;
    void ClickAt(ZPoint point);

    // In pixels of the keyboard at a zoom of 1. This and the zoom take a value, or a variable that then follows what
    // the user does.
    int32_t GetScrollPosition() const;
    void SetScrollPosition(const ZValueBinding<int32_t>& position);
    void ScrollToKey(int32_t key);
    // From 1 to 16.
    int32_t GetZoom() const;
    void SetZoom(const ZValueBinding<int32_t>& zoom);

    // The owner's flags, one for each key. Without marks only the current key is marked. Lit is a second highlight.
    std::span<uint8_t> marks;
    std::span<const uint8_t> litKeys;

    struct KeyColor {
        ZStdColor styleColor;
        std::optional<ZColor> customColor;
    };
    KeyColor markedColor{ZStdColor::Red, {}}, litColor{ZStdColor::Blue, {}}, markedAndLitColor{ZStdColor::Green, {}};

    int32_t keyCount = 128;
    bool showsOctaveLabels = true;
    // In place of "C" and a number, which for the first octave is firstOctave.
    ZStringArray octaveNames;
    int32_t firstOctave = -1;
    // Design pixels at the bottom that the keys take; 0 for the whole height.
    int32_t keyboardHeight = 0;
    // Each layout scrolls to the current key.
    bool keepsCurrentKeyVisible = false;

    ZResizability GetResizability() const override { return {true, false}; }
    bool HasOwnHelp() const override { return true; }
    void WriteHelpInfo(ZXmlItem& item) const override;

protected:
    ZSize GetContentMinimalSize() override;
    void OnPlacementChanged() override;
    void PaintContent(ZDrawer& drawer) override;

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    bool OnMouseWheel(const ZMouseInput& input) override;
    void OnMouseLeave() override { SetHoveredKey({}); }

private:
    // A black key has no lower part.
    struct KeyShape {
        ZRect upper, lower;
    };

    void AddBorderButton(ZSide side, ZString name, ZStdIcon icon, int32_t step);
    void SetHoveredKey(std::optional<int32_t> key);

    int32_t GetKeyboardWidth() const;
    // The x of a place in an octave, which is measured in its 112 units.
    int32_t GetX(int32_t octave, int32_t units) const;
    int32_t GetKeysBottom() const;
    KeyShape GetKeyShape(int32_t key) const;
    ZColor GetKeyColor(int32_t key, uint8_t alpha) const;
    void PaintOctaveLabel(ZDrawer& drawer, int32_t lastKey, uint8_t alpha) const;

    const bool m_fits;
    // The scroll position is the zoomer's, if there is one.
    ZZoomer* m_zoomer = nullptr;
    ZValueBinding<int32_t> m_scrollPosition;
    ZValueBinding<int32_t> m_zoom{1};
    ZValueBinding<int32_t> m_currentKey;
    std::optional<int32_t> m_hoveredKey;
};
