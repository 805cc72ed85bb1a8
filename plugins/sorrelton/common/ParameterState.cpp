#include "ParameterState.h"
#include "common/ReadNumber.h"
#include "common/SafeXml.h"

#include <cmath>

namespace sorrelton
{

/** The parameter's value in its own range, at a legal step. */
static float getLegalValue (const juce::RangedAudioParameter& parameter)
{
    return parameter.convertFrom0to1 (parameter.getValue());
}

void saveParameterState (const juce::String& rootName, ParameterList parameters, juce::MemoryBlock& destination)
{
    juce::XmlElement root (rootName);

    for (auto* parameter : parameters)
        root.setAttribute (parameter->paramID, (double) parameter->convertTo0to1 (getLegalValue (*parameter)));

    juce::AudioProcessor::copyXmlToBinary (root, destination);
}

void loadParameterState (const void* data, int size, ParameterList parameters, const juce::String& requiredRootName)
{
    const auto root = common::readXmlState (data, size);

    if (root == nullptr || (requiredRootName.isNotEmpty() && ! root->getTagName().equalsIgnoreCase (requiredRootName)))
        return;

    for (auto* parameter : parameters)
    {
        if (! root->hasAttribute (parameter->paramID))
            continue;

        // "nan" reads as a number that no clamp holds back.
        const double stored = root->getDoubleAttribute (parameter->paramID);
        const float value
            = parameter->convertFrom0to1 (std::isfinite (stored) ? (float) juce::jlimit (0.0, 1.0, stored) : 0.0f);

        if (value != getLegalValue (*parameter))
            parameter->setValueNotifyingHost (parameter->convertTo0to1 (value));
    }
}

juce::String formatNumber (float value, int maximumLength, const char* unit)
{
    const juce::String number (value, 1);
    return (maximumLength > 0 ? number.substring (0, maximumLength) : number) + " " + unit;
}

std::optional<float> readNumber (const juce::String& text)
{
    return common::readNumber (text.replaceCharacter (',', '.'));
}

} // namespace sorrelton
