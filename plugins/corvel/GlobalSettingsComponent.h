#pragma once
#include "corvel/LookAndFeelSorrelton.h"
#include "corvel/Processor.h"

namespace corvel
{

class ToggleButton_GlobalSettings : public juce::ToggleButton
{
public:
    explicit ToggleButton_GlobalSettings (const juce::String& text);
};

class TextButton_GlobalSettings : public juce::TextButton
{
public:
    explicit TextButton_GlobalSettings (const juce::String& text);
};

/** The page with the credits and the user's preferences. It hides itself when it is closed or saved. */
class GlobalSettingsComponent : public juce::Component,
                                private juce::Button::Listener
{
public:
    explicit GlobalSettingsComponent (Processor&);
    ~GlobalSettingsComponent() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void buttonClicked (juce::Button*) override;

    Processor& processor;
    LookAndFeelSorrelton lookAndFeel;
    juce::Image background, logo;
    TextButton_GlobalSettings saveButton { "save" }, closeButton { "X" };
    juce::HyperlinkButton link;
    ToggleButton_GlobalSettings showEditValuesToggle { "show & edit values" },
                                faderSnapsToggle { "fader snaps to mouse position" };
};

} // namespace corvel
