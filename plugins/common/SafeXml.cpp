#include "common/SafeXml.h"

#include <string_view>

namespace common
{

/** Drops the text up to and including the marker. False if there is no such marker. */
static bool skipPast (std::string_view& text, std::string_view marker)
{
    const auto position = text.find (marker);

    if (position == text.npos)
        return false;

    text.remove_prefix (position + marker.size());
    return true;
}

static bool skipPrefix (std::string_view& text, std::string_view prefix)
{
    return text.starts_with (prefix) && skipPast (text, prefix);
}

/** JUCE takes everything between a "&" and the next ";" for an entity's name, even quotes and closing tags. */
static bool hasOnlyPlainEntities (std::string_view text)
{
    while (skipPast (text, "&"))
    {
        const auto end = text.find_first_of (";&<>\"'");

        if (end == text.npos || text[end] != ';')
            return false;
    }

    return true;
}

/** The length of a start tag's name and attributes, up to its ">"; npos if the tag is malformed. */
static size_t findEndOfTag (std::string_view text)
{
    char quote = 0;

    for (size_t i = 0; i < text.size() && text[i] != '<'; ++i)
    {
        if (quote == 0 && text[i] == '>')
            return hasOnlyPlainEntities (text.substr (0, i)) ? i : text.npos;

        if (text[i] == quote)
            quote = 0;
        else if (quote == 0 && (text[i] == '"' || text[i] == '\''))
            quote = text[i];
    }

    return text.npos;
}

/** Follows the tags without recursion. It is stricter than JUCE's parser wherever the two could count differently. */
static bool hasShallowRoot (std::string_view text)
{
    for (int depth = 0;;)
    {
        if (! hasOnlyPlainEntities (text.substr (0, text.find ('<'))) || ! skipPast (text, "<"))
            return false;

        if (skipPrefix (text, "!--"))
        {
            if (! skipPast (text, "-->"))
                return false;
        }
        else if (skipPrefix (text, "![CDATA["))
        {
            if (! skipPast (text, "]]>"))
                return false;
        }
        else if (skipPrefix (text, "?"))
        {
            if (! skipPast (text, "?>"))
                return false;
        }
        else
        {
            const auto end = findEndOfTag (text);

            if (end == text.npos || text.starts_with ('!'))
                return false;

            if (text.starts_with ('/'))
                --depth;
            else if (! text.substr (0, end).ends_with ('/'))
                ++depth;

            if (depth <= 0 || depth > maxXmlDepth)
                return depth == 0;

            text.remove_prefix (end + 1);
        }
    }
}

std::unique_ptr<juce::XmlElement> readXml (juce::String text)
{
    // Encoded anew: in broken UTF-8 the parser would see other characters than the check, and step over the end.
    const juce::String clean (text.toUTF32());
    return hasShallowRoot (clean.toRawUTF8()) ? juce::parseXML (clean) : nullptr;
}

std::unique_ptr<juce::XmlElement> readXmlFile (const juce::File& file)
{
    return readXml (file.loadFileAsString());
}

std::unique_ptr<juce::XmlElement> readXmlState (const void* data, int size)
{
    // A magic number, the length of the text, the text.
    constexpr int headerSize = 8;
    const auto* bytes = static_cast<const char*> (data);

    if (size <= headerSize || std::string_view (bytes, 4) != "VC2!")
        return nullptr;

    const int length = juce::jmin (size - headerSize, int (juce::ByteOrder::littleEndianInt (bytes + 4)));
    return length > 0 ? readXml (juce::String::fromUTF8 (bytes + headerSize, length)) : nullptr;
}

} // namespace common
