/*
 * Declares the editor, whose controls are bound to the processor's parameters as they are
 * constructed. Three of them share the bypass parameter: the meter's face, the lamp and the click
 * area over the meter. The private timer carries changes from the settings page to the controls.
 */
#pragma once

#include "bramblet/Processor.h"
#include "bramblet/SettingsComponent.h"
#include "bramblet/VUneedleComponent.h"
#include "bramblet/Widgets.h"

namespace bramblet
{

/** The plug-in's window. */
class Editor : public juce::AudioProcessorEditor,
               private juce::Timer
{
public:
    explicit Editor (Processor&);
    ~Editor() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void timerCallback() override;
    void showMeterFace (int vuMode);
    void setValuesShown (bool);
    void setTooltipsShown (bool);
    void setKnobSensitivity (double);

    Processor& processor;
    // Declared before the components that use it, so it is destroyed after them.
    LookAndFeelSorrelton lookAndFeel;

    sorrelton::ImageButton_Param vuFace { *processor.bypassParam };
    VUneedleComponent needle;
    sorrelton::PictureComponent background;     // lies over the meter, which shows through its window
    sorrelton::ImageButton_Param powerSwitch { *processor.bypassParam };
    TextButton_Param vuClickArea { *processor.bypassParam };
    sorrelton::FilmstripSlider_Param_Label knobs[2] { sorrelton::FilmstripSlider_Param_Label (*processor.compressParam),
                                                      sorrelton::FilmstripSlider_Param_Label (*processor.makeupParam) };
    FilmstripSlider_Param_Choice timingSwitch { *processor.timingParam };
    RadioButton timingLabels { *processor.timingParam, 3, {} };
    ComboBox_Param vuModeBox { *processor.vuModeParam, { "GR", "OUT" } };
    sorrelton::TextButton_Sorrelton settingsButton { "" };
    SettingsComponent settingsPage;
    // Exists only while tooltips are switched on.
    std::optional<juce::TooltipWindow> tooltipWindow;

    // What the editor shows at present; the timer compares these with the wanted values and acts
    // only where they differ.
    int shownVuMode = 0;
    bool valuesShown = false, tooltipsShown = false;
    double appliedSensitivity = 0.0;
};

} // namespace bramblet
