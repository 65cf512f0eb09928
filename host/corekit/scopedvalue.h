#pragma once
// Gives a variable a value for a scope, and then restores the value that it had before.
//
//     const ScopedValue busy(m_busy, true);
#include <type_traits>
#include <utility>

template <class T>
class ScopedValue {
public:
    ScopedValue(T& variable, std::type_identity_t<T> value)
        : m_variable(variable), m_previous(std::exchange(variable, std::move(value))) {}
    ~ScopedValue() { m_variable = std::move(m_previous); }
    ScopedValue(const ScopedValue&) = delete;
    ScopedValue& operator=(const ScopedValue&) = delete;

private:
    T& m_variable;
    T m_previous;
};
