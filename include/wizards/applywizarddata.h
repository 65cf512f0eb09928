#pragma once
// What the user enters in the payroll service's sign-up wizard. It is stored in the company file byte for byte, so
// that a sign-up can be resumed. Strings are null-terminated.
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/enums.h"

#include <cstddef>
#include <cstdint>

#pragma pack(push, 1)

struct applyWizardData {
    struct Address {
        char line1[42];
        char line2[42];
        char city[32];
    };

    std::int32_t version;
    std::uint8_t reserved[32];
    char legalName[60];
    Address legalAddress;
    VxEnumerations::StateType legalState;
    char legalZip[14];
    std::int16_t taxPaymentFrequency; // 1 to 4
    std::int16_t filingMethod;
    std::uint16_t depositSchedule; // 65535 = not chosen
    std::uint16_t seasonal;
    char principalName[42];
    char principalFirstName[26];
    char principalLastName[26];
    char principalMidIni[6];
    char principalTitle[16];
    AContact contact;
    std::int16_t hasService;
    std::int16_t checkNow;
    std::int16_t checkLater;
    std::uint8_t askAboutDispatch;
    std::uint8_t unused1;
    std::int16_t checkupPasses;
    std::uint8_t filingFlag1;
    std::uint8_t filingFlag2;
    std::int16_t futaCredit; // 1070 to 1072, 0 = not chosen
    std::uint8_t filingFlag3;
    Address mailAddress;
    std::uint8_t unused2;
    VxEnumerations::StateType mailState;
    char mailZip[14];
    Address streetAddress;
    std::uint8_t unused3[2];
    VxEnumerations::StateType streetState;
    char streetZip[14];
    std::int16_t streetChoice; // 1 = same as the mailing address
    std::uint8_t earlySignUp;  // the service starts with the next year
    std::uint8_t thirdQuarterLiability[balStoredSize];
    std::uint8_t fourthQuarterLiability[balStoredSize];
    std::uint8_t unused4;
};

#pragma pack(pop)

static_assert(sizeof(applyWizardData) == 924 && offsetof(applyWizardData, contact) == 354 &&
              offsetof(applyWizardData, mailState) == 748 && offsetof(applyWizardData, streetState) == 884);
