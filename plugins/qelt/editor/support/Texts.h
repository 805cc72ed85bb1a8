#pragma once
#include "qelt/core/QeltProduct.h"
#include <juce_core/juce_core.h>

/** The texts that editors compose and take apart. */
namespace qelt
{

/** The root element of a product's states: its name without blanks. */
juce::String getStateTag (const QeltProduct&);

/** One line without a header, for the clipboard. */
juce::String toStateText (const juce::XmlElement& state);

/** Finds a state of the product, or of its other edition, in whatever surrounds it. Null if there is none. */
std::unique_ptr<juce::XmlElement> parseStateText (const juce::String& text, const juce::String& tag);

/** The attribute of a shared state that offers to make a user preset of it. */
inline constexpr const char* presetNameAttribute = "_preset_name";

/** Adds that attribute to a state text, unless the name is empty. */
juce::String buildShareText (const juce::String& stateText, const juce::String& presetName);

juce::URL makeShareMail (const juce::String& productName, const juce::String& shareText);

/** What can be typed as the name of a preset or an instance. */
inline constexpr int maxNameLength = 32;
inline constexpr const char* nameCharacters
    = "1234567890abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ ()-+,";

//==============================================================================
/** "Jun 21 2025, 14:55:19". */
const char* getBuildDate();

/** The format is "VST3" or the like, or empty. The licences of the embedded fonts stand at the end. */
juce::String buildAboutText (const QeltProduct&, const juce::String& format);

juce::String buildProcessingText (int latencySamples, double sampleRate);

/** "Searched for updates 2 day(s) ago." */
juce::String describeLastCheck (double millisecondsAgo);

} // namespace qelt
