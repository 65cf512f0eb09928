#pragma once
// The application's alerts, by profile, and the price items that come through the same object.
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
    // Whether one of that name was stored. Raises a _com_error when the store, the profile or the look-up fails.
    static bool AlertExists(const char* profile, const char* name);

    // XML texts whose top element carries the values as attributes: "LateCharge", "AdditionalFee".
    static std::vector<std::string> Items(const char* profile, const char* name, const char* event, const char*,
                                          std::int32_t number);
    static bool ConditionEvaluatorFound();

    // For tests.
    static void SetItems(std::vector<std::string> items);
    static void SetConditionEvaluator(bool found); // there at start
    static void Fail(HRESULT error);               // S_OK = works again
    static std::map<std::string, std::string> Values(const char* profile, const char* name);
    static void Reset();
};

#pragma GCC visibility pop
