#pragma once
// A set of resources that is loaded only while somebody needs it: 8 = the forms of the payroll wizards.
#include <cstdint>

#pragma GCC visibility push(default)

class ExternalResourceLoader {
public:
    explicit ExternalResourceLoader(std::int32_t set) : m_set(set) {}

    bool Load(); // in pairs with Release; false = the set cannot be had
    void Release();

    std::int32_t GetSet() const { return m_set; }
    std::int32_t Loads() const { return m_loads; } // not released yet
    static void Refuse(bool refuse);               // for tests: Load answers false

private:
    std::int32_t m_set;
    std::int32_t m_loads = 0;
};

#pragma GCC visibility pop
