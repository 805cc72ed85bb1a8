#include "qelt/core/Fonts.h"
#include <qelt_resources.h>

namespace qelt
{

juce::Typeface::Ptr FontCache::get (const char* identifier)
{
    const juce::ScopedLock scopedLock (lock);
    auto& typeface = typefaces[identifier];

    if (typeface == nullptr)
    {
        // Asking by name makes the linker keep the whole table, so that no plug-in has a font without its licence.
        int size = 0;
        const auto* data = qelt_resources::getNamedResource (identifier, size);
        typeface = juce::Typeface::createSystemTypefaceFor (data, size_t (size));
    }

    return typeface;
}

static juce::Typeface::Ptr getTypeface (const char* identifier)
{
    return juce::SharedResourcePointer<FontCache>()->get (identifier);
}

static juce::Font getFont (const char* identifier, float height)
{
    return juce::Font (getTypeface (identifier)).withHeight (height);
}

juce::Font getRegularFont (float height)    { return juce::Font (getRegularTypeface()).withHeight (height); }
juce::Font getSemiBoldFont (float height)   { return getFont ("opensanssemiboldwebfont_ttf", height); }
juce::Font getBoldFont (float height)       { return getFont ("opensansboldwebfont_ttf", height); }
juce::Font getMonospaceFont (float height)  { return getFont ("DejaVuSansMono_ttf", height); }
juce::Typeface::Ptr getRegularTypeface()    { return getTypeface ("opensansregularwebfont_ttf"); }
juce::Typeface::Ptr getSymbolTypeface()     { return getTypeface ("FontAwesome_otf"); }

} // namespace qelt
