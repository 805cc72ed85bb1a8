#pragma once
#include <cmath>
#include <cstddef>

namespace qelt
{

/** Two doubles computed as one vector: lane 0 is the left channel, lane 1 the right one.

    Filters are templates on their sample type, `double` or `S_Sample`. Each lane gives exactly the bits that the
    `double` form gives for that channel alone. */
struct S_Sample
{
    using Lanes = double __attribute__ ((vector_size (16)));
    using Mask = long __attribute__ ((vector_size (16)));       // for each lane all bits or none

    S_Sample() = default;
    S_Sample (double both)               : lanes { both, both } {}
    S_Sample (double left, double right) : lanes { left, right } {}
    explicit S_Sample (Lanes values)     : lanes (values) {}

    double operator[] (std::size_t lane) const      { return lanes[lane]; }
    explicit operator double() const                { return lanes[0]; }

    S_Sample& operator+= (S_Sample other)   { lanes += other.lanes; return *this; }
    S_Sample& operator-= (S_Sample other)   { lanes -= other.lanes; return *this; }
    S_Sample& operator*= (S_Sample other)   { lanes *= other.lanes; return *this; }
    S_Sample& operator/= (S_Sample other)   { lanes /= other.lanes; return *this; }

    friend S_Sample operator+ (S_Sample a, S_Sample b)      { return a += b; }
    friend S_Sample operator- (S_Sample a, S_Sample b)      { return a -= b; }
    friend S_Sample operator* (S_Sample a, S_Sample b)      { return a *= b; }
    friend S_Sample operator/ (S_Sample a, S_Sample b)      { return a /= b; }
    friend S_Sample operator- (S_Sample a)                  { return S_Sample (-a.lanes); }

    friend Mask operator< (S_Sample a, S_Sample b)          { return a.lanes < b.lanes; }
    friend Mask operator> (S_Sample a, S_Sample b)          { return a.lanes > b.lanes; }

    Lanes lanes;
};

/** Runs a function of one double on each lane. */
template <typename Function>
double eachLane (double x, Function&& function)         { return function (x); }

template <typename Function>
S_Sample eachLane (S_Sample x, Function&& function)     { return { function (x[0]), function (x[1]) }; }

/** For each lane a where the condition holds, else b. */
inline double select (bool condition, double a, double b)       { return condition ? a : b; }

inline S_Sample select (S_Sample::Mask condition, S_Sample a, S_Sample b)
{
    return S_Sample (condition ? a.lanes : b.lanes);
}

/** Whether a condition holds for any lane. */
inline bool isAny (bool condition)                              { return condition; }
inline bool isAny (S_Sample::Mask condition)                    { return (condition[0] | condition[1]) != 0; }

/** How many doubles a sample holds. */
template <typename T>
inline constexpr int laneCount = int (sizeof (T) / sizeof (double));

/** At most 32 samples on the stack: the unit in which the engines process audio. */
template <typename T>
struct Block
{
    static constexpr int capacity = 32;

    T* begin()                          { return samples; }
    T* end()                            { return samples + count; }
    const T* begin() const              { return samples; }
    const T* end() const                { return samples + count; }
    T& operator[] (int i)               { return samples[i]; }
    const T& operator[] (int i) const   { return samples[i]; }

    alignas (64) T samples[capacity];
    int count = 0;
};

} // namespace qelt
