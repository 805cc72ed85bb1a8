#pragma once

#include <juce_graphics/juce_graphics.h>
#include <map>

namespace sorrelton
{

/** Caches a product's embedded pictures and typefaces. Each is decoded at its first use and not before, because hosts
    also load plug-ins without a display. For the message thread. */
class EmbeddedArt
{
public:
    using GetResource = const char* (*) (const char* name, int& size);

    explicit EmbeddedArt (GetResource getter)   : getResource (getter) {}

    /** The ARGB picture in a resource: "BG_png" is the file BG.png. An unknown name gives a null image. */
    const juce::Image& getPicture (const char* name)
    {
        return get (pictures, name, [] (const char* data, int size)
        {
            return withAlphaChannel (juce::ImageFileFormat::loadFrom (data, (size_t) size));
        });
    }

    const juce::Typeface::Ptr& getTypeface (const char* name)
    {
        return get (typefaces, name, [] (const char* data, int size)
        {
            return juce::Typeface::createSystemTypefaceFor (data, (size_t) size);
        });
    }

private:
    /** JUCE's own conversion blends into memory that it hasn't cleared. */
    static juce::Image withAlphaChannel (const juce::Image& picture)
    {
        if (picture.isNull() || picture.isARGB())
            return picture;

        juce::Image converted (juce::Image::ARGB, picture.getWidth(), picture.getHeight(), true);
        juce::Graphics (converted).drawImageAt (picture, 0, 0);
        return converted;
    }

    template <typename Type, typename Decode>
    const Type& get (std::map<juce::String, Type>& known, const char* name, Decode&& decode)
    {
        const auto [entry, isNew] = known.try_emplace (name);
        int size = 0;

        if (isNew)
            if (const auto* data = getResource (name, size))
                entry->second = decode (data, size);

        return entry->second;
    }

    GetResource getResource;
    std::map<juce::String, juce::Image> pictures;
    std::map<juce::String, juce::Typeface::Ptr> typefaces;
};

} // namespace sorrelton
