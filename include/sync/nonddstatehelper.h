#pragma once
// How far the payroll data of a company without direct deposit has been marked to be sent. The marking goes in stages
// and in batches; the company file stores its progress, so that it resumes there whenever it is triggered.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

// The state is stored by its name.
enum NonDDState : std::int32_t {
    NOT_STARTED = 0,
    PAYROLL_ITEMS_MARKED = 1,
    ALL_EMPLOYEES_MARKED = 2, // inactive ones too
    HISTORICAL_PAYCHECKS_MARKED = 3,
    COMPLETED = 4,
};

// In the preferences that store the last marked record, this value means that all records of the kind are marked.
inline constexpr char allRecordsMarked[] = "4294967295";

class PAYROLL_API NonDDStateHelper {
public:
    static NonDDStateHelper& GetInstance();
    NonDDStateHelper(const NonDDStateHelper&) = delete;
    NonDDStateHelper& operator=(const NonDDStateHelper&) = delete;

    NonDDState GetNonDDState();
    bool SetNonDDState(NonDDState state); // false if it cannot be stored
    // With false a new cycle begins; true only records that all employees are marked. Returns false, and changes
    // nothing, if a write fails.
    bool Reset(bool allEmployeesMarked);

    // Records in a batch
    std::uint32_t GetEmployeeMarkingThreshold() const;
    std::int32_t GetPaycheckMarkingThreshold() const;

    // The trigger of the marking, such as "POST_PAYCHECK_CREATION". It is kept until the program ends.
    void SetAccessPoint(Util::TString accessPoint);
    std::string GetAccessPoint() const { return m_accessPoint; }

private:
    NonDDStateHelper() = default;

    std::string m_accessPoint;
};
