// Draws the textures of the knobs while the plug-ins are built: makeKnobTextures NOISE.png HIGHLIGHT.png
#include <png.h>

#include <cmath>
#include <cstdio>
#include <random>
#include <vector>

namespace
{

struct Pixel { unsigned char grey, alpha; };

/** A square picture with four channels, from a function of x and y. */
template <typename Function>
bool writePicture (const char* path, int size, Function&& getPixel)
{
    std::vector<unsigned char> bytes;

    for (int y = 0; y < size; ++y)
    {
        for (int x = 0; x < size; ++x)
        {
            const Pixel pixel = getPixel (x, y);
            bytes.insert (bytes.end(), { pixel.grey, pixel.grey, pixel.grey, pixel.alpha });
        }
    }

    png_image image {};
    image.version = PNG_IMAGE_VERSION;
    image.width = image.height = png_uint_32 (size);
    image.format = PNG_FORMAT_RGBA;

    if (png_image_write_to_file (&image, path, 0, bytes.data(), 0, nullptr) != 0)
        return true;

    std::fprintf (stderr, "\"%s\" could not be written: %s\n", path, image.message);
    return false;
}

/** Grain, to be drawn faintly over a surface. More than 16 greys would only make the plug-ins larger.
    It covers the largest knob, of 157 pixels, and little more: an editor decodes it while it opens. */
bool writeNoise (const char* path)
{
    std::mt19937 random (1);
    return writePicture (path, 192, [&] (int, int) { return Pixel { (unsigned char) (random() % 16 * 17), 255 }; });
}

/** The light on a disc of turned metal: two white fans, from the upper left to the lower right. */
bool writeHighlight (const char* path)
{
    constexpr int size = 256;
    constexpr double radius = size / 2.0;

    return writePicture (path, size, [=] (int x, int y)
    {
        const double dx = x + 0.5 - radius, dy = y + 0.5 - radius, distance = std::hypot (dx, dy);
        const double towardsLight = (dx + dy) / (distance * std::sqrt (2.0));
        const double inside = std::fmin (1.0, std::fmax (0.0, radius - distance));
        return Pixel { 255, (unsigned char) std::lround (255.0 * std::pow (towardsLight, 16) * inside) };
    });
}

} // namespace

int main (int argc, char** argv)
{
    return argc == 3 && writeNoise (argv[1]) && writeHighlight (argv[2]) ? 0 : 1;
}
