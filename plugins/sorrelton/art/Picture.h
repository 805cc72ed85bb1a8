#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** What the programs that draw the editors' pictures have in common. */
namespace art
{

using Point = juce::Point<float>;
using Area = juce::Rectangle<float>;

/** A colour whose components may leave the range 0 to 1 while light is added up. Alpha isn't premultiplied. */
struct Tone
{
    Tone() = default;
    Tone (float red, float green, float blue, float alpha = 1.0f)   : r (red), g (green), b (blue), a (alpha) {}
    Tone (juce::Colour c)   : r (c.getFloatRed()), g (c.getFloatGreen()), b (c.getFloatBlue()), a (c.getFloatAlpha()) {}
    explicit Tone (juce::uint32 argb)   : Tone (juce::Colour (argb)) {}

    Tone withAlpha (float alpha) const          { return { r, g, b, alpha }; }
    Tone operator* (float light) const          { return { r * light, g * light, b * light, a }; }
    Tone operator+ (float light) const          { return { r + light, g + light, b + light, a }; }

    float r = 0, g = 0, b = 0, a = 0;
};

Tone mix (Tone from, Tone to, float amount);

//==============================================================================
/** Distances to the edge of a shape, negative inside. */
inline float toCircle (Point p, Point centre, float radius)     { return p.getDistanceFrom (centre) - radius; }
float toBox (Point, Area, float cornerRadius);

/** A smooth step from 0 below `from` to 1 above `to`. */
float ramp (float from, float to, float x);

/** How much of the light a shape takes away at this distance from its edge. */
float shadow (float distance, float blur);

/** A pixel's coverage by a shape at this distance from its edge: 1 inside, 0 outside. */
inline float inside (float distance)                            { return juce::jlimit (0.0f, 1.0f, 0.5f - distance); }

//==============================================================================
/** Letters for captions. The height is that of the em square, the spacing a part of it. */
struct Lettering
{
    juce::Typeface::Ptr typeface;
    float height = 20, spacing = 0;

    /** The outline of a line of text. The baseline runs through `at`, which is its left end, its middle or its right
        end. */
    juce::Path operator() (const juce::String&, Point at,
                           juce::Justification = juce::Justification::horizontallyCentred) const;
};

juce::Typeface::Ptr loadTypeface (const juce::String& file);

//==============================================================================
/** A picture in the making, in floating point: nothing is rounded before it is saved. */
class Picture
{
public:
    /** Width and height are pixels. All other positions are units of pixelsPerUnit pixels, so that a picture which the
        editor shows scaled down can be drawn in the editor's coordinates. */
    Picture (int width, int height, Point pixelsPerUnit = { 1.0f, 1.0f });

    Area getBounds() const      { return { (float) width / unit.x, (float) height / unit.y }; }

    /** Blends getTone (point) over each pixel of the area, sampled at 4 x 4 points of the pixel. */
    template <typename Function>
    void paint (Area area, Function&& getTone)
    {
        constexpr int points = 4;
        const auto pixelArea = toPixels (area).getSmallestIntegerContainer().getIntersection ({ width, height });

        for (int y = pixelArea.getY(); y < pixelArea.getBottom(); ++y)
            for (int x = pixelArea.getX(); x < pixelArea.getRight(); ++x)
            {
                Tone sum;

                for (int j = 0; j < points; ++j)
                    for (int i = 0; i < points; ++i)
                    {
                        const Tone t = getTone (Point (((float) x + ((float) i + 0.5f) / points) / unit.x,
                                                       ((float) y + ((float) j + 0.5f) / points) / unit.y));
                        sum = { sum.r + t.r * t.a, sum.g + t.g * t.a, sum.b + t.b * t.a, sum.a + t.a };
                    }

                if (sum.a > 0.0f)
                    blend (x, y, Tone (sum.r / sum.a, sum.g / sum.a, sum.b / sum.a, sum.a / (points * points)));
            }
    }

    void fill (juce::Path, Tone);

    /** Draws another picture with its top left corner at this pixel. */
    void draw (const Picture&, int x, int y);

    /** Writes a PNG file. Dither hides the steps of shallow gradients, but makes the file several times larger. */
    void save (const juce::File&, bool dither = false) const;

private:
    Area toPixels (Area area) const
    {
        return { area.getX() * unit.x, area.getY() * unit.y, area.getWidth() * unit.x, area.getHeight() * unit.y };
    }
    void blend (int x, int y, Tone);

    int width, height;
    Point unit;
    std::vector<Tone> pixels;   // with premultiplied alpha
};

} // namespace art

/** Draws a product's pictures into a folder. Each product's painter program defines this function. */
void drawPictures (const juce::File& folder);
