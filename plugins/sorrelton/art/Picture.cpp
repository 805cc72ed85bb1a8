/*
 * Shapes and light are worked out here in floating point, collected in a grid of pixels and
 * written as PNG files. The free functions turn distances and amounts into coverage, shading and
 * colours. Fills and copied pictures reach the grid through blend, which takes plain colours and
 * stores premultiplied ones, so whatever reads the grid must divide by alpha first. The program's
 * entry point hands a folder to drawPictures and turns exceptions into an exit code.
 */
#include "Picture.h"
#include "common/SafeFile.h"

#include <iostream>

namespace art
{

Tone mix (Tone from, Tone to, float amount)
{
    // The amount isn't clamped: below 0 or above 1 it runs past the two tones.
    const auto between = [amount] (float a, float b) { return a + (b - a) * amount; };
    return { between (from.r, to.r), between (from.g, to.g), between (from.b, to.b), between (from.a, to.a) };
}

float toBox (Point p, Area box, float cornerRadius)
{
    // Measured from the box shrunk by the corner radius; subtracting the radius at the end rounds
    // the corners.
    const float x = std::abs (p.x - box.getCentreX()) - box.getWidth() * 0.5f + cornerRadius,
                y = std::abs (p.y - box.getCentreY()) - box.getHeight() * 0.5f + cornerRadius;
    // The first term counts outside the shrunk box, the second inside. For a 10 x 10 box with
    // radius 0, a point 8 right of the centre gives 3, and one 3 right of it gives -2.
    return std::hypot (juce::jmax (x, 0.0f), juce::jmax (y, 0.0f)) + juce::jmin (juce::jmax (x, y), 0.0f)
         - cornerRadius;
}

float ramp (float from, float to, float x)
{
    const float t = juce::jlimit (0.0f, 1.0f, (x - from) / (to - from));
    return t * t * (3.0f - 2.0f * t);
}

float shadow (float distance, float blur)
{
    // Half the light is gone right at the edge, nearly all of it well inside and almost none two
    // blurs outside.
    return 0.5f * std::erfc (distance / blur);
}

juce::Path Lettering::operator() (const juce::String& text, Point at, juce::Justification justification) const
{
    juce::GlyphArrangement glyphs;
    glyphs.addLineOfText (juce::Font (typeface).withPointHeight (height).withExtraKerningFactor (spacing), text, 0.0f,
                          0.0f);
    juce::Path path;
    glyphs.createPath (path);
    // Aligned by the drawn outline, not the advance widths, so blank space beside the outer
    // letters doesn't count. An outline from 1 to 41 centred on 100 moves by 79.
    const auto bounds = path.getBounds();
    const float anchor = justification.testFlags (juce::Justification::left)  ? bounds.getX()
                       : justification.testFlags (juce::Justification::right) ? bounds.getRight()
                                                                              : bounds.getCentreX();
    path.applyTransform (juce::AffineTransform::translation (at.x - anchor, at.y));
    return path;
}

juce::Typeface::Ptr loadTypeface (const juce::String& file)
{
    juce::MemoryBlock data;

    if (! juce::File (file).loadFileAsData (data))
        throw std::runtime_error (("\"" + file + "\" could not be read.").toStdString());

    return juce::Typeface::createSystemTypefaceFor (data.getData(), data.getSize());
}

//==============================================================================
Picture::Picture (int w, int h, Point pixelsPerUnit)
    : width (w),
      height (h),
      unit (pixelsPerUnit),
      pixels ((size_t) (w * h))
{
}

void Picture::blend (int x, int y, Tone t)
{
    // There is no range check, so callers must clip x and y to the picture.
    auto& p = pixels[(size_t) (y * width + x)];
    const float rest = 1.0f - t.a;
    p = { t.r * t.a + p.r * rest, t.g * t.a + p.g * rest, t.b * t.a + p.b * rest, t.a + p.a * rest };
}

void Picture::fill (juce::Path path, Tone tone)
{
    path.applyTransform (juce::AffineTransform::scale (unit.x, unit.y));
    // The extra pixel leaves room for soft edges; the intersection keeps blend within the grid.
    const auto area = path.getBounds().getSmallestIntegerContainer().expanded (1).getIntersection ({ width, height });

    if (area.isEmpty())
        return;

    juce::Image mask (juce::Image::SingleChannel, area.getWidth(), area.getHeight(), true, juce::SoftwareImageType());
    {
        // The block ends the drawing context before the mask is read.
        juce::Graphics g (mask);
        g.fillPath (path, juce::AffineTransform::translation ((float) -area.getX(), (float) -area.getY()));
    }

    const juce::Image::BitmapData data (mask, juce::Image::BitmapData::readOnly);

    for (int y = 0; y < area.getHeight(); ++y)
        for (int x = 0; x < area.getWidth(); ++x)
            if (const auto covered = *data.getPixelPointer (x, y))
                blend (area.getX() + x, area.getY() + y, tone.withAlpha (tone.a * (float) covered / 255.0f));
}

void Picture::draw (const Picture& other, int left, int top)
{
    // With top at -3, the loop starts at the other picture's row 3.
    for (int y = juce::jmax (0, -top); y < juce::jmin (other.height, height - top); ++y)
        for (int x = juce::jmax (0, -left); x < juce::jmin (other.width, width - left); ++x)
            if (const auto p = other.pixels[(size_t) (y * other.width + x)]; p.a > 0.0f)
                blend (left + x, top + y, { p.r / p.a, p.g / p.a, p.b / p.a, p.a });
}

void Picture::save (const juce::File& file, bool dither) const
{
    const bool opaque = std::all_of (pixels.begin(), pixels.end(), [] (const Tone& p) { return p.a > 0.999f; });
    juce::Image image (opaque ? juce::Image::RGB : juce::Image::ARGB, width, height, true, juce::SoftwareImageType());
    // The fixed seed makes the dither repeat from run to run.
    juce::Random random (1);

    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
        {
            const auto& p = pixels[(size_t) (y * width + x)];
            // The sum is cut to a whole number, so 0.5 rounds to nearest, while a random offset
            // turns 100.25 into 101 in about a quarter of the pixels.
            const float offset = dither ? random.nextFloat() : 0.5f;
            const auto toByte = [] (float v, float rounding)
            {
                return (juce::uint8) juce::jlimit (0, 255, (int) (v * 255.0f + rounding));
            };

            // Pixels whose alpha rounds to 0 stay clear, which also avoids dividing by zero.
            if (const auto alpha = toByte (p.a, 0.5f))
                image.setPixelAt (x, y,
                                  juce::Colour (toByte (p.r / p.a, offset), toByte (p.g / p.a, offset),
                                                toByte (p.b / p.a, offset), alpha));
        }

    juce::MemoryOutputStream png;
    juce::PNGImageFormat().writeImageToStream (image, png);

    if (const auto result = common::replaceFile (file, png.getData(), png.getDataSize()); result.failed())
        throw std::runtime_error (result.getErrorMessage().toStdString());
}

} // namespace art

int main (int argc, char** argv)
{
    if (argc != 2)
    {
        std::cerr << "usage: " << argv[0] << " FOLDER\n";
        return 2;
    }

    const juce::ScopedJuceInitialiser_GUI juce;

    try
    {
        drawPictures (juce::File::getCurrentWorkingDirectory().getChildFile (argv[1]));
        return 0;
    }
    catch (const std::exception& e)
    {
        std::cerr << e.what() << "\n";
        return 1;
    }
}
