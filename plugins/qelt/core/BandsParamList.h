#pragma once
#include "qelt/core/Parameter.h"
#include <functional>
#include <map>
#include <memory>

namespace qelt
{

using StringMap = std::map<juce::String, juce::String>;

/** A list of bands that all have the same parameters. The first bands are static: their parameters are plain
    parameters, which the host sees. Dynamic bands are added and removed behind them, and are saved among a state's
    string values.

    A band's parameter is addressed by a code in place of an index. All parameters are made in advance, so any thread
    may look one up while another thread, holding the preset state's lock, adds or removes a band. */
class BandsParamList
{
public:
    static constexpr int maxBands = 100, maxKeys = 100, firstCode = 10000;

    /** The code that announces a changed number of bands. It names no parameter. */
    static constexpr int structureCode = 20000;

    /** The name of the string value that holds the number of bands. */
    static constexpr const char* countName = "_Bands_";

    static constexpr int getCode (int band, int key)    { return firstCode + maxKeys * band + key; }

    /** Gives each band one more parameter; call it before the list is used. The static bands use the plain parameters
        at staticIndices, equally many for each key; makeParameter makes the dynamic bands' parameters. Without a series
        there are no bands. */
    void addSeries (int key, std::vector<int> staticIndices,
                    const std::function<std::unique_ptr<Parameter>()>& makeParameter);

    int getBandCount() const                            { return numStatic + numDynamic; }

    /** Adds a dynamic band with default values. Returns false if the list is full. */
    bool addBand();

    /** Removes the last band, if that band is dynamic. */
    void removeBand();

    /** The plain index of a static band's parameter; -1 for any other code. */
    int getPlainIndex (int code) const;

    /** The parameter of an existing dynamic band; null for any other code. */
    Parameter* findDynamic (int code) const;

    /** Counts the parameters of all existing dynamic bands. */
    int getNumDynamicParameters() const                 { return numDynamic * int (series.size()); }
    int getDynamicCode (int position) const;

    //==============================================================================
    /** Adds the number of bands and the dynamic bands' values to a state's string values. */
    void collectValues (StringMap& texts) const;

    /** Adds the number of bands and the dynamic bands' values that a stored state holds. */
    void collectValues (StringMap& texts, const juce::XmlElement& element) const;

    /** Applies the bands' entries among a state's string values and removes them from the map. Parameters without an
        entry keep their values. */
    void takeValues (StringMap& texts);

    void removeDynamicBands()                           { numDynamic = 0; }

private:
    struct Series
    {
        int key;
        std::vector<int> staticIndices;
        std::vector<std::unique_ptr<Parameter>> instances;
    };

    const Series* findSeries (int code) const;
    std::vector<Parameter*> getStoredParameters (int bandCount) const;

    std::vector<Series> series;
    int numStatic = 0;
    std::atomic<int> numDynamic { 0 };
};

} // namespace qelt
