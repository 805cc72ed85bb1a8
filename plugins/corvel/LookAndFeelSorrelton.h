#pragma once
#include <juce_gui_basics/juce_gui_basics.h>
#include "corvel/Art.h"

namespace corvel
{

/** Letters, value boxes, buttons and menus of the editor; all else in it is made of pictures. */
class LookAndFeelSorrelton : public juce::LookAndFeel_V4
{
public:
    LookAndFeelSorrelton();

    /** The height of every text. */
    float fontHeight = 37.0f;

    /** Sets the text colours, as ARGB. Menus use `text` as the background of black letters. The value box of a slider
        whose property "isSecondary" is true uses secondaryValueText. */
    void setColours (juce::uint32 text, juce::uint32 valueText, juce::uint32 secondaryValueText);

    juce::Font getFont (float height, bool bold = false) const;

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool over, bool down) override;
    void drawImageButton (juce::Graphics&, juce::Image*, int x, int y, int w, int h,
                          const juce::Colour& overlay, float opacity, juce::ImageButton&) override;
    juce::Font getTextButtonFont (juce::TextButton&, int) override      { return getFont (fontHeight); }
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool highlighted, bool down) override;
    void drawTickBox (juce::Graphics&, juce::Component&, float x, float y, float w, float h,
                      bool ticked, bool enabled, bool highlighted, bool down) override;

    juce::Font getPopupMenuFont() override                              { return getFont (fontHeight); }

    void drawComboBox (juce::Graphics&, int width, int height, bool down,
                       int buttonX, int buttonY, int buttonW, int buttonH, juce::ComboBox&) override;
    juce::Font getComboBoxFont (juce::ComboBox&) override               { return getFont (fontHeight); }
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;

    void drawLabel (juce::Graphics&, juce::Label&) override;
    juce::Font getLabelFont (juce::Label&) override                     { return getFont (fontHeight); }

    juce::Label* createSliderTextBox (juce::Slider&) override;
    juce::Font getSliderPopupFont (juce::Slider&) override              { return getFont (fontHeight, true); }
    juce::Slider::SliderLayout getSliderLayout (juce::Slider&) override;

    juce::Rectangle<int> getTooltipBounds (const juce::String&, juce::Point<int>, juce::Rectangle<int> parent) override;
    void drawTooltip (juce::Graphics&, const juce::String&, int width, int height) override;

private:
    juce::TextLayout layoutTooltip (const juce::String&) const;

    juce::SharedResourcePointer<Art> art;
    juce::Colour valueTextColour, secondaryValueTextColour;
};

} // namespace corvel
