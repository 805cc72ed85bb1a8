#pragma once
#include "corvel/GlobalSettingsComponent.h"
#include "corvel/Widgets.h"
#include "sorrelton/widgets/PictureComponents.h"

namespace corvel
{

/** Everything in the editor, laid out on 665 x 1022 units. */
class MainComponent : public juce::Component,
                      private juce::Button::Listener,
                      private juce::Timer
{
public:
    explicit MainComponent (Processor&);
    ~MainComponent() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void setShowEditValues (bool);
    void setFaderSnap (bool);
    void setLampDark (bool);
    void applyLookAndFeelAndImages();
    void buttonClicked (juce::Button*) override;
    void timerCallback() override;

    bool shownEditValues = false, appliedFaderSnap = false;
    bool isLampDark = false;        // wherever the switch stands, since the host bypasses the plug-in
    Processor& processor;
    LookAndFeelSorrelton lookAndFeel;

    ImageFader decayFader { true };
    FilmstripSlider preDelayKnob, mixKnob;
    ImageButtonSorrelton inputSwitch;
    ImageFader characterFader { false };
    ImageButtonSorrelton modulationButton, onSwitch;
    sorrelton::PictureComponent background;
    InvisibleButton settingsButton { "" };

    juce::SliderParameterAttachment decayAttachment, preDelayAttachment, mixAttachment;
    juce::ButtonParameterAttachment inputAttachment;
    juce::SliderParameterAttachment characterAttachment;
    juce::ButtonParameterAttachment modulationAttachment, onAttachment;

    GlobalSettingsComponent settingsPage;
};

/** The plug-in's window: the main component at 0.6 of its size. */
class Editor : public juce::AudioProcessorEditor
{
public:
    explicit Editor (Processor&);
    ~Editor() override;

    void paint (juce::Graphics&) override {}
    void resized() override;

private:
    LookAndFeelSorrelton lookAndFeel;
    MainComponent mainComponent;
    juce::TooltipWindow tooltips { this };
};

} // namespace corvel
