#pragma once
// What tests set on and read back from list records. Refused locks and writes are storehost's (see refuse.h).
#include <cstdint>
#include <functional>

class CAbstractEdListElement;

#pragma GCC visibility push(default)

struct ListTests {
    // Answers the fault that Validate tells for a record; 0 = none.
    static void SetFault(std::function<std::int32_t(const CAbstractEdListElement&)> fault);
    static void RefusePermission(std::int32_t listType, std::int32_t action);
    static void CountWrites(); // from now on, from 0
    static std::int32_t Writes(std::int32_t listType, std::int32_t record);
    static void Reset();

    // For the lists themselves.
    static std::int32_t Fault(const CAbstractEdListElement& element);
    static bool IsPermitted(std::int32_t listType, std::int32_t action);
    static void Written(const CAbstractEdListElement& element);
};

#pragma GCC visibility pop
