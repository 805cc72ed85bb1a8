#pragma once
#include "gui/core/styles.h"
#include "gui/style/settings.h"

class ZLook;

// The look of our programs: flat, with one accent, in a dark and an inverted scheme. It is painted by code, so it is
// sharp at every scale. Fonts and icons are made on first use.
class ZTexturedStyles : public ZStyles {
public:
    explicit ZTexturedStyles(const ZStyleSettings& settings = ZStyleSettings());
    ZTexturedStyles(const ZTexturedStyles& source);
    ~ZTexturedStyles() override;

    Description GetDescription() const override
    {
        return {"ZTexturedStyle", "Universal textured style using XML definition"};
    }
    std::shared_ptr<ZStyles> Clone() const override { return std::make_shared<ZTexturedStyles>(*this); }

    const ZStyleSettings& GetSettings() const { return m_settings; }
    // ZWindows::UpdateStyle then shows them.
    void SetSettings(const ZStyleSettings& settings);
    void ApplySettings(const ZXmlItem& tree) override { SetSettings(ZStyleSettings(tree)); }
    void WriteSettings(ZXmlItem& tree) const override { m_settings.Write(tree); }
    void Rebuild() final;

    ZFont& GetFont(ZStdFont font, const ZControl* control, uint8_t flags) override;
    ZColor GetColor(ZStdColor color, const ZControl* control, uint8_t flags) override;
    ZColor AdjustColor(ZColor color, const ZControl* control, uint8_t flags) override;
    ZColor GetWindowShade() const override;
    const ZAlphaMask& GetStdIcon(ZStdIcon icon) override;
    const ZBitmap& GetStdBitmap(ZStdBitmap bitmap) override;

    void UpdateControl(ZControl& control) override;
    void ReleaseControl(ZControl& control) override;
    ZControl* FindCaptionButtonControl(const ZCaptionButton& button) const override;
    ZControlFrame GetFrame(const ZControl& control) const override;
    ZSize GetKnobSize(const ZControl& knob) const override;
    ZRect GetTrackerTextRect(const ZControl& tracker) const override;

    void PrepareControl(ZControl& control) override;
    bool PaintControl(ZControl& control, ZDrawer& drawer) override;
    void PaintPart(ZStylePart part, ZDrawer& drawer, const ZRect& rect, const ZPartState& state) override;

private:
    void PaintCheckBox(ZControl& checkBox, ZDrawer& drawer);
    void PaintTracker(ZControl& tracker, ZDrawer& drawer);
    void PaintKnob(ZControl& knob, ZDrawer& drawer);

    ZStyleSettings m_settings;
    std::unique_ptr<ZLook> m_look;
};

// The anchor on an accent square with round corners, that many pixels wide and high.
ZBitmap MakeProgramIcon(int32_t size);
