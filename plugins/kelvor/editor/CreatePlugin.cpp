/*
 * Builds the processor and gives it the function that makes its editor.
 */
#include "kelvor/editor/KelvorEditor.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    auto* processor = new qelt::KelvorProcessor();
    processor->makeEditor = [=] { return new qelt::kelvor::KelvorEditor (*processor); };
    return processor;
}
