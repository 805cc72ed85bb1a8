#pragma once
#include "audio/generator/signal_generator.h"
#include "gui/presets/preset_manager.h"

class ZButton;
class ZHarmonicsPage;
class ZNormalPage;
class ZValueBoundControl;

// A signal generator with all that edits it: a page for each of its modes, its presets, and four windows. Every edit is
// applied to the generator, and then OnChange is executed. The generator's settings are the control's saved state.
class ZSignalGeneratorEditor : public ZControl {
public:
    enum class SubWindow { CustomShape, Steps, Advanced, HarmonicsGenerator };

    ZSignalGeneratorEditor(ZControl* parent, ZString name);
    ~ZSignalGeneratorEditor() override;

    // After changing its settings, execute its OnRefresh.
    ZSignalGenerator& GetGenerator() { return m_generator; }
    ZPresetManager& GetPresetManager() { return m_presets; }
    // Null until the window was opened.
    ZControl* GetSubWindow(SubWindow kind) const { return m_windows[size_t(kind)].get(); }
    void ToggleSubWindow(SubWindow kind);
    // Binds a host's parameter to the knob of Shape, EnvelopeDepth, StepDepth or Smoothness: from now on they follow
    // each other.
    void LinkParameter(ZGeneratorSetting setting, ZValueBoundControl& parameter);

    void Refresh() override;
    void Reset() override;
    ZResizability GetResizability() const override { return {true, true}; }
    bool HasOwnHelp() const override { return true; }
    void WriteHelpInfo(ZXmlItem& item) const override;
    void DocumentExtras(ZDocumentationWriter& writer) override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;
    // The generator's settings, in the window's state those of both modes. A damaged state gives the defaults; a
    // damaged preset an error box, and no change.
    bool SavePreset(ZXmlItem& preset, const ZPresetRequest& request) override;
    bool ApplyPreset(const ZXmlItem& preset) override;
    bool HoldsSettings(const ZXmlItem& tree) const override;

    // --- For the pages ---

    // Ends an edit. The editor may be gone afterwards.
    void ApplyChange();
    // The same when the wave has been rebuilt already.
    void ReportChange();
    // The button toggles the window, and puts it into the documentation.
    void ConnectWindowButton(ZButton& button, SubWindow kind);
    void AddPresetsAndRandomizeButtons(ZLayout& layout);

private:
    void AddModeButtons();
    std::unique_ptr<ZControl> CreateSubWindow(SubWindow kind);
    // The pages and the open windows show the generator's settings anew.
    void RefreshAll() { m_generator.OnRefresh.ExecuteImmediately({this}); }
    void UpdateModeStates();
    bool SavesGenerator() const { return !IsRoot() || saveSubcontrolState; }

    ZSignalGenerator m_generator;
    ZPresetManager m_presets;
    ZNormalPage* m_normalPage;
    ZHarmonicsPage* m_harmonicsPage;
    ZButton* m_normalButton;
    ZButton* m_convertButton;
    ZButton* m_harmonicsButton;
    // By SubWindow.
    std::array<std::unique_ptr<ZControl>, 4> m_windows;
};
