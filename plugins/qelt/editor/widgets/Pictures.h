#pragma once
#include "qelt/editor/support/AsyncUrl.h"
#include <juce_gui_basics/juce_gui_basics.h>

/** Components that are little more than a picture. */
namespace qelt
{

/** The maker's mark, in black. */
class MakerLogo : public juce::Component
{
public:
    void paint (juce::Graphics&) override;
};

/** A mouse whose buttons are labelled with what they do to a slider. On: the left one drags continuously. */
class MouseToggleButton : public juce::ToggleButton
{
public:
    void paintButton (juce::Graphics&, bool, bool) override;
};

/** A blue badge with an exclamation mark. */
class MenuMarker : public juce::Component
{
public:
    MenuMarker()                                { setInterceptsMouseClicks (false, false); }

    void paint (juce::Graphics&) override;
};

/** Four squares that pulse one after the other while it is visible. */
class LoaderSpinner : public juce::Component,
                      private juce::Timer
{
public:
    void paint (juce::Graphics&) override;
    void visibilityChanged() override;

    juce::Colour colour = juce::Colours::grey;

private:
    static constexpr int framesPerCycle = 30;

    void timerCallback() override;

    int frame = 0;
};

/** A picture from a server, with a spinner until it is there. It stays empty if the picture can't be had. */
class CachedUrlImage : public juce::ImageComponent,
                       private AsyncUrl::Listener
{
public:
    CachedUrlImage()                            { addChildComponent (spinner); }

    /** Give the component its size first: the picture is scaled to cover it. */
    void load (const juce::URL&);
    bool isLoading() const                      { return loader.isLoading(); }

    void resized() override                     { spinner.centreWithSize (40, 40); }

private:
    void urlImageReceived (AsyncUrl&, const juce::Image&) override;

    LoaderSpinner spinner;
    AsyncUrl loader { *this };
};

} // namespace qelt
