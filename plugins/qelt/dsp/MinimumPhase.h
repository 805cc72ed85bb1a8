#pragma once
#include "qelt/dsp/RealFft.h"

namespace qelt
{

/** Builds the minimum-phase spectrum with the given magnitudes. Both arrays are packed as realFft packs them; of the
    magnitudes only the real parts are read, and what is below -144 dB counts as -144 dB. Allocates. */
void makeMinimumPhase (const double* magnitudes, double* spectrum, const FftSetup& setup);

} // namespace qelt
