#pragma once
#include "gui/controls/statics.h"
#include "gui/core/binding.h"
#include "gui/presets/preset_manager.h"
#include <array>

class ZEdit;
class ZHsvColorField;
class ZTracker;

// Edits a colour with alpha: by swatches, a field, sliders, as hexadecimal text or at random. Each change by the user
// posts OnChange. Its random and preset buttons stand in its caption bar, so they need one.
class ZColorEditor : public ZPanel {
public:
    ZColorEditor(ZControl* parent, ZString name, ZValueBinding<ZColor> color = ZColor::Rgb(255, 255, 255));

    // "color"
    void ReadDescription(const ZXmlItem& item) override;

    ZColor GetColor() const { return m_color.Get(); }
    // The previous colour is shown beside the current one, and a click goes back to it.
    void SetColor(ZColor color, bool setsPrevious = false);

    // The colour is always saved, but only loaded with saveSubcontrolState, which is off at first.
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

    // A preset is the attribute "value".
    std::shared_ptr<const ZCaptionPainter> MakePresetPicture(const ZXmlItem& preset) const override;
    bool SavePreset(ZXmlItem& preset, const ZPresetRequest& request) override;
    bool ApplyPreset(const ZXmlItem& preset) override;
    bool HoldsSettings(const ZXmlItem& tree) const override;

private:
    enum Slider { Red, Green, Blue, Alpha, Hue, Saturation, Value, SliderCount };

    void AddRandomButton(const char* buttonName, const char* help, bool changesAlpha);
    void AddPresetButtons();
    void AddFieldColumn(ZControl& parent);
    void AddSliders(ZControl& parent);
    void OnSlider(Slider slider);
    void ChangeColor(ZColor color);
    void ChangeHsv(ZHsv hsv);

    ZValueBinding<ZColor> m_color;
    // Holds hue, saturation and value, which say more than the colour does: black and grey have no hue of their own.
    ZHsvColorField* m_field;
    std::array<int32_t, SliderCount> m_values;
    std::array<ZTracker*, SliderCount> m_sliders;
    ZEdit* m_hex;
    ZColorBox* m_currentBox;
    ZColorBox* m_previousBox;
    ZPresetManager m_presets;
};
