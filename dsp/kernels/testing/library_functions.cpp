// Compiled once for each instruction set.
#include "dsp/kernels/testing/functions.h"
#include "dsp/kernels/variant/lanes.h"

#if defined(__AVX512F__)
// The names follow the vector function ABI: a letter for the instruction set, N for unmasked, the
// lane count, then one v for each vector argument.
#define FLOATS(name) _ZGVeN16##name
#define DOUBLES(name) _ZGVeN8##name
#elif defined(__AVX2__)
#define FLOATS(name) _ZGVdN8##name
#define DOUBLES(name) _ZGVdN4##name
#else
#define FLOATS(name) _ZGVbN4##name
#define DOUBLES(name) _ZGVbN2##name
#endif

extern "C" {
Floats FLOATS(v_expf)(Floats), FLOATS(v_logf)(Floats), FLOATS(vv_powf)(Floats, Floats);
Floats FLOATS(v_sinf)(Floats), FLOATS(v_cosf)(Floats);
Doubles DOUBLES(v_exp)(Doubles), DOUBLES(v_log)(Doubles), DOUBLES(vv_pow)(Doubles, Doubles), DOUBLES(v_sin)(Doubles);
}

// Steps by whole vectors, so a count that isn't a multiple of the lanes would read and write past
// the end. The requires test tells functions of one argument from the power, which takes y too.
template <auto Function, class Value> static void Theirs(Value* out, const Value* x, const Value* y, int32_t count)
{
    for (int32_t i = 0; i < count; i += VectorBytes / sizeof(Value))
        if constexpr (requires { Function(Load(x)); })
            Store(out + i, Function(Load(x + i)));
        else
            Store(out + i, Function(Load(x + i), Load(y + i)));
}

constinit const ZFunctionTable FOR_THIS_SET(ZLibraryFunctions) = {Theirs<FLOATS(v_expf)>, Theirs<FLOATS(v_logf)>,
    Theirs<FLOATS(vv_powf)>, Theirs<FLOATS(v_sinf)>, Theirs<FLOATS(v_cosf)>, Theirs<DOUBLES(v_exp)>,
    Theirs<DOUBLES(v_log)>, Theirs<DOUBLES(vv_pow)>, Theirs<DOUBLES(v_sin)>};
