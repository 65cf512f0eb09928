#pragma once
// The application's alerts, by profile, and the price items that the same object supplies.
#include "host/windows/results.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// The profile that the payroll library reads and writes.
inline constexpr char payrollAlertProfile[] = "{E1A173E3-D957-4C3E-A098-43756A3DB454}";

class AlertStore {
public:
    // An empty profile is the payroll one.
    static void AddAlert(const char* profile, const char* name, std::map<std::string, std::string> values);
    // Whether an alert with this name is stored. Raises a _com_error if the store, the profile or the lookup fails.
    static bool AlertExists(const char* profile, const char* name);

    // XML texts whose top element carries the values as attributes: "LateCharge", "AdditionalFee".
    static std::vector<std::string> Items(const char* profile, const char* name, const char* event, const char*,
                                          std::int32_t number);
    static bool ConditionEvaluatorFound();

    // For tests.
    static void SetItems(std::vector<std::string> items);
    static void SetConditionEvaluator(bool found); // found by default
    static void Fail(HRESULT error);               // S_OK stops the failures
    static std::map<std::string, std::string> Values(const char* profile, const char* name);
    static void Reset();
};

#pragma GCC visibility pop
