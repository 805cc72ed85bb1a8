#pragma once
#include <cstdint>
#include <span>
#include <vector>

// Frequencies from a lowest to a highest one, each the same ratio above the one before.
class ZLogFrequencyGrid {
public:
    // Costs nothing when the count is the same and both ends are within 1e-10 of what they were.
    void Set(int32_t count, double lowest, double highest);

    std::span<const double> GetValues() const { return m_values; }
    double GetPointsPerDecade() const;

private:
    std::vector<double> m_values;
    double m_lowest = 0;
    double m_highest = 0;
};
