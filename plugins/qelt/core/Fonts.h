#pragma once
#include <juce_graphics/juce_graphics.h>
#include <map>
#include <string_view>

namespace qelt
{

/** Caches the embedded fonts. A font is parsed at its first use and kept for as long as a processor exists. */
class FontCache
{
public:
    /** The typeface in a resource. The identifier must be a string literal. Thread-safe. */
    juce::Typeface::Ptr get (const char* identifier);

private:
    juce::CriticalSection lock;
    std::map<std::string_view, juce::Typeface::Ptr> typefaces;
};

juce::Font getRegularFont (float height);
juce::Font getSemiBoldFont (float height);
juce::Font getBoldFont (float height);
juce::Font getMonospaceFont (float height);

/** The typeface that a look-and-feel returns for every font. */
juce::Typeface::Ptr getRegularTypeface();

juce::Typeface::Ptr getSemiBoldTypeface();
juce::Typeface::Ptr getBoldTypeface();
juce::Typeface::Ptr getMonospaceTypeface();

/** The icons, at the code points of FontAwesome 4. */
juce::Typeface::Ptr getSymbolTypeface();

} // namespace qelt
