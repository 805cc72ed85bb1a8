/*
 * Keeps one series per key, holding plain indices for the static bands and ready-made parameters
 * for the dynamic ones, and maps integer codes to both. Adding or removing a band only moves
 * numDynamic, so a removed band's parameters stay allocated until addBand resets and reuses them.
 * Saving and loading share getStoredParameters, so the names written and the names looked up
 * agree. Add every series before the first lookup, since addSeries grows a vector that lookups
 * read without a lock.
 */
#include "qelt/core/BandsParamList.h"

namespace qelt
{

// Undoes getCode for the band: 10203 gives 203 / 100 = band 2, and 10203 % 100 is key 3. Rule out
// codes below firstCode first, because division truncates towards zero and 9950 would give band 0
// as well.
static int getBand (int code)       { return (code - BandsParamList::firstCode) / BandsParamList::maxKeys; }

void BandsParamList::addSeries (int key, std::vector<int> staticIndices,
                                const std::function<std::unique_ptr<Parameter>()>& makeParameter)
{
    jassert (juce::isPositiveAndBelow (key, maxKeys) && (series.empty() || int (staticIndices.size()) == numStatic));
    numStatic = int (staticIndices.size());
    auto& added = series.emplace_back (Series { key, std::move (staticIndices), {} });

    // Instance i belongs to band numStatic + i, an offset that the lookups subtract again. Names
    // count from 1, so after 4 static bands the first instance is "Band5_" plus its own name.
    for (int band = numStatic; band < maxBands; ++band)
    {
        auto& parameter = *added.instances.emplace_back (makeParameter());
        const juce::String number (band + 1);
        parameter.setNames ("Band" + number + "_" + parameter.getName(),
                            "Band " + number + " " + parameter.getHostName());
    }
}

bool BandsParamList::addBand()
{
    if (series.empty() || getBandCount() >= maxBands)
        return false;

    for (auto& one : series)
    {
        // numDynamic is still the old count here, and so the position of the new band. The reset
        // comes before the increment, so that a thread which sees the new count does not find what
        // a removed band left behind.
        auto& parameter = *one.instances[size_t (numDynamic)];
        parameter.setValue (parameter.getRangeDefault(), true);
    }

    ++numDynamic;
    return true;
}

void BandsParamList::removeBand()
{
    if (numDynamic > 0)
        --numDynamic;
}

//==============================================================================
const BandsParamList::Series* BandsParamList::findSeries (int code) const
{
    if (code >= firstCode && code < structureCode)
        for (const auto& one : series)
            if (one.key == code % maxKeys)
                return &one;

    return nullptr;
}

int BandsParamList::getPlainIndex (int code) const
{
    const auto* found = findSeries (code);
    return found != nullptr && getBand (code) < numStatic ? found->staticIndices[size_t (getBand (code))] : -1;
}

Parameter* BandsParamList::findDynamic (int code) const
{
    const auto* found = findSeries (code);

    if (found == nullptr || getBand (code) < numStatic || getBand (code) >= getBandCount())
        return nullptr;

    return found->instances[size_t (getBand (code) - numStatic)].get();
}

int BandsParamList::getDynamicCode (int position) const
{
    // Positions run through all keys of a band before the next band: with 4 static bands and 3
    // series, position 7 gives band 4 + 2 = 6 and the series at 1. The position must be below
    // getNumDynamicParameters(), which also rules out a division by zero.
    const int numKeys = int (series.size());
    return getCode (numStatic + position / numKeys, series[size_t (position % numKeys)].key);
}

//==============================================================================
/** The parameters of the dynamic bands among so many. */
std::vector<Parameter*> BandsParamList::getStoredParameters (int bandCount) const
{
    std::vector<Parameter*> parameters;

    // The count may come straight from a stored state, so it is limited to the instances that
    // exist. A count up to numStatic gives an empty list.
    for (const auto& one : series)
        for (int band = numStatic; band < juce::jmin (bandCount, maxBands); ++band)
            if (auto* parameter = one.instances[size_t (band - numStatic)].get();
                ! parameter->hasFlag (parameterIsNotStored))
                parameters.push_back (parameter);

    return parameters;
}

void BandsParamList::collectValues (StringMap& texts) const
{
    if (series.empty())
        return;

    texts[countName] = juce::String (getBandCount());

    for (const auto* parameter : getStoredParameters (getBandCount()))
        texts[parameter->getName()] = parameter->getText();
}

void BandsParamList::collectValues (StringMap& texts, const juce::XmlElement& element) const
{
    if (series.empty() || ! element.hasAttribute (countName))
        return;

    texts[countName] = element.getStringAttribute (countName);

    // Goes by the count in the element, not the current one, so the state can be read without
    // being applied.
    for (const auto* parameter : getStoredParameters (element.getIntAttribute (countName)))
        if (element.hasAttribute (parameter->getName()))
            texts[parameter->getName()] = element.getStringAttribute (parameter->getName());
}

void BandsParamList::takeValues (StringMap& texts)
{
    if (series.empty())
        return;

    if (const auto count = texts.extract (countName))
    {
        // With 4 static bands, 6 bands now and a stored 8, numDynamic stays 2 and addBand runs
        // twice; a stored 5 cuts numDynamic to 1. Bands that survive are not reset.
        const int wanted = juce::jlimit (numStatic, maxBands, count.mapped().getIntValue());
        numDynamic = juce::jmin (wanted, getBandCount()) - numStatic;

        while (getBandCount() < wanted)
            addBand();
    }

    // Must follow the change of the count, or entries of new bands would find no parameter.
    // Entries beyond the count stay in the map.
    for (auto* parameter : getStoredParameters (getBandCount()))
        if (const auto text = texts.extract (parameter->getName()))
            parameter->setValueFromText (text.mapped());
}

} // namespace qelt
