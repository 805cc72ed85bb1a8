#pragma once
#include <juce_graphics/juce_graphics.h>
#include <array>

namespace qelt
{

/** The embedded fonts. Each is read when it is first asked for, and kept for as long as there is a processor. */
class Fonts
{
public:
    juce::Typeface::Ptr getRegular()        { return get (0); }
    juce::Typeface::Ptr getSemiBold()       { return get (1); }
    juce::Typeface::Ptr getBold()           { return get (2); }

    /** The icons, at the code points of FontAwesome 4. */
    juce::Typeface::Ptr getSymbols()        { return get (3); }

private:
    juce::Typeface::Ptr get (size_t index);

    juce::CriticalSection lock;
    std::array<juce::Typeface::Ptr, 4> typefaces;
};

juce::Font getRegularFont (float height);
juce::Font getSemiBoldFont (float height);
juce::Font getBoldFont (float height);
juce::Typeface::Ptr getSymbolTypeface();

} // namespace qelt
