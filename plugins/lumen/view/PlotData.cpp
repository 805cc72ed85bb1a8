/*
 * Turns plot records into text and back, and loads and saves them as files. The text is Base64 of
 * floats: the frequencies, the peak curves and the mean curves, each array led by its length.
 * getArrays sets this order for both directions. Reading checks the text before decoding it and
 * the numbers before using them, and gives no record at all if a check fails.
 */
#include "lumen/view/PlotData.h"
#include "common/SafeFile.h"
#include <algorithm>
#include <span>

namespace qelt::lumen
{

static_assert (std::endian::native == std::endian::little, "The floats of a plot file are copied as they are");

// The order of the arrays is the file format; with another one, existing files would be misread. A
// const record gives pointers to const arrays, which lets writing and reading share this.
template <typename Record>
static auto getArrays (Record& record)
{
    std::vector arrays { &record.frequencies };

    for (auto* curves : { &record.peaks, &record.means })
        for (auto& curve : *curves)
            arrays.push_back (&curve);

    return arrays;
}

juce::String PlotData::toFloatBlock() const
{
    std::vector<float> floats;

    for (const auto* array : getArrays (*this))
    {
        // Frequencies of 0 and 50 are written as 2, 0, 50. A float holds whole numbers exactly up
        // to 16777216.
        floats.push_back (float (array->size()));
        floats.insert (floats.end(), array->begin(), array->end());
    }

    return juce::MemoryBlock (floats.data(), floats.size() * sizeof (float)).toBase64Encoding();
}

/** JUCE's decoder allocates whatever count stands before the ".", and skips characters that it doesn't know. */
static bool isEncodedFloats (std::string_view text)
{
    const auto dot = text.find_first_not_of ("0123456789");

    // Text without any other character than digits gives npos, which is refused here as greater
    // than 9. The limit of nine digits also keeps stoul from overflowing.
    if (dot == 0 || dot > 9 || text[dot] != '.')
        return false;

    const auto numBytes = std::stoul (std::string (text.substr (0, dot)));
    size_t numDigits = 0;

    for (const char c : text.substr (dot + 1))
    {
        if ((c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '.' || c == '+')
            ++numDigits;
        else if (c != ' ' && c != '\r' && c != '\n')
            return false;
    }

    // A digit carries 6 bits, so the count can't claim more than the text holds: 8 bytes need 11
    // digits, as 10 * 3 / 4 is only 7.
    return numBytes > 0 && numBytes % sizeof (float) == 0 && numBytes <= numDigits * 3 / 4;
}

std::optional<PlotData> PlotData::fromFloatBlock (const juce::String& text)
{
    juce::MemoryBlock block;

    if (! isEncodedFloats (text.toRawUTF8()) || ! block.fromBase64Encoding (text))
        return {};

    std::span floats (static_cast<const float*> (block.getData()), block.getSize() / sizeof (float));

    // Must come before the lengths are read, since converting a negative or infinite float to
    // size_t is undefined.
    if (! std::ranges::all_of (floats, [] (float x) { return std::isfinite (x) && x >= 0.0f; }))
        return {};

    PlotData record;

    for (auto* array : getArrays (record))
    {
        // The length takes a place itself, so with 3 floats left it may be 2 at most. The
        // comparison is in double because a float could round the size up.
        if (floats.empty() || floats[0] != std::floor (floats[0]) || double (floats[0]) >= double (floats.size()))
            return {};

        const auto values = floats.subspan (1, size_t (floats[0]));
        array->assign (values.begin(), values.end());
        floats = floats.subspan (1 + values.size());
    }

    // Floats left over mean another layout. Users of the record, such as
    // DisplayGrid::mapToDisplayBands, count on rising frequencies.
    if (! floats.empty() || ! std::ranges::is_sorted (record.frequencies))
        return {};

    return record;
}

// Compares the means with the first peak curve too, so it is also true if only peaks and means
// differ.
bool PlotData::hasCurvePerDecode() const
{
    const auto differs = [this] (const auto& curve) { return curve != peaks[0]; };
    return std::ranges::any_of (peaks, differs) || std::ranges::any_of (means, differs);
}

// The frequencies and the lengths of the curves stay.
void PlotData::clear()
{
    for (auto* curves : { &peaks, &means })
        for (auto& curve : *curves)
            std::ranges::fill (curve, 0.0);
}

//==============================================================================
std::optional<PlotData> loadPlotData (const juce::File& file)
{
    static constexpr juce::int64 largestFile = 64 << 20;

    // A project may name a pipe, which has no size, and would hold up whoever opens it.
    if (const auto size = file.getSize(); size == 0 || size > largestFile)
        return {};

    return PlotData::fromFloatBlock (file.loadFileAsString());
}

juce::Result savePlotData (const juce::File& file, const PlotData& record)
{
    // Succeeds as well if the folder is there already.
    if (const auto folder = file.getParentDirectory().createDirectory(); folder.failed())
        return juce::Result::fail (file.getFileName().quoted() + " could not be saved: " + folder.getErrorMessage());

    return common::replaceFile (file, record.toFloatBlock());
}

} // namespace qelt::lumen
