#pragma once
#include "qelt/core/Parameter.h"
#include <memory>

namespace qelt
{

/** A fixed number of parameters, each set once before the list is used. */
class ParamList
{
public:
    explicit ParamList (int numParameters) : parameters (size_t (numParameters)) {}

    void setParameter (int index, std::unique_ptr<Parameter> parameter);

    /** Never fails: an index without a parameter gives a dummy parameter named "invalid". */
    Parameter& getParameter (int index) const;

    int getNumParameters() const                    { return int (parameters.size()); }
    bool isValidIndex (int index) const             { return juce::isPositiveAndBelow (index, getNumParameters()); }

    auto begin() const                              { return parameters.begin(); }
    auto end() const                                { return parameters.end(); }

    /** Prepares the snap points of all continuous parameters. */
    void prepareSnapPoints();

    /** Reads the values from a settings file: one child element for each parameter, with the value as text. */
    void loadFromXml (const juce::XmlElement& parent);
    void writeToXml (juce::XmlElement& parent) const;

private:
    std::vector<std::unique_ptr<Parameter>> parameters;
};

} // namespace qelt
