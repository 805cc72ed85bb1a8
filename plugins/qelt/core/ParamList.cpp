/*
 * Owns parameters by index and exchanges their values with XML child elements that bear their
 * names. Fill every slot through setParameter first, since the loops here use each one without a
 * null check.
 */
#include "qelt/core/ParamList.h"

namespace qelt
{

void ParamList::setParameter (int index, std::unique_ptr<Parameter> parameter)
{
    jassert (isValidIndex (index));

    if (isValidIndex (index))
        parameters[size_t (index)] = std::move (parameter);
}

Parameter& ParamList::getParameter (int index) const
{
    // One fallback shared by all lists, so that a wrong index still yields a usable reference.
    static Parameter invalid ("invalid", {}, {}, 0.0, 1.0, 0.0, 0);
    return isValidIndex (index) ? *parameters[size_t (index)] : invalid;
}

void ParamList::prepareSnapPoints()
{
    for (auto& parameter : parameters)
        if (parameter->getNumSteps() == 0)
            parameter->makeDefaultSnapPoints();
}

// A parameter whose element is absent or does not parse keeps its value.
void ParamList::loadFromXml (const juce::XmlElement& parent)
{
    // Not by way of the normalised value: a float would change large numbers.
    for (auto& parameter : parameters)
        if (const auto* element = parent.getChildByName (parameter->getName()))
            if (const auto value = parameter->parseText (element->getAllSubText()))
                parameter->setValue (*value, true);
}

void ParamList::writeToXml (juce::XmlElement& parent) const
{
    for (auto& parameter : parameters)
    {
        if (parameter->hasFlag (parameterIsNotStored))
            continue;

        auto* element = parent.getChildByName (parameter->getName());

        if (element == nullptr)
            element = parent.createNewChildElement (parameter->getName());

        // An existing element is reused, so its old text has to go first: otherwise "5" followed
        // by "7" would read back as "57".
        element->deleteAllTextElements();
        element->addTextElement (parameter->getText());
    }
}

} // namespace qelt
