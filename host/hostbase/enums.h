#pragma once
// Numeric types that all folders share. They are plain integers, because company files and the payroll service also use
// values that this code does not distinguish.
#include <cstdint>

using PayItemTypeType = std::int32_t;
using W2TrackingTypeType = std::int32_t;
using PaymentMethod = std::int32_t; // 0 undefined, 1 card
using OTLResponseStatusTag = std::int32_t;

// The kind of a bank account that is paid by direct deposit.
enum DepositAccountKind : std::int16_t { DepositToChecking = 1, DepositToSavings = 2 };

namespace VxEnumerations {
using StateType = std::int32_t;   // see states.h
using CountryType = std::int32_t; // 0 = the home country
using EdListTypeType = std::int32_t;
using SpecialPayItemType = std::int32_t;
using EmployeeTypeType = std::int32_t;
using EmployeeGenderType = std::int32_t;
using VXPSeasonalType = std::int32_t;
using VXPPayPeriod = std::int32_t;
using VXPSickVacStatusType = std::int32_t;
} // namespace VxEnumerations

// The application's number of a payroll service.
struct CWendraAppNum {
    enum ServiceType : std::int32_t {
        SERVICE_NONE = 0,
        SERVICE_4 = 4, // online, with a subtype
        SERVICE_7 = 7, // online
        SERVICE_8 = 8, // by disk, with a subtype
        SERVICE_13 = 13,
        SERVICE_14 = 14,
    };
};
