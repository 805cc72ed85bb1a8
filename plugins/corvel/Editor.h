/*
 * Declares the editor in two layers: MainComponent holds the controls, the background and the
 * settings page in design units, and Editor is the window that shows it scaled down. Each control
 * takes a reference to its parameter from the processor when it is constructed, so the processor
 * has to outlive the editor. MainComponent listens to its settings button and polls the shared
 * settings with a timer.
 */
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
    using Switch = sorrelton::ImageButton_Param;

    juce::RangedAudioParameter& getParameter (Processor::Parameter) const;
    std::array<sorrelton::SliderSorrelton*, 4> getSliders();
    void setShowEditValues (bool);
    void setFaderSnap (bool);
    void applyLookAndFeelAndImages();
    void buttonClicked (juce::Button*) override;
    void timerCallback() override;

    // What the controls show now, compared by the timer with the saved settings.
    bool shownEditValues = false, appliedFaderSnap = false;
    // This must stay above the controls, whose initialisers reach it through getParameter. Members
    // are initialised in the order of their declaration.
    Processor& processor;
    // Declared before the controls, so it is destroyed after them.
    LookAndFeelSorrelton lookAndFeel;

    SliderParam<ImageFader> decayFader { getParameter (Processor::decay), true };
    SliderParam<sorrelton::FilmstripSlider> preDelayKnob { getParameter (Processor::preDelayMs) },
                                            mixKnob { getParameter (Processor::mix) };
    Switch inputSwitch { getParameter (Processor::input) };
    SliderParam<ImageFader> characterFader { getParameter (Processor::character), false };
    Switch modulationButton { getParameter (Processor::useModulation) }, onSwitch { getParameter (Processor::on) };
    sorrelton::PictureComponent background;
    InvisibleButton settingsButton { "" };
    GlobalSettingsComponent settingsPage;
};

/** The plug-in's window: the main component at 0.6 of its size. */
class Editor : public juce::AudioProcessorEditor
{
public:
    explicit Editor (Processor&);
    ~Editor() override;

    // Nothing to draw, since the main component fills its whole area.
    void paint (juce::Graphics&) override {}
    void resized() override;

private:
    LookAndFeelSorrelton lookAndFeel;
    MainComponent mainComponent;
    juce::TooltipWindow tooltips { this };
};

} // namespace corvel
