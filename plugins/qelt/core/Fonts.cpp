#include "qelt/core/Fonts.h"
#include <ft2build.h>
#include <qelt_resources.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace qelt
{

/** A font in memory that outlives it. Typeface::createSystemTypefaceFor gives the same shapes, but first opens every
    font of the system, which would hold up the first editor for a tenth of a second or much more. */
class EmbeddedTypeface : public juce::CustomTypeface
{
public:
    EmbeddedTypeface (const char* data, int size)
    {
        if (FT_Init_FreeType (&library) != 0
            || FT_New_Memory_Face (library, reinterpret_cast<const FT_Byte*> (data), size, 0, &face) != 0)
            return;

        unit = 1.0f / float (face->ascender - face->descender);
        setCharacteristics (face->family_name, face->style_name, float (face->ascender) * unit, ' ');
    }

    ~EmbeddedTypeface() override        { FT_Done_FreeType (library); }

private:
    bool loadGlyphIfPossible (juce::juce_wchar character) override
    {
        if (FT_Load_Char (face, FT_ULong (character), FT_LOAD_NO_SCALE) != 0)
            return false;

        addGlyph (character, getOutline(), float (face->glyph->metrics.horiAdvance) * unit);

        const auto left = FT_Get_Char_Index (face, FT_ULong (character));
        FT_UInt right = 0;

        for (auto next = FT_Get_First_Char (face, &right); right != 0 && FT_HAS_KERNING (face);
             next = FT_Get_Next_Char (face, next, &right))
            if (FT_Vector kerning; FT_Get_Kerning (face, left, right, FT_KERNING_UNSCALED, &kerning) == 0)
                addKerningPair (character, juce::juce_wchar (next), float (kerning.x) * unit);

        return true;
    }

    /** The outline of the glyph that was loaded last. */
    juce::Path getOutline() const
    {
        using Vector = const FT_Vector*;
        static constexpr auto path = [] (void* user) { return static_cast<juce::Path*> (user); };
        static constexpr auto at = [] (Vector v) { return juce::Point (float (v->x), float (v->y)); };

        // Doubled, since FreeType halves whole numbers to find the points between two curves.
        static constexpr FT_Outline_Funcs steps {
            [] (Vector to, void* p)                     { path (p)->closeSubPath();
                                                          path (p)->startNewSubPath (at (to)); return 0; },
            [] (Vector to, void* p)                     { path (p)->lineTo (at (to)); return 0; },
            [] (Vector a, Vector to, void* p)           { path (p)->quadraticTo (at (a), at (to)); return 0; },
            [] (Vector a, Vector b, Vector to, void* p) { path (p)->cubicTo (at (a), at (b), at (to)); return 0; },
            1, 0
        };

        juce::Path outline;
        FT_Outline_Decompose (&face->glyph->outline, &steps, &outline);
        outline.closeSubPath();
        outline.applyTransform (juce::AffineTransform::scale (unit / 2, -unit / 2));
        return outline;
    }

    FT_Library library = nullptr;       // owns the face
    FT_Face face = nullptr;
    float unit = 0.0f;                  // of the font's grid, in font heights
};

juce::Typeface::Ptr FontCache::get (const char* identifier)
{
    const juce::ScopedLock scopedLock (lock);
    auto& typeface = typefaces[identifier];

    if (typeface == nullptr)
    {
        // Asking by name makes the linker keep the whole table, so that no plug-in has a font without its licence.
        int size = 0;
        const auto* data = qelt_resources::getNamedResource (identifier, size);
        typeface = new EmbeddedTypeface (data, size);
    }

    return typeface;
}

static juce::Typeface::Ptr getTypeface (const char* identifier)
{
    return juce::SharedResourcePointer<FontCache>()->get (identifier);
}

static juce::Font getFont (const juce::Typeface::Ptr& typeface, float height)
{
    return juce::Font (typeface).withHeight (height);
}

juce::Font getRegularFont (float height)        { return getFont (getRegularTypeface(), height); }
juce::Font getSemiBoldFont (float height)       { return getFont (getSemiBoldTypeface(), height); }
juce::Font getBoldFont (float height)           { return getFont (getBoldTypeface(), height); }
juce::Font getMonospaceFont (float height)      { return getFont (getMonospaceTypeface(), height); }

juce::Typeface::Ptr getRegularTypeface()        { return getTypeface ("opensansregularwebfont_ttf"); }
juce::Typeface::Ptr getSemiBoldTypeface()       { return getTypeface ("opensanssemiboldwebfont_ttf"); }
juce::Typeface::Ptr getBoldTypeface()           { return getTypeface ("opensansboldwebfont_ttf"); }
juce::Typeface::Ptr getMonospaceTypeface()      { return getTypeface ("DejaVuSansMono_ttf"); }
juce::Typeface::Ptr getSymbolTypeface()         { return getTypeface ("FontAwesome_otf"); }

} // namespace qelt
