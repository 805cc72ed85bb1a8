#pragma once
#include "qelt/core/Parameter.h"
#include "qelt/editor/widgets/RotaryRuler.h"

namespace qelt
{

/** A control that stands for a parameter. */
class ParamManagerComponent
{
public:
    virtual ~ParamManagerComponent() = default;

    /** The parameter must outlive the control. The id is its index, or its code in a band. */
    virtual void attachParameter (Parameter& newParameter, int id)
    {
        parameter = &newParameter;
        parameterId = id;
    }

    /** Null, and -1, until one is attached. */
    Parameter* getParameter() const     { return parameter; }
    int getParameterId() const          { return parameterId; }

private:
    Parameter* parameter = nullptr;
    int parameterId = -1;
};

//==============================================================================
/** A slider whose value is a parameter's normalised one. Range, steps, default, texts and snap points come from the
    parameter. The slider never writes the parameter: VeldenhausEditor::registerSlider sees to that.

    It paints above its children, so that the translucent body of a knob lies over the ruler and the value's text. */
class BetterSlider : public juce::Slider,
                     public ParamManagerComponent
{
public:
    BetterSlider();

    /** Call it again after the parameter's limits or its default have changed. */
    void attachParameter (Parameter&, int id) override;

    /** Moves to the parameter's present value without telling the listeners. While the user types a value, it waits. */
    void showParameterValue();

    /** The ruler covers the area above the text box. It is hidden until asked for. */
    RotaryRuler& getRuler()                     { return ruler; }
    void showRulerIfRotary()                    { ruler.setVisible (isRotary()); }

    void setUiScale (float);
    float getUiScale() const                    { return uiScale; }

    /** Normally a drag snaps to the parameter's points while Ctrl or the right button is held. In step mode it snaps
        unless one of them is. */
    void setStepMode (bool shouldStep)          { stepMode = shouldStep; }

    /** A filled ellipse on the knob; transparent for none. An empty area is derived from the slider's size. */
    void setCap (juce::Colour, juce::Rectangle<float> area = {});

    /** A white pointer on the knob's rim, or none. */
    void setMarker (std::optional<float> proportion);

    //==============================================================================
    double getValueFromText (const juce::String&) override;
    juce::String getTextFromValue (double) override;
    double snapValue (double attemptedValue, DragMode) override;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void modifierKeysChanged (const juce::ModifierKeys&) override {}

    /** The arrow keys are the host's. After a click anywhere, JUCE moves the slider whose value box comes first. */
    bool keyPressed (const juce::KeyPress&) override    { return false; }

    void paint (juce::Graphics&) override {}
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;

protected:
    int getKnobHeight() const                   { return juce::jmax (0, getHeight() - getTextBoxHeight()); }
    void paintCap (juce::Graphics&) const;
    void paintMarker (juce::Graphics&) const;

private:
    double getNextSnapPoint (int direction) const;
    double getWheelTarget (const juce::ModifierKeys&, const juce::MouseWheelDetails&) const;

    RotaryRuler ruler;
    float uiScale = 1.0f;
    juce::Colour capColour;
    juce::Rectangle<float> capArea;
    std::optional<float> markerPosition;

    double wheelStep = 0.05;                            // for one notch, if the slider has no interval
    bool stepMode = false;
    std::optional<juce::ModifierKeys> dragModifiers;    // while the mouse is down
    juce::Time lastWheelTime;
};

//==============================================================================
/** A knob with up to two arcs around it that show levels. Only the sliver by which an arc has moved is repainted. */
class RotaryVUSlider : public BetterSlider
{
public:
    struct RingStyle
    {
        bool operator== (const RingStyle&) const = default;

        juce::Colour colour { 0xffff0000 }, secondColour;
        float thickness = 1.0f;         // 1 is 12 % of the radius
        float margin = 0.0f;            // unscaled pixels
        bool sliderOnTop = false;       // of the arcs
        bool drawOverChildren = true;
    };

    RotaryVUSlider()                            { setBufferedToImage (false); }

    void setRingStyle (const RingStyle&);

    /** The ends are proportions of the knob's travel, in any order. There is no arc between equal ones. */
    void setRing (float from, float to)         { moveRing (ring, juce::Range<float>::between (from, to)); }
    void setSecondRing (float from, float to)   { moveRing (secondRing, juce::Range<float>::between (from, to)); }

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;

private:
    juce::Path makeArc (float from, float to) const;
    void moveRing (juce::Range<float>& shown, juce::Range<float> wanted);
    void paintKnobAndRings (juce::Graphics&);

    RingStyle style;
    juce::Range<float> ring { 1.0f, 1.0f }, secondRing { 1.0f, 1.0f };
};

} // namespace qelt
