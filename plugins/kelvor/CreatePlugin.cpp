/*
 * Gives the plug-in wrapper a new processor, which the caller owns.
 */
#include "kelvor/KelvorProcessor.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    return new qelt::KelvorProcessor();
}
