#pragma once

namespace corvel
{

/** Four samples, computed side by side: of different channels, lines or sections. */
using Vector = float __attribute__ ((vector_size (16)));

/** The result of comparing two Vectors lane by lane, with which lanes are selected. */
using Mask = int __attribute__ ((vector_size (16)));

/** Two channels. */
using StereoSample = float __attribute__ ((vector_size (8)));

} // namespace corvel
