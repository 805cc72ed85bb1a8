#pragma once
#include "qelt/core/ParamManager.h"

namespace qelt
{

namespace kelvor
{

/** The parameters of QELT Kelvor by index. */
enum ParameterIndex
{
    sideHP, sideHPOn, attack, compressorMode, release, ratio, threshold, knee, makeup, dryMix, output,
    stereoMode, quality, bypass, sidechainMode, deltaMode, meterRange, meterMode, meterSource, meterSpeed,
    numParameters
};

std::unique_ptr<ParamManager> createParamManager();

} // namespace kelvor

} // namespace qelt
