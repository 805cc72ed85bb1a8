/*
 * Gives the editor its colours and draws its labels, slider text boxes and pop-up menu items. The
 * constructor fills the colour table, and the drawing methods look colours up there, or first on a
 * component that has its own. createSliderTextBox copies a slider's colours to a new label and
 * leaves the font height in a property, which drawLabel reads at each paint. The fonts come from
 * the shared Art object.
 */
#include "quoin/LookAndFeel.h"

namespace quoin
{

LookAndFeelSorrelton::LookAndFeelSorrelton()
{
    using namespace juce;
    // The first two digits are the alpha: the pill is black at 0x31 of 0xff, about 19 %, so what
    // lies behind it shows through.
    const Colour light (0xffcecdc9), slate (0xff36414e), pill (0x31000000), black (0xff000000), nothing (0x00000000);

    setColours (light, { Label::textColourId, Label::backgroundWhenEditingColourId, Label::outlineWhenEditingColourId,
                         ComboBox::textColourId, PopupMenu::textColourId, PopupMenu::highlightedBackgroundColourId,
                         PopupMenu::headerTextColourId, TextButton::textColourOffId, Slider::textBoxTextColourId,
                         Slider::rotarySliderFillColourId });
    setColours (slate, { PopupMenu::backgroundColourId, PopupMenu::highlightedTextColourId,
                         TextButton::textColourOnId });
    setColours (pill, { Label::backgroundColourId, ComboBox::backgroundColourId, TextButton::buttonColourId,
                        TextButton::buttonOnColourId });
    setColours (black, { Label::textWhenEditingColourId, Slider::textBoxHighlightColourId });
    setColours (nothing, { ComboBox::outlineColourId, ComboBox::buttonColourId, ComboBox::arrowColourId,
                           TextEditor::backgroundColourId, Slider::thumbColourId, Slider::textBoxOutlineColourId,
                           ProgressBar::backgroundColourId, ProgressBar::foregroundColourId });
}

void LookAndFeelSorrelton::setTextColour (juce::Colour colour)
{
    // This also replaces the slate that the constructor gave to TextButton::textColourOnId, so
    // afterwards a button's text has the same colour on and off.
    setColours (colour, { juce::Label::textColourId, juce::TextButton::textColourOffId,
                          juce::TextButton::textColourOnId, juce::ComboBox::textColourId });
}

void LookAndFeelSorrelton::drawLabel (juce::Graphics& g, juce::Label& label)
{
    const auto area = label.getLocalBounds();
    const auto background = label.findColour (juce::Label::backgroundColourId);
    const auto outline = label.findColour (juce::Label::outlineColourId);

    if (label.isEditable() && ! background.isTransparent())
    {
        g.setColour (label.isEnabled() ? background : background.withAlpha (0.5f));
        // A radius of half the height makes the ends of the pill fully round.
        g.fillRoundedRectangle (area.toFloat(), area.toFloat().getHeight() * 0.5f);
    }

    // While the label is being edited, its text editor lies on top and shows the text, which would
    // otherwise appear twice.
    if (! label.isBeingEdited())
    {
        const float alpha = label.isEnabled() ? 1.0f : 0.5f;
        g.setFont (art->getFont ((float) label.getProperties().getWithDefault ("fontHeight", fontHeight)));
        g.setColour (label.findColour (juce::Label::textColourId).withMultipliedAlpha (alpha));
        // The line limit is the height in pixels, so in effect the height alone decides. The jmax
        // keeps one line for a label without height.
        g.drawFittedText (label.getText(), area, label.getJustificationType(), juce::jmax (1, area.getHeight()),
                          label.getMinimumHorizontalScale());
        g.setColour (outline.withMultipliedAlpha (alpha));
    }
    else if (label.isEnabled())
    {
        g.setColour (outline);
    }

    g.drawRect (area.toFloat(), 1.0f);
}

// The slider takes ownership of the returned label.
juce::Label* LookAndFeelSorrelton::createSliderTextBox (juce::Slider& slider)
{
    // Not JUCE's own label for sliders, which keeps the mouse wheel to itself.
    auto* label = new juce::Label();
    const bool isBar = slider.getSliderStyle() == juce::Slider::LinearBar
                    || slider.getSliderStyle() == juce::Slider::LinearBarVertical;
    const auto text = slider.findColour (juce::Slider::textBoxTextColourId),
               background = slider.findColour (juce::Slider::textBoxBackgroundColourId),
               outline = slider.findColour (juce::Slider::textBoxOutlineColourId);

    // The height is copied here, so a later change of the member fontHeight doesn't reach a label
    // that already has the property.
    label->getProperties().set ("fontHeight", isBar ? 15.0f : fontHeight);
    label->setJustificationType (juce::Justification::centred);
    label->setColour (juce::Label::textColourId, text);
    // Transparent, so that drawLabel adds no second pill over the one that BarSlider_Sorrelton
    // paints itself.
    label->setColour (juce::Label::backgroundColourId, isBar ? juce::Colour (0x00000000) : background);
    label->setColour (juce::Label::outlineColourId, outline);
    label->setColour (juce::TextEditor::textColourId, text);
    label->setColour (juce::TextEditor::backgroundColourId, background.withAlpha (isBar ? 0.7f : 1.0f));
    label->setColour (juce::TextEditor::outlineColourId, outline);
    label->setColour (juce::TextEditor::highlightColourId, slider.findColour (juce::Slider::textBoxHighlightColourId));
    label->setColour (juce::TextEditor::highlightedTextColourId, text);    // JUCE's own is as black as the highlight

    return label;
}

void LookAndFeelSorrelton::drawPopupMenuItem (juce::Graphics& g, const juce::Rectangle<int>& area, bool isSeparator,
                                              bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                                              const juce::String& text, const juce::String& shortcut,
                                              const juce::Drawable* icon, const juce::Colour* textColour)
{
    if (isSeparator)
    {
        auto line = area.reduced (5, 0);
        // Centres two rows of one pixel: a height of 10 leaves 4 rows above, then come the dark
        // and the light one.
        line.removeFromTop (line.getHeight() / 2 - 1);
        g.setColour (juce::Colour (0x33000000));
        g.fillRect (line.removeFromTop (1));
        g.setColour (juce::Colour (0x66ffffff));
        g.fillRect (line.removeFromTop (1));
        return;
    }

    auto rest = area.reduced (1);

    if (isHighlighted)
    {
        g.setColour (findColour (juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect (rest);
        g.setColour (findColour (juce::PopupMenu::highlightedTextColourId));
    }
    else
    {
        // An item's own colour counts only here. Under the highlight it is ignored.
        g.setColour (textColour != nullptr ? *textColour : findColour (juce::PopupMenu::textColourId));
    }

    // Must come after setColour, which would replace the opacity. It fades the text, the tick and
    // the arrow, while the icon is drawn with an opacity of its own.
    if (! isActive)
        g.setOpacity (0.3f);

    auto font = getPopupMenuFont();
    // An item lower than the menu font gets smaller letters that still fit into it.
    font.setHeight (juce::jmin (font.getHeight(), (float) area.getHeight()));
    g.setFont (font);

    // Taken off even without an icon or a tick, so that the texts of items of equal height start
    // at the same place. An item 20 high leaves 18 inside the border: the column is 22 wide, and
    // the icon area 16 by 12.
    const auto iconArea = rest.removeFromLeft (rest.getHeight() * 5 / 4).reduced (3).toFloat();

    if (icon != nullptr)
    {
        icon->drawWithin (g, iconArea, juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize,
                          1.0f);
    }
    else if (isTicked)
    {
        const auto tick = getTickShape (1.0f);
        // The shape is scaled into the icon area with its proportions kept, so the height passed
        // to getTickShape doesn't set its final size.
        g.fillPath (tick, tick.getTransformToScaleToFit (iconArea, true));
    }

    if (hasSubMenu)
    {
        const float height = 0.6f * getPopupMenuFont().getAscent();
        // Cuts the arrow's column off the right side, which keeps the text drawn further down out
        // of it.
        const float x = (float) rest.removeFromRight ((int) height).getX(), middle = (float) rest.getCentreY();
        juce::Path arrow;
        arrow.addTriangle (x, middle - height * 0.5f, x, middle + height * 0.5f, x + height * 0.6f, middle);
        g.fillPath (arrow);
    }

    rest.removeFromRight (3);
    g.drawFittedText (text, rest, juce::Justification::centredLeft, 1);

    if (shortcut.isNotEmpty())
    {
        g.setFont (font.withHeight (font.getHeight() * 0.75f).withHorizontalScale (0.95f));
        g.drawText (shortcut, rest, juce::Justification::centredRight, true);
    }
}

} // namespace quoin
