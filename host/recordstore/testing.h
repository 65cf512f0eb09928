#pragma once
// Test controls for list records. To make locks and writes fail, see refuse.h in storehost.
#include <cstdint>
#include <functional>

class CAbstractEdListElement;

#pragma GCC visibility push(default)

struct ListTests {
    // Sets the function that gives the error code of Validate for a record; 0 means no error.
    static void SetFault(std::function<std::int32_t(const CAbstractEdListElement&)> fault);
    static void RefusePermission(std::int32_t listType, std::int32_t action);
    static void CountWrites(); // starts counting writes from 0
    static std::int32_t Writes(std::int32_t listType, std::int32_t record);
    static void Reset();

    // Called by the list code, not by tests.
    static std::int32_t Fault(const CAbstractEdListElement& element);
    static bool IsPermitted(std::int32_t listType, std::int32_t action);
    static void Written(const CAbstractEdListElement& element);
};

#pragma GCC visibility pop
