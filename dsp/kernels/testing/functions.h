#pragma once
#include <cstdint>

// The functions inside the kernels over whole arrays, for tests and benchmarks. Only the power reads y.
struct ZFunctionTable {
    template <class Value> using Function = void (*)(Value* out, const Value* x, const Value* y, int32_t count);

    Function<float> exp, log, pow, sin, cos;
    Function<double> expDouble, logDouble, powDouble, sinDouble;
};

extern const ZFunctionTable ZFunctionsSse2, ZFunctionsAvx2, ZFunctionsAvx512, ZFunctionsAvx512OnAvx2;
// The C library's vector functions (libmvec) of the same width, for counts that fill whole vectors.
extern const ZFunctionTable ZLibraryFunctionsSse2, ZLibraryFunctionsAvx2, ZLibraryFunctionsAvx512;
