#include "qelt/core/Fonts.h"
#include <qelt_resources.h>

namespace qelt
{

juce::Typeface::Ptr Fonts::get (size_t index)
{
    const std::pair<const char*, int> files[]
    {
        { qelt_resources::OpenSansRegular_ttf,  qelt_resources::OpenSansRegular_ttfSize },
        { qelt_resources::OpenSansSemibold_ttf, qelt_resources::OpenSansSemibold_ttfSize },
        { qelt_resources::OpenSansBold_ttf,     qelt_resources::OpenSansBold_ttfSize },
        { qelt_resources::FontAwesome_otf,      qelt_resources::FontAwesome_otfSize }
    };

    const juce::ScopedLock scopedLock (lock);
    auto& typeface = typefaces[index];

    if (typeface == nullptr)
        typeface = juce::Typeface::createSystemTypefaceFor (files[index].first, size_t (files[index].second));

    return typeface;
}

using SharedFonts = juce::SharedResourcePointer<Fonts>;

juce::Font getRegularFont (float height)    { return juce::Font (SharedFonts()->getRegular()).withHeight (height); }
juce::Font getSemiBoldFont (float height)   { return juce::Font (SharedFonts()->getSemiBold()).withHeight (height); }
juce::Font getBoldFont (float height)       { return juce::Font (SharedFonts()->getBold()).withHeight (height); }
juce::Typeface::Ptr getSymbolTypeface()     { return SharedFonts()->getSymbols(); }

} // namespace qelt
