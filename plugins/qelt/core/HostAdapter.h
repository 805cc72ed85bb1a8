#pragma once
#include <juce_audio_processors/juce_audio_processors.h>

namespace qelt
{

class Parameter;
class QeltProcessor;

/** A parameter as the host sees it. Holds nothing of its own. */
class HostAdapter : public juce::AudioProcessorParameter
{
public:
    HostAdapter (QeltProcessor& owner, int index);

    float getValue() const override;

    /** On any thread, the audio thread included. */
    void setValue (float newValue) override;

    float getDefaultValue() const override;
    juce::String getName (int) const override;
    juce::String getLabel() const override;
    int getNumSteps() const override;
    bool isDiscrete() const override;
    bool isBoolean() const override;
    juce::String getText (float value, int) const override;

    /** -1 if the text means nothing. */
    float getValueForText (const juce::String& text) const override;

    bool isOrientationInverted() const override;
    bool isAutomatable() const override;
    bool isMetaParameter() const override;
    juce::String getCurrentValueAsText() const override;
    juce::StringArray getAllValueStrings() const override;

private:
    QeltProcessor& owner;
    const int index;
    Parameter& parameter;
};

} // namespace qelt
