#pragma once
#include "gui/core/control.h"

// The child that the style lays across the top of a control with a caption type: the title, then the control's own
// caption buttons, then the standard ones.
class ZCaptionBar : public ZControl {
public:
    // Makes, removes and arranges the bar as the control's caption type, buttons and width demand.
    static void Update(ZControl& owner);
    static void Remove(ZControl& owner);
    // Null for a control without a bar.
    static ZCaptionBar* Find(const ZControl& owner);

    static int32_t GetDesignHeight(ZCaptionType type);
    // Whether the control is a window's close button, hot or pressed by these ZDrawFlags.
    static bool IsLitCloseButton(const ZControl& control, uint8_t flags);

    // Null while the button isn't shown.
    ZControl* FindButton(const ZCaptionButton& button) const;

protected:
    void PaintContent(ZDrawer& drawer) override;
    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseDoubleClick(const ZMouseInput& input) override;

private:
    class Button;

    explicit ZCaptionBar(ZControl& owner);
    std::vector<Button*> UpdateButtons();
    void Arrange();
    ZCaption GetTitle() const;

    ZRect m_titleRect;
    // The last press on the bar was beside its buttons.
    bool m_isTitlePressed = false;
};
