#pragma once
// A set of resources that is loaded only while somebody needs it: 8 = the forms of the payroll wizards.
#include <cstdint>

#pragma GCC visibility push(default)

class ExternalResourceLoader {
public:
    explicit ExternalResourceLoader(std::int32_t set) : set_(set) {}

    bool Load(); // in pairs with Release; false = the set cannot be had
    void Release();

    std::int32_t GetSet() const { return set_; }
    std::int32_t Loads() const { return loads_; } // not released yet
    static void Refuse(bool refuse);              // for tests: Load answers false

private:
    std::int32_t set_;
    std::int32_t loads_ = 0;
};

#pragma GCC visibility pop
