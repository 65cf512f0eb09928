#pragma once
// How far the payroll data of a company without direct deposit has been marked to be sent. The marking goes in stages
// and in batches; the company file stores its progress, so that it resumes there whenever it is triggered.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

// Kept by name.
enum NonDDState : std::int32_t {
    NOT_STARTED = 0,
    PAYROLL_ITEMS_MARKED = 1,
    ALL_EMPLOYEES_MARKED = 2, // inactive ones too
    HISTORICAL_PAYCHECKS_MARKED = 3,
    COMPLETED = 4,
};

// Stands for every record of a kind in the preferences that keep the last record that was marked.
inline constexpr char allRecordsMarked[] = "4294967295";

class NonDDStateHelper {
public:
    static NonDDStateHelper& GetInstance();
    NonDDStateHelper(const NonDDStateHelper&) = delete;
    NonDDStateHelper& operator=(const NonDDStateHelper&) = delete;

    NonDDState GetNonDDState();
    void SetNonDDState(NonDDState state);
    // False begins a new cycle; true only notes that no employee is left to be marked.
    void Reset(bool allEmployeesMarked);

    // Records in a batch
    std::uint32_t GetEmployeeMarkingThreshold() const;
    std::int32_t GetPaycheckMarkingThreshold() const;

    // What has set the marking off, "POST_PAYCHECK_CREATION" for one; known until the program ends.
    void SetAccessPoint(Util::TString accessPoint);
    std::string GetAccessPoint() const { return m_accessPoint; }

private:
    NonDDStateHelper() = default;

    std::string m_accessPoint;
};
