// The two kinds of knob. The light comes from the upper left; `s` is the editor's scale.
#include "kelvor/lookandfeel/LookAndFeels.h"
#include "kelvor/lookandfeel/Shading.h"
#include "qelt/editor/widgets/RotaryRuler.h"

namespace qelt::kelvor
{

using Transform = juce::AffineTransform;

// Takes the largest square that fits. A wide area centres it, a tall one keeps it at the top: 100
// x 60 at x = 0 gives a side of 60 at x = 20, while 60 x 100 leaves x and y alone. The integer
// division keeps the left edge on a whole pixel.
static Area getSquare (int x, int y, int width, int height)
{
    const int side = juce::jmin (width, height);
    return juce::Rectangle (width > height ? (width - height) / 2 : x, y, side, side).toFloat();
}

// Uses the plain share of the range that lies below the value, so a skew set on the slider has no
// effect on the angle. The range must not be empty, since its length is the divisor.
static float getAngle (const juce::Slider& slider)
{
    return getKnobAngle (float ((slider.getValue() - slider.getMinimum()) / slider.getRange().getLength()));
}

/** A point on the way from the upper left corner to the lower right one. */
static Point onDiagonal (Area area, float proportion)
{
    return area.getRelativePoint (proportion, proportion);
}

// `centre` and `edge` are places on the disc's diagonal, and the distance between them is the
// radius of the glow. On a 100 px disc, 0.18 and 0.45 put the centre at (18, 18) and let the light
// fade out after 38 px.
static void fillGloss (juce::Graphics& g, Area disc, juce::uint32 argb, float centre, float edge)
{
    g.setGradientFill (radialGradient (onDiagonal (disc, centre), onDiagonal (disc, edge),
                                       { { 0, argb }, { 1, 0x00ffffff } }));
    g.fillEllipse (disc);
}

// `inner` is the share of the radius that stays empty: 0.4 paints just the outer 60 percent.
// Angles are in radians, clockwise from the top.
static void fillWedge (juce::Graphics& g, Area circle, float angle, float halfWidth, float inner)
{
    juce::Path wedge;
    wedge.addPieSegment (circle, angle - halfWidth, angle + halfWidth, inner);
    g.fillPath (wedge);
}

/** Grain over the body and over what else the shape holds. The grain turns with the knob. */
static void drawNoise (juce::Graphics& g, const juce::Image& noise, int size, Area body, juce::Path shape,
                       const Transform& rotation)
{
    // The clip and the opacity set below end with this scope, so the caller's state comes back.
    const juce::Graphics::ScopedSaveState state (g);
    // `shape` is a copy, so the body can be added to it. The extra half pixel takes in the soft
    // edge of the disc.
    shape.addEllipse (body.expanded (0.5f));
    g.reduceClipRegion (shape);
    g.setOpacity (0.08f);
    // Before it is turned, the image lies at the component's origin, not at the knob. So `size`
    // has to reach past the right and bottom edges of the body. The turn is about the body's
    // centre, which keeps a disc covered at other angles too.
    g.drawImageTransformed (noise.getClippedImage ({ size, size }), rotation);
}

// Paints what both kinds of knob share, from the bottom up: the shadow, three stacked discs and a
// gloss. It has to come first, because the discs are opaque.
static void drawKnobBase (juce::Graphics& g, Area body, float s)
{
    g.setColour (juce::Colour (0x18000000));
    g.fillEllipse (body.expanded (s));

    // Three discs of the same faint black, shifted to the lower right, add up to a soft shadow.
    // Along that diagonal they stand out from the body by about 1.8, 3.8 and 1.4 times s. One disc
    // darkens by 14.5 percent, all three together by about 37.
    g.setColour (juce::Colour (0x25000000));
    g.fillEllipse (body.reduced (s).translated (2 * s, 2 * s));
    g.fillEllipse (body.expanded (s).translated (2 * s, 2 * s));
    g.fillEllipse (body.translated (s, s));

    // `reach` is the place on the body's diagonal where the dark colour is attained, and `inset`
    // is in units of s. The last gradient starts at the component's origin instead of the body's
    // corner.
    const struct { Point from; juce::uint32 light, dark; float reach, inset; } layers[]
    {
        { body.getTopLeft(),    0xffa0a0a0, 0xff080808, 0.6f, 0.0f },
        { body.getTopLeft(),    0xff585858, 0xff060606, 0.8f, 0.5f },
        { {},                   0xff535353, 0xff060606, 0.9f, 1.2f }
    };

    // The order matters: each disc is smaller than the one before and leaves a thin ring of it
    // visible, 0.5 s wide and then 0.7 s.
    for (const auto& [from, light, dark, reach, inset] : layers)
    {
        g.setGradientFill (linearGradient (from, onDiagonal (body, reach), { { 0, light }, { 1, dark } }));
        g.fillEllipse (body.reduced (inset * s));
    }

    fillGloss (g, body, 0x20ffffff, 0.18f, 0.45f);
}

//==============================================================================
static void drawGrip (juce::Graphics& g, Area circle, float angle, float s)
{
    // The number of teeth grows with the scale, so a tooth stays about equally wide in pixels. It
    // need not be whole: at a scale of 1.25 there are 43.75 periods and 44 teeth, and the last one
    // ends at 43.6, just before the full turn.
    const float count = 35 * s, period = juce::MathConstants<float>::twoPi / count;
    juce::Path teeth;

    for (float i = 0; i < count; ++i)
        teeth.addPieSegment (circle, angle + (i + 0.24f) * period, angle + (i + 0.6f) * period, 0.4f);

    g.setGradientFill (radialGradient (circle.getCentre(), circle.getBottomRight(),
                                       { { 0, 0x84101010 }, { 1, 0x84000000 } }));
    g.fillPath (teeth);
}

// Paints from the bottom up, and later parts hide the inner ends of earlier ones. With a side of
// 55 and a scale of 1, the margin is 6 and the body 43 px wide. The shadow reaches 3 px past the
// body's right and bottom edges and still fits in the square.
static void drawMetalKnob (juce::Graphics& g, Area square, float angle, float s, const juce::Image& noise)
{
    constexpr float markHalfWidth = 0.039f;
    const juce::Colour markColour (0xf2ffffff);

    const float side = square.getWidth();
    const auto body = square.reduced (s + side / 11).translated (0, s);
    const float size = body.getWidth();
    drawKnobBase (g, body, s);

    fillGloss (g, body.reduced (0.098f * side), 0x3bffffff, 0.32f, 0.75f);
    fillGloss (g, body.reduced (0.098f * side), 0xb5ffffff, 0.43f, 0.69f);

    const auto cap = body.reduced (0.18f * side);
    g.setGradientFill (radialGradient (cap.getTopLeft(), cap.getCentre(), { { 0, 0xff707070 }, { 1, 0xff202020 } }));
    g.fillEllipse (cap);

    drawGrip (g, body.reduced (5.3f * s), angle, s);

    juce::Path rimLine;
    // The line is built upright around the origin, then turned and moved to the centre. For a body
    // of 43 px at scale 1 it is 1.29 px wide and runs inwards to a radius of 16.1. The wedge
    // starts at 16.5 with the same width, so both read as one mark.
    rimLine.addRectangle (-0.015f * size, -0.5f * size, 0.03f * size, 0.125f * size);
    g.setColour (markColour);
    fillWedge (g, body.reduced (5 * s), angle, markHalfWidth, 0.4f);
    g.fillPath (rimLine, Transform::rotation (angle).translated (body.getCentre()));

    g.setGradientFill (linearGradient (onDiagonal (body, 0.18375f), onDiagonal (body, 0.81625f),
                                       { { 0, 0x66b3b3b3 }, { 1, 0xff000000 } }));
    // This disc has half the body's diameter. It covers the inner ends of the teeth and of the
    // mark, so it must follow them. The flat disc on top leaves a narrow ring of the gradient.
    g.fillEllipse (body.reduced (0.25f * size));
    g.setColour (juce::Colour (0xff242424));
    g.fillEllipse (body.reduced (0.27f * size));

    g.setColour (markColour);
    // The last piece of the mark lies across the edge of the centre disc, so it is painted after
    // that disc.
    fillWedge (g, body.reduced (9.6f * s), angle, 3 * markHalfWidth, 0.76f);

    drawNoise (g, noise, int (20 * s + size), body, {},
               Transform::rotation (angle, body.getCentreX(), body.getCentreY()));
}

void LookAndFeelCustom::drawRotarySlider (juce::Graphics& g, int x, int y, int width, int height, float, float, float,
                                          juce::Slider& slider)
{
    auto square = getSquare (x, y, width, height);

    // A large square shrinks to the limit, stays at the top and is centred again by a whole number
    // of pixels. With a limit of 54, a square of 60 moves right by 3. The shift still uses the old
    // width, as the assignment comes last.
    if (const auto largest = float (cut (54.5f)); square.getWidth() > largest)
        square = square.withSize (largest, largest).translated (std::ceil ((square.getWidth() - largest) / 2), 0);

    if (! square.isEmpty())
        drawMetalKnob (g, square, getAngle (slider), scale, noise);
}

//==============================================================================
namespace
{

/** The bar of a chicken-head knob. Its shapes are given in units of its length, around its centre, tip upwards. */
class Pointer
{
public:
    Pointer (Area frameToFill, float angleToShow) : frame (frameToFill), angle (angleToShow) {}

    /** The inset, in pixels, makes it narrower. */
    juce::Path getOutline (float inset = 0) const
    {
        // Turns pixels into units of the pointer's length, so the frame must not be empty. An
        // inset of 0.8 in a frame of 80 px gives 0.01 and narrows the tip from 0.04 to 0.03 on
        // either side. The two ends keep their height.
        const float d = inset / frame.getWidth();
        return makeShape ({ { d - 0.04f, -0.49f }, { 0.04f - d, -0.49f }, { 0.14f - d, 0.41f }, { 0.12f - d, 0.45f },
                            { d - 0.12f, 0.45f }, { d - 0.14f, 0.41f } });
    }

    void drawShadow (juce::Graphics& g, float s) const
    {
        // The outline is already turned when it is scaled and shifted, so the shadow falls to the
        // lower right at whatever angle the knob stands.
        const auto fill = [&] (const juce::Path& shape, float factor, float distance)
        {
            g.fillPath (shape, Transform::scale (factor, factor, frame.getCentreX(), frame.getCentreY())
                                   .translated (distance * frame.getWidth(), distance * frame.getWidth()));
        };

        const auto outline = getOutline(), narrow = getOutline (0.8f);
        g.setColour (juce::Colour (0x18000000));
        fill (outline, 1.0f, 0.008f);
        fill (outline, 0.98f, 0.03f);
        fill (outline, 0.95f, 0.05f);

        // Larger scales take more and finer steps for the same total shift, 0.09 of the frame: 6
        // steps at a scale of 1.5. The colour set above still applies.
        for (float i = 1, count = std::trunc (4 * s); i <= count; ++i)
            fill (narrow, 1 + 0.02f * i / count, 0.09f * i / count);
    }

    void drawFacets (juce::Graphics& g) const
    {
        const auto fill = [&] (float light, const juce::Path& facet)
        {
            g.setColour (juce::Colours::white.withMultipliedBrightness (0.55f * light));
            g.fillPath (facet);
        };

        // `x` is -1 for the left half and 1 for its mirror image. The halves meet on the centre
        // line, and the top painted later leaves just their outer edges visible.
        const auto side = [this] (float x)
        {
            return makeShape ({ { 0.04f * x, -0.49f }, { 0, -0.49f }, { 0, 0.45f }, { 0.091f * x, 0.436f },
                                { 0.128f * x, 0.436f }, { 0.14f * x, 0.41f } });
        };

        const auto bevel = [this] (float x)
        {
            return makeShape ({ { 0.14f * x, 0.41f }, { 0.128f * x, 0.41f }, { 0.1f * x, 0.436f },
                                { 0.12f * x, 0.45f } });
        };

        // Squaring makes the light fall off faster. With the tip straight up, the left side gets
        // 0.83 and the right one 0.05, as the light from the upper left demands.
        fill (juce::square (getLight (35)), side (-1));
        fill (juce::square (getLight (-125)), side (1));

        // Three layers, so that the top darkens in steps from its edges.
        const float brightness = 0.75f + 0.22f * juce::square (getLight (-45));
        g.setGradientFill (linearGradient (frame.getTopLeft(), onDiagonal (frame, 0.9f),
                                           { { 0, withBrightness (0x8c575757, brightness) },
                                             { 1, withBrightness (0x8c050505, brightness) } }));

        // A layer has an opacity of 55 percent. The outermost strip gets one, the next two and the
        // middle three, which hides 55, 80 and 91 percent of the sides below.
        for (const float inset : { 0.8f, 1.6f, 2.4f })
            g.fillPath (getOutline (inset));

        // The top layers reach down to the lower end, so the bevels and the end faces have to be
        // painted after them.
        fill (juce::square (getLight (85)), bevel (-1));
        fill (juce::square (getLight (185)), bevel (1));
        fill (getLight (-45),
              makeShape ({ { -0.04f, -0.49f }, { 0.04f, -0.49f }, { 0.04f, -0.474f }, { -0.04f, -0.474f } }));
        fill (juce::square (getLight (135)),
              makeShape ({ { 0.12f, 0.45f }, { -0.12f, 0.45f }, { -0.1f, 0.436f }, { 0.1f, 0.436f } }));
    }

private:
    /** From 0 to 1, for a facet that faces the light when the knob stands at the given angle. */
    float getLight (float degrees) const    { return (1 + std::cos (angle - juce::degreesToRadians (degrees))) / 2; }

    // Joins the corners in the given order; there must be at least one.
    juce::Path makeShape (std::initializer_list<Point> corners) const
    {
        juce::Path shape;
        shape.startNewSubPath (*corners.begin());

        for (const auto corner : std::span (corners).subspan (1))
            shape.lineTo (corner);

        shape.closeSubPath();
        // Scaling and turning happen around the origin, so the move to the centre must be last. In
        // a frame of 100 px at 90 degrees, a tip at (0, -0.49) ends up 49 px right of the centre.
        shape.applyTransform (Transform::scale (frame.getWidth()).rotated (angle).translated (frame.getCentre()));
        return shape;
    }

    const Area frame;
    const float angle;
};

} // namespace

// The body is kept small because the pointer overhangs it. With a side of 100 and a scale of 1,
// the body's radius is 29 px, while the pointer reaches 47 px from the same centre.
static void drawChickenHeadKnob (juce::Graphics& g, Area square, float angle, float s, const juce::Image& noise)
{
    const float side = square.getWidth();
    const auto body = square.reduced (s + 0.2f * side), inner = body.reduced (5 * s);
    drawKnobBase (g, body, s);

    // The tint is even up to 95 percent of the radius and fades out in the rest, which gives it a
    // soft edge.
    g.setGradientFill (radialGradient (inner.getCentre(), { inner.getCentreX(), inner.getBottom() },
                                       { { 0, 0x50202020 }, { 0.95, 0x50202020 }, { 1, 0x00202020 } }));
    g.fillEllipse (inner);
    fillGloss (g, body.reduced (0.05f * side), 0x34ffffff, 0.45f, 0.65f);

    const auto frame = square.reduced (side / 50);
    const Pointer pointer (frame, angle);
    pointer.drawShadow (g, s);
    pointer.drawFacets (g);

    // Taking off 2 s lets the mark begin at the pointer's tip. In a frame of 96 px at scale 1 it
    // runs from a radius of 47 px to 28.7, where the wedge on the 29 px body carries it on towards
    // the centre.
    const float length = frame.getWidth() - 2 * s;
    juce::Path mark;
    mark.addRectangle (-0.0085f * length, -0.5f * length, 0.017f * length, 0.195f * length);
    g.setColour (juce::Colour (0xe9ffffff));
    g.fillPath (mark, Transform::rotation (angle).translated (frame.getCentre()));
    fillWedge (g, body, angle, 0.025f, 0.44f);

    // The outline is passed along so that the grain also covers the parts of the pointer outside
    // the body.
    drawNoise (g, noise, int (10 * s + frame.getWidth()), body, pointer.getOutline(),
               Transform::rotation (angle, frame.getCentreX(), frame.getCentreY()));
}

void LookAndFeelChickenHead::drawRotarySlider (juce::Graphics& g, int x, int y, int width, int height, float, float,
                                               float, juce::Slider& slider)
{
    // There is no upper limit to the size here. An empty square is skipped because Pointer divides
    // by the frame's width.
    if (const auto square = getSquare (x, y, width, height); ! square.isEmpty())
        drawChickenHeadKnob (g, square, getAngle (slider), scale, noise);
}

} // namespace qelt::kelvor
