#pragma once
#include "qelt/editor/lookandfeel/ScalableLookAndFeel.h"

namespace qelt::kelvor
{

/** Kelvor's main look: small metal knobs, olive keys, and values in recessed fields. */
class LookAndFeelCustom : public ScalableLookAndFeel
{
public:
    LookAndFeelCustom();

    std::unique_ptr<juce::DropShadower> createDropShadowerForComponent (juce::Component&) override  { return nullptr; }

    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float, float, float,
                           juce::Slider&) override;

    /** Only the background, which a bar's text box covers. */
    void drawLinearSlider (juce::Graphics& g, int, int, int, int, float, float, float, juce::Slider::SliderStyle,
                           juce::Slider& slider) override
    {
        g.fillAll (slider.findColour (juce::Slider::backgroundColourId));
    }

    int getSliderThumbRadius (juce::Slider&) override           { return 8; }

    juce::Label* createSliderTextBox (juce::Slider&) override;

    /** A label that can be edited lies in a field; the text of others has a shadow. */
    void drawLabel (juce::Graphics&, juce::Label&) override;
    void drawTextEditorOutline (juce::Graphics&, int, int, juce::TextEditor&) override {}

    juce::Font getComboBoxFont (juce::ComboBox&) override       { return getRegularFont (13 * scale); }
    void drawComboBox (juce::Graphics&, int width, int height, bool, int, int, int, int, juce::ComboBox&) override;
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool isDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;

    juce::Font getPopupMenuFont() override                      { return getRegularFont (13 * scale); }
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void getIdealPopupMenuItemSize (const juce::String&, bool isSeparator, int standardHeight, int&, int&) override;
    void drawMenuBarBackground (juce::Graphics&, int, int, bool, juce::MenuBarComponent&) override;

protected:
    /** The grain of the knobs. Held here, because JUCE's image cache forgets what nobody holds. */
    const juce::Image noise;

private:
    /** Like `scaled`, but cut off towards 0. */
    int cut (float length) const                { return int (length * scale); }

    void drawButtonShape (juce::Graphics&, const juce::Button&, bool isLit) const;
    void drawKeyText (juce::Graphics&, const juce::Button&, int top, int height) const;
};

/** The large knobs with a pointer. */
class LookAndFeelChickenHead : public LookAndFeelCustom
{
public:
    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float, float, float,
                           juce::Slider&) override;
};

/** The keys on the grey panel. */
class LookAndFeelGreyButton : public LookAndFeelCustom
{
public:
    LookAndFeelGreyButton();
};

/** White texts without a body. */
class LookAndFeelNakedButton : public LookAndFeelCustom
{
public:
    LookAndFeelNakedButton();

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool) override {}
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawLabel (juce::Graphics&, juce::Label&) override;
};

} // namespace qelt::kelvor
