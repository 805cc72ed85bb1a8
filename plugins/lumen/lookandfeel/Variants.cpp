#include "lumen/lookandfeel/Variants.h"
#include "qelt/editor/lookandfeel/Colours.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt::lumen
{

/** A plain colour, or the run of colours of a spectrum marker across the area. */
static juce::FillType getPlotFill (juce::Colour colour, juce::Rectangle<float> area)
{
    const auto run = [&] (std::initializer_list<std::pair<double, juce::uint32>> stops)
    {
        auto gradient = juce::ColourGradient::horizontal ({}, {}, area);
        gradient.clearColours();

        for (const auto& [position, argb] : stops)
            gradient.addColour (position, juce::Colour (argb));

        return gradient;
    };

    switch (colour.getARGB())
    {
        case spectrumMarker::rainbow:   return run ({ { 0.0, 0xffff0000 }, { 0.33, 0xffffff00 }, { 0.66, 0xff40e0d0 },
                                                      { 1.0, 0xff0000ff } });
        case spectrumMarker::warm:      return run ({ { 0.0, 0xffff0000 }, { 0.5, 0xffffa500 }, { 1.0, 0xffffff00 } });
        case spectrumMarker::cold:      return run ({ { 0.0, 0xff008000 }, { 0.7, 0xff40e0d0 }, { 1.0, 0xff8a2be2 } });
        default:                        return colour;
    }
}

void drawStyleSwatch (juce::Graphics& g, juce::Rectangle<float> area, juce::Colour colour, PlotStyle style,
                      float lineInset, float cornerSize)
{
    const juce::Graphics::ScopedSaveState saved (g);
    g.setFillType (getPlotFill (colour, area));

    if (style != PlotStyle::xRay)
    {
        g.setOpacity (style == PlotStyle::line ? 1.0f : style == PlotStyle::halfFill ? 0.3f : 0.6f);
        g.fillRoundedRectangle (area.reduced (0.0f, style == PlotStyle::line ? lineInset : 0.0f), cornerSize);
        return;
    }

    // Row by row, since the colours may already run across.
    const auto rows = area.toNearestInt();

    for (int row = 0; row < rows.getHeight(); ++row)
    {
        const float depth = (float (row) + 0.5f) / float (rows.getHeight());
        g.setOpacity (depth < 0.4f ? juce::jmap (depth, 0.0f, 0.4f, 1.0f, 0.3f)
                                   : juce::jmap (depth, 0.4f, 1.0f, 0.3f, 0.0f));
        g.fillRect (rows.withHeight (1).translated (0, row));
    }
}

void drawTextKeepingTail (juce::Graphics& g, const juce::String& text, const juce::Font& font,
                          juce::Rectangle<float> area, int tailLength)
{
    const bool fits = font.getStringWidthFloat (text) <= area.getWidth();
    const auto tail = fits ? juce::String() : text.getLastCharacters (tailLength).trim();

    g.setFont (font);
    g.drawText (tail, area, juce::Justification::centredRight);
    g.drawText (fits ? text : text.dropLastCharacters (tailLength),
                area.withTrimmedRight (font.getStringWidthFloat (tail)), juce::Justification::centredLeft);
}

//==============================================================================
static constexpr int captionTailLength = 6;

void LookAndFeelComboButton::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool,
                                                   bool)
{
    drawComboField (g, button);
}

void LookAndFeelComboButton::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const juce::Rectangle area (scaled (7), -scaled (1), button.getWidth() - scaled (23), button.getHeight());
    g.setColour (fadeIfDisabled (button.findColour (juce::ComboBox::textColourId), button));
    drawTextKeepingTail (g, button.getButtonText(), getSemiBoldFont (16 * scale), area.toFloat(), captionTailLength);
}

void LookAndFeelColourComboButton::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const auto area = button.getLocalBounds().toFloat().reduced (11 * scale, 8 * scale).translated (-5 * scale, 0.0f);
    g.setFillType (getPlotFill (button.findColour (juce::TextButton::textColourOnId), area));
    g.fillRoundedRectangle (area, 7 * scale);
}

void LookAndFeelStyleComboButton::drawComboBox (juce::Graphics& g, int, int, bool, int, int, int, int,
                                                juce::ComboBox& box)
{
    drawComboField (g, box);

    if (box.getSelectedItemIndex() >= 0)
        drawStyleSwatch (g,
                         box.getLocalBounds().toFloat().reduced (11 * scale, 9 * scale).translated (-5 * scale, 0.0f),
                         box.findColour (juce::TextButton::textColourOnId), PlotStyle (box.getSelectedItemIndex()),
                         3 * scale, scale);
}

//==============================================================================
void LookAndFeelComboButtonRightSmall::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const juce::Rectangle area (scaled (8), 0, button.getWidth() - scaled (24), button.getHeight());
    g.setColour (fadeIfDisabled (button.findColour (juce::ComboBox::textColourId), button));
    drawTextKeepingTail (g, button.getButtonText(), getSmallFont(), area.toFloat(), captionTailLength);
}

void LookAndFeelComboButtonRightSmall::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool,
                                                         bool isDown)
{
    const int top = (button.getHeight() - scaled (16)) / 2;
    const juce::Rectangle box (0.0f, float (top), 16 * scale, 16 * scale);
    const float cornerSize = button.getRadioGroupId() > 0 ? float (button.getHeight() / 2) : 4 * scale;
    const auto colour = button.findColour (juce::TextButton::buttonColourId).darker (isDown ? 0.2f : 0.0f);

    g.setColour (colour.withMultipliedBrightness (1.9f).withAlpha (0.4f));
    g.fillRoundedRectangle (box, cornerSize);
    g.setColour (colour.withAlpha (0.8f));
    g.fillRoundedRectangle (box.reduced (scale), cornerSize);

    g.setColour (fadeIfDisabled (button.findColour (juce::ToggleButton::textColourId), button));
    drawToggleMark (g, button, box.toNearestInt());
    g.setFont (getSmallFont());
    g.drawFittedText (button.getButtonText(), scaled (24), top + scaled (1), button.getWidth() - scaled (24) - 1,
                      button.getHeight() - 2 * top - scaled (2), juce::Justification::centredLeft, 1);
}

void LookAndFeelComboButtonRightSmall::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    LookAndFeelComboButton::positionComboBoxText (box, label);
    label.setTopLeftPosition (label.getX(), scaled (1));
}

void LookAndFeelComboButtonRightSmall::drawLabel (juce::Graphics& g, juce::Label& label)
{
    g.setColour (fadeIfDisabled (label.findColour (juce::Label::textColourId), label));
    g.setFont (getSmallFont());
    g.drawFittedText (label.getText(), scaled (4), 0, label.getWidth() - scaled (8), label.getHeight(),
                      label.getJustificationType(), 1, 0.8f);
}

//==============================================================================
LookAndFeelNakedButtonSymbol::LookAndFeelNakedButtonSymbol()
{
    setBaseColours (*this);
}

void LookAndFeelNakedButtonSymbol::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isHighlighted,
                                                   bool isDown)
{
    const auto text = button.getButtonText();
    const bool isCaret = text == toText (Symbol::caretUp) || text == toText (Symbol::caretDown);
    const bool isLit = isHighlighted || isDown;

    g.setFont (getSymbolFont (isCaret ? 16 * scale : float (button.getHeight()) / 1.2f));
    g.setColour (isLit ? button.findColour (juce::TextButton::textColourOnId).withMultipliedAlpha (0.9f)
                       : button.findColour (juce::TextButton::textColourOffId).withMultipliedAlpha (0.6f));
    g.drawText (text, button.getLocalBounds().reduced (1, 0), juce::Justification::centredRight, false);
}

} // namespace qelt::lumen
