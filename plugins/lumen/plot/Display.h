#pragma once
#include "lumen/plot/MagnitudePlot.h"
#include "lumen/plot/Rulers.h"
#include "lumen/plot/Tooltips.h"

namespace qelt::lumen
{

/** The plot with its rulers, the reference line and the read-outs. It takes no mouse events: its owner tells it where
    the pointer is. Whatever is to lie over the curves must be a child of `plot`, since OpenGL covers all else. */
class FrequencyMagnitudeDisplay : public juce::Component
{
public:
    struct Pointer
    {
        juce::Point<int> position { -1, -1 };
        bool inspecting = false;        // shows the crosshair and what lies under it
        bool magnifying = false;
    };

    explicit FrequencyMagnitudeDisplay (bool useOpenGl);

    void setRange (float minLevel, float maxLevel, float minFrequency, float maxFrequency, float nyquistFrequency);
    void setScale (float);

    /** Brings everything in line with the members below, by the time since the last call. */
    void update (double seconds);

    PlotPoint getPointAtPointer() const     { return geometry.getPointAt (pointer.position.toFloat()); }

    void resized() override;

    Pointer pointer;
    bool showsHarmonics = false;
    std::optional<double> a4Frequency;      // without it the read-outs name no notes

    MagnitudePlot plot;
    RefLineComponent referenceLine;
    RefLineTooltip startTooltip { RefLineTooltip::Subject::start }, endTooltip { RefLineTooltip::Subject::end },
                   lineTooltip { RefLineTooltip::Subject::line };
    LocalTooltip valuesTooltip;

private:
    void updateRulers();
    void updateValuesTooltip();
    void updateLineTooltips();
    juce::String getNoteText (float frequency) const;

    PlotGeometry geometry;
    HorizontalRuler frequencyRuler;
    VerticalRuler levelRuler;
    Smoother lineTooltipFade;
};

} // namespace qelt::lumen
