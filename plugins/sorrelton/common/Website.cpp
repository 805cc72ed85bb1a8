/*
 * Makes a new URL from the macro SORRELTON_WEBSITE at each call.
 */
#include "Website.h"

juce::URL sorrelton::getWebsite()
{
    return juce::URL (SORRELTON_WEBSITE);
}
