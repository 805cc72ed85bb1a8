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
/** For buttons and labels whose text is a Symbol. Toggle buttons are pills. */
class LookAndFeelCustomSymbol : public LookAndFeelCustom
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    juce::Font getLabelFont (juce::Label&) override             { return getSymbolTypeface(); }
    void drawLabel (juce::Graphics&, juce::Label&) override;

protected:
    void drawSymbol (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown, float height,
                     float idleAlpha) const;
};

/** The same with round text buttons and larger symbols. */
class LookAndFeelArbiter : public LookAndFeelCustomSymbol
{
public:
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isHighlighted,
                               bool isDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
};

/** Controls without a body. */
class LookAndFeelNakedButton : public LookAndFeelCustom
{
public:
    LookAndFeelNakedButton();

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool) override {}
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool, bool) override;
    void drawComboBox (juce::Graphics&, int, int, bool, int, int, int, int, juce::ComboBox&) override;
    void drawLabel (juce::Graphics&, juce::Label&) override;
    juce::Label* createSliderTextBox (juce::Slider&) override;
};

/** The same for buttons whose text is a Symbol. */
class LookAndFeelNakedButtonSymbol : public LookAndFeelNakedButton
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
};

/** Knobs whose arc begins at the top. */
class LookAndFeelGRSlider : public LookAndFeelCustom
{
public:
    void drawRotarySlider (juce::Graphics& g, int x, int y, int width, int height, float, float, float,
                           juce::Slider& slider) override
    {
        drawRotaryKnob (g, { x, y, width, height }, slider, KnobArcStyle::fromCentre);
    }
};

} // namespace qelt::lumen
