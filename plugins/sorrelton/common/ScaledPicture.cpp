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

    juce::Image scaled (juce::Image::ARGB, pixels.getWidth(), pixels.getHeight(), false, juce::SoftwareImageType());
    {
        const juce::Image::BitmapData from (image, juce::Image::BitmapData::readOnly);
        const juce::Image::BitmapData to (scaled, juce::Image::BitmapData::writeOnly);
        jassert (from.pixelFormat == juce::Image::ARGB);

        for (size_t y = 0; y < rows.size(); ++y)
            for (size_t x = 0; x < columns.size(); ++x)
            {
                float sum[4] = { 0.5f, 0.5f, 0.5f, 0.5f };

                for (size_t j = 0; j < rows[y].weights.size(); ++j)
                {
                    const auto* source = from.getPixelPointer (columns[x].first, rows[y].first + (int) j);

                    for (const float weight : columns[x].weights)
                        for (auto& channel : sum)
                            channel += (float) *source++ * weight * rows[y].weights[j];
                }

                std::copy (std::begin (sum), std::end (sum), to.getPixelPointer ((int) x, (int) y));
            }
    }

    g.drawImageTransformed (
        scaled, juce::AffineTransform::translation (pixels.getPosition().toFloat() - origin).scaled (1.0f / scale));
}

} // namespace sorrelton
