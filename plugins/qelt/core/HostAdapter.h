#pragma once
#include "common/HostGesture.h"

namespace qelt
{

class Parameter;
class QeltProcessor;

/** Presents a Parameter to the host. The adapter has no value of its own. */
class HostAdapter : public juce::AudioProcessorParameter
{
public:
    HostAdapter (QeltProcessor& owner, int index);

    float getValue() const override;

    /** Called on any thread, the audio thread included. Ignores the -1 of getValueForText. */
    void setValue (float newValue) override;

    float getDefaultValue() const override;
    juce::String getName (int) const override;
    juce::String getLabel() const override;
    int getNumSteps() const override;
    bool isDiscrete() const override;
    bool isBoolean() const override;
    juce::String getText (float value, int) const override;

    /** Returns -1 if the text names no value. */
    float getValueForText (const juce::String& text) const override;

    bool isOrientationInverted() const override;
    bool isAutomatable() const override;
    bool isMetaParameter() const override;
    juce::String getCurrentValueAsText() const override;
    juce::StringArray getAllValueStrings() const override;

    common::HostGesture gesture { *this };

private:
    QeltProcessor& owner;
    const int index;
    Parameter& parameter;
};

} // namespace qelt
