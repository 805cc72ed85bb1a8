#pragma once
#include <concepts>
#include <utility>

// A value of a control or link that lives in the binding itself or in a variable of the program:
//
//     ZIntegerParameter own(5, 0, 10);
//     ZIntegerParameter bound(&settings.count, 0, 10);
//
// The variable must outlive the binding. A copy has a value of its own, or the same variable.
template <class T> class ZValueBinding {
public:
    ZValueBinding(T value = {})
        : m_own(std::move(value))
    {
    }
    // A template, so that a literal 0 is a value and no pointer.
    template <std::same_as<T> Variable>
    ZValueBinding(Variable* variable)
        : m_variable(variable)
    {
    }

    const T& Get() const { return m_variable ? *m_variable : m_own; }
    // For binding something else to the same value.
    T* GetVariable() { return m_variable ? m_variable : &m_own; }
    // Null for a value of its own.
    T* GetBoundVariable() const { return m_variable; }

    // All three answer whether anything changed.
    bool Set(const T& value)
    {
        const bool isNew = !(Get() == value);
        *GetVariable() = value;
        return isNew;
    }
    // Null goes back to the binding's own value.
    bool Bind(T* variable)
    {
        variable = variable == &m_own ? nullptr : variable;
        return std::exchange(m_variable, variable) != variable;
    }
    // For a setter that takes a value or a variable: writes the one, binds the other.
    bool Assign(const ZValueBinding& source) { return source.m_variable ? Bind(source.m_variable) : Set(source.m_own); }

private:
    T m_own{};
    T* m_variable = nullptr;
};
