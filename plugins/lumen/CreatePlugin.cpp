/*
 * Hands each new plug-in instance to JUCE, which then owns it.
 */
#include "lumen/LumenProcessor.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    return new qelt::LumenProcessor();
}
