#pragma once

#include "bramblet/LookAndFeel.h"

namespace bramblet
{

/** The page with the user's preferences and the credits. A change applies at once to this editor, and to later editors
    after "save". */
class SettingsComponent : public juce::Component
{
public:
    SettingsComponent();
    ~SettingsComponent() override;

    bool tooltipsEnabled = false, showKnobValues = true, grMeterToVu = true;
    int knobMode = 0;               // vertical, horizontal, both
    float knobSensitivity = 1.0f;

    void paint (juce::Graphics&) override;
    void resized() override;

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

    void loadSettings();
    void saveSettings();
    void showSettings();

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
};

} // namespace bramblet
