#pragma once

#include <juce_core/juce_core.h>

namespace sorrelton
{

/** The maker's web site, from the build setting CORVINTA_SORRELTON_WEBSITE. A link to it shows the URL's domain. */
juce::URL getWebsite();

} // namespace sorrelton
