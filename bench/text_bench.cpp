// Links: foundation
#include "bench/compare.h"
#include "foundation/merge_sort.h"
#include "foundation/text/fold.h"
#include "foundation/text/search.h"
#include <functional>
#include <iconv.h>
#include <random>
#include <string>
#include <vector>

using Texts = std::vector<std::u16string>;

// Names look like "Warm Pad 417". There are 8 x 8 x 1000 = 64,000 different ones at most, so a
// list of a million holds many duplicates.
static Texts MakeNames(int count)
{
    static constexpr const char16_t* words[] = {
        u"Warm",
        u"Bass",
        u"Soft",
        u"Pad",
        u"Grand",
        u"Caf\u00E9",
        u"Lead",
        u"Glass",
    };
    // The fixed seed gives the same names at each run, so that results from different days can be
    // compared.
    std::mt19937 random(1);
    Texts names;
    for (int i = 0; i < count; ++i)
        names.push_back(words[random() % 8] + std::u16string(u" ") + words[random() % 8] + u" "
            + ZString::FromInt(random() % 1000).Data());
    return names;
}

static std::string MakeDocument(bool plain)
{
    std::string text;
    // Whole lines are added until the size is reached, so no character of several bytes is cut at
    // the end. The text ends up a little over ten million bytes.
    while (text.size() < 10'000'000)
        text += plain ? "<preset name=\"Warm Pad\" author=\"Someone\"/>\n"
                      : "<preset name=\"W\xC3\xA4rmer\" note=\"\xE2\x82\xAC 5\"/>\n";
    return text;
}

// Gives the number of bytes written.
static size_t Convert(const char* from, const char* to, const void* input, size_t inputSize, size_t outputSize)
{
    // iconv moves both pointers and lowers both sizes as it goes. Afterwards outputSize holds the
    // room that is left, and the difference from the full size is what was written. The buffer
    // must be large enough for the worst case, since iconv stops early when it is full.
    std::string output(outputSize, '\0');
    const iconv_t converter = iconv_open(to, from);
    char* in = static_cast<char*>(const_cast<void*>(input));
    char* out = output.data();
    iconv(converter, &in, &inputSize, &out, &outputSize);
    iconv_close(converter);
    return output.size() - outputSize;
}

static size_t DecodeWithIconv(const std::string& utf8)
{
    // An ASCII byte becomes two bytes of UTF-16, and longer sequences grow less, so twice the
    // input always suffices. Halving the result gives UTF-16 units, the measure that the decoded
    // string is compared by.
    return Convert("UTF-8", "UTF-16LE", utf8.data(), utf8.size(), utf8.size() * 2) / 2;
}

static size_t EncodeWithIconv(const ZString& text)
{
    // One UTF-16 unit takes at most three bytes of UTF-8, as the euro sign does; a surrogate pair
    // takes four bytes for its two units.
    return Convert("UTF-16LE", "UTF-8", text.Data(), size_t(text.Length()) * 2, size_t(text.Length()) * 3);
}

int main()
{
    const Texts theirNames = MakeNames(1'000'000);
    const ZStringArray ourNames(theirNames.begin(), theirNames.end());

    // Works for both kinds of array: the copies get the same container type as the names. The sum
    // of the lengths depends on each copy, so none of the work goes unused.
    const auto copyAndAppend = [](auto& names, auto suffix) {
        std::remove_cvref_t<decltype(names)> copies;
        copies.reserve(names.size());
        size_t length = 0;
        for (auto& name : names) {
            copies.push_back(name);
            copies.back() += suffix;
            length += copies.back().end() - copies.back().begin();
        }
        return length;
    };
    CompareSpeed(
        "a million short names copied and appended", "std::u16string",
        [&] { return copyAndAppend(ourNames, std::u16string_view(u".wav")); },
        [&] { return copyAndAppend(theirNames, std::u16string_view(u".wav")); });

    // Counts the neighbours that are in strictly ascending order. A million names give 999,999
    // comparisons, and equal neighbours don't count.
    const auto countOrdered = [](auto& names, auto compare) {
        size_t count = 0;
        for (size_t i = 1; i < names.size(); ++i)
            count += compare(names[i - 1], names[i]) < 0;
        return count;
    };
    // These names are in the same order either way.
    CompareSpeed(
        "names compared without case and accents", "std::u16string::compare, exact",
        [&] { return countOrdered(ourNames, CompareNoCaseFolded); },
        [&] { return countOrdered(theirNames, [](auto& a, auto& b) { return a.compare(b); }); },
        "We also fold the case and the accents of characters that differ.");

    const std::string plain = MakeDocument(true);
    const std::string accented = MakeDocument(false);
    CompareSpeed(
        "UTF-8 decoded, ASCII", "iconv", [&] { return ZString::FromUtf8(plain).Length(); },
        [&] { return DecodeWithIconv(plain); });
    CompareSpeed(
        "UTF-8 decoded, ASCII", "a copy, byte by byte into UTF-16", [&] { return ZString::FromUtf8(plain).Length(); },
        [&] { return std::u16string(plain.begin(), plain.end()).size(); },
        "We also test each byte; the copy would get everything but ASCII wrong.");
    CompareSpeed(
        "UTF-8 decoded, with accents", "iconv", [&] { return ZString::FromUtf8(accented).Length(); },
        [&] { return DecodeWithIconv(accented); });
    for (const std::string* document : {&plain, &accented}) {
        // Decoded before the measurement, so that only the encoding is timed.
        const ZString text = ZString::FromUtf8(*document);
        CompareSpeed(
            document == &plain ? "UTF-8 encoded, ASCII" : "UTF-8 encoded, with accents", "iconv",
            [&] { return text.ToUtf8().size(); }, [&] { return EncodeWithIconv(text); });
    }

    std::mt19937 random(2);
    std::vector<double> numbers(1'000'000);
    // The generator gives 32 bits, so the numbers run from 0 to just below 65,536 and have
    // fractions.
    for (double& number : numbers)
        number = random() / 65536.0;
    CompareSpeed(
        "a million numbers sorted", "std::stable_sort",
        [&] {
            // Each run sorts a fresh copy, since a second run would otherwise find the numbers
            // sorted already. Both sides pay for the copy.
            auto sorted = numbers;
            // The comparison has to be positive where a belongs after b, as CompareNatural's
            // result is further down. A plain "greater than" is enough for that, whereas
            // std::stable_sort wants "less than".
            ZMergeSort(sorted, [](double a, double b) { return a > b; });
            return sorted[1000] * 1000;
        },
        [&] {
            auto sorted = numbers;
            std::stable_sort(sorted.begin(), sorted.end());
            return sorted[1000] * 1000;
        });
    const ZStringArray someNames(ourNames.begin(), ourNames.begin() + 100'000);
    CompareSpeed(
        "100,000 names in natural order", "std::stable_sort",
        [&] {
            auto sorted = someNames;
            ZMergeSort(sorted, CompareNatural);
            return std::hash<ZString>()(sorted[1000]);
        },
        [&] {
            auto sorted = someNames;
            // Both sides use the same comparison, so the difference lies in the sorting alone.
            std::stable_sort(sorted.begin(), sorted.end(), [](auto& a, auto& b) { return CompareNatural(a, b) < 0; });
            return std::hash<ZString>()(sorted[1000]);
        });

    // What a search box does at each key, against a searcher that gets the names folded.
    const ZSearchPattern pattern(u"glass 99");
    // Folded before the clock starts, one character for one, so the rival searches names that are
    // ready.
    Texts folded = theirNames;
    for (auto& name : folded)
        std::transform(name.begin(), name.end(), name.begin(), FoldCharacter);
    const std::u16string foldedPattern = u"glass 99";
    // The searcher keeps iterators into foldedPattern, which must therefore live as long and stay
    // unchanged.
    const std::boyer_moore_horspool_searcher searcher(foldedPattern.begin(), foldedPattern.end());
    CompareSpeed(
        "a million names searched", "boyer_moore_horspool on folded names",
        [&] {
            // Position 0 is a match too; only a negative result means that nothing was found.
            return std::count_if(ourNames.begin(), ourNames.end(), [&](auto& name) { return pattern.Find(name) >= 0; });
        },
        [&] {
            return std::count_if(folded.begin(), folded.end(),
                [&](auto& name) { return std::search(name.begin(), name.end(), searcher) != name.end(); });
        },
        "We also fold the names as we go.");
}
