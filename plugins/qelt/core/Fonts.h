#pragma once
#include <juce_graphics/juce_graphics.h>
#include <map>
#include <string_view>

namespace qelt
{

/** The embedded fonts. Each is read when it is first asked for, and kept for as long as there is a processor. */
class FontCache
{
public:
    /** By the identifier of its resource, which is a literal. Any thread may ask. */
    juce::Typeface::Ptr get (const char* identifier);

private:
    juce::CriticalSection lock;
    std::map<std::string_view, juce::Typeface::Ptr> typefaces;
};

juce::Font getRegularFont (float height);
juce::Font getSemiBoldFont (float height);
juce::Font getBoldFont (float height);
juce::Font getMonospaceFont (float height);

/** For a look-and-feel to answer with, whatever font is asked for. */
juce::Typeface::Ptr getRegularTypeface();

/** The icons, at the code points of FontAwesome 4. */
juce::Typeface::Ptr getSymbolTypeface();

} // namespace qelt
