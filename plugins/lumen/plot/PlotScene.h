#pragma once
#include "lumen/plot/PlotGeometry.h"

namespace qelt::lumen
{

constexpr size_t numCurves = 4;

/** Pixel rows as the texels of the data image hold them: fixed point with 9 fractional bits, from -200 to 16184. */
inline juce::uint32 packPlotValue (float y)
{
    return 0xff000000 | juce::uint32 (std::clamp ((y + 200.0f) * 512.0f + 0.5f, 0.0f, 8388608.0f));
}

inline float unpackPlotValue (juce::uint32 texel)       { return float (texel & 0xffffff) / 512.0f - 200.0f; }

/** All that one frame of the plot shows, in pixels. OpenGLPlot and paintInSoftware draw it. */
struct PlotScene
{
    static constexpr int maxColumns = 2048;

    /** Nothing shows outside `outer`, everything inside `inner`. */
    struct Vignette
    {
        juce::Rectangle<float> outer, inner;
    };

    /** What only changes with the geometry. */
    struct Grid
    {
        std::vector<juce::Line<float>> lines, audibleLimits;
        Vignette lineVignette, curveVignette;
    };

    struct Curve
    {
        juce::Colour colour;                // or a spectrum marker
        float alpha = 0.0f;
        float style = 0.0f;                 // 0 line, -0.5 half fill, -1 fill, 1 x-ray, and all between
        float dcY = 0.0f;
        int minX = 0, maxX = 0, minY = 0;   // the curve is drawn between these columns and below this row

        bool operator== (const Curve&) const = default;
    };

    /** What may change with each frame. */
    struct State
    {
        PlotGeometry geometry;
        juce::Colour background;
        std::array<Curve, numCurves> curves;
        Magnifier magnifier;
        juce::Point<float> pointer;
        float crosshair = 0.0f, ridge = 0.0f;
        std::array<float, 4> harmonicX {};  // all 0 without markers
        bool masking = false, maskingInverted = false, highQuality = false, darkenScreenCenter = false;

        float getLineThickness() const      { return 0.9f * geometry.scale; }

        /** Where the bars of the DC levels fade. */
        float getDividerY() const           { return geometry.yOfLevel (-60.0f); }

        bool operator== (const State&) const = default;
    };

    /** Column j stands at j / numColumns of the width. */
    float getCurveY (size_t curve, int column) const
    {
        return unpackPlotValue (texels[curve * size_t (numColumns) + size_t (column)]);
    }

    /** From 0 for a part that is heard to 1 and more for one that is masked. */
    float getMasking (size_t curve, int column) const
    {
        return getCurveY (numCurves + curve, column) / float (state.geometry.height);
    }

    static constexpr juce::uint32 lineColour = 0x1ad0d0d0, audibleLimitColour = 0x40f0f0f0;

    State state;
    Grid grid;
    int numColumns = 0;
    std::vector<juce::uint32> texels;       // the data image: a row for each curve, then one for each curve's masking
};

/** For a display without OpenGL. It leaves out the smoke of the masking, the crosshair's marks of the levels, and the
    grid's dark middle. */
void paintInSoftware (juce::Graphics&, const PlotScene&);

} // namespace qelt::lumen
