#pragma once
#include "qelt/editor/lookandfeel/ScalableLookAndFeel.h"

namespace qelt::lumen
{

/** Lumen's main look: dark, with a light blue accent. */
class LookAndFeelCustom : public ScalableLookAndFeel
{
public:
    LookAndFeelCustom();

    std::unique_ptr<juce::DropShadower> createDropShadowerForComponent (juce::Component&) override  { return nullptr; }

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isHighlighted,
                               bool isDown) override;

    /** The text "Ruler" is drawn as a ruler. */
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;

    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    void drawTickBox (juce::Graphics&, juce::Component&, float, float, float, float, bool, bool, bool, bool) override {}
    void drawTextEditorOutline (juce::Graphics&, int, int, juce::TextEditor&) override {}

    juce::Font getComboBoxFont (juce::ComboBox&) override       { return getSemiBoldFont (16 * scale); }
    void drawComboBox (juce::Graphics&, int, int, bool, int, int, int, int, juce::ComboBox&) override;
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    void drawLabel (juce::Graphics&, juce::Label&) override;

    juce::Font getPopupMenuFont() override                      { return getSemiBoldFont (16 * scale); }
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>&, bool isSeparator, bool isActive,
                            bool isHighlighted, bool isTicked, bool hasSubMenu, const juce::String& text,
                            const juce::String& shortcut, const juce::Drawable*, const juce::Colour*) override;
    void getIdealPopupMenuItemSize (const juce::String&, bool isSeparator, int standardHeight, int&, int&) override;
    void drawMenuBarBackground (juce::Graphics&, int, int, bool, juce::MenuBarComponent&) override;

    /** A bar is only its text box. A knob has its text box inside, below the caption. */
    juce::Slider::SliderLayout getSliderLayout (juce::Slider&) override;
    juce::Label* createSliderTextBox (juce::Slider&) override;
    int getSliderThumbRadius (juce::Slider&) override           { return scaled (8); }
    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float position, float minPosition,
                           float maxPosition, juce::Slider::SliderStyle, juce::Slider&) override;
    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float, float, float,
                           juce::Slider&) override;

protected:
    /** Where the lit part of a knob's ring begins that leads to the marker. */
    enum class KnobArcStyle { fromStart, fromCentre };

    /** A ring with the slider's name as caption. */
    void drawRotaryKnob (juce::Graphics&, juce::Rectangle<int>, const juce::Slider&, KnobArcStyle) const;

    /** A translucent body with a bright rim, in the button's colours. */
    void drawButtonShape (juce::Graphics&, const juce::Button&, bool isHighlighted, bool isDown,
                          float cornerSize) const;

    /** Like `scaled`, but cut off towards 0. */
    int cut (float length) const        { return int (length * scale); }

    static juce::Colour fadeIfDisabled (juce::Colour, const juce::Component&);

    void drawComboField (juce::Graphics&, const juce::Component&) const;
    void drawComboArrow (juce::Graphics&, const juce::Component&) const;

    /** The check mark or the dot of a toggle button that is on, in the current colour. */
    static void drawToggleMark (juce::Graphics&, const juce::ToggleButton&, juce::Rectangle<int> box);
};

} // namespace qelt::lumen
