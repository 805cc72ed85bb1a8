#pragma once
#include "kelvor/KelvorProcessor.h"
#include "kelvor/editor/Panel.h"
#include "kelvor/lookandfeel/LookAndFeels.h"
#include "kelvor/meters/Meter.h"
#include "qelt/editor/base/VeldenhausEditor.h"
#include "qelt/editor/widgets/ComboButtons.h"

namespace qelt::kelvor
{

/** The first id of each submenu. An item's id is this plus the value that the item chooses. */
enum KelvorMenuId
{
    menuMeterRange = 1001,
    menuMeterMode = 2000,
    menuMeterSource = 3000,
    menuMeterSpeed = 4000,
    menuEnglish = 9000,
    menuRussian
};

/** The editor of QELT Kelvor. The controls write the parameters, and the tick shows what the parameters hold. Each
    control's component id is the id of its help text. */
class KelvorEditor : public VeldenhausEditor
{
public:
    explicit KelvorEditor (KelvorProcessor&);
    ~KelvorEditor() override                    { close(); }

    void timerThreadCallback() override;
    void showContextMenu (const juce::MouseEvent&, juce::PopupMenu) override;
    void handleMenuResult (int id) override;
    void resized() override;

private:
    enum class Language { english, russian };

    void applyScaleToComponents() override;
    void resizeForScale() override;
    void updateControlStates() override;
    void registerHelpAreas (DynamicHelpOverlay&) override;

    Parameter& getParameter (ParameterIndex index) const    { return qeltProcessor.getParams().getParameter (index); }

    /** These two call the host, which may close the editor. */
    void setChoice (ParameterIndex, int value);
    void stepMeterRange (int step);

    void addSliders();
    void addSwitches();
    void addMeter();
    void setCaptionLanguage (Language);
    void showMeterMenu (const juce::MouseEvent&);

    void showParameters();
    void showInputLevel (double decibels);
    void showGain (double gain);
    double getShownGain (double compressorGain, double makeupGain) const;

    KelvorProcessor& kelvorProcessor;
    LookAndFeelCustom customLookAndFeel;
    LookAndFeelChickenHead chickenHeadLookAndFeel;
    LookAndFeelGreyButton greyButtonLookAndFeel;

    Background background;
    KelvorLogo logo;
    AlphaBetaSigma alphaBetaSigma;

    GRMeterScaleVU meterScale;
    GRMeterVU needle;
    VUBackground meterFace { meterScale, needle };
    GRMeterBackground meterControl;

    RotaryVUSlider thresholdSlider, makeupSlider, attackSlider, releaseSlider;
    BetterSlider kneeSlider, ratioSlider, dryMixSlider, scHPSlider, outputSlider, alphaSigmaSlider;
    ComboSlider stereoTypeCombo, qualityCombo, scCombo;
    juce::ToggleButton bypassButton, deltaButton, scHPButton;

    // Filled as the controls are added.
    std::vector<BetterSlider*> valueSliders;
    std::vector<std::pair<ComboSlider*, ParameterIndex>> combos;
    std::vector<std::pair<juce::Button*, ParameterIndex>> keys;
    juce::OwnedArray<ControlLabel> labels;

    Language language = Language::english;
};

} // namespace qelt::kelvor
