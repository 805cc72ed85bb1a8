#include "sorrelton/common/ScaledPicture.h"

namespace sorrelton
{

namespace
{

/** The pixels of a row or column of the picture that one pixel of the screen covers. */
struct Cover
{
    int first;
    std::vector<float> weights;
};

std::vector<Cover> getCovers (juce::Range<int> pixels, float areaStart, float areaLength, int partStart, int partLength)
{
    const float step = (float) partLength / areaLength, width = juce::jmax (1.0f, step);
    std::vector<Cover> covers;

    for (int pixel = pixels.getStart(); pixel < pixels.getEnd(); ++pixel)
    {
        const float middle = juce::jlimit (0.5f, (float) partLength - 0.5f, ((float) pixel + 0.5f - areaStart) * step);
        const float from = juce::jmax (0.0f, middle - width * 0.5f),
                    to = juce::jmin ((float) partLength, middle + width * 0.5f);
        Cover cover { partStart + (int) from, {} };

        for (int i = (int) from; (float) i < to; ++i)
            cover.weights.push_back ((juce::jmin (to, (float) i + 1.0f) - juce::jmax (from, (float) i)) / (to - from));

        covers.push_back (std::move (cover));
    }

    return covers;
}

/** Rows first, then columns: a needle has its dial drawn many times a second. */
juce::Image resample (const juce::Image& image, const std::vector<Cover>& columns, const std::vector<Cover>& rows)
{
    constexpr size_t channels = 4;
    jassert (image.isARGB());

    juce::Image scaled (juce::Image::ARGB, (int) columns.size(), (int) rows.size(), false, juce::SoftwareImageType());
    const juce::Image::BitmapData from (image, juce::Image::BitmapData::readOnly);
    const juce::Image::BitmapData to (scaled, juce::Image::BitmapData::writeOnly);

    const int left = columns.front().first;
    std::vector<float> line (((size_t) (columns.back().first - left) + columns.back().weights.size()) * channels);

    for (int y = 0; const auto& row : rows)
    {
        std::ranges::fill (line, 0.0f);

        for (int sourceY = row.first; const float weight : row.weights)
        {
            const auto* source = from.getPixelPointer (left, sourceY++);

            for (size_t i = 0; i < line.size(); ++i)
                line[i] += (float) source[i] * weight;
        }

        auto* target = to.getLinePointer (y++);

        for (const auto& column : columns)
        {
            using Pixel = float __attribute__ ((vector_size (channels * sizeof (float)), aligned (sizeof (float))));
            const auto* source = reinterpret_cast<const Pixel*> (line.data()) + (column.first - left);
            auto sum = Pixel {} + 0.5f;

            for (const float weight : column.weights)
                sum += *source++ * weight;

            for (size_t channel = 0; channel < channels; ++channel)
                *target++ = (juce::uint8) sum[channel];
        }
    }

    return scaled;
}

} // namespace

void drawScaled (juce::Graphics& g, const juce::Component& component, const juce::Image& image,
                 juce::Rectangle<int> part, juce::Rectangle<float> area)
{
    if (part.isEmpty() || area.isEmpty() || ! image.getBounds().contains (part))
        return;

    // Where the component's corner lies on the screen's pixels.
    const auto* window = component.getTopLevelComponent();
    const auto corner = window->getLocalPoint (&component, juce::Point<float>());
    const float unit = (window->getLocalPoint (&component, juce::Point<float> (1000.0f, 0.0f)) - corner).x / 1000.0f;
    const float scale = g.getInternalContext().getPhysicalPixelScaleFactor();
    const auto origin = corner * (scale / unit);

    const auto target = area * scale + origin;
    const auto pixels = target.toNearestInt().getIntersection (
        (g.getClipBounds().toFloat() * scale + origin).getSmallestIntegerContainer());

    if (pixels.isEmpty())
        return;

    const auto columns = getCovers ({ pixels.getX(), pixels.getRight() }, target.getX(), target.getWidth(), part.getX(),
                                    part.getWidth());
    const auto rows = getCovers ({ pixels.getY(), pixels.getBottom() }, target.getY(), target.getHeight(), part.getY(),
                                 part.getHeight());

    const auto scaled = resample (image, columns, rows);
    g.drawImageTransformed (
        scaled, juce::AffineTransform::translation (pixels.getPosition().toFloat() - origin).scaled (1.0f / scale));
}

} // namespace sorrelton
