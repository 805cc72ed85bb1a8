/*
 * Creates the shared generator on the first call and keeps it until the program ends.
 */
#include "foundation/random.h"
#include <chrono>

ZRandomState& ZRandomState::Shared()
{
    static ZRandomState state(uint64_t(std::chrono::steady_clock::now().time_since_epoch().count()));
    return state;
}
