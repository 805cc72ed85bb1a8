#include "lumen/editor/LumenEditor.h"
#include "lumen/plot/GlProbe.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    auto* processor = new qelt::LumenProcessor();
    processor->makeEditor = [=] { return new qelt::lumen::LumenEditor (*processor, qelt::lumen::openGlUsable()); };
    return processor;
}
