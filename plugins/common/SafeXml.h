#pragma once

#include <juce_core/juce_core.h>

/** Reads XML that comes from outside: host states, settings, presets, pasted text. JUCE's parser alone overflows the
    stack on deep nesting, and expands entities without limit. These functions return null for a text that is damaged,
    nested deeper than maxXmlDepth, or has a document type. */
namespace common
{

constexpr int maxXmlDepth = 64;

/** Whatever follows the root element is ignored. */
std::unique_ptr<juce::XmlElement> readXml (juce::String text);

/** Also null if the file can't be read. */
std::unique_ptr<juce::XmlElement> readXmlFile (const juce::File&);

/** Reads a host state that AudioProcessor::copyXmlToBinary wrote. */
std::unique_ptr<juce::XmlElement> readXmlState (const void* data, int size);

} // namespace common
