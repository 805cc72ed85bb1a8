/*
 * Translates the host's calls into calls on one Parameter, with values in normalised form. Reads
 * go straight to the parameter, while a write goes by index through the owner's preset state,
 * followed by dispatchIfFree.
 */
#include "qelt/core/HostAdapter.h"
#include "qelt/core/QeltProcessor.h"

namespace qelt
{

/** The answer to a text that names no value. Hosts hand it on to setValue unchecked. */
static constexpr float notUnderstood = -1.0f;

// The reference is taken once, so the owner's list must hold the parameter before the adapter is
// made and must not replace it afterwards. Its initialiser uses owner and index, which must
// therefore stay declared before it.
HostAdapter::HostAdapter (QeltProcessor& ownerToUse, int indexToUse)
    : owner (ownerToUse), index (indexToUse), parameter (owner.getParams().getParameter (index))
{
}

float HostAdapter::getValue() const                         { return parameter.getNormalisedValue(); }
float HostAdapter::getDefaultValue() const                  { return parameter.toNormalised (parameter.getDefault()); }
juce::String HostAdapter::getName (int) const               { return parameter.getHostName(); }
juce::String HostAdapter::getLabel() const                  { return parameter.getLabel(); }
bool HostAdapter::isDiscrete() const                        { return parameter.getNumSteps() != 0; }
bool HostAdapter::isBoolean() const                         { return parameter.getNumSteps() == 2; }
juce::String HostAdapter::getText (float value, int) const  { return parameter.getTextForNormalised (value); }
juce::String HostAdapter::getCurrentValueAsText() const     { return parameter.getText(); }
bool HostAdapter::isOrientationInverted() const             { return parameter.hasFlag (parameterIsInverted); }
bool HostAdapter::isAutomatable() const                     { return ! parameter.hasFlag (parameterIsNotAutomatable); }
bool HostAdapter::isMetaParameter() const                   { return parameter.hasFlag (parameterIsMeta); }

// A step count of 0 marks a continuous parameter, for which the host gets JUCE's default count.
int HostAdapter::getNumSteps() const
{
    return isDiscrete() ? parameter.getNumSteps() : juce::AudioProcessor::getDefaultNumParameterSteps();
}

float HostAdapter::getValueForText (const juce::String& text) const
{
    return parameter.parseHostTextNormalised (text).value_or (notUnderstood);
}

juce::StringArray HostAdapter::getAllValueStrings() const
{
    juce::StringArray texts;

    // Both ends are included: a range from 0 to 2 gives three texts. A continuous parameter gives
    // an empty array.
    if (isDiscrete())
        for (int i = parameter.getMinimumAsInt(); i <= parameter.getMaximumAsInt(); ++i)
            texts.add (parameter.getTextForValue (i));

    return texts;
}

void HostAdapter::setValue (float newValue)
{
    // Normalised values run from 0 to 1, so -1 cannot be mistaken for one. The exact comparison
    // holds because -1 has an exact float form.
    if (newValue == notUnderstood)
        return;

    owner.getPresetState().setParameterValueUntracked (index, newValue);
    owner.dispatchIfFree();
}

} // namespace qelt
