/*
 * Gives the panels over the editor their shared scaling, closing and text drawing, and builds a
 * dialog's content and a timed notice on top. A new scale goes to the look-and-feels first and
 * then triggers layout and repaint. The close button, a press outside and the timer all end in
 * close(), which lets one request through until stayOpen() rearms it.
 */
#include "qelt/editor/overlays/AbstractOverlay.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt
{

void AbstractOverlay::setScale (float newScale)
{
    // A first call with 1 equals the initial value and returns here too, so a subclass that relies
    // on the first call must check for itself, as WindowOverlay does with its empty bounds.
    if (std::exchange (scale, newScale) == newScale)
        return;

    overlayLookAndFeel.scale = buttonLookAndFeel.scale = bigLabelLookAndFeel.scale = symbolLookAndFeel.scale = scale;
    resized();
    repaint();
}

void AbstractOverlay::close (const juce::String& action)
{
    // A timer and a click can both ask to close; the flag drops the second request, so listeners
    // aren't told twice.
    if (std::exchange (closing, true))
        return;

    if (action.isNotEmpty())
        sendActionMessage (action);

    sendChangeMessage();
}

void AbstractOverlay::mouseDown (const juce::MouseEvent& e)
{
    if (closesOnOutsideClick && ! getLocalBounds().contains (e.getEventRelativeTo (this).getPosition()))
        close();
}

void AbstractOverlay::drawShadowedTextLine (juce::Graphics& g, const juce::String& text, int x, int baselineY,
                                            int maximumLineWidth, juce::Colour colour) const
{
    g.setFont (getRegularFont (14 * scale));
    g.setColour (juce::Colour (0x99ffffff));
    g.drawMultiLineText (text, x, baselineY + 1, maximumLineWidth);
    g.setColour (colour);
    g.drawMultiLineText (text, x, baselineY, maximumLineWidth);
}

void AbstractOverlay::drawShadowedTextBox (juce::Graphics& g, const juce::String& text, juce::Rectangle<int> area,
                                           const juce::Font& font, juce::Justification justification,
                                           juce::Colour colour)
{
    g.setFont (font);
    g.setColour (juce::Colour (0x7fffffff));
    g.drawText (text, area.translated (0, 1), justification);
    g.setColour (colour);
    g.drawText (text, area, justification);
}

//==============================================================================
WindowOverlay::WindowOverlay (const juce::String& title, int width, int height)
    : baseWidth (width), baseHeight (height)
{
    setName (title);
    setOpaque (true);
}

void WindowOverlay::setScale (float newScale)
{
    // Has to be read before the base call overwrites scale. The empty bounds catch a first call at
    // scale 1.
    const bool needsSize = newScale != scale || getBounds().isEmpty();
    AbstractOverlay::setScale (newScale);

    if (needsSize)
        setSize (scaled (float (baseWidth)), scaled (float (baseHeight)));
}

void WindowOverlay::paint (juce::Graphics& g)
{
    const juce::uint8 smallShadow[] = { 0x99, 0x55, 0x22, 0x11, 0x00 }, shadow[] = { 0x99, 0x50, 0x20, 0x10, 0x09 };
    int y = 0;

    g.fillAll (juce::Colour (0xffeeeeee));

    // Both arrays must keep the same length, or the conditional would no longer yield an array to
    // loop over. The values are alphas out of 255 for rows 0 to 4; 0x99 is 60 percent black.
    for (const auto alpha : scale == 1.0f ? smallShadow : shadow)
    {
        g.setColour (juce::Colours::black.withAlpha (alpha));
        g.fillRect (0, y++, getWidth(), 1);
    }

    g.setColour (juce::Colour (0xeeffffff));
    g.fillRect (0, 0, getWidth(), 1);
}

//==============================================================================
InfoBanner::InfoBanner (juce::Colour colourToUse, const juce::String& messageToShow, const juce::String& actionToSend,
                        int timeoutMilliseconds)
    : colour (colourToUse), message (messageToShow), action (actionToSend), closeButton (toText (Symbol::cross))
{
    setOpaque (true);
    closeButton.setLookAndFeel (&symbolLookAndFeel);
    addAndMakeVisible (closeButton);

    closeButton.onClick = [this]
    {
        if (! juce::Desktop::getInstance().getAnimator().isAnimating())
            close();
    };

    if (timeoutMilliseconds > 0)
        startTimer (timeoutMilliseconds);
}

void InfoBanner::paint (juce::Graphics& g)
{
    // Keeps a third of each channel's distance from white.
    g.fillAll (colour.brighter (2.0f));
    drawShadowedTextBox (g, message, { 6, 3, getWidth() - scaled (40), getHeight() - scaled (6) },
                         getRegularFont (15.5f * scale));
}

void InfoBanner::resized()
{
    closeButton.setBounds (getWidth() - scaled (3) - scaled (20), scaled (3), scaled (20), getHeight() - scaled (6));
}

void InfoBanner::mouseUp (const juce::MouseEvent& e)
{
    // Goes by where the press began, so a drag from the right edge onto the text does nothing.
    if (e.getMouseDownX() >= getWidth() - 34)
        return;

    // A banner with an action stays open after the click, so the action can be sent again.
    if (action.isEmpty())
        close();
    else
        sendActionMessage (action);
}

void InfoBanner::timerCallback()
{
    // A JUCE timer repeats until it is stopped.
    stopTimer();
    close();
}

} // namespace qelt
