#pragma once

#include <juce_core/juce_core.h>

/** The user's preferences of one product, kept for all its instances in one small XML file. */
namespace sorrelton
{

/** The folder with the product's settings.xml: a path that ends with "/". It need not exist. Empty if the user has no
    folder for application data. */
juce::String getSettingsFolder (const juce::String& product);

/** The root element of the product's settings file, or null if there is no file, or none that can be read. */
std::unique_ptr<juce::XmlElement> readSettings (const juce::String& product);

/** Replaces the product's settings file, ends its write protection, and makes its folder. `change` gets the present
    root element, or null if there is none, and returns the new one; nobody else saves in between. The message of a
    failure names the file and the reason. */
juce::Result changeSettings (const juce::String& product,
                             const std::function<juce::XmlElement (const juce::XmlElement*)>& change);

} // namespace sorrelton
