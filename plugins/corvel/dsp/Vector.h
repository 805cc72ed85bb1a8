#pragma once

namespace corvel
{

/** Four samples, computed side by side: of different channels, lines or sections. */
using Vector = float __attribute__ ((vector_size (16)));

/** Two channels. */
using StereoSample = float __attribute__ ((vector_size (8)));

} // namespace corvel
