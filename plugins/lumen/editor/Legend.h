#pragma once
#include "lumen/editor/LumenState.h"
#include "lumen/lookandfeel/Variants.h"
#include "qelt/editor/widgets/BetterSlider.h"
#include "qelt/editor/widgets/ComboButtons.h"
#include "qelt/editor/widgets/ScalableComp.h"

namespace qelt::lumen
{

/** The looks that the legend and its rows share. */
struct LegendLooks
{
    void setScale (float);

    LookAndFeelCustom custom;
    LookAndFeelNakedButtonSymbol symbol;
    LookAndFeelComboButton source;
    LookAndFeelColourComboButton colour;
    LookAndFeelStyleComboButton style;
    LookAndFeelComboButtonRightSmall footer;
};

/** One plot in the legend: all its controls, or a line of text that sums them up. The row sets the plot's parameters;
    its owner sees to the menus, the slider and the two arrows. */
class PlotConfigPanelRow : public ScalableComp
{
public:
    PlotConfigPanelRow (LumenProcessor&, int plot, LegendLooks&);

    void show (const LumenState&);
    void setExpanded (bool);

    /** "Left, RMS Slow, 1/3 oct", without what is usual. */
    juce::String getSummaryText() const;

    /** For the line of text. */
    int getRequiredWidth() const;

    void paint (juce::Graphics&) override;
    void resized() override;

    juce::ToggleButton visibilityButton;
    juce::TextButton sourceButton, moveUpButton, moveDownButton;
    BetterSlider offsetSlider;
    ComboSlider decodeCombo, detectionCombo, timingCombo, smoothingCombo, styleCombo;
    SubMenuComboButton colourButton;

private:
    LumenProcessor& processor;
    const int index;
    LumenState::Plot plot;
    bool expanded = false;
};

/** The panel that floats over the plot: a legend of the visible plots, or all the settings. */
class PlotLegendPanel : public ScalableComp
{
    LegendLooks looks;      // before the controls that use them

public:
    explicit PlotLegendPanel (LumenProcessor&);

    /** While no plot is visible, the panel stays expanded. */
    void show (const LumenState&);

    void setExpanded (bool);
    bool isExpanded() const         { return expanded; }

    juce::LookAndFeel& getMenuLookAndFeel()     { return looks.custom; }

    /** The top left corner stays as near to this as the parent has room for, also when the panel grows and shrinks. */
    void moveTo (juce::Point<int>);

    /** The colour of the plot below, of which the panel takes on some. */
    void setBackgroundTint (juce::Colour);

    void applyScale (float) override;
    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;

    std::function<void()> onDragged;

    juce::OwnedArray<PlotConfigPanelRow> rows;
    juce::TextButton settingsButton, closeButton;
    SubMenuComboButton precisionButton, weightingButton;
    juce::ToggleButton maskingButton { "Auditory Masking" }, invertMaskingButton { "Invert Masking" },
                       ridgeButton { "Ridge Mode" }, systemBandwidthButton { "System BW" },
                       auditoryBandwidthButton { "Auditory BW" };
    ComboSlider rangeCombo, maxCombo;

private:
    void updateSize();
    int getFooterHeight() const     { return scaled (expanded ? 44 : 24); }

    LumenProcessor& processor;
    juce::Label maxLabel { {}, "Max" }, rangeLabel { {}, "Range" };

    const std::vector<Component*> footerControls { &maxLabel, &maxCombo, &rangeLabel, &rangeCombo,
                                                   &systemBandwidthButton, &auditoryBandwidthButton, &maskingButton,
                                                   &invertMaskingButton, &ridgeButton, &weightingButton,
                                                   &precisionButton };
    bool expanded = false;
    juce::Colour backgroundTint;
    juce::Point<int> wantedPosition, dragStartPosition;
};

/** The faint mark and name that stand on the plot while the legend is hidden. */
class Logo : public ScalableComp
{
public:
    Logo();
    void paint (juce::Graphics&) override;
};

/** The grip in the plot's corner. It only shows where to drag: the editor takes the mouse. */
class ResizeHandle : public juce::Component
{
public:
    ResizeHandle()      { setInterceptsMouseClicks (false, false); }
    void paint (juce::Graphics&) override;
};

} // namespace qelt::lumen
