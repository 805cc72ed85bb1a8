#pragma once
#include <juce_audio_processors/juce_audio_processors.h>

namespace qelt::lumen
{

/** Takes an editor out of its host's window and lets it fill the screen. Deleting it leaves the editor without any
    window, which is right for an editor that is going. */
class FullScreen : private juce::Timer
{
public:
    explicit FullScreen (juce::AudioProcessorEditor&);
    ~FullScreen() override;

    /** Puts the editor back as it was. Then delete this. */
    void returnToHost();

private:
    class Placeholder;
    class Window;

    void timerCallback() override;
    void leaveScreen();

    juce::AudioProcessorEditor& editor;
    const juce::Rectangle<int> savedBounds;
    juce::Component::SafePointer<juce::Component> savedParent;
    std::unique_ptr<Window> window;
    Placeholder* placeholder = nullptr;     // owned, unless the host's window deletes it first
    int openingTicksLeft = 10;
};

} // namespace qelt::lumen
