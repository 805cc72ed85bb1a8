#pragma once
#include <cstdint>
#include <span>
#include <vector>

enum class ZAnalysisWindowType : int32_t {
    Rectangle,
    Hamming,
    Hann,
    Blackman,
    Sine,
    Sinc,
    Bartlett,
    Gaussian, // Sigma is 0.4 of half the width.
    Kaiser, // Beta is 9.
};

// The weights that a block is multiplied with before its transform: symmetric, and 1 in the middle.
class ZAnalysisWindow {
public:
    // Costs nothing when neither has changed. Throws for an unknown type.
    void Set(int32_t size, ZAnalysisWindowType type);

    std::span<const float> GetValues() const { return m_values; }
    double GetSum() const { return m_sum; }

private:
    std::vector<float> m_values;
    double m_sum = 0;
    ZAnalysisWindowType m_type = ZAnalysisWindowType::Rectangle;
};
