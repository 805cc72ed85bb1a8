#pragma once

#include "bramblet/Art.h"
#include "sorrelton/widgets/PictureComponents.h"

namespace bramblet
{

/** Has the embedded typeface, in which texts fit their places on every system. */
class BrambletLookAndFeel : public sorrelton::PictureLookAndFeel
{
public:
    juce::Font getFont (float height, bool bold = false) const
    {
        return juce::Font (art->getTypeface (bold ? "InterSemiBold_otf" : "InterMedium_otf")).withHeight (height);
    }

private:
    juce::SharedResourcePointer<Art> art;
};

/** How the controls on the panel look. */
class LookAndFeelSorrelton : public BrambletLookAndFeel
{
public:
    LookAndFeelSorrelton();

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool) override {}
    juce::Font getTextButtonFont (juce::TextButton&, int buttonHeight) override;
    juce::Font getPopupMenuFont() override              { return getFont (fontHeight); }
    void drawLabel (juce::Graphics&, juce::Label&) override;
    juce::Font getLabelFont (juce::Label&) override     { return getFont (fontHeight); }
    juce::Label* createSliderTextBox (juce::Slider&) override;

private:
    float fontHeight = 12.0f;
};

/** How the controls of the settings page look. */
class LookAndFeelSettings : public BrambletLookAndFeel
{
public:
    LookAndFeelSettings();
    juce::Font getComboBoxFont (juce::ComboBox&) override    { return getFont (13.0f); }
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
};

} // namespace bramblet
