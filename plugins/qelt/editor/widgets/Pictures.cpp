/*
 * Draws a few small pictures from vector outlines and plain shapes, and shows one that is loaded
 * from a server. Loading makes the spinner visible, which starts its timer; the arriving picture
 * hides it, which stops the timer again.
 */
#include "qelt/editor/widgets/Pictures.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt
{

// Fits the outline's own bounds, not a view box, into the area, centred and in proportion. An
// outline of 549 by 459 in an area of 100 by 100 becomes 100 wide and about 84 high. A shape added
// beyond the present bounds would shrink the others.
static void fillOutline (juce::Graphics& g, const char* svgPath, juce::Rectangle<int> area)
{
    const auto path = juce::Drawable::parseSVGPath (svgPath);
    g.fillPath (path, path.getTransformToScaleToFit (area.toFloat(), true));
}

void MakerLogo::paint (juce::Graphics& g)
{
    // A roof over the five bars of a spectrum, on a floor; 549 by 459.
    g.setColour (juce::Colours::black);
    fillOutline (g, "M274.5 0 L549 200 L515 247 L274.5 72 L34 247 L0 200 Z "
                    "M85 300 h55 v95 h-55 Z M166 225 h55 v170 h-55 Z M247 150 h55 v245 h-55 Z "
                    "M328 255 h55 v140 h-55 Z M409 320 h55 v75 h-55 Z M55 419 h439 v40 h-439 Z", getLocalBounds());
}

void MouseToggleButton::paintButton (juce::Graphics& g, bool, bool)
{
    const int w = getWidth(), h = getHeight();
    const bool leftIsContinuous = getToggleState();
    g.setFont (getRegularFont (float (h / 4)));

    // The white text goes first and one pixel higher, so it shows as a light edge above the black.
    for (const auto& [colour, baseline] : { std::pair (juce::Colours::white, h / 3 - 1),
                                            std::pair (juce::Colours::black, h / 3) })
    {
        g.setColour (colour);
        // In a button of 200 by 100 this label ends at 60 and the other starts at 140. The mouse,
        // about 53 wide, stands between them.
        g.drawSingleLineText (leftIsContinuous ? "Continuous" : "Stepped", int (w * 0.3), baseline,
                              juce::Justification::right);
        g.drawSingleLineText (leftIsContinuous ? "Stepped" : "Continuous", int (w * 0.7), baseline);
    }

    // Body, two buttons, wheel and two pieces of cable; 254 by 475.
    g.setColour (juce::Colour (0xff202020));
    fillOutline (g, "M0 272 H254 V348 C254 420 197 475 127 475 C57 475 0 420 0 348 Z "
                    "M0 256 V222 C0 155 52 101 119 96 V136 C102 140 92 152 92 168 V206 C92 222 102 234 119 238 V256 Z "
                    "M254 256 V222 C254 155 202 101 135 96 V136 C152 140 162 152 162 168 V206 C162 222 152 234 135 238 "
                    "V256 Z M108 170 C108 146 146 146 146 170 V204 C146 228 108 228 108 204 Z "
                    "M120 86 V70 C120 48 136 36 156 36 H180 V50 H156 C143 50 134 57 134 70 V86 Z "
                    "M180 36 C196 36 204 26 204 12 V0 H218 V12 C218 34 204 50 180 50 Z",
                 { int (w * 0.2), 0, int (w * 0.6), h });
}

void MenuMarker::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff0084f2));
    g.setColour (juce::Colours::white);
    drawSymbolGlyph (g, Symbol::exclamation, float (getHeight()), getLocalBounds().toFloat());
}

//==============================================================================
void LoaderSpinner::paint (juce::Graphics& g)
{
    for (int i = 0; i < 4; ++i)
    {
        // Each square is a tenth of a cycle ahead of the one to its left. At frame 0 the opacities
        // are about 0.5, 0.79, 0.98 and 0.98.
        const float phase = float (frame) / framesPerCycle + 0.1f * float (i);
        g.setColour (colour.withAlpha ((std::sin (phase * juce::MathConstants<float>::twoPi) + 1) / 2));
        g.fillRect (10 * i, 0, 8, 8);
    }
}

void LoaderSpinner::visibilityChanged()
{
    // A rate of 0 stops the timer. At 30 frames a second a cycle takes about a second.
    startTimerHz (isVisible() ? framesPerCycle : 0);
}

void LoaderSpinner::timerCallback()
{
    frame = (frame + 1) % framesPerCycle;
    repaint();
}

void CachedUrlImage::load (const juce::URL& url)
{
    loader.cancel();
    loader.loadImage (url, getWidth(), getHeight());
    spinner.setVisible (true);
}

void CachedUrlImage::urlImageReceived (AsyncUrl&, const juce::Image& picture)
{
    spinner.setVisible (false);
    // Covers the component and cuts off what juts out: a picture of 40 by 20 fills 100 by 100 as
    // if it were 200 by 100.
    setImage (picture, juce::RectanglePlacement::fillDestination);
}

} // namespace qelt
