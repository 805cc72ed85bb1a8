/*
 * Gives JUCE's plug-in wrapper a new processor, which the wrapper then owns.
 */
#include "quoin/Processor.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    return new quoin::Processor();
}
