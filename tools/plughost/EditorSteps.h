#pragma once

#include "Options.h"

#include <functional>

/** The options of "plughost picture", as steps that use a plug-in's editor. */
class EditorSteps
{
public:
    static juce::StringArray getOptionNames();
    static bool takesValue (const juce::String& optionName);

    /** Throws a UsageError for a value that makes no sense, so before any step has been taken. */
    explicit EditorSteps (const std::vector<Option>&);

    /** Loads the plug-in and takes the steps in their order. The editor opens at the first step that needs it. */
    void run (const juce::File& plugin) const;

    struct Session;
    using Step = std::function<void (Session&)>;

private:
    std::vector<Step> steps;
};
