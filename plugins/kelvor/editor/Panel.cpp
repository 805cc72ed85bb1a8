/*
 * Paints the plates, the logo, the caption of the mode knob and the labels over the controls. The
 * background, the logo and the labels are kept as images and let the mouse through, so a change in
 * what they show needs a repaint() to become visible. The background stacks translucent gradients
 * over opaque ones, which makes the order of its fills matter. A label has no text of its own: it
 * copies its control's name when told to follow it.
 */
#include "kelvor/editor/Panel.h"
#include "kelvor/lookandfeel/Shading.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt::kelvor
{

static const juce::Colour captionColour (0xffe5e5e5);

// The first fill is opaque: grey brightened by 1.5 at the top, by 1.05 after 7 % of the height,
// and plain at the bottom. The second is a faint white sheen that is gone halfway along the
// diagonal.
static void drawShadedPanel (juce::Graphics& g, Area area, float corner)
{
    constexpr juce::uint32 grey = 0xff1f1f1f;

    g.setGradientFill (linearGradient (area.getTopLeft(), area.getBottomLeft(),
                                       { { 0, withBrightness (grey, 1.5f) }, { 0.07, withBrightness (grey, 1.05f) },
                                         { 1, grey } }));
    g.fillRoundedRectangle (area, corner);
    g.setGradientFill (linearGradient (area.getTopLeft(), area.getBottomRight(),
                                       { { 0, 0x0affffff }, { 0.5, 0x00ffffff }, { 1, 0x00ffffff } }));
    g.fillRoundedRectangle (area, corner);
}

static void drawOlivePanel (juce::Graphics& g, Area area, float corner, float scale)
{
    const auto fill = [&] (Point end, std::initializer_list<GradientStop> stops)
    {
        g.setGradientFill (linearGradient (area.getTopLeft(), end, stops));
        g.fillRoundedRectangle (area, corner);
    };

    // The opaque base. It must come first, or it would cover the layers that follow.
    fill (area.getBottomRight(), { { 0, withBrightness (0xff42491c, 0.95f) }, { 0.1, 0xff393e18 },
                                   { 0.55, 0xff292d12 }, { 1, withBrightness (0xff292d12, 0.95f) } });
    // This fill and the next draw a light upper and a dark lower edge, each 1.2 % of the height.
    // On a plate 400 high that is 4.8.
    fill (area.getBottomLeft(), { { 0, 0x19ffffff }, { 0.012, 0x00ffffff }, { 1, 0x00ffffff } });
    fill (area.getBottomLeft(), { { 0, 0x00000000 }, { 0.988, 0x00000000 }, { 1, 0x66000000 } });

    const auto rim = makeFrame (area, corner,
                                area.reduced (float (toPixels (1.5f, scale)), float (toPixels (2, scale))), corner);
    g.setColour (juce::Colour (0x0effffff));
    g.fillPath (rim);
    shadeFrame (g, rim, 0x35000000, area.getBottomLeft(), area.getTopRight(), area.getBottomRight());

    fill (area.getBottomLeft(), { { 0, 0x18ffffff }, { 0.6, 0x00ffffff }, { 1, 0x00ffffff } });
}

Background::Background()
{
    // An opaque component must fill all its pixels itself. The fillAll() in paint() does this for
    // the margin and the rounded corners, which the plates leave free.
    setOpaque (true);
    setInterceptsMouseClicks (false, false);
    setBufferedToImage (true);
}

void Background::paint (juce::Graphics& g)
{
    const auto r = [this] (float length) { return float (scaled (length)); };
    const auto body = getLocalBounds().toFloat().reduced (r (2)), plate = body.withTrimmedRight (r (124));

    g.fillAll (juce::Colours::black);
    drawShadedPanel (g, body, r (3));
    drawEdgeShade (g, body, { r (4.5f), r (4.5f) / 2, 0, r (5.5f) });
    drawOlivePanel (g, plate, r (3), scale);
    drawEdgeShade (g, plate, { r (4.5f), r (5.5f), r (4.5f), r (5.5f) });
    // The shade begins where the olive plate ends. At scale 1 and a width of 669, the body runs
    // from 2 to 667, the plate ends at 667 - 124 = 543, and the shade starts at 665 - 122 = 543.
    drawLeftEdgeShade (g, body.withX (body.getWidth() - r (122)).withWidth (r (122)), r (3));
}

//==============================================================================
/** A K whose upper arm bends like a compressor's curve, in a ring, between the two names. */
static juce::Path makeLogo()
{
    const struct { float width; const char* centreLines; } strokes[]
    {
        { 1.8f, "M22 2 C16.5 2 16.5 11 22 11 C27.5 11 27.5 2 22 2 Z M23.5 8.5 L27 12 "
                "M39 2 H33 V11 H39 M33 6.5 H38 M45.5 2 V11 H51.5 M56 2 H64 M60 2 V11 M2 6.5 H11 M71 6.5 H80" },
        { 3.6f, "M41 21 C58.7 21 73 35.3 73 53 C73 70.7 58.7 85 41 85 C23.3 85 9 70.7 9 53 C9 35.3 23.3 21 41 21 Z" },
        { 6.4f, "M28 36.5 V69.5 M28 62 L39.5 45.5 Q45 37.5 57 36.5 M39 49 L54.5 69.5" },
        { 2.7f, "M1.5 96 V109 M10.5 96 L2.5 102.5 L10.5 109 M24.5 96 H16.5 V109 H24.5 M16.5 102.5 H23 "
                "M30.5 96 V109 H38 M40 96 L45 109 L50 96 M60 96 C52.7 96 52.7 109 60 109 C67.3 109 67.3 96 60 96 Z "
                "M71.5 109 V96 H76 C81.5 96 81.5 103.5 76 103.5 H71.5 M76 103.5 L80.5 109" }
    };

    // Strokes become outlines in one path, so a single transform scales their widths along with
    // their shapes, and paint() can fill the whole logo at once.
    juce::Path logo;

    for (const auto& [width, centreLines] : strokes)
    {
        juce::Path stroke;
        // The last argument makes the curves finer than this small drawing needs, so they stay
        // smooth when the path is enlarged.
        juce::PathStrokeType (width, juce::PathStrokeType::curved, juce::PathStrokeType::rounded)
            .createStrokedPath (stroke, juce::Drawable::parseSVGPath (centreLines), {}, 8.0f);
        logo.addPath (stroke);
    }

    return logo;
}

KelvorLogo::KelvorLogo()
{
    setInterceptsMouseClicks (false, false);
    // paint() builds the whole path anew, and the kept image spares that until the logo has to be
    // repainted.
    setBufferedToImage (true);
}

void KelvorLogo::paint (juce::Graphics& g)
{
    const auto logo = makeLogo();
    // The two pixels left free at the bottom take the shadow, which is moved down by 2 and would
    // be cut off otherwise. The face is moved by 1, so the shadow shows one pixel below it.
    const auto fit = logo.getTransformToScaleToFit (getLocalBounds().withTrimmedBottom (2).toFloat(), true);

    g.setColour (juce::Colour (0xee000000));
    g.fillPath (logo, fit.translated (0, 2));
    setVerticalGradient (g, withBrightness (0xff686868, 0.8f), 0, withBrightness (0xff686868, 1.3f),
                         float (getHeight()));
    g.fillPath (logo, fit.translated (0, 1));
}

//==============================================================================
void AlphaBetaSigma::setMode (float newMode)
{
    // The tick calls this again and again, so it repaints only if the value differs from the
    // stored one.
    if (std::exchange (mode, newMode) != newMode)
        repaint();
}

void AlphaBetaSigma::paint (juce::Graphics& g)
{
    const auto width = float (getWidth());
    // The spot stays a tenth of the width away from both ends. With a width of 50, the modes 0,
    // 0.5 and 1 put it at 5, 25 and 45.
    const Point spot ((0.1f + 0.8f * mode) * width, float (getHeight()) / 2);

    const auto draw = [&] (juce::Colour inside, juce::uint32 outside, float baseline)
    {
        g.setGradientFill (radialGradient (spot, { spot.x + 0.08f * width, 0 },
                                           { { 0, inside }, { 0.5, inside }, { 1, outside } }));
        g.drawSingleLineText (juce::String::fromUTF8 ("α - β - σ"), getWidth() / 2, int (baseline * scale),
                              juce::Justification::horizontallyCentred);
    };

    g.setFont (getSemiBoldFont (18 * scale));
    // The dark copy goes first and one unit lower, so it shows as a shadow under the light one.
    draw (juce::Colour (0x80000000), 0x1a000000, 17);
    draw (captionColour, 0x33e5e5e5, 16);
}

//==============================================================================
ControlLabel::ControlLabel (const juce::Component& controlToFollow) : control (controlToFollow)
{
    // The label keeps just a reference, so it must be destroyed before its control. KelvorEditor
    // declares its labels after the sliders, which gives that order.
    setInterceptsMouseClicks (false, false);
    setBufferedToImage (true);
}

void ControlLabel::followComponent()
{
    setAlpha (control.getAlpha());
    setVisible (control.isVisible());

    // setName() doesn't repaint, and the kept image would go on showing the old text. The
    // comparison spares a repaint when nothing has changed.
    if (getName() != control.getName())
    {
        setName (control.getName());
        repaint();
    }
}

void ControlLabel::updatePosition()
{
    // Uses the label's own scale, which must be set before. At scale 1, a control at x = 41, y =
    // 328 and 64 wide gets a label at 31, 303, which is 84 by 20 and ends 5 above the control.
    setBounds (control.getBounds().expanded (int (10.5f * scale), 0).translated (0, -int (25.5f * scale))
                   .withHeight (int (20.5f * scale)));
}

void ControlLabel::paint (juce::Graphics& g)
{
    g.setFont (getSemiBoldFont (14 * scale));
    drawShadowedText (g, getName(), getLocalBounds().reduced (1), dimIfDisabled (captionColour, *this),
                      { dimIfDisabled (juce::Colour (0x80000000), *this), 1, 1 }, juce::Justification::centred, 1);
}

} // namespace qelt::kelvor
