#pragma once
// A set of resources that is loaded only while it is in use.
#include <cstdint>

#pragma GCC visibility push(default)

class ExternalResourceLoader {
public:
    static constexpr std::int32_t WizardForms = 8; // the set with the forms of the payroll wizards

    explicit ExternalResourceLoader(std::int32_t /*set*/) {}

    bool Load(); // pair with Release; always succeeds, because all sets are built in
    void Release();

    std::int32_t Loads() const { return m_loads; } // not released yet

private:
    std::int32_t m_loads = 0;
};

#pragma GCC visibility pop
