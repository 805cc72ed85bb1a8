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

/** The page with the credits and the user's preferences. It hides itself when it is closed or saved; if it can't save,
    it stays and says why. */
class GlobalSettingsComponent : public juce::Component,
                                private juce::Button::Listener
{
public:
    explicit GlobalSettingsComponent (Processor&);
    ~GlobalSettingsComponent() override;

    void paint (juce::Graphics&) override;
    void resized() override;
    void visibilityChanged() override;

private:
    void buttonClicked (juce::Button*) override;
    void save();

    sorrelton::SettingsDraft<GlobalSettings> settings;
    juce::String failure;       // why the last save went wrong, or empty
    LookAndFeelSorrelton lookAndFeel;
    juce::Image background, logo;
    TextButton_GlobalSettings saveButton { "save" }, closeButton { "X" };
    juce::HyperlinkButton link;
    ToggleButton_GlobalSettings showEditValuesToggle { "show & edit values" },
                                faderSnapsToggle { "fader snaps to mouse position" };
};

} // namespace corvel
