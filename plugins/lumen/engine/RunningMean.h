#pragma once
#include <cstddef>
#include <vector>

namespace qelt
{

/** The mean of the last `length` values. */
template <typename T>
class RunningMean
{
public:
    /** Sets the length, and fills the window with the value. */
    void reset (int length, T value = {})
    {
        values.assign (size_t (length), value);
        index = 0;
        oldSum = value * T (double (length));
        newSum = {};
    }

    void push (T x)
    {
        newSum += x;
        oldSum -= values[index];
        values[index] = x;

        // Starting the sum anew each time round keeps rounding errors from adding up.
        if (++index == values.size())
        {
            index = 0;
            oldSum = newSum;
            newSum = {};
        }
    }

    T getMean() const       { return (oldSum + newSum) / T (double (values.size())); }

private:
    std::vector<T> values;
    size_t index = 0;
    T oldSum {}, newSum {};
};

} // namespace qelt
