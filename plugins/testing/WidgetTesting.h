#pragma once

#include "testing/Messages.h"

#include <gtest/gtest.h>
#include <juce_audio_processors/juce_audio_processors.h>

/** A user and a host for the tests of editors. No window opens: events go straight to the components. */
namespace widgetTesting
{

/** The first component of this type below the parent, or the first one with this name. */
template <typename Type>
Type* findOrNull (juce::Component& parent, const juce::String& name)
{
    for (auto* child : parent.getChildren())
    {
        if (auto* match = dynamic_cast<Type*> (child); match != nullptr && (name.isEmpty() || child->getName() == name))
            return match;

        if (auto* further = findOrNull<Type> (*child, name))
            return further;
    }

    return nullptr;
}

template <typename Type>
Type& find (juce::Component& parent, const juce::String& name = {})
{
    if (auto* found = findOrNull<Type> (parent, name))
        return *found;

    throw std::runtime_error ("no component \"" + name.toStdString() + "\"");
}

/** A mouse event for a press in the target's centre, after the pointer has moved by `moved`. */
inline juce::MouseEvent makeEvent (juce::Component& target, int modifiers, juce::Point<float> moved = {},
                                   int clicks = 1)
{
    static juce::int64 time = 0;
    const auto start = target.getLocalBounds().getCentre().toFloat();
    return { juce::Desktop::getInstance().getMainMouseSource(), start + moved, modifiers, 1.0f, 0.0f, 0.0f, 0.0f, 0.0f,
             &target, &target, juce::Time (++time), start, {}, clicks, ! moved.isOrigin() };
}

constexpr int left = juce::ModifierKeys::leftButtonModifier, right = juce::ModifierKeys::rightButtonModifier,
              alt = juce::ModifierKeys::altModifier, shift = juce::ModifierKeys::shiftModifier;

inline void drag (juce::Component& target, juce::Point<float> way, int modifiers = left, int clicks = 1)
{
    target.mouseDown (makeEvent (target, modifiers, {}, clicks));
    target.mouseDrag (makeEvent (target, modifiers, way, clicks));
    target.mouseUp (makeEvent (target, modifiers, way, clicks));
    runPendingMessages();
}

inline void turnWheel (juce::Component& target, float amount, int modifiers = 0)
{
    target.mouseWheelMove (makeEvent (target, modifiers), { 0.0f, amount, false, false, false });
}

inline void click (juce::Button& button)
{
    button.triggerClick();
    runPendingMessages();
}

/** Clicks the button that is on top at this place, if there is one. */
inline void click (juce::Component& editor, juce::Point<int> position)
{
    editor.setVisible (true);

    if (auto* button = dynamic_cast<juce::Button*> (editor.getComponentAt (position)))
        click (*button);
}

/** Waits for the editor to show a change, and returns the area in which its picture differs. */
template <typename Change>
juce::Rectangle<int> getAreaChangedBy (juce::Component& editor, Change&& change)
{
    const auto before = editor.createComponentSnapshot (editor.getLocalBounds());
    juce::Rectangle<int> area;
    change();

    EXPECT_TRUE (runMessagesUntil ([&]
    {
        const auto after = editor.createComponentSnapshot (editor.getLocalBounds());

        for (int y = 0; y < before.getHeight(); ++y)
            for (int x = 0; x < before.getWidth(); ++x)
                if (before.getPixelAt (x, y) != after.getPixelAt (x, y))
                    area = area.getUnion ({ x, y, 1, 1 });

        return ! area.isEmpty();
    }));

    return area;
}

/** Notes what a host hears: "(" and ")" around a gesture, "v" for a value. */
class Host : private juce::AudioProcessorListener
{
public:
    explicit Host (juce::AudioProcessor& p)   : processor (p) { processor.addListener (this); }
    ~Host() override                          { processor.removeListener (this); }

    /** Returns the events since the last call, after all gestures are over. One by the wheel lasts a little longer. */
    std::string heard()
    {
        EXPECT_TRUE (runMessagesUntil ([&] { return numOpenGestures == 0; }));
        return heardSoFar();
    }

    std::string heardSoFar()    { return std::exchange (events, {}); }

private:
    void hear (char event, int gestureChange)
    {
        events += event;
        numOpenGestures += gestureChange;
    }

    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override        { hear ('v', 0); }
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int) override    { hear ('(', 1); }
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int) override      { hear (')', -1); }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override       {}

    juce::AudioProcessor& processor;
    std::string events;
    int numOpenGestures = 0;
};

/** Sets a parameter as a host's automation does, without notifying its listeners. */
inline void automate (juce::RangedAudioParameter& parameter, float value)
{
    static_cast<juce::AudioProcessorParameter&> (parameter).setValue (parameter.convertTo0to1 (value));
}

} // namespace widgetTesting
