#pragma once
#include "gui/presets/preset_manager.h"
#include "gui/style/settings.h"

class ZCheckBox;
class ZColorEditor;
class ZSelector;
class ZTexturedStyles;

// The window "Styles", in which the user changes the colours of the program's style. Each change shows at once in all
// windows. "Ok" saves the settings; every other way of closing puts the old ones back. It isn't modal: Open it, once.
class ZStylesWindow : public ZControl {
public:
    explicit ZStylesWindow(ZControl* owner);

    void Close() override;

    // A preset has the attributes of the settings file.
    bool SavePreset(ZXmlItem& preset, const ZPresetRequest& request) override;
    bool ApplyPreset(const ZXmlItem& preset) override;
    bool HoldsSettings(const ZXmlItem& tree) const override;

private:
    // Does nothing once the window has closed: a change may still be on its way then.
    void Apply(const ZStyleSettings& settings);
    void ShowSettings();
    void ShowChosenColor();
    void TakeColor();
    void OnInvert();
    void OnOk();

    ZTexturedStyles& m_style;
    // What closing puts back.
    ZStyleSettings m_kept;
    bool m_isClosed = false;
    // By "Invert": the user's colours in the scheme that the check box has left.
    std::array<std::optional<decltype(ZStyleSettings::mainColors)>, 2> m_leftColors;
    // The main colour that the editor shows. The choice may be ahead of it, since its event is posted.
    size_t m_shownColor = 0;

    ZSelector* m_choice;
    ZColorEditor* m_editor;
    ZCheckBox* m_invert;
    ZCheckBox* m_upperCase;
    ZPresetManager m_presets;
};
