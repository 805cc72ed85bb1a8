#pragma once
#include <vector>

namespace qelt::lumen
{

/** Tells below which power the ear misses a band because of the sound around it. */
class AuditoryMaskingModel
{
public:
    /** The centres of the bands in Hz, rising. */
    void setFrequencies (const std::vector<double>& frequencies);

    /** Both have one power for each band. */
    void computeThreshold (const std::vector<double>& power, std::vector<double>& threshold);

private:
    struct Band
    {
        std::size_t firstReached;
        std::vector<double> weights;        // how the band's power spreads from firstReached on; they add up to 1
        double leastOffsetDb;
        double powerInQuiet;
    };

    void spread (const std::vector<double>& power, std::vector<double>& result) const;

    std::vector<double> grid;
    std::vector<Band> bands;
    std::vector<double> midranges, spreadMidranges;
};

} // namespace qelt::lumen
