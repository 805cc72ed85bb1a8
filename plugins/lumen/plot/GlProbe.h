#pragma once

namespace qelt::lumen
{

/** Whether the display gives the context that OpenGLPlot needs. Ask first: JUCE attaches all the same, and that ends
    the host. The display is asked once. */
bool openGlUsable();

} // namespace qelt::lumen
