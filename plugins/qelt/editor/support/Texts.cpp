/*
 * Composes the texts that an editor shows or shares, and reads shared states back. A state goes
 * through toStateText(), gets a name in buildShareText() and is wrapped by makeShareMail().
 * parseStateText() is the way back and copes with the text around it. The functions keep nothing
 * between calls.
 */
#include "qelt/editor/support/Texts.h"
#include "common/SafeXml.h"
#include "qelt/core/NumberText.h"

namespace qelt
{

juce::String getStateTag (const QeltProduct& product)
{
    // An element name can't contain blanks: "QELT Lumen" becomes "QELTLumen".
    return juce::String (product.name).removeCharacters (" ");
}

juce::String toStateText (const juce::XmlElement& state)
{
    return state.toString (juce::XmlElement::TextFormat().singleLine().withoutHeader());
}

std::unique_ptr<juce::XmlElement> parseStateText (const juce::String& text, const juce::String& tag)
{
    // The free edition's tag is the full one's with "CE" after it.
    const auto fullTag = tag.endsWith ("CE") ? tag.dropLastCharacters (2) : tag;

    // The product's own tag is tried first, then the full edition's, then a root that is accepted
    // for any product. The first one found decides, even if its element turns out to be unusable.
    for (const auto& root : { tag, fullTag, juce::String ("Veldenhaus") })
    {
        if (const int start = text.indexOf ("<" + root); start >= 0)
        {
            const auto afterRoot = text.substring (start + 1 + root.length());
            // Puts the wanted tag in place of the root that was found and drops what follows the
            // last "/>". The state must therefore be a single element without children. If there
            // is no "/>", the rest stays whole and fails to parse.
            auto element = common::readXml ("<" + tag + afterRoot.upToLastOccurrenceOf ("/>", true, false));
            // The search matches beginnings of names, so the whole name is tested here. For the
            // tag "QELTLumen", "<QELTLumenCE" passes through the second test, while
            // "<QELTLumenPro" fits neither and gives null.
            const bool isOurs = element != nullptr && (element->hasTagName (tag) || element->hasTagName (tag + "CE"));
            return isOurs ? std::move (element) : nullptr;
        }
    }

    return nullptr;
}

juce::String buildShareText (const juce::String& stateText, const juce::String& presetName)
{
    if (presetName.isEmpty())
        return stateText;

    // Names have no character that XML escapes.
    const int afterTag = stateText.indexOfAnyOf (" /");
    // The name goes directly behind the root's tag. In "<QELTLumen a=..." that is index 10, and
    // the slash covers a root without attributes, "<QELTLumen/>".
    return stateText.substring (0, afterTag) + " " + presetNameAttribute + "=\"" + presetName + "\""
         + stateText.substring (afterTag);
}

juce::URL makeShareMail (const juce::String& productName, const juce::String& shareText)
{
    // The URL escapes both parameters when it is turned into a string. The lines around the code
    // needn't be removed before pasting, as parseStateText() skips them.
    return juce::URL ("mailto:")
        .withParameter ("subject", productName + " Preset")
        .withParameter ("body", "This e-mail contains a " + productName
                                    + " Preset. To load it, just copy and paste the code below into a " + productName
                                    + " instance.\n\n-------- copy code below this line --------\n\n" + shareText
                                    + "\n\n-------- copy code above this line --------\n\n\n");
}

//==============================================================================
juce::String buildAboutText (const QeltProduct& product, const juce::String& format)
{
    const auto readResource = [&] (const char* identifier)
    {
        // Starts at 0, so that a lookup which finds nothing and leaves it alone gives an empty
        // text.
        int size = 0;
        const auto* data = product.getNamedResource (identifier, size);
        return juce::String::fromUTF8 (data, size);
    };

    auto credits = readResource ("authors_txt");

    if (credits.isEmpty())
        credits = "Made by Veldenhaus, with thanks to all testers.";

    juce::String text;
    text << "Version: " << product.version << "\n"
         << "Build date: " << getBuildDate() << "\n"
         << "Format: " << (format.isEmpty() ? "" : " ") << format << " 64bit"
         << "\n\n" << credits << "\n\n"
         << "Copyright Veldenhaus. All rights reserved.\n";

    for (const auto& [title, identifier] : { std::pair ("Open Sans", "opensanslicence_txt"),
                                             std::pair ("DejaVu Sans Mono", "dejavulicence_txt"),
                                             std::pair ("Font Awesome", "fontawesomelicence_txt"),
                                             std::pair ("Apache 2.0", "apachelicence_txt") })
        text << "\n\nLicence: " << title << "\n\n" << readResource (identifier).trim() << "\n";

    return text;
}

juce::String buildProcessingText (int latencySamples, double sampleRate)
{
    // Without latency the rate isn't used: with a rate of 0 the formula would give infinity times
    // 0, which is no number. 64 samples at 48000 Hz are 1000 / 48000 * 64 = 1.333 ms.
    const double milliseconds = latencySamples < 1 ? 0.0 : 1000.0 / sampleRate * latencySamples;

    return "Plugin Latency: " + juce::String (latencySamples) + " samples (" + formatNumber (milliseconds, 3)
         + " ms)\n\n" + "I/O Sample-Rate: " + formatNumber (sampleRate, 0) + " Hz";
}

juce::String describeLastCheck (double millisecondsAgo)
{
    // From the largest unit to the smallest, and the first with a count of at least 1 is taken.
    // The half second rounds: 59600 ms are 0.99 minutes but 60.1 seconds, so "60 second(s)". Below
    // 500 ms, and for a negative age after the clock was set back, no unit fits.
    const std::pair<double, const char*> ages[] = { { millisecondsAgo / 86400000.0, " day(s) ago." },
                                                    { millisecondsAgo / 3600000.0, " hour(s) ago." },
                                                    { millisecondsAgo / 60000.0, " minute(s) ago." },
                                                    { millisecondsAgo / 1000.0 + 0.5, " second(s) ago." } };

    for (const auto& [count, unit] : ages)
        if (count >= 1.0)
            return "Searched for updates " + formatNumber (std::floor (count), 0) + unit;

    return "Searched for updates just a moment ago.";
}

} // namespace qelt
