#pragma once
#include "lumen/lookandfeel/LookAndFeelCustom.h"
#include "lumen/view/PlotText.h"

namespace qelt::lumen
{

/** A sample of how a plot is drawn. The colour may be a spectrum marker. */
void drawStyleSwatch (juce::Graphics&, juce::Rectangle<float>, juce::Colour, PlotStyle, float lineInset,
                      float cornerSize);

/** In the current colour, on one line from the left. Of a text that is too wide the last characters stay whole and
    the beginning is shortened. */
void drawTextKeepingTail (juce::Graphics&, const juce::String&, const juce::Font&, juce::Rectangle<float>,
                          int tailLength);

//==============================================================================
/** Makes a text button look like a combo box. */
class LookAndFeelComboButton : public LookAndFeelCustom
{
public:
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool, bool) override;
};

/** The same with the button's TextButton::textColourOnId in place of a text. */
class LookAndFeelColourComboButton : public LookAndFeelComboButton
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool, bool) override;
};

/** For a combo box of the plot styles: it shows the selected one in the box's TextButton::textColourOnId. */
class LookAndFeelStyleComboButton : public LookAndFeelColourComboButton
{
public:
    void drawComboBox (juce::Graphics&, int, int, bool, int, int, int, int, juce::ComboBox&) override;
    void positionComboBoxText (juce::ComboBox&, juce::Label& label) override    { label.setSize (0, 0); }
};

/** The small controls at the foot of the legend. */
class LookAndFeelComboButtonRightSmall : public LookAndFeelComboButton
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool, bool) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool, bool isDown) override;
    juce::Font getComboBoxFont (juce::ComboBox&) override       { return getSmallFont(); }
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    void drawLabel (juce::Graphics&, juce::Label&) override;

private:
    juce::Font getSmallFont() const                             { return getSemiBoldFont (14 * scale); }
};

//==============================================================================
/** For buttons without a body, whose text is a Symbol. */
class LookAndFeelNakedButtonSymbol : public ScalableLookAndFeel
{
public:
    LookAndFeelNakedButtonSymbol();

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool) override {}
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
};

} // namespace qelt::lumen
