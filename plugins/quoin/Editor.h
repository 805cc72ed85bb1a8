#pragma once

#include "quoin/LookAndFeel.h"
#include "quoin/Processor.h"
#include "quoin/Widgets.h"

namespace quoin
{

/** Everything in the editor. */
class MainComponent : public juce::Component,
                      private juce::Timer
{
public:
    explicit MainComponent (Processor&);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void timerCallback() override;

    Processor& processor;
    const juce::Image meterFaces[2];            // one for each choice of MeterType
    sorrelton::PictureComponent meterBackground;
    VuMeterIndicator meterIndicator;
    sorrelton::PictureComponent panelImage;     // lies over the meter, which shows through its window
    sorrelton::Label_Sorrelton versionLabel;
    BarSlider_Param mixBox;
    RadioButton meterTypeButtons;
    sorrelton::FilmstripSlider_Param_Label knobs[2];
    sorrelton::ImageButton_Param switches[4], bypassButton;
};

/** The plug-in's window. */
class Editor : public juce::AudioProcessorEditor
{
public:
    explicit Editor (Processor&);
    ~Editor() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    LookAndFeelSorrelton lookAndFeel;
    MainComponent mainComponent;
    juce::TooltipWindow tooltips;   // on the desktop: the longest tips are wider than the editor
};

} // namespace quoin
