#pragma once

// The parameters of each kind of curve y = f(x) that the kernels know.

struct ZConstantCurve {
    double value;
};

// offset + slope x
struct ZLinearCurve {
    double offset, slope;
};

// c2 x² + c1 x + c0. For float arrays it is computed in float, so keep x small beside the curve's width.
struct ZQuadraticCurve {
    double c2, c1, c0;
};

// The quadratic of t = rootOffset + rootScale sqrt(max(0, radicandOffset + radicandSlope x)).
struct ZRootQuadraticCurve {
    ZQuadraticCurve quadratic;
    double rootOffset, rootScale, radicandOffset, radicandSlope;
};

struct ZCubicCurve {
    double c3, c2, c1, c0;
};

// A polynomial of x + shift.
struct ZQuarticCurve {
    double shift, c4, c3, c2, c1, c0;
};

// offset + amplitude (1 - max(0, 1 - u^innerExponent)^outerExponent) with u = (x + shift) scale. It has no value for u
// below 0: the kernels give NaN or offset + amplitude there.
struct ZPowerShapeCurve {
    double shift, scale, offset, amplitude, innerExponent, outerExponent;
};

// The first piece below the split, the second from there on.
template <class Piece> struct ZSplitCurve {
    Piece first, second;
    double split;
};
using ZSplitQuarticCurve = ZSplitCurve<ZQuarticCurve>;
using ZSplitPowerShapeCurve = ZSplitCurve<ZPowerShapeCurve>;

// The periodic curves are functions of u = (x - origin) rate.

// base + height trunc(u)
struct ZStairsCurve {
    double origin, rate, base, height;
};

// One level where trunc(u) is even, the other where it is odd.
struct ZSquareCurve {
    double origin, rate, evenLevel, oddLevel;
};

// Rises from base by the amplitude between whole numbers u.
struct ZSawtoothCurve {
    double origin, rate, base, amplitude;
};

// base at whole numbers u, base + amplitude halfway between them.
struct ZTriangleCurve {
    double origin, rate, base, amplitude;
};

// centre - amplitude cos(u)
struct ZSineCurve {
    double origin, rate, centre, amplitude;
};

// amplitude exp(-((x + shift) scale)²). Its kernels add to the output instead of replacing it.
struct ZGaussianCurve {
    double shift, scale, amplitude;
};

// A template of any number of types, given all kinds of curves: ZWithAllCurves<std::variant>.
template <template <class...> class List>
using ZWithAllCurves = List<ZConstantCurve, ZLinearCurve, ZQuadraticCurve, ZRootQuadraticCurve, ZCubicCurve,
    ZQuarticCurve, ZSplitQuarticCurve, ZPowerShapeCurve, ZSplitPowerShapeCurve, ZStairsCurve, ZSquareCurve,
    ZSawtoothCurve, ZTriangleCurve, ZSineCurve, ZGaussianCurve>;
