#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace common
{

/** Tells the host when the user takes hold of a parameter and lets go of it: automation is written in between.

    Each notch of the mouse wheel begins and ends a gesture, like a short drag. The host sees one that lasts until the
    wheel has rested for half a second. Otherwise the automation would take the parameter back after each notch.

    A host may hide an editor in which the user holds a control. The control is let go when the mouse button is.

    Used on the message thread. The parameter must outlive the gesture, whose destructor ends it. */
class HostGesture : private juce::Timer
{
public:
    explicit HostGesture (juce::AudioProcessorParameter& p)   : parameter (p) {}
    ~HostGesture() override    { endNow(); }

    /** Does nothing if the gesture has begun already. */
    void begin();

    /** Does nothing without a gesture. */
    void end();

    /** Ends the gesture without waiting for the wheel to rest. */
    void endNow();

    /** Stands in the mouseWheelMove of each control that changes a parameter. */
    class WheelNotch
    {
    public:
        WheelNotch()     { ++depth; }
        ~WheelNotch()    { --depth; }

    private:
        friend HostGesture;
        static inline int depth = 0;

        JUCE_DECLARE_NON_COPYABLE (WheelNotch)
    };

private:
    void timerCallback() override;
    void releaseMouseOfHiddenWindow();

    juce::AudioProcessorParameter& parameter;
    bool hasBegun = false, waitsForWheel = false, wasHidden = false;
};

} // namespace common
