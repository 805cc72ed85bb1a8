#pragma once
#include "lumen/plot/PlotScene.h"
#include "lumen/plot/Smoother.h"
#include "lumen/view/PlotText.h"
#include "qelt/dsp/HermiteCurve.h"
#include <juce_gui_basics/juce_gui_basics.h>

namespace qelt::lumen
{

class OpenGLPlot;

/** Turns a curve over frequency into one value for each column of the plot. Narrow peaks survive. */
class PlotLayer
{
public:
    /** How the curve runs through its values: with slopes that are damped beside steps, or never beyond the values. */
    enum class Tangents { damped, monotone };

    explicit PlotLayer (Tangents tangentsToUse = Tangents::damped) : tangents (tangentsToUse) {}

    /** The frequencies rise. Values that no sound has are ignored as a whole. Says whether the columns are new. */
    bool setData (const std::vector<double>& frequencies, const std::vector<double>& values);

    void setGeometry (const PlotGeometry&);

    /** Beyond the last frequency, and without data, they lie far below the plot. */
    const std::vector<float>& getColumns() const    { return columns; }

    float getValueAt (float x) const;

private:
    void resample();

    const Tangents tangents;
    PlotGeometry geometry;
    std::vector<double> frequencies;
    HermiteCurve curve;                             // over the logarithm of the frequency
    std::vector<float> columns;
};

/** The grid and the four curves, drawn with OpenGL where there is any. A frame is drawn only when `update` finds
    something new. */
class MagnitudePlot : public juce::Component
{
public:
    struct CurveOptions
    {
        bool shown = false;
        juce::Colour colour;                        // or a spectrum marker
        PlotStyle style = PlotStyle::line;
        float offsetDb = 0.0f;
        bool inverted = true;                       // higher levels lie higher
        bool centred = false;                       // with `inverted` off: the plot's highest level lies in its middle

        bool operator== (const CurveOptions&) const = default;
    };

    /** All of them take effect with the next `update`. */
    struct Options
    {
        std::array<CurveOptions, numCurves> curves;
        bool masking = false, maskingInverted = false, ridgeLines = false, harmonics = false;
        bool fastAnimations = false, highContrast = false, highQuality = false;
        bool dimmed = false;                        // all curves are weaker
        bool darkenScreenCenter = false;            // the grid fades to black towards the middle
        juce::Point<int> pointer;
        bool crosshair = false, magnify = false;

        /** Gives the alpha of the controls that belong to the curves. */
        float setDimmed (bool shouldBeDimmed)
        {
            dimmed = shouldBeDimmed;
            return dimmed ? 0.3f : 1.0f;
        }

        float getLineAlpha (size_t curve) const     { return ! curves[curve].shown ? 0.0f : dimmed ? 0.4f : 1.0f; }
    };

    explicit MagnitudePlot (bool useOpenGl);
    ~MagnitudePlot() override;

    Options options;

    void setGeometry (const PlotGeometry&);
    const PlotGeometry& getGeometry() const         { return scene.state.geometry; }

    /** In dB. */
    void setCurve (size_t index, const std::vector<double>& frequencies, const std::vector<double>& levels,
                   double dcLevel);

    /** From 0 where the curve is heard down to -200 where it is masked. */
    void setMasking (size_t index, const std::vector<double>& frequencies, const std::vector<double>& values);

    /** Moves the fades on by the time since the last call. */
    void update (double seconds);

    /** The level of a curve as the ruler shows it, "-12.5 dB", after an "M " where the curve is masked. */
    juce::String getValueTextAt (size_t index, float x) const;

    /** As of the last `update`. */
    const PlotScene& getScene() const               { return scene; }
    juce::Colour getBackgroundColour() const;

    /** How often it has asked for a frame. */
    int getNumFramesRequested() const               { return numFramesRequested; }

    void paint (juce::Graphics&) override;

private:
    struct Curve
    {
        PlotLayer levels { PlotLayer::Tangents::monotone }, masking { PlotLayer::Tangents::monotone };
        bool levelsAreNew = true, maskingIsNew = true;
        CurveOptions packed;                        // those that the data image follows
        float dcLevel = -1000.0f;
        Smoother alpha, style;
    };

    void animate (double seconds);
    float getRow (const CurveOptions&, float level) const;
    bool packRow (size_t row, const PlotLayer&, const CurveOptions&);
    bool packCurve (size_t index, PlotScene::Curve& shown);
    void requestFrame();

    std::array<Curve, numCurves> curves;
    Smoother crosshair, zoom, ridge;
    std::optional<double> secondsToAnimate;         // none before the first update

    PlotScene scene;
    int numFramesRequested = 0;
    std::unique_ptr<OpenGLPlot> openGl;
};

} // namespace qelt::lumen
