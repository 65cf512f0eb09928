#pragma once
// Compares the host's stored year-to-date records with the sums of the payroll lines, or rebuilds them from these sums.
// Findings go to ProblemCheckpoint.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/corekit/status.h"
#include "host/ledgerentries/name.h"

#include <array>
#include <cstdint>
#include <map>

// The sums of one payroll item in one year.
struct PayYTDTag {
    static constexpr std::int32_t quarters = 4;
    using Quarters = std::array<BalType, quarters>; // January to March first

    std::int32_t payItem = 0;
    Quarters amount{};
    Quarters wageBase{};
    Quarters tipsWageBase{};
    Quarters incomeSubjectToTax{};
};
using PayYTDMap = std::map<std::int32_t, PayYTDTag>; // by payroll item

// What the transactions say about one employee, or with record number 0 about the company.
struct VerifyEmpYTDEmployeeTag {
    CName employee;
    DateType32 lastCheckDate;
    std::uint32_t lastCheckMaster = 0;
    std::map<std::int32_t, PayYTDMap> years;
};
using VerifyEmpYTDMap = std::map<std::int32_t, VerifyEmpYTDEmployeeTag>; // by record number

class PAYROLL_API VXPayrollYTDVerifier {
public:
    explicit VXPayrollYTDVerifier(bool rebuild) : m_rebuild(rebuild) {}

    // A comparison stops at the first difference or failure. A rebuild goes on and returns the first failure.
    Util::Status Execute(const VerifyEmpYTDMap& employees) const;

private:
    Util::Status Process(const CName& employee, std::int32_t year, const PayYTDMap& items) const;

    bool m_rebuild;
};
