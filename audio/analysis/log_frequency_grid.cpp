/*
 * Fills the grid by powers of the ratio between its ends: three points from 10 to 1000 give 10,
 * 100 and 1000. A single point is the lowest frequency.
 */
#include "audio/analysis/log_frequency_grid.h"
#include <cmath>

void ZLogFrequencyGrid::Set(int32_t count, double lowest, double highest)
{
    if (count == std::ssize(m_values) && std::abs(lowest - m_lowest) < 1e-10 && std::abs(highest - m_highest) < 1e-10)
        return;
    m_lowest = lowest;
    m_highest = highest;
    m_values.resize(std::max(count, 0));
    for (int32_t i = 0; i < count; ++i)
        m_values[i] = lowest * std::pow(highest / lowest, double(i) / std::max(count - 1, 1));
}

double ZLogFrequencyGrid::GetPointsPerDecade() const
{
    return double(m_values.size()) / std::log10(m_highest / m_lowest);
}
