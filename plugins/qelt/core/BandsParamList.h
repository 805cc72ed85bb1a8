#pragma once
#include "qelt/core/Parameter.h"
#include <functional>
#include <map>
#include <memory>

namespace qelt
{

using StringMap = std::map<juce::String, juce::String>;

/** Bands that all have the same parameters. The first ones are static: their parameters are plain ones, which the host
    sees. Dynamic ones come and go behind them, and travel among the texts of a state.

    A band's parameter has a code in place of an index. All of them are made in advance, so any thread may look one up
    while another one, holding the lock of the preset state, adds or removes a band. */
class BandsParamList
{
public:
    static constexpr int maxBands = 100, maxKeys = 100, firstCode = 10000;

    /** Names no parameter: the number of bands has changed. */
    static constexpr int structureCode = 20000;

    /** Stands for the number of bands among the texts of a state. */
    static constexpr const char* countName = "_Bands_";

    static constexpr int getCode (int band, int key)    { return firstCode + maxKeys * band + key; }

    /** Gives each band a parameter, before the list is used. The static bands, as many for each key, have the plain
        parameters at these indices; a function makes it for the dynamic ones. Without a series there are no bands. */
    void addSeries (int key, std::vector<int> staticIndices, const std::function<std::unique_ptr<Parameter>()>& makeParameter);

    int getBandCount() const                            { return numStatic + numDynamic; }

    /** A new band starts with the defaults. False if there is no room for one. */
    bool addBand();

    /** The last one, if it is dynamic. */
    void removeBand();

    /** For a code of a static band, else -1. */
    int getPlainIndex (int code) const;

    /** For a code of a dynamic band that is there, else null. */
    Parameter* findDynamic (int code) const;

    /** The parameters of all dynamic bands that are there, one after the other. */
    int getNumDynamicParameters() const                 { return numDynamic * int (series.size()); }
    int getDynamicCode (int position) const;

    //==============================================================================
    /** Adds the number of bands and the values of the dynamic ones to the texts of a state. */
    void collectValues (StringMap& texts) const;

    /** The same from a stored state. */
    void collectValues (StringMap& texts, const juce::XmlElement& element) const;

    /** Takes what is its own out of the texts of a state; what they don't name stays as it is. */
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
