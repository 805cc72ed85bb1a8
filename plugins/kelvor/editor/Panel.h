#pragma once
#include "qelt/editor/widgets/ScalableComp.h"

/** The parts of Kelvor's front panel that only paint. */
namespace qelt::kelvor
{

/** An olive plate on a grey one, which stays free on the right for the logo and the keys. */
class Background : public ScalableComp
{
public:
    Background();

    void paint (juce::Graphics&) override;
};

class KelvorLogo : public juce::Component
{
public:
    KelvorLogo();

    void paint (juce::Graphics&) override;
};

/** The caption of the mode knob. A bright spot moves over its three letters as the knob turns. */
class AlphaBetaSigma : public ScalableComp
{
public:
    /** From 0 to 1. */
    void setMode (float);

    void paint (juce::Graphics&) override;

private:
    float mode = 0;
};

/** Shows the name of a control above it. */
class ControlLabel : public ScalableComp
{
public:
    explicit ControlLabel (const juce::Component& controlToFollow);

    /** Takes over the control's name, alpha and visibility. */
    void followComponent();
    void updatePosition();

    void paint (juce::Graphics&) override;

private:
    const juce::Component& control;
};

} // namespace qelt::kelvor
