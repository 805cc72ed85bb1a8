#pragma once
#include "qelt/core/Fonts.h"
#include <juce_gui_basics/juce_gui_basics.h>

namespace qelt
{

/** A length in whole pixels at a scale of the editor; halves are rounded up. */
inline int toPixels (float length, float scale)     { return int (std::floor (length * scale + 0.5f)); }

/** The base of all look-and-feels of the editors. Changing the scale repaints nothing. */
class ScalableLookAndFeel : public juce::LookAndFeel_V4
{
public:
    int scaled (float length) const                 { return toPixels (length, scale); }

    /** Fonts without a typeface of their own get the embedded regular one, whatever they ask for. */
    juce::Typeface::Ptr getTypefaceForFont (const juce::Font&) override     { return getRegularTypeface(); }

    float scale = 1.0f;     // 1, 1.25 or 1.5

private:
    const juce::SharedResourcePointer<FontCache> fonts;
};

} // namespace qelt
