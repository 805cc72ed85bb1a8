/*
 * Fills a window with weights that depend on its type and on the position between its edges. Set
 * computes them into a vector of its own and replaces the members only afterwards, so an unknown
 * type that throws leaves the old window whole.
 */
#include "audio/analysis/analysis_window.h"
#include "foundation/text/exception.h"
#include <cmath>
#include <numbers>
#include <numeric>

// The position runs from -1 to 1.
static double GetWeight(ZAnalysisWindowType type, double position)
{
    const double angle = std::numbers::pi * position;
    switch (type) {
        using enum ZAnalysisWindowType;
    case Rectangle: return 1;
    case Hamming: return 0.53836 + 0.46164 * std::cos(angle);
    case Hann: return 0.5 + 0.5 * std::cos(angle);
    case Blackman: return 0.42 + 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle);
    case Sine: return std::cos(angle / 2);
    // The limit at 0, where the quotient would be 0 / 0.
    case Sinc: return angle == 0 ? 1 : std::sin(angle) / angle;
    case Bartlett: return 1 - std::abs(position);
    case Gaussian: return std::exp(-0.5 * std::pow(position / 0.4, 2));
    case Kaiser: return std::cyl_bessel_i(0, 9 * std::sqrt(1 - position * position)) / std::cyl_bessel_i(0, 9.0);
    }
    throw ZException("Unknown signal window type.");
}

void ZAnalysisWindow::Set(int32_t size, ZAnalysisWindowType type)
{
    if (size == std::ssize(m_values) && type == m_type)
        return;
    std::vector<float> values(std::max(size, 0));
    // Five values get the positions -1, -0.5, 0, 0.5 and 1; a single one gets 0, as size - 1 would
    // divide by zero.
    for (int32_t i = 0; i < size; ++i)
        values[i] = float(GetWeight(type, size == 1 ? 0 : 2.0 * i / (size - 1) - 1));
    m_sum = std::accumulate(values.begin(), values.end(), 0.0);
    m_values = std::move(values);
    m_type = type;
}
