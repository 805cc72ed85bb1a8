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

/** The same with the text at the right. */
class LookAndFeelComboButtonRight : public LookAndFeelComboButton
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
};

/** The same with the button's TextButton::textColourOnId in place of a text. */
class LookAndFeelColourComboButton : public LookAndFeelComboButton
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool, bool) override;
};

/** For a combo box of the plot styles: it shows the selected one in the box's TextButton::textColourOnId. A
    button shows only the colour. */
class LookAndFeelStyleComboButton : public LookAndFeelColourComboButton
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool, bool) override;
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
/** For toggle buttons in the shape of a pill, and for labels, whose text is a Symbol. */
class LookAndFeelCustomSymbol : public LookAndFeelCustom
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    juce::Font getLabelFont (juce::Label&) override;
    void drawLabel (juce::Graphics&, juce::Label&) override;

protected:
    void drawSymbolText (juce::Graphics&, const juce::Button&, bool isHighlighted, bool isDown, float height,
                         juce::uint8 idleAlpha) const;
};

/** The same with large pills as text buttons. */
class LookAndFeelArbiter : public LookAndFeelCustomSymbol
{
public:
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isHighlighted,
                               bool isDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
};

/** Controls without a body: white texts, and a combo box's arrow. */
class LookAndFeelNakedButton : public LookAndFeelCustom
{
public:
    LookAndFeelNakedButton();

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool) override {}
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawComboBox (juce::Graphics&, int, int, bool, int, int, int, int, juce::ComboBox&) override;
    void drawLabel (juce::Graphics&, juce::Label&) override;
    juce::Label* createSliderTextBox (juce::Slider&) override;
};

/** For buttons without a body, whose text is a Symbol. */
class LookAndFeelNakedButtonSymbol : public LookAndFeelNakedButton
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
};

//==============================================================================
/** Lights a knob's ring from the top, for values around 0 such as a gain reduction. */
class LookAndFeelGRSlider : public LookAndFeelCustom
{
public:
    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float, float, float,
                           juce::Slider&) override;
};

} // namespace qelt::lumen
