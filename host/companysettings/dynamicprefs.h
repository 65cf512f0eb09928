#pragma once
// Preferences that several users of one company file change at the same time: the ID counters, the state of the payroll
// service, contacts. Getters read the company file each time. A setter writes its one field immediately, inside the
// open host transaction, and returns false if it was not stored.
//
// A counter's Inc...() returns a new ID. It reads the number from the file and stores the next one, in its own
// transaction, so that no two users get the same ID. It returns 0 if no ID could be issued; the record then has none.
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
    std::int16_t accountType = 0; // the service accepts 0 and 1
    bool operator==(const CoPayAcct&) const = default;
};
static_assert(sizeof(CoPayAcct) == 70);

// The company's contact person for the payroll service.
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
    std::int32_t GetTotTargets() const; // transaction lines in the file
    std::int32_t GetTotTrans() const;   // transactions in the file

    Util::TString GetEmailAddress() const;
    bool SetEmailAddress(Util::TextView text);
    Util::TString GetPhoneNumber() const; // the same field as in the company preferences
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

    // The service liability account and its name at the payroll service. `into` is invalid if no account is set.
    void GetServiceLiabAccnt(CAccnt& into) const;
    bool SetServiceLiabAccnt(const CAccnt& account, const char* nameOnServer); // null clears the name
    Util::TString GetServiceLiabAccntNameOnServer() const;

    enum WcSetupFlag : std::uint32_t { WcWizardDone = 1, WcWasEverOn = 16 };

    // The workers-comp setup flags. The setter adds flags and never clears one.
    std::uint32_t GetWcSetupStatus() const;
    bool SetWcSetupStatus(std::uint32_t flags, bool);
};

CDynamicPrefs* GetPDynPrefs();
CPayrollDynPrefs* GetPPayrollDynPrefs();

// Sets the callbacks behind GetTotTargets and GetTotTrans.
void SetTransactionCounts(std::int32_t (*lines)(), std::int32_t (*transactions)());

#pragma GCC visibility pop
