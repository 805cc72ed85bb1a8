#pragma once

#include "quoin/Art.h"
#include "sorrelton/widgets/PictureComponents.h"

namespace quoin
{

/** Light, condensed letters, on dark pills where they can be edited. */
class LookAndFeelSorrelton : public sorrelton::PictureLookAndFeel
{
public:
    LookAndFeelSorrelton();

    /** The font height of labels, unless a label has the property "fontHeight". */
    float fontHeight = 19.0f;

    void setTextColour (juce::Colour);

    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool isSeparator, bool isActive,
                            bool isHighlighted, bool isTicked, bool hasSubMenu, const juce::String& text,
                            const juce::String& shortcut, const juce::Drawable* icon,
                            const juce::Colour* textColour) override;
    juce::Font getPopupMenuFont() override              { return art->getFont (19.0f); }
    void drawLabel (juce::Graphics&, juce::Label&) override;
    juce::Font getLabelFont (juce::Label&) override     { return art->getFont (19.0f); }
    juce::Label* createSliderTextBox (juce::Slider&) override;

private:
    juce::SharedResourcePointer<Art> art;
};

} // namespace quoin
