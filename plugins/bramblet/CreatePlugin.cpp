/*
 * Gives JUCE's plug-in wrapper a new processor, which the wrapper owns.
 */
#include "bramblet/Processor.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    return new bramblet::Processor();
}
