/*
 * Hands the host a new Corvel processor, which the host then owns.
 */
#include "corvel/Processor.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    return new corvel::Processor();
}
