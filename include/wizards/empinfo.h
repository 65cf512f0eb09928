#pragma once
// What the verification wizards show and edit of one employee: a plain copy, which is also the row of their tables.
#include "api.h"
#include "host/dialogkit/form.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/enums.h"

#include <cstdint>

class CPayrollEmployee;

struct PAYROLL_API CEmpInfo {
    using StateType = VxEnumerations::StateType;
    static constexpr std::int32_t nameSize = 58;
    static constexpr std::int32_t unknownFilingStatus = 10;

    // Leaves the two "edited" flags unchanged.
    void InitFromEmployee(const CPayrollEmployee& employee);
    // With `warn`, names the first missing part of the address and selects its field on `form`, which may be null.
    bool IsAddressValid(FormMgrTag* form, bool warn) const;

    std::int32_t recNum = 0;
    char name[nameSize] = {};
    char firstName[26] = {};
    char initials[4] = {};
    char middleInitial[6] = {};
    char lastName[26] = {};
    char taxId[16] = {};
    char address1[42] = {};
    char address2[42] = {};
    char address3[42] = {};
    StateType state = 0; // of the address
    char city[32] = {};
    char zip[14] = {};
    std::int32_t fedFilingStatus = unknownFilingStatus;
    StateType withholdingState = 0;
    StateType sdiState = 0;
    StateType suiState = 0;
    StateType stateWorked = 0;
    StateType stateLived = 0;
    DateType32 hireDate;
    DateType32 releaseDate;
    bool stateTaxesEdited = false;
    bool federalTaxesEdited = false;
    bool deceased = false;
    // The EmploymentType; exactly one of the four is set.
    bool isStatutory = false;
    bool isOfficer = false;
    bool isRegular = true;
    bool isOwner = false;
    bool addressValid = false;
    bool stateMismatch = false; // the withholding, disability and unemployment states do not go together
    bool notSubjectToFWH = false;
    bool notSubjectToFUTA = false;
    bool notSubjectToMedicare = false;
    bool notSubjectToSocialSecurity = false;
    bool noSdiState = false;
    bool noSuiState = false;
};
