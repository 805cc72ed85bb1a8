// Linked into the test programs and plughost when JUCE is built with a sanitizer.

#pragma GCC visibility push(default)

/** JUCE 7.0.5 loses a few bytes for each editor that its VST2 host opens, and for each OpenGL context. Mesa 25 never
    frees what it has learnt about a display. */
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:XQueryTree\n"
           "leak:XGetVisualInfo\n"
           "leak:libGLX_mesa.so\n";
}

/** Tests read what plughost prints. */
extern "C" const char* __lsan_default_options()
{
    return "print_suppressions=0";
}

/** JUCE's VST2 host takes a new latency from the plug-in's message thread without a lock. JUCE's OpenGL thread reads
    without a lock which thread is the message thread, while its VST2 wrapper changes that. JUCE's VST3 wrapper reads
    the program number on its own message thread while the host sets it. Mesa's software renderer counts the references
    to its fences in a way that the sanitizer can't see. */
extern "C" const char* __tsan_default_suppressions()
{
    return "race:juce::VSTPluginInstance::handleCallback\n"
           "race:juce::MessageManager::currentThreadHasLockedMessageManager\n"
           "race:Steinberg::Vst::Parameter::getNormalized\n"
           "race:swrast_dri.so\n";
}

/** Keeps libraries loaded. Otherwise a report has no names for a plug-in's functions, and what the OpenGL driver's
    globals point to counts as leaked. */
extern "C" int dlclose (void*)
{
    return 0;
}

#pragma GCC visibility pop
