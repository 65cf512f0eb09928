#pragma once
// Preferences that several users of one company file change at the same time: the counters that give IDs, the state
// of the payroll service, contacts. Getters read the company file each time; a setter writes its one field at once,
// inside the host transaction that is open, and returns false when it was not stored.
//
// A new ID is the answer of a counter's Inc...(): it takes the number from the file and leaves the next one there, in
// a transaction of its own, so that no two users get the same. 0 = none could be given, the record stays without ID.
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"

#include <cstdint>

class CAccnt;
class CClass;

#pragma GCC visibility push(default)

// The company's bank account for the payroll service. Texts that fill their field have no terminator.
struct CoPayAcct {
    char bankName[32] = {};
    char routingNumber[10] = {};
    char accountNumber[26] = {};
    std::int16_t accountType = 0; // 0 and 1 are known to the service
    bool operator==(const CoPayAcct&) const = default;
};
static_assert(sizeof(CoPayAcct) == 70);

// Whom the payroll service calls.
struct AContact {
    char text[42] = {};
    char firstName[26] = {};
    char lastName[26] = {};
    char title[16] = {};
    char midIni[6] = {};
    char phone[22] = {};
    char fax[22] = {};
    char eMail[101] = {};
    char reserved = 0;
    bool operator==(const AContact&) const = default;
};
static_assert(sizeof(AContact) == 262);

class CDynamicPrefs {
public:
    // Around the setters of IDs. They nest and have no effect of their own.
    void OpenForUpdate() {}
    void CloseUpdate() {}

    std::int32_t GetTotTargets() const; // transaction lines in the file
    std::int32_t GetTotTrans() const;   // transactions in the file

    Util::TString GetEmailAddress() const;
    bool SetEmailAddress(Util::TextView text);
    Util::TString GetPhoneNumber() const; // that of the company preferences
    bool SetPhoneNumber(Util::TextView text);
    Util::TString GetPsTaxFormContact() const;
    bool SetPsTaxFormContact(Util::TextView text);
    Util::TString GetPsTaxFormPhone() const;
    bool SetPsTaxFormPhone(Util::TextView text);
};

class CPayrollDynPrefs {
public:
#define VALUE(Type, Name)   \
    Type Get##Name() const; \
    bool Set##Name(const Type& value);
#define COUNTER(Type, Name) \
    VALUE(Type, Name)       \
    Type Inc##Name();
#define TEXT(Name, Width)            \
    Util::TString Get##Name() const; \
    bool Set##Name(Util::TextView text);
#define LINK(Class, Name)    \
    Class Get##Name() const; \
    bool Set##Name(const Class& value);
#include "host/companysettings/payrollfields.inc"
#undef VALUE
#undef COUNTER
#undef TEXT
#undef LINK

    // The service liability account, left not valid when there is none, and its name at the payroll service.
    void GetServiceLiabAccnt(CAccnt& into) const;
    bool SetServiceLiabAccnt(const CAccnt& account, const char* nameOnServer); // null clears the name
    Util::TString GetServiceLiabAccntNameOnServer() const;

    // Workers-comp set-up: 1 wizard done, 16 was ever on. Setting adds flags and never takes one away.
    std::uint32_t GetWcSetupStatus() const;
    bool SetWcSetupStatus(std::uint32_t flags, bool);
};

CDynamicPrefs* GetPDynPrefs();
CPayrollDynPrefs* GetPPayrollDynPrefs();

// The folder that keeps the transactions says how many there are.
void SetTransactionCounts(std::int32_t (*lines)(), std::int32_t (*transactions)());

#pragma GCC visibility pop
