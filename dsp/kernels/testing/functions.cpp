// Compiled once for each instruction set.
#include "dsp/kernels/testing/functions.h"
#include "dsp/kernels/variant/functions.h"

// The lambda captures nothing, so it converts to a function pointer, and the table field it
// initializes decides between float and double.
#define OURS(call)                                                                                                     \
    [](auto* out, auto* xs, auto* ys, int32_t count) {                                                                 \
        Map(out, count, [](auto x, [[maybe_unused]] auto y) { return call; }, xs, ys);                                 \
    }

// The order is that of the table's fields: five for float, then four for double.
constinit const ZFunctionTable FOR_THIS_SET(ZFunctions) = {OURS(Exp(x)), OURS(Log(x)), OURS(Pow(x, y)), OURS(Sin(x)),
    OURS(Cos(x)), OURS(Exp(x)), OURS(Log(x)), OURS(Pow(x, y)), OURS(Sin(x))};
