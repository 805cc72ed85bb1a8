#pragma once

#include "bramblet/GlobalSettings.h"
#include "bramblet/LookAndFeel.h"

namespace bramblet
{

/** The page with the user's preferences and the credits. A change applies at once to this editor, and to later editors
    after "save". A page that can't save stays open and says why. */
class SettingsComponent : public juce::Component
{
public:
    SettingsComponent();
    ~SettingsComponent() override;

    /** What the page shows, saved or not. */
    const GlobalSettings& getSettings() const    { return settings.chosen; }

    void paint (juce::Graphics&) override;
    void resized() override;
    void visibilityChanged() override;

private:
    /** Two buttons of which one is on. */
    struct Choice
    {
        juce::TextButton yes, no;
    };

    juce::Label& addText (const juce::String& text, juce::Rectangle<float> place, bool isTitle = false);
    void addCredit (const char* name, const char* caption, const char* text, float y);
    void add (juce::Component&, const juce::String& name, juce::Rectangle<float> place);
    void addChoice (Choice&, bool& field, int group, const char* yesName, const char* noName, float noX, float y);

    void save();
    void showSettings();

    sorrelton::SettingsDraft<GlobalSettings> settings;
    LookAndFeelSettings lookAndFeel;
    juce::SharedResourcePointer<Art> art;
    std::vector<std::pair<juce::Component*, juce::Rectangle<float>>> places;    // as fractions of the page's size
    juce::OwnedArray<juce::Label> texts;

    Choice tooltips { juce::TextButton ("yes"), juce::TextButton ("no") },
           knobValues { juce::TextButton ("yes"), juce::TextButton ("no") },
           meterSpeed { juce::TextButton ("slow"), juce::TextButton ("fast") };
    juce::ComboBox knobModeBox;
    juce::Slider sensitivitySlider { juce::Slider::LinearHorizontal, juce::Slider::NoTextBox };
    juce::TextButton saveButton { "save" }, cancelButton { "X" };
    juce::HyperlinkButton link;
    juce::Label failure;            // why the last save went wrong
};

} // namespace bramblet
