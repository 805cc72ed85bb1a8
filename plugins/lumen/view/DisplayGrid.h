#pragma once
#include <span>
#include <vector>

namespace qelt::lumen
{

/** The bands that all plots show: the analyser's own bins for as long as they lie far apart, then equal steps of
    pitch. */
class DisplayGrid
{
public:
    enum class Reduction { mean, maximum };

    /** Without any band. */
    DisplayGrid() = default;

    DisplayGrid (double lowestHz, double highestHz, double binWidthHz);

    std::size_t size() const                            { return centres.size(); }
    const std::vector<double>& getFrequencies() const   { return centres; }
    double getBinWidth() const                          { return binWidth; }

    /** Gives each band the mean or the maximum of a curve of straight pieces; 0 where the curve doesn't reach. The
        frequencies rise. Of the two arrays the shorter one counts. */
    void mapToDisplayBands (std::span<const double> frequencies, std::span<const double> powers, Reduction,
                            std::vector<double>& result) const;

    /** Averages the powers of the bands over a width, up and then down. Widths are natural logarithms of a ratio of
        frequencies, one for each band. */
    void smoothBands (std::vector<double>& powers, const std::vector<double>& smoothingWidths) const;

private:
    std::vector<double> centres;
    std::vector<double> edges;          // one more than there are bands
    std::vector<double> logWidths;
    double binWidth = 0.0;
};

} // namespace qelt::lumen
